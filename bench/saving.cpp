// What a request costs that changes its player, from its answer to the end of the transaction, with more and more
// accounts on the server, and with more and more players online. Neither number must matter.

#include <filesystem>

#include "bench_client.h"
#include "protocol/req_type.h"
#include "server/database.h"

namespace {

struct SavingServer : BenchClient {
  const std::filesystem::path folder = dataFolder / "many";
  std::unique_ptr<LocalServer> many;
  int32_t playerId = 0;

  explicit SavingServer(int64_t players) {
    EnterLobby();  // which loads the tables
    many = std::make_unique<LocalServer>(0, folder);
    for (playerId = ServerFront::kLastReservedId; players > 0; --players) many->CreatePlayer(++playerId);
    many->Save();
    many->Save();  // The first one still looks at all who are new.
  }
};

// The request that is measured.
void ChangeTitle(LocalServer& server, int32_t playerId) {
  NetCore::NetMessage msg{};
  msg.data = Payload(0).data;
  ServerFront::Call call{nullptr, msg, playerId};
  server.answers.at(ReqType::PLAYER_CHANGE_TITLE)(call);
}

void ASavedRequest(benchmark::State& state) {
  SavingServer server(state.range(0));
  auto& player = server.many->GetPlayerToChange(server.playerId);
  for (auto _ : state) {
    player.LikedCount++;  // so that there always is something to save
    ChangeTitle(*server.many, server.playerId);
    server.many->Save();
  }
}
BENCHMARK(ASavedRequest)->Arg(10)->Arg(1'000)->Arg(10'000)->Unit(benchmark::kMicrosecond);

void ASavedRequestWhileOthersAreOnline(benchmark::State& state) {
  setenv("SERVER_ON_DISK", "1", /*overwrite=*/1);
  BenchClient client;
  client.EnterLobby();
  std::vector<std::unique_ptr<OtherClient>> others;
  for (int64_t n = 0; n < state.range(0); ++n)
    others.push_back(std::make_unique<OtherClient>(client, std::to_string(n)));
  auto& player = client.server.GetPlayerToChange(others[0]->id);
  for (auto _ : state) {
    state.PauseTiming();
    client.Wait(1.1);  // What the server does each second has been done once more.
    state.ResumeTiming();
    player.LikedCount++;
    ChangeTitle(client.server, player.Id);
    client.server.Save();
  }
  unsetenv("SERVER_ON_DISK");
}
BENCHMARK(ASavedRequestWhileOthersAreOnline)->Arg(10)->Arg(90)->Iterations(20)->Unit(benchmark::kMicrosecond);

// The copy that is made at each start.
void TheCopyAtStart(benchmark::State& state) {
  SavingServer server(state.range(0));
  for (auto _ : state) server.many->SavedIn()->MakeCopy();
  state.counters["MB"] = static_cast<double>(std::filesystem::file_size(server.folder / "server.db.copy")) / 1e6;
}
BENCHMARK(TheCopyAtStart)->Arg(10)->Arg(1'000)->Arg(10'000)->Unit(benchmark::kMillisecond);

}  // namespace
