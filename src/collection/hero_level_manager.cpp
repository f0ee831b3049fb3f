/*
 * Keeps hero levels and skill levels in two separate sets of maps, filled from one CSV file each.
 * A row is found in two steps, first by hero or skill, then by level. Each Init clears its maps
 * before it reads, so that a repeated call leaves no old rows. Hero levels are worked out from
 * experience, while a skill's level is taken from the player's record.
 */
#include "collection/hero_level_manager.h"

#include "account/player.h"
#include "core/config_steps.h"
#include "core/value_in.h"
#include "protocol/const.h"

CONFIG_STEP(HeroLevelManager)
CONFIG_STEP(HeroSkillLevelManager)

static Map<int32_t, Map<int32_t, HeroLevelInfo>> sLevels;  // by hero and level

void HeroLevelManager::Init() {
  sLevels.clear();
  ReadRows<HeroLevelInfo>("AssetBundles/Config/hero_level.csv",
                          [](HeroLevelInfo& info, const CsvRow&) { sLevels[info.ClassId].Add(info.Level, info); });
}

Ptr<const HeroLevelInfo> HeroLevelManager::GetInfo(int32_t classId, int32_t level) {
  auto* levels = sLevels.Find(classId);
  return levels ? levels->Find(level) : nullptr;
}
int32_t HeroLevelManager::GetLevelExp(int32_t classId, int32_t level) {
  auto info = GetInfo(classId, level);
  return info ? info->Exp : std::numeric_limits<int32_t>::max();
}
int32_t HeroLevelManager::GetMaxExp(int32_t classId) { return GetLevelExp(classId, Const::HERO_MAX_LEVEL); }

int32_t HeroLevelManager::CalcLevel(int32_t classId, int32_t exp) {
  int32_t level = 1;
  // Climbs one level at a time and stops at the first missing row, so a gap hides the levels above
  // it. If level 2 begins at 100 and level 3 at 300, then 250 gives 2 and 300 gives 3. The row is
  // looked up as well because an exp of the highest int32_t would otherwise pass the >= test for a
  // level that doesn't exist.
  while (level < Const::HERO_MAX_LEVEL && GetInfo(classId, level + 1) && exp >= GetLevelExp(classId, level + 1))
    ++level;
  return level;
}

// ---- skills

static Map<int32_t, Map<int32_t, HeroSkillLevelInfo>> sSkillLevels;  // by skill and level
static Map<int32_t, List<int32_t>> sHeroSkills;                      // by hero
static Map<int32_t, int32_t> sMaxSkillLevels;                        // by skill

void HeroSkillLevelManager::Init() {
  sSkillLevels.clear();
  sHeroSkills.clear();
  sMaxSkillLevels.clear();
  ReadRows<HeroSkillLevelInfo>("AssetBundles/Config/hero_skill_level.csv", [](auto& info, const CsvRow&) {
    sSkillLevels[info.SkillId].Add(info.Level, info);
    // A skill has a row for each of its levels but is listed once under its hero.
    if (auto& skills = sHeroSkills[info.CharacterId]; !skills.contains(info.SkillId)) skills.push_back(info.SkillId);
    // For the first row of a skill GetMaxLevel gives 0, so levels read as 1, 3, 2 end with 3.
    sMaxSkillLevels[info.SkillId] = std::max(GetMaxLevel(info.SkillId), info.Level);
  });
}

Ptr<const HeroSkillLevelInfo> HeroSkillLevelManager::GetInfo(int32_t skillId, int32_t level) {
  return ValueIn(sSkillLevels, skillId).Find(level);
}
const List<int32_t>& HeroSkillLevelManager::GetSkillByHero(int32_t characterId) {
  return ValueIn(sHeroSkills, characterId);
}
int32_t HeroSkillLevelManager::GetMaxLevel(int32_t skillId) { return sMaxSkillLevels.Get(skillId); }
int32_t HeroSkillLevelManager::GetCharacterIdBySkillId(int32_t skillId) {
  auto first = GetInfo(skillId, 1);
  return first ? first->CharacterId : 0;
}

bool HeroSkillLevelManager::CanUpgrade(const Player& player, int32_t skillId) {
  auto levelInfo = GetInfo(skillId, player.GetSkillLevel(skillId));
  // The highest level has a row too, but no next level to pay for, so it is ruled out before the
  // books are counted.
  if (!levelInfo || levelInfo->Level >= GetMaxLevel(skillId)) return false;
  // The row of a level tells what the next one costs.
  return player.GetCollectionAmount(levelInfo->CostId, CollectionType::SkillBook) >= levelInfo->CostCount;
}
