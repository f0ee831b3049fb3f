#include "engine/routine.h"

#include "core/log.h"
#include "engine/frame_time.h"

// The run of the outer routine goes on with this one until it ends.
void Routine::await_suspend(Handle outer) { outer.promise().run->Push(myHandle); }

void RoutineRun::SetWait(const Wait& wait) {
  myWait = wait;
  myWaitFrame = FrameTime::frame;
  double now = wait.kind == Wait::RealTime ? FrameTime::realNow : FrameTime::now;
  myWaitEnd = now + wait.seconds;  // counts only for the two kinds that wait for a time
  myWaiting = true;
}

bool RoutineRun::IsWaitOver(bool frameIsDrawn) const {
  // Of the two calls in a frame, the one after the drawing is for those that wait for it, the other for all the rest.
  bool waitsForDrawing = myWait.kind == Wait::Drawn;
  if (waitsForDrawing != frameIsDrawn) return false;
  bool isNewFrame = FrameTime::frame > myWaitFrame;
  switch (myWait.kind) {
    case Wait::Drawn:
      return true;
    case Wait::GameTime:
      return FrameTime::now >= myWaitEnd && isNewFrame;
    case Wait::RealTime:
      return FrameTime::realNow >= myWaitEnd && isNewFrame;
    case Wait::Condition:
      return myWait.done();  // It may be true in the frame in which the wait began.
    case Wait::Frame:
      break;
  }
  return isNewFrame;
}

void RoutineRun::Step(bool frameIsDrawn) {
  myRunning = true;  // Stop frees nothing meanwhile, but leaves that to the end of this function.
  bool conditionThrew = !Guard([&] {
    if (myWaiting && IsWaitOver(frameIsDrawn)) myWaiting = false;
  });
  if (conditionThrew) myStopped = true;
  while (!myStack.empty() && !myWaiting && !myStopped) {
    auto routine = myStack.back();
    routine.promise().run = this;
    routine.resume();
    if (!routine.done()) continue;  // It waits, or has called another one, which is now on the stack.
    myStack.pop_back();
    // The routine that has called this one gets the error. Behind the first one there is nobody, so it is logged.
    auto& error = routine.promise().error;
    if (error && myStack.empty()) Guard([&] { std::rethrow_exception(error); });
  }
  myRunning = false;
  if (IsOver()) Free();
}

void RoutineRun::Stop() {
  myStopped = true;
  if (!myRunning) Free();
}

void RoutineRun::Free() {
  myStack.clear();
  myWait = {Wait::Frame};               // frees its condition
  Routine ended(std::move(myRoutine));  // frees all its variables at the end of this function
}
