#include "server/payments.h"

#include "core/json_utils.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/source_operate.h"
#include "server/events.h"
#include "server/news.h"
#include "server/shop.h"
#include "shop/monthly_rewards.h"
#include "shop/promotion_gifts.h"

SERVICE(PaymentService)

using Source = DCSourceOperate;
using Gifts = PromotionGiftManager;

static constexpr int64_t kMinute = 60'000;   // in ms
static constexpr int64_t kDay = 86'400'000;  // in ms

// ---- promotion gifts

// Sends the player's client what has changed of his offers. Each kind of them has its own message.
template <class Msg>
static void SendOffers(LocalServer& server, const Player& player, int32_t code, const auto& data) {
  auto msg = New<Msg>();
  msg->Data = data;
  server.PushTo(player.Id, code, msg);
}

// Offers the next of the normal gifts. They follow each other, each after some more matches. Returns whether the
// offer has changed.
static bool OfferNormalGift(Player& player) {
  auto& state = *player.PromotionGiftNormal;
  auto next = Gifts::GetNextNormalProGift(state.LastBuyId);
  int32_t offered = next && player.DataEndCount >= next->GameCount ? next->Id : 0;
  int32_t lastOffered = std::exchange(state.CurrentId, offered);
  return offered != lastOffered;
}

// Offers the gifts of new heroes. Each begins once for each player, when he has a name. One that began while the clock
// was ahead begins anew. Returns whether the offers have changed.
static bool OfferHeroGifts(PaymentService& payments, Player& player) {
  if (player.Name.empty()) return false;
  auto& active = player.PromotionGiftNewHero->Actives;
  bool hasChanged = false;
  for (auto& [id, gift] : Gifts::NewHeroProGifts) {
    int64_t end = LocalServer::Now() + gift.Minutes * kMinute;
    if (player.ExistCollection(gift.HeroId, CollectionType::Character)) {
      // Usually NoteNewItem has ended the offer when he got the hero, unless the gift still had another hero then.
      hasChanged |= active.contains(id);
      active.erase(id);
      continue;
    }
    // Gifts that began before `HeroGifts` was kept are active without standing there. They go on.
    bool isNew = payments.saved.HeroGifts[player.Id].Add(id) && !active.contains(id);
    if (isNew || active.Get(id) > end) {
      active[id] = end;
      hasChanged = true;
    }
  }
  return hasChanged;
}

// The gift of a new hero is no longer offered to who has got the hero otherwise.
void PaymentService::NoteNewItem(Player& player, int32_t /*index*/, const CollectionInfo& item, int32_t /*count*/) {
  auto& active = player.PromotionGiftNewHero->Actives;
  for (auto& [id, gift] : Gifts::NewHeroProGifts) {
    if (gift.HeroId != item.Id || !active.contains(id)) continue;
    active.erase(id);
    SendOffers<PlayerPromotionGiftNewHeroMsg>(*server, player, MsgType::PLAYER_PROMOTION_GIFT_NEWHERO,
                                              player.PromotionGiftNewHero);
  }
}

// Each rule draws a gift every day at its own hour, except on its black days. This server pays no attention to the days
// and the white dates that the tables also have.
Map<int32_t, DateTime> PaymentService::DailyGifts(const Player& player) {
  // The rules' days begin at different hours, so some may still be in the day before.
  int64_t firstDayInUse = LocalServer::Now() / kDay - 1;
  for (auto& [day, drawn] : Map(saved.DailyGifts))  // a copy, as entries are erased
    if (day < firstDayInUse) saved.DailyGifts.erase(day);

  Map<int32_t, DateTime> gifts = Empty;
  for (auto& [id, rule] : Gifts::DailyProRules) {
    int64_t timeOfDay = rule.RefreshHourUtc * 60 * kMinute;
    int64_t day = (LocalServer::Now() - timeOfDay) / kDay;
    auto since = DateTime::FromMilliseconds(day * kDay + timeOfDay);
    bool isBlack = false;
    bool isWhite = false;
    Gifts::IsBlackOrWhite(id, since, isBlack, isWhite);

    auto& drawn = saved.DailyGifts[day];
    if (!drawn.contains(id)) drawn[id] = rule.Selector.SelectByWeight();
    auto gift = Gifts::GetDailyProGift(drawn[id]);
    bool fitsLevel = gift && player.Level >= gift->LevelMin && player.Level <= gift->LevelMax;
    if (fitsLevel && !isBlack) gifts[gift->Id] = since;
  }
  return gifts;
}

