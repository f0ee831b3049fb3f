#include "server/shop.h"

#include "battle/modes/boss_manager.h"
#include "collection/item_state.h"
#include "collection/item_tables.h"
#include "core/schedule.h"
#include "model/formula.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/source_operate.h"
#include "server/events.h"
#include "server/game/game_service.h"
#include "server/news.h"
#include "server/rewards.h"
#include "shop/chest_manager.h"
#include "shop/coupon_manager.h"
#include "shop/daily_products.h"
#include "shop/shop_manager.h"

SERVICE(ShopService)

using Source = DCSourceOperate;
using Items = Map<PlayerItemType, int32_t>;

static constexpr int64_t kDay = 86'400'000;  // in ms

static void Append(RewardRows& rewards, const RewardRows& more) {
  rewards.insert(rewards.end(), more.begin(), more.end());
}

Ref<PlayerAwardItemMsg> ShopService::ItemAmountsMsg(const Items& items, Source source) {
  auto msg = New<PlayerAwardItemMsg>();
  msg->AwardDict = items;
  msg->SourceOperate = source;
  return msg;
}

void ShopService::SendCost(const Player& player, PlayerItemType currency, int32_t amount, Source source) {
  if (amount > 0) server->PushTo(player.Id, MsgType::PLAYER_COST, ItemAmountsMsg({{currency, amount}}, source));
}

// ---- what a player starts with, and what each day brings

void ShopService::PlayerCreated(Player& player) {
  // The pool holds so many keys now, and fills from this time on.
  player.KeyPoolUpdateValue = 180;
  player.KeyPoolUpdateTime = LocalServer::Now();
  bool isNewcomer = player.Name.empty();
  if (isNewcomer) return;
  // The server also makes players who start as if they had played for a while.
  player.ItemDict[PlayerItemType::Key] = 130;
  player.ItemDict[PlayerItemType::BlackCoin] = 120;
  player.ItemDict[PlayerItemType::Medal] = Const::CHEST_NEED_MEDAL;  // enough to open one medal chest
  player.UnlockBlackMarket = true;
}

// Gives the medal chests that have fallen due, one a day, and returns how many. A newcomer begins with one.
int32_t ShopService::GiveDueChests(Player& player) {
  int64_t now = LocalServer::Now();
  int64_t due = saved.NextChest.Get(player.Id, now);
  if (now < due) return 0;
  ScheduleDate schedule(ScheduleRule::InDay, Const::DAILY_REWARD_SCHEDULE[0]);  // the only time of day in that list
  saved.NextChest[player.Id] = schedule.Next(DateTime::Now()).TotalMilliseconds();
  auto chests = static_cast<int32_t>(1 + (now - due) / kDay);
  player.AwardPlayerItem(PlayerItemType::Chest, chests, Source::RewardChest);
  return chests;
}

void ShopService::PlayerConnecting(Player& player) {
  GiveDueChests(player);  // His client learns of them by his record, which it gets next.
  // The player may not have heard that the black market has opened for him. His next lobby opens it again, with its
  // window.
  if (server->Get<NewsService>().TakeBack(player.Id, MsgType::PLAYER_UNLOCK_BLACK_MARKET))
    player.UnlockBlackMarket = false;
}

void ShopService::TryUnlockBlackMarket(const Player& player) {
  constexpr int64_t kTimeUntilLobbyIsReady = 3000;  // ms
  // The market opens with its first slot.
  bool isHighEnough = player.Level >= DailyProductManager::GetUnlockLevel("BlackMarket", /*index=*/0);
  if (!player.UnlockBlackMarket && isHighEnough) myUnlocks[player.Id] = LocalServer::Now() + kTimeUntilLobbyIsReady;
}

