#pragma once
// Grass hides those who stand in it from their enemies. A match has one kind of it: patches that are entities of their
// own, which are kept here, or the cells of its grid (grid_terrain_entity.h).

#include "battle/triggers/effect_handle.h"
#include "engine/world.h"
#include "model/grid_terrain_info.h"

class BaseAction;
class FadeObject;
class Grass;
class MyCharacter;
class MyGameObject;
class Renderer;
class Weapon;
struct CharacterEntity;

// How the characters in some grass look to the player, with their weapons. Some skills show their caster or his weapon
// while they run.
class GrassLooks : public Object {
 public:
  using Character = Ref<CharacterEntity>;
  enum Style { Patch, TintedCell, RimmedCell };
  explicit GrassLooks(Style style) : myStyle(style) {}

  void Watch(const Character& entity);   // from now on the look follows the character's skills, weapons and bodies
  void Forget(const Character& entity);  // shows the character fully, and stops following him
  GrassState GetState(const CharacterEntity& entity) const;
  void SetState(const Character& entity, GrassState state, Color rim);
  void SetState(Weapon& weapon, GrassState state, Color rim);

 private:
  struct Look {
    GrassState state = GrassState::Show;
    std::optional<GrassState> afterSkill;
    Color rim;  // of the line around who is half hidden
  };
  void SetFaded(MyGameObject& object, bool faded, Color rim);
  void OnSkillStart(MyCharacter& character, BaseAction& action);
  void OnSkillEnd(MyCharacter& character, BaseAction& action);
  void OnTmpBody(MyCharacter& character);

  const Style myStyle;
  Map<int32_t, Look> myLooks;  // by entity id, as myEffectColorDict
  Map<int32_t, EffectHandle> myEffectColorDict;
};

class GrassManager : public SceneInstance<GrassManager> {
 public:
  using Character = Ref<CharacterEntity>;

  void Enter(const Character& entity, const Weak<Grass>& grass);
  void Leave(const Character& entity, const Weak<Grass>& grass);
  GrassState GetState(const Character& character) const;
  void SetState(const Character& entity, GrassState state);
  void SetState(Weapon& weapon, GrassState state);
  bool HasFriend(const Weak<Grass>& grass) const;
  bool HasMeFaction(const List<Weak<Grass>>& grassList) const;

  Color GetFactionColor(int32_t faction) const;
  // A renderer has one fade, whoever asks for it. Without a colour it takes the one used last.
  void CreateFade(const Weak<Renderer>& rnd, Color color);
  void CreateFade(const Weak<Renderer>& rnd);
  void DestroyFade(const Weak<Renderer>& rnd);

  GrassManager();
  ~GrassManager() override;
  void Created() override;
  COMPONENT(GrassManager, Component, myFriendColor, myEnemyColors)

 private:
  struct Occupant {
    Character character;
    Weak<Grass> grass;
  };
  void UpdateGrassState(const Character& entity);
  List<Weak<Grass>> PatchesOf(const Character& entity) const;
  List<Character> EnemiesIn(const Weak<Grass>& grass) const;

  Color myFriendColor{0, 1, 1, 1}, myFadeColor;
  List<Color> myEnemyColors;
  std::vector<Occupant> myOccupants;
  std::vector<Ref<FadeObject>> myFades;
  GrassLooks myLooks{GrassLooks::Patch};
};
