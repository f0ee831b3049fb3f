#pragma once
// What the server grants or takes by itself. It is booked at once, and kept with the values from before until the
// lobby has shown it.

#include "core/containers.h"
#include "engine/world.h"
#include "protocol/enums.h"

struct ChestRewardData;
struct Player;
struct PlayerAwardMsg;
struct PlayerLastLongReturnMsg;

class AwardManager : public MonoSingleton<AwardManager> {
 public:
  using Items = Map<PlayerItemType, int32_t>;
  using Rewards = List<Ref<ChestRewardData>>;

  static constexpr int32_t kProtectScoreCardId = 25000;  // is lost in place of a star

  int32_t GameClassId = 0;  // of the last match that brought rewards
  int32_t PreRank = 0, PreLevel = 0;
  Items PreDict;
  Items AwardDict, AwardDictOnGameComplete, PunishDict;  // absent while none waits
  bool ProtectScoreCardUsed = false;
  bool PunishedForConduct = false;  // what waits in PunishDict is a penalty for poor conduct, not for a lost match
  MulAction<> OnPlayerAward, OnPlayerAwardOnGameComplete, OnPlayerPunish, OnPlayerAwardOnLastLongReturn;

  void Award(const Items& itemDict, DCSourceOperate sourceOperate);
  void Award(const Rewards& rewardList, DCSourceOperate sourceOperate);
  void AwardOnGameComplete(int32_t gameClassId, const Rewards& rewardList);
  void Punish(const Rewards& rewardList);
  void RecordPre();
  int32_t GetPreValue(PlayerItemType type) const { return PreDict.Get(type); }
  static void RewardListToPlayerItemDict(const Rewards& rewardList, Items& itemDict);

  // The record's own writes pass medals over. So the change that a server has named is booked here, as far as his
  // chests hold them.
  static void ChangeMedals(Player& player, int64_t change, DCSourceOperate sourceOperate);

  // The gift for who comes back after a long time.
  void AwardOnLastLongReturn(const Ref<PlayerLastLongReturnMsg>& msg);
  Ref<PlayerLastLongReturnMsg> TryGetLastLongReturn(int32_t playerId) const;
  bool ExistLastLongReturn(int32_t playerId) const { return PlayerLastLongReturnDict.contains(playerId); }
  void ClearAwardOnLastLongReturn(int32_t playerId) { PlayerLastLongReturnDict.erase(playerId); }

  void ClearAward() { AwardDict = Absent; }
  void ClearAwardOnGameComplete() { AwardDictOnGameComplete = Absent; }
  void ClearPunish() { PunishDict = Absent; }
  void ClearAll();  // but those gifts
  COMPONENT(AwardManager, Component)

 private:
  Items GiveRewards(const Rewards& rewardList, DCSourceOperate sourceOperate);
  Map<int32_t, Ref<PlayerLastLongReturnMsg>> PlayerLastLongReturnDict;
};

void MsgPlayerAward(Player& player, const PlayerAwardMsg& msg);
