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

// Clients reckon cool-downs by the hero's properties alone. So what shortens the cool-down of one skill goes there,
// too, and shortens them all.
static void AddToSkill(CharacterEntity& hero, int32_t skillId, PropMap props) {
  if (auto* faster = props.Find(PropType::CdScale)) AddToHero(hero, {{PropType::CdScale, *faster}});
  props.erase(PropType::CdScale);
  hero.MergeSkillProps(skillId, props);
}

void AddGrowth(CharacterEntity& hero, const Player& player, const Map<int32_t, int32_t>& heroExp, bool onTrial) {
  auto item = CollectionManager::GetCollectionInfo(hero._ClassID);
  bool isInCostume = item && item->CollectionType == CollectionType::CharacterSkin;
  int32_t heroId = isInCostume ? item->CharacterId : hero._ClassID;

  // the level of the hero; one that a card lends (`onTrial`) has the highest
  int32_t heroLevel = onTrial ? Const::HERO_MAX_LEVEL : HeroLevelManager::CalcLevel(heroId, heroExp.Get(heroId));
  if (auto level = HeroLevelManager::GetInfo(heroId, heroLevel)) {
    AddToHero(hero, level->Props);
    for (int32_t skillId : level->SkillIds) AddToSkill(hero, skillId, level->SkillProps);
  }

  // the levels of his skills; one may improve others
  for (int32_t skillId : HeroSkillLevelManager::GetSkillByHero(heroId)) {
    auto level = HeroSkillLevelManager::GetInfo(skillId, player.GetSkillLevel(skillId));
    if (!level) continue;
    for (auto& [otherId, props] : level->SkillProps) AddToSkill(hero, otherId > 0 ? otherId : skillId, props);
  }

  // blueprints, each as often as the player has completed it; some are for one hero only
  for (auto& [id, completions] : player.CompleteDrawingDict) {
    auto drawing = DrawingManager::GetDrawingInfo(id);
    if (!drawing || (drawing->CharacterId > 0 && drawing->CharacterId != heroId)) continue;
    for (int32_t i = 0; i < completions; ++i) {
      AddToHero(hero, drawing->CharacterProp);
      for (int32_t skillId : drawing->SkillPropSkillList) AddToSkill(hero, skillId, drawing->SkillProp);
    }
  }
}

}  // namespace sim
