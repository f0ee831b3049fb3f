#include "battle_ui/hud/skill_buttons.h"

#include "battle/actions/action_agent.h"
#include "battle/actions/action_requests.h"
#include "battle/actions/ride_actions.h"
#include "battle/actions/ride_manager.h"
#include "battle/actions/skill_actions.h"
#include "battle/actions/status_actions.h"
#include "battle/control/drag_skill_button.h"
#include "battle/control/joystick.h"
#include "battle/control/my_control_manager.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/my_character.h"
#include "battle/skills/indicate_manager.h"
#include "battle/skills/skill_scenario.h"
#include "battle_ui/hud/button_gauges.h"
#include "battle_ui/hud/cancel_skill_region.h"
#include "battle_ui/hud/skill_panel.h"
#include "battle_ui/hud_utils.h"
#include "model/formula.h"
#include "model/moving_entities.h"
#include "model/skill_info.h"
#include "model/weapon_entities.h"
#include "net/local_event_manager.h"
#include "net/my_event_manager.h"
#include "net/push.h"
#include "startup/template_asset.h"
#include "ui/windows/window_name.h"

REGISTER_COMPONENT(CharacterSkillBtn)
REGISTER_COMPONENT(CharacterDefSkillBtn)
REGISTER_COMPONENT(AngerSlider)
REGISTER_COMPONENT(AngerSliderControl)
REGISTER_COMPONENT(ChargeSliderMsg)
REGISTER_COMPONENT(ActionBtnSlot)
REGISTER_COMPONENT(GameActionBtn)
REGISTER_COMPONENT(ChangeCharacterBtn)
REGISTER_COMPONENT(RideBtns)

// Whether the character turns where that button is dragged. JoystickTurnMsg does it for the buttons on its list.
static void SetDragTurnsCharacter(const Weak<DragSkillButton>& button, bool turns) {
  auto stick = JoystickTurnMsg::Instance();
  if (!stick || !button) return;
  if (turns)
    stick->AddBtn(button);
  else
    stick->RemoveBtn(button);
}

// ---- skills

void CharacterSkillBtn::Created() {
  myButton->OnDown.Add(this, &CharacterSkillBtn::OnSkillDown);
  myButton->OnUp.Add(this, &CharacterSkillBtn::OnSkillUp);
  myButton->OnButtonDrag.Add(this, &CharacterSkillBtn::OnSkillDrag);
  myButton->OnButtonDragEnd.Add(this, [this] {
    if (auto panel = SkillPanel::Instance()) panel->FireSkillDragEnd(mySkillIndex);  // See OnSkillUp.
  });
}

void CharacterSkillBtn::Destroyed() { SetDragTurnsCharacter(myButton, false); }

void CharacterSkillBtn::InitSkill(MyCharacter* character, int32_t index) {
  if (myCharacter != character || mySkillIndex != index) myTempIcon = {};
  myCharacter = character;
  mySkillIndex = index;
  mySubscriptions.Clear();
  if (!character) return;
  ShowSkill();

  // Some statuses put another skill into a slot while they last.
  auto showOther = [this](Node*, BaseAction& action, auto...) {
    if (action.As<ICharacterSkillAction>()) ShowSkill();
  };
  mySubscriptions.Add(character->myActionAgent->OnActionStart, this, showOther);
  mySubscriptions.Add(character->myActionAgent->OnActionEnd, this, showOther);

  // These events tell of all characters, so their listeners needn't change with the character: Add replaces those of
  // the last call.
  auto events = LocalEventManager::Instance();
  if (!events) return;
  events->OnSkillUpdate.Add(this, [this](MyCharacter* changed, int32_t slot) {
    if (myCharacter == changed && mySkillIndex == slot) ShowSkill();
  });
  events->OnSkillImageUpdate.Add(this, [this](MyCharacter* changed, const Text& icon, int32_t slot) {
    if (myCharacter != changed || mySkillIndex != slot) return;
    myTempIcon = icon;  // An effect has set this icon. An empty one brings back the skill's own.
    RefreshIcon();
  });
}

