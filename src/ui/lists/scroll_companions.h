#pragma once
// What stands beside a scroll view and reacts to its movements.

#include "engine/ui/scroll_view.h"

// Asks for more frames a second until the view hasn't moved for half a second.
class ScrollRectFrameAdjuster : public Component {
 public:
  static void AddBelow(Node& window);  // to each scroll view that has none yet
  void Started() override;
  void Disabled() override;
  COMPONENT(ScrollRectFrameAdjuster, Component, myRect)

 private:
  void HandleValueChanged(Vector2 pos);
  Routine DelayRemoveDynaimcFramerate();
  void RestoreFrameRate();
  Weak<ScrollView> myRect;
  bool myHasRaisedFrameRate = false, myValueChanged = false;
  Vector2 myPrePos;
  int32_t myUniqueID = -1;  // by which this view asks for the higher frame rate, and gives it back
};

ENUM(SSSide, Start, End)

// Shows a sign at one end of a scroll view while there is more to be seen beyond that end. If the template names no
// view, the nearest one above this node counts.
class ScrollSideSign : public Component {
 public:
  void Created() override;
  void Started() override;
  COMPONENT(ScrollSideSign, Component, mySide, myContent, Optional, myRect)

 private:
  void HandleOnScroll(Vector2 pos);
  Weak<ScrollView> myRect;
  SSSide mySide = SSSide::Start;
  Weak<Node> myContent;
};

// The view grows while it is scrolled away from the top, and shrinks when it is pulled down past it.
class ScrollViewExtend : public Component {
 public:
  void Started() override;
  COMPONENT(ScrollViewExtend, Component, myScrollRect, myExtendHeight)

 private:
  void OnScroll(Vector2 pos);
  Weak<ScrollView> myScrollRect;
  float myExtendHeight = 0, myDefaultHeight = 0;
  bool ignor = false;  // the view scrolls because this component has changed its height
};

// Known to templates; it does nothing.
class AutoCenterItemScroll : public Component {
 public:
  COMPONENT(AutoCenterItemScroll, Component, myScrollRect, myGrid, myCenterDelay, myDrag, myCenterIndex)

 private:
  Weak<ScrollView> myScrollRect;
  Weak<class GridGroup> myGrid;
  float myCenterDelay = 0;
  bool myDrag = false;
  int32_t myCenterIndex = 0;
};