void ShopService::Step() {
  // Opens the black market. Who has left the lobby meanwhile must wait for his next one, which calls
  // TryUnlockBlackMarket again.
  for (auto [id, due] : Map(myUnlocks)) {  // a copy, as entries are erased
    if (LocalServer::Now() < due) continue;
    myUnlocks.erase(id);
    auto& games = server->Get<GameService>();
    auto& player = server->GetPlayerToChange(id);
    bool isInLobby = server->HasLiveLink(id) && !games.MatchOf(id) && !games.WatchedBy(id);
    if (!isInLobby || player.UnlockBlackMarket) continue;
    player.UnlockBlackMarket = true;
    server->Get<NewsService>().Tell(id, MsgType::PLAYER_UNLOCK_BLACK_MARKET);
  }

  // Chests that fall due while their players are online.
  for (auto& [id, due] : saved.NextChest) {
    if (LocalServer::Now() < due || !server->IsOnline(id)) continue;
    auto msg = New<PlayerRewardChestMsg>();
    msg->Chest = GiveDueChests(server->GetPlayerToChange(id));
    server->PushTo(id, MsgType::PLAYER_REWARD_CHEST, msg);
  }
}

// ---- prices

// Adds an activity that always runs. `data` is JSON, whose form depends on the type.
static ActivityData& AddActivity(ActivityUtil::Activities& all, ActivityType type, const Text& banner,
                                 const Text& data) {
  auto& activity = *all.emplace_back(New<ActivityData>());
  activity.Id = all.Count();
  activity.ActivityTypeCode = static_cast<int32_t>(type);
  activity.StartTime = DateTime::Of(2020, 1, 1);
  activity.EndTime = DateTime::Of(2100, 1, 1);
  activity.BannerName = banner;
  activity.WindowName = "";
  activity.Data = data;
  activity.Init();
  return activity;
}

// Some seasonal events lower the price of a hero.
static void AddHeroSales(ActivityUtil::Activities& all) {
  for (auto& [id, event] : CelebrationManager::GetAll()) {
    auto sale = event->FindConfig<ZHSDiscountConfig>();
    if (!sale) continue;
    Text discount = Format(R"({{"{0}": {{"Diamond": 0.8}} }})", sale->CharacterId);
    auto& cheaper = AddActivity(all, ActivityType::Discount, "", discount);
    cheaper.StartTime = event->StartTime;
    cheaper.EndTime = event->EndTime;
  }
}

// Around each New Year all that costs gold is cheaper, except the bosses' tickets.
static void AddNewYearSales(ActivityUtil::Activities& all) {
  std::string tickets;
  for (auto& [id, boss] : BossManager::All()) tickets += (tickets.empty() ? "" : ", ") + std::to_string(boss.TicketId);
  Text discount = Format(R"({{"DiscountDict": {{"Money": 0.9}}, "BlackList": [{0}]}})", tickets);
  constexpr int32_t kFirstYear = 2026;
  constexpr int32_t kLastYear = 2046;
  for (int32_t year = kFirstYear; year <= kLastYear; ++year) {
    auto& sale = AddActivity(all, ActivityType::AllDiscount, "", discount);
    sale.StartTime = DateTime::Of(year, 12, 27);
    sale.EndTime = DateTime::Of(year + 1, 1, 3);
  }
}

const ActivityUtil::Activities& ShopService::Activities() {
  static const auto activities = [] {
    ActivityUtil::Activities all;
    // By item: which part of its price it costs.
    AddActivity(all, ActivityType::Discount, "",
                R"({"2030": {"Diamond": 0.75}, "34020": {"Diamond": 0.5}, "34021": {"Diamond": 0.8}})");
    AddHeroSales(all);
    AddNewYearSales(all);
    AddActivity(all, ActivityType::Banner, "PayBanner", "");
    // Package 1 stands in the shop as a banner, and opens as a window at each login.
    AddActivity(all, ActivityType::CollectionPackage, "StarterPackage", "[1]");
    AddActivity(all, ActivityType::CollectionPackage, "", "[1]").WindowName = "StarterPackagePanel";
    return all;
  }();
  return activities;
}

