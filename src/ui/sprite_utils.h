#pragma once
#include "core/enum_names.h"
#include "protocol/enums.h"
#include "startup/resource_manager.h"

// The pictures of what players own, by the kind of it.
struct SpriteUtils {
  static Ref<Sprite> GetPlayerItemTypeSprite(PlayerItemType type) { return OfKind(NameOf(type)); }
  static Ref<Sprite> GetAdRewardItemTypeSprite(AdRewardItemType type) { return OfKind(NameOf(type)); }

 private:
  static Ref<Sprite> OfKind(std::string_view kind) {
    return ResourceManager::LoadSprite("PlayerItemType/" + std::string(kind));
  }
};
