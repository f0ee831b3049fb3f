#pragma once
// Steps that take several frames, written as one function:
//
//   Routine Panel::ShowTip() {
//     myTip->SetActive(true);
//     co_await Seconds(2);
//     myTip->SetActive(false);
//   }
//   ...
//   Run(ShowTip());           // runs at once up to the first wait, ends with its component
//   Run(mySlot, ShowTip());   // the same, but first ends what mySlot still runs
//
// A routine ends when its component is destroyed or switched off, when it is stopped, or when it
// throws: that is logged. co_await of another Routine goes on when that one has ended.
//
// A lambda written behind co_await may capture by reference, `co_await Until([&] { return done; })`: the routine's
// variables live on while it waits.

#include <coroutine>
#include <exception>
#include <functional>
#include <memory>
#include <vector>

class Component;
class RoutineRun;

// What a routine waits for. It is made by the functions below.
struct Wait {
  enum Kind { Frame, GameTime, RealTime, Condition, Drawn } kind;
  double seconds = 0;
  std::function<bool()> done = {};
  bool await_ready() const noexcept { return false; }
  template <class Promise>
  void await_suspend(std::coroutine_handle<Promise> routine) const {
    routine.promise().run->SetWait(*this);
  }
  void await_resume() const noexcept {}
};
inline Wait NextFrame() { return {Wait::Frame}; }
inline Wait Seconds(double seconds) { return {Wait::GameTime, seconds}; }
inline Wait RealSeconds(double seconds) { return {Wait::RealTime, seconds}; }
inline Wait Until(std::function<bool()> done) { return {Wait::Condition, 0, std::move(done)}; }  // asked each frame
inline Wait FrameDrawn() { return {Wait::Drawn}; }  // goes on once this frame's picture is drawn

class Routine {
 public:
  struct promise_type {
    RoutineRun* run = nullptr;
    std::exception_ptr error;
    Routine get_return_object() { return Routine(std::coroutine_handle<promise_type>::from_promise(*this)); }
    std::suspend_always initial_suspend() noexcept { return {}; }
    std::suspend_always final_suspend() noexcept { return {}; }
    void return_void() {}
    void unhandled_exception() { error = std::current_exception(); }
  };
  using Handle = std::coroutine_handle<promise_type>;

  Routine(Routine&& other) noexcept : myHandle(std::exchange(other.myHandle, nullptr)) {}
  Routine& operator=(Routine&& other) noexcept {
    std::swap(myHandle, other.myHandle);
    return *this;
  }
  ~Routine() {
    if (myHandle) myHandle.destroy();
  }

  bool await_ready() const noexcept { return false; }
  void await_suspend(Handle outer);
  void await_resume() const {
    if (myHandle.promise().error) std::rethrow_exception(myHandle.promise().error);
  }

 private:
  friend class RoutineRun;
  explicit Routine(Handle handle) : myHandle(handle) {}
  Handle myHandle;
};

// A started routine, with the routines that it has called and waits for. Component::Run makes it.
class RoutineRun {
 public:
  explicit RoutineRun(Routine routine) : myRoutine(std::move(routine)) { myStack.push_back(myRoutine.myHandle); }
  void SetWait(const Wait& wait);
  void Push(Routine::Handle inner) { myStack.push_back(inner); }
  // Goes on up to the next wait, if the present one is over. Called twice a frame, the second time when it is drawn.
  void Step(bool frameIsDrawn = false);
  // Frees all that the routine holds. One that stops itself first runs on to its next wait.
  void Stop();
  bool IsOver() const { return myStack.empty() || myStopped; }

 private:
  bool IsWaitOver(bool frameIsDrawn) const;
  void Free();
  Routine myRoutine;
  std::vector<Routine::Handle> myStack;  // each has called the next one
  Wait myWait{Wait::Frame};
  double myWaitEnd = 0;     // in game or real time
  int64_t myWaitFrame = 0;  // the frame in which the wait began
  bool myStopped = false, myRunning = false, myWaiting = false;
};

// Remembers a started routine, to stop it or to ask whether it still runs.
class RoutineSlot {
 public:
  void Stop() {
    if (auto run = myRun.lock()) run->Stop();
    myRun.reset();
  }
  bool IsRunning() const {
    auto run = myRun.lock();
    return run && !run->IsOver();
  }

 private:
  friend class Component;
  std::weak_ptr<RoutineRun> myRun;
};
