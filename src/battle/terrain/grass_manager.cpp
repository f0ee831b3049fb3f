#include "battle/terrain/grass_manager.h"

#include "battle/actions/action_agent.h"
#include "battle/actions/skill_actions.h"
#include "battle/match/mode_games.h"
#include "battle/match/my_game.h"
#include "battle/objects/animation_controller.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/regions.h"
#include "battle/objects/weapon.h"
#include "battle/skills/skill_scenario.h"
#include "battle/triggers/trigger_manager.h"
#include "model/moving_entities.h"
#include "presentation/shader_effect.h"

REGISTER_COMPONENT(GrassManager)

// ---- the looks

// The reason by which a weapon is hidden together with the character who holds it.
static constexpr int32_t kHiddenWithOwner = VisibleFlag::ARM;

// The object that shows the skill of an action; null if the action is no skill.
static Weak<SkillScenario> ScenarioOf(BaseAction& action) {
  auto* skill = action.As<SkillAction>();
  return skill ? skill->mySkillScenario : nullptr;
}

// Whether `fits` is true for one of the skills that the character is using.
template <class F>
static bool RunsSkill(const MyCharacter& character, F fits) {
  return std::ranges::any_of(character.myActionAgent->Actions(), [&](const Ref<BaseAction>& action) {
    auto skill = ScenarioOf(*action);
    return skill && fits(*skill);
  });
}

// Whether the weapon's owner uses it just now for a skill that shows it even in grass.
static bool IsShownBySkill(const Weapon& weapon) {
  return weapon.myOwner && RunsSkill(*weapon.myOwner, [&](SkillScenario& skill) {
           return skill.myShowWeaponInGrass && skill.mySkillEntity()->WeaponId == weapon.myEntity->Id;
         });
}

static void SetCulling(MyCharacter& character, Animator::Culling culling) {
  auto& controller = character.myAnimationController;
  if (controller && controller->myAnimator) controller->myAnimator->culling = culling;
}

// Keeps the look of a character in the grass right while he changes: he uses a skill that shows him, takes another
// weapon, or gets another body for a while (`myTmpBody`). It does no harm to call this again for the same character, as
// he steps into another patch.
void GrassLooks::Watch(const Character& entity) {
  auto character = entity->ObjectAs<MyCharacter>().get();
  if (!character) return;
  auto& actions = *character->myActionAgent;
  actions.OnActionStart.Add(this, [=, this](Node*, BaseAction& action) { OnSkillStart(*character, action); });
  actions.OnActionEnd.Add(this, [=, this](Node*, BaseAction& action, bool) { OnSkillEnd(*character, action); });
  character->myEquipAgent->OnWeaponUpdated.Add(this, [this](MyCharacter* owner, Weapon* before, Weapon* now) {
    auto look = myLooks.Get(owner->myEntity->Id);
    if (before) SetState(*before, GrassState::Show, look.rim);
    if (now) SetState(*now, look.state, look.rim);
  });
  if (character->myBodyAgent) {
    character->myBodyAgent->OnBodyChanged.Add(this, [this](MyCharacter* owner, MyBody* body) {
      if (body && owner->myBodyAgent->myTmpBody == body) OnTmpBody(*owner);
    });
  }
}

// The character has left the grass: he is shown fully, and his skills and weapons no longer matter here.
void GrassLooks::Forget(const Character& entity) {
  if (auto character = entity->ObjectAs<MyCharacter>()) {
    SetState(entity, GrassState::Show, {});
    character->myActionAgent->OnActionStart.RemoveAll(this);
    character->myActionAgent->OnActionEnd.RemoveAll(this);
    character->myEquipAgent->OnWeaponUpdated.RemoveAll(this);
    if (character->myBodyAgent) character->myBodyAgent->OnBodyChanged.RemoveAll(this);
    SetCulling(*character, Animator::Culling::CullUpdateTransforms);  // as it was before OnSkillStart
  }
  myLooks.erase(entity->Id);
}

