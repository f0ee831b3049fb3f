#pragma once
// What sample players do in answer to a real one. They take two seconds for it, as a person might:
//
//   server.Get<DelayService>().RunSoon([=] { … });
//
// Much may have happened by then, so the step must look again whether it still fits.

#include "server/service.h"

class DelayService : public Service {
 public:
  void RunSoon(std::function<void()> run) { mySteps.push_back({LocalServer::Now() + 2000, std::move(run)}); }
  void Step() override;

 private:
  struct DelayedStep {
    int64_t due;  // by LocalServer::Now()
    std::function<void()> run;
  };
  std::deque<DelayedStep> mySteps;  // the next one first
};
