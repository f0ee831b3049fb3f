// What players claim, buy and draw in the seasonal events. Whether they may is decided by the client's own rules
// (events/event_rules.h).
//
// Most of these requests are a list of numbers (ValArray) that begins with the event's id.

#include "analytics/records.h"
#include "collection/item_state.h"
#include "events/event_requests.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/source_operate.h"
#include "server/events.h"
#include "server/news.h"

using Source = DCSourceOperate;
using Kind = CelebrationType;

// Refuses the request unless the reward with this index can be claimed now.
static void RequireClaimable(const EventProgress& progress, int32_t index) {
  Require(progress.statuses.HasIndex(index), ErrCode::PLAYER_REWARD_NOT_EXIST);
  Require(progress.statuses[index] != RewardStatus::Claimed, ErrCode::PLAYER_TASK_HAS_RECEIVED);
  Require(progress.CanClaim(index), ErrCode::PLAYER_TASK_STILL_WORKING);
}

static void MarkClaimed(List<int32_t>& statuses, int32_t index) {
  if (!statuses.HasIndex(index)) statuses.resize(index + 1);
  statuses[index] = RewardStatus::Claimed;
}

// ---- day by day

// The state of an event with daily gifts after today's has been claimed. Refuses the request when there is none to
// claim.
template <class State>
static Ref<State> SignedIn(const CelebrationInfo& cel, const EventProgress& days) {
  Require(days.CanClaim(), ErrCode::PLAYER_TASK_HAS_RECEIVED);
  auto state = New<State>();
  // `Last` is the day of the latest claim, counted from 1, and `Count` the number of gifts that have been claimed.
  state->Last = TimeManager::CalcDaysUtc(cel.StartTime, DateTime::Now()) + 1;
  state->Count = days.statuses.IndexOf(RewardStatus::Claimable) + 1;
  return state;
}

// Claims the day's gift. There is one for each day on which the player comes, whether or not he has missed some.
static auto SignIn(LocalServer& server, Player& player, const IntArrayRequest& req) {
  auto& cel = RequireRunningEvent(req.ValArray[0], Kind::SignIn);
  auto state =
      SignedIn<PlayerSignInRewardInfo>(cel, Celebration_SignInReward::CalcProgresses(DateTime::Now(), cel, player));
  SaveEventState(server, player, cel, state);
  return RewardsReply(
      GiveFixedReward(player, cel.Config<SignInRewardConfig>().RewardIds[state->Count - 1], Source::Cele_SignIn));
}
ANSWER(PLAYER_SIGNIN, SignIn)

// Claims the day's gift of one of two events that keep the player's state under a key of their own. `New` means the one
// that is only for players who have come back lately. Its state lies in the record's NewTmpInfo, and the client takes
// it from the reply. The other one's lies in TmpInfo, which the client only takes from a push.
static auto SignInOld(LocalServer& server, Player& player, const PlayerSignInOldRequest& req) {
  using Rules = Celebration_SignInOldReward;
  auto& cel = RequireRunningEvent(req.CelId, req.New ? Kind::ReturnSignIn : Kind::SignInOld);
  auto& cfg = cel.Config<SignInOldRewardConfig>();
  Require(!req.New || player.IsInReturnActivity(), ErrCode::CELEBRATION_OUT_OF_TIME);
  auto rep = New<PlayerSignInOldResponse>();
  auto days = (req.New ? Rules::CalcProgresses_New : Rules::CalcProgresses)(DateTime::Now(), cel, player);
  rep->SignInKey = cfg.Key;
  rep->SignInInfo = SignedIn<PlayerSignInOldRewardInfo>(cel, days);
  rep->CollectionList = GiveFixedReward(player, cfg.RewardIds[rep->SignInInfo->Count - 1], Source::Cele_SignIn);
  if (req.New) {
    player.SetNewTmpInfo(cfg.Key, rep->SignInInfo);
    return rep;
  }
  player.SetTmpInfo(cfg.Key, rep->SignInInfo);
  auto msg = New<PlayerTmpInfoMsg>();
  msg->Type = cel.Type;
  msg->TmpInfo = player.TmpInfo;
  server.PushTo(player.Id, MsgType::PLAYER_TMPINFO, msg);
  return rep;
}
ANSWER(PLAYER_SIGNIN_OLD, SignInOld)

