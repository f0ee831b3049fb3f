/*
 * Runs due steps from the front, removing each after its run.
 */
#include "server/sample_replies.h"

SERVICE(DelayService)

void DelayService::Step() {
  for (; !mySteps.empty() && mySteps.front().due <= LocalServer::Now(); mySteps.pop_front()) Guard(mySteps.front().run);
}
