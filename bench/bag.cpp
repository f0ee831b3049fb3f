// A bag of few and of very many entries, in the whole client.

#include "collection/screens/bag.h"

#include "bench_client.h"
#include "engine/ui/node_rect.h"
#include "engine/ui/scroll_view.h"
#include "protocol/source_operate.h"
#include "ui/windows/window_manager.h"

namespace {

struct Collector : ClientTest {
  explicit Collector(int64_t entries) {
    EnterLobby();
    for (int32_t i = 0; i < entries; ++i) Me().ActiveCollection(1000 + i, 4000 + i % 12, 1, {}, DCSourceOperate::Debug);
    WindowManager::Open<PlayerBagPanel>();
    Wait(0.2);
  }
  void TestBody() override {}
};

void OpenBag(benchmark::State& state) {
  Collector collector(state.range(0));
  for (auto _ : state) {
    WindowManager::Instance()->CloseAll();
    WindowManager::Open<PlayerBagPanel>();
  }
}
BENCHMARK(OpenBag)->Arg(100)->Arg(5000)->Unit(benchmark::kMillisecond);

// A whole frame in which it moves by a third of a row.
void ScrollBag(benchmark::State& state) {
  Collector collector(state.range(0));
  auto& content = *ClientTest::FindVisible("PlayerBagPanel/List")->Get<ScrollView>()->Content()->rect;
  int frame = 0;
  for (auto _ : state) {
    content.SetPosition({0, 50.f * static_cast<float>(std::abs(frame++ % 100 - 50))});
    collector.Step();
  }
}
BENCHMARK(ScrollBag)->Arg(100)->Arg(5000)->Unit(benchmark::kMicrosecond);

}  // namespace
