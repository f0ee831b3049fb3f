/*
 * Sends the player's actions in seasonal events to the server and brings his local record into
 * line with the reply. The methods hand their values to Ask, directly or through a helper, with
 * one handler for an error and mostly one for success. The record is changed only in the success
 * handlers, so a refused request leaves nothing to undo. Where a request has both a cost and
 * rewards, the cost comes off before the rewards are added. The caller's callback and the events
 * of MyEventManager then tell the windows about it. Two push handlers write to the same record
 * without a request, and the rules in event_rules.cpp read their progress from it.
 */
#include "events/event_requests.h"

#include "account/me.h"
#include "analytics/records.h"
#include "events/event_rules.h"
#include "events/year_monster.h"
#include "lobby/lobby_ui_root.h"
#include "net/my_event_manager.h"
#include "net/push.h"
#include "progression/award_manager.h"
#include "progression/records.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "ui/err_utils.h"

using Ints = List<int32_t>;
using Source = DCSourceOperate;
// Sends a request: its code, what it carries, what is done on an error, and what on success.
static constexpr auto& Ask = GameNetUtils::PlayerRPC;

// Claims rewards by a request whose reply lists them. Raises `then` at the end, after the callback.
static void ClaimRewards(int32_t reqType, const Ints& values, Source source, OnRewards callback,
                         Event<>* then = nullptr) {
  // The handler copies what it needs, since the reply may come after this function has returned.
  // Of `then` it copies just the pointer, so the event must outlive the request. The callers pass
  // static members of MyEventManager.
  Ask(reqType, values, ShowError, [=](const PlayerRewardResponse& rep) {
    Me().Award(rep.CollectionList, source);
    callback(rep.CollectionList);
    if (then) (*then)();
  });
}

// Makes an error handler for Ask out of a callback that takes no code. `onFail` runs after
// ShowError and isn't told what went wrong.
static auto ShowErrorAndThen(Callback<void()> onFail) {
  return [=](int32_t errCode) {
    ShowError(errCode);
    onFail();
  };
}

// Takes from the player what the server says that he has paid.
static void RemoveEntries(const Map<int32_t, int32_t>& countsByIndex, Source source) {
  // Makes one call per entry: {5: 2, 9: 1} takes 2 at index 5 and 1 at index 9, and an empty map
  // takes nothing. The keys go to RemoveCollectionByIndex, while the prices from a config go to
  // RemoveCollection, so the two kinds of number mustn't be mixed.
  for (auto& [index, count] : countsByIndex) Me().RemoveCollectionByIndex(index, count, source);
}

// The event must be known to CelebrationManager at the moment of the call, which for the handlers
// below is when the reply arrives. T has to be the config type that belongs to the event. The
// result is a reference into the event's config, not a copy.
template <class T>
static const T& ConfigOf(int32_t celId) {
  return CelebrationManager::GetInfo(celId)->Config<T>();
}

// Adapts a callback that wants a plain number to a reply that wraps one. It suits requests that
// change nothing in the record here; AddCarnivalTicket has to take a ticket first and so has its
// own handler.
static auto WithValue(Callback<void(int32_t)> callback) {
  return [=](const IntResponse& rep) { callback(rep.Val); };
}

// ---- day by day

void OperPlayerSignIn::GetReward(int32_t celId, OnRewards callback) {
  ClaimRewards(ReqType::PLAYER_SIGNIN, {celId}, Source::Cele_SignIn, callback,
               &MyEventManager::OnCelebrationSignInChanged);
}

// One request serves two events. `useNew` tells the server which is meant, and later decides
// whether the reply's state is stored. It has to land in the NewTmpInfo part of the record,
// because CalcProgresses_New reads it there, while CalcProgresses reads the other part.
void OperPlayerSignInOld::GetReward(bool useNew, int32_t celId, OnRewards callback) {
  auto req = New<PlayerSignInOldRequest>();
  req->New = useNew;
  req->CelId = celId;
  Ask(ReqType::PLAYER_SIGNIN_OLD, req, ShowError, [=](const PlayerSignInOldResponse& rep) {
    Me().Award(rep.CollectionList, Source::Cele_SignIn);
    // The state of the event for players who come back is sent only here. That of the other one has come with a push.
    if (useNew) Me().SetNewTmpInfo(rep.SignInKey, rep.SignInInfo);
    callback(rep.CollectionList);
    MyEventManager::OnCelebrationSignInOldChanged();
  });
}

