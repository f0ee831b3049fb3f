#pragma once
// New players get the game's functions step by step: what is still locked for whom, and what has just opened.

#include "core/containers.h"
#include "core/describe.h"
#include "core/event.h"

struct Player;

ENUM(FunctionType, UniqueSkill, Switch, Roll, Game, Team, Institute, None = 100)
ENUM(LimitCondition, GameCount, Rank, Level)

// The limits of the table. `index` tells functions of the same type apart: for FunctionType::Game it is the game's
// class id, for all others 0. With a null player everything is locked.
struct FunctionLimitManager {
  static void Init();
  // All that begin with "Is" tell whether the function is still locked for the player.
  static bool IsLimit(const Player* player, FunctionType functionType, int32_t index = 0);
  // The number of matches, the rank or the level with which the function opens; 0 if it is always open.
  static int32_t GetLimitVal(FunctionType functionType, int32_t index = 0);

  static bool IsUniqueSkillLimit(const Player* player) { return IsLimit(player, FunctionType::UniqueSkill); }
  static bool IsSwitchLimit(const Player* player) { return IsLimit(player, FunctionType::Switch); }
  static bool IsRollLimit(const Player* player) { return IsLimit(player, FunctionType::Roll); }
  static bool IsTeamLimit(const Player* player) { return IsLimit(player, FunctionType::Team); }
  static bool IsGameLimit(const Player* player, int32_t classId) {
    return IsLimit(player, FunctionType::Game, classId);
  }
  static int32_t GetGameLimit(int32_t classId) { return GetLimitVal(FunctionType::Game, classId); }
};

struct LimitFunction {
  ::FunctionType FunctionType{};
  int32_t Index = 0;
  bool operator==(const LimitFunction&) const = default;
};

// A function that has just opened stands in both lists: in the first until the lobby has announced it, in the second
// until the battle screen has. The device keeps the first one for each player, as he may end the game before.
struct FunctionOpenManager {
  static void Init();
  static inline List<LimitFunction> NewLobbyFunctionList, NewGameFunctionList;
  static inline MulAction<const LimitFunction&> OnLobbyFunctionOpen, OnGameFunctionOpen;
  static void NotifyLobbyFunctionOpenEnd(LimitFunction function);
  static void NotifyGameFunctionOpenEnd(LimitFunction function) { NewGameFunctionList.Remove(function); }
  static void DoFunctionOpen(LimitCondition condition, int32_t value);
};

// The classes of entities that the player's last new level has unlocked.
struct EntityUnlockManager {
  static void Init();
  static inline Map<int32_t, List<int32_t>> UnlockDict;  // by level
  static inline List<int32_t> NewUnlockList;
  static inline MulAction<> OnEntityUnlock;
  static void NotifyNewUnlockEnd() { NewUnlockList = Absent; }
};
