#include "battle/control/joystick.h"

#include <limits>
#include <numbers>

#include "battle/actions/action_agent.h"
#include "battle/control/drag_skill_button.h"
#include "battle/control/my_control_manager.h"
#include "battle/objects/my_character.h"
#include "device/setting_manager.h"
#include "settings/match_control_settings.h"
#include "ui/effects/effect_lists.h"

REGISTER_COMPONENT(JoyStick)
REGISTER_COMPONENT(JoyStickMoveMsg)
REGISTER_COMPONENT(JoystickTurnMsg)
REGISTER_COMPONENT(JoystickVibible)

// A place of the screen, in the units of the node and from its pivot.
static Vector3 Within(const Node& node, Vector2 pixel) {
  auto local = node.rect->ScreenToLocal(pixel);
  return {local.x, local.y, 0};
}

// ---- the stick

void JoyStick::Created() { myDirection->SetActive(false); }

void JoyStick::Started() {
  if (auto visibility = JoystickVibible::Instance()) {
    visibility->OnVisibleUpdate.Add(this, [this](bool visible) {
      if (!visible)
        Release();
      else if (myFinger)
        Hold(*myFinger);
    });
  }
}

void JoyStick::Disabled() {
  myFinger.reset();
  Release();
}

// How far the finger may go before the base follows it, which only that of a dynamic stick does.
float JoyStick::Radius() const {
  return SettingManager::Joystick() == JoystickType::DYNAMIC ? myDynamicRadius : std::numeric_limits<float>::max();
}

void JoyStick::OnPointerDown(PointerEvent& event) {
  myFinger = event;
  auto visibility = JoystickVibible::Instance();
  if (!visibility || visibility->IsVisible()) Hold(event);
}

void JoyStick::Hold(const PointerEvent& finger) {
  myDown = true;
  // A locked stick stays in its place. The others come to where the finger went down, a fixed one only within its own
  // area.
  int32_t type = SettingManager::Joystick();
  if (type != JoystickType::LOCKED) {
    auto base = Within(*node, finger.pressPosition);
    if (type == JoystickType::FIXED)
      base = {std::clamp(base.x, myBgMin.x, myBgMax.x), std::clamp(base.y, myBgMin.y, myBgMax.y), 0};
    myBackground->SetLocalPosition(base);
  }
  myButton->SetLocalPosition({});
  OnJoyStickStart(node);
  // The finger may already be beside the stick's middle.
  if (type == JoystickType::LOCKED || finger.position != finger.pressPosition)
    DragButton(Within(*myBackground, finger.position), /*fireEvent=*/true);
}

void JoyStick::OnDrag(PointerEvent& event) {
  myFinger = event;
  if (myDown) DragButton(Within(*myBackground, event.position), /*fireEvent=*/true);
}

void JoyStick::OnPointerUp(PointerEvent&) {
  myFinger.reset();
  Release();
}

// The finger has left the stick, or the stick is hidden: knob and base go back to their places.
void JoyStick::Release() {
  if (!myDown) return;
  myDown = false;
  myBackground->SetPosition(myDefaultPos->Position());
  DragButton({}, /*fireEvent=*/false);
  myDirection->SetActive(false);  // DragButton has shown it.
  OnJoyStickEnd(node);
}

// The finger is at `offset` from the middle of the base. The knob goes there, and the arrow points that way.
void JoyStick::DragButton(const Vector3& offset, bool fireEvent) {
  myButton->SetLocalPosition(WithinRadius(offset, myRadiusView));

  // The player chooses a dynamic stick, which alone has a Radius. The match's template decides by the JoyStickMode
  // whether the base of such a stick follows the finger.
  constexpr int32_t kBaseFollows = 1;
  auto options = MySettingManager::Instance();
  if (offset.Length() > Radius() && options && options->JoyStickMode() == kBaseFollows) MoveBaseToFinger(offset);

  myDirection->SetActive(true);
  myDirection->SetLocalRotation(
      Quaternion::Euler(0, 0, std::atan2(offset.y, offset.x) * 180 / std::numbers::pi_v<float>));
  if (fireEvent) FireEvent(offset);
}

// The finger has gone farther than the stick's radius, so its base follows. On each axis that goes only toward the
// finger, and stays a radius away from the pad's edge.
void JoyStick::MoveBaseToFinger(const Vector3& offset) {
  float radius = Radius();
  auto base = myBackground->LocalPosition();
  auto wanted = base + offset - offset.Normalized() * radius;
  auto area = node->rect->Area();
  // The new place of the base on one axis.
  auto follow = [&](float fingerOffset, float from, float to, float padStart, float padSize) {
    if (fingerOffset > 0) return std::max(from, std::min(to, padStart + padSize - radius));
    return std::min(from, std::max(to, padStart + radius));
  };
  myBackground->SetLocalPosition({follow(offset.x, base.x, wanted.x, area.x, area.width),
                                  follow(offset.y, base.y, wanted.y, area.y, area.height), wanted.z});
}