// No event is raised after this claim, so a window that must show the change has to do it in
// `callback`.
void OperPlayerEverydayReward::GetReward(int32_t celId, OnRewards callback) {
  ClaimRewards(ReqType::PLAYER_GET_EVERYDAY_REWARD, {celId}, Source::Cele_EverydayReward, callback);
}

void OperPlayerGetShareRewardCele::ShareSuccess(int32_t celId, ShareType shareType, int32_t param,
                                                Callback<void()> callback) {
  // Reporting and claiming share a request type and differ in the first value: {1, celId,
  // shareType, param} reports, {2, celId, index} claims. A report adds no reward to the record;
  // GetReward does that. After an error neither the callback nor the event runs.
  Ask(ReqType::PLAYER_GET_SHARE_REWARD_CELE, Ints{Report, celId, static_cast<int32_t>(shareType), param}, IgnoreError,
      [=] {
        callback();
        MyEventManager::OnCelebrationShareChanged();
      });
}

void OperPlayerGetShareRewardCele::GetReward(int32_t celId, int32_t index, OnRewards callback) {
  ClaimRewards(ReqType::PLAYER_GET_SHARE_REWARD_CELE, {Claim, celId, index}, Source::Cele_Share, callback,
               &MyEventManager::OnCelebrationShareChanged);
}

// ---- with friends

void OperPlayerGetReturnCallbackReward::DoOperation(int32_t index, OnRewards callback) {
  Ask(ReqType::PLAYER_RETURN_CALLBACK_REWARD, index, ShowError, [=](const PlayerReturnCallbackResponse& rep) {
    Me().Award(rep.CollectionList, Source::LastLongReturnCallback);
    // Stored under the same key that the push below writes and
    // Celebration_ReturnCallback::CalcProgresses reads. It must come before the callback and the
    // event, or both would still find the reward unclaimed.
    Me().SetNewTmpInfo(Celebration_ReturnCallback::kStateKey, rep.Info);
    callback(rep.CollectionList);
    MyEventManager::OnPlayerReturnCallbackListUpdate();
  });
}

// The server has listed the friends whom the player can call back, or one of them has come back. What the message lacks
// hasn't changed.
static void MsgPlayerReturnCallbackList(Player& player, const PlayerReturnCallbackListMsg& msg) {
  using Recall = Celebration_ReturnCallback;
  // Each part is tested by itself, since a message may carry just some of them. Storing an absent
  // list would lose the friends, and CalcProgresses offers no more rewards than there are friends
  // listed: with 3 friends and 5 rewards it gives 3 steps, without the list none.
  if (!msg.PlayerList.IsAbsent()) player.SetNewTmpInfo(Recall::kListKey, msg.PlayerList);
  if (msg.PlayerReturnCallbackInfo) player.SetNewTmpInfo(Recall::kStateKey, msg.PlayerReturnCallbackInfo);
  if (!msg.PlayerInfoDict.IsAbsent()) player.ReturnCallbackPlayerDict = msg.PlayerInfoDict;
  // Raised once, after all parts are stored, so that listeners don't see a new list beside an old
  // state.
  MyEventManager::OnPlayerReturnCallbackListUpdate();
}
PLAYER_PUSH(PLAYER_RETURN_CALLBACK_LIST, MsgPlayerReturnCallbackList)

// The player himself has come back after a long time, and gets rewards for that.
static void MsgPlayerLastLongReturn(Player&, const Ref<PlayerLastLongReturnMsg>& msg) {
  // Nothing is added to the record here; the whole message goes to AwardManager.
  AwardManager::Instance()->AwardOnLastLongReturn(msg);
}
PLAYER_PUSH(PLAYER_LAST_LONG_RETURN, MsgPlayerLastLongReturn)