// An activity with a window opens it at each login. Only beginners are shown those, and not before the lobby shows its
// first offers (Gifts.json).
static auto GetActivities(Player& player) {
  constexpr int32_t kAdvancedLevel = 10;
  constexpr int32_t kMatchesBeforeOffers = 8;
  bool getsWindows = player.DataEndCount >= kMatchesBeforeOffers && player.Level < kAdvancedLevel;
  auto rep = New<ActivityGetResponse>();
  for (auto& activity : ShopService::Activities()) {
    bool hasWindow = !activity->WindowName.empty();
    if (!hasWindow || getsWindows) rep->Activities.push_back(activity);
  }
  return rep;
}
ANSWER(PLAYER_GET_ACTIVITY, GetActivities)

int32_t ShopService::ChargeForItem(Player& player, const CollectionInfo& item, int32_t count, PlayerItemType currency,
                                   int32_t couponIndex, Source source) {
  Require(item.HasPrice(currency), ErrCode::PLAYER_COLLECTION_CANNOT_ACTIVE);
  int64_t full = int64_t{ActivityUtil::GetPrice(item.Id, currency, Activities(), DateTime::Now())} * count;
  auto price = static_cast<int32_t>(std::min<int64_t>(full, INT32_MAX));
  if (couponIndex >= 1) {
    auto entry = player.GetCollectionData(couponIndex);
    auto coupon = entry && !entry->IsExpired() ? CouponManager::GetInfo(entry->Id) : nullptr;
    Require(bool(coupon), ErrCode::PLAYER_COLLECTION_NOT_OWN);
    RequireNoError(coupon->CanUse(item, currency, price));
    int32_t priceWithCoupon = coupon->Discount(price);  // below 0 when the coupon is worth more
    price = std::max(0, priceWithCoupon);
  }
  TakeCurrency(player, currency, price, source);
  if (couponIndex >= 1) player.RemoveCollectionByIndex(couponIndex, /*count=*/1, Source::CouponUseCost);
  return price;
}

// ---- chests

// Whether the player has all items of the price, so many times.
static bool CanPay(const Player& player, const Reward& cost, int32_t times) {
  return std::ranges::all_of(
      cost, [&](auto& entry) { return player.GetCollectionAmount(entry.first) >= entry.second * times; });
}

static void Add(Reward& sum, const Reward& more) {
  for (auto& [id, count] : more) sum[id] += count;
}

// What is in a chest this time. Several of its rules may draw gold, which is then one sum, but none draws an item
// again.
static Reward DrawContent(Player& player, const ChestInfo& chest) {
  Reward content = Empty;
  for (int32_t rule : chest.RewardRules) Add(content, DrawReward(player, rule, content));
  if (auto fixed = RewardConfigManager::GetReward(chest.RewardConfig)) Add(content, *fixed);
  return content;
}

// Gives the content of a chest so many times. The client shows how many draws are left until some rewards are sure, so
// it is told the counts.
static RewardRows GiveContent(LocalServer& server, Player& player, const ChestInfo& chest, int32_t times) {
  RewardRows rewards = Empty;
  for (int32_t i = 0; i < times; ++i) {
    Append(rewards, Give(player, DrawContent(player, chest), Source::ChestAward));
    Append(rewards, GiveChestExtras(server, player, chest.Id));  // what seasonal events add
  }

  auto tell = [&](int32_t code, int32_t rule, const Map<Text, int32_t>& counts) {
    auto msg = New<PlayerRewardTimesUpdateMsg>();
    msg->RuleId = rule;
    msg->TimeDict = counts;
    server.PushTo(player.Id, code, msg);
  };
  // `RewardTimes` counts how often the player has got each sure reward, `RewardAtTimes` his draws since the last time.
  for (int32_t rule : chest.RewardRules) {
    tell(MsgType::PLAYER_REWARD_TIMES_UPDATE, rule, player.RewardTimes.Get(rule));
    tell(MsgType::PLAYER_REWARD_AT_TIMES_UPDATE, rule, player.RewardAtTimes.Get(rule));
  }
  return rewards;
}

