#pragma once
#include "core/enum_names.h"
#include "protocol/enums.h"
#include "startup/art_cache.h"

// The pictures of what players own, by the kind of it.
struct SpriteUtils {
  static Ref<Sprite> GetPlayerItemTypeSprite(PlayerItemType type);
  static Ref<Sprite> GetAdRewardItemTypeSprite(AdRewardItemType type);

 private:
  static Ref<Sprite> OfKind(std::string_view kind);
};
