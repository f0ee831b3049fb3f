#pragma once
// What developers put into a scene to try windows and rectangles by hand.

#include "engine/ui/buttons.h"

// Every second click hides the window w1 and puts it into the top layer.
class TestWindow : public Component {
 public:
  void Created() override;
  COMPONENT(TestWindow, Component, myButton, myTopLayer, w1)

 private:
  void HandleOnClick();
  Weak<Button> myButton;  // none: its own node is clicked
  Weak<Node> myTopLayer, w1;
  int32_t index = 0;
};

class RectTransformTest : public Component {
 public:
  void Set();             // the child stands 100 above the lower edge of its parent, and is 100 high
  void LogWorldCorner();  // logs where the four corners of its own rectangle are
  MESSAGES(Set, LogWorldCorner)
  COMPONENT(RectTransformTest, Component, Child)

 private:
  Weak<Node> Child;
};

// Marks a rectangle that is being looked into.
class RectTransformMonitor : public Component {
 public:
  COMPONENT(RectTransformMonitor, Component)
};