// The request names a chest, and in the shop also how many times to open it. There are three kinds: those of the shop
// are items that the player pays for as he opens them, others he owns already, and the lobby has two that are no items.
static auto OpenChest(LocalServer& server, Player& player, const IntArrayRequest& req) {
  constexpr int32_t kMostAtOnce = 10;
  auto chest = ChestManager::GetChestInfo(req.ValArray[0]);
  bool isFromShop = req.ValArray.size() > 1;
  int32_t times = isFromShop ? req.ValArray[1] : 1;
  Require(chest && times >= 1 && times <= kMostAtOnce);
  auto item = CollectionManager::GetCollectionInfo(chest->Id);
  bool isItem = item && item->CollectionType == CollectionType::Chest;

  auto rep = New<PlayerOpenChestResponse>();
  bool ownsIt = isItem && !isFromShop;
  if (ownsIt) {
    rep->CostChest = chest->Id;
    TakeItems(player, chest->Id, /*count=*/1, Source::OpenChest);
  } else {
    Require(chest->OpenByCost && CanPay(player, chest->Cost, times), ErrCode::PLAYER_COLLECTION_NOT_ENOUGH);
    // The lobby's key chest opens as often as the player's keys allow.
    bool isKeyChest = !isItem && chest->Cost.contains(static_cast<int32_t>(PlayerItemType::Key));
    while (isKeyChest && times < kMostAtOnce && CanPay(player, chest->Cost, times + 1)) ++times;
    for (auto& [id, amount] : chest->Cost) {
      rep->CostDict[id] = amount * times;
      TakeItems(player, id, amount * times, Source::OpenChest);
    }
  }
  rep->RewardList = GiveContent(server, player, *chest, times);
  return rep;
}
ANSWER(PLAYER_OPEN_CHEST, OpenChest)

static auto BuyChest(Player& player, const IntRequest& req) {
  auto offer = ShopManager::GetChestProduct(req.Val);
  Require(bool(offer));
  Require(CanPay(player, offer->Cost, /*times=*/1), ErrCode::PLAYER_COLLECTION_NOT_ENOUGH);
  for (auto& [id, amount] : offer->Cost) TakeItems(player, id, amount, Source::BuyChest);
  // Money or essences come with the chest. The client books these by itself, so the reply doesn't list them.
  player.AwardPlayerItem(offer->Bonus(), Source::BuyChest);
  return RewardsReply(Give(player, {{offer->ChestId, 1}}, Source::BuyChest));
}
ANSWER(PLAYER_BUY_CHEST, BuyChest)

// ---- for diamonds

// A package costs only what the player doesn't have yet. Its prices are for each item with all its pieces. TakeCurrency
// refuses who can't pay.
static auto BuyPackage(Player& player, const IntRequest& req) {
  auto package = CollectionPackageManager::GetInfo(req.Val);
  Require(bool(package));
  Reward lacking;
  int32_t price = 0;
  for (auto& [id, count] : package->Collections) {
    if (ItemState::CanReceive(player, *CollectionManager::GetCollectionInfo(id))) {
      lacking[id] = count;
      price += package->Price.Get(id);
    }
  }
  Require(!lacking.empty(), ErrCode::PLAYER_COLLECTION_ACTIVE_DUPLICATE);
  TakeCurrency(player, package->PriceType, price, Source::Buy);
  return RewardsReply(Give(player, lacking, Source::Buy));
}
ANSWER(PLAYER_BUY_COLLECTION_PACKAGE, BuyPackage)

static void TakeDiamonds(ShopService& shop, Player& player, int32_t price) {
  TakeCurrency(player, PlayerItemType::Diamond, price, Source::Buy);
  // The client subtracts the price of a chest or a package by itself, but not that of what is paid for here.
  shop.SendCost(player, PlayerItemType::Diamond, price, Source::Buy);
}

