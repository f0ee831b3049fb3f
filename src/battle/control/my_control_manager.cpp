#include "battle/control/my_control_manager.h"

#include "battle/actions/action_agent.h"
#include "battle/control/drag_skill_button.h"
#include "battle/control/joystick.h"
#include "battle/match/follow_camera.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/move_agent.h"
#include "battle/objects/weapon.h"
#include "battle/skills/indicate_manager.h"
#include "battle/skills/skill_lookup.h"
#include "battle_ui/hud/aim_handler.h"
#include "battle_ui/hud/skill_panel.h"
#include "model/formula.h"

REGISTER_COMPONENT(MyControlManager)

using Pointer = MyControlManager::Pointer;

// Whom the buttons command: the player's own character or, while he steers another one, that. Null without any.
static Weak<MyCharacter> Hero() { return MeManager::MainControlCharacter(); }
static MeManager& Session() { return *MeManager::Instance(); }
static bool IsZero(const Vector3& dir) { return dir.LengthSquared() < 1e-10f; }
static Vector3 ScreenPosition(Pointer e) { return e ? Vector3{e->position.x, e->position.y, 0} : Vector3{}; }

static Vector3 DragOffset(Pointer e) {
  auto drag = e ? e->position - e->pressPosition : Vector2{};
  return {drag.x, 0, drag.y};
}

// The buttons A and B of the screen, to ask how they are pressed. Null without the panel on which they stand.
static Weak<DragSkillButton> ButtonA() { return SkillPanel::Instance() ? SkillPanel::Instance()->myBtnA : nullptr; }
static Weak<DragSkillButton> ButtonB() { return SkillPanel::Instance() ? SkillPanel::Instance()->myBtnB : nullptr; }
static bool IsDragged(const Weak<DragSkillButton>& button) { return button && button->IsDrag; }

void MyControlManager::Created() {
  SetInstance();
  // The session listens to itself. It outlives this match, but a listener that is added again is there only once.
  Session().OnMoveCharacterChange.Add(&Session(), &MeManager::ChangeMoveCharacter);
  // A stick or key that is held also moves the hero who comes next.
  Session().OnCharacterUpdated.Add(this, [this](auto&, auto& now) {
    if (now && !IsZero(myMoveDir)) Session().TryMove(myMoveDir);
  });

  OnMove.Add(this, &MyControlManager::ControlManager_OnMove);
  OnTurn.Add(this, [](const Vector3& dir) {
    if (IsZero(dir))  // The player has let the stick go.
      Session().StopTurn();
    else
      Session().TryTurn(dir);
  });

  // For a finger beyond the stick's outer ring. What it does is up to the server. Our stick has no such ring, and
  // nothing in the client raises this event.
  OnSecondaryMove.Add(this, [this](const Vector3& dir) {
    if (!Hero()) return;
    myMoveDir = dir;
    Session().SecondaryMove(dir);
  });
  OnSecondaryMoveEnd.Add(this, [] { Session().SecondaryMoveEnd(); });

  AddBtnEvent();
  OnBtnActionDown.Add(this, [](Pointer) { Session().DoActionBtnDown(); });
  OnBtnActionUp.Add(this, [](Pointer) { Session().DoActionBtnUp(); });
  OnSkillUp.Add(this, &MyControlManager::MyControlManager_OnSkillUp);
  OnSkillDown.Add(this, &MyControlManager::MyControlManager_OnSkillDown);
  OnSkillDrag.Add(this, &MyControlManager::MyControlManager_OnSkillDrag);
  OnBtnAimAttackDown.Add(this, [](Pointer) { Session().DoAimAttackBtnDown(); });
  OnBtnAimAttackUp.Add(this, [](Pointer) { Session().DoAimAttackBtnUp(); });
  OnBtnAimExit.Add(this, [](Pointer) {
    if (Hero()) Session().DoAimExit();
  });
}

void MyControlManager::AddBtnEvent() {
  OnBtnAUp.Add(this, &MyControlManager::ControlManager_OnBtnAUp);
  OnBtnADown.Add(this, &MyControlManager::ControlManager_OnBtnADown);
  OnBtnBUp.Add(this, &MyControlManager::ControlManager_OnBtnBUp);
  OnBtnBDown.Add(this, &MyControlManager::ControlManager_OnBtnBDown);
  OnBtnBDrag.Add(this, &MyControlManager::ControlManager_OnBtnBDrag);
  OnBtnCDown.Add(this, &MyControlManager::ControlManager_OnBtnCDown);
}

