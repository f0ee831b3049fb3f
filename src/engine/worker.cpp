#include "engine/worker.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

namespace {

class Thread {
 public:
  ~Thread() {  // when the program ends: the present step is finished, and those that wait are dropped
    {
      std::lock_guard lock(myMutex);
      myStopping = true;
    }
    myWake.notify_one();
    myThread.join();
  }
  void Add(std::function<void()> step) {
    {
      std::lock_guard lock(myMutex);
      mySteps.push_back(std::move(step));
    }
    myWake.notify_one();
  }

 private:
  void Work() {
    std::unique_lock lock(myMutex);
    while (true) {
      myWake.wait(lock, [this] { return myStopping || !mySteps.empty(); });
      if (myStopping) return;
      auto step = std::move(mySteps.front());
      mySteps.pop_front();
      lock.unlock();
      step();
      step = nullptr;  // frees what it holds before the lock is taken
      lock.lock();
    }
  }
  std::mutex myMutex;
  std::condition_variable myWake;
  std::deque<std::function<void()>> mySteps;
  bool myStopping = false;
  std::thread myThread{[this] { Work(); }};  // the last member, as it uses the others from its start
};

}  // namespace

void Worker::Run(std::function<void()> step) {
  static Thread thread;
  thread.Add(std::move(step));
}
