#include "net/net_clock.h"

#include <atomic>
#include <ctime>

static std::atomic<double> sHalted{-1};  // where the clock stands; below 0 while it runs

double NetClock::Now() {
  double halted = sHalted.load(std::memory_order_relaxed);
  if (halted >= 0) return halted;  // A test has halted the clock.
  timespec now{};
  clock_gettime(CLOCK_BOOTTIME, &now);
  return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_nsec) * 1e-9;
}

void NetClock::HaltAt(double at) { sHalted = at; }
void NetClock::Advance(double seconds) { HaltAt(Now() + seconds); }
void NetClock::Resume() { sHalted = -1; }
