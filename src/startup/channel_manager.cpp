#include "startup/channel_manager.h"

#include "core/json_utils.h"
#include "core/key_value_store.h"
#include "core/language_manager.h"
#include "core/log.h"
#include "core/random_utils.h"
#include "core/resouce_utils.h"
#include "engine/web.h"
#include "startup/client_config_manager.h"

namespace {
constexpr auto kLastServer = "last_server";
}

Routine ChannelManager::StartLoadServerList() {
  Text text;
  std::string error;
  for (auto& source : ClientConfigManager::Config.serverListUrls) {
    if (source.find("://") == source.npos) {
      text = source.empty() ? Text() : ResouceUtils::LoadAppFile(source);
    } else {
      // With a new number in its address, no proxy answers with an old list.
      MyWWW www(source + "?vs" + std::to_string(RandomUtils::Range(0, 100'000)), /*retryTimes=*/3, /*timeout=*/6);
      co_await www.WaitForLoaded();
      error = std::move(www.error);
      text = error.empty() ? std::move(www.text) : Text();  // With an error comes a page that is no list.
    }
    if (!text.empty()) break;
  }
  if (text.empty()) throw ServerListError(error);
  LogUtils::Info("ServerListFile:{}", text);
  try {
    Read(text);
  } catch (const std::exception& problem) {
    LogUtils::Error(problem);
    throw ServerListError(std::string("Exception:") + problem.what());
  }
}

void ChannelManager::Read(const Text& text) {
  auto servers = JsonUtils::FromJson<ServerList>(text);
  if (servers.list.empty()) throw AccessError("the server list is empty");
  Set<int32_t> ids;
  for (auto& server : servers.list)
    if (!ids.Add(server.id)) LogUtils::Error("重复的服务器列表Id：{}", server.id);  // "Two servers have this id."
  myServerList = std::move(servers);
  auto last = GetServer(KeyValueStore::GetInt(kLastServer, -1));
  myCurrentServer = last ? *last : GetDefaultServer();
  sInit = true;
}

const ServerConfig& ChannelManager::GetDefaultServer() {
  auto language = KeyValueStore::GetText(LanguageManager::LANGUAGE, LanguageManager::DEFAULT_LANGUAGE);
  std::string_view zone = language == "zh_CN" ? "cn" : "en";
  std::vector<const ServerConfig*> candidates;
  List<int32_t> weights;
  for (auto& server : myServerList.list) {
    if (server.zone == zone) {
      candidates.push_back(&server);
      weights.push_back(server.weight);
    }
  }
  int chosen = WeightRandomSelector(weights).SelectIndexByWeight();
  // Below 0: no server is for this zone.
  return chosen < 0 ? myServerList.list[0] : *candidates[static_cast<size_t>(chosen)];
}

const ServerList& ChannelManager::Servers() {
  if (!sInit) throw AccessError("there is no server list yet");
  return myServerList;
}

const ServerConfig& ChannelManager::CurrentServer() {
  Servers();  // throws while there is no server list
  return myCurrentServer;
}

Ptr<const ServerConfig> ChannelManager::GetServer(int32_t id) {
  for (auto& server : myServerList.list)
    if (server.id == id) return &server;
  return nullptr;
}

// If the list has no such server, the present one stays.
void ChannelManager::SetCurrentServer(int32_t id) {
  for (auto& server : Servers().list)
    if (server.id == id) myCurrentServer = server;
}

void ChannelManager::ConfirmServer() {
  KeyValueStore::SetInt(kLastServer, CurrentServer().id);
  KeyValueStore::Save();
}

// A channel may have several editions of the app, each in a store of its own. The publisher's SDK calls them media.
Text ChannelManager::UpdateUrl() {
  auto& links = CurrentServer().updateURL;
  Text key = ClientConfigManager::Channel() + "_" + ClientConfigManager::SdkProperty("media");
  return links.contains(key) ? links.at(key) : links.Get("default");
}