int32_t CharacterSkillBtn::SkillId() const { return myCharacter ? myCharacter->GetSkill(mySkillIndex) : -1; }

void CharacterSkillBtn::ShowSkill() {
  if (SkillId() < 1) return;  // The slot is empty.
  RefreshIcon();
  if (myCDImage) myCDImage->Init(myCharacter.get(), mySkillIndex);
  // With some skills (CanMultiJoystick) the character walks by the stick, and looks where this button is dragged.
  auto skill = GameEntityManager::GetInfo<SkillInfo>(SkillId());
  SetDragTurnsCharacter(myButton, myAlwaysTurnsCharacter || (skill && skill->CanMultiJoystick));
}

void CharacterSkillBtn::RefreshIcon() {
  auto skill = GameEntityManager::GetEntityInfo(SkillId());
  if (myImage && skill) myImage->sprite = ResourceManager::LoadSprite(myTempIcon.empty() ? skill->Icon : myTempIcon);
}

void CharacterSkillBtn::OnSkillDown(PointerEvent& e) {
  SkillPanel::Instance()->FireSkillBtnDown(e, mySkillIndex);
  IndicateManager::Instance()->ShowIndicateDelay(SkillId(), myButton, myCancelRegion);
}

void CharacterSkillBtn::OnSkillDrag(Node*, PointerEvent& e) {
  SkillPanel::Instance()->FireSkillDrag(mySkillIndex, e);
  IndicateManager::Instance()->ShowIndicate(SkillId(), myButton, myCancelRegion);
}

void CharacterSkillBtn::OnSkillUp(PointerEvent& e) {
  // A button is also let go when the battle screen is destroyed. The other parts may be gone by then.
  if (auto indicators = IndicateManager::Instance()) indicators->HideIndicate();
  if (auto panel = SkillPanel::Instance()) panel->FireSkillBtnUp(e, mySkillIndex, myButton->IsDrag);
  if (myEffectPrefab) AddCopy(*myEffectPrefab, *node->Parent());
}

void CharacterDefSkillBtn::Init() {
  MeManager::Instance()->OnControlCharacterUpdated.Add(
      this, [this](auto&, auto& now) { OnControlCharacterUpdated(now.get()); });
  // The player may steer another character than his own already.
  OnControlCharacterUpdated(MeManager::MainControlCharacter().get());
}

void CharacterDefSkillBtn::MeUpdate(MyCharacter*, MyCharacter* postChar) {
  if (MeManager::MainControlCharacter() == MeManager::MainCharacter()) OnControlCharacterUpdated(postChar);
}

// Shows what this character does without a weapon, by a plain picture if that skill has no icon.
void CharacterDefSkillBtn::OnControlCharacterUpdated(MyCharacter* character) {
  if (!character) return;
  if (auto skill = GameEntityManager::GetInfo<SkillInfo>(character->Info().DefSkillId)) {
    myDefImage->SetEnabled(skill->Icon.empty());
    myImage->SetEnabled(!skill->Icon.empty());
    myImage->sprite = ResourceManager::LoadSprite(skill->Icon);
  }
  SetDragTurnsCharacter(myDragSkillBtn, character->Info().CanAttackBtnTurn);
}

// ---- the gauge of anger

void AngerSlider::InitSkill(MyCharacter* character) {
  mySubscriptions.Clear();
  myCharacter = character;
  if (character) mySubscriptions.Add(character->myCharacterEntity()->OnAngerUpdated, this, &AngerSlider::GlideToAnger);
  Show(Anger());  // at once: it doesn't glide there from another character's anger
}

float AngerSlider::Anger() const {
  auto entity = myCharacter ? myCharacter->myCharacterEntity() : nullptr;
  return entity ? std::min(Fraction(entity->GetAnger(), entity->GetProp(PropType::MaxAnger)), 1.f) : 0;
}

