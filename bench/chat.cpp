// A frame with the chat room open, while no lines come and while 100 a second do. Without a picture.

#include "social/chat.h"

#include <malloc.h>

#include "bench_client.h"

namespace {

void FrameOfTheChatRoom(benchmark::State& state) {
  BenchClient session;
  if (!session.EnterLobby()) return state.SkipWithError("no lobby");
  session.Click("ChatLine");
  auto& chat = *ChatManager::Instance();
  int64_t frames = 0, said = 0;
  auto frame = [&] {
    for (++frames; said < frames * state.range(0) / 30; ++said) {
      auto line = New<ChatMessageInfo>();
      line->PlayerId = 101;
      line->Name = "Ben";
      line->Icon = "PlayerIcon/pi1";
      line->Rank = 5;
      line->Content = Format("Line number {0}, of the usual length", said);
      chat.TryAddMessage(chat.WorldChannel(), {line});
    }
    App::RunFrame(BenchClient::kFrameMs / 1000.0);
  };
  while (frames < 3000) frame();  // until all caches are full
  auto before = static_cast<double>(mallinfo2().uordblks);
  for (auto _ : state) frame();
  state.counters["grown_bytes"] = static_cast<double>(mallinfo2().uordblks) - before;
}
BENCHMARK(FrameOfTheChatRoom)->Arg(0)->Arg(100)->Unit(benchmark::kMicrosecond)->Iterations(3000);

}  // namespace
