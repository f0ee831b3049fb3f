/*
 * Parses the ids on first use and keeps them.
 */
#include "server/game/content_ids.h"

#include "core/json_utils.h"
#include "core/resouce_utils.h"

namespace sim {

const ContentIds& Ids() {
  // If loading throws, the next call tries again.
  static const ContentIds ids =
      JsonUtils::FromJson<ContentIds>(ResouceUtils::LoadText("AssetBundles/Config/Game/server_ids.json"));
  return ids;
}

}  // namespace sim