void OperPlayerKaiHei::GetReward(int32_t celId, int32_t index, OnRewards callback) {
  ClaimRewards(ReqType::PLAYER_KAIHEI_OP, {celId, index}, Source::Cele_KaiHei, callback);
}

void OperPlayerClickCelebractionLink::DoOperation(int32_t celId, const Text& link) {
  // A list of integers can't carry the link's text, hence a request object.
  auto req = New<IntStringRequest>();
  req->Int = celId;
  req->Str = link;
  Ask(ReqType::PLAYER_CLICK_CELEBRATION_LINK, req, IgnoreError);
}

void OperPlayerClickMorvesh::DoOperation() { Ask(ReqType::PLAYER_CLICK_MORVESH, {}, IgnoreError); }

// ---- paying, buying and exchanging

void OperPlayerChargeReward::GetReward(int32_t celId, int32_t index, int32_t rewardIndex,
                                       Callback<void(const ChargeRewardResponse&)> callback, Callback<void()> onFail) {
  // Here the event's id comes first and the operation second, the other way round than in the
  // share and card requests. The wheel of the step with index 2 is {celId, 1, 2, 1}, its normal
  // reward {celId, 1, 2, 0}.
  Ask(ReqType::PLAYER_CELEBRATION_OP, Ints{celId, Claim, index, rewardIndex}, ShowErrorAndThen(onFail),
      [=](const ChargeRewardResponse& rep) {
        Me().Award(rep.CollectionList, Source::Cele_ChargeReward);
        callback(rep);
      });
}

void OperPlayerChargeReward::AddRound(int32_t celId, Callback<void()> callback) {
  // Nothing is written to the record here. Celebration_ChargeReward::CanAddRound tells when a new
  // round is possible: with 3 rounds in all, Round goes from 0 to 2, and at 2 there is no next
  // one.
  Ask(ReqType::PLAYER_CELEBRATION_OP, Ints{celId, NewRound}, ShowError, callback);
}

void OperPlayerBuyGrowthFund::DoOperation(const Ref<CelebrationInfo>& cel, Callback<void()> callback,
                                          Callback<void(int32_t)> errCallback) {
  Ask(ReqType::PLAYER_BUY_GROWTH_FUND, cel->ID, errCallback, [=](const PlayerGrowthFundResponse& rep) {
    // The price comes from the config, not from the reply. `cel` is captured as a Ref, so the
    // handler still has the event when the reply arrives.
    auto& cfg = cel->Config<GrowthFundConfig>();
    Me().CostPlayerItem({{cfg.Currency, cfg.Amount}}, Source::BuyGrowthFund);
    callback();  // It only tells the player that he has bought the fund. The event below draws the page anew.
    // Celebration_GrowthFund::IsBought asks just whether something is stored under this key, so
    // this line is what makes the fund count as bought. It must stay ahead of the event, whose
    // listeners would otherwise draw the page as unbought.
    Me().SetNewTmpInfo(cfg.Key, rep.Info);
    MyEventManager::OnPlayerGrowthFundUpdate();
  });
}

void OperPlayerGetGrowthFundReward::DoOperation(const Ref<CelebrationInfo>& cel, int32_t index, OnRewards callback) {
  Ask(ReqType::PLAYER_GET_GROWTH_FUND_REWARD, Ints{cel->ID, index}, ShowError,
      [=](const PlayerGrowthFundResponse& rep) {
        Me().Award(rep.CollectionList, Source::GetGrowthFundReward);
        Me().SetNewTmpInfo(cel->Config<GrowthFundConfig>().Key, rep.Info);
        // The dialog is requested before the callback runs, so a caller that shows the rewards
        // itself would show them twice.
        LobbyUIRoot::PopupCollectionRewardDialog(rep.CollectionList);
        callback(rep.CollectionList);
        MyEventManager::OnPlayerGrowthFundUpdate();
      });
}

void OperPlayerBuyCelebration::DoOperation(int32_t celebrationId, int32_t collectionId, OnRewards onSuc) {
  Ask(ReqType::PLAYER_BUY_CELEBRATION, Ints{celebrationId, collectionId}, ShowError,
      [=](const PlayerBuyCelebrationResponse& rep) {
        // Both the kind of payment and the amount are taken from the reply, so the record loses
        // what the server reports.
        Me().CostPlayerItem({{rep.ItemType, rep.Cost}}, Source::BuyCelebration);
        Me().Award(rep.CollectionList, Source::BuyCelebration);
        onSuc(rep.CollectionList);
      });
}

