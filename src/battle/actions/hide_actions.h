#pragma once
// What hides a character or his weapon. Who may still see him is up to the effect, the grass and the HUD.
//
// At its end an action gets EndImpl, or ClearOnDestroy if its character leaves the match, and then Release. Listeners
// end with their action.

#include "battle/actions/status_actions.h"

class Grass;
class GridTerrainGrassEntity;

enum class HideState { Hide, Show };

// A status hides the character and his weapon. Only a striking weapon is seen.
class HideAction : public StatusAction {
 public:
  bool IsFriend() const;

 private:
  void StartImpl() override;
  void Release() override;
  void SetState(HideState state);
  void SetState(Weapon* weapon, HideState state);
  void ShowWeaponDuring(BaseAction& action, bool running);
  EffectHandle myCharacterEffect;
  Map<int32_t, EffectHandle> myWeaponTriggerDict;  // running effects of weapons, by entity id
};

// The character is under a roof. The player sees into the house in which he is himself; in the others he sees nobody's
// bar.
class RoofHideAction : public CharacterAction {
 public:
  // Whether the bars of this character are to be hidden, when they are made while he is under a roof already.
  static bool HidesBarsOf(const MyCharacter& character);

 private:
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void ClearOnDestroy() override;
  static bool IsUnderRoof(const CharacterEntity& character, int32_t roofId);
  List<Ref<CharacterEntity>> GetUnderRoof(int32_t roofId) const;  // the others
  void SetUnderRoof(bool under);
  void ShowRoof(bool shown);
  ActionRecord<HideRoofActionEntity> myAction{this};
};

// The character is in a patch of grass, which is a thing of the scene or a cell of the terrain.
class GrassHideAction : public CharacterAction {
  void StartImpl() override;
  void Release() override;
  ActionRecord<GrassHideActionEntity> myGrassHideActionEntity{this};
  Weak<Grass> myGrass;
};

class GridTerrainGrassHideAction : public CharacterAction {
  void StartImpl() override;
  void Release() override;
  ActionRecord<GridTerrainGrassHideActionEntity> myGrassHideActionEntity{this};
  Ref<GridTerrainGrassEntity> myGrass;  // the grass that the character entered, even if its cell has changed since
};

// Hides the character's weapon. Meanwhile it gives him none of its properties.
class HideWeaponAction : public CharacterTimedAction {
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
};