void AngerSlider::Show(float value) {
  mySlider->SetValue(value);
  mySliderEffect->SetLocalScale({1, value, 1});
  myText->text = Format("{0}%", static_cast<int32_t>(value * 100));
}

void AngerSlider::Enabled() { GlideToAnger(); }

void AngerSlider::GlideToAnger() {
  if (IsActive() && !myAngerClearCorotine.IsRunning()) Run(myAngerUpCorotine, SmoothAddAnger());
}

Routine AngerSlider::SmoothAddAnger() {
  constexpr float kCloseEnough = 0.001f;
  constexpr float kPartPerFrame = 0.2f;
  // If the anger changes on the way, GlideToAnger starts this anew.
  for (float target = Anger(); std::abs(mySlider->Value() - target) > kCloseEnough; co_await NextFrame())
    Show(std::lerp(mySlider->Value(), target, kPartPerFrame));
}

void AngerSlider::ResetAnger() {
  // The gauge is emptying. At its end, SmoothClearAnger lets it glide to the present anger.
  if (myAngerClearCorotine.IsRunning()) return;
  myAngerUpCorotine.Stop();
  Show(Anger());
}

void AngerSlider::SetClearAnger(SkillAction& action) {
  // How long the skill takes. A client that comes in the middle of it sees only the rest.
  auto entity = action.mySkillScenario ? action.mySkillScenario->mySkillEntity() : nullptr;
  float speed = entity && entity->Speed > 0 ? entity->Speed : 1;
  ClearAnger(FrameTime::now - action.myEntity->SecondsSinceStart(), action.mySkillInfo->StatusTime / speed);
}

void AngerSlider::ClearAnger(double startTime, double duration) {
  if (!IsActive()) return;
  myAngerUpCorotine.Stop();
  Run(myAngerClearCorotine, SmoothClearAnger(startTime, duration));
}

void AngerSlider::StopClearAnger() { myAngerClearCorotine.Stop(); }

Routine AngerSlider::SmoothClearAnger(double startTime, double totalTime) {
  for (; FrameTime::now - startTime < totalTime; co_await NextFrame())
    Show(std::clamp(1 - Fraction(FrameTime::now - startTime, totalTime), 0.f, 1.f));
  // The character may have won new anger meanwhile.
  Run(myAngerUpCorotine, SmoothAddAnger());
}

// ---- the skill that anger pays for: gauge or button

void AngerSliderControl::Created() { SetInstance(); }

void AngerSliderControl::InitSkill(MyCharacter& character, int32_t index) {
  HasInit = true;
  mySkillIndex = index;
  myCharacter = &character;
  mySubscriptions.Clear();
  if (!UpdateSkillInfo()) return;
  auto& actions = *character.myActionAgent;
  mySubscriptions.Add(actions.OnActionStart, this, &AngerSliderControl::OnActionStart);
  mySubscriptions.Add(actions.OnActionEnd, this, &AngerSliderControl::OnActionEnd);
  mySubscriptions.Add(character.OnSkillReady, this, [this] {
    if (!myClearingAnger) ResetButtonState();
  });
  mySkillBtn->InitSkill(&character, index);
  myAngerSlider->InitSkill(&character);

  // The gauge may still be emptying for the character whom the player had before.
  myDrain.Stop();
  myAngerSlider->StopClearAnger();
  EndClearing();

  // This character may be using the skill already, which can decide between button and gauge.
  if (auto cast = actions.GetActionBySkillID(mySkillInfo->ClassId)) myCurrentSkill = cast->mySkillScenario;
  ResetButtonState();
}

bool AngerSliderControl::UpdateSkillInfo() {
  mySkillInfo = GameEntityManager::GetInfo<SkillInfo>(myCharacter->GetSkill(mySkillIndex));
  if (!mySkillInfo) node->SetActive(false);
  return bool(mySkillInfo);
}

