#include "progression/function_limits.h"

#include "account/me.h"
#include "core/config_steps.h"
#include "core/key_value_store.h"
#include "core/string_util.h"
#include "core/table.h"
#include "core/to_number.h"
#include "model/entity_limits.h"
#include "model/formula.h"
#include "model/match_hooks.h"

namespace {

struct FunctionLimit {
  FunctionType Type{};
  int32_t Index = 0;
  LimitCondition Condition{};
  int32_t Val = 0;
  DESCRIBE(FunctionLimit, Type, Index, Condition, Val)
};

Map<FunctionType, Map<int32_t, FunctionLimit>> sLimits;

// Games are limited only where the newer table of modes is in use.
bool Counts(FunctionType type) { return type != FunctionType::Game || Formula::UseEntry2(); }

const FunctionLimit* Find(FunctionType type, int32_t index) {
  auto* limits = Counts(type) ? sLimits.Find(type) : nullptr;
  return limits ? limits->Find(index) : nullptr;
}

// Calls `listen` if somebody is logged in, and again with each new player record. It adds listeners to that record.
void ForEachPlayer(void (*listen)()) {
  auto me = MeManager::Instance();
  if (!me) return;
  me->OnPlayerUpdate.Add(listen);
  if (me->Player()) listen();
}

// ---- what the lobby has still to announce, as "0:0,3:4"

Text AnnouncementsKey() { return Format("{0}:FunctionsToAnnounce", Me().Id); }

void SaveAnnouncements() {
  if (!MeManager::MainPlayer()) return;
  List<Text> entries = Empty;
  for (auto& [type, index] : FunctionOpenManager::NewLobbyFunctionList)
    entries.push_back(Format("{0}:{1}", static_cast<int32_t>(type), index));
  KeyValueStore::SetText(AnnouncementsKey(), StringUtil::ImplodeString(entries, ","));
  KeyValueStore::Save();
}

// The list for the battle screen isn't kept. ConsoleInfoRecorder empties it when another player logs in.
void LoadAnnouncements() {
  FunctionOpenManager::NewLobbyFunctionList.clear();
  for (auto& entry : StringUtil::ExplodeString(KeyValueStore::GetText(AnnouncementsKey()), ",")) {
    auto numbers = StringUtil::ExplodeString(entry, ":");
    if (numbers.size() != 2) continue;
    LimitFunction function{static_cast<FunctionType>(ToNumber<int32_t>(numbers[0]).value_or(-1)),
                           ToNumber<int32_t>(numbers[1]).value_or(-1)};
    if (Find(function.FunctionType, function.Index)) FunctionOpenManager::NewLobbyFunctionList.push_back(function);
  }
}

// The + makes a plain function of a lambda. Only such a function can listen without an owner.
void WatchFunctions() {
  LoadAnnouncements();
  using enum LimitCondition;
  // DataEndCount is the number of matches that the player has played to their end.
  Me().OnGameDataUpdate.Add(+[] { FunctionOpenManager::DoFunctionOpen(GameCount, Me().DataEndCount); });
  Me().OnRankUpdate.Add(+[](Player& me) { FunctionOpenManager::DoFunctionOpen(Rank, me.Rank); });
  Me().OnLevelUpdate.Add(+[](Player& me) { FunctionOpenManager::DoFunctionOpen(Level, me.Level); });
}

void WatchEntities() {
  Me().OnLevelUpdate.Add(+[](Player& me) {
    // Some entities can only be had from a certain level on. These have come with the new one. If the player has risen
    // by several levels at once, those of the levels between are unlocked without a word.
    auto* unlocked = EntityUnlockManager::UnlockDict.Find(me.Level);
    if (!unlocked) return;
    EntityUnlockManager::NewUnlockList = *unlocked;
    EntityUnlockManager::OnEntityUnlock();
  });
}

}  // namespace

CONFIG_STEP(FunctionLimitManager)
void FunctionLimitManager::Init() {
  sLimits.clear();
  ReadRows<FunctionLimit>("AssetBundles/Config/function_limit.csv",
                          [](FunctionLimit& row, const CsvRow&) { sLimits[row.Type].Add(row.Index, row); });
  MatchHooks::GetGameLimit = &GetGameLimit;
}

bool FunctionLimitManager::IsLimit(const Player* player, FunctionType functionType, int32_t index) {
  // While nobody is logged in, everything is locked.
  if (!player) return true;
  auto* limit = Find(functionType, index);
  if (!limit) return false;  // It is open to everybody from the start.
  switch (limit->Condition) {
    case LimitCondition::GameCount:
      return player->DataEndCount < limit->Val;  // matches that the player has played to their end
    case LimitCondition::Rank:
      return player->Rank < limit->Val;
    case LimitCondition::Level:
      return player->Level < limit->Val;
  }
  LogUtils::Error("Unsupported LimitCondition: {}", static_cast<int>(limit->Condition));
  return false;
}

int32_t FunctionLimitManager::GetLimitVal(FunctionType functionType, int32_t index) {
  auto* limit = Find(functionType, index);
  return limit ? limit->Val : 0;
}

CONFIG_STEP(FunctionOpenManager)
void FunctionOpenManager::Init() { ForEachPlayer(WatchFunctions); }

// A function is announced only if `value` is exactly its limit. If a player leaps over that value, as by two levels at
// once, the function opens without a word.
void FunctionOpenManager::DoFunctionOpen(LimitCondition condition, int32_t value) {
  for (auto& [type, limits] : sLimits) {
    for (auto& [index, limit] : limits) {
      // Functions of a match, and games, are announced. Those behind them in FunctionType open without a word.
      bool isAnnounced = type <= FunctionType::Game && Counts(type);
      if (!isAnnounced || limit.Condition != condition || limit.Val != value) continue;
      LimitFunction function{type, index};
      NewLobbyFunctionList.push_back(function);
      SaveAnnouncements();
      OnLobbyFunctionOpen(function);
      NewGameFunctionList.push_back(function);
      OnGameFunctionOpen(function);
    }
  }
}

void FunctionOpenManager::NotifyLobbyFunctionOpenEnd(LimitFunction function) {
  NewLobbyFunctionList.Remove(function);
  SaveAnnouncements();
}

CONFIG_STEP(EntityUnlockManager)
void EntityUnlockManager::Init() {
  UnlockDict.clear();
  auto& locked = EntityLimitManager::LimitDict;  // for each level, the entities that a player can't get yet
  auto before = locked.Get(1);
  // What one level still holds back, and the next one doesn't, is unlocked by that one. A level that unlocks nothing is
  // passed over. The table's last level isn't looked at.
  for (int32_t level = 2; level < locked.Count(); ++level) {
    auto now = locked.Get(level);
    if (now.size() >= before.size()) continue;
    for (int32_t id : before)
      if (!now.contains(id)) UnlockDict[level].push_back(id);
    before = now;
  }
  ForEachPlayer(WatchEntities);
}
