#pragma once
#include <functional>

#include "core/callback.h"
#include "core/containers.h"
#include "engine/ui/graphic.h"

// Tells how many players wait before this one in the login queue, and counts down. After that time the server has room
// for him: the window closes, and the callback logs him in.
class LoginQueuePanel : public Component {
 public:
  void Init(int32_t count, float time, Callback<void()> callback);  // `count` players wait; `time` is in seconds.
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
