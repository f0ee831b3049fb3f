#include "battle/actions/hide_actions.h"

#include "battle/actions/action_kit.h"
#include "battle/actions/skill_actions.h"
#include "battle/objects/regions.h"
#include "battle/terrain/game_grid_terrain.h"
#include "battle/terrain/grid_terrain_entity.h"
#include "battle_ui/hud/game_ui_root.h"
#include "engine/animator.h"

void HideAction::StartImpl() {
  StatusAction::StartImpl();
  SetState(HideState::Hide);
  // A weapon that he takes is hidden, too, and the one that he has given away can be seen again.
  myCharacter->myEquipAgent->OnWeaponUpdated.Add(this, [this](MyCharacter*, Weapon* oldWeapon, Weapon* newWeapon) {
    SetState(oldWeapon, HideState::Show);
    SetState(newWeapon, HideState::Hide);
  });
  myActionAgent->OnActionStart.Add(this,
                                   [this](Node*, BaseAction& action) { ShowWeaponDuring(action, /*running=*/true); });
  myActionAgent->OnActionEnd.Add(
      this, [this](Node*, BaseAction& action, bool) { ShowWeaponDuring(action, /*running=*/false); });
}

// The character can be seen again, and so can each weapon that he has held meanwhile, as clearing the list ends the
// effects in it.
void HideAction::Release() {
  StatusAction::Release();
  SetState(HideState::Show);
  myWeaponTriggerDict.clear();
}

bool HideAction::IsFriend() const { return myCharacter->GetFaction() == MeManager::Faction(); }

// Hides the character with his weapon, or shows them again. A weapon that strikes just now stays in sight.
void HideAction::SetState(HideState state) {
  bool shown = state == HideState::Show;
  if (shown)
    myCharacterEffect.End();
  else if (!myCharacterEffect)
    myCharacterEffect = TriggerManager::ExecuteGlobal(&TriggerManager::myHideEffectTrigger, /*source=*/ObjectNode(),
                                                      /*target=*/ObjectNode());
  auto* weapon = myCharacter->myEquipAgent->myWeapon.get();
  if (weapon && (shown || !weapon->IsInSkill())) SetState(weapon, state);
  myCharacter->SetCircleNodeVisible(shown, CircleNodeVisibleFlag::FADE);  // the round shadow at the character's feet
}

// Hides a weapon by the same effect as its owner, or shows it again.
void HideAction::SetState(Weapon* weapon, HideState state) {
  if (!weapon || !weapon->myEntity) return;
  auto& effect = myWeaponTriggerDict[weapon->myEntity->Id];
  if (state == HideState::Show)
    effect.End();
  else if (!effect)
    effect = TriggerManager::ExecuteGlobal(&TriggerManager::myHideEffectTrigger, /*source=*/weapon->node,
                                           /*target=*/weapon->node);
}

// A hidden weapon is shown while it strikes. It moves with the character's hand, so he is then animated even if no
// camera sees him.
void HideAction::ShowWeaponDuring(BaseAction& action, bool running) {
  auto* skill = action.As<SkillAction>();
  if (!skill || skill->myWeaponId < 1) return;  // A skill of the character himself needs no weapon.
  if (auto animator = myCharacter->myAnimationController->myAnimator)
    animator->culling = running ? Animator::Culling::AlwaysAnimate : Animator::Culling::CullUpdateTransforms;
  SetState(myCharacter->myEquipAgent->myWeapon.get(), running ? HideState::Show : HideState::Hide);
}

// ---- roofs

void RoofHideAction::StartImpl() { SetUnderRoof(true); }
void RoofHideAction::EndImpl(bool, BaseAction*) { SetUnderRoof(false); }
// The character leaves the match under the roof. If he was the player's own, nobody looks into the house any more.
void RoofHideAction::ClearOnDestroy() {
  if (IsMainCharacter(myCharacter)) ShowRoof(true);
}

// Hides the roof over the player's own character. Of the others, only who is under the same roof shows his bars.
void RoofHideAction::SetUnderRoof(bool under) {
  auto me = FindMainCharacter();
  if (!me) return;
  auto showBar = [](int32_t characterId, bool shown) {
    if (auto hud = GameUIRoot::Instance()) hud->UpdateAttachUIVisibleByRoof(characterId, shown);
  };
  if (me == myCharacter) {
    ShowRoof(!under);
    for (auto& other : GetUnderRoof(myAction->RoofId)) showBar(other->Id, under);
  } else if (under && me->myActionAgent->IsCurrentDie()) {
    ShowRoof(false);  // Who is dead watches the others, also in a house. Its roof stays away when they leave it.
  } else if (!IsUnderRoof(*me->myCharacterEntity(), myAction->RoofId)) {
    showBar(myObject->myEntity->Id, !under);
  }
}

