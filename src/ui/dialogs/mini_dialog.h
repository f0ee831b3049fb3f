#pragma once
#include "core/callback.h"
#include "engine/animator.h"
#include "engine/ui/buttons.h"
#include "engine/world.h"

// A short question over the scene, beside all windows. It leaves by itself after a while, unanswered.
class MiniDialog : public SceneInstance<MiniDialog> {
 public:
  float myShowTime = 5;  // seconds that a question stays
  // Asks for `time` seconds, or for myShowTime when that is 0. Without an answer the callback isn't called.
  void Show(std::string_view content, Callback<void(bool yes)> callback, float time = 0);
  void Open();
  void Close();

  void Created() override;
  COMPONENT(MiniDialog, Component, myContent, myText, myYesBtn, myNoBtn, myAnimator, myShowTime)

 private:
  void HandleOnYesClick();
  void HandleOnNoClick();
  void Answer(bool yes);
  Routine DelayClose();
  Routine Disappear();

  Weak<Node> myContent;
  Weak<Label> myText;
  Weak<Button> myYesBtn, myNoBtn;
  Weak<Animator> myAnimator;  // with the states "appear" and "disappear"
  Callback<void(bool yes)> myCallback;
  float myTime = 0;         // seconds that the present question stays; 0 stands for myShowTime
  int myShowCount = 0;      // how many questions were shown
  double myAppearTime = 0;  // when the present question came, in FrameTime::realNow
  RoutineSlot myCoro;
};