bool AngerSliderControl::CanUseSkill() const {
  if (!myCharacter || !myCharacter->myEntity || !mySkillInfo) return false;
  // Anger is paid when a skill begins, but some can be used again and again until they end.
  if (myCurrentSkill && myCurrentSkill->myClearAngerOnSkillEnd) return true;
  // A skill may need more anger than it costs.
  return myCharacter->myCharacterEntity()->GetAnger() >= std::max(mySkillInfo->NeedAnger, mySkillInfo->CostAnger);
}

void AngerSliderControl::ShowGauge(bool shown) {
  Parts::Show(myAngerSlider, shown);
  Parts::Show(mySkillBtn, !shown);
}

void AngerSliderControl::ResetButtonState() {
  bool usable = CanUseSkill();
  ShowGauge(!usable);
  if (!usable) myAngerSlider->ResetAnger();
}

// For scripts: nothing else starts it.
Routine AngerSliderControl::DelayResetSkill() {
  co_await NextFrame();
  mySkillIndex = 0;  // the character's first skill
  mySkillBtn->InitSkill(myCharacter.get(), mySkillIndex);
}

// An action may put another skill into the slot. UpdateSkillInfo is false when the character has none there.
void AngerSliderControl::Refresh(BaseAction& action) {
  if (!action.As<ICharacterSkillAction>() || !UpdateSkillInfo()) return;
  if (auto events = LocalEventManager::Instance()) events->OnSkillUpdate(myCharacter.get(), mySkillIndex);
  ResetButtonState();
}

// The action as the cast of a skill that costs anger; null for any other action.
static SkillAction* FindAngerCast(BaseAction& action) {
  auto* cast = action.As<SkillAction>();
  return cast && cast->mySkillInfo && cast->mySkillInfo->CostAnger > 0 ? cast : nullptr;
}

void AngerSliderControl::OnActionStart(Node*, BaseAction& action) {
  Refresh(action);
  auto* skill = action.As<SkillAction>();
  if (!skill || !skill->mySkillScenario) return;
  myCurrentSkill = skill->mySkillScenario;

  // While most skills that cost anger are cast, the gauge stands in place of the button, and empties. The button stays
  // for a skill that works at the press (IsSkillDown), and for one that can be used again until it ends.
  auto* angerCast = FindAngerCast(action);
  if (!angerCast || angerCast->mySkillInfo->IsSkillDown || myCurrentSkill->myClearAngerOnSkillEnd) return;
  myClearingAnger = true;
  ShowGauge(true);
  myAngerSlider->SetClearAnger(*angerCast);
}

void AngerSliderControl::OnActionEnd(Node*, BaseAction& action, bool /*isBreak*/) {
  Refresh(action);
  auto* cast = FindAngerCast(action);
  if (!cast) return;
  // After some casts the gauge goes on emptying for a while.
  constexpr float kNoTime = 0.01f;
  if (!cast->mySkillScenario || cast->mySkillScenario->myClearAngerTime <= kNoTime) return EndClearing();
  myClearingAnger = true;
  myDrainStart = FrameTime::now;
  myDrainTime = cast->mySkillScenario->myClearAngerTime;
  if (IsActive()) Run(myDrain, Drain());  // Otherwise Enabled begins it.
}

void AngerSliderControl::Enabled() {
  if (myDrainTime > 0) Run(myDrain, Drain());
}

Routine AngerSliderControl::Drain() {
  ShowGauge(true);
  myAngerSlider->ClearAnger(myDrainStart, myDrainTime);
  co_await Seconds(myDrainStart + myDrainTime - FrameTime::now);
  EndClearing();
}

void AngerSliderControl::EndClearing() {
  myClearingAnger = false;
  myDrainTime = 0;
  myCurrentSkill = nullptr;
  ResetButtonState();
}

