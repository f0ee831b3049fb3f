#pragma once
// Counts whole seconds for a routine, however late the frames are.

#include "engine/frame_time.h"
#include "engine/routine.h"

// Whole seconds of real time since it was made. A routine waits for the next one and loses nothing when frames are
// late, where one Seconds(1) after the other would lose a part of a frame each time:
//
//   for (SecondsPassed passed; passed < 5; co_await passed.Next()) Show(5 - passed);
class SecondsPassed {
 public:
  // By rounding, a wait may end just before the full second.
  operator int32_t() const { return static_cast<int32_t>(FrameTime::realNow - myStart + 1e-6); }
  Wait Next() const { return RealSeconds(myStart + *this + 1 - FrameTime::realNow); }

 private:
  double myStart = FrameTime::realNow;
};
