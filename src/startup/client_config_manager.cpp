#include "startup/client_config_manager.h"

#include "core/json_utils.h"
#include "core/log.h"
#include "core/resouce_utils.h"

void ClientConfigManager::Init() {
  Text config = ResouceUtils::LoadAppFile("client_config.json");
  LogUtils::Info("InitClientManager:{}", config);
  Config = JsonUtils::FromJson<ClientConfigData>(config);
  AppIds = JsonUtils::FromJson<AppIdConfig>(ResouceUtils::LoadAppFile("appid.json"));
}
