#pragma once
// The buttons of a result that keep something of the match: its recording, and a picture of its best player.

#include "core/containers.h"
#include "engine/component.h"
#include "engine/draw/geometry.h"

class Button;

// Saves the recording of the match. It is shown only if the match was one of those that may be saved.
class SaveRecordBtn : public Component {
 public:
  void Created() override;
  void BtnClickHandler();
  COMPONENT(SaveRecordBtn, Component, myBtn)

 private:
  Weak<Button> myBtn;
};

// Takes a picture of the screen without its buttons, and offers to share it.
class ShareMVPBtn : public Component {
 public:
  void Created() override;
  // The middle of the screen: the largest area of 16 to 9 that is at most 1920 pixels wide.
  static Rect CaptureArea(int screenWidth, int screenHeight);
  COMPONENT(ShareMVPBtn, Component, myBtn, myWindowName, myHideObjs)

 private:
  Routine Capture();
  Weak<Button> myBtn;
  Text myWindowName;
  List<Weak<Node>> myHideObjs;
};
