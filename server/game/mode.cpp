#include "server/game/mode.h"

#include "model/formula.h"
#include "server/game/drops.h"

namespace sim {

Map<GameType, Mode::Make>& Mode::All() {
  static Map<GameType, Make> all;
  return all;
}

// ---- where fighters start

// Each area of the map has a list of positions, and one of directions. When there are more fighters, it begins anew.
Pose Mode::StartAt(int32_t area, int32_t index) {
  auto entryOf = [&](auto& areas) {
    auto& list = areas[static_cast<size_t>(area) % areas.size()].List;
    return list[static_cast<size_t>(index) % list.size()];
  };
  Vector3 pos = match.RandomPositionNear(entryOf(match.info.StartPosList), match.info.StartPosRange);
  return {pos, entryOf(match.info.StartRotList)};
}

// Whether foes come back to life near this place. Robots don't go there, and leave those who stand there alone.
bool Mode::IsHomeOfFoes(int32_t faction, Vector3 place) const {
  if (!SparesHomes() || FactionCount() < 2) return false;  // With a single side all foes are monsters, without a home.

  constexpr float kRoom = 7;  // metres
  auto& starts = match.info.StartPosList;
  for (int32_t other = 0; other < FactionCount(); ++other) {
    int32_t area = StartAreaOf(other);
    if (other == faction || !starts.HasIndex(area)) continue;
    if (Distance(place, starts[static_cast<size_t>(area)].List[0]) < kRoom) return true;
  }
  return false;
}

void Mode::LineUp() {
  for (auto& seat : match.seats) match.SpawnHero(seat);
}

// ---- deaths

void Mode::FighterDied(Fighter& dead, Fighter*) {
  constexpr float kSecondsToLie = 2;
  if (!dead.seat) {
    SpillLeavings(match, dead.Pos());
    match.After(kSecondsToLie, [&] { match.Remove(dead); });
  } else if (match.info.ReliveWhileDie) {
    ReliveIn(dead, match.info.ReliveDelay);
  }
}

// Brings a player's hero back after so many seconds, at his start, and then calls `then`.
void Mode::ReliveIn(Fighter& dead, float seconds, const std::function<void()>& then) {
  int32_t deathCookie = dead.Doing(MyActionType::Die)->Cookie();
  match.After(seconds, [this, &dead, then, deathCookie] {
    bool isBack = !dead.FindAction(deathCookie);    // A new round may have begun.
    bool isReplaced = dead.seat->fighter != &dead;  // The player has chosen another hero meanwhile.
    if (isBack || isReplaced) return;
    dead.Relive(StartOf(*dead.seat));
    if (then) then();
  });
}

// No formula for this money looks at its `hp`, so 1 is as good as any value.
int32_t Mode::KillMoney(const Fighter& dead) const {
  return Formula::KILL_MONEY(dead.self.Level, /*killer=*/true, /*hp=*/1);
}

// ---- who leads

int32_t Mode::RankOf(int32_t faction) const {
  int32_t rank = 1;
  for (int32_t other = 0; other < FactionCount(); ++other)
    if (RankingScore(other) > RankingScore(faction)) ++rank;
  return rank;
}

int32_t Mode::LeadingFaction() const {
  int32_t leader = kDraw;
  for (int32_t faction = 0; faction < FactionCount(); ++faction) {
    if (RankOf(faction) != 1) continue;
    bool isTie = leader != kDraw;
    if (isTie) return kDraw;
    leader = faction;
  }
  return leader;
}

// How many fighters of a side haven't fallen. Whoever only seems to die, and will rise by the status Reborn, counts as
// well. Vehicles are fighters, too, but don't count.
int32_t Mode::Survivors(int32_t faction) const {
  return static_cast<int32_t>(std::ranges::count_if(match.fighters, [&](auto* fighter) {
    return fighter->Faction() == faction && !fighter->Doing(MyActionType::Die) && !fighter->info.IsVehicle;
  }));
}

bool Mode::AddScore(int32_t faction, int32_t points) {
  match.SetScore(faction, match.Score(faction) + points);
  int32_t goal = match.info.FactionScoreInfo.CompleteScore;  // 0: no score wins the match
  return goal > 0 && match.Score(faction) >= goal;
}

void Mode::Award(Fighter& fighter, int32_t points) {
  fighter.seat->data->Score += points;
  match.AnnouncePlayerData(*fighter.seat);
}

// ---- monsters

// Adds a monster that a robot steers. The more extra levels it gets, the stronger it is.
Fighter& Mode::AddMonster(int32_t classId, Vector3 pos, int32_t extraLevels, const AIInfo& settings) {
  Pose start{match.ground.Nearest(pos), Facing(-pos)};  // The monster looks to the middle of the map.
  auto& monster = match.Add<Fighter>(classId, start, Fighter::kMonsterFaction);
  Raise(monster, extraLevels);
  monster.SetRobotControl(true);
  monster.robot->Obey(settings);  // in place of the settings from SettingsOf
  return monster;
}

void Mode::Raise(Fighter& monster, int32_t levels) {
  if (levels <= 0) return;
  monster.Gain([&](auto& gain) {
    gain.Level = levels;
    gain.UseGlobalEffect = false;  // The global effect is for whoever picks something up.
  });
}

}  // namespace sim
