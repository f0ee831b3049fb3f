#pragma once
// What the build says of itself: "client_config.json" and "appid.json" among the files of the app.

#include <functional>

#include "core/containers.h"
#include "core/describe.h"

struct ClientConfigData {
  bool autoSelectServer = false;  // the launch screen doesn't ask for a server
  bool autoLogin = false;         // not used: the server's entry decides
  List<Text> serverListUrls;      // web addresses and files of the app, in the order they are tried
  bool showMail = false;
  Text GM_SIGN_WORD, SECOND_SIGN_WORD;  // as the staff's service has them
  DESCRIBE(ClientConfigData, autoSelectServer, autoLogin, serverListUrls, showMail, GM_SIGN_WORD, SECOND_SIGN_WORD)
};
struct AppIdConfig {
  Text wxAppId, wxPayAppId, qqAppId, qqAppKey;
  DESCRIBE(AppIdConfig, wxAppId, wxPayAppId, qqAppId, qqAppKey)
};

struct ClientConfigManager {
  static void Init();
  static inline ClientConfigData Config;
  static inline AppIdConfig AppIds;

  static Text Channel() { return SdkProperty("channelType"); }  // through which the app was distributed

  // Set by who knows the device: a property of the publisher's SDK, and what prepares its social services.
  static inline std::function<Text(std::string_view name)> SdkProperty = [](std::string_view) { return Text(Empty); };
  static inline std::function<void(const AppIdConfig&)> InitDevice = [](auto&) {};
};
