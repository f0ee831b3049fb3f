#pragma once
// Lies over the screen while the player waits. A tap on it isn't lost: it presses the button below, as a finger would
// that stays there, and the button is clicked when the cover goes. That goes for buttons that act on the click alone.
//
//   {"name": "Blocker", "rect": {"fill": 0}, "Graphic": {}, "TouchCover": {}}

#include "engine/ui/pointer.h"
#include "engine/world.h"

// A second base for press handlers that only show that their node is pressed. The cover keeps no tap for a node where
// others hear of the press: what is held, or cast, would go on until the wait is over.
class ShowsPress {
 public:
  virtual ~ShowsPress() = default;
};

class TouchCover : public Component, public IPressHandler {
 public:
  void OnPointerDown(PointerEvent& event) override;
  void Disabled() override;
  COMPONENT(TouchCover, Component)

 private:
  double myPressTime = 0;  // when the cover pressed a button, by FrameTime::realNow
};