// The client books the gold by a push, and lets it fly into its counter without a window. The reply lists the gold only
// for NewsService: if the link breaks before the reply arrives, that tells the player of it in a window.
static auto BuyMoney(ShopService& shop, Player& player, const IntRequest& req) {
  auto offer = ShopManager::GetMoneyProduct(req.Val);
  Require(bool(offer));
  TakeDiamonds(shop, player, offer->DiamondCost);
  Reward gold;
  for (auto& [type, amount] : offer->Product) gold[static_cast<int32_t>(type)] = amount;
  return RewardsReply(GiveByPush(*shop.server, player, gold, Source::Buy));
}
ANSWER(PLAYER_BUY_MONEY, BuyMoney)

// ---- the key pool

static void TellKeyPool(LocalServer& server, const Player& player) {
  auto msg = New<PlayerKeyPoolUpdateMsg>();
  msg->KeyPoolUpdateValue = player.KeyPoolUpdateValue;
  msg->KeyPoolUpdateTime = player.KeyPoolUpdateTime;
  msg->KeyPoolBuyTimes = player.KeyPoolBuyTimes;
  msg->KeyPoolLastBuyTime = player.KeyPoolLastBuyTime;
  server.PushTo(player.Id, MsgType::PLAYER_KEY_POOL_UPDATE, msg);
}

int32_t ShopService::TakeFromKeyPool(Player& player, int32_t earned) {
  // The pool adds so many times what the match has earned, or all that it still holds.
  int32_t drawn = std::min(earned * Const::KEY_POOL_AWARD_TIMES, player.PlayerItemGet(PlayerItemType::KeyPool));
  if (drawn < 1 || player.Key() >= Const::KEY_NO_GAIN) return 0;  // Whoever has so many keys gains no more.
  player.MinusKeyPool(drawn);
  TellKeyPool(*server, player);
  return drawn;
}

static void BuyKeyPool(ShopService& shop, Player& player) {
  int32_t bought = player.KeyPoolBuyTimesToday();
  Require(bought < Formula::BUY_KEY_POOL_TIMES);
  TakeDiamonds(shop, player, Formula::BUY_KEY_POOL_COST);
  player.AddKeyPool(Formula::BUY_KEY_POOL_AMOUNT);
  player.SetKeyPoolBuyTimesToday(bought + 1);
  TellKeyPool(*shop.server, player);
}
ANSWER(PLAYER_BUY_KEY_POOL, BuyKeyPool)

// ---- daily products

using Slots = Map<int32_t, List<int32_t>>;  // by slot: the item's id and its count

// Draws a product by the slot's rule. The slot stays empty when that gives nothing which the player can use and pay
// for, and which isn't in another slot already.
static void TryFill(Player& player, Slots& slots, int32_t slot, const SlotRule& rule) {
  for (auto& [id, count] : DrawReward(player, rule.RewardRule)) {
    bool isElsewhere = std::ranges::any_of(slots, [id = id](auto& other) { return other.second[0] == id; });
    auto& item = *CollectionManager::GetCollectionInfo(id);
    bool hasPrice = item.HasPrice(rule.CurrencyOf(id));
    if (!isElsewhere && hasPrice && DailyProductManager::IsOnSaleTo(player, item)) slots[slot] = {id, count};
  }
}

// Fills the empty slots that are open to the player.
static void Stock(Player& player, const Text& type) {
  constexpr int kTries = 20;  // for each slot, as a draw may give nothing that fits
  auto& slots = player.DailyProduct[type];
  int32_t slotCount = DailyProductManager::GetMaxSlotsByLevel(type, player.Level, DateTime::Now());
  for (int32_t slot = 0; slot < slotCount; ++slot) {
    auto rule = DailyProductManager::GetSlotConfig(type, slot, DateTime::Now());
    if (!rule || rule->AlwaysSell) continue;  // What is always sold stands in the table.
    for (int i = 0; i < kTries && !slots.contains(slot); ++i) TryFill(player, slots, slot, *rule);
  }
}

