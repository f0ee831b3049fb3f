// A frame of 200 running actions, and a hit as it comes from the server, without its effects.

#include <benchmark/benchmark.h>

#include "core/key_value_store.h"
#include "engine/app.h"
#include "engine/files.h"
#include "model/character_actions.h"
#include "model/object_actions.h"
#include "model/skill_info.h"
#include "model/status_actions.h"
#include "protocol/msg_type.h"
#include "support/bare_match.h"

namespace {

// Opens the headless client once, sets up a bare match with forty heroes in it, and measures two
// things there. RunningActions starts five actions on each hero and steps their agents directly,
// without a whole World frame. HitPush sends the same hit through the receiving path over and
// over. Both call EnterMatch first and find their heroes by the ids 1 to kHeroes.
constexpr int32_t kHeroes = 40;

void EnterMatch() {
  // The library may call a benchmark function several times, so the static holds the opening to
  // one per process, and atexit leaves the closing to the end of the program.
  static const bool opened = [] {
    Files::SetFolders(Files::AppFolder(), std::filesystem::temp_directory_path() / "actions_bench");
    KeyValueStore::Open({});
    App::Options options;
    options.headless = true;
    App::Open(options);
    while (World::SceneName() != "Login" || !MeManager::Instance()) App::RunFrame(1.0 / 30);
    TimeManager::HandleServerTime(DateTime::Now().TotalMilliseconds(), true);
    return std::atexit(App::Close) == 0;
  }();
  benchmark::DoNotOptimize(&opened);
  BareMatch::LoadScene();
  World::RunFrame(1.0 / 30);
  TriggerManager::Instance()->node->Destroy();
  World::RunFrame(1.0 / 30);
  BareMatch::Begin();
  for (int32_t id = 1; id <= kHeroes; ++id) BareMatch::AddEntity(BareMatch::MakeHero(id, id % 2, {float(id), 0, 0}));
}

// Each of them flies, wears a shield that charges, and has three statuses.
void RunningActions(benchmark::State& state) {
  EnterMatch();
  std::vector<ActionAgent*> agents;
  for (int32_t id = 1; id <= kHeroes; ++id) {
    for (int32_t cookie : {1, 2, 3}) {
      BareMatch::StartAction<StatusActionEntity>(id, cookie, [](auto& a) {
        a.ActionType = MyActionType::Status;
        a.Time = 1e6f;
      });
    }
    BareMatch::StartAction<ChargeProtectActionEntity>(id, 4, [](auto& a) {
      a.Time = a.ChargeTime = 1e6f;
      a.MaxProtectValue = 9;
    });
    BareMatch::StartAction<FallActionEntity>(id, 5, [](auto& a) {
      a.StartRot = Quaternion::Identity();
      a.RotSpeed = {9, 0, 9};
    });
    agents.push_back(ActionAgentOf(FindObject(id)));
    // Five actions on each of 40 heroes should add up to 200; the counter shows what the agents
    // really hold.
    state.counters["actions"] += agents.back()->Actions().Count();
  }
  for (auto _ : state) {
    for (auto* agent : agents) {
      agent->EachFrame();
      agent->LateFrame();
    }
  }
}
BENCHMARK(RunningActions)->Unit(benchmark::kMicrosecond);

void HitPush(benchmark::State& state) {
  EnterMatch();
  auto hit = BareMatch::MakeRecord<HitMsg>([](auto& msg) {
    msg.SkillClassId = 31100;
    msg.SourceId = 1;
    msg.TargetId = 2;
    msg.DamageValue = 1;
    msg.Dir = {0, 0, 1};
  });
  auto& target = BareMatch::MainGame().GetEntity(2).To<CharacterEntity>();
  for (auto _ : state) {
    // Reset before each hit, or damage would add up over the passes; 1000 less 1 gives the 999
    // checked after the loop.
    target._Hp = 1000;
    BareMatch::Receive(MsgType::GAME_HIT, hit);
  }
  if (target.Hp() != 999) state.SkipWithError("it didn't hit");
}
BENCHMARK(HitPush)->Unit(benchmark::kMicrosecond);

}  // namespace
