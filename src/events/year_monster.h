#pragma once
// The card duel against the year monster. The server plays it, and replies to each card with a list of steps, which the
// client shows one after the other (events/screens/year_monster_page.cpp).

#include "core/table.h"
#include "events/records.h"

struct Player;
struct TaskData;

// What a card does: strike the other side, parry the next blows, or heal who plays it.
ENUM(YearMonsterSkillType, Attack, Attack1, Attack2, Defence, AddHp)

struct YearMonsterCardConfig {
  int32_t Id = 0;
  Text Name, Desc;
  int32_t TaskClassId = 0;        // task that the player must have completed to play the card; 0: none
  int32_t Rate = 0;               // weight with which the card is dealt
  int32_t Quality = 0, Icon = 0;  // indexes of its background and picture in the card's template
  YearMonsterSkillType Type{};
  Text Ani, Effect;     // animation of who plays the card, and template of what is seen at its target
  int32_t Value = 0;    // hit points that it takes, stops or gives
  int32_t Cd = 0;       // only for the real servers
  int32_t Diamond = 0;  // price for playing the card without the task
  DESCRIBE(YearMonsterCardConfig, Id, Name, Desc, TaskClassId, Rate, Quality, Icon, Type, Ani, Effect, Value, Cd,
           Diamond)
  OPTIONAL_COLUMNS(TaskClassId, Rate, Quality, Icon, Ani, Effect, Value, Cd, Diamond)
};

struct YearMonsterManager {
  static void Init();
  static Ptr<const YearMonsterCardConfig> GetCardCfg(int32_t id);  // null for an unknown id
  static inline Text myRule;                                       // the rules for players
};

struct Celebration_YearMonster {
  static bool IsDifferentDay(DateTime a, DateTime b);  // The duel's days begin at 20:00 UTC.
  static bool IsSameDay(DateTime a, DateTime b) { return !IsDifferentDay(a, b); }
  static Ref<TaskData> FindTask(const Player& player, const YearMonsterCard& card);  // null for a card without one
  // Whether the card needs no task, or the player has completed it.
  static bool IsCardAvailableByTask(const Player& player, const YearMonsterCard& card);
  // Whether the player may use what lies in a slot of his hand: a card, and one that he has paid for or earned.
  static bool CanPlay(const Player& player, const YearMonsterCard& card);
};
