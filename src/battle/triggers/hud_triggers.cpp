// Kinds that reach into the battle screen. In a scene without it they show nothing.
//
// An effect runs on its source, which is always there at the start and may be gone later. `run` holds what changes
// during a run, and is new at each start. KeepRunningIf ends the effect unless its condition holds, and returns whether
// it does.

#include "battle/actions/action_agent.h"
#include "battle/actions/action_kit.h"
#include "battle/control/joystick.h"
#include "battle/objects/my_character.h"
#include "battle/objects/weapon_kinds.h"
#include "battle/triggers/trigger_kit.h"
#include "battle_ui/hud/attach_ui.h"
#include "battle_ui/hud/game_ui_root.h"
#include "battle_ui/hud/skill_panel.h"
#include "battle_ui/mini_map/mini_map_managers.h"
#include "net/local_event_manager.h"

// Whether stick and buttons command this character: the player's own, unless he steers another one.
static bool IsControlled(const Weak<MyCharacter>& character) {
  auto controlled = MeManager::MainControlCharacter();
  return controlled ? character == controlled : IsMainCharacter(character);
}

// ---- hiding parts of the screen

struct HideSkillBtnTrigger : BaseTrigger {
  bool myHideSwitchBtn = false, myHideThrowBtn = false, myHideWeaponBtn = false;
  bool myHideUniqueSkillBtn = false, myHideRollBtn = false, myHideExtraSkillBtn = false;
  struct {
    Weak<SkillPanel> panel;
  } run;
  void OnTriggerStart() override;
  void OnTriggerFadeout(float) override { OnTriggerEndBase(); }  // The buttons are back before the effect is gone.
  void OnTriggerEnd() override { ChangeHideCounts(-1); }
  void ChangeHideCounts(int32_t by);
  TRIGGER(HideSkillBtnTrigger, BaseTrigger, myHideSwitchBtn, myHideThrowBtn, myHideWeaponBtn, myHideUniqueSkillBtn,
          myHideRollBtn, myHideExtraSkillBtn)
};
REGISTER_COMPONENT(HideSkillBtnTrigger)

void HideSkillBtnTrigger::OnTriggerStart() {
  // The effects of other characters leave run.panel null, and hide nothing.
  if (IsControlled(mySourceCharacter())) run.panel = SkillPanel::Instance();
  ChangeHideCounts(1);
}

// Several effects may hide the same button. It is seen again when the last of them has taken its count back.
void HideSkillBtnTrigger::ChangeHideCounts(int32_t by) {
  using Button = std::pair<bool, SkillPanel::Control>;
  for (auto [hides, control] : {Button{myHideSwitchBtn, SkillPanel::BtnC},
                                {myHideThrowBtn, SkillPanel::BtnA},
                                {myHideWeaponBtn, SkillPanel::BtnB},
                                {myHideUniqueSkillBtn, SkillPanel::CharacterSkill},
                                {myHideRollBtn, SkillPanel::NormalSkill},
                                {myHideExtraSkillBtn, SkillPanel::ExtraSkill}})
    if (hides && run.panel) run.panel->ChangeHideCount(control, by);
}

struct HideJoystickTrigger : BaseTrigger {
  struct {
    Weak<JoystickVibible> joystick;
  } run;
  void OnTriggerStart() override;
  void OnTriggerEnd() override;
  TRIGGER(HideJoystickTrigger, BaseTrigger)
};
REGISTER_COMPONENT(HideJoystickTrigger)

void HideJoystickTrigger::OnTriggerStart() {
  // The stick is shown by what the player's own character does, even while he steers another one. It counts how often
  // it is hidden, so several effects may do so at once.
  if (IsMainCharacter(mySourceCharacter())) run.joystick = JoystickVibible::Instance();
  if (run.joystick) run.joystick->Hide();
}

void HideJoystickTrigger::OnTriggerEnd() {
  if (run.joystick) run.joystick->Show();
}

// Hides the bars over a character.
struct HideAttachUITrigger : BaseTrigger {
  void OnTriggerStart() override;
  void OnTriggerEnd() override;
  COMPONENT(HideAttachUITrigger, BaseTrigger)
};
REGISTER_COMPONENT(HideAttachUITrigger)

void HideAttachUITrigger::OnTriggerStart() {
  if (KeepRunningIf(bool(mySourceCharacter()))) mySourceCharacter()->HideAttachUI(this, /*hide=*/true);
}

void HideAttachUITrigger::OnTriggerEnd() {
  if (mySourceCharacter()) mySourceCharacter()->HideAttachUI(this, /*hide=*/false);
}

// ---- showing something on the screen

