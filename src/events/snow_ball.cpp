#include "events/snow_ball.h"

#include "core/config_steps.h"
#include "core/resouce_utils.h"
#include "progression/reward_tables.h"
#include "protocol/err_code.h"

CONFIG_STEP(SnowBallManager)

void SnowBallManager::Init() {
  myList = ReadRows<SBAInfo>(FilePath);
  myRule = ResouceUtils::LoadText(RulePath);
}

Ptr<const SBAInfo> SnowBallManager::Get(int32_t x, int32_t y) {
  for (auto& row : myList)
    if (row.x == x && row.y == y) return &row;
  return nullptr;
}

void SnowBallConfig::Check() const {
  if (Homes.Count() != FactionCount * 2) LogUtils::Error("SnowBall Homes.Count != FactionCount * 2");
}

// Each entry holds its first rank, its last one (-1: all that follow) and the reward. Ranks begin at 0.
int32_t SnowBallConfig::GetFinalRewardId(int32_t rank) const {
  for (auto& entry : FinalRewards)
    if (rank >= entry[0] && (entry[1] == -1 || rank <= entry[1])) return entry[2];
  return 0;
}

Text SnowBallConfig::GetName(int32_t x, int32_t y) { return static_cast<char>('A' + y) + std::to_string(x + 1); }

bool SBArea::IsOccupiedByFaction(int32_t faction, int64_t now) const {
  bool isFullLongEnough = OccTime > 0 && now - OccTime >= Const::SNOW_BALL_OCCUPY_TIME;
  return !IsHome && Faction != kNobody && Faction == faction && isFullLongEnough;
}

// ---- the map

void Celebration_SnowBall::InitAreas(SBGrid& areas, SBAreas& homeAreas, const SnowBallConfig& cfg) {
  // An empty grid that is large enough, and in it the areas of the table.
  int32_t maxX = 0, maxY = 0;
  for (auto& row : SnowBallManager::myList) {
    maxX = std::max(maxX, row.x);
    maxY = std::max(maxY, row.y);
  }
  areas.clear();
  areas.resize(maxX + 1);
  for (auto& column : areas) column.resize(maxY + 1);
  for (auto& row : SnowBallManager::myList) {
    auto area = New<SBArea>();
    area->x = row.x;
    area->y = row.y;
    areas[row.x][row.y] = area;
  }

  // The settings list x and y of each home, one after the other.
  homeAreas.clear();
  for (int32_t faction = 0; faction < cfg.FactionCount; ++faction) {
    auto& home = *homeAreas.emplace_back(GetArea(areas, cfg.Homes[2 * faction], cfg.Homes[2 * faction + 1]));
    home.Faction = faction;
    home.IsHome = true;
  }

  // A hexagon has a neighbour on each side of its row, and two in each of the rows above and below. As every other row
  // is shifted by half a cell, it depends on the row where these two lie.
  for (auto& area : AllAreas(areas)) {
    for (int32_t dx : {-1, 1}) CheckAddNeighbor(areas, *area, area->x + dx, area->y);
    for (int32_t dx : SnowBallConfig::HexagonRule::GetNeightborX(area->y))
      for (int32_t dy : {-1, 1}) CheckAddNeighbor(areas, *area, area->x + dx, area->y + dy);
  }
}

bool Celebration_SnowBall::CheckXY(const SBGrid& areas, int32_t x, int32_t y) {
  return areas.HasIndex(x) && areas[x].HasIndex(y);
}

Ref<SBArea> Celebration_SnowBall::GetArea(const SBGrid& areas, int32_t x, int32_t y) {
  return CheckXY(areas, x, y) ? areas[x][y] : nullptr;
}

// The order counts: the server lists the areas' states in the same one.
SBAreas Celebration_SnowBall::AllAreas(const SBGrid& areas) {
  SBAreas all = Empty;
  for (auto& column : areas) {
    for (auto& area : column)
      if (area) all.push_back(area);
  }
  return all;
}

void Celebration_SnowBall::CheckAddNeighbor(const SBGrid& areas, SBArea& area, int32_t x, int32_t y) {
  if (auto neighbor = GetArea(areas, x, y)) area.ValidNeighbors.push_back(neighbor.get());
}

// ---- who holds what

int32_t Celebration_SnowBall::CanThrow(const SBArea& area, const SBArea& homeArea, int64_t now) {
  if (area.IsHome) return ErrCode::SNOW_BALL_THROW_HOME;
  return IsLinked(area, homeArea, now) ? 0 : ErrCode::SNOW_BALL_THROW_NOT_LINK;
}

bool Celebration_SnowBall::IsLinked(const SBArea& area, const SBArea& homeArea, int64_t now) {
  // All areas that the faction reaches from its home. The list grows while it is gone through.
  List<const SBArea*> reached{&homeArea};
  for (size_t next = 0; next < reached.size(); ++next) {
    for (auto& neighbor : reached[next]->ValidNeighbors) {
      if (neighbor.get() == &area) return true;
      if (neighbor->IsOccupiedByFaction(homeArea.Faction, now) && !reached.contains(neighbor.get()))
        reached.push_back(neighbor.get());
    }
  }
  return false;
}

SBAreas Celebration_SnowBall::AreasOccupiedBy(const SBGrid& areas, int32_t faction, int64_t now) {
  SBAreas held = Empty;
  for (auto& area : AllAreas(areas))
    if (area->IsOccupiedByFaction(faction, now)) held.push_back(area);
  return held;
}

Reward Celebration_SnowBall::DailyOutput(const SBAreas& areas) {
  Reward output = Empty;
  for (auto& area : areas) {
    if (auto reward = RewardConfigManager::GetReward(SnowBallManager::Get(area->x, area->y)->rewardId))
      for (auto& [id, count] : *reward) output[id] += count;
  }
  return output;
}