// Claims the day's gift of an event in which each day of the calendar has its own: a missed one is lost.
static auto ClaimToday(LocalServer& server, Player& player, const IntArrayRequest& req) {
  auto& cel = RequireRunningEvent(req.ValArray[0], Kind::EverydayReward);
  auto state = EventState<PlayerEverydayRewardInfo>(player, cel);
  Require(Celebration_EverydayReward::CanGetReward(LocalNow(), cel, state), ErrCode::PLAYER_TASK_HAS_RECEIVED);
  state->LastTimeLocal = LocalNow().TotalMilliseconds();
  SaveEventState(server, player, cel, state);
  int32_t reward = cel.Config<EverydayRewardConfig>().RewardIds[Celebration_EverydayReward::DayIndex(LocalNow(), cel)];
  return RewardsReply(GiveFixedReward(player, reward, Source::Cele_EverydayReward));
}
ANSWER(PLAYER_GET_EVERYDAY_REWARD, ClaimToday)

// ---- with friends

// The client reports that its player has shared something, or claims the reward for a task of that event. The tasks
// begin anew each day.
static auto Share(LocalServer& server, Player& player, const IntArrayRequest& req) {
  int32_t operation = req.ValArray[0];
  int32_t eventId = req.ValArray[1];
  int32_t value = req.ValArray[2];  // what was shared, or the index of the task
  auto& cel = RequireRunningEvent(eventId, Kind::Share);
  auto& tasks = cel.Config<ShareRewardConfig>().Rewards;
  auto state = EventState<PlayerShareRewardInfo>(player, cel);
  int32_t today = TimeManager::CalcDaysUtc(cel.StartTime, DateTime::Now());
  Text timesKey = CelebrationUtils::ToCelKey(cel.ID) + "Times";
  auto shares = player.GetNewTmpInfo<Map<int32_t, int32_t>>(timesKey);  // by task: how often he has shared today
  if (state->DayIndex != today) {
    state = New<PlayerShareRewardInfo>();
    state->DayIndex = today;
    shares = Empty;
  }

  RewardRows given = Empty;
  if (operation == OperPlayerGetShareRewardCele::Report) {
    for (int32_t i = 0; i < tasks.Count(); ++i) {
      if (tasks[i].type != static_cast<ShareType>(value)) continue;
      ++shares[i];
      int32_t neededTimes = std::max(tasks[i].count, 1);  // A task without a count wants one share.
      if (shares[i] == neededTimes) state->Finishes.push_back(i);
    }
    player.SetNewTmpInfo(timesKey, shares);
  } else {
    RequireClaimable(Celebration_ShareReward::CalcProgresses(DateTime::Now(), cel, player), value);
    state->Gots.push_back(value);
    given = GiveFixedReward(player, tasks[value].rewardId, Source::Cele_Share);
  }

  SaveEventState(server, player, cel, state);
  return RewardsReply(given);
}
ANSWER(PLAYER_GET_SHARE_REWARD_CELE, Share)

// The client sends this once for each share, whatever events are on.
static void CountShare(EventService& events, Player& player, const PlayerDCOperateShareRequest& req) {
  events.CountShare(player, req.ShareType);
}
ANSWER(PLAYER_DC_OPERATE_SHARE, CountShare)

