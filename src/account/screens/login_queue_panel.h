#pragma once
#include <functional>

#include "core/callback.h"
#include "core/containers.h"
#include "engine/ui/graphic.h"

// Tells how many players wait before this one, and counts down. At the end it closes and calls back.
class LoginQueuePanel : public Component {
 public:
  void Init(int32_t count, float time, Callback<void()> callback);  // `time` in seconds
  void EachFrame() override;
  COMPONENT(LoginQueuePanel, Component, myCountText, myStr)

 private:
  void Show(int32_t count);
  Weak<Label> myCountText;
  Text myStr = "LoginQueuePanel.count";
  int32_t myCount = 0;
  float myTime = 0;        // seconds
  double myStartTime = 0;  // in real time
  Callback<void()> myCallback;
};