bool RoofHideAction::HidesBarsOf(const MyCharacter& character) {
  auto me = FindMainCharacter();
  if (!me || me == &character || me->myActionAgent->IsCurrentDie()) return false;
  return std::ranges::any_of(character.myActionAgent->GetActions<RoofHideAction>(), [&](auto* action) {
    return !IsUnderRoof(*me->myCharacterEntity(), action->myAction->RoofId);
  });
}

void RoofHideAction::ShowRoof(bool shown) {
  auto* roof = FindObject<RoofRegionObject>(myAction->RoofId);
  if (!roof) return;
  if (shown)
    roof->Show();
  else
    roof->Hide();
}

bool RoofHideAction::IsUnderRoof(const CharacterEntity& character, int32_t roofId) {
  auto object = character.ObjectAs<MyCharacter>();
  return object && std::ranges::any_of(object->myActionAgent->GetActions<RoofHideAction>(),
                                       [=](auto* action) { return action->myAction->RoofId == roofId; });
}

// All other characters under this roof.
List<Ref<CharacterEntity>> RoofHideAction::GetUnderRoof(int32_t roofId) const {
  List<Ref<CharacterEntity>> others;
  if (auto& game = MeManager::MainGame()) {
    for (auto& [id, entity] : game->EntityDict()) {
      if (auto other = entity.As<CharacterEntity>();
          other && entity != myObject->myEntity && IsUnderRoof(*other, roofId))
        others.push_back(other);
    }
  }
  return others;
}

// ---- grass

// The character has gone into grass. The shadow at his feet would give him away.
void GrassHideAction::StartImpl() {
  myGrass = FindObject<Grass>(myGrassHideActionEntity->GrassId);
  if (!myGrass) return;
  myGrass->Enter(myCharacter->myCharacterEntity());  // From now on the grass decides who sees the character.
  myCharacter->SetCircleNodeVisible(false, CircleNodeVisibleFlag::GRASS);
}

void GrassHideAction::Release() {
  if (!myGrass.WasSet()) return;  // The character never entered any.
  // All see the character again, unless other grass hides him.
  if (myGrass) myGrass->Leave(myCharacter->myCharacterEntity());
  myCharacter->SetCircleNodeVisible(true, CircleNodeVisibleFlag::GRASS);
}

// The character has gone into grass that is a cell of the ground, and no object. The shadow at his feet would give him
// away.
void GridTerrainGrassHideAction::StartImpl() {
  auto& terrain = MeManager::MainGame()->GridTerrain;
  if (terrain) myGrass = terrain->GetTerrain(myGrassHideActionEntity->Grid).As<GridTerrainGrassEntity>();
  if (!myGrass) return;
  myGrass->Enter(myCharacter->myCharacterEntity());
  myCharacter->SetCircleNodeVisible(false, CircleNodeVisibleFlag::GRASS);
}

// All see the character again, unless other grass hides him.
void GridTerrainGrassHideAction::Release() {
  if (!myGrass) return;
  myGrass->Leave(myCharacter->myCharacterEntity());
  myCharacter->SetCircleNodeVisible(true, CircleNodeVisibleFlag::GRASS);
}

// ---- the weapon

void HideWeaponAction::StartImpl() {
  CharacterTimedAction::StartImpl();
  auto& entity = *myCharacter->myCharacterEntity();
  auto weapon = myCharacter->myEquipAgent->myWeapon;
  ++entity.HideWeaponCount;
  // Another such action has hidden the weapon already, or the character holds none. What he takes later stays in sight.
  if (entity.HideWeaponCount != 1 || !weapon) return;
  myCharacter->EndPickWeaponTrigger();  // the effect that the character has while he holds the weapon
  ChoosePose(*myCharacter);
  entity.RemoveWeaponProp();
  weapon->SetVisible(false, VisibleFlag::HIDE_WEAPON);
}

// Shows the weapon again, which then also gives its properties back to the character.
void HideWeaponAction::EndImpl(bool, BaseAction*) {
  auto& entity = *myCharacter->myCharacterEntity();
  auto weapon = myCharacter->myEquipAgent->myWeapon;
  --entity.HideWeaponCount;
  if (entity.HideWeaponCount != 0 || !weapon) return;  // Another such action still hides it.
  myCharacter->DoPickWeaponTrigger();
  ChoosePose(*myCharacter);
  entity.SetWeaponProp(weapon->myWeaponEntity()->PropDict);
  weapon->SetVisible(true, VisibleFlag::HIDE_WEAPON);
}