// The player has called back friends who were long away. The request names a reward by its index.
static auto ClaimRecall(Player& player, const IntRequest& req) {
  auto& cel = RequireRunningEvent(Kind::ReturnCallback);
  RequireClaimable(Celebration_ReturnCallback::CalcProgresses(cel, player), req.Val);
  auto rep = New<PlayerReturnCallbackResponse>();
  rep->Info = player.GetNewTmpInfo<PlayerReturnCallbackInfo>(Celebration_ReturnCallback::kStateKey);
  MarkClaimed(rep->Info->StatusList, req.Val);
  player.SetNewTmpInfo(Celebration_ReturnCallback::kStateKey, rep->Info);
  rep->CollectionList =
      GiveFixedReward(player, cel.Config<ReturnCallbackConfig>().RewardIds[req.Val], Source::LastLongReturnCallback);
  return rep;
}
ANSWER(PLAYER_RETURN_CALLBACK_REWARD, ClaimRecall)

// The event rewards matches with friends. Each step of it wants more of them.
static auto ClaimTeamStep(LocalServer& server, Player& player, const IntArrayRequest& req) {
  auto& cel = RequireRunningEvent(req.ValArray[0], Kind::KaiHei);
  int32_t step = req.ValArray[1];
  RequireClaimable(Celebration_KaiHei::CalcProgresses(cel, player), step);
  auto state = EventState<PlayerKaiHeiInfo>(player, cel);
  state->RewardsGot.push_back(step);
  SaveEventState(server, player, cel, state);
  return RewardsReply(GiveFixedReward(player, cel.Config<KaiHeiConfig>().Rewards[step].RewardId, Source::Cele_KaiHei));
}
ANSWER(PLAYER_KAIHEI_OP, ClaimTeamStep)

ANSWER(PLAYER_CLICK_CELEBRATION_LINK, DoNothing)
ANSWER(PLAYER_CLICK_MORVESH, DoNothing)

// ---- paying, buying and exchanging

// Draws an index below `count` that isn't taken yet. At least one must be left.
static int32_t DrawAnother(int32_t count, const List<int32_t>& taken) {
  List<int32_t> left;
  for (int32_t i = 0; i < count; ++i)
    if (!taken.contains(i)) left.push_back(i);
  return left[RandomUtils::Below(left.Count())];
}

// Rewards for paying. Each step of the amount has a normal reward, which the player gets once, and a wheel that he can
// spin once in each round. The request lists the event, what to do (begin a new round or claim), and for a claim the
// step and which of its two rewards.
static Ref<ResponseData> TopUpOperation(LocalServer& server, Player& player, const IntArrayRequest& req) {
  using Rules = Celebration_ChargeReward;
  auto& cel = RequireRunningEvent(req.ValArray[0], Kind::ChargeReward);
  auto& cfg = cel.Config<ChargeRewardConfig>();
  auto state = EventState<PlayerChargeRewardInfo>(player, cel);
  auto rep = New<ChargeRewardResponse>();
  if (req.ValArray[1] == OperPlayerChargeReward::NewRound) {
    Require(Rules::CanAddRound(state, cfg));
    ++state->Round;
    SaveEventState(server, player, cel, state);
    return rep;
  }

  int32_t step = req.ValArray[2];
  int32_t kindOfReward = req.ValArray[3];
  if (kindOfReward == OperPlayerChargeReward::Normal) {
    RequireClaimable(Rules::CalcProgresses(state, cfg), step);
    state->RewardsGot.push_back(step);
    rep->CollectionList = GiveFixedReward(player, cfg.Rewards[step].RewardId, Source::Cele_ChargeReward);
  } else {
    Require(cfg.Rewards.HasIndex(step) && Rules::CanGetReward2(state, cfg, step), ErrCode::PLAYER_REWARD_NOT_EXIST);
    rep->DrawIndex = DrawAnother(cfg.Rewards[step].RewardIds.Count(), state->RewardsGot2[step]);
    state->RewardsGot2[step].push_back(rep->DrawIndex);
    rep->CollectionList =
        GiveFixedReward(player, cfg.Rewards[step].RewardIds[rep->DrawIndex], Source::Cele_ChargeReward);
  }
  SaveEventState(server, player, cel, state);
  return rep;
}

