#pragma once
// Keeps what happened to the player while the lobby wasn't on screen, until the lobby has shown it and clears
// the mark. There from the first player record on.

#include "core/event.h"
#include "engine/world.h"

struct ChestRewardData;
struct Player;

class ConsoleInfoRecorder : public MonoSingleton<ConsoleInfoRecorder> {
 public:
  bool myPlayerLevelUpdated = false;
  int32_t myPreLevel = 0;
  List<Ref<ChestRewardData>> myRewardList;
  Event<> OnPlayerLevelUpdate;
  void NotifyLevelUp(int32_t preLevel, const List<Ref<ChestRewardData>>& rewardList);

  bool myKeyPoolUpdated = false;
  float myKeyPoolAdd = 0;  // gained since the last gain was shown
  Event<> OnPlayerKeyPoolUpdate;
  void HandlePlayerUpdate(Player& player);  // another record, whose key pool counts from now on

  COMPONENT(ConsoleInfoRecorder, Component)

 private:
  void ForgetLastPlayer();
  void MainPlayer_OnKeyPoolUpdate(Player& player, float preVal, float val);
  int32_t myPlayerId = 0;
};