void MyControlManager::RemoveBtnEvent() {
  for (auto* event : {&OnBtnADown, &OnBtnBDown, &OnBtnBDrag, &OnBtnCDown}) event->RemoveAll(this);
  for (auto* event : {&OnBtnAUp, &OnBtnBUp}) event->RemoveAll(this);
}

// ---- the widgets

void MyControlManager::Started() {
  if (auto stick = JoyStickMoveMsg::Instance()) {
    stick->OnMove.Add(this, [this](const Vector3& offset) { HoldDirection(offset.Normalized()); });
    stick->OnStop.Add(this, [this] { HoldDirection({}); });
    // Only a stick with an outer ring raises this, when the finger is back within it. Ours has none.
    stick->OnSecondaryMoveEnd.Add(this, [this] { OnSecondaryMoveEnd(); });
  }
  if (auto turn = JoystickTurnMsg::Instance()) {
    turn->OnTurn.Add(this, [this](const Vector3& offset) { OnTurn(AdjustDirByCamera(offset.Normalized())); });
    turn->OnTurnEnd.Add(this, [this] { OnTurn({}); });
  }
  if (SkillPanel::Instance()) BindSkillPanel();
  if (auto camera = FollowCameraController::Instance())
    camera->OnSettingUpdate.Add(this, &MyControlManager::TurnWithCamera);
}

// Turns presses and drags of the battle screen's buttons into the events of this class.
void MyControlManager::BindSkillPanel() {
  // The events of this class take a pointer, as keys raise them without a PointerEvent.
  auto relay = [this](auto& from, auto& to) {
    from.Add(this, [&to](PointerEvent& e, auto... more) { to(&e, more...); });
  };

  auto& panel = *SkillPanel::Instance();
  relay(panel.OnBtnADown, OnBtnADown);
  relay(panel.OnBtnAUp, OnBtnAUp);
  relay(panel.OnBtnBDown, OnBtnBDown);
  relay(panel.OnBtnBUp, OnBtnBUp);
  relay(panel.OnBtnBDrag, OnBtnBDrag);
  relay(panel.OnBtnActionDown, OnBtnActionDown);
  relay(panel.OnBtnActionUp, OnBtnActionUp);
  relay(panel.OnBtnCDown, OnBtnCDown);
  relay(panel.OnBtnCUp, OnBtnCUp);
  relay(panel.OnSkillBtnUp, OnSkillUp);
  relay(panel.OnSkillBtnDown, OnSkillDown);
  panel.OnSkillBtnDrag.Add(this, [this](int32_t index, const Vector3& offset) { OnSkillDrag(offset, index); });

  if (!panel.myAimHandler) return;
  relay(panel.myAimHandler->OnAimBtnAttackDown, OnBtnAimAttackDown);
  relay(panel.myAimHandler->OnAimBtnAttackUp, OnBtnAimAttackUp);
  relay(panel.myAimHandler->OnAimExitUp, OnBtnAimExit);
}

// ---- the keyboard

void MyControlManager::EachFrame() {
  ReadMoveKeys();
  ReadButtonKeys();
}

// The arrow keys, or W, A, S and D, work like the stick. Only a change is told, so that they don't disturb the stick.
void MyControlManager::ReadMoveKeys() {
  using enum KeyCode;
  auto held = [this](const List<KeyCode>& keys) { return IsAnyKeyHeld(keys) ? 1.f : 0.f; };
  auto dir =
      Vector3{held({RightArrow, D}) - held({LeftArrow, A}), 0, held({UpArrow, W}) - held({DownArrow, S})}.Normalized();
  if (myPreKeyDir != dir) {
    myPreKeyDir = dir;
    HoldDirection(dir);
  }
}

// The keys raise the same events as the buttons on the screen.
void MyControlManager::ReadButtonKeys() {
  using enum KeyCode;
  static const PointerEvent fresh;  // a press that hasn't been dragged; to our listeners null means the same
  auto aiming = [] { return Hero() && Hero()->myActionAgent->IsCurrentActionType(MyActionType::Aim); };

  // For J, K and I the press is told before the release, so that a short tap leaves no button held.
  if (IsKeyDown(J)) OnBtnADown(nullptr);
  if (IsKeyUp(J)) OnBtnAUp(&fresh, /*canceled=*/false);

  if (IsKeyDown(K)) {
    if (aiming())
      OnBtnAimAttackDown(nullptr);
    else
      OnBtnBDown(&fresh);
  }
  if (IsKeyUp(K)) {
    if (aiming())
      OnBtnAimAttackUp(nullptr);
    else
      OnBtnBUp(&fresh, /*canceled=*/false);
  }

  // Slot 0 is the great skill.
  for (auto [key, slot] : {std::pair{U, 1}, {O, 2}, {H, 0}}) {
    // A key may go up and down within one frame. If it isn't held now, it went down first.
    bool up = IsKeyUp(key);
    bool tapped = up && IsKeyDown(key) && !IsKeyHeld(key);
    if (up && !tapped) OnSkillUp(nullptr, slot, /*isDrag=*/false, /*canceled=*/false);
    if (IsKeyDown(key)) OnSkillDown(nullptr, slot);
    if (tapped) OnSkillUp(nullptr, slot, /*isDrag=*/false, /*canceled=*/false);
  }

  if (IsKeyDown(I)) OnBtnCDown(nullptr);
  if (IsKeyUp(I)) OnBtnCUp(nullptr);
}