// ---- charging

// The seconds until the skill is fully charged; 0 for one that doesn't charge.
static float ChargeTime(const SkillEntity& skill, const MyCharacter* caster) {
  float scale = 1;
  if (caster) {
    auto weapon = MeManager::MainGame()->GetEntity(skill.WeaponId).As<WeaponEntity>();
    auto& props = caster->GetBattlePropDict();
    scale = Formula::GetFloatProp(weapon ? Formula::MergeKitProp(props, weapon->KitPropDict) : props,
                                  PropType::WeaponChargeTimeScale);
  }

  for (auto& step : GameEntityManager::GetInfo<SkillInfo>(skill._ClassID)->TriggerList) {
    if (auto charge = step.As<StInfoChargeSkill>()) return scale * charge->MaxChargeTime + charge->StartTime;
    if (auto charge = step.As<StInfoWeaponChargeSkill>()) {
      // Without a longest time it is charged once the last of its ever stronger skills is reached.
      if (charge->MaxChargeTime > 0) return scale * static_cast<float>(charge->MaxChargeTime) + charge->StartTime;
      return charge->Skill.empty() ? 0 : scale * charge->Skill.back().Time + charge->StartTime;
    }
  }
  return 0;
}

// How many seconds of charging the shield's value stands for.
static float SecondsCharged(const ChargeProtectActionEntity& shield) {
  return shield.ChargeTime * Fraction(shield.CurValue, shield.MaxProtectValue);
}

void ChargeSliderMsg::MeUpdate(MyCharacter*, MyCharacter* postChar) {
  mySubscriptions.Clear();
  myCharacter = postChar;
  if (!postChar) return;
  mySubscriptions.Add(postChar->myActionAgent->OnActionStart, this, &ChargeSliderMsg::OnActionStart);
  ShowShieldAgain();
}

// A shield may charge already when the player is back in the match, or when the charge of a skill is over, which has
// taken the slider meanwhile.
void ChargeSliderMsg::ShowShieldAgain() {
  auto action = myCharacter ? myCharacter->myActionAgent->GetAction<ChargeProtectAction>() : nullptr;
  if (!action || action->IsEnd()) return;
  auto& shield = *action->myChargeEntity;
  // The slider adds the time since the action's start, which the present value holds already.
  float chargedBefore = SecondsCharged(shield) - TimeManager::CalcTimeElapsed(action->myEntity->StartTime());
  ShowChargeSlider(*action, shield.ChargeTime, chargedBefore);
  Parts::Show(myShieldSign, true);
}

void ChargeSliderMsg::OnActionStart(Node* caster, BaseAction& action) {
  if (auto* protect = action.As<ChargeProtectAction>()) {
    auto& shield = *protect->myChargeEntity;
    ShowChargeSlider(action, shield.ChargeTime, SecondsCharged(shield));  // A shield may begin partly charged.
    Parts::Show(myShieldSign, true);
  } else if (auto* skillAction = action.As<SkillAction>()) {
    auto skill = MeManager::MainGame()->GetEntity(skillAction->mySkillActionEntity->SkillId).As<SkillEntity>();
    float time = skill ? ChargeTime(*skill, caster->Get<MyCharacter>().get()) : 0;
    if (time > 0) ShowChargeSlider(action, time, /*startTime=*/0);
  }
}

void ChargeSliderMsg::ShowChargeSlider(BaseAction& action, float maxTime, float startTime) {
  HideSlider();
  if (maxTime <= 0 || action.IsEnd() || !IsActive()) return;
  myContent->SetActive(true);
  myAction.Add(action.OnEnd, this, &ChargeSliderMsg::OnChargeEnd);
  Run(UpdateSlider(action.myEntity->StartTime(), maxTime, startTime));
}

void ChargeSliderMsg::OnChargeEnd(BaseAction& action) {
  HideSlider();
  // OnEnd is also raised when the character leaves the match. IsEnd is false then, and a shield goes with him.
  if (action.IsEnd()) ShowShieldAgain();
}

