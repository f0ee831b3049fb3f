#include "engine/input.h"

#include <algorithm>
#include <map>

#include "engine/frame_time.h"
#include "engine/node.h"
#include "engine/ui/input_field.h"

namespace {

// What devices do between two frames is seen in the next one.
int64_t UpcomingFrame() { return FrameTime::frame + 1; }

// A key or button.
struct Switch {
  int64_t wentDown = -1, wentUp = -1;  // the frames in which that is seen
  bool isHeld = false;
  void Set(bool held) {
    if (held == isHeld) return;
    isHeld = held;
    int64_t& changed = held ? wentDown : wentUp;
    changed = UpcomingFrame();
  }
};

struct Finger {
  Vector2 position, pressPosition;
  Vector2 positionBefore;  // before the last frame in which it moved
  int64_t began = 0;       // the frames in which these are seen; `ended` is -1 while the finger is down
  int64_t moved = -1;
  int64_t ended = -1;
  bool isCancelled = false;
  bool IsDown() const { return ended < 0; }
};

std::map<KeyCode, Switch> sKeys;
std::map<int, Finger> sFingers;
Switch sAnyFinger;  // held while any finger or the left button is down
Switch sRightButton;
Vector2 sPosition;  // of the pointer that moved last

void Lift(int finger, bool isCancelled) {
  auto found = sFingers.find(finger);
  if (found != sFingers.end() && found->second.IsDown()) {
    // The entry stays, so that the next frame can still tell of the lifted finger.
    // A tap within one frame is seen to begin in that frame and to end in the next one.
    found->second.ended = std::max(UpcomingFrame(), found->second.began + 1);
    found->second.isCancelled = isCancelled;
  }
  bool isAnyDown = std::any_of(sFingers.begin(), sFingers.end(), [](auto& entry) { return entry.second.IsDown(); });
  if (!isAnyDown) sAnyFinger.Set(false);
}

// The field that gets what is typed. Empty when there is none.
Ptr<InputField> SelectedField() {
  auto* node = Pointers::Selected();
  return node ? node->Get<InputField>() : nullptr;
}

}  // namespace

void Input::Press(Vector2 place, int finger, PointerEvent::Button button) {
  sPosition = place;
  if (button == PointerEvent::Left) {  // A mouse counts as a finger only with this button.
    sFingers[finger] = {.position = place, .pressPosition = place, .positionBefore = place, .began = UpcomingFrame()};
    sAnyFinger.Set(true);
  }
  if (button == PointerEvent::Right) sRightButton.Set(true);
  Pointers::Press(finger, button, place);
}

void Input::Move(Vector2 place, int finger) {
  sPosition = place;
  auto found = sFingers.find(finger);
  if (found != sFingers.end() && found->second.IsDown()) {
    Finger& down = found->second;
    bool isFirstMoveOfFrame = down.moved < UpcomingFrame();
    if (isFirstMoveOfFrame) {
      down.positionBefore = down.position;
      down.moved = UpcomingFrame();
    }
    down.position = place;
  }
  Pointers::Move(finger, place);
}

void Input::End(int finger, PointerEvent::Button button, bool isCancelled) {
  bool wasHeld = sAnyFinger.isHeld;
  if (button == PointerEvent::Left) Lift(finger, isCancelled);
  if (button == PointerEvent::Right) sRightButton.Set(false);
  Pointers::Release(finger, button, isCancelled);
  if (wasHeld && !sAnyFinger.isHeld) OnMouseUp();
}
void Input::Release(int finger, PointerEvent::Button button) { End(finger, button, /*isCancelled=*/false); }
void Input::Cancel(int finger) { End(finger, PointerEvent::Left, /*isCancelled=*/true); }

void Input::Scroll(Vector2 notches) { Pointers::Scroll(sPosition, notches); }

void Input::SetKeyHeld(KeyCode key, bool isDown) {
  auto field = SelectedField();
  bool isWriting = field && field->IsFocused();
  // Keys from LeftControl on are Control, Shift and Alt, which write nothing by themselves.
  bool isTyped = isWriting && key != KeyCode::Escape && key < KeyCode::LeftControl;
  // What is typed doesn't steer the game. But a key that was held before can always be let go of.
  if (!isDown || !isTyped) sKeys[key].Set(isDown);
  if (isDown && field) field->Key(key);
}

void Input::Type(std::string_view text) {
  if (auto field = SelectedField()) field->Type(text);
}
void Input::Compose(std::string_view text) {
  if (auto field = SelectedField()) field->Compose(text);
}

void Input::ReleaseAll() {
  for (auto& [key, state] : sKeys) state.Set(false);
  // These two buttons are no fingers. The left one is, and is lifted with the others below.
  for (auto button : {PointerEvent::Right, PointerEvent::Middle}) End(/*finger=*/0, button, /*isCancelled=*/true);
  while (true) {  // What hears of a lifted finger may press others.
    auto down = std::find_if(sFingers.begin(), sFingers.end(), [](auto& entry) { return entry.second.IsDown(); });
    if (down == sFingers.end()) break;
    Cancel(down->first);
  }
}

bool Input::IsKeyHeld(KeyCode key) { return sKeys[key].isHeld; }
bool Input::KeyWentDown(KeyCode key) { return sKeys[key].wentDown == FrameTime::frame; }
bool Input::KeyWentUp(KeyCode key) { return sKeys[key].wentUp == FrameTime::frame; }
Vector2 Input::PointerPosition() { return sPosition; }
bool Input::IsPointerHeld() { return sAnyFinger.isHeld; }
bool Input::IsRightButtonHeld() { return sRightButton.isHeld; }
bool Input::PointerWentDown() { return sAnyFinger.wentDown == FrameTime::frame; }
bool Input::PointerWentUp() { return sAnyFinger.wentUp == FrameTime::frame; }

static Touch::Phase PhaseOf(const Finger& finger) {
  if (finger.ended == FrameTime::frame) return finger.isCancelled ? Touch::Cancelled : Touch::Ended;
  if (finger.began == FrameTime::frame) return Touch::Began;
  return finger.moved == FrameTime::frame ? Touch::Moved : Touch::Stationary;
}

const std::vector<Touch>& Input::Touches() {
  static std::vector<Touch> touches;
  touches.clear();
  auto hasEndedBefore = [](auto& entry) { return !entry.second.IsDown() && entry.second.ended < FrameTime::frame; };
  std::erase_if(sFingers, hasEndedBefore);  // One that is lifted in this frame is still told, as Ended.
  for (auto& [number, finger] : sFingers) {
    bool hasMoved = finger.moved == FrameTime::frame;
    Vector2 delta = hasMoved ? finger.position - finger.positionBefore : Vector2{};
    touches.push_back({number, PhaseOf(finger), finger.position, finger.pressPosition, delta});
  }
  return touches;
}
