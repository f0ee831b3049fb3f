#include "account/console_info_recorder.h"

#include "account/player.h"
#include "engine/app.h"
#include "engine/register.h"
#include "net/net_hooks.h"

REGISTER_COMPONENT(ConsoleInfoRecorder)

static const bool sStarts = App::OnStart(-10, [] {
  NetHooks::PlayerCame = [](const Ref<Player>& player) {
    player->LoadCommonEmoji();
    ConsoleInfoRecorder::Instance()->HandlePlayerUpdate(*player);
  };
});

void ConsoleInfoRecorder::HandlePlayerUpdate(Player& player) {
  player.OnKeyPoolUpdate.Add(this, &ConsoleInfoRecorder::MainPlayer_OnKeyPoolUpdate);
}

void ConsoleInfoRecorder::NotifyLevelUp(int32_t preLevel, const List<Ref<ChestRewardData>>& rewardList) {
  myPlayerLevelUpdated = true;
  myPreLevel = preLevel;
  myRewardList = rewardList;
  OnPlayerLevelUpdate();
}

void ConsoleInfoRecorder::MainPlayer_OnKeyPoolUpdate(Player&, float preVal, float val) {
  if (val <= preVal) return;
  if (!myKeyPoolUpdated) myKeyPoolAdd = 0;
  myKeyPoolUpdated = true;
  myKeyPoolAdd += val - preVal;
  OnPlayerKeyPoolUpdate();
}
