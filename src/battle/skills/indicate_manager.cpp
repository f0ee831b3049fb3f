#include "battle/skills/indicate_manager.h"

#include "battle/actions/action_agent.h"
#include "battle/actions/skill_actions.h"
#include "battle/control/drag_skill_button.h"
#include "battle/control/my_control_manager.h"
#include "battle/match/my_game.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/weapon_kinds.h"
#include "battle/skills/skill_indicate.h"
#include "battle/skills/skill_lookup.h"
#include "battle_ui/hud/cancel_skill_region.h"
#include "battle_ui/hud/skill_panel.h"

REGISTER_COMPONENT(IndicateManager)
REGISTER_COMPONENT(BroadcastIndicateManager)

// Whom the buttons command: the player's own character or, while he steers another one, that. Null without any.
static Weak<MyCharacter> Hero() { return MeManager::MainControlCharacter(); }

static Ptr<const SkillIndicateInfo> IndicateOf(Ptr<const SkillInfo> skill) {
  return skill ? IndicateInfoManager::GetIndicateInfo(skill->IndicateId) : nullptr;
}

static Ptr<const SkillInfo> SkillOf(BaseAction& action) {
  auto* skill = action.As<SkillAction>();
  return skill ? skill->mySkillInfo : nullptr;
}

void IndicateManager::Created() { SetInstance(); }

void IndicateManager::Started() {
  GameUIBase::Started();
  if (auto control = MyControlManager::Instance())
    control->OnAimPosUpdate.Add(this, &IndicateManager::UpdateIndicatePos);
  MeManager::Instance()->OnControlCharacterUpdated.Add(this, &IndicateManager::OnControlCharacterUpdated);
}

void IndicateManager::MeUpdate(MyCharacter* preChar, MyCharacter* postChar) {
  // While the player steers another character, only OnControlCharacterUpdated tells of a change.
  if (Hero() == MeManager::MainCharacter()) OnControlCharacterUpdated(preChar, postChar);
}

// The stick and the buttons command another character now. The marks go, and follow his skills from now on.
void IndicateManager::OnControlCharacterUpdated(const Weak<MyCharacter>& pre, const Weak<MyCharacter>& post) {
  if (pre) {
    pre->myActionAgent->OnActionStart.RemoveAll(this);
    pre->myActionAgent->OnActionEnd.RemoveAll(this);
    HideIndicate(/*force=*/true);
  }
  myCurrentSkillStart = 0;
  if (!post) return;
  post->myActionAgent->OnActionStart.Add(this, &IndicateManager::HandleOnActionStart);
  post->myActionAgent->OnActionEnd.Add(this, &IndicateManager::HandleOnActionEnd);
}

// A skill of the character has started. Some show their marks again while their button is still held.
void IndicateManager::HandleOnActionStart(Node*, BaseAction& action) {
  auto skill = SkillOf(action);
  if (!skill) return;
  myCurrentSkillStart = skill->ClassId;  // set before the marks are shown, which look by it whether they are refused
  // The marks may have been hidden since the press, and the button forgotten with them.
  if (!myBtn) myBtn = myPreBtn;
  if (auto indicate = IndicateOf(skill); indicate && indicate->ShowOnSkillStart && myBtn && myBtn->IsDown())
    // The button is copied, as HideIndicate may clear myBtn meanwhile.
    ShowIndicate(skill->ClassId, Btn(myBtn), SkillPanel::Instance()->myCancelRegion, /*force=*/true);
}

// A skill is over, and with it the marks that were shown while it ran.
void IndicateManager::HandleOnActionEnd(Node*, BaseAction& action, bool) {
  auto skill = SkillOf(action);
  if (!skill) return;
  myCurrentSkillStart = 0;
  if (auto indicate = IndicateOf(skill); indicate && indicate->ShowOnSkillStart && myBtn) HideIndicate(/*force=*/true);
}

// ---- showing

// GetAttackSkill of an empty gun is its throw. But while it reloads, the server doesn't throw it, and the button still
// stands for a shot.
int32_t IndicateManager::AttackSkillOf(const Weapon& weapon) {
  auto* gun = dynamic_cast<const WeaponWithBullet*>(&weapon);
  bool isReloading = gun && !gun->CanDoSkill() && gun->GetClip() > 0;
  return isReloading ? weapon.myWeaponEntity()->GetSkillId() : weapon.GetAttackSkill();
}

// Shows the marks myDelay seconds after a button has been pressed, so that a short press shows none.
void IndicateManager::ShowIndicateDelay(int32_t skillId, const Btn& btn, const Region& region) {
  // The marks of the last skill may still wait for its start. They go now.
  if (myDelayHiding) HideIndicate(/*force=*/true);
  myBtn = btn;
  Run(myShowing, ShowLater(skillId, btn, region));
}