void JoyStick::FireEvent(const Vector3& offset) { OnJoyStick(node, {offset.x, offset.y}); }

// ---- what is made of the stick and of dragged buttons

void JoyStickMoveMsg::Created() {
  SetInstance();
  myJoyStick->OnJoyStickStart.Add(this, [this](Node*) {
    SecondaryMove = false;  // The release has done that already, but scripts may have set it since.
    OnStart();
  });
  myJoyStick->OnJoyStick.Add(this, [this](Node*, Vector2 offset) { HandleOffset(offset); });
  myJoyStick->OnJoyStickEnd.Add(this, [this](Node*) {
    SetSecondaryMove(/*beyond=*/false);
    OnStop();
  });
}

void JoyStickMoveMsg::HandleOffset(Vector2 offset) {
  float length = offset.Length();
  // A finger that only trembles doesn't start the match's first walk. Later ones start at any offset, as `myStarted`
  // stays.
  if (length > myStartRadius && !myStarted) {
    myStarted = true;
    OnStart();
  }
  if (!myStarted || length < 0.01f) return;
  OnMove({offset.x, 0, offset.y});
  // A stick without an outer ring has the range 0. On the ring itself all stays as it is.
  if (mySecondaryMoveRange > 0 && length != mySecondaryMoveRange) SetSecondaryMove(length > mySecondaryMoveRange);
}

// The finger has left the outer ring, or is back within it.
void JoyStickMoveMsg::SetSecondaryMove(bool beyond) {
  if (beyond == SecondaryMove) return;
  if (mySecondaryEffect && beyond) mySecondaryEffect->PlayForward();
  if (mySecondaryEffect && !beyond) mySecondaryEffect->PlayReverse();
  SecondaryMove = beyond;
  if (beyond)
    OnSecondaryMoveStart();
  else
    OnSecondaryMoveEnd();
}

void JoystickTurnMsg::Created() {
  SetInstance();
  for (auto& btn : myBtnList) AddBtn(btn);
}

// From now on the character turns where this button is dragged.
void JoystickTurnMsg::AddBtn(const Weak<DragSkillButton>& btn) {
  btn->OnButtonDrag.Add(this, [this](Node*, PointerEvent& event) {
    auto drag = event.position - event.pressPosition;
    OnTurn({drag.x, 0, drag.y});
  });
  btn->OnButtonDragEnd.Add(this, [this] { OnTurnEnd(); });
}

void JoystickTurnMsg::RemoveBtn(const Weak<DragSkillButton>& btn) {
  if (!btn) return;
  btn->OnButtonDrag.RemoveAll(this);
  btn->OnButtonDragEnd.RemoveAll(this);
}

// ---- when the stick is shown

void JoystickVibible::Created() { SetInstance(); }

void JoystickVibible::Init() { MeUpdate(/*preChar=*/nullptr, MeManager::MainCharacter().get()); }

// The player has another character, or none. Whether the stick is shown depends on what that character does.
void JoystickVibible::MeUpdate(MyCharacter*, MyCharacter* postChar) {
  mySubscriptions.Clear();
  myCharacter = postChar;
  if (postChar) {
    mySubscriptions.Add(postChar->myActionAgent->OnActionStart, this, &JoystickVibible::UpdateVisible);
    mySubscriptions.Add(postChar->myActionAgent->OnActionEnd, this, &JoystickVibible::UpdateVisible);
  }
  UpdateVisible();
}

void JoystickVibible::Hide() {
  ++myHideCount;
  UpdateVisible();
}

void JoystickVibible::Show() {
  myHideCount = std::max(0, myHideCount - 1);
  UpdateVisible();
}

void JoystickVibible::UpdateVisible() {
  auto runs = [&](MyActionType type) { return myCharacter->myActionAgent->IsCurrentActionType(type); };
  bool visible =
      myCharacter && myHideCount == 0 && !runs(MyActionType::AppearAnimation) && !runs(MyActionType::Disable);
  if (myVisible == visible) return;

  myVisible = visible;
  myContent->SetActive(visible);
  if (auto control = MyControlManager::Instance()) {
    // The keys that move the character do nothing while the stick is hidden.
    for (auto key : {KeyCode::A, KeyCode::S, KeyCode::W, KeyCode::D, KeyCode::LeftArrow, KeyCode::DownArrow,
                     KeyCode::UpArrow, KeyCode::RightArrow}) {
      if (visible)
        control->RemoveInterruptKey(key);
      else
        control->AddInterrputKey(key);
    }
  }

  OnVisibleUpdate(visible);
}
