/*
 * Fills Config and AppIds from two JSON files of the app. Config is replaced first, so it is
 * already the new one if reading the second file throws.
 */
#include "startup/client_config_manager.h"

#include "core/json_utils.h"
#include "core/log.h"
#include "core/resouce_utils.h"

void ClientConfigManager::Init() {
  Text config = ResouceUtils::LoadAppFile("client_config.json");
  Config = JsonUtils::FromJson<ClientConfigData>(config);
  auto shown = Config;  // The log gets all but the two secret words.
  shown.GM_SIGN_WORD = shown.SECOND_SIGN_WORD = "***";
  LogUtils::Info("InitClientManager:{}", JsonUtils::ToJson(shown));
  AppIds = JsonUtils::FromJson<AppIdConfig>(ResouceUtils::LoadAppFile("appid.json"));
}