// Once the player has bought the fund, it pays a reward for each of certain levels that he reaches (ClaimFund).
static auto BuyFund(Player& player, const IntRequest& req) {
  auto& cel = RequireRunningEvent(req.Val, Kind::GrowthFund);
  auto& cfg = cel.Config<GrowthFundConfig>();
  Require(!Celebration_GrowthFund::IsBought(cel, player), ErrCode::PLAYER_GROWTH_FUND_HAS_EXIST);
  Require(player.PlayerItemGet(cfg.Currency) >= cfg.Amount, ErrCode::MONEY_NOT_ENOUPH);
  TakeCurrency(player, cfg.Currency, cfg.Amount, Source::BuyGrowthFund);
  auto rep = New<PlayerGrowthFundResponse>();
  rep->Info = New<PlayerGrowthFundInfo>();
  player.SetNewTmpInfo(cfg.Key, rep->Info);  // Whoever has this record has bought the fund.
  return rep;
}
ANSWER(PLAYER_BUY_GROWTH_FUND, BuyFund)

// Claims what the bought fund pays for a level that the player has reached. `step` counts these levels from 0.
static auto ClaimFund(Player& player, const IntArrayRequest& req) {
  auto& cel = RequireRunningEvent(req.ValArray[0], Kind::GrowthFund);
  auto& cfg = cel.Config<GrowthFundConfig>();
  int32_t step = req.ValArray[1];
  RequireClaimable(Celebration_GrowthFund::CalcProgresses(cel, player), step);
  auto rep = New<PlayerGrowthFundResponse>();
  rep->Info = player.GetNewTmpInfo<PlayerGrowthFundInfo>(cfg.Key);
  MarkClaimed(rep->Info->StatusList, step);
  player.SetNewTmpInfo(cfg.Key, rep->Info);
  rep->CollectionList = GiveFixedReward(player, cfg.RewardIds[step], Source::GetGrowthFundReward);
  return rep;
}
ANSWER(PLAYER_GET_GROWTH_FUND_REWARD, ClaimFund)

// Some events are a sale. The request names the event, and the item that the player buys there.
static auto BuyAtSale(Player& player, const IntArrayRequest& req) {
  int32_t itemId = req.ValArray[1];
  auto& products = RequireRunningEvent(req.ValArray[0], Kind::Sell).Config<SellConfig>().SellProductList;
  Require(std::ranges::count(products, itemId, &SellProductInfo::CollectionId) > 0, ErrCode::PLAYER_PARAM_ID_ERROR);
  auto& item = *CollectionManager::GetCollectionInfo(itemId);
  Require(ItemState::CanReceive(player, item), ErrCode::PLAYER_COLLECTION_ACTIVE_DUPLICATE);
  RequireRoomFor(player, item);
  auto rep = New<PlayerBuyCelebrationResponse>();
  rep->ItemType = item.PreferBuyItemType();
  rep->Cost = item.GetPrice(rep->ItemType);
  TakeCurrency(player, rep->ItemType, rep->Cost, Source::BuyCelebration);
  rep->CollectionList = Give(player, {{item.Id, 1}}, Source::BuyCelebration);
  return rep;
}
ANSWER(PLAYER_BUY_CELEBRATION, BuyAtSale)

// Takes an item that stacks, and adds its entry to what the client must subtract.
static void Spend(Player& player, int32_t id, int32_t count, Source source, Map<int32_t, int32_t>& costs) {
  auto entries = player.FindCollectionsById(id);  // asked for first, as the last piece takes its entry with it
  TakeItems(player, id, count, source);
  costs[entries[0]] = count;
}

