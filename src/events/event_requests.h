#pragma once
// The requests of the seasonal events. Each books what its reply grants before it calls back; a refusal shows its text
// and calls nobody, unless it says otherwise. The event's new state comes by a push, before the reply.

#include "core/callback.h"
#include "events/records.h"

struct CelebrationInfo;
enum class ShareType : int32_t;

using EventRewards = List<Ref<ChestRewardData>>;
using OnRewards = Callback<void(const EventRewards&)>;

// ---- day by day

struct OperPlayerSignIn {
  static void GetReward(int32_t celId, OnRewards callback = {});
};
struct OperPlayerSignInOld {
  static void GetReward(bool useNew, int32_t celId, OnRewards callback = {});
};
struct OperPlayerEverydayReward {
  static void GetReward(int32_t celId, OnRewards callback = {});
};
struct OperPlayerGetShareRewardCele {
  enum Operation { Report = 1, Claim };
  // The parameter is the hero of a hero's share, else 0. A refusal is silent.
  static void ShareSuccess(int32_t celId, ShareType shareType, int32_t param, Callback<void()> callback = {});
  static void GetReward(int32_t celId, int32_t index, OnRewards callback = {});
};

// ---- with friends

struct OperPlayerGetReturnCallbackReward {
  static void DoOperation(int32_t index, OnRewards callback = {});
};
struct OperPlayerKaiHei {
  static void GetReward(int32_t celId, int32_t index, OnRewards callback = {});
};
struct OperPlayerClickCelebractionLink {
  static void DoOperation(int32_t celId, const Text& link);
};
struct OperPlayerClickMorvesh {
  static void DoOperation();
};

// ---- paying, buying and exchanging

struct OperPlayerChargeReward {
  enum Operation { Claim = 1, NewRound };
  enum Which { Normal, Wheel };
  static void GetReward(int32_t celId, int32_t index, int32_t rewardIndex,
                        Callback<void(const ChargeRewardResponse&)> callback = {});
  static void AddRound(int32_t celId, Callback<void()> callback = {});
};
struct OperPlayerBuyGrowthFund {
  // Takes its price, too. The caller tells of a refusal.
  static void DoOperation(const Ref<CelebrationInfo>& cel, Callback<void()> callback,
                          Callback<void(int32_t errCode)> errCallback);
};
struct OperPlayerGetGrowthFundReward {
  static void DoOperation(const Ref<CelebrationInfo>& cel, int32_t index, OnRewards callback = {});  // and shows it
};
struct OperPlayerBuyCelebration {
  static void DoOperation(int32_t celebrationId, int32_t collectionId, OnRewards onSuc = {});
};
struct OperPlayerExchangeItem {
  // The caller tells of a refusal.
  static void DoOperation(int32_t celId, Callback<void(const Ref<PlayerExchangeResponse>&, int32_t errCode)> callback);
};

// ---- games of luck

struct OperPlayerFanPai {
  enum Operation { Flip = 1, Shuffle };
  static void FanPai(int32_t celId, int32_t pos,
                     Callback<void(const EventRewards&, const EventRewards& extra)> callback);
  static void Refresh(int32_t celId, Callback<void()> callback = {});
};
struct OperPlayerRollDice {
  static void DoOperation(int32_t celId, Callback<void(const PlayerRollDiceResponse&)> callback = {});
};
struct OperPlayerCelebrationOp {
  static void SpysiesLuckyDraw(int32_t celId, Callback<void(const SpysiesRewardResponse&)> callback = {});
};

// ---- festivals

struct OperPlayerGetCarnivalTicketCount {
  static void DoOperation(Callback<void(int32_t count)> callback);  // of all players; a refusal is silent
};
struct OperPlayerAddCarnivalTicket {
  static void DoOperation(Callback<void(int32_t count)> callback = {});
};
struct OperPlayerGetCarnivalReward {
  static void DoOperation(int32_t index, Callback<void()> callback = {});  // the reward itself comes by a push
};
struct OperPlayerGetCarnivalTicketMultiple {
  static void DoOperation(Callback<void(int32_t multiple)> callback);
};
struct OperPlayerSetCarnivalTicketMultiple {
  static void DoOperation(int32_t multiple, Callback<void(int32_t multiple)> callback = {});
};
struct OperPlayerChristmas {
  enum Operation { Level = 1, Final };
  static void GetFenWeiReward(int32_t celId, int32_t index, OnRewards callback = {});
  static void GetFinalReward(int32_t celId, OnRewards callback = {});  // after a refusal with none
};

// ---- the snowball battle

struct OperSnowBallSelectionFaction {
  static void DoOperation(int32_t celId, Callback<void(int32_t faction)> callback);
};
struct OperSnowBallThrowBall {
  // Both outcomes are called back, and raised as MyEventManager::OnSnowBallThrowBallResult.
  static void DoOperation(int32_t celId, int32_t x, int32_t y, int32_t count,
                          Callback<void(const Ref<SnowBallAreaInfoResponse>&, int32_t errCode)> cb = {});
};
struct OperPlayerSnowBallGetInfo {
  using OnInfo = Callback<void(const SnowBallInfoResponse&)>;
  static void DoOperation(int32_t celId, int32_t x, int32_t y, OnInfo onSuc, Callback<void()> onFail = {});
  static void GetAll(int32_t celId, OnInfo onSuc, Callback<void()> onFail = {});
};
struct OperPlayerSnowBallGetAreaInfo {
  static void DoOperation(int32_t celId, int32_t x, int32_t y, bool requireTop,
                          Callback<void(const SnowBallAreaInfoResponse&)> callback);
};

// ---- the card duel; its rewards come by a push

struct OperPlayerYearMonsterInit {
  enum Type { Look = 1, Restart };
  static void DoOperation(int32_t celId, int32_t type, Callback<void(bool changed)> onSuc = {});
};
struct OperPlayerYearMonsterPlay {
  static void DoOperation(int32_t celId, int32_t cardIndex, Callback<bool()> showPopupError,
                          Callback<void(const Ref<YearMonsterCardPlayResponse>&)> onSuc, Callback<void()> onFail);
};
struct OperPlayerYearMonsterBuyCard {
  static void DoOperation(int32_t celId, int32_t cardIndex, int32_t cardCfgId, Callback<void()> onSuc = {});
};