// From now on the key counts as not pressed. If it is held, it is told once that it has been let go.
void MyControlManager::AddInterrputKey(KeyCode key) {
  if (IsKeyDown(key) || IsKeyHeld(key)) myInterruptKeyDownSet.Add(key);
  myInterruptKeySet.Add(key);
}

void MyControlManager::RemoveInterruptKey(KeyCode key) { myInterruptKeySet.erase(key); }
void MyControlManager::ClearInterruptKey() { myInterruptKeySet.clear(); }

bool MyControlManager::IsKeyDown(KeyCode key) const {
  return !myInterruptKeySet.contains(key) && Input::KeyWentDown(key);
}

bool MyControlManager::IsKeyHeld(KeyCode key) const {
  return !myInterruptKeySet.contains(key) && Input::IsKeyHeld(key);
}

// Whether the key was let go in this frame. For an interrupted key that was held this is true once.
bool MyControlManager::IsKeyUp(KeyCode key) {
  if (myInterruptKeyDownSet.erase(key)) return true;
  return !myInterruptKeySet.contains(key) && Input::KeyWentUp(key);
}

bool MyControlManager::IsAnyKeyHeld(const List<KeyCode>& keys) const {
  return std::ranges::any_of(keys, [this](KeyCode key) { return IsKeyHeld(key); });
}

// ---- directions

void MyControlManager::HoldDirection(const Vector3& screenDir) {
  myHeldDir = screenDir;
  OnMove(AdjustDirByCamera(screenDir));
}

// Keys and stick tell a direction only when it changes. When the match's camera is back from a side view, such as that
// of a goal's celebration, a direction that is still held leads elsewhere.
void MyControlManager::TurnWithCamera() {
  Vector3 dir = AdjustDirByCamera(myHeldDir);
  if (!IsZero(myHeldDir) && !IsZero(dir - myMoveDir)) OnMove(dir);
}

// "Up" on the screen is where the camera looks.
Vector3 MyControlManager::AdjustDirByCamera(const Vector3& dir) const {
  auto camera = FollowCameraController::Instance();
  float yaw = camera ? camera->GetCurrentSetting().yaw : 0;
  return yaw == 0 ? dir : Quaternion::Euler(0, yaw, 0) * dir;
}

Quaternion MyControlManager::GetCurRotation() const {
  auto& agent = *Hero()->myMoveAgent;
  return agent.IsImmediateTurn() && !IsZero(myMoveDir) ? Quaternion::LookRotation(myMoveDir)
                                                       : agent.GetCharacterRotation();
}

// If the button was dragged, the character faces the way of the drag.
Quaternion MyControlManager::GetCurRotation(Pointer e, bool isDrag) const {
  return GetCurRotationIgnoreTurnSpeed(e, isDrag && e && Hero()->myMoveAgent->IsImmediateTurn());
}

Quaternion MyControlManager::GetCurRotationIgnoreTurnSpeed(Pointer e, bool isDrag) const {
  return isDrag ? Quaternion::LookRotation(AdjustDirByCamera(DragOffset(e).Normalized())) : GetCurRotation();
}

// ---- the commands

void MyControlManager::ControlManager_OnMove(const Vector3& dir) {
  myMoveDir = dir;
  if (IsZero(dir))
    Session().Stop();
  else
    Session().TryMove(dir);
}

void MyControlManager::ControlManager_OnBtnADown(Pointer e) {
  if (Hero()) Session().DoThrowBtnDown(GetCurRotation(e, /*isDrag=*/false));
}

void MyControlManager::ControlManager_OnBtnAUp(Pointer e, bool canceled) {
  bool drag = IsDragged(ButtonA());
  if (Hero()) Session().DoThrowBtnUp(GetCurRotation(e, drag), drag, canceled);
}

void MyControlManager::ControlManager_OnBtnCDown(Pointer) {
  if (Hero()) Session().TrySwitchWeapon();
}