// Such an event gives one item for several others. Some only ask that the player has these (DontRemoveItem). The
// request names the event.
static auto Exchange(Player& player, const IntRequest& req) {
  auto& cel = RequireRunningEvent(req.Val, Kind::Exchange);
  auto& cfg = cel.Config<ItemExchangeInfo>();
  Require(Celebration_Exchange::HasTimesLeft(cel, player), ErrCode::CELEBRATION_EXCHANGE_COMPLETE);
  Require(Celebration_Exchange::IsUnlocked(cel, player), ErrCode::CELEBRATION_EXCHANGE_PRE_CONDITION);
  Require(Celebration_Exchange::HasItems(cel, player), ErrCode::CELEBRATION_EXCHANGE_NOT_ENOUGH);
  RequireRoomFor(player, *CollectionManager::GetCollectionInfo(cfg.TargetId));
  auto rep = New<PlayerExchangeResponse>();
  for (auto& [id, count] : cfg.SourceItems)
    if (!cfg.DontRemoveItem) Spend(player, id, count, Source::CelebrationExchangeCost, rep->CostDict);
  rep->Reward = Give(player, {{cfg.TargetId, cfg.TargetAmount}}, Source::CelebrationExchange)[0];
  rep->CelebrationId = cel.ID;
  rep->ExchangeCount = player.GetExchangeCount(cel.ID) + 1;
  player.SetExchangeCount(cel.ID, rep->ExchangeCount);
  return rep;
}
ANSWER(PLAYER_EXCHANGE_ITEM, Exchange)

// ---- luck

// Cards lie face down, each with another reward. The last one brings a final reward as well. Shuffling lays them anew;
// it is free once all are turned. The request lists what to do, the event, and the card to turn.
static Ref<ResponseData> TurnCard(LocalServer& server, Player& player, const IntArrayRequest& req) {
  auto& cel = RequireRunningEvent(req.ValArray[1], Kind::FanPai);
  auto& cfg = cel.Config<FanPaiConfig>();
  auto state = EventState<PlayerFanPaiInfo>(player, cel);
  if (req.ValArray[0] == OperPlayerFanPai::Shuffle) {
    Require(!state->Dict.empty());  // While no card is turned, there is nothing to lay anew.
    int32_t price = state->Dict.size() < cfg.RuleIds.size() ? cfg.RefreshMoney : 0;
    TakeCurrency(player, PlayerItemType::Money, price, Source::Cele_FanPai);
    SaveEventState(server, player, cel, New<PlayerFanPaiInfo>());
    return WithValue<IntResponse>(price);
  }

  int32_t cardIndex = req.ValArray[2];
  Require(cfg.RuleIds.HasIndex(cardIndex) && !state->Dict.contains(cardIndex), ErrCode::PLAYER_TASK_HAS_RECEIVED);
  TakeItems(player, cfg.CostId, cfg.CostCount, Source::Cele_FanPai);
  List<int32_t> taken;
  for (auto& [other, card] : state->Dict) taken.push_back(card->RuleIndex);
  auto turned = New<PlayerFanPaiResult>();
  turned->RuleIndex = DrawAnother(cfg.RuleIds.Count(), taken);
  state->Dict[cardIndex] = turned;

  auto rep = New<PlayerRewardResponse2>();
  // In spite of their name these are ids of fixed rewards.
  rep->CollectionList1 = GiveFixedReward(player, cfg.RuleIds[turned->RuleIndex], Source::Cele_FanPai);
  for (auto& row : rep->CollectionList1) {
    turned->Items.push_back(row->Id);
    turned->Items.push_back(row->Amount);
  }
  if (state->Dict.size() == cfg.RuleIds.size())
    rep->CollectionList2 = GiveFixedReward(player, cfg.FinalRewardId, Source::Cele_FanPai);
  SaveEventState(server, player, cel, state);
  return rep;
}
ANSWER(PLAYER_CELE_FANPAI, TurnCard)

