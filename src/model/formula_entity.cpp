// The properties of characters and weapons from what makes them up. PropDict is their sum, which all others read. The
// other maps are the parts that levels, items, running actions and the like add to it.

#include <cmath>

#include "core/numbers.h"
#include "model/character_entity.h"
#include "model/formula.h"
#include "model/game.h"
#include "model/game_info.h"
#include "model/level_tables.h"
#include "model/weapon_entities.h"

int32_t Formula::GetWeaponKitProp(const WeaponEntity* weapon, PropType type) {
  return weapon ? weapon->KitPropDict.Get(type) : 0;
}

void Formula::CALC_PROP(CharacterEntity& entity) {
  // Books the energy that has come back until now, as its speed may change.
  entity.BeforeCalcProp();
  float hpPercent = entity.HpPercent();  // He keeps this share, even if his maximum changes.
  entity.PropDict = entity.InfoPropDict.empty() ? entity.CharacterInfo()->PropDict : entity.InfoPropDict;
  AddProp(entity, entity.LevelPropDict);
  if (auto game = entity.Game()) {
    auto level = NumericalManager::GetLevelProp(entity.Level + entity.AdditionLevel, game->Info()->LevelCfgKey);
    if (level) AddProp(entity, *level);
  }
  AddProp(entity, entity.PassivePropDict);
  for (auto& [item, props] : entity.TaggedPassivePropDict) AddProp(entity, props);
  for (auto& [cookie, props] : entity.ActionPropDict) AddProp(entity, props);
  AddAdditionAttenuationProp(entity, entity.AdditionPropDict);
  AddProp(entity, entity.WeaponPropDict);
  for (auto& [accessory, props] : entity.AccessoryPropDict) AddProp(entity, props);
  AddProp(entity, entity.GamePropDict);

  // This isn't told by OnHpUpdated, as nobody is hurt or healed.
  float hp = hpPercent * static_cast<float>(GetProp(entity.PropDict, PropType::MaxHp));
  entity._Hp = ClampTo<int32_t>(std::nearbyint(hp));  // halves go to the even neighbour
  entity.FirePropUpdated();
}

void Formula::CALC_WEAPON_PROP(WeaponEntity& weapon) {
  weapon.PropDict = weapon.WeaponInfo()->PropDict;
  // Whoever carries the weapon gets these properties. The other ones of its kits only count for its own blows.
  if (auto* speed = weapon.KitPropDict.Find(PropType::SpeedScale)) weapon.PropDict[PropType::SpeedScale] += *speed;
}
