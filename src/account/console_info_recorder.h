#pragma once
// Keeps what the player has gained while the lobby wasn't on screen: new levels, and keys in his pool. The lobby's
// widgets show it when they come back, and then clear the flag "…Updated". The recorder is made with the first player
// record, and stays until the program ends.

#include "core/event.h"
#include "engine/world.h"

struct ChestRewardData;
struct Player;

class ConsoleInfoRecorder : public MonoSingleton<ConsoleInfoRecorder> {
 public:
  bool myPlayerLevelUpdated = false;  // a new level waits to be shown; the next two tell of it
  int32_t myPreLevel = 0;
  List<Ref<ChestRewardData>> myRewardList;
  Event<> OnPlayerLevelUpdate;
  void NotifyLevelUp(int32_t preLevel, const List<Ref<ChestRewardData>>& rewardList);

  bool myKeyPoolUpdated = false;
  float myKeyPoolAdd = 0;  // gained since the last gain was shown
  Event<> OnPlayerKeyPoolUpdate;
  void HandlePlayerUpdate(Player& player);  // The session has a new player record: follows its key pool.

  COMPONENT(ConsoleInfoRecorder, Component)

 private:
  void ForgetLastPlayer();
  void MainPlayer_OnKeyPoolUpdate(Player& player, float preVal, float val);
  int32_t myPlayerId = 0;
};
