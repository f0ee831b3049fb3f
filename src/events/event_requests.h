#pragma once
// The requests of the seasonal events. `celId` is the event's id.
//
// On success the rewards are in the player's record before the callback runs, and so is his new state in the event, as
// the server pushes that before it replies. An error is shown to the player, and the callback isn't called, unless
// something else is said here.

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
  // `useNew` is for the event of players who come back: see Celebration_SignInOldReward.
  static void GetReward(bool useNew, int32_t celId, OnRewards callback = {});
};
struct OperPlayerEverydayReward {
  static void GetReward(int32_t celId, OnRewards callback = {});
};
struct OperPlayerGetShareRewardCele {
  enum Operation { Report = 1, Claim };  // first value of the request
  // Reports that the player has shared something. `param` is the hero's id if that was a hero, else 0. An error isn't
  // shown.
  static void ShareSuccess(int32_t celId, ShareType shareType, int32_t param, Callback<void()> callback = {});
  static void GetReward(int32_t celId, int32_t index, OnRewards callback = {});
};

// ---- with friends; `index` is that of the reward

struct OperPlayerGetReturnCallbackReward {
  static void DoOperation(int32_t index, OnRewards callback = {});
};
struct OperPlayerKaiHei {
  static void GetReward(int32_t celId, int32_t index, OnRewards callback = {});
};
// These two only let the servers count the players who have followed a link.
struct OperPlayerClickCelebractionLink {
  static void DoOperation(int32_t celId, const Text& link);
};
struct OperPlayerClickMorvesh {
  static void DoOperation();
};

// ---- paying, buying and exchanging

struct OperPlayerChargeReward {
  enum Operation { Claim = 1, NewRound };
  enum Which { Normal, Wheel };  // a step's two kinds of reward
  // `index` is that of the step, `rewardIndex` one of Which. An error is shown before `onFail`.
  static void GetReward(int32_t celId, int32_t index, int32_t rewardIndex,
                        Callback<void(const ChargeRewardResponse&)> callback = {}, Callback<void()> onFail = {});
  static void AddRound(int32_t celId, Callback<void()> callback = {});
};
struct OperPlayerBuyGrowthFund {
  // Also takes the price. `callback` runs before the fund is in the player's record; OnPlayerGrowthFundUpdate is raised
  // after that. An error isn't shown: that is up to `errCallback`.
  static void DoOperation(const Ref<CelebrationInfo>& cel, Callback<void()> callback,
                          Callback<void(int32_t errCode)> errCallback);
};
struct OperPlayerGetGrowthFundReward {
  // Also shows the reward.
  static void DoOperation(const Ref<CelebrationInfo>& cel, int32_t index, OnRewards callback = {});
};
struct OperPlayerBuyCelebration {
  static void DoOperation(int32_t celebrationId, int32_t collectionId, OnRewards onSuc = {});
};
struct OperPlayerExchangeItem {
  // The callback also runs after an error, which isn't shown; the reply is null then.
  static void DoOperation(int32_t celId, Callback<void(const Ref<PlayerExchangeResponse>&, int32_t errCode)> callback);
};

// ---- games of luck

struct OperPlayerFanPai {
  enum Operation { Flip = 1, Shuffle };
  // Turns the card with the index `pos`. `finalReward` comes with the last card.
  static void FanPai(int32_t celId, int32_t pos,
                     Callback<void(const EventRewards&, const EventRewards& finalReward)> callback);
  static void Refresh(int32_t celId, Callback<void()> callback = {});
};
struct OperPlayerRollDice {
  static void DoOperation(int32_t celId, Callback<void(const PlayerRollDiceResponse&)> callback = {});
};
struct OperPlayerCelebrationOp {
  static void SpysiesLuckyDraw(int32_t celId, Callback<void(const SpysiesRewardResponse&)> callback = {},
                               Callback<void()> onFail = {});  // An error is shown before that.
};

// ---- festivals

struct OperPlayerGetCarnivalTicketCount {
  // Asks how many tickets all players together have handed in. An error isn't shown.
  static void DoOperation(Callback<void(int32_t count)> callback);
};
struct OperPlayerAddCarnivalTicket {
  static void DoOperation(Callback<void(int32_t count)> callback = {});  // Hands in one ticket; `count` as above.
};
struct OperPlayerGetCarnivalReward {
  static void DoOperation(int32_t index, Callback<void()> callback = {});  // The reward itself comes by a push.
};
// The staff can let each ticket count several times.
struct OperPlayerGetCarnivalTicketMultiple {
  static void DoOperation(Callback<void(int32_t multiple)> callback);
};
struct OperPlayerSetCarnivalTicketMultiple {
  static void DoOperation(int32_t multiple, Callback<void(int32_t multiple)> callback = {});
};
struct OperPlayerChristmas {
  enum Operation { Level = 1, Final };
  static void GetFenWeiReward(int32_t celId, int32_t index, OnRewards callback = {});
  static void GetFinalReward(int32_t celId, OnRewards callback = {});  // After an error it calls back with no rewards.
};

// ---- the snowball battle

struct OperSnowBallSelectionFaction {
  static void DoOperation(int32_t celId, Callback<void(int32_t faction)> callback);
};
struct OperSnowBallThrowBall {
  // Throws `count` balls at the area at x, y. `cb` also runs after an error, with null. Either outcome is then raised
  // as MyEventManager::OnSnowBallThrowBallResult, too.
  static void DoOperation(int32_t celId, int32_t x, int32_t y, int32_t count,
                          Callback<void(const Ref<SnowBallAreaInfoResponse>&, int32_t errCode)> cb = {});
};
struct OperPlayerSnowBallGetInfo {
  using OnInfo = Callback<void(const SnowBallInfoResponse&)>;
  // Asks for one area, or for the whole map. An error isn't shown while the link is lost.
  static void DoOperation(int32_t celId, int32_t x, int32_t y, OnInfo onSuc, Callback<void()> onFail = {});
  static void GetAll(int32_t celId, OnInfo onSuc, Callback<void()> onFail = {});
};
struct OperPlayerSnowBallGetAreaInfo {
  // With `requireTop` the reply also lists who has thrown the most there.
  static void DoOperation(int32_t celId, int32_t x, int32_t y, bool requireTop,
                          Callback<void(const SnowBallAreaInfoResponse&)> callback);
};

// ---- the card duel; its rewards come by a push

struct OperPlayerYearMonsterInit {
  // Look begins a duel if none is under way and one is due today. Restart begins one for who has lost. `changed` tells
  // whether a new duel has begun.
  enum Type { Look = 1, Restart };
  static void DoOperation(int32_t celId, int32_t type, Callback<void(bool changed)> onSuc = {});
};
struct OperPlayerYearMonsterPlay {
  // `cardIndex` is the card's place in the player's hand. An error is shown only if `showPopupError` returns true.
  static void DoOperation(int32_t celId, int32_t cardIndex, Callback<bool()> showPopupError,
                          Callback<void(const Ref<YearMonsterCardPlayResponse>&)> onSuc, Callback<void()> onFail);
};
struct OperPlayerYearMonsterBuyCard {
  // Pays for a card that would otherwise need a task. `cardCfgId` names its row in the table, which has the price.
  static void DoOperation(int32_t celId, int32_t cardIndex, int32_t cardCfgId, Callback<void()> onSuc = {});
};
