#pragma once
// The whole client with its server, outside of a test.

#include <benchmark/benchmark.h>

#include <ctime>

#include "support/client_match.h"

struct BenchClient : ClientMatchTest {
  void TestBody() override {}
};

// Processor time so far, in seconds.
inline double CpuSeconds(clockid_t clock = CLOCK_THREAD_CPUTIME_ID) {
  timespec time{};
  clock_gettime(clock, &time);
  return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
}
