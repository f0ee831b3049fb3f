#include "teams/game_lists.h"

#include <cmath>

#include "core/config_steps.h"
#include "core/time_manager.h"

CONFIG_STEP(GameListManager)
CONFIG_STEP(GameEntryManager)
CONFIG_STEP(GameEntryManager2)
CONFIG_STEP(GameGroupManager)

namespace {

struct GameGroup {
  List<int32_t> Games;
  DESCRIBE(GameGroup, Games)
};

Table<GameListType, GameListConfig> sLists;
Table<int32_t, GameEntryInfo> sEntries;
Map<int32_t, List<int32_t>> sEntriesByGroup;
Table<int32_t, GameGroup> sGroups;
Table<int32_t, GameEntryInfo2> sEntries2;
Map<int32_t, List<ExtraOpenInfo>> sExtraOpenings;

// Where a rotation stands now. One that is yet to begin counts backwards.
struct Rotation {
  // The turns began at `start`, and each lasts `interval` seconds.
  Rotation(DateTime start, float interval) {
    double elapsed = static_cast<double>(TimeManager::GetDateTime().ticks - start.ticks) / DateTime::kTicksPerSecond;
    number = static_cast<int64_t>(std::floor(elapsed / interval));
    seconds = static_cast<float>(elapsed - static_cast<double>(number) * interval);
  }
  int64_t number;  // of turns that have passed
  float seconds;   // since the present turn began
};

// The index of an entry in a list of `count` that begins again at its end. `number` may be below 0.
int32_t Wrapped(int64_t number, int count) { return static_cast<int32_t>((number % count + count) % count); }

}  // namespace

void GameListManager::Init() { sLists.Load("AssetBundles/Config/game_list.csv", "type"); }

Ptr<const GameListConfig> GameListManager::GetGameListConfig(GameListType type) { return sLists.Find(type); }

void GameEntryManager::Init() {
  sEntries.Load("AssetBundles/Config/game_entry.csv", "id", [](GameEntryInfo& entry, const CsvRow& cells) {
    if (!(entry.Interval > 0)) cells.Fail("interval", "must be above 0");
  });
  sEntriesByGroup.clear();
  for (auto& [id, entry] : sEntries) sEntriesByGroup[entry.GroupId].push_back(id);
}

int32_t GameEntryManager::EntryCount() { return sEntries.Count(); }

Ptr<const GameEntryInfo> GameEntryManager::GetGameEntfyInfo(int32_t id) { return sEntries.Find(id); }

Ptr<const List<int32_t>> GameEntryManager::GetEntryByGroup(int32_t groupId) { return sEntriesByGroup.Find(groupId); }

int32_t GameEntryManager::GetCurrentGameId(int32_t entryId, float& remainTime) {
  auto& entry = *GetGameEntfyInfo(entryId);
  Rotation own(entry.StartTime, entry.Interval);
  remainTime = entry.Interval - own.seconds;
  // The entries of a group begin their games at different times, and each takes the next game of the list. So we count
  // the games that the group had begun when this entry began its present one.
  int64_t begun = 0;
  for (int32_t id : *GetEntryByGroup(entry.GroupId)) {
    Rotation turn(GetGameEntfyInfo(id)->StartTime, entry.Interval);
    bool beganLater = id != entryId && turn.seconds < own.seconds;
    // The present game of such an entry doesn't count: it hadn't begun by then.
    begun += beganLater ? turn.number : turn.number + 1;
  }
  auto& games = *GameGroupManager::GetGameGroup(entry.GroupId);
  return games[Wrapped(begun, std::max(games.Count(), 1))];
}

int32_t GameEntryManager::GetCurrentGameId(int32_t entryId) {
  float remainTime;
  return GetCurrentGameId(entryId, remainTime);
}

void GameGroupManager::Init() { sGroups.Load("AssetBundles/Config/game_group.csv", "id"); }

Ptr<const List<int32_t>> GameGroupManager::GetGameGroup(int32_t groupId) {
  auto group = sGroups.Find(groupId);
  return group ? &group->Games : nullptr;
}

void GameEntryManager2::Init() {
  sEntries2.Load("AssetBundles/Config/game_entry2.csv", "id");
  RankingEntryIds.clear();
  JoyEntryIds.clear();
  sExtraOpenings.clear();
  for (auto& [id, entry] : sEntries2) (entry.AllowRanking ? RankingEntryIds : JoyEntryIds).push_back(id);
  std::ranges::sort(RankingEntryIds);
  std::ranges::sort(JoyEntryIds);
  for (auto& opening : ReadRows<ExtraOpenInfo>("AssetBundles/Config/game_entry2_extra_open.csv"))
    sExtraOpenings[opening.EntryId].push_back(opening);
}

Ptr<const GameEntryInfo2> GameEntryManager2::GetGameEntfyInfo(int32_t id) { return sEntries2.Find(id); }

GameListType GameEntryManager2::GetCurrentGameListType(int32_t entryId, float& remainTime) {
  int entryIndex = RankingEntryIds.IndexOf(entryId);
  if (entryIndex < 0) {
    remainTime = -1;  // It is always played for fun.
    return GameListType::Joy;
  }
  // Of all entries that can be ranked, RankingCount neighbours are. With each turn the first of them leaves, and the
  // next entry joins. Everybody counts the turns from the same day.
  Rotation turn(DateTime::Of(2019, 7, 28), RankingInterval);
  int32_t behindFirst = Wrapped(entryIndex - turn.number, RankingEntryIds.Count());
  bool ranked = behindFirst < RankingCount;
  // A ranked entry leaves once it has been the first. Another one joins when it comes right behind the ranked ones.
  int32_t turnsLeft = ranked ? behindFirst + 1 : behindFirst + 1 - RankingCount;
  remainTime = RankingInterval * static_cast<float>(turnsLeft) - turn.seconds;
  return ranked ? GameListType::Ranking : GameListType::Joy;
}

GameListType GameEntryManager2::GetCurrentGameListType(int32_t entryId) {
  float remainTime;
  return GetCurrentGameListType(entryId, remainTime);
}

Ptr<const List<ExtraOpenInfo>> GameEntryManager2::GetExtraOpenInfos(int32_t entryId) {
  return sExtraOpenings.Find(entryId);
}

bool GameEntryManager2::IsOpen(const GameEntryInfo2& info, DateTime dateTime, Text& extraOpenMsg) {
  extraOpenMsg = {};
  if (info.OpenDay.empty()) return true;  // open every day
  if (auto openings = GetExtraOpenInfos(info.Id)) {
    for (auto& opening : *openings) {
      if (opening.StartDate <= dateTime && dateTime <= opening.EndDate) {
        extraOpenMsg = opening.Reason;
        return true;
      }
    }
  }
  return info.OpenDay.contains(dateTime.DayOfWeek());
}

bool GameEntryManager2::IsOpen(const GameEntryInfo2& info, DateTime dateTime) {
  Text extraOpenMsg;
  return IsOpen(info, dateTime, extraOpenMsg);
}