// Shows a part of the screen over the source or the target. Without a target it follows nobody.
struct AttachUITrigger : BaseTrigger {
  Weak<Node> myUIPrefab;
  bool myAttachToTarget = false;
  struct {
    Weak<Node> ui;
  } run;
  void OnTriggerStart() override;
  void EachFrame() override { KeepRunningIf(bool(mySource())); }
  void OnTriggerEnd() override { TriggerKit::Destroy(run.ui); }
  TRIGGER(AttachUITrigger, BaseTrigger, myUIPrefab, myAttachToTarget)
};
REGISTER_COMPONENT(AttachUITrigger)

void AttachUITrigger::OnTriggerStart() {
  if (!KeepRunningIf(myUIPrefab && GameUIRoot::Instance())) return;
  run.ui = UIUtils::Instantiate(*myUIPrefab, *GameUIRoot::Instance()->myAttachSlot);
  run.ui->Get<AttachToObjUI>()->SetAttachObject((myAttachToTarget ? myTarget() : mySource()).get());
}

// Shows a part of the screen while the source is the player's own character.
struct ShowUITrigger : BaseTrigger {
  Weak<Node> myUIPrefab;
  Text myParent;  // a node of the screen: its name, and perhaps a path below it
  struct {
    Weak<Node> ui;
    Weak<InOutObject> inOut;
  } run;
  void OnTriggerStart() override;
  void OnTriggerFadeout(float) override;
  void OnTriggerEnd() override { TriggerKit::Destroy(run.ui); }
  TRIGGER(ShowUITrigger, BaseTrigger, myUIPrefab, myParent)
};
REGISTER_COMPONENT(ShowUITrigger)

void ShowUITrigger::OnTriggerStart() {
  if (!KeepRunningIf(myUIPrefab && IsMainCharacter(mySourceCharacter()))) return;
  // The scene is searched for the first name of the path; the others lead on from there.
  size_t slash = myParent.find('/');
  auto parent = World::Find(myParent.substr(0, slash));
  if (parent && slash != Text::npos) parent = parent->Child(myParent.substr(slash + 1));
  if (!KeepRunningIf(bool(parent))) return;
  run.ui = TriggerKit::CreateShownCopy(myUIPrefab, parent.get());
  run.inOut = run.ui->GetBelow<InOutObject>();
  if (run.inOut) run.inOut->In();  // plays the way in which it appears
}

void ShowUITrigger::OnTriggerFadeout(float) {
  if (run.inOut) run.inOut->Out();
}

// Lets the source say something in a bubble.
struct SpeekTrigger : BaseTrigger {
  Text myContent;  // text key
  void OnTriggerStart() override;
  COMPONENT(SpeekTrigger, BaseTrigger, myContent)
};
REGISTER_COMPONENT(SpeekTrigger)

void SpeekTrigger::OnTriggerStart() {
  if (auto events = LocalEventManager::Instance())
    events->OnSpeek(mySource().get(), LanguageManager::GetText(myContent), /*seconds=*/2);
}

// ---- shields

// Shows an amount in a character's shield bar, for as long as he has it.
struct LocalShieldTrigger : BaseTrigger {
  float myShieldPercent = 1;
  virtual std::optional<int32_t> Amount() const = 0;
  void OnTriggerStart() override { KeepRunningIf(bool(mySourceCharacter())); }
  void EachFrame() override;
  void OnTriggerEnd() override;
  COMPONENT(LocalShieldTrigger, BaseTrigger, myShieldPercent)
};
REGISTER_COMPONENT(LocalShieldTrigger)

void LocalShieldTrigger::EachFrame() {
  if (auto amount = mySourceCharacter() ? Amount() : std::nullopt; KeepRunningIf(amount.has_value()))
    mySourceCharacter()->FireLocalShieldUpdated(ClampTo<int32_t>(static_cast<float>(*amount) * myShieldPercent));
}

void LocalShieldTrigger::OnTriggerEnd() {
  if (mySourceCharacter()) mySourceCharacter()->FireLocalShieldUpdated(0);
}

// Shows the character's energy.
struct ShowEnergyAsShieldTrigger : LocalShieldTrigger {
  std::optional<int32_t> Amount() const override;
  COMPONENT(ShowEnergyAsShieldTrigger, LocalShieldTrigger)
};
REGISTER_COMPONENT(ShowEnergyAsShieldTrigger)

std::optional<int32_t> ShowEnergyAsShieldTrigger::Amount() const {
  auto entity = mySourceCharacter()->myCharacterEntity();
  return entity ? std::optional(entity->GetEnegy()) : std::nullopt;
}

