/*
 * Finds a skill's data by class id, and merges a weapon's kits into a character's battle
 * properties.
 */
#include "battle/skills/skill_lookup.h"

#include "battle/objects/my_character.h"
#include "battle/objects/weapon.h"
#include "model/formula.h"
#include "model/game_entity_manager.h"
#include "model/skill_info.h"

Ptr<const SkillInfo> FindSkillInfo(int32_t classId) {
  // The cast yields null for another kind of entity info, and passes a null pointer on as null.
  return dynamic_cast<const SkillInfo*>(GameEntityManager::GetEntityInfo(classId).get());
}

PropMap PropsWithKits(const MyCharacter& character, const Weak<Weapon>& weapon) {
  auto& props = character.GetBattlePropDict();
  return weapon ? Formula::MergeKitProp(props, weapon->myWeaponEntity()->KitPropDict) : props;
}