// Replaces all products of this type.
static void Restock(Player& player, const Text& type) {
  player.DailyProduct[type] = Empty;
  player.DailyProductSellState[type] = Empty;
  Stock(player, type);
}

void ShopService::FillDailyProducts(Player& player) {
  if (player.DailyProduct.empty()) return;  // He hasn't been in the daily shop yet, and finds it filled then.
  for (auto& [type, slots] : player.DailyProduct) Stock(player, type);
  auto msg = New<PlayerFillDailyProductMsg>();
  msg->DailyProduct = player.DailyProduct;
  server->PushTo(player.Id, MsgType::PLAYER_FILL_DAILY_PRODUCT, msg);
}

// What the player's daily shop offers. It is drawn when he looks at it for the first time on a day.
static auto GetDailyProducts(Player& player) {
  if (LocalServer::Now() >= player.DailyProductRefreshTime) {
    for (auto& type : DailyProductManager::ProductTypeList) Restock(player, type);
    // until the servers' next midnight
    player.DailyProductRefreshTime = (LocalServer::Today() + 1) * kDay - TimeManager::ServerLocalTimeOffset;
  }
  auto rep = New<PlayerDailyProductResponse>();
  rep->DailyProduct = player.DailyProduct;
  rep->DailyProductRefreshTime = player.DailyProductRefreshTime;
  rep->DailyProductSellState = player.DailyProductSellState;
  rep->LastManualRefreshTime = player.DailyProductLastManualRefreshTime;
  rep->ManualRefreshCount = player.DailyProductManualRefreshCount;
  return rep;
}
ANSWER(PLAYER_GET_DAILY_PRODUCT, GetDailyProducts)

// For diamonds the player gets other products of one type at once. How often he can do so a day is limited.
static auto RefreshDailyProducts(ShopService& shop, Player& player, const StringRequest& req) {
  int32_t refreshed = player.GetDailyProductManualRefreshCountToday(req.Val);
  Require(DailyProductManager::ProductTypeList.contains(req.Val) && !DailyProductManager::IsAlwaysSell(req.Val));
  Require(refreshed < Const::REFRESH_DAILY_PRODUCT_TIMES);
  TakeDiamonds(shop, player, Const::REFRESH_DAILY_PRODUCT_COST);
  player.SetDailyProductManualRefreshCountToday(req.Val, refreshed + 1);
  Restock(player, req.Val);
  return GetDailyProducts(player);
}
ANSWER(PLAYER_REFRESH_DAILY_PRODUCT, RefreshDailyProducts)

static auto BuyDailyProduct(ShopService& shop, Player& player, const PlayerBuyDailyProductRequest& req) {
  auto& type = req.DailyProductType;
  int32_t id = 0;
  int32_t count = 0;
  // This sets both to what lies in the slot.
  RequireNoError(DailyProductManager::GetProductIdAndCount(player, type, req.Slot, DateTime::Now(), id, count));
  auto& rule = *DailyProductManager::GetSlotConfig(type, req.Slot, DateTime::Now());
  auto& item = *CollectionManager::GetCollectionInfo(id);
  Require(player.Level >= rule.LimitLevel && !player.DailyProductSellState.Get(type).contains(req.Slot),
          ErrCode::PLAYER_DAILY_PRODUCT_NOT_EXIST);
  Require(DailyProductManager::IsOnSaleTo(player, item), ErrCode::PLAYER_COLLECTION_ACTIVE_DUPLICATE);
  Require(req.Currency == rule.CurrencyOf(id));
  RequireRoomFor(player, item);
  int32_t price = ShopService::ChargeForItem(player, item, count, req.Currency, req.CouponIndex, Source::DailyProduct);
  shop.SendCost(player, req.Currency, price, Source::DailyProduct);
  if (rule.SellLimit) player.UpdateSellState(type, req.Slot);  // It is sold only once before new products come.
  return RewardsReply(Give(player, {{id, count}}, Source::DailyProduct));
}
ANSWER(PLAYER_BUY_DAILY_PRODUCT, BuyDailyProduct)