void OperPlayerExchangeItem::DoOperation(int32_t celId,
                                         Callback<void(const Ref<PlayerExchangeResponse>&, int32_t)> callback) {
  // The same callback serves as the error handler, so callers must look at the code, or test the
  // reply for null, before they read the reply. A code of 0 means success.
  Ask(ReqType::PLAYER_EXCHANGE_ITEM, celId, callback, [=](const Ref<PlayerExchangeResponse>& rep) {
    // Below 0 the server hasn't counted it, and the count in the player's record stays.
    if (rep->ExchangeCount >= 0) Me().SetExchangeCount(rep->CelebrationId, rep->ExchangeCount);
    RemoveEntries(rep->CostDict, Source::CelebrationExchangeCost);
    Me().Award({rep->Reward}, Source::CelebrationExchange);
    // Comes after the count, the cost and the reward are in the record, because HasTimesLeft,
    // HasItems and IsUnlocked read from there. Unlike in most requests here, the event precedes
    // the callback.
    MyEventManager::OnExchangeItemSuc(CelebrationManager::GetInfo(celId));
    callback(rep, /*errCode=*/0);
  });
}

// ---- games of luck

void OperPlayerFanPai::FanPai(int32_t celId, int32_t pos,
                              Callback<void(const EventRewards&, const EventRewards& finalReward)> callback) {
  Ask(ReqType::PLAYER_CELE_FANPAI, Ints{Flip, celId, pos}, ShowError, [=](const PlayerRewardResponse2& rep) {
    // The reply doesn't bring the cost of a card, so it is read from the config: with a CostCount
    // of 2, each turned card takes 2 of CostId. The two reward lists stay apart so that the caller
    // can tell the card's own reward from the final one.
    auto& cfg = ConfigOf<FanPaiConfig>(celId);
    Me().RemoveCollection(cfg.CostId, cfg.CostCount, Source::Cele_FanPai);
    Me().Award(rep.CollectionList1, Source::Cele_FanPai);
    Me().Award(rep.CollectionList2, Source::Cele_FanPai);
    callback(rep.CollectionList1, rep.CollectionList2);
  });
}

void OperPlayerFanPai::Refresh(int32_t celId, Callback<void()> callback) {
  Ask(ReqType::PLAYER_CELE_FANPAI, Ints{Shuffle, celId}, ShowError, [=](const IntResponse& rep) {
    int32_t price = rep.Val;  // 0 when all cards were turned
    // A price of 50 takes 50 Money. At 0 nothing is taken, but the callback still runs.
    if (price > 0) Me().CostPlayerItem({{PlayerItemType::Money, price}}, Source::Cele_FanPai);
    callback();
  });
}

void OperPlayerRollDice::DoOperation(int32_t celId, Callback<void(const PlayerRollDiceResponse&)> callback) {
  Ask(ReqType::PLAYER_ROLL_DICE, Ints{celId}, ShowError, [=](const PlayerRollDiceResponse& rep) {
    // The cost of a roll is read from the reply rather than the config, and an empty CostDict
    // takes nothing.
    RemoveEntries(rep.CostDict, Source::Cele_RollDice);
    Me().Award(rep.CollectionList, Source::Cele_RollDice);
    callback(rep);
  });
}

// OperPlayerChargeReward sends the same request with more values. The server knows by the event which of them is meant.
void OperPlayerCelebrationOp::SpysiesLuckyDraw(int32_t celId, Callback<void(const SpysiesRewardResponse&)> callback,
                                               Callback<void()> onFail) {
  Ask(ReqType::PLAYER_CELEBRATION_OP, Ints{celId}, ShowErrorAndThen(onFail), [=](const SpysiesRewardResponse& rep) {
    // A draw takes exactly one coin; the config gives just the coin's id.
    Me().RemoveCollection(ConfigOf<SpysiesConfig>(celId).CoinId, 1, Source::Cele_Spysies);
    Me().Award(rep.CollectionList, Source::Cele_Spysies);
    callback(rep);
  });
}

