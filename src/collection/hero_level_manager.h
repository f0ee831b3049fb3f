#pragma once
// The levels of heroes, which essences raise, and those of their skills, which books raise. Both begin at 1.

#include "core/table.h"
#include "model/prop_type.h"

struct Player;

// One level of one hero.
struct HeroLevelInfo {
  int32_t ClassId = 0, Level = 0;  // ClassId is the hero
  int32_t Exp = 0;                 // the hero's experience with which this level begins
  Map<PropType, int32_t> Props;    // what it adds to his own values
  List<int32_t> SkillIds;
  Map<PropType, int32_t> SkillProps;
  DESCRIBE(HeroLevelInfo, ClassId, Level, Exp, Props, SkillIds, SkillProps)
};

struct HeroLevelManager {
  static void Init();
  static Ptr<const HeroLevelInfo> GetInfo(int32_t classId, int32_t level);  // null when there is no such level
  static int32_t CalcLevel(int32_t classId, int32_t exp);                   // at most HERO_MAX_LEVEL
  // The experience with which a level begins. For one that doesn't exist it is the highest number, so that nobody
  // reaches it.
  static int32_t GetLevelExp(int32_t classId, int32_t level);
  static int32_t GetMaxExp(int32_t classId);  // with which the last level begins
};

// One level of one skill.
struct HeroSkillLevelInfo {
  int32_t SkillId = 0, Level = 0;
  int32_t CharacterId = 0;            // the hero who has the skill
  int32_t CostId = 0, CostCount = 0;  // the book that the next level costs, and how many of it
  Map<int32_t, Map<PropType, int32_t>> SkillProps;
  Text Desc;  // a key
  DESCRIBE(HeroSkillLevelInfo, SkillId, Level, CharacterId, CostId, CostCount, SkillProps, Desc)
};

struct HeroSkillLevelManager {
  static void Init();
  static Ptr<const HeroSkillLevelInfo> GetInfo(int32_t skillId, int32_t level);  // null when there is no such level
  static const List<int32_t>& GetSkillByHero(int32_t characterId);               // ids of his skills that have levels
  static int32_t GetMaxLevel(int32_t skillId);                                   // 0 for a skill without levels
  static int32_t GetCharacterIdBySkillId(int32_t skillId);                       // 0 for a skill without levels
  // Whether there is a next level and the player has the books for it. It doesn't ask whether he has the hero.
  static bool CanUpgrade(const Player& player, int32_t skillId);
};
