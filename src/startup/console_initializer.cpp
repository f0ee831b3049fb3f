/*
 * Starts the app in the launch scene and does the first work of two scenes. The launch component
 * reads the configuration and sets up texts, version and network hooks; the later one runs the
 * config steps and logs their time. LoadBuiltInContent does both without a scene.
 */
#include "startup/console_initializer.h"

#include <chrono>

#include "core/config_steps.h"
#include "core/language_manager.h"
#include "engine/app.h"
#include "engine/register_component.h"
#include "net/net_hooks.h"
#include "protocol/err_code.h"
#include "startup/assets_by_path.h"
#include "startup/channel_manager.h"
#include "startup/client_config_manager.h"
#include "startup/scenes.h"
#include "startup/version_manager.h"

REGISTER_COMPONENT(ConsoleInitializerLaunch)
REGISTER_COMPONENT(ConsoleInitializer)

static const bool sStarts = App::OnStart(App::FirstScene, [] {
  Scenes::Init();
  Scenes::Load("Launch");
});

void ConsoleInitializerLaunch::Created() {
  // Comes first, because the next line passes on the AppIds read here.
  ClientConfigManager::Init();
  ClientConfigManager::InitDevice(ClientConfigManager::AppIds);
  LanguageManager::ErrorCodes = ErrCode::List();
  static bool sHasTexts = false;  // A second launch has them already.
  if (!sHasTexts) LanguageManager::LaunchInit();
  sHasTexts = true;
  VersionManager::Init();
  // The network code doesn't know this layer. It asks these functions which server the player has chosen.
  NetHooks::ServerIp = [] { return ChannelManager::CurrentServer().ip; };
  // Looked up at each call, so a newly chosen server counts at once; before the first server list
  // this throws.
  NetHooks::ServerPort = [] { return ChannelManager::CurrentServer().port; };
  NetHooks::CanAccelerate = [] { return ChannelManager::CurrentServer().acc; };
  NetHooks::Version = [] { return VersionManager::Version; };
}

void LoadBuiltInContent() {
  Scenes::Init();
  // A temporary is enough, since what Created sets is static.
  ConsoleInitializerLaunch().Created();
  // Must precede the config steps: Init sets the AssetLoader for texts. With no cached packages,
  // all paths lead to the app's own.
  ResourcesManager::Instance().Init(PackageManifest::Read(*AssetPackage::Open(ABUtil::StreamingAssetManifest())),
                                    Empty);
  ConfigSteps::Run();
}

void ConsoleInitializer::Created() {
  using Clock = std::chrono::steady_clock;
  auto start = Clock::now();
  ConfigSteps::Run();
  auto spent = std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - start);
  LogUtils::Info("ConsoleInitialize cost time: {}", spent.count());
}
