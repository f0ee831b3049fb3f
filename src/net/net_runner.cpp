#include "net/net_runner.h"

#include "core/log.h"

NetRunner::NetRunner() : myWork(myContext.get_executor()) {
  myThread = std::thread([this] {
    while (!Guard([this] { myContext.run(); })) {  // a failed event doesn't keep the others from it
    }
  });
}

NetRunner::~NetRunner() {
  myContext.stop();
  myThread.join();
}

NetRunner& NetRunner::Tcp() {
  static NetRunner runner;
  return runner;
}

NetRunner& NetRunner::Kcp() {
  static NetRunner runner;
  return runner;
}

NetRunner& NetRunner::Server() {
  static NetRunner runner;
  return runner;
}
