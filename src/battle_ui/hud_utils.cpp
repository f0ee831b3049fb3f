/*
 * Helpers that fill the widgets of a match: they copy templates, write numbers and coloured names,
 * and choose icons.
 */
#include "battle_ui/hud_utils.h"

#include "battle/objects/weapon.h"
#include "battle_ui/hud/game_ui_root.h"

Node& AddCopy(const Node& prefab, Node& parent) {
  auto& copy = *prefab.Copy(&parent);
  copy.SetActive(true);
  return copy;
}

void ShowNumber(const Weak<Label>& label, int64_t number) {
  if (label) label->text = std::to_string(number);
}

Text FactionName(std::string_view name, int32_t faction) {
  return UIUtils::ColorText(GameUIRoot::Instance()->GetFactionUIColor(faction), name);
}

Ref<Sprite> GameSprite(const EntityInfo& info) {
  auto* weapon = dynamic_cast<const WeaponInfo*>(&info);
  // A weapon with an empty GameIcon falls back on Icon, like everything that isn't a weapon.
  return ResourceManager::LoadSprite(weapon && !weapon->GameIcon.empty() ? weapon->GameIcon : info.Icon);
}

Ref<Sprite> WeaponSprite(const Weapon& weapon) {
  // Null or the weapon's own class if it wears no skin.
  auto skin = GameEntityManager::GetEntityInfo(weapon.CurrentSkinId());
  auto& own = *weapon.myEntity->Info();
  // Without a skin the choice goes through GameSprite, so a weapon's GameIcon still counts.
  return skin && skin->ClassId != own.ClassId ? ResourceManager::LoadSprite(skin->Icon) : GameSprite(own);
}
