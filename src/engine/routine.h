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
inline Wait Until(std::function<bool()> done) { return {Wait::Condition, 0, std::move(done)}; }
inline Wait FrameDrawn() { return {Wait::Drawn}; }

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

// One started routine with those it waits for.
class RoutineRun {
 public:
  explicit RoutineRun(Routine routine) : myRoutine(std::move(routine)) { myStack.push_back(myRoutine.myHandle); }
  void SetWait(const Wait& wait);
  void Push(Routine::Handle inner) { myStack.push_back(inner); }
  void Step(bool drawn = false);  // goes on up to the next wait, if the present one is over
  // All that it holds goes at once. A routine that stops itself runs on to its next wait.
  void Stop();
  bool IsOver() const { return myStack.empty() || myStopped; }

 private:
  bool IsReady(bool drawn) const;
  void Free();
  Routine myRoutine;
  std::vector<Routine::Handle> myStack;
  Wait myWait{Wait::Frame};
  double myUntil = 0;
  int64_t mySince = 0;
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