// A marker runs around a ring of cells. The die moves it, and the player gets the reward of the cell that it reaches.
static auto RollDice(LocalServer& server, Player& player, const IntArrayRequest& req) {
  auto& cel = RequireRunningEvent(req.ValArray[0], Kind::RollDice);
  auto& cfg = cel.Config<RollDiceConfig>();
  auto rep = New<PlayerRollDiceResponse>();
  Spend(player, cfg.DiceId, 1, Source::Cele_RollDice, rep->CostDict);
  auto state = EventState<PlayerRollDiceInfo>(player, cel);
  rep->RollResult = RandomUtils::Range(1, 7);  // 1 to 6
  state->Index = (state->Index + rep->RollResult) % cfg.Rewards.Count();
  rep->CollectionList = GiveFixedReward(player, cfg.Rewards[state->Index], Source::Cele_RollDice);
  SaveEventState(server, player, cel, state);
  return rep;
}
ANSWER(PLAYER_ROLL_DICE, RollDice)

// The lucky draw (Spysies): a pointer stops on one of the cells. Some of them can be won any number of times (their
// Count is 0), so there is always one to draw.
static Ref<ResponseData> LuckyDraw(LocalServer& server, Player& player, const IntArrayRequest& req) {
  auto& cel = RequireRunningEvent(req.ValArray[0], Kind::Spysies);
  auto& cfg = cel.Config<SpysiesConfig>();
  TakeItems(player, cfg.CoinId, 1, Source::Cele_Spysies);
  auto state = EventState<PlayerSpysiesInfo>(player, cel);
  state->GotRewardCounts.resize(cfg.Rewards.size());
  WeightRandomSelector cells;
  for (int32_t i = 0; i < cfg.Rewards.Count(); ++i)
    cells.Add(Celebration_Spysies::IsExhausted(cfg, state, i) ? 0 : cfg.Rewards[i].Rate);
  auto rep = New<SpysiesRewardResponse>();
  rep->DrawIndex = cells.SelectIndexByWeight();
  state->CurrentIndex = rep->DrawIndex;
  ++state->GotRewardCounts[rep->DrawIndex];
  rep->CollectionList = GiveFixedReward(player, cfg.Rewards[rep->DrawIndex].RewardId, Source::Cele_Spysies);
  SaveEventState(server, player, cel, state);
  return rep;
}

// One request serves the lucky draw (Spysies) and the rewards for paying. It begins with the event's id; the rest is
// for that kind.
static auto Operate(LocalServer& server, Player& player, const IntArrayRequest& req) {
  auto cel = CelebrationManager::GetInfo(req.ValArray[0]);
  Require(bool(cel), ErrCode::CELEBRATION_NOT_EXIST);
  return cel->Type == Kind::Spysies ? LuckyDraw(server, player, req) : TopUpOperation(server, player, req);
}
ANSWER(PLAYER_CELEBRATION_OP, Operate)

// ---- festivals

static int32_t CountTickets(EventService& events) { return events.CarnivalTickets(); }
ANSWER_ANYBODY(PLAYER_GET_CARNIVAL_TICKET, CountTickets)

// The player gives a ticket. All together count, and at certain numbers of them everybody can claim a reward.
static int32_t AddTicket(EventService& events, Player& player) {
  constexpr int32_t kCrowd = 2000;                 // players who seem to follow each real one's example
  constexpr int32_t kMostTickets = 1'000'000'000;  // With this limit the sum never overflows.
  auto& carnival = RequireRunningEvent(Kind::Carnival).Config<CarnivalConfig>();
  int32_t& tickets = events.CarnivalTickets();
  bool isBarFull = tickets >= carnival.TargetTicketCount;  // A further ticket would open no reward.
  Require(DateTime::Now() <= carnival.TicketEndTime && !isBarFull, ErrCode::CELEBRATION_OUT_OF_TIME);
  Require(player.ExistCollection(CarnivalConfig::kTicketId), ErrCode::CARNIVAL_TICKET_NOT_ENOUGH);
  TakeItems(player, CarnivalConfig::kTicketId, 1, Source::CarnivalTicketCost);

  tickets = std::min(tickets + kCrowd * events.saved.ticketMultiple, kMostTickets);
  return tickets;
}
ANSWER(PLAYER_ADD_CARNIVAL_TICKET, AddTicket)