// The client asks for these gifts when its lobby opens. That is also the time to tell the player what else is new in
// the shop.
static auto GetDailyGifts(PaymentService& payments, LocalServer& server, Player& player) {
  if (OfferNormalGift(player))
    SendOffers<PlayerPromotionGiftNormalMsg>(server, player, MsgType::PLAYER_PROMOTION_GIFT_NORMAL,
                                             player.PromotionGiftNormal);
  if (OfferHeroGifts(payments, player))
    SendOffers<PlayerPromotionGiftNewHeroMsg>(server, player, MsgType::PLAYER_PROMOTION_GIFT_NEWHERO,
                                              player.PromotionGiftNewHero);
  server.Get<ShopService>().TryUnlockBlackMarket(player);
  auto rep = New<DailyPromotionGiftListResponse>();
  rep->ActiveIds = payments.DailyGifts(player);
  return rep;
}
ANSWER(DAILYPROMOTIONGIFT_GETLIST, GetDailyGifts)
ANSWER(DAILYPROMOTIONGIFT_REFRESH, DoNothing)

// Whether the player may order the product now. PromotionGiftDaily are the Daily Deals, which change from day to day.
// DailyPromotion is a product of the shop that each player can buy once a day. All that is neither this nor a gift is
// always on offer.
static bool IsOnOffer(PaymentService& payments, const Player& player, const ProductInfo& product) {
  using enum PayRewardType;
  auto gift = Gifts::GetByProductId(product.ProductId);
  int64_t now = LocalServer::Now();
  switch (product.RewardType) {
    case PromotionGiftNormal:
      return gift->Id == player.PromotionGiftNormal->CurrentId;
    case PromotionGiftDaily:
      // Whether he hasn't bought it since it came. One that isn't among today's gifts is never on offer.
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

// Notes that the player has bought a gift, so that it is no longer offered. A normal gift brings the one-time gifts
// that name it.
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

// One purchase can change the offers of several kinds, so the client gets them all.
#define SEND_OFFERS(code, Kind)                                                                      \
  SendOffers<PlayerPromotionGift##Kind##Msg>(*server, player, MsgType::PLAYER_PROMOTION_GIFT_##code, \
                                             player.PromotionGift##Kind)
  SEND_OFFERS(NORMAL, Normal);
  SEND_OFFERS(ONCE, Once);
  SEND_OFFERS(DAILY, Daily);
  SEND_OFFERS(NEWHERO, NewHero);
  SEND_OFFERS(LIMIT_TIME, LimitTime);
#undef SEND_OFFERS
}

// ---- monthly cards

static void SendCards(LocalServer& server, const Player& player) {
  auto msg = New<PlayerMonthlyRewardInfoMsg>();
  for (auto& [id, card] : player.MonthlyRewardInfos) msg->MonthlyRewardInfo.push_back(card);
  server.PushTo(player.Id, MsgType::PLAYER_MONTHLY_REWARD_INFO, msg);
}

// A card that has run out stays until its last reward is collected. Then it must go: an event has free gifts, but only
// for players without a card.
static void DropSpentCards(Player& player) {
  int64_t now = LocalServer::Now();
  for (auto& [id, card] : Map(player.MonthlyRewardInfos))  // a copy, as entries are erased
    if (card->ExpireTime <= now && MonthlyRewardUtils::CalcMissedMonthlyRewardNum(*card, now) == 0)
      player.MonthlyRewardInfos.erase(id);
}

// A new card gives its first reward at once. What the player hasn't collected of an expired one is added to that.
void PaymentService::ExtendCard(Player& player, const ProductInfo& product) {
  int64_t now = LocalServer::Now();
  auto& card = player.MonthlyRewardInfos[product.ProductId];
  if (!card || card->ExpireTime < now) {
    int32_t waiting = card ? MonthlyRewardUtils::CalcMissedMonthlyRewardNum(*card, now) : 0;
    card = New<MonthlyRewardInfo>();
    card->ProductId = product.ProductId;
    card->ExpireTime = now;  // The paid days are added below.
    card->LastReceiveTime = now;
    card->FirstRewardNum = waiting + 1;
  }
  card->ExpireTime += product.RewardDays * kDay;
  SendCards(*server, player);
}

// Each card that the player has bought gives something a day. He gets what he hasn't collected yet of all of them.
static auto ReceiveMonthlyRewards(LocalServer& server, Call& call, Player& player) {
  Map<PlayerItemType, int32_t> due = Empty;
  for (auto& [id, card] : player.MonthlyRewardInfos) {
    if (int32_t days = MonthlyRewardUtils::CalcMissedMonthlyRewardNum(*card, LocalServer::Now()))
      for (auto& [type, amount] : ShopManager::GetProduct(id)->DailyReward) due[type] += amount * days;
    card->FirstRewardNum = 0;  // `days` has counted these rewards.
    card->LastReceiveTime = LocalServer::Now();
  }
  DropSpentCards(player);
  int32_t eventGold = TakeMonthlyEventGift(server, player);
  if (eventGold > 0) due[PlayerItemType::Money] += eventGold;
  player.AwardPlayerItem(due, Source::Buy);
  call.AfterReply([&] { SendCards(server, player); });  // The client's window first shows the reply.
  auto rep = New<MonthlyRewardReceiveResponse>();
  rep->AwardMsg = ShopService::ItemAmountsMsg(due, Source::Buy);
  return rep;
}
ANSWER(PLAYER_MONTHLY_REWARD_RECEIVE, ReceiveMonthlyRewards)

// ---- orders

// The reply is the text that the client hands to the publisher's payment service.
static auto CreateOrder(PaymentService& payments, Player& player, const PlayerCreateOrderRequest& req) {
  auto product = ShopManager::GetProduct(req.ProductId);
  Require(product && product->Enable && (!product->OnlyForGM || player.IsGM) && IsOnOffer(payments, player, *product));
  ++payments.saved.LastOrder;
  auto order = New<PayOrder>();
  order->OrderId = Format("local-{0}", payments.saved.LastOrder);
  order->PayType = PayType::test;  // By this the client knows that nothing is charged (OrvellSdkDefault::Pay).
  order->Amount = product->Amount;
  order->PlayerId = player.Id;
  order->ProdectId = req.ProductId;
  constexpr size_t kMostOrders = 20;  // of a player; an earlier one that he hasn't paid by then is void
  auto& orders = payments.saved.Orders[player.Id];
  if (orders.size() >= kMostOrders) orders.erase(orders.begin());
  orders.push_back(order);
  return WithValue<StringResponse>(JsonUtils::ToJson(order));
}
ANSWER(PLAYER_CREATE_PAY_ORDER, CreateOrder)

// The player has paid an order, which for a test means that he has agreed to it. The client sends the receipt again
// until it knows that it has arrived, so the order may be delivered already. One whose offer has ended meanwhile is
// delivered, too.
static void TakeReceipt(PaymentService& payments, Player& player, const PlayerCheckiOSIAPRequest& req) {
  auto& orders = payments.saved.Orders[player.Id];
  auto order = std::ranges::find(orders, req.OrderId, [](auto& own) { return own->OrderId; });
  Require(order != orders.end(), ErrCode::ORDER_NOT_EXIST);
  if ((*order)->State == OrderState::Finish) return;
  (*order)->State = OrderState::Finish;
  payments.DeliverProduct(player, (*order)->ProdectId);
}
ANSWER(PLAYER_CHECK_IOS_IAP, TakeReceipt)

static void AddItems(Reward& items, const Reward& more) {
  for (auto& [id, count] : more) items[id] += count;
}

void PaymentService::DeliverProduct(Player& player, int32_t productId) {
  auto& product = *ShopManager::GetProduct(productId);
  // "F2" rounds the sum to cents.
  player.PayAmount = Decimal::Parse(ToText(player.PayAmount.ToDouble() + product.Amount.ToDouble(), "F2"));
  server->PushTo(player.Id, MsgType::PLAYER_PAY_AMOUNT_UPDATE, WithValue<DecimalMsg>(player.PayAmount));
  CountTopUp(*server, player, static_cast<int32_t>(product.Amount.ToDouble()));  // Some events reward paying.

  // `Product` holds nothing but currencies. Items come with the reward that `RewardId` names.
  Reward items = Empty;
  for (auto& [currency, amount] : product.Product) items[static_cast<int32_t>(currency)] += amount;
  if (auto reward = RewardConfigManager::GetReward(product.RewardId)) AddItems(items, *reward);

  // The banner in the shop promises the first gift for this sum.
  constexpr double kFirstGiftAmount = 6;
  auto firstGift = GiftManager::GetGiftByType(GiftType::FirstChargeGift);
  // All that he has paid counts, but only a product with SetPay can bring the gift.
  bool hasPaidEnough = product.SetPay && player.PayAmount.ToDouble() >= kFirstGiftAmount;
  bool bringsFirstGift = firstGift && hasPaidEnough && !player.HasPay;
  if (bringsFirstGift) {
    player.HasPay = true;
    AddItems(items, firstGift->Collection);
  }

  // The client shows all of it in one window. So it is plain what has brought the gift.
  auto& news = server->Get<NewsService>();
  if (bringsFirstGift) {
    auto msg = New<PlayerGiftMsg>();
    msg->GiftId = firstGift->Id;  // By this the client knows that the player has paid now.
    news.Tell(player.Id, MsgType::PLAYER_RECIEVE_GIFT, msg, items, Source::FirstPay);
  } else {
    news.TellReward(player.Id, items, Source::Buy);
  }

  if (Gifts::GetByProductId(productId)) CountGift(player, product);
  if (product.RewardType == PayRewardType::MonthlyCard) ExtendCard(player, product);
  if (product.RewardType == PayRewardType::DailyPromotion) {
    player.DailyPromotionLastBuyTime = LocalServer::Now();
    server->PushTo(player.Id, MsgType::PLAYER_DAILYPROMOTION_BUYTIME_UPDATE,
                   WithValue<LongMsg>(player.DailyPromotionLastBuyTime));
  }
}

// ---- coming

void PaymentService::PlayerConnecting(Player& player) {
  player.OnCollectionActive.Add(this, &PaymentService::NoteNewItem);  // in place of the last login's listener
  DropSpentCards(player);
  OfferAdverts(player);
}

// ---- adverts

// The first login of a day brings back the adverts that a player can watch.
void PaymentService::OfferAdverts(Player& player) {
  int64_t today = LocalServer::Today();
  int64_t lastDay = std::exchange(saved.AdDays[player.Id], today);
  if (lastDay == today) return;
  auto offer = [&](AdPlacement placement, AdRewardItemType type, int32_t amount) {
    auto item = New<AdRewardItem>();
    item->Type = type;
    item->Amount = amount;
    item->LimitTimes = 3;  // a day
    item->Enable = true;
    player.AdRewardDict[placement] = item;
  };
  offer(AdPlacement::KeyPool, AdRewardItemType::KeyPool, 30);
  offer(AdPlacement::LobbyFlyer, AdRewardItemType::Money, 100);
}

// The client reports what its player does with an advert. Once this is accepted, it adds the reward to its own record
// by itself. So the reward is only entered here, and not announced.
static auto TakeAdReport(LocalServer& server, Player& player, const PlayerAdOperationRequest& req) {
  if (req.AdOperation == AdUserOperation::GivenReward) {
    auto item = player.AdRewardDict.Get(req.Placement);
    Require(item && item->Enable);
    player.AwardPlayerItem(item->Type == AdRewardItemType::KeyPool ? PlayerItemType::KeyPool : PlayerItemType::Money,
                           item->Amount, Source::RewardAd);
    item->IncreaseTimes(item->Type);  // how often he has watched it today
    item->Enable = item->GetTotalTimes() < item->LimitTimes;
    auto msg = New<PlayerUpdateAdRewardMsg>();
    msg->AdRewardDict[req.Placement] = item;
    server.PushTo(player.Id, MsgType::PLAYER_UPDATE_AD_REWARD, msg);
  }
  return New<PlayerAdOperationResponse>();
}
ANSWER(PLAYER_AD_OPERATION, TakeAdReport)
ANSWER(PLAYER_AD_INIT_ABTEST, DoNothing)
