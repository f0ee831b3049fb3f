/*
 * Loads a picture by the enum value's name from one folder, so values named alike in both enums
 * share it.
 */
#include "ui/sprite_utils.h"

Ref<Sprite> SpriteUtils::GetPlayerItemTypeSprite(PlayerItemType type) { return OfKind(NameOf(type)); }
Ref<Sprite> SpriteUtils::GetAdRewardItemTypeSprite(AdRewardItemType type) { return OfKind(NameOf(type)); }
Ref<Sprite> SpriteUtils::OfKind(std::string_view kind) {
  return ResourceManager::LoadSprite("PlayerItemType/" + std::string(kind));
}
