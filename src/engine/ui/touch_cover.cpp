#include "engine/ui/touch_cover.h"

#include <algorithm>
#include <typeinfo>

#include "engine/frame_time.h"
#include "engine/node.h"
#include "engine/register_component.h"
#include "engine/ui/buttons.h"
#include "engine/ui/canvas.h"
#include "engine/ui/clicks.h"
#include "engine/ui/graphic.h"

REGISTER_COMPONENT(TouchCover)

// A finger of its own, so that it doesn't get in the way of real ones.
static constexpr int kCoversOwnFinger = -1;

// Whether this node does nothing before the finger is lifted. It may only show that it is pressed, as a Button does.
static bool ActsOnClickAlone(const Node& button) {
  return std::ranges::all_of(button.Components(), [](auto& pointer) {
    auto& component = *pointer;
    bool hearsOfPress = dynamic_cast<const IPressHandler*>(&component);
    return !hearsOfPress || typeid(component) == typeid(Button) || dynamic_cast<const ShowsPress*>(&component);
  });
}

// The cover lies over the screen while the player waits. His tap presses the button below it, and a finger of the
// cover's own keeps that pressed. When the cover goes, Disabled lets go of the button. That clicks it, unless too much
// time has passed.
void TouchCover::OnPointerDown(PointerEvent& event) {
  // Who taps the same place twice means it once. Else "Buy" would buy a second time, or what lay behind its window.
  constexpr float kSamePlace = 60;  // units of the canvas, so that it is as wide on a screen with more pixels
  float distance = (event.position - Clicks::lastPlace).Length() / Canvas::PixelsPerUnit();
  bool isRepeated = distance < kSamePlace;
  if (isRepeated || !event.IsPrimary()) return;

  auto& cover = *node->Get<Graphic>();
  cover.touchable = false;  // NodeUnder then finds what lies below.
  Node* below = Pointers::NodeUnder(event.position);
  while (below && !below->Get<Button>()) below = below->Parent();
  if (below && ActsOnClickAlone(*below)) {
    Pointers::Release(kCoversOwnFinger, PointerEvent::Left, /*isCancelled=*/true);  // The last tap counts.
    Pointers::Press(kCoversOwnFinger, PointerEvent::Left, event.position);
    myPressTime = FrameTime::realNow;
  }
  cover.touchable = true;
}

void TouchCover::Disabled() {
  constexpr double kLongestWait = 1.5;  // seconds, after which a click would surprise
  bool isLate = FrameTime::realNow - myPressTime > kLongestWait;
  bool endsWithItsScene = node->IsActiveSelf();  // At the end of the wait its own node is switched off.
  // This clicks the button that OnPointerDown has pressed.
  Pointers::Release(kCoversOwnFinger, PointerEvent::Left, /*isCancelled=*/isLate || endsWithItsScene);
}