Routine IndicateManager::ShowLater(int32_t skillId, Btn btn, Region region) {
  co_await Seconds(myDelay);
  ShowIndicate(skillId, btn, region);
}

void IndicateManager::ShowIndicate(int32_t skillId, const Btn& btn, const Region& region, bool force) {
  auto skill = FindSkillInfo(skillId);
  ShowIndicate(skillId, skill ? skill->IndicateId : 0, btn, region, force);
}

// A skillId of 0 is the attack of the weapon in hand. `force`: shows the marks of just this skill, whatever the weapon
// would do now.
void IndicateManager::ShowIndicate(int32_t skillId, int32_t indicateId, const Btn& btn, const Region& region,
                                   bool force) {
  if (!Hero()) return;
  // The marks of another skill go, and so do those that only wait for the start of theirs.
  if (myDelayHiding || (myCurrentSkillId != 0 && myCurrentSkillId != skillId)) HideIndicate(/*force=*/true);
  myBtn = btn;

  // Marks that are shown already go on with their own skill.
  auto skill = mySkillInfo;
  auto indicate = myIndicateInfo;
  if (!myIndicateUnit) {
    skill = FindSkillInfo(skillId);
    indicate = IndicateInfoManager::GetIndicateInfo(indicateId);
    // The attack button shows the marks of what the weapon would do now.
    bool attack = skillId == 0 || (!force && indicate && indicate->SkillType == IndicateSkillType::Attack);
    auto& weapon = Hero()->myEquipAgent->myWeapon;
    if (attack && weapon && AttackSkillOf(*weapon) != skillId) {
      skill = FindSkillInfo(AttackSkillOf(*weapon));
      indicate = IndicateOf(skill);
    }
  }

  // Some skills have other marks while their button is dragged.
  if (btn && btn->IsDrag && indicate && indicate->DragIndicateId > 0) {
    indicate = IndicateInfoManager::GetIndicateInfo(indicate->DragIndicateId);
    HideIndicate(/*force=*/true);
    myBtn = btn;  // HideIndicate has forgotten it.
  }
  if (myIndicateUnit) return;
  myCurrentSkillId = skillId;
  Show(skill, indicate, region, force);
}

// `force`: also for a skill that is cast when its button is pressed, which usually shows no marks.
void IndicateManager::Show(Ptr<const SkillInfo> skill, Ptr<const SkillIndicateInfo> indicate, const Region& region,
                           bool force) {
  mySkillInfo = skill;
  myIndicateInfo = indicate;
  myCancelRegion = region;
  if (!skill || !indicate || (skill->IsSkillDown && !force)) return;
  myIndicateUnit = New<IndicateUnit>(*Hero(), *skill, *indicate, region);
  // Some marks are replaced by others after a while.
  if (indicate->DelayChangeIndicate > 0 && indicate->ChangeIndicateId > 0) {
    After(indicate->DelayChangeIndicate, [=, this, btn = myBtn, asked = myCurrentSkillId] {
      HideIndicate(/*force=*/true);
      myBtn = btn;  // HideIndicate has forgotten these two.
      myCurrentSkillId = asked;
      Show(skill, IndicateInfoManager::GetIndicateInfo(indicate->ChangeIndicateId), region, force);
    });
  }
  EachFrame();  // The marks come at the right place, and not only in the next frame.
}

void IndicateManager::EachFrame() {
  if (!myIndicateUnit || myDelayHiding || !Hero()) return;
  // The marks also look refused while a guide wants another aim.
  bool ready = !myAlwaysShowCancel && CanUseSkill();
  myIndicateUnit->UpdateIndicateState(ready ? SkillIndicateState::Normal : SkillIndicateState::CancelOrDisable);
  UpdateIndicatePos();
  myIndicateUnit->UpdateIndicateScale();
}

// Whether the aimed skill could be used now: it has cooled down, the character has the energy for it, and nothing that
// he does forbids it.
bool IndicateManager::CanUseSkill() const {
  auto& hero = *Hero();
  // The running skill waits for another press of its button.
  if (mySkillInfo->HasNextOperate && myCurrentSkillStart == mySkillInfo->ClassId) return true;
  switch (myIndicateInfo->SkillType) {
    case IndicateSkillType::Attack:
      if (auto& weapon = hero.myEquipAgent->myWeapon; weapon && weapon->IsInCd()) return false;
      [[fallthrough]];
    case IndicateSkillType::Character:
      return hero.CanDoSkill(mySkillInfo->ClassId);
    case IndicateSkillType::Throw:
      return hero.CanDoThrow();
    default:
      return true;
  }
}

