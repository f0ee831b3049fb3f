#pragma once
#include <thread>

#include "net/asio.h"

// A thread on which sockets do their work, one event at a time.
class NetRunner {
 public:
  NetRunner();
  ~NetRunner();
  asio::io_context& Context() { return myContext; }

  // Those of the client's connections, started with the first one.
  static NetRunner& Tcp();
  static NetRunner& Kcp();
  static NetRunner& Server();  // that of all listeners

 private:
  asio::io_context myContext;
  asio::executor_work_guard<asio::io_context::executor_type> myWork;
  std::thread myThread;
};
