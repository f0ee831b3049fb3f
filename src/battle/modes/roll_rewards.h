#pragma once
// The prize of a boss goes to who rolls the highest number. The server runs the roll; the client keeps its state.

#include "core/callback.h"
#include "core/event.h"
#include "core/table.h"
#include "engine/world.h"
#include "model/records.h"

struct PlayerBriefInfo;

struct RollRewardConfig {
  int32_t RollMin = 0, RollMax = 0;
  float NoPersonWaitTime = 0, FirstWaitTime = 0, RerollWaitTime = 0;  // seconds
  DESCRIBE(RollRewardConfig, RollMin, RollMax, NoPersonWaitTime, FirstWaitTime, RerollWaitTime)
  COLUMN_NAMES(RollMin = min, RollMax = max)
};

struct RollRewardConfigManager {
  static void Init();
  static Ptr<const RollRewardConfig> GetConfig(RollRewardType type);
};

// Requests to join a roll, and to roll. What comes of them is pushed.
struct OperPlayerJoinRollReward {
  static void DoOperation(RollRewardType type, int32_t id, Callback<void(int32_t errCode)> callback = {});
};
struct OperPlayerRollReward {
  static void DoOperation(RollRewardType type, int32_t id, Callback<void(int32_t errCode)> callback = {});
};

class RollRewardManager : public SceneInstance<RollRewardManager> {
 public:
  MulAction<> OnRollUpdated;                     // raised for new rolls, and when the players' names have come
  Map<int32_t, Ref<RollRewardResult>> RollDict;  // each player's newest roll, by the player's id
  int32_t WinPlayer = 0;                         // id of the winner; below 1 until there is one
  List<Ref<ChestRewardData>> RewardList;
  bool IsPrizeBooked = false;  // the player has won while no window showed the roll, and has the prize already

  void UpdateRoll(const PlayerRollRewardResultMsg& msg);
  void Clear();
  Ref<PlayerBriefInfo> GetPlayerInfo(int32_t playerId) const;  // null until the account server has told it
  void Created() override;
  COMPONENT(RollRewardManager, Component)

 private:
  Map<int32_t, Ref<PlayerBriefInfo>> PlayerInfoDict;
};
