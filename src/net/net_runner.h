#pragma once
#include <functional>
#include <thread>
#include <vector>

#include "net/asio.h"

// A thread on which sockets do their work, one event at a time.
class NetRunner {
 public:
  NetRunner();
  ~NetRunner();
  asio::io_context& Context() { return myContext; }
  void AtNextTick(std::function<void()> step);  // ticks come ten times a second; call it on the runner's thread

  // Those of the client's connections, started with the first one.
  static NetRunner& Tcp();
  static NetRunner& Kcp();
  static NetRunner& Server();  // that of all listeners

  // For tests that must run alike each time; set before the first runner is used. Without a timer a tick comes only by
  // TickAll, and without threads no name is looked up and all work is done in PollAll, which tells of any.
  static inline bool HasTimer = true, HasThreads = true;
  static void TickAll();
  static bool PollAll();

 private:
  void Tick();

  asio::io_context myContext;
  asio::executor_work_guard<asio::io_context::executor_type> myWork;
  asio::steady_timer myTimer{myContext};
  std::vector<std::function<void()>> myWaitingForTick;
  std::thread myThread;
};
