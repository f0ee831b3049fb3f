#include "server/payments.h"

#include "server/events.h"
#include "server/rewards.h"
#include "server/shop.h"
#include "shop/monthly_rewards.h"
#include "shop/promotion_gifts.h"

SERVICE(PaymentService)

using Source = DCSourceOperate;
using Gifts = PromotionGiftManager;

static constexpr int64_t kMinute = 60'000, kDay = 86'400'000;

// ---- promotion gifts

template <class Msg>
static void Tell(LocalServer& server, const Player& player, int32_t code, const auto& data) {
  auto msg = New<Msg>();
  msg->Data = data;
  server.PushTo(player.Id, code, msg);
}

// The normal gifts follow each other, each once he has played enough.
static bool OfferNormalGift(Player& player) {
  auto& state = *player.PromotionGiftNormal;
  auto next = Gifts::GetNextNormalProGift(state.LastBuyId);
  int32_t offered = next && player.DataEndCount >= next->GameCount ? next->Id : 0;
  return std::exchange(state.CurrentId, offered) != offered;
}

// Those of new heroes begin once for each player, when he has a name. One that began while the clock was ahead begins
// anew.
static bool OfferHeroGifts(PaymentService& payments, Player& player) {
  if (player.Name.empty()) return false;
  auto& active = player.PromotionGiftNewHero->Actives;
  bool hasChanged = false;
  for (auto& [id, gift] : Gifts::NewHeroProGifts) {
    int64_t end = LocalServer::Now() + gift.Minutes * kMinute;
    bool isNew = payments.saved.HeroGifts[player.Id].Add(id) && !active.contains(id);
    if (isNew || active.Get(id) > end) {
      active[id] = end;
      hasChanged = true;
    }
  }
  return hasChanged;
}

// Each rule draws one at its hour, but for its black days.
Map<int32_t, DateTime> PaymentService::DailyGifts(const Player& player) {
  Map<int32_t, DateTime> gifts = Empty;
  for (auto& [id, rule] : Gifts::DailyProRules) {
    int64_t hour = rule.RefreshHourUtc * 60 * kMinute, day = (LocalServer::Now() - hour) / kDay;
    auto since = DateTime::FromMilliseconds(day * kDay + hour);
    bool black = false, white = false;
    Gifts::IsBlackOrWhite(id, since, black, white);
    for (auto& [past, drawn] : Map(saved.DailyGifts))
      if (past < day - 1) saved.DailyGifts.erase(past);  // the rules' days begin at different hours
    auto& drawn = saved.DailyGifts[day];
    if (!drawn.contains(id)) drawn[id] = rule.Selector.SelectByWeight();
    auto gift = Gifts::GetDailyProGift(drawn[id]);
    if (gift && !black && player.Level >= gift->LevelMin && player.Level <= gift->LevelMax) gifts[gift->Id] = since;
  }
  return gifts;
}

// The lobby asks for them when it opens, which is the time to tell him what else is new in the shop.
static auto GetDailyGifts(PaymentService& payments, LocalServer& server, Player& player) {
  if (OfferNormalGift(player))
    Tell<PlayerPromotionGiftNormalMsg>(server, player, MsgType::PLAYER_PROMOTION_GIFT_NORMAL,
                                       player.PromotionGiftNormal);
  if (OfferHeroGifts(payments, player))
    Tell<PlayerPromotionGiftNewHeroMsg>(server, player, MsgType::PLAYER_PROMOTION_GIFT_NEWHERO,
                                        player.PromotionGiftNewHero);
  server.Get<ShopService>().TryUnlockBlackMarket(player);
  auto rep = New<DailyPromotionGiftListResponse>();
  rep->ActiveIds = payments.DailyGifts(player);
  return rep;
}
ANSWER(DAILYPROMOTIONGIFT_GETLIST, GetDailyGifts)
ANSWER(DAILYPROMOTIONGIFT_REFRESH, DoNothing)