// The skill of button B: the weapon's attack, or putting down the character whom the player's hero holds. 0: none.
static std::pair<int32_t, Weak<Weapon>> GetBtnBSkillId() {
  auto& hero = *Hero();
  if (hero.myActionAgent->IsCurrentActionType(MyActionType::CatchCharacter))
    return {hero.Info().PopCharacterSkillId, nullptr};
  auto& weapon = hero.myEquipAgent->myWeapon;
  return {weapon ? weapon->GetAttackSkill() : 0, weapon};
}

// By how much the properties of hero and weapon lengthen the reach of an aimed skill.
static float MaxRangeScale(int32_t skillId, const Weak<Weapon>& weapon) {
  return weapon ? Formula::GetControlDistScale(skillId, PropsWithKits(*Hero(), weapon)).max : 1;
}

void MyControlManager::ControlManager_OnBtnBDown(Pointer e) {
  if (!Hero()) return;
  Session().DoAttackBtnDown(GetCurRotation(e, IsDragged(ButtonB())), ScreenPosition(e));
  auto [skillId, weapon] = GetBtnBSkillId();
  CheckAim(skillId, weapon);
}

void MyControlManager::ControlManager_OnBtnBDrag(Pointer e) {
  if (!Hero()) return;
  Session().DoAttackBtnDrag(GetCurRotation(e, IsDragged(ButtonB())), ScreenPosition(e));
  auto [skillId, weapon] = GetBtnBSkillId();
  if (skillId != myCurrentBtnBSkillId) CheckAim(skillId, weapon);  // The weapon or its skill has changed.
  if (!IsAiming(ControlAimBtn::BtnB, skillId)) return;
  if (myAimSkill->UpdateMaxAimDist) myAimMaxRangeScale = MaxRangeScale(skillId, weapon);
  DragAim(DragOffset(e));
}

void MyControlManager::ControlManager_OnBtnBUp(Pointer e, bool canceled) {
  if (!Hero()) return;
  // The player may have switched to a weapon whose skill isn't aimed, while the aim for the last one's skill goes on.
  bool hasAimedThisSkill = IsAiming(ControlAimBtn::BtnB, myCurrentBtnBSkillId);
  myCurrentBtnBSkillId = 0;
  bool drag = IsDragged(ButtonB());
  if (myAimBtn != ControlAimBtn::BtnB)
    return Session().DoAttackBtnUp(GetCurRotation(e, drag), drag, canceled, ScreenPosition(e));

  EndAim();
  // What was aimed for another skill isn't cast, but the button must not stay held, here or on the server.
  bool longPress = ButtonB() && ButtonB()->IsLongPress;
  Session().DoAttackBtnAimUp(myAimPos, canceled || !hasAimedThisSkill, drag, longPress);
}

// Tells the server of the press and, if the skill has to be aimed, begins to aim. Some skills are cast by themselves
// when they have been aimed for too long (DelaySkillUp).
void MyControlManager::MyControlManager_OnSkillDown(Pointer e, int32_t skillIndex) {
  auto hero = Hero();
  if (!hero) return;
  Session().DoSkillBtnDown(GetCurRotation(e, /*isDrag=*/false), skillIndex);
  auto skill = FindSkillInfo(hero->GetSkill(skillIndex));
  if (!skill || !skill->NeedAim) return;
  float rangeScale = hero->GetScale() * hero->myCharacterEntity()->GetFloatProp(PropType::AimDistScale);
  // Unlike the attack button and toys, a skill takes the place of whatever is being aimed.
  StartAim(ControlAimBtn::BtnSkill, skill, rangeScale, /*maxRangeScale=*/1);
  mySkillUpCoro.Stop();
  if (skill->MaxAimTime > 0) Run(mySkillUpCoro, DelaySkillUp(skill->MaxAimTime, skillIndex));
}

// Some skills can be aimed for a certain time only. They are then cast as if the button had been let go. When it really
// is, the server is asked for the skill once more, and refuses unless it is ready again by then.
Routine MyControlManager::DelaySkillUp(float time, int32_t index) {
  co_await Seconds(time);
  // The button is still held, so it can't take away its mark itself.
  if (auto marks = IndicateManager::Instance()) marks->HideIndicate();
  MyControlManager_OnSkillUp(nullptr, index, /*isDrag=*/false, /*canceled=*/false);
}

void MyControlManager::MyControlManager_OnSkillDrag(const Vector3& offset, int32_t skillIndex) {
  if (Hero() && IsAiming(ControlAimBtn::BtnSkill, Hero()->GetSkill(skillIndex))) DragAim(offset);
}