// `since` is the action's start in server time. The slider is `startTime` seconds ahead of it.
Routine ChargeSliderMsg::UpdateSlider(int64_t since, float maxTime, float startTime) {
  while (true) {
    mySlider->SetValue((TimeManager::CalcTimeElapsed(since) + startTime) / maxTime);
    if (mySlider->Value() >= 1) break;
    co_await NextFrame();
  }
  myFullEffect->SetActive(true);
}

void ChargeSliderMsg::HideSlider() {
  Parts::Show<Node>({myContent, myFullEffect, myShieldSign}, false);
  myAction.Clear();
  StopRoutines();
}

// ---- the button that the server asks for

static void MsgShowActionBtn(Game&, const ActionBtnMsg& msg) {
  MyEventManager::OnShowActionBtn(msg.BtnPrefab, LanguageManager::GetText(msg.BtnText));
}
GAME_PUSH(GAME_SHOW_ACTION_BTN, MsgShowActionBtn)

static void MsgHideActionBtn(Game&) { MyEventManager::OnHideActionBtn(); }
GAME_PUSH(GAME_HIDE_ACTION_BTN, MsgHideActionBtn)

// The game server asks for a button, by the path of its template. It stays after its first use, to be shown again.
void ActionBtnSlot::Active(const Text& path, const Text& text) {
  Deactive();
  if (!myBtnList.contains(path)) {
    auto prefab = ResourceManager::LoadPrefab(path);
    if (!prefab || !prefab->Root()->GetBelow<GameActionBtn>(/*includeInactive=*/true))
      return LogUtils::Error("{} is no action button", path);
    myBtnList[path] = &AddCopy(*prefab->Root(), *node);
  }
  auto& button = *myBtnList.at(path);
  button.GetBelow<Label>(/*includeInactive=*/true)->text = text;
  button.SetActive(true);
}

void ActionBtnSlot::Deactive() {
  for (auto& [path, button] : myBtnList) button->SetActive(false);
}

void GameActionBtn::Created() {
  myBtnAction->OnDown.Add(this, [](PointerEvent& e) { SkillPanel::Instance()->FireBtnActionDown(e); });
  myBtnAction->OnUp.Add(this, [](PointerEvent& e) { SkillPanel::Instance()->FireBtnActionUp(e); });
}

void GameActionBtn::EachFrame() {
  auto& control = *MyControlManager::Instance();
  if (control.IsKeyDown(KeyCode::L)) control.OnBtnActionDown(nullptr);
  if (control.IsKeyUp(KeyCode::L)) control.OnBtnActionUp(nullptr);
}

// ---- the choice of a hero

void ChangeCharacterBtn::Created() {
  if (!myButton) myButton = node->Get<Button>();
  if (myButton) myButton->OnClick.Add(this, &ChangeCharacterBtn::ButtonClickHandler);
}

void ChangeCharacterBtn::ButtonClickHandler() {
  auto& game = MeManager::MainGame();
  // Where the players run about together before the match, nobody changes his hero once it has started.
  if (game && !(game->Info()->HasWait && game->Started)) OpenPanel();
}

void ChangeCharacterBtn::OpenPanel() {
  bool inTurn = MeManager::MainGame()->Info()->GameType == GameType::SoloInTurn;
  WindowManager::Instance()->Popup(inTurn ? WindowName::SELECT_MULTI_CHARACTER_PANEL
                                          : WindowName::CHANGE_CHARACTER_PANEL);
}

// ---- mounts

