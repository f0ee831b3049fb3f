// What the actions of a match cost: a list of them as the server sends it, and rules that run every frame.
#include <benchmark/benchmark.h>

#include "core/resouce_utils.h"
#include "model/action_mutex.h"
#include "model/action_path.h"
#include "model/character_actions.h"
#include "model/formula.h"
#include "model/records.h"
#include "model/weapon_actions.h"
#include "protocol/records.h"

namespace {

// Measures the decoding of a mixed list of actions and, each by itself, a single attack formula, a
// lookup in the mutex table and a pose of a flying weapon. This function makes the entries of the
// list, which DecodeActions writes to bytes once and reads back whole in each iteration. The other
// three prepare their tables or values before the loop and then repeat one call.
Ref<ActionEntity> Action(int32_t index) {
  auto make = [index]() -> Ref<ActionEntity> {
    // Five kinds in turn, so a list of 1000 holds 200 of each. Entry 7 is a skill with two
    // positions, entry 6 a hit with properties.
    switch (index % 5) {
      case 0:
        return New<MoveActionEntity>();
      case 1: {
        auto status = New<HitSkillActionEntity>();
        status->SourceProp = {{PropType::Attack, 1200}, {PropType::BuffSpeedScale, 12000}};
        status->PropKeys = {PropType::SpeedScale, PropType::Defence};
        status->PropValues = {-3000, 15};
        return status;
      }
      case 2: {
        auto skill = New<SkillActionEntity>();
        skill->PosList = {{1, 0, 2}, {3, 0, 4}};
        return skill;
      }
      case 3:
        return New<KnockBackActionEntity>();
      default:
        return New<WeaponFlyActionEntity>();
    }
  };
  auto action = make();
  action->Cookie = index;
  action->RelativeStartTime = 100'000 + index;
  auto end = New<ActionEndInfo>();
  // Each action ends the one before it: entry 7 names cookie 6. The first names -1, which no entry
  // has.
  end->Cookie = index - 1;
  action->EndInfoList.push_back(end);
  return action;
}

void DecodeActions(benchmark::State& state) {
  // Both sets of records must be known before the list is written, and reading needs them again to
  // make the right types.
  RegisterProtocolRecords();
  RegisterModelRecords();
  ActionListMsg msg;
  for (int32_t i = 0; i < state.range(0); ++i) msg.ActionList.push_back(Action(i));
  WireWriter out;
  WriteBody(out, &msg);
  for (auto _ : state) {
    // A reader moves on through the bytes, so each iteration takes a new one over the same written
    // data.
    WireReader in(out.Written());
    benchmark::DoNotOptimize(ReadBody(in));
  }
  // Lets the library report bytes per second besides the time for a list.
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(out.Size()));
}
BENCHMARK(DecodeActions)->Arg(1000)->Unit(benchmark::kMicrosecond);

void Attack(benchmark::State& state) {
  Formula::Init();
  PropMap source = {{PropType::Attack, 120}, {PropType::AttackScale, 12000}, {PropType::MeleeDamageScale, 11000}};
  PropMap target = {{PropType::Defence, 20}, {PropType::Protection, 3000}};
  for (auto _ : state) benchmark::DoNotOptimize(Formula::ATTACK(100, 0, source, target, SkillType::Melee));
}
BENCHMARK(Attack);

void Conflict(benchmark::State& state) {
  // Tables come from these short texts instead of the app's content, so the loader has to be in
  // place before Init. The state table has one entry, from Move to Move with Immediate, which is
  // the pair looked up below; any other table has only its header lines.
  ResouceUtils::AssetLoader = [](std::string_view path) {
    return path.ends_with("/state_mutex.csv") ? Text("string,string\nfrom,Move\nMove,Immediate\n")
                                              : Text("string,string\nfrom,None\n");
  };
  StateMutexManager::Init();
  for (auto _ : state)
    benchmark::DoNotOptimize(StateMutexManager::GetBehaviour(MyActionType::Move, MyActionType::Move));
}
BENCHMARK(Conflict);

void FlightPose(benchmark::State& state) {
  WeaponFlyActionEntity fly;
  fly.Rot = fly.StartRot = Quaternion::Identity();
  fly.Speed = 10;
  fly.Dist = 5;
  fly.BrakingDist = 3;
  fly.BrakingSpeedRate = 0.5f;
  fly.RotSpeed = {0, 720, 0};
  float time = 0;
  // The time climbs in steps of 0.01 to about 1 and then falls back to 0, so the average covers
  // poses along the whole range instead of a single moment.
  for (auto _ : state) benchmark::DoNotOptimize(PoseAt(fly, time = time < 1 ? time + 0.01f : 0, 1));
}
BENCHMARK(FlightPose);

}  // namespace
