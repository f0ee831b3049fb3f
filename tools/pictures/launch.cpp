// The launch screen in its states.

#include "core/language_manager.h"
#include "engine/app.h"
#include "engine/ui/buttons.h"
#include "engine/ui/slider.h"
#include "engine/world.h"
#include "pictures.h"
#include "startup/channel_manager.h"
#include "startup/client_config_manager.h"
#include "startup/launch_ui_root.h"
#include "startup/scenes.h"

namespace {

// Up to the choice of a server.
Node& Launch() {
  // Set before the scene loads and again before each frame, so that a value written while the
  // launch runs is overruled before the next frame. The wait ends only at ShowSelectServer.
  ClientConfigManager::Config.autoSelectServer = false;
  Scenes::Load("Launch");
  while (!LaunchUIRoot::Instance() ||
         LaunchUIRoot::Instance()->State() != LaunchUIRoot::LaunchState::ShowSelectServer) {
    ClientConfigManager::Config.autoSelectServer = false;
    App::RunFrame(0.03);
  }
  return *LaunchUIRoot::Instance()->node;
}

// Swaps one child for another and leaves the rest as they are, so it counts on the screen being in
// the state in which Launch() returns it.
void ShowOnly(Node& screen, const char* part) {
  screen.Child("SelectServerMsg")->SetActive(false);
  screen.Child(part)->SetActive(true);
}

}  // namespace

PICTURE(LaunchServer) { Launch(); }
PICTURE(LaunchServerList) { Launch().Find("Btn")->Get<Button>()->Click(); }
PICTURE(LaunchNotice) {
  auto& screen = Launch();
  ShowOnly(screen, "NoticeUI");
  screen.Child("NoticeUI")->Get<LaunchNoticeUI>()->Init(ChannelManager::Servers().notice);
}
PICTURE(LaunchOldVersion) {
  auto& screen = Launch();
  ShowOnly(screen, "UpdateGameBtn");
  screen.Child("UpdateGameBtn")->Get<LaunchNoticeUI>()->Init(ChannelManager::Servers().update);
}
// No update runs here: the text and the bar at 0.62 are put in by hand, on parts that ShowOnly()
// has made active.
PICTURE(LaunchUpdate) {
  auto& screen = Launch();
  ShowOnly(screen, "HotUpdateUI");
  screen.Find("SliderText")->Get<Label>()->text = LanguageManager::GetText("Launch.updating");
  screen.Find("Slider")->Get<Slider>()->SetValue(0.62f);
}
PICTURE(Splash) {
  Launch();
  LanguageManager::Init();
  Scenes::Load("Splash");
}