GrassState GrassLooks::GetState(const CharacterEntity& entity) const { return myLooks.Get(entity.Id).state; }

// Shows a character fully, half hidden with a rim of that colour, or not at all. The weapon in his hand looks the same.
void GrassLooks::SetState(const Character& entity, GrassState state, Color rim) {
  if (!entity) return;
  auto character = entity->ObjectAs<MyCharacter>();
  if (!character) {
    auto* known = myLooks.Find(entity->Id);
    return LogUtils::Error("{}, setState, character = null, entity.GameObject = {}, {}",
                           myStyle == Patch ? "GrassManager" : "GridTerrainGrassEntity",
                           entity->GameObject ? entity->ObjectAs<MyGameObject>()->GetClass().name : "null1",
                           known ? "in dict, state=" + std::string(NameOf(known->state)) : "not in dict");
  }
  auto& look = myLooks[entity->Id];
  if (state != GrassState::Show) look.rim = rim;
  // A running skill shows the character. The state waits for its end.
  if (state != GrassState::Show && RunsSkill(*character, std::mem_fn(&SkillScenario::myShowCharacterInGrass))) {
    look.afterSkill = state;
    return;
  }
  if (look.state == state) return;
  look.state = state;

  if (myStyle == Patch) character->FireFadeUpdated(state);  // Effects that hang on him fade, too, but not in cells.
  character->SetVisible(state != GrassState::Hide, VisibleFlag::FADE);
  if (state != GrassState::Hide) SetFaded(*character, state == GrassState::Fade, rim);
  if (auto& weapon = character->myEquipAgent->myWeapon) SetState(*weapon, state, rim);
}

// Shows the weapon in a character's hand as he himself is shown in the grass.
void GrassLooks::SetState(Weapon& weapon, GrassState state, Color rim) {
  if (state != GrassState::Show && IsShownBySkill(weapon)) {
    weapon.SetVisible(true, kHiddenWithOwner);
    // The weapon has its usual look already: that of outside, or the one that OnSkillStart has given to it. Patches
    // rely on that. Cells draw it so once more when it would be half hidden from now on.
    if (myStyle != Patch && state == GrassState::Fade) SetState(weapon, GrassState::Show, rim);
    return;
  }

  if (state == GrassState::Hide) {
    // In cells this isn't needed: a weapon in the hand is hidden with its owner (WeaponArmedAction).
    if (myStyle == Patch) weapon.SetVisible(false, VisibleFlag::FADE);
    return;
  }
  weapon.SetVisible(true, VisibleFlag::FADE);
  SetFaded(weapon, state == GrassState::Fade, rim);
}

// Draws an object as half hidden or, without `faded`, as usual again. What is half hidden has a rim of that colour; in
// tinted cells it has an effect instead, which runs until its handle is erased from myEffectColorDict.
void GrassLooks::SetFaded(MyGameObject& object, bool faded, Color rim) {
  if (myStyle == TintedCell) {
    int32_t id = object.myEntity->Id;
    if (!faded) {
      myEffectColorDict.erase(id);
    } else if (!myEffectColorDict[id]) {
      auto tint = TriggerManager::ExecuteGlobal(&TriggerManager::myGlobalGridGrassEffectTrigger, /*source=*/object.node,
                                                /*target=*/object.node);
      myEffectColorDict[id] = tint;
    }
    return;
  }

  auto grass = GrassManager::Instance();
  if (!grass) return;
  for (auto& renderer : object.myRenderers) {
    if (faded)
      grass->CreateFade(renderer, rim);
    else
      grass->DestroyFade(renderer);
  }
}

