#pragma once
// The sprays on the ground of a match: of each player the last.

#include "core/containers.h"
#include "engine/node.h"

class MyCharacter;
struct Player;
class Texture;

class SprayManager : public Component {
 public:
  static Ref<Texture> GetTexture(int32_t sprayId);       // of one that comes with the client
  static Ref<Texture> GetTexture(const Text& fileName);  // of such a one, by the name of its image; else none
  static void AddTo(Player& player, int32_t sprayId);    // to his images, as nobody's work
  void GenerateSpray(int32_t characterId, const Ref<Texture>& texture);
  Weak<Node> SprayOf(int32_t playerId) const { return myCharacterSpray.Get(playerId); }
  void Started() override;
  COMPONENT(SprayManager, Component, mySprayPrefab, myOffset)

 private:
  void MyEventManager_OnSpray(MyCharacter* character, const Text& fileName);
  Weak<Node> mySprayPrefab;
  Vector3 myOffset;
  Map<int32_t, Weak<Node>> myCharacterSpray;  // by player
};