// ---- festivals

void OperPlayerGetCarnivalTicketCount::DoOperation(Callback<void(int32_t)> callback) {
  Ask(ReqType::PLAYER_GET_CARNIVAL_TICKET, {}, IgnoreError, WithValue(callback));
}

void OperPlayerAddCarnivalTicket::DoOperation(Callback<void(int32_t)> callback) {
  Ask(ReqType::PLAYER_ADD_CARNIVAL_TICKET, {}, ShowError, [=](const IntResponse& rep) {
    // One ticket leaves the record even when the multiple lets it count, say, 3 times in the total
    // that the callback receives.
    Me().RemoveCollection(CarnivalConfig::kTicketId, 1, Source::CarnivalTicketCost);
    callback(rep.Val);
  });
}

void OperPlayerGetCarnivalReward::DoOperation(int32_t index, Callback<void()> callback) {
  // The request names no event: it is about the carnival that runs.
  Ask(ReqType::PLAYER_GET_CARNIVAL_REWARD, index, ShowError, [=](const IntArrayResponse& rep) {
    // The carnival is looked up when the reply arrives. If none is active by then, the indexes
    // aren't stored, but the event and the callback still run. Otherwise they are stored where
    // Celebration_Carnival::CalcProgresses looks: with 0 and 2 in them, the first and the third
    // step are shown as claimed.
    if (auto cel = CelebrationManager::FindActiveCelebration(Celebration_Common::Now(), CelebrationType::Carnival))
      CelebrationUtils::SetCelebrationPlayerData(Me(), cel->ID, rep.Val);  // the indexes of all claimed rewards
    MyEventManager::OnCarnivalUpdate();
    callback();
  });
}

void OperPlayerGetCarnivalTicketMultiple::DoOperation(Callback<void(int32_t)> callback) {
  Ask(ReqType::PLAYER_GET_CARNIVAL_TICKET_MULTIPLE, {}, ShowError, WithValue(callback));
}

void OperPlayerSetCarnivalTicketMultiple::DoOperation(int32_t multiple, Callback<void(int32_t)> callback) {
  // The callback gets the value from the reply, not the one that was asked for.
  Ask(ReqType::PLAYER_SET_CARNIVAL_TICKET_MULTIPLE, multiple, ShowError, WithValue(callback));
}

void OperPlayerChristmas::GetFenWeiReward(int32_t celId, int32_t index, OnRewards callback) {
  // A level is claimed with {1, celId, index}. The final reward below is {2, celId}, without an
  // index.
  ClaimRewards(ReqType::PLAYER_CHRISTMAS_OP, {Level, celId, index}, Source::Cele_Christmas, callback);
}

void OperPlayerChristmas::GetFinalReward(int32_t celId, OnRewards callback) {
  // ClaimRewards doesn't fit here, since it leaves the callback uncalled after an error.
  Ask(
      ReqType::PLAYER_CHRISTMAS_OP, Ints{Final, celId},
      [=](int32_t errCode) {
        ShowError(errCode);
        callback(/*rewards=*/{});  // The window waits for an answer before it closes.
      },
      [=](const PlayerRewardResponse& rep) {
        Me().Award(rep.CollectionList, Source::Cele_ChristmasFinal);
        callback(rep.CollectionList);
      });
}

// ---- the snowball battle

void OperSnowBallSelectionFaction::DoOperation(int32_t celId, Callback<void(int32_t)> callback) {
  // The request names no faction; the callback learns it from the reply.
  Ask(ReqType::PLAYER_SNOW_BALL_SELECT_FACTION, Ints{celId}, ShowError, WithValue(callback));
}