// Some skills show their caster or his weapon while they run. The state before is kept for their end.
void GrassLooks::OnSkillStart(MyCharacter& character, BaseAction& action) {
  auto skill = ScenarioOf(action);
  if (!skill) return;
  auto entity = character.myCharacterEntity();
  if (auto state = GetState(*entity); skill->myShowCharacterInGrass && state != GrassState::Show) {
    myLooks[entity->Id].afterSkill = state;
    SetState(entity, GrassState::Show, {});
  }
  bool isOfWeapon = skill->mySkillEntity()->WeaponId > 0;
  if (!isOfWeapon || !skill->myShowWeaponInGrass) return;

  // The weapon is seen, so the arm that swings it must be animated, although the character is hidden.
  SetCulling(character, Animator::Culling::AlwaysAnimate);
  if (auto& weapon = character.myEquipAgent->myWeapon) {
    weapon->SetVisible(true, kHiddenWithOwner);
    SetState(*weapon, GrassState::Show, {});
  }
}

// Restores the look after a skill that has shown its caster. The skill no longer counts as running, and its object may
// be gone by now, so the remembered state decides.
void GrassLooks::OnSkillEnd(MyCharacter& character, BaseAction& action) {
  auto* skill = action.As<SkillAction>();
  if (!skill) return;
  auto entity = character.myCharacterEntity();
  auto afterSkill = std::exchange(myLooks[entity->Id].afterSkill, std::nullopt);
  if (afterSkill) SetState(entity, *afterSkill, myLooks[entity->Id].rim);
  if (skill->myWeaponId < 1) return;  // The skill is no weapon's.
  // A hidden character needn't be animated any more.
  SetCulling(character, Animator::Culling::CullUpdateTransforms);
  if (auto& weapon = character.myEquipAgent->myWeapon) {
    SetState(*weapon, GetState(*entity), myLooks[entity->Id].rim);
    bool isOwnerSeen = character.GetVisibleFlag(VisibleFlag::FADE);  // The grass doesn't hide him.
    weapon->SetVisible(isOwnerSeen, kHiddenWithOwner);
  }
}

// The character has got another body for a while, which must look like the one before.
void GrassLooks::OnTmpBody(MyCharacter& character) {
  auto look = myLooks.Get(character.myEntity->Id);
  if (look.state == GrassState::Hide)
    for (auto& renderer : character.myBodyAgent->myTmpBody->SkinnedRenderers) renderer->SetEnabled(false);
  if (look.state != GrassState::Fade) return;
  // The character's renderers now include those of the new body, which must look half hidden, too. The effect of a
  // tinted cell has to begin anew for that, so the old one ends first.
  SetFaded(character, /*faded=*/false, look.rim);
  SetFaded(character, /*faded=*/true, look.rim);
}

// ---- patches

GrassManager::GrassManager() = default;
GrassManager::~GrassManager() = default;
void GrassManager::Created() { SetInstance(); }

static bool IsFriend(const Ref<CharacterEntity>& entity) { return entity->Faction == MeManager::Faction(); }

List<Weak<Grass>> GrassManager::PatchesOf(const Character& entity) const {
  List<Weak<Grass>> patches;
  for (auto& occupant : myOccupants)
    if (occupant.character == entity) patches.push_back(occupant.grass);
  return patches;
}

List<GrassManager::Character> GrassManager::EnemiesIn(const Weak<Grass>& grass) const {
  List<Character> enemies;
  for (auto& occupant : myOccupants)
    if (occupant.grass == grass && !IsFriend(occupant.character)) enemies.push_back(occupant.character);
  return enemies;
}

bool GrassManager::HasFriend(const Weak<Grass>& grass) const {
  return std::ranges::any_of(
      myOccupants, [&](const Occupant& occupant) { return occupant.grass == grass && IsFriend(occupant.character); });
}

bool GrassManager::HasMeFaction(const List<Weak<Grass>>& grassList) const {
  return std::ranges::any_of(grassList, [this](const Weak<Grass>& grass) { return HasFriend(grass); });
}

