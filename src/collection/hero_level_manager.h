#pragma once
#include "core/table.h"
#include "model/prop_type.h"

struct Player;

struct HeroLevelInfo {
  int32_t ClassId = 0, Level = 0;
  int32_t Exp = 0;  // with which the level begins
  Map<PropType, int32_t> Props;
  List<int32_t> SkillIds;
  Map<PropType, int32_t> SkillProps;
  DESCRIBE(HeroLevelInfo, ClassId, Level, Exp, Props, SkillIds, SkillProps)
};

// The levels of characters, up to HERO_MAX_LEVEL.
struct HeroLevelManager {
  static void Init();
  static Ptr<const HeroLevelInfo> GetInfo(int32_t classId, int32_t level);
  static int32_t CalcLevel(int32_t classId, int32_t exp);
  static int32_t GetLevelExp(int32_t classId, int32_t level);  // out of reach for a level that isn't there
  static int32_t GetMaxExp(int32_t classId);
};

struct HeroSkillLevelInfo {
  int32_t SkillId = 0, Level = 0, CharacterId = 0;
  int32_t CostId = 0, CostCount = 0;  // the books for the way to the next level
  Map<int32_t, Map<PropType, int32_t>> SkillProps;
  Text Desc;
  DESCRIBE(HeroSkillLevelInfo, SkillId, Level, CharacterId, CostId, CostCount, SkillProps, Desc)
};

// The levels of their skills, from 1 on.
struct HeroSkillLevelManager {
  static void Init();
  static Ptr<const HeroSkillLevelInfo> GetInfo(int32_t skillId, int32_t level);
  static const List<int32_t>& GetSkillByHero(int32_t characterId);
  static int32_t GetMaxLevel(int32_t skillId);  // each 0 for a skill without levels
  static int32_t GetCharacterIdBySkillId(int32_t skillId);
  static bool CanUpgrade(const Player& player, int32_t skillId);  // there is a next level, and he has the books
};