static bool IsOnOffer(PaymentService& payments, const Player& player, const ProductInfo& product) {
  using enum PayRewardType;
  auto gift = Gifts::GetByProductId(product.ProductId);
  int64_t now = LocalServer::Now();
  switch (product.RewardType) {
    case PromotionGiftNormal:
      return gift->Id == player.PromotionGiftNormal->CurrentId;
    case PromotionGiftDaily:
      return player.PromotionGiftDaily->Buys.Get(gift->Id) <
             payments.DailyGifts(player).Get(gift->Id).TotalMilliseconds();
    case PromotionGiftNewHero:
      return player.PromotionGiftNewHero->CanBuy(gift->Id, now);
    case PromotionGiftOnce:
      return player.PromotionGiftOnce->CanBuy(gift->Id, now);
    case PromotionGiftLimitTime:
      return player.PromotionGiftLimitTime->CanBuy(*Gifts::GetLimitTimeProGift(gift->Id), now);
    case DailyPromotion:
      return TimeManager::CalcDaysUtc(TimeManager::ToDateTime(player.DailyPromotionLastBuyTime), DateTime::Now()) != 0;
    default:
      return true;
  }
}

// A normal gift brings the one-time gifts that name it.
void PaymentService::CountGift(Player& player, const ProductInfo& product) {
  using enum PayRewardType;
  int32_t id = Gifts::GetByProductId(product.ProductId)->Id;
  int64_t now = LocalServer::Now();
  auto& once = player.PromotionGiftOnce->Actives;
  if (product.RewardType == PromotionGiftNormal) {
    player.PromotionGiftNormal->LastBuyId = id;
    OfferNormalGift(player);
    for (auto& [next, gift] : Gifts::OnceProGifts)
      if (gift.NormalGiftId == id) once[next] = now + gift.Minutes * kMinute;
  }
  if (product.RewardType == PromotionGiftOnce) once.erase(id);
  if (product.RewardType == PromotionGiftDaily) player.PromotionGiftDaily->Buys[id] = now;
  if (product.RewardType == PromotionGiftNewHero) player.PromotionGiftNewHero->Actives.erase(id);
  if (product.RewardType == PromotionGiftLimitTime)
    player.PromotionGiftLimitTime->OnBuySuccess(*Gifts::GetLimitTimeProGift(id), now);

#define TELL(code, Kind)                                                                       \
  Tell<PlayerPromotionGift##Kind##Msg>(*server, player, MsgType::PLAYER_PROMOTION_GIFT_##code, \
                                       player.PromotionGift##Kind)
  TELL(NORMAL, Normal);
  TELL(ONCE, Once);
  TELL(DAILY, Daily);
  TELL(NEWHERO, NewHero);
  TELL(LIMIT_TIME, LimitTime);
#undef TELL
}

// ---- monthly cards

static void TellCards(LocalServer& server, const Player& player) {
  auto msg = New<PlayerMonthlyRewardInfoMsg>();
  for (auto& [id, card] : player.MonthlyRewardInfos) msg->MonthlyRewardInfo.push_back(card);
  server.PushTo(player.Id, MsgType::PLAYER_MONTHLY_REWARD_INFO, msg);
}

// A new one gives its first reward at once; what he has left uncollected of an old one stays his.
void PaymentService::ExtendCard(Player& player, const ProductInfo& product) {
  int64_t now = LocalServer::Now();
  auto& card = player.MonthlyRewardInfos[product.ProductId];
  if (!card || card->ExpireTime < now) {
    int32_t waiting = card ? MonthlyRewardUtils::CalcMissedMonthlyRewardNum(*card, now) : 0;
    card = New<MonthlyRewardInfo>();
    card->ProductId = product.ProductId;
    card->ExpireTime = card->LastReceiveTime = now;
    card->FirstRewardNum = waiting + 1;
  }
  card->ExpireTime += product.RewardDays * kDay;
  TellCards(*server, player);
}

static auto ReceiveMonthlyRewards(LocalServer& server, Call& call, Player& player) {
  Map<PlayerItemType, int32_t> due = Empty;
  for (auto& [id, card] : player.MonthlyRewardInfos) {
    if (int32_t days = MonthlyRewardUtils::CalcMissedMonthlyRewardNum(*card, LocalServer::Now()))
      for (auto& [type, amount] : ShopManager::GetProduct(id)->DailyReward) due[type] += amount * days;
    card->FirstRewardNum = 0;
    card->LastReceiveTime = LocalServer::Now();
  }
  if (int32_t gold = TakeMonthlyEventGift(server, player)) due[PlayerItemType::Money] += gold;
  player.AwardPlayerItem(due, Source::Buy);
  call.AfterReply([&] { TellCards(server, player); });  // the cat's bowl opens with the reply
  auto rep = New<MonthlyRewardReceiveResponse>();
  rep->AwardMsg = ShopService::ItemAmountsMsg(due, Source::Buy);
  return rep;
}
ANSWER(PLAYER_MONTHLY_REWARD_RECEIVE, ReceiveMonthlyRewards)

