#pragma once

#include "engine/frame_time.h"

// For a button that stays where it is, or gives its place to its opposite, while its request is answered at once: the
// second of two quick taps does nothing.
class QuickTaps {
 public:
  // Call this once for each tap.
  bool IsSecond() {
    constexpr double kLongest = 0.4;  // seconds from one tap to the next
    if (FrameTime::realNow - myFirstTime < kLongest) return true;
    myFirstTime = FrameTime::realNow;
    return false;
  }

 private:
  double myFirstTime = -1;  // by FrameTime::realNow
};
