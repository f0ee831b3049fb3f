#include "net/net_runner.h"

#include "core/log.h"

NetRunner::NetRunner() : myWork(myContext.get_executor()) {
  if (!HasThreads) return;
  myThread = std::thread([this] {
    // Guard is false after a handler that has failed. The handlers of all other events must still be called.
    while (!Guard([this] { myContext.run(); })) {
    }
  });
}

NetRunner::~NetRunner() {
  myContext.stop();
  if (myThread.joinable()) myThread.join();
}

void NetRunner::AtNextTick(std::function<void()> step) {
  myWaitingForTick.push_back(std::move(step));
  if (!HasTimer || myWaitingForTick.size() > 1) return;  // It runs already, or a test ticks by TickAll.
  myTimer.expires_after(std::chrono::milliseconds(100));
  myTimer.async_wait([this](std::error_code) { Tick(); });
}

void NetRunner::Tick() {
  for (auto& step : std::exchange(myWaitingForTick, {})) Guard(step);
}

void NetRunner::TickAll() {
  for (auto* runner : {&Tcp(), &Kcp(), &Server()}) asio::post(runner->myContext, [runner] { runner->Tick(); });
}

bool NetRunner::PollAll() {
  if (HasThreads) return false;
  size_t events = 0;
  for (auto* runner : {&Tcp(), &Kcp(), &Server()}) events += runner->myContext.poll();
  return events > 0;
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