// Shows how much the shield in the character's hand still bears.
struct ShowShieldQualityAsShieldTrigger : LocalShieldTrigger {
  void OnTriggerStart() override { KeepRunningIf(TriggerKit::WeaponInHand(mySourceCharacter())); }
  std::optional<int32_t> Amount() const override;
  COMPONENT(ShowShieldQualityAsShieldTrigger, LocalShieldTrigger)
};
REGISTER_COMPONENT(ShowShieldQualityAsShieldTrigger)

// Absent if the character holds no shield.
std::optional<int32_t> ShowShieldQualityAsShieldTrigger::Amount() const {
  auto* shield = dynamic_cast<WeaponShield*>(TriggerKit::WeaponInHand(mySourceCharacter()));
  if (!shield || !shield->myEntity) return std::nullopt;
  // A broken shield stops nothing for some seconds, though its record says that it is whole again. The pause after a
  // stroke is shorter.
  constexpr float kShortestRepair = 1;
  return shield->GetCDRemain() >= kShortestRepair ? 0 : shield->GetShieldQuality();
}

// The bar of the protecting status whose cookie is the parameter "action_cookie".
struct CreateActionShieldHpTrigger : BaseTrigger {
  Weak<Node> myHpPrefab;
  struct {
    int32_t cookie = 0;  // of the status whose bar goes at the end, if it has got one; 0: none
  } run;
  void OnTriggerStart() override;
  void OnTriggerEnd() override;
  TRIGGER(CreateActionShieldHpTrigger, BaseTrigger, myHpPrefab)
};
REGISTER_COMPONENT(CreateActionShieldHpTrigger)

void CreateActionShieldHpTrigger::OnTriggerStart() {
  auto* actions = TriggerKit::ActionAgentOf(mySource());
  auto cookie = Param<int32_t>("action_cookie");  // names the protecting status among the source's actions
  if (!actions || !cookie || !GameUIRoot::Instance()) return;
  run.cookie = *cookie;
  if (auto action = actions->GetActionByCookie(*cookie))
    GameUIRoot::Instance()->CreateActionShieldHpUI(*action, *myHpPrefab);
}

void CreateActionShieldHpTrigger::OnTriggerEnd() {
  if (auto root = GameUIRoot::Instance(); root && run.cookie > 0) root->DestroyActionShieldHpUI(run.cookie);
}

// ---- the mini-map

// Marks the source on the mini-map.
struct AttachMiniMapPointTrigger : BaseTrigger {
  Weak<Node> myPointPrefeb;
  bool RemovePointByEnd = false;  // false: the mark outlives the effect, for a RemoveMiniMapPointTrigger to take away
  bool AttachToObject = false, AttachToSelf = false;  // the source's node or its own, in place of the source's entity
  struct {
    std::optional<int32_t> point;
  } run;
  void OnTriggerStart() override;
  void OnTriggerEnd() override;
  TRIGGER(AttachMiniMapPointTrigger, BaseTrigger, myPointPrefeb, RemovePointByEnd, AttachToObject, AttachToSelf)
};
REGISTER_COMPONENT(AttachMiniMapPointTrigger)

void AttachMiniMapPointTrigger::OnTriggerStart() {
  auto object = mySource()->Get<MyGameObject>();
  auto marks = GlobalMiniMapManager::Instance();
  if (!object || !marks) return;
  if (AttachToSelf)
    run.point = marks->AddPoint(*myPointPrefeb, *node);
  else if (AttachToObject)
    run.point = marks->AddPoint(*myPointPrefeb, *mySource());
  else if (object->myEntity)  // Goods on show, for example, have no record in the match.
    run.point = marks->AddPoint(*myPointPrefeb, *object->myEntity);
}

void AttachMiniMapPointTrigger::OnTriggerEnd() {
  if (auto marks = GlobalMiniMapManager::Instance(); marks && run.point && RemovePointByEnd)
    marks->RemovePoint(*run.point);
}

// Removes the mark that an AttachMiniMapPointTrigger has set for the source's node, or for its record in the match.
struct RemoveMiniMapPointTrigger : BaseTrigger {
  bool AttachToObject = false;
  void OnTriggerStart() override;
  COMPONENT(RemoveMiniMapPointTrigger, BaseTrigger, AttachToObject)
};
REGISTER_COMPONENT(RemoveMiniMapPointTrigger)

void RemoveMiniMapPointTrigger::OnTriggerStart() {
  auto object = mySource()->Get<MyGameObject>();
  auto marks = GlobalMiniMapManager::Instance();
  if (!object || !marks) return;
  if (AttachToObject)
    marks->RemovePoint(*mySource());
  else if (object->myEntity)
    marks->RemovePoint(*object->myEntity);
}
