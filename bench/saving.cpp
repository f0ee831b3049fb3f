// What a request costs that changes its player, from its answer to the end of the transaction, with more and more
// accounts on the server. The number mustn't matter.

#include <filesystem>

#include "bench_client.h"
#include "server/database.h"

namespace {

struct SavingServer : BenchClient {
  const std::filesystem::path folder = dataFolder / "many";
  std::unique_ptr<LocalServer> many;
  int32_t playerId = 0;

  explicit SavingServer(int64_t players) {
    EnterLobby();  // which loads the tables
    many = std::make_unique<LocalServer>(0, folder);
    for (int32_t n = 1; n <= players; ++n) {
      playerId = many->logins.LogIn(Json::Object{{"UserId", std::to_string(n)}});
      many->CreatePlayer(playerId);
    }
    many->Save();
    many->Save();  // The first one still looks at all who are new.
  }
  void ChangeTitle(int32_t title) {
    NetCore::NetMessage msg{};
    msg.data = Payload(title).data;
    ServerFront::Call call{nullptr, msg, playerId};
    many->answers.at(ReqType::PLAYER_CHANGE_TITLE)(call);
  }
};

void ASavedRequest(benchmark::State& state) {
  SavingServer server(state.range(0));
  auto& player = server.many->GetPlayer(server.playerId);
  for (auto _ : state) {
    player.LikedCount++;  // so that there always is something to save
    server.ChangeTitle(0);
    server.many->Save();
  }
}
BENCHMARK(ASavedRequest)->Arg(10)->Arg(1'000)->Arg(10'000)->Unit(benchmark::kMicrosecond);

// The copy that is made each hour, on a thread of its own.
void TheHourlyCopy(benchmark::State& state) {
  SavingServer server(state.range(0));
  for (auto _ : state) server.many->SavedIn()->MakeCopy();
  state.counters["MB"] = static_cast<double>(std::filesystem::file_size(server.folder / "server.db.copy")) / 1e6;
}
BENCHMARK(TheHourlyCopy)->Arg(10)->Arg(1'000)->Arg(10'000)->Unit(benchmark::kMillisecond);

}  // namespace