// The request names a reward by its index. It can be claimed once all players together have given enough tickets.
static auto ClaimCarnival(EventService& events, Player& player, const IntRequest& req) {
  auto& cel = RequireRunningEvent(Kind::Carnival);
  RequireClaimable(Celebration_Carnival::CalcProgresses(cel, player, events.CarnivalTickets()), req.Val);
  auto claimed = CelebrationUtils::GetCelebrationPlayerData<List<int32_t>>(player, cel.ID);
  claimed.push_back(req.Val);
  CelebrationUtils::SetCelebrationPlayerData(player, cel.ID, claimed);
  // The reply only lists what he has claimed so far. The reward itself comes by a push.
  auto& reward = cel.Config<CarnivalConfig>().Rewards[req.Val];
  events.server->Get<NewsService>().TellReward(player.Id, {{reward.CollectionId, reward.Amount}},
                                               Source::CarnivalTicketReward);
  return WithValue<IntArrayResponse>(claimed);
}
ANSWER(PLAYER_GET_CARNIVAL_REWARD, ClaimCarnival)

// By how much each ticket counts. Only the staff may ask for it.
static int32_t GetTicketMultiple(EventService& events, Player& player) {
  Require(player.IsGM);
  return events.saved.ticketMultiple;
}
ANSWER(PLAYER_GET_CARNIVAL_TICKET_MULTIPLE, GetTicketMultiple)

// Only the staff may change by how much each ticket counts.
static int32_t SetTicketMultiple(EventService& events, Player& player, const IntRequest& req) {
  Require(player.IsGM && req.Val >= 1 && req.Val <= 1000);
  events.saved.ticketMultiple = req.Val;
  return req.Val;
}
ANSWER(PLAYER_SET_CARNIVAL_TICKET_MULTIPLE, SetTicketMultiple)

// What a player owns for Christmas makes cheer. Levels of it bring rewards, and so does the whole at the end. The
// request begins with which of the two the player claims; for a level, its index is the third number. The second one
// isn't needed, as there is only one such event at a time.
static auto Christmas(LocalServer& server, Player& player, const IntArrayRequest& req) {
  bool isFinal = req.ValArray[0] == OperPlayerChristmas::Final;
  auto& cel = RequireRunningEvent(isFinal ? Kind::ChristmasEnd : Kind::Christmas);
  // A copy: if the request is refused below, what was set in it is lost.
  auto state = EventState<PlayerChristmasData>(player, cel);
  int32_t reward = 0;  // stays 0 when the player has too little cheer (FenWei)
  if (isFinal) {
    Require(!state->FinalRewardGot, ErrCode::PLAYER_CHRISTMAS_REWARD_GOT);
    state->FinalRewardGot = true;
    auto& cfg = cel.Config<ChristmasEndConfig>();
    int32_t points = Celebration_Christmas::CalcPlayerFenWei(player, cfg.Item2FenWei);
    for (auto& band : cfg.Rewards)
      if (band.FenWeiMin <= points && points <= band.FenWeiMax) reward = band.RewardId;
  } else {
    int32_t level = req.ValArray[2];
    Require(!state->RewardGot.contains(level), ErrCode::PLAYER_CHRISTMAS_REWARD_GOT);
    if (Celebration_Christmas::CalcProgresses(cel, player).CanClaim(level))
      reward = cel.Config<ChristmasConfig>().FenWeiRewards[level].RewardId;
    state->RewardGot.push_back(level);
  }

  Require(reward != 0, ErrCode::PLAYER_CHRISTMAS_FENWEI_NOT_ENOUGH);
  SaveEventState(server, player, cel, state);
  return RewardsReply(GiveFixedReward(player, reward, isFinal ? Source::Cele_ChristmasFinal : Source::Cele_Christmas));
}
ANSWER(PLAYER_CHRISTMAS_OP, Christmas)
