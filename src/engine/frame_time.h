#pragma once
// The two clocks of a frame, in seconds. Tests and tools step them by hand through World::RunFrame.

#include <cstdint>

struct FrameTime {
  static inline float scale = 1;     // how fast game time runs; 0 halts it
  static inline double now = 0;      // game time since the program began
  static inline float delta = 0;     // how much game time the last frame took
  static inline double realNow = 0;  // the same in real time
  static inline float realDelta = 0;
  static inline int64_t frame = 0;  // the number of the present frame
};