void MyControlManager::MyControlManager_OnSkillUp(Pointer e, int32_t skillIndex, bool isDrag, bool canceled) {
  mySkillUpCoro.Stop();
  if (!Hero()) return;
  if (myAimBtn != ControlAimBtn::BtnSkill)
    return Session().DoSkillBtnUp(GetCurRotation(e, isDrag), skillIndex, isDrag, canceled);

  // If the slot has another skill by now, or this is the button of another slot, what was aimed isn't cast. The server
  // needn't be told, as it doesn't note which buttons of skills are held.
  bool hasAimedThisSkill = IsAiming(ControlAimBtn::BtnSkill, Hero()->GetSkill(skillIndex));
  EndAim();
  if (hasAimedThisSkill) Session().DoSkillBtnAimUp(myAimPos, skillIndex, isDrag, canceled);
}

// The button of a toy only shows where that would land. Its own screen (GameToyItem) reads that place by GetAimPos and
// sends the request, before it calls OnBtnGameToyUp.
void MyControlManager::OnBtnGameToyDown(Pointer, int32_t skillId) {
  auto skill = FindSkillInfo(skillId);
  if (myAimBtn == ControlAimBtn::None && skill && Hero())
    StartAim(ControlAimBtn::BtnToy, skill, /*rangeScale=*/1, /*maxRangeScale=*/1);
}

void MyControlManager::OnBtnGameToyDrag(Pointer e, int32_t skillId) {
  if (IsAiming(ControlAimBtn::BtnToy, skillId)) DragAim(DragOffset(e));
}

void MyControlManager::OnBtnGameToyUp(Pointer, int32_t) {
  if (myAimBtn == ControlAimBtn::BtnToy) myAimBtn = ControlAimBtn::None;
}

// ---- the aim

// `rangeScale` lengthens the whole reach of the skill, and `maxRangeScale` only its far end.
void MyControlManager::StartAim(ControlAimBtn btn, Ptr<const SkillInfo> skill, float rangeScale, float maxRangeScale) {
  myAimBtn = btn;
  myAimSkill = skill;
  myAimRangeScale = rangeScale;
  myAimMaxRangeScale = maxRangeScale;
  myAimDir = Hero()->node->Rotation() * skill->DefaultAimDir;
  SetAimPos(Hero()->node->Position());  // LateFrame moves it on by myAimDir.
}

// Brings the aim point up to date before the skill is cast. Otherwise a tap within one frame would aim at the
// character's own feet.
void MyControlManager::EndAim() {
  LateFrame();
  myAimBtn = ControlAimBtn::None;
}

// If the skill of button B has to be aimed, that begins now. It never takes the aim from a skill's button or a toy.
void MyControlManager::CheckAim(int32_t skillId, const Weak<Weapon>& weapon) {
  myCurrentBtnBSkillId = skillId;
  auto skill = FindSkillInfo(skillId);
  if (!skill || !skill->NeedAim || myAimBtn == ControlAimBtn::BtnSkill || myAimBtn == ControlAimBtn::BtnToy) return;
  StartAim(ControlAimBtn::BtnB, skill, weapon ? weapon->myWeaponEntity()->Scale : 1, MaxRangeScale(skillId, weapon));
}

bool MyControlManager::IsAiming(ControlAimBtn btn, int32_t skillId) const {
  return myAimBtn == btn && myAimSkill->ClassId == skillId;
}

void MyControlManager::DragAim(const Vector3& offset) {
  myAimDir = AdjustDirByCamera(offset * myAimScale * myAimSkill->AimSensitivity);
}

void MyControlManager::SetAimPos(const Vector3& pos) {
  myAimPos = pos;
  OnAimPosUpdate();
}

// The point that is aimed at. While nothing is aimed, it is where the hero stands.
Vector3 MyControlManager::GetAimPos() const {
  return myAimBtn != ControlAimBtn::None || !Hero() ? myAimPos : Hero()->node->Position();
}

// Moves the aim point with the hero, and keeps it within the reach of the skill. A MaxAimDist of 0 sets no limit.
void MyControlManager::LateFrame() {
  if (myAimBtn == ControlAimBtn::None || !Hero()) return;
  float minDistance = myAimSkill->MinAimDist * myAimRangeScale;
  float maxDistance = myAimSkill->MaxAimDist * myAimRangeScale * myAimMaxRangeScale;
  if (myAimDir.Length() < minDistance)
    myAimDir = myAimDir.Normalized() * minDistance;
  else if (myAimSkill->MaxAimDist > 0 && myAimDir.Length() > maxDistance)
    myAimDir = myAimDir.Normalized() * maxDistance;
  SetAimPos(Hero()->node->Position() + myAimDir);
}
