#pragma once
#include "engine/frame_time.h"

// Who taps a button twice may find that a window has opened after the first tap. The second one was not meant for that
// window, and must not close it before the player has seen it.
struct DoubleTap {
  static constexpr double kLength = 0.25;            // seconds from the first tap's effect to the end of the second tap
  static inline double lastWindowOpened = -kLength;  // by FrameTime::realNow
  static void NoteWindowOpened() { lastWindowOpened = FrameTime::realNow; }
  static bool IsOver() { return FrameTime::realNow - lastWindowOpened >= kLength; }
};
