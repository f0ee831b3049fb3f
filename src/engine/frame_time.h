#pragma once
// The two clocks of a frame, in seconds. Tests and tools step them by hand through World::RunFrame.

#include <cstdint>

struct FrameTime {
  static inline float scale = 1;     // of game time
  static inline double now = 0;      // game time since the start
  static inline float delta = 0;     // of the last frame
  static inline double realNow = 0;  // the same unscaled
  static inline float realDelta = 0;
  static inline int64_t frame = 0;
};
