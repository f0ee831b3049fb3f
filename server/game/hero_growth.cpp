#include "server/game/hero_growth.h"

#include "account/player.h"
#include "collection/drawing_manager.h"
#include "collection/hero_level_manager.h"
#include "model/character_entity.h"
#include "protocol/const.h"

namespace sim {

static void AddToHero(CharacterEntity& hero, const PropMap& props) {
  for (auto& [type, amount] : props) hero.LevelPropDict[type] += amount;
}

// Clients reckon cool-downs by the hero's properties alone. So what shortens the cool-down of these skills goes there,
// once, and shortens them all.
static void AddToSkills(CharacterEntity& hero, const List<int32_t>& skillIds, PropMap props) {
  if (skillIds.empty()) return;
  if (auto* faster = props.Find(PropType::CdScale)) AddToHero(hero, {{PropType::CdScale, *faster}});
  props.erase(PropType::CdScale);
  for (int32_t skillId : skillIds) hero.MergeSkillProps(skillId, props);
}

void AddGrowth(CharacterEntity& hero, const Player& player, const Map<int32_t, int32_t>& heroExp, bool onTrial) {
  auto item = CollectionManager::GetCollectionInfo(hero._ClassID);
  bool isInCostume = item && item->CollectionType == CollectionType::CharacterSkin;
  int32_t heroId = isInCostume ? item->CharacterId : hero._ClassID;

  // the level of the hero; one that a card lends (`onTrial`) has the highest
  int32_t heroLevel = onTrial ? Const::HERO_MAX_LEVEL : HeroLevelManager::CalcLevel(heroId, heroExp.Get(heroId));
  if (auto level = HeroLevelManager::GetInfo(heroId, heroLevel)) {
    AddToHero(hero, level->Props);
    AddToSkills(hero, level->SkillIds, level->SkillProps);
  }

  // The levels of his skills. SkillProps has the id of the skill that a level improves: another one, or 0 for its own.
  for (int32_t skillId : HeroSkillLevelManager::GetSkillByHero(heroId)) {
    auto level = HeroSkillLevelManager::GetInfo(skillId, player.GetSkillLevel(skillId));
    if (!level) continue;
    for (auto& [otherId, props] : level->SkillProps) AddToSkills(hero, {otherId > 0 ? otherId : skillId}, props);
  }

  // blueprints, each as often as the player has completed it; some are for one hero only
  for (auto& [id, completions] : player.CompleteDrawingDict) {
    auto drawing = DrawingManager::GetDrawingInfo(id);
    if (!drawing || (drawing->CharacterId > 0 && drawing->CharacterId != heroId)) continue;
    for (int32_t i = 0; i < completions; ++i) {
      AddToHero(hero, drawing->CharacterProp);
      AddToSkills(hero, drawing->SkillPropSkillList, drawing->SkillProp);
    }
  }
}

}  // namespace sim
