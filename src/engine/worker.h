#pragma once
// A thread beside the main one for what takes longer than a frame: steps run one after the other.
//
//   auto decode = [bytes] { return Image::Decode(bytes); };
//   auto image = co_await OnWorker(decode);
//
// What the step throws reaches the one who waits. A routine that ends before has its result dropped.

#include <atomic>
#include <optional>

#include "engine/routine.h"

struct Worker {
  static void Run(std::function<void()> step);  // mustn't throw
};

template <class T>
class WorkerResult {
 public:
  template <class F>
  explicit WorkerResult(F step) {
    Worker::Run([state = myState, step = std::move(step)] {
      try {
        state->value = step();
      } catch (...) {
        state->error = std::current_exception();
      }
      state->done = true;
    });
  }
  bool IsDone() const { return myState->done; }
  T Take() const {  // once it is done
    if (myState->error) std::rethrow_exception(myState->error);
    return std::move(*myState->value);
  }
  bool await_ready() const noexcept { return false; }
  template <class Promise>
  void await_suspend(std::coroutine_handle<Promise> routine) const {
    Until([state = myState] { return state->done.load(); }).await_suspend(routine);
  }
  T await_resume() const { return Take(); }

 private:
  struct State {
    std::optional<T> value;
    std::exception_ptr error;
    std::atomic<bool> done = false;
  };
  std::shared_ptr<State> myState = std::make_shared<State>();
};

template <class F>
auto OnWorker(F step) {
  return WorkerResult<decltype(step())>(std::move(step));
}
