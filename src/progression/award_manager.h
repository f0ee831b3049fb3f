#pragma once
// What the server gives the player or takes from him by itself, such as the rewards of a match. It is booked in his
// record at once. Until the lobby has shown it, the amounts and the values from before are kept here.

#include "core/containers.h"
#include "engine/world.h"
#include "protocol/enums.h"

struct ChestRewardData;
struct Player;
struct PlayerAwardMsg;
struct PlayerLastLongReturnMsg;
enum class DCSourceOperate : int32_t;

class AwardManager : public MonoSingleton<AwardManager> {
 public:
  using Items = Map<PlayerItemType, int32_t>;
  using Rewards = List<Ref<ChestRewardData>>;

  static constexpr int32_t kProtectScoreCardId = 25000;  // The player loses this card in place of a star.

  int32_t GameClassId = 0;            // class id of the last match that brought rewards
  int32_t PreRank = 0, PreLevel = 0;  // what the player had before the last change; his items are in PreDict
  Items PreDict;
  Items AwardDict, AwardDictOnGameComplete, PunishDict;  // absent while there is nothing to show
  bool ProtectScoreCardUsed = false;                     // The lobby has yet to tell that a card has saved a star.
  List<Rewards> MissedRewards;                           // came while there was no screen to show them
  MulAction<> OnPlayerAward, OnPlayerAwardOnGameComplete, OnPlayerPunish, OnPlayerAwardOnLastLongReturn;
  MulAction<> OnProtectScoreCardUsed;

  void Award(const Items& itemDict, DCSourceOperate sourceOperate);
  void Award(const Rewards& rewardList, DCSourceOperate sourceOperate);
  void AwardOnGameComplete(int32_t gameClassId, const Rewards& rewardList);
  void Punish(const Rewards& rewardList);
  void RecordPre();
  int32_t GetPreValue(PlayerItemType type) const { return PreDict.Get(type); }
  static void RewardListToPlayerItemDict(const Rewards& rewardList, Items& itemDict);

  // Player::PlayerItemSet doesn't change medals. A change that the server has named is booked by this function instead.
  // The player never has more medals than his chests have room for.
  static void ChangeMedals(Player& player, int64_t change, DCSourceOperate sourceOperate);

  // ---- the gift for a player who comes back after a long time
  void AwardOnLastLongReturn(const Ref<PlayerLastLongReturnMsg>& msg);
  Ref<PlayerLastLongReturnMsg> TryGetLastLongReturn(int32_t playerId) const;
  bool ExistLastLongReturn(int32_t playerId) const { return PlayerLastLongReturnDict.contains(playerId); }
  void ClearAwardOnLastLongReturn(int32_t playerId) { PlayerLastLongReturnDict.erase(playerId); }

  void ClearAward() { AwardDict = Absent; }
  void ClearAwardOnGameComplete() { AwardDictOnGameComplete = Absent; }
  void ClearPunish() { PunishDict = Absent; }
  void ClearAll();  // everything but those gifts
  COMPONENT(AwardManager, Component)

 private:
  void RecordPreUnlessMatchWaits();
  Items GiveRewards(const Rewards& rewardList, DCSourceOperate sourceOperate);
  Map<int32_t, Ref<PlayerLastLongReturnMsg>> PlayerLastLongReturnDict;
};

void MsgPlayerAward(Player& player, const PlayerAwardMsg& msg);
