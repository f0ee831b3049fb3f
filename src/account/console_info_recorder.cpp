#include "account/console_info_recorder.h"

#include "account/player.h"
#include "battle/control/me_manager.h"
#include "engine/app.h"
#include "engine/register_component.h"
#include "model/game_complete.h"
#include "net/net_hooks.h"
#include "progression/award_manager.h"
#include "progression/function_limits.h"
#include "startup/my_scene_manager.h"
#include "ui/windows/window_manager.h"
#include "ui/windows/window_name.h"

REGISTER_COMPONENT(ConsoleInfoRecorder)

static const bool sStarts = App::OnStart(App::Services, [] {
  NetHooks::PreparePlayer = [](const Ref<Player>& player) {
    player->LoadCommonEmoji();
    ConsoleInfoRecorder::Instance()->HandlePlayerUpdate(*player);
  };
});

void ConsoleInfoRecorder::HandlePlayerUpdate(Player& player) {
  if (player.Id != myPlayerId) ForgetLastPlayer();
  myPlayerId = player.Id;
  player.OnKeyPoolUpdate.Add(this, &ConsoleInfoRecorder::MainPlayer_OnKeyPoolUpdate);
}

// Another player has logged in. If the last one was thrown out before the lobby could show what he had won, the new one
// must not see it.
void ConsoleInfoRecorder::ForgetLastPlayer() {
  myPlayerLevelUpdated = myKeyPoolUpdated = false;
  AwardManager::Instance()->ClearAll();
  FunctionOpenManager::NewGameFunctionList.clear();
  GameCompleteManager::ClearData();
  MeManager::LastWinFootball = false;
  if (auto scenes = MySceneManager::Instance()) scenes->myHasLostMatch = false;
}

// Most levels are reached in a match, so this is kept until the lobby shows it. Before the player has closed that
// window, a further level is told together with the last one.
void ConsoleInfoRecorder::NotifyLevelUp(int32_t preLevel, const List<Ref<ChestRewardData>>& rewardList) {
  auto windows = WindowManager::Instance();
  bool isLastUnread = myPlayerLevelUpdated || (windows && windows->FindOpen(WindowName::LEVEL_UP_PANEL));
  if (!isLastUnread) {
    myPreLevel = preLevel;
    myRewardList.clear();
  }
  myRewardList.insert(myRewardList.end(), rewardList.begin(), rewardList.end());
  myPlayerLevelUpdated = true;
  OnPlayerLevelUpdate();
}

void ConsoleInfoRecorder::MainPlayer_OnKeyPoolUpdate(Player&, float preVal, float val) {
  if (val <= preVal) return;
  if (!myKeyPoolUpdated) myKeyPoolAdd = 0;  // The lobby has shown what was gained before.
  myKeyPoolUpdated = true;
  myKeyPoolAdd += val - preVal;
  OnPlayerKeyPoolUpdate();
}
