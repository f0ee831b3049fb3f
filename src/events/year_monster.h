#pragma once
// The card duel against the year monster. The server plays it; the client has the cards and shows its steps.

#include "core/table.h"
#include "events/records.h"

struct Player;
struct TaskData;

ENUM(YearMonsterSkillType, Attack, Attack1, Attack2, Defence, AddHp)

struct YearMonsterCardConfig {
  int32_t Id = 0;
  Text Name, Desc;
  int32_t TaskClassId = 0, Rate = 0;
  int32_t Quality = 0, Icon = 0;  // which of its view's backgrounds and pictures
  YearMonsterSkillType Type{};
  Text Ani, Effect;
  int32_t Value = 0, Cd = 0;
  int32_t Diamond = 0;  // unlocks it in place of its task
  DESCRIBE(YearMonsterCardConfig, Id, Name, Desc, TaskClassId, Rate, Quality, Icon, Type, Ani, Effect, Value, Cd,
           Diamond)
  OPTIONAL_COLUMNS(TaskClassId, Rate, Quality, Icon, Ani, Effect, Value, Cd, Diamond)
};

struct YearMonsterManager {
  static void Init();
  static Ptr<const YearMonsterCardConfig> GetCardCfg(int32_t id);
  static inline Text myRule;
};

struct Celebration_YearMonster {
  static bool IsDifferentDay(DateTime a, DateTime b);  // its days turn at 20:00 UTC
  static bool IsSameDay(DateTime a, DateTime b) { return !IsDifferentDay(a, b); }
  static Ref<TaskData> FindTask(const Player& player, const YearMonsterCard& card);
  static bool IsCardAvailableByTask(const Player& player, const YearMonsterCard& card);
  static bool CanPlay(const Player& player, const YearMonsterCard& card);  // it is there, and bought or earned
};
