#include "model/robot_info.h"

#include "model/game_info.h"
#include "model/game_manager.h"

static List<GameRobotInfo> sRobots;

// Finds out which factions the robots leave the most places for players, and how many these are.
void GameRobotInfo::Init(const GameInfo& gameInfo) {
  auto& places = gameInfo.FactionPlayerCount;
  if (FactionRobotInfos.size() > places.size()) throw AccessError("robots for more factions than the match has");
  FactionRobotInfos.resize(places.size());
  AllRobotCount = MaxPlayerCount = 0;
  MaxPlayerFactions = Empty;
  for (size_t i = 0; i < places.size(); ++i) {
    AllRobotCount += FactionRobotInfos[i].Count;
    int32_t free = places[i] - FactionRobotInfos[i].Count;
    if (free > MaxPlayerCount) {
      MaxPlayerCount = free;
      MaxPlayerFactions.clear();
    }
    if (free == MaxPlayerCount) MaxPlayerFactions.push_back(static_cast<int32_t>(i));
  }
}

CONFIG_STEP(GameRobotManager)  // lets the start of the program call its Init
void GameRobotManager::Init() {
  sRobots.clear();
  ReadRows<GameRobotInfo>(FILE_PATH, [](GameRobotInfo& row, const CsvRow&) {
    row.Init(*GameManager::GetGameInfo(row.ClassId));  // This table is read before. A row without a match is left out.
    sRobots.push_back(std::move(row));
  });
}

// The rows of the highest rank that the players have reached.
List<Ptr<const GameRobotInfo>> GameRobotManager::GetInfoList(int32_t classId, GameListType type, GameStyle style,
                                                             int32_t rank) {
  List<Ptr<const GameRobotInfo>> group;
  for (auto& row : sRobots) {
    if (row.ClassId != classId || row.Type != type || row.Style != style || row.Rank > rank) continue;
    if (!group.empty() && row.Rank > group[0]->Rank) group.clear();
    if (group.empty() || row.Rank == group[0]->Rank) group.push_back(&row);
  }
  return group;
}

// One of those rows. `index` counts from 0; null beyond the last one.
Ptr<const GameRobotInfo> GameRobotManager::GetInfo(int32_t classId, GameListType type, GameStyle style, int32_t rank,
                                                   int32_t index) {
  auto group = GetInfoList(classId, type, style, rank);
  return group.HasIndex(index) ? group[static_cast<size_t>(index)] : nullptr;
}

int32_t GameRobotManager::GetRobotInfoCount(int32_t classId, GameListType type, GameStyle style, int32_t rank) {
  return GetInfoList(classId, type, style, rank).Count();
}

bool GameRobotManager::HasStyle(int32_t classId, GameListType type, GameStyle style) {
  return GetRobotInfoCount(classId, type, style, /*rank=*/0) > 0;
}

Ptr<const GameStyleRobotInfo> GameStyleGlobalRobotInfo::GetRobotInfo(int32_t styleRobotIndex) const {
  return RobotInfos.HasIndex(styleRobotIndex) ? &RobotInfos[static_cast<size_t>(styleRobotIndex)] : nullptr;
}

// Null below the first rank of RankList. From its last rank on, the last entry of RobotList counts, even if the two
// lists differ in length.
Ptr<const GameStyleGlobalRobotInfo> GameStyleInfo::GetGlobalRobotInfo(int32_t rank) const {
  auto reached = static_cast<size_t>(std::ranges::upper_bound(RankList, rank) - RankList.begin());
  if (reached == 0 || RobotList.empty()) return nullptr;
  return reached == RankList.size() ? &RobotList.back() : &RobotList[reached - 1];
}
