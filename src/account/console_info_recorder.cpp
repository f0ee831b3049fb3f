#include "account/console_info_recorder.h"

#include "account/player.h"
#include "engine/register.h"
#include "net/me_manager.h"

REGISTER_COMPONENT(ConsoleInfoRecorder)

void ConsoleInfoRecorder::Started() {
  MeManager::Instance()->OnPlayerUpdate.Add(this, &ConsoleInfoRecorder::HandlePlayerUpdate);
  HandlePlayerUpdate();
}

void ConsoleInfoRecorder::HandlePlayerUpdate() {
  if (auto& player = MeManager::MainPlayer())
    player->OnKeyPoolUpdate.Add(this, &ConsoleInfoRecorder::MainPlayer_OnKeyPoolUpdate);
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
