#include "engine/input.h"

#include <algorithm>
#include <map>

#include "engine/frame_time.h"
#include "engine/node.h"
#include "engine/ui/selectable.h"

namespace {

// What is done between two frames belongs to the next one.
struct Switch {
  int64_t down = -1, up = -1;  // the frames in which it went so
  bool held = false;
  void Set(bool on) {
    if (on == held) return;
    held = on;
    (on ? down : up) = FrameTime::frame + 1;
  }
};

struct Finger {
  Vector2 position, pressPosition, before;  // before: at the end of the last frame that moved it
  int64_t began, moved, ended = -1;
  bool cancelled = false;
};

std::map<KeyCode, Switch> sKeys;
std::map<int, Finger> sFingers;
Switch sPrimary, sRight;
Vector2 sPosition;

void Lift(int finger, bool cancelled) {
  auto found = sFingers.find(finger);
  if (found != sFingers.end() && found->second.ended < 0) {
    // A tap within one frame is seen to begin in that one and to end in the next.
    found->second.ended = std::max(FrameTime::frame + 1, found->second.began + 1);
    found->second.cancelled = cancelled;
  }
  if (std::none_of(sFingers.begin(), sFingers.end(), [](auto& one) { return one.second.ended < 0; }))
    sPrimary.Set(false);
}

Ptr<InputField> Field() {
  auto* node = Pointers::Selected();
  return node ? node->Get<InputField>() : nullptr;
}

}  // namespace

void Input::Press(Vector2 at, int finger, PointerEvent::Button button) {
  sPosition = at;
  if (button == PointerEvent::Left) {
    sFingers[finger] = {at, at, at, FrameTime::frame + 1, -1};
    sPrimary.Set(true);
  }
  if (button == PointerEvent::Right) sRight.Set(true);
  Pointers::Press(finger, button, at);
}

void Input::Move(Vector2 to, int finger) {
  sPosition = to;
  if (auto found = sFingers.find(finger); found != sFingers.end() && found->second.ended < 0) {
    auto& one = found->second;
    if (one.moved <= FrameTime::frame) {
      one.before = one.position;
      one.moved = FrameTime::frame + 1;
    }
    one.position = to;
  }
  Pointers::Move(finger, to);
}

void Input::End(int finger, PointerEvent::Button button, bool cancelled) {
  bool held = sPrimary.held;
  if (button == PointerEvent::Left) Lift(finger, cancelled);
  if (button == PointerEvent::Right) sRight.Set(false);
  Pointers::Release(finger, button, cancelled);
  if (held && !sPrimary.held) OnMouseUp();
}
void Input::Release(int finger, PointerEvent::Button button) { End(finger, button, false); }
void Input::Cancel(int finger) { End(finger, PointerEvent::Left, true); }

void Input::Scroll(Vector2 notches) { Pointers::Scroll(sPosition, notches); }

void Input::SetKeyHeld(KeyCode key, bool down) {
  auto field = Field();
  bool writes = field && field->IsFocused() && key != KeyCode::Escape && key < KeyCode::LeftControl;
  if (!down || !writes) sKeys[key].Set(down);  // what is typed doesn't steer the game
  if (down && field) field->Key(key);
}

void Input::Type(std::string_view text) {
  if (auto field = Field()) field->Type(text);
}
void Input::Compose(std::string_view text) {
  if (auto field = Field()) field->Compose(text);
}

void Input::ReleaseAll() {
  for (auto& [key, state] : sKeys) state.Set(false);
  sRight.Set(false);
  while (true) {
    auto down = std::find_if(sFingers.begin(), sFingers.end(), [](auto& one) { return one.second.ended < 0; });
    if (down == sFingers.end()) break;
    Cancel(down->first);
  }
}

bool Input::IsKeyHeld(KeyCode key) { return sKeys[key].held; }
bool Input::KeyWentDown(KeyCode key) { return sKeys[key].down == FrameTime::frame; }
bool Input::KeyWentUp(KeyCode key) { return sKeys[key].up == FrameTime::frame; }
Vector2 Input::PointerPosition() { return sPosition; }
bool Input::IsPointerHeld() { return sPrimary.held; }
bool Input::IsRightButtonHeld() { return sRight.held; }
bool Input::PointerWentDown() { return sPrimary.down == FrameTime::frame; }
bool Input::PointerWentUp() { return sPrimary.up == FrameTime::frame; }

const std::vector<Touch>& Input::Touches() {
  static std::vector<Touch> touches;
  touches.clear();
  std::erase_if(sFingers, [](auto& one) { return one.second.ended >= 0 && one.second.ended < FrameTime::frame; });
  for (auto& [finger, one] : sFingers) {
    bool moves = one.moved == FrameTime::frame;
    auto phase = one.ended == FrameTime::frame   ? one.cancelled ? Touch::Cancelled : Touch::Ended
                 : one.began == FrameTime::frame ? Touch::Began
                 : moves                         ? Touch::Moved
                                                 : Touch::Stationary;
    touches.push_back({finger, phase, one.position, one.pressPosition, moves ? one.position - one.before : Vector2{}});
  }
  return touches;
}
