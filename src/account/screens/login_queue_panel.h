#pragma once
#include <functional>

#include "core/callback.h"
#include "core/containers.h"
#include "engine/ui/graphic.h"

// Counts down those who wait before this player, then lets him go on.
class LoginQueuePanel : public Component {
 public:
  void Init(int32_t count, float time, Callback<void()> callback);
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
