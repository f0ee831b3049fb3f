#pragma once
// The sprays on the ground of a match. Each player has one there at most: a new one replaces his last.

#include "core/containers.h"
#include "engine/node.h"

class MyCharacter;
struct Player;
class Texture;

class SprayManager : public Component {
 public:
  // Some sprays come with the game. They have an id and, as players' images, the name "Spray/ID".
  static Ref<Texture> GetTexture(int32_t sprayId);
  static Ref<Texture> GetTexture(const Text& fileName);  // null for any other name
  // Adds such a spray to the player's images, unless he has it. It also replaces the one that all players begin with.
  static void AddTo(Player& player, int32_t sprayId);

  // Puts a spray below a hero. Does nothing if he has left, or `texture` is null.
  void GenerateSpray(int32_t characterId, const Ref<Texture>& texture);
  Weak<Node> SprayOf(int32_t playerId) const { return myCharacterSpray.Get(playerId); }  // null without one
  void Started() override;
  COMPONENT(SprayManager, Component, mySprayPrefab, myOffset)

 private:
  void MyEventManager_OnSpray(MyCharacter* character, const Text& fileName);
  Weak<Node> mySprayPrefab;
  Vector3 myOffset;                           // from the hero's feet to the spray
  Map<int32_t, Weak<Node>> myCharacterSpray;  // by player
};
