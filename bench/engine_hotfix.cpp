// What the hook in a method costs while it is empty, and what a script's replacement costs. The methods of
// Hooked have hooks; those of Plain have none, as all in a namespace.

#include <benchmark/benchmark.h>

#include "engine/script.h"

class Hooked {
 public:
  int Next(int by);
  int Replaced(int by);
  int myCount = 0;
};
namespace {
class Plain {
 public:
  int Next(int by);
  int myCount = 0;
};
[[gnu::noinline]] int Plain::Next(int by) { return myCount += by; }
}  // namespace
[[gnu::noinline]] int Hooked::Next(int by) { return myCount += by; }
[[gnu::noinline]] int Hooked::Replaced(int by) { return myCount += by; }

template <class T>
static void Call(benchmark::State& state) {
  T object;
  for (auto _ : state) benchmark::DoNotOptimize(object.Next(1));
}
BENCHMARK(Call<Plain>);
BENCHMARK(Call<Hooked>);

static void CallReplaced(benchmark::State& state) {
  LuaEnv env;
  env.DoString("hotfix('Hooked', 'Replaced', function(self, by) return by end)", "bench");
  Hooked object;
  for (auto _ : state) benchmark::DoNotOptimize(object.Replaced(1));
}
BENCHMARK(CallReplaced);