// ---- orders

static auto CreateOrder(PaymentService& payments, Player& player, const PlayerCreateOrderRequest& req) {
  auto product = ShopManager::GetProduct(req.ProductId);
  Require(product && product->Enable && (!product->OnlyForGM || player.IsGM) && IsOnOffer(payments, player, *product));
  return WithValue<StringResponse>(
      Format(R"({{"orderId":"local-{0}","productId":{1}}})", ++payments.saved.LastOrder, req.ProductId));
}
ANSWER(PLAYER_CREATE_PAY_ORDER, CreateOrder)

static void Present(LocalServer& server, int32_t playerId, int32_t giftId, const RewardRows& rewards) {
  auto msg = New<PlayerGiftMsg>();
  msg->GiftId = giftId;
  msg->CollectionList = rewards;
  server.PushTo(playerId, MsgType::PLAYER_RECIEVE_GIFT, msg);
}

void PaymentService::DeliverProduct(Player& player, int32_t productId) {
  auto& product = *ShopManager::GetProduct(productId);
  server->Get<ShopService>().GiveAndShow(player, product.Product, Source::Buy);
  player.PayAmount = Decimal::Parse(ToText(player.PayAmount.ToDouble() + product.Amount.ToDouble(), "F2"));
  server->PushTo(player.Id, MsgType::PLAYER_PAY_AMOUNT_UPDATE, WithValue<DecimalMsg>(player.PayAmount));
  CountTopUp(*server, player, static_cast<int32_t>(product.Amount.ToDouble()));
  if (auto rewards = GiveFixedReward(player, product.RewardId, Source::Buy); !rewards.empty())
    Present(*server, player.Id, 0, rewards);
  if (auto gift = GiftManager::GetGiftByType(GiftType::FirstChargeGift);
      gift && product.SetPay && !std::exchange(player.HasPay, true))
    Present(*server, player.Id, gift->Id, Give(player, gift->Collection, Source::FirstPay));
  if (Gifts::GetByProductId(productId)) CountGift(player, product);
  if (product.RewardType == PayRewardType::MonthlyCard) ExtendCard(player, product);
  if (product.RewardType == PayRewardType::DailyPromotion)
    server->PushTo(player.Id, MsgType::PLAYER_DAILYPROMOTION_BUYTIME_UPDATE,
                   WithValue<LongMsg>(player.DailyPromotionLastBuyTime = LocalServer::Now()));
}

// ---- adverts

// Each day's first login finds them fresh.
void PaymentService::PlayerConnecting(Player& player) {
  int64_t today = LocalServer::Now() / kDay;
  if (std::exchange(saved.AdDays[player.Id], today) == today) return;
  auto offer = [&](AdPlacement placement, AdRewardItemType type, int32_t amount) {
    auto& item = *(player.AdRewardDict[placement] = New<AdRewardItem>());
    item.Type = type;
    item.Amount = amount;
    item.LimitTimes = 3;
    item.Enable = true;
  };
  offer(AdPlacement::KeyPool, AdRewardItemType::KeyPool, 30);
  offer(AdPlacement::LobbyFlyer, AdRewardItemType::Money, 100);
}

// The client credits its own record.
static auto TakeAdNote(LocalServer& server, Player& player, const PlayerAdOperationRequest& req) {
  if (req.AdOperation == AdUserOperation::GivenReward) {
    auto item = player.AdRewardDict.Get(req.Placement);
    Require(item && item->Enable);
    player.AwardPlayerItem(item->Type == AdRewardItemType::KeyPool ? PlayerItemType::KeyPool : PlayerItemType::Money,
                           item->Amount, Source::RewardAd);
    item->IncreaseTimes(item->Type);
    item->Enable = item->GetTotalTimes() < item->LimitTimes;
    auto msg = New<PlayerUpdateAdRewardMsg>();
    msg->AdRewardDict[req.Placement] = item;
    server.PushTo(player.Id, MsgType::PLAYER_UPDATE_AD_REWARD, msg);
  }
  return New<PlayerAdOperationResponse>();
}
ANSWER(PLAYER_AD_OPERATION, TakeAdNote)
ANSWER(PLAYER_AD_INIT_ABTEST, DoNothing)