// A character steps into a patch. If he is the first of the player's side there, the enemies in it are seen now.
void GrassManager::Enter(const Character& entity, const Weak<Grass>& grass) {
  myOccupants.push_back({entity, grass});
  myLooks.Watch(entity);
  UpdateGrassState(entity);
  for (auto& enemy : EnemiesIn(grass)) UpdateGrassState(enemy);
}

// Whether the match has ended for all. Where the last side wins, a player who is out early has his result already, but
// still sees the others fight.
static bool HasEnded(const Game& game) {
  return game.End && (game.Info()->CompleteType != GameCompleteType::Chiji || MyGameChiji::IsDecided());
}

// A character steps out of a patch. If he was the last of the player's side there, the enemies in it are hidden again.
void GrassManager::Leave(const Character& entity, const Weak<Grass>& grass) {
  auto leaving = std::ranges::find_if(
      myOccupants, [&](const Occupant& occupant) { return occupant.character == entity && occupant.grass == grass; });
  // Once the match has ended, all characters keep their looks.
  if (leaving == myOccupants.end() || !MeManager::MainGame() || HasEnded(*MeManager::MainGame())) return;
  myOccupants.erase(leaving);
  if (PatchesOf(entity).empty())
    myLooks.Forget(entity);
  else
    UpdateGrassState(entity);
  for (auto& enemy : EnemiesIn(grass)) UpdateGrassState(enemy);
}

// Shows or hides a character in grass. An enemy is seen while somebody of the player's side stands in the same patch. A
// spectator sees everybody.
void GrassManager::UpdateGrassState(const Character& entity) {
  bool watching = MeManager::Instance()->IsObserve;
  // In patches friends have this rim, unless the player is a spectator. Everywhere else theirs is myFriendColor.
  myFadeColor = IsFriend(entity) && !watching ? FadeObject::FriendColor : GetFactionColor(entity->Faction);
  SetState(entity, watching || HasMeFaction(PatchesOf(entity)) ? GrassState::Fade : GrassState::Hide);
}

GrassState GrassManager::GetState(const Character& character) const {
  return character ? myLooks.GetState(*character) : GrassState::Show;
}

void GrassManager::SetState(const Character& entity, GrassState state) { myLooks.SetState(entity, state, myFadeColor); }
void GrassManager::SetState(Weapon& weapon, GrassState state) { myLooks.SetState(weapon, state, myFadeColor); }

// The colour of the rim around characters of a side who stand in grass.
Color GrassManager::GetFactionColor(int32_t faction) const {
  int32_t own = MeManager::Faction();
  if (faction == own) return myFriendColor;
  if (myEnemyColors.empty()) return FadeObject::EnermyColor;
  // Enemies have one colour, or each of their sides has its own: then the player's side is left out of the count.
  int index = MyGame::Instance()->UseSeparateEnemyGrassColor ? faction - (faction > own) : 0;
  return myEnemyColors[static_cast<size_t>(std::clamp(index, 0, myEnemyColors.Count() - 1))];
}

void GrassManager::CreateFade(const Weak<Renderer>& rnd) { CreateFade(rnd, myFadeColor); }

// Draws the renderer as half hidden, with a rim of this colour.
void GrassManager::CreateFade(const Weak<Renderer>& rnd, Color color) {
  if (!rnd) return;
  std::erase_if(myFades, [](const Ref<FadeObject>& fade) { return !fade->myRender; });
  auto known = std::ranges::find(myFades, rnd, &FadeObject::myRender);
  auto fade = known == myFades.end() ? myFades.emplace_back(FadeObject::Create(rnd)) : *known;
  fade->SetColor(color);
}

// Draws the renderer as usual again.
void GrassManager::DestroyFade(const Weak<Renderer>& rnd) {
  auto fade = std::ranges::find(myFades, rnd, &FadeObject::myRender);
  if (fade == myFades.end()) return;
  ShaderEffect::Destroy(*fade);
  myFades.erase(fade);
}
