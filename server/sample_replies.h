#pragma once
// What sample players do in answer to a real one. They take two seconds for it, as a person might:
//
//   server.Get<DelayService>().RunSoon([=] { … });
//
// Much may have happened by then, so the step must look again whether it still fits.

#include "server/service.h"

class DelayService : public Service {
 public:
  void RunSoon(std::function<void()> step) { mySteps.emplace_back(LocalServer::Now() + 2000, std::move(step)); }
  void Step() override;

 private:
  std::deque<std::pair<int64_t, std::function<void()>>> mySteps;  // with the time at which each is due
};