void OperSnowBallThrowBall::DoOperation(int32_t celId, int32_t x, int32_t y, int32_t count,
                                        Callback<void(const Ref<SnowBallAreaInfoResponse>&, int32_t)> cb) {
  auto refused = [=](int32_t errCode) {
    cb(nullptr, errCode);  // The window may close itself by this, before the dialog opens.
    ShowError(errCode);
    // Listeners get a count of 0 because no ball has left the record: 5 balls that are refused are
    // reported as 0, and 5 that are accepted as 5.
    MyEventManager::OnSnowBallThrowBallResult(errCode, /*count=*/0, nullptr);
  };
  Ask(ReqType::PLAYER_SNOW_BALL_THROW_BALL, Ints{celId, x, y, count}, refused,
      [=](const Ref<SnowBallAreaInfoResponse>& rep) {
        // The number of balls taken is the one that was sent, not one from the reply. It is taken
        // before the callback and the event, so both find the new amount in the record.
        Me().RemoveCollection(ConfigOf<SnowBallConfig>(celId).SnowBallId, count, Source::Cele_SnowBall);
        Me().Award(rep->CollectionList, Source::Cele_SnowBall);
        cb(rep, /*errCode=*/0);
        MyEventManager::OnSnowBallThrowBallResult(/*errCode=*/0, count, rep);
      });
}

void OperPlayerSnowBallGetInfo::DoOperation(int32_t celId, int32_t x, int32_t y, OnInfo onSuc,
                                            Callback<void()> onFail) {
  // `onFail` runs in either case, even when the dialog is held back, so a window can rely on it to
  // stop waiting.
  auto failed = [=](int32_t errCode) {
    ErrUtils::ShowErrorUnlessOffline(errCode);
    onFail();
  };
  Ask(ReqType::PLAYER_SNOW_BALL_GET_INFO, Ints{celId, x, y}, failed, onSuc);
}

void OperPlayerSnowBallGetInfo::GetAll(int32_t celId, OnInfo onSuc, Callback<void()> onFail) {
  constexpr int32_t kWholeMap = -1;  // in place of an area's x and y
  DoOperation(celId, kWholeMap, kWholeMap, onSuc, onFail);
}

void OperPlayerSnowBallGetAreaInfo::DoOperation(int32_t celId, int32_t x, int32_t y, bool requireTop,
                                                Callback<void(const SnowBallAreaInfoResponse&)> callback) {
  // In the list of integers `requireTop` becomes 1 or 0.
  Ask(ReqType::PLAYER_SNOW_BALL_GET_AREA_INFO, Ints{celId, x, y, requireTop}, ShowError, callback);
}

// ---- the card duel

void OperPlayerYearMonsterInit::DoOperation(int32_t celId, int32_t type, Callback<void(bool)> onSuc) {
  // `onSuc` also runs when no new duel has begun, with false. It means that the request went
  // through, not that something has changed.
  Ask(ReqType::PLAYER_YEAR_MONTER_INIT, Ints{celId, type}, ShowError, [=](const BoolResponse& rep) { onSuc(rep.Val); });
}

void OperPlayerYearMonsterPlay::DoOperation(int32_t celId, int32_t cardIndex, Callback<bool()> showPopupError,
                                            Callback<void(const Ref<YearMonsterCardPlayResponse>&)> onSuc,
                                            Callback<void()> onFail) {
  // `showPopupError` is asked when the error arrives, not when the card is played, so it can judge
  // by what the page shows at that moment. `onFail` runs whatever it answers.
  auto refused = [=](int32_t errCode) {
    // The page wants no dialog while it still shows what the card before this one has done.
    if (showPopupError()) ShowError(errCode);
    onFail();
  };
  Ask(ReqType::PLAYER_YEAR_MONTER_PLAY, Ints{celId, cardIndex}, refused, onSuc);
}

void OperPlayerYearMonsterBuyCard::DoOperation(int32_t celId, int32_t cardIndex, int32_t cardCfgId,
                                               Callback<void()> onSuc) {
  // The server is told just the card's place in the hand; `cardCfgId` stays here and serves to
  // find the price. Both must mean the same card, or the record loses the price of another one.
  Ask(ReqType::PLAYER_YEAR_MONTER_BUY_CARD, Ints{celId, cardIndex}, ShowError, [=] {
    int32_t price = YearMonsterManager::GetCardCfg(cardCfgId)->Diamond;
    Me().CostPlayerItem({{PlayerItemType::Diamond, price}}, Source::Cele_YearMonster);
    onSuc();
  });
}
