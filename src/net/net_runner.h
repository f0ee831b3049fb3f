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

  // The runners of the client's connections. Each starts when it is first asked for.
  static NetRunner& Tcp();
  static NetRunner& Kcp();
  static NetRunner& Server();  // the runner of all listeners

  // For tests that must run alike each time; set before the first runner is used. Without a timer a tick comes only by
  // TickAll. Without threads no name is looked up, and all work is done in PollAll, which tells whether there was any.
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
