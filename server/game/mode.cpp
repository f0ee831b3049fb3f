#include "server/game/mode.h"

#include "model/formula.h"
#include "server/game/scenery.h"

namespace sim {

Map<GameType, Mode::Make>& Mode::All() {
  static Map<GameType, Make> all;
  return all;
}

Pose Mode::StartAt(int32_t side, int32_t index) {
  auto of = [&](auto& sides) {
    auto& list = sides[static_cast<size_t>(side) % sides.size()].List;
    return list[static_cast<size_t>(index) % list.size()];
  };
  return {match.RandomPositionNear(of(match.info.StartPosList), match.info.StartPosRange), of(match.info.StartRotList)};
}

bool Mode::IsHomeOfFoes(int32_t faction, Vector3 place) const {
  constexpr float kRoom = 7;
  if (!CanRelive() || FactionCount() < 2) return false;  // monsters spare nobody
  for (int32_t other = 0; other < FactionCount(); ++other)
    if (auto& starts = match.info.StartPosList; other != faction && starts.HasIndex(StartAreaOf(other)))
      if (Distance(place, starts[static_cast<size_t>(StartAreaOf(other))].List[0]) < kRoom) return true;
  return false;
}

void Mode::SpawnFighters() {
  for (auto& seat : match.seats) match.SpawnHero(seat);
}

void Mode::FighterDied(Fighter& dead, Fighter*) {
  constexpr float kLiesFor = 2;
  if (!dead.seat) {
    SpillLeavings(match, dead.Pos());
    match.After(kLiesFor, [&] { match.Remove(dead); });
  } else if (match.info.ReliveWhileDie) {
    ReliveIn(dead, match.info.ReliveDelay);
  }
}

void Mode::ReliveIn(Fighter& dead, float seconds, const std::function<void()>& then) {
  match.After(seconds, [this, &dead, then, death = dead.Doing(MyActionType::Die)->Cookie()] {
    if (!dead.FindAction(death)) return;
    dead.Relive(StartOf(*dead.seat));
    if (then) then();
  });
}

int32_t Mode::KillMoney(const Fighter& dead) const { return Formula::KILL_MONEY(dead.self.Level, true, 1); }

int32_t Mode::RankOf(int32_t faction) const {
  int32_t rank = 1;
  for (int32_t other = 0; other < FactionCount(); ++other) rank += RankingScore(other) > RankingScore(faction);
  return rank;
}

int32_t Mode::LeadingFaction() const {
  int32_t leader = -1;
  for (int32_t faction = 0; faction < FactionCount(); ++faction)
    if (RankOf(faction) == 1 && std::exchange(leader, faction) >= 0) return -1;
  return leader;
}

int32_t Mode::Survivors(int32_t faction) const {
  return static_cast<int32_t>(std::ranges::count_if(match.fighters, [&](auto* fighter) {
    return fighter->Faction() == faction && fighter->Alive() && !fighter->info.IsVehicle;
  }));
}

bool Mode::AddScore(int32_t faction, int32_t points) {
  match.SetScore(faction, match.Score(faction) + points);
  int32_t goal = match.info.FactionScoreInfo.CompleteScore;
  return goal > 0 && match.Score(faction) >= goal;
}

void Mode::Award(Fighter& fighter, int32_t points) {
  fighter.seat->data->Score += points;
  match.AnnouncePlayerData(*fighter.seat);
}

Fighter& Mode::AddMonster(int32_t classId, Vector3 pos, int32_t level, const AIInfo& settings) {
  auto& monster = match.Add<Fighter>(classId, Pose{match.ground.Nearest(pos), Facing(-pos)}, Fighter::kMonsterFaction);
  Raise(monster, level);
  monster.SetRobotControl(true);
  monster.robot->Obey(settings);
  return monster;
}

void Mode::Raise(Fighter& monster, int32_t level) {
  if (level > 0)
    monster.Gain([&](auto& gain) {
      gain.Level = level;
      gain.UseGlobalEffect = false;
    });
}

}  // namespace sim
