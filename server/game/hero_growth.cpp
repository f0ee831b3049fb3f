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

// Clients reckon cool-downs by the hero's properties alone, so what shortens one must stand there.
static void AddToSkill(CharacterEntity& hero, int32_t skillId, PropMap props) {
  if (auto* faster = props.Find(PropType::CdScale)) AddToHero(hero, {{PropType::CdScale, *faster}});
  props.erase(PropType::CdScale);
  hero.MergeSkillProps(skillId, props);
}

void AddGrowth(CharacterEntity& hero, const Player& player, const Map<int32_t, int32_t>& heroExp, bool onTrial) {
  auto item = CollectionManager::GetCollectionInfo(hero._ClassID);
  int32_t heroId = item && item->CollectionType == CollectionType::CharacterSkin ? item->CharacterId : hero._ClassID;

  int32_t grown = onTrial ? Const::HERO_MAX_LEVEL : HeroLevelManager::CalcLevel(heroId, heroExp.Get(heroId));
  if (auto level = HeroLevelManager::GetInfo(heroId, grown)) {
    AddToHero(hero, level->Props);
    for (int32_t skillId : level->SkillIds) AddToSkill(hero, skillId, level->SkillProps);
  }
  for (int32_t skillId : HeroSkillLevelManager::GetSkillByHero(heroId))
    if (auto level = HeroSkillLevelManager::GetInfo(skillId, player.GetSkillLevel(skillId)))
      for (auto& [otherId, props] : level->SkillProps) AddToSkill(hero, otherId > 0 ? otherId : skillId, props);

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
