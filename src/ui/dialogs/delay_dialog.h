#pragma once
#include <functional>
#include <optional>

#include "core/callback.h"
#include "core/containers.h"
#include "core/vector.h"
#include "engine/node.h"

class Button;
class Picture;
class Slider;

// A window that does something once its bar is full, unless the player cancels it before.
class DelayDialog : public Component {
 public:
  // `color` tints myColorObjs. `wndName` can name another window than "DelayDialog" that has this component.
  static void Show(Callback<void()> action, Callback<void()> cancelAction = {}, std::optional<Color> color = {},
                   std::string_view wndName = {});
  void Init(Callback<void()> callback, Callback<void()> cancelCallback, std::optional<Color> color);

  void Created() override;
  void EachFrame() override;
  COMPONENT(DelayDialog, Component, mySlider, myMakeTime, myCancelBtn, myColorObjs)

 private:
  void Cancel();
  void End(const Callback<void()>& action);
  Weak<Slider> mySlider;
  float myMakeTime = 3;  // seconds until the bar is full
  float myElapsed = 0;   // seconds since it began
  bool myWaits = false;  // the bar is filling; it stands still while a page hides this window
  Weak<Button> myCancelBtn;
  List<Weak<Picture>> myColorObjs;
  Callback<void()> myCallback, myCancelCallback;
};