// Moves the player's own marks to the aim, and tells the others now and then if they see them.
void IndicateManager::UpdateIndicatePos() {
  if (myBtn && myBtn->IsDrag) myBtnDragData = myBtn->DragData;  // This counts until the marks are hidden.
  if (!myIndicateUnit || !Hero()) return;
  auto& control = *MyControlManager::Instance();
  auto aim = control.GetAimPos();
  // Once its button was dragged, the skill aims where the finger has pointed last, and else where the character looks.
  bool isDrag = myBtnDragData.has_value();
  auto rot = control.GetCurRotationIgnoreTurnSpeed(isDrag ? &*myBtnDragData : nullptr, isDrag);
  myIndicateUnit->UpdateIndicatePos(aim, rot, /*smooth=*/false);
  if (!myIndicateInfo->Broadcast || FrameTime::now - myLastBroadcastTime < myBroadcastInterval) return;
  myLastBroadcastTime = FrameTime::now;
  MeManager::Instance()->DoSkillIndicate(mySkillInfo->ClassId, myIndicateInfo->ClassId, aim, rot);
}

void IndicateManager::UpdateIndicateScale(float scale) {
  if (myIndicateUnit) myIndicateUnit->UpdateIndicateScale(scale);
}

// ---- hiding

// Takes the marks away. Those of some skills stay until the skill has begun, unless it is cancelled or `force` is set.
void IndicateManager::HideIndicate(bool force) {
  bool cancelled = (myCancelRegion && myCancelRegion->Canceled()) || (myIndicateUnit && myIndicateUnit->IsRefused());

  if (!force && !cancelled && myIndicateInfo && myIndicateInfo->DelayHide != 0) {
    myDelayHiding = true;
    myShowing.Stop();
    if (myIndicateUnit) myIndicateUnit->RemoveAllWithoutIndicate();  // Only the main mark stays.
    return Run(DelayHide(myIndicateInfo->DelayHide));
  }

  if (myIndicateInfo && myIndicateInfo->Broadcast) MeManager::Instance()->DoSkillIndicateEnd();
  StopRoutines();  // No marks come later, either.
  myDelayHiding = false;
  myCurrentSkillId = 0;
  mySkillInfo = nullptr;
  myIndicateInfo = nullptr;
  myPreBtn = myBtn;  // HandleOnActionStart may show marks for it again.
  myBtn = nullptr;
  myBtnDragData.reset();
  myCancelRegion = nullptr;
  myIndicateUnit = nullptr;
}

// Hides the marks `seconds` after the skill has started. If the server refuses the skill, as for a character who was
// stunned just before, it never starts. So the wait for that has an end, too.
Routine IndicateManager::DelayHide(float seconds) {
  constexpr double kLongestWait = 2;  // seconds
  double giveUpTime = FrameTime::now + kLongestWait;
  co_await Until([&] { return myCurrentSkillStart != 0 || FrameTime::now >= giveUpTime; });
  co_await Seconds(seconds);
  HideIndicate(/*force=*/true);
}

// ---- the marks of other characters

void BroadcastIndicateManager::Created() { SetInstance(); }

void BroadcastIndicateManager::Init() {
  MyGame::Instance()->OnCharacterDisappear.Add(this,
                                               [this](const Ref<CharacterEntity>& gone) { HideIndicate(gone->Id); });
}

// The server tells where another character aims. His marks glide there, or appear if he aims another skill than before.
void BroadcastIndicateManager::ShowIndicate(MyCharacter& character, int32_t skillClassId, int32_t indicateId,
                                            const Vector3& pos, const Quaternion& rot) {
  int32_t id = character.myEntity->Id;
  if (auto unit = ShownIndicate(id); unit && unit->SkillId() == skillClassId && unit->IndicateId() == indicateId)
    return unit->UpdateIndicatePos(pos, rot, /*smooth=*/true);
  HideIndicate(id);
  auto skill = FindSkillInfo(skillClassId);
  auto indicate = IndicateInfoManager::GetIndicateInfo(indicateId);
  if (!skill || !indicate) return;

  auto unit = myIndicateDict[id] = New<IndicateUnit>(character, *skill, *indicate, /*region=*/nullptr);
  bool isFriend = character.GetFaction() == MeManager::Faction();
  unit->UpdateIndicateState(isFriend ? SkillIndicateState::Normal : SkillIndicateState::Enemy);
  // The mark glides from the character to his aim, from its first frame on.
  unit->UpdateIndicatePos(pos, rot, /*smooth=*/true);
  unit->UpdateIndicatePos(/*smooth=*/true);
  unit->UpdateIndicateScale();
}

void BroadcastIndicateManager::HideIndicate(int32_t id) { myIndicateDict.erase(id); }

void BroadcastIndicateManager::EachFrame() {
  for (auto& [id, unit] : myIndicateDict) {
    unit->UpdateIndicatePos(/*smooth=*/true);
    unit->UpdateIndicateScale();
  }
}