void RideBtns::Created() {
  constexpr int32_t kDriversSeat = 0;
  constexpr int32_t kAnySeat = -1;
  auto onTap = [this](Button& button, std::function<void()> act) {
    button.OnClick.Add(this, [this, act] {
      if (!myTaps.IsSecond()) act();  // "Get off" takes the place of "Drive" at once, and the other way round.
    });
  };
  onTap(*myDriveBtn, [this] { Ride(kDriversSeat); });
  onTap(*mySitBtn, [this] { Ride(kAnySeat); });
  onTap(*myDropBtn, [] { OperRideEnd::DoOperation(); });
}

void RideBtns::Started() {
  GameUIBase::Started();
  Instance_OnUsableAmountUpdate();
  RideManager::Instance()->OnUsableAmountUpdate.Add(this, &RideBtns::Instance_OnUsableAmountUpdate);
}

// The buttons are shown while there is a mount to get on: UsableAmountSet means "mounts". A player who rides needs them
// as well, to get off.
void RideBtns::Instance_OnUsableAmountUpdate() {
  node->SetActive(meRide || !RideManager::Instance()->UsableAmountSet.empty());
}

void RideBtns::MeUpdate(MyCharacter*, MyCharacter* postChar) {
  mySubscriptions.Clear();
  meRide = false;
  Parts::Show(myDropBtn, false);
  if (!postChar) return;
  auto& actions = *postChar->myActionAgent;
  mySubscriptions.Add(actions.OnActionStart, this,
                      [this](Node*, BaseAction& action) { SetRiding(action, /*riding=*/true); });
  mySubscriptions.Add(actions.OnActionEnd, this,
                      [this](Node*, BaseAction& action, bool /*isBreak*/) { SetRiding(action, /*riding=*/false); });
  for (auto& action : actions.Actions()) SetRiding(*action, /*riding=*/true);  // He may be riding already.
}

void RideBtns::SetRiding(BaseAction& action, bool riding) {
  auto* ride = action.As<RideAction>();
  if (!ride) return;
  meRide = riding;
  auto mount = GameObjectManager::Find<MyCharacter>(ride->myRideEntity->BeenRideCharacterId);
  Parts::Show(myDropBtn, riding && mount && mount->Info().RideInfo.CanDrop);
  Instance_OnUsableAmountUpdate();  // shows or hides all these buttons
  DoUpdateBtn();
}

void RideBtns::EachFrame() {
  constexpr double kInterval = 0.1;  // seconds
  if (FrameTime::now - myLastUpdateTime < kInterval) return;
  myLastUpdateTime = FrameTime::now;
  DoUpdateBtn();
}

void RideBtns::DoUpdateBtn() {
  myMount = nullptr;
  auto me = MeManager::MainCharacter();
  if (me && !meRide) {
    // The nearest mount is offered. UsableAmountSet has only those within reach.
    float smallestDistance = std::numeric_limits<float>::max();  // squared
    for (auto& mount : RideManager::Instance()->UsableAmountSet) {
      if (!mount) continue;
      float distance = (mount->node->Position() - me->node->Position()).LengthSquared();
      if (distance >= smallestDistance) continue;
      smallestDistance = distance;
      myMount = mount;
    }
  }

  // A mount tells of its seats only while somebody rides it. Before that it offers both buttons.
  bool canDrive = bool(myMount);
  bool canSit = bool(myMount);
  if (auto ridden = myMount ? myMount->myActionAgent->GetAction<BeenRideAction>() : nullptr) {
    auto& riderIds = ridden->myBeenRideEntity->RiderIds;   // by seat, 0 for a free one
    canDrive = !riderIds.empty() && riderIds.front() < 1;  // The first seat is the driver's.
    auto freeSeats = std::ranges::count_if(riderIds, [](int32_t rider) { return rider < 1; });
    canSit = freeSeats > (canDrive ? 1 : 0);
  }
  Parts::Show(myDriveBtn, canDrive);
  Parts::Show(mySitBtn, canSit);
}

void RideBtns::Ride(int32_t seat) {
  if (myMount && myMount->myEntity) OperRide::DoOperation(myMount->myEntity->Id, seat);
}
