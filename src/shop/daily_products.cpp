#include "shop/daily_products.h"

#include "account/me.h"
#include "collection/item_state.h"
#include "net/my_event_manager.h"
#include "net/push.h"
#include "progression/records.h"
#include "protocol/err_code.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "shop/shop_requests.h"

CONFIG_STEP(DailyProductManager)

namespace {
// The rules of one type of products.
struct Rules {
  Map<int32_t, SlotRule> ordinary;  // by slot
  List<SlotRule> timed;             // those that hold only for a time
  int32_t slots = 0;                // how many there are
};
}  // namespace

static Map<Text, Rules> sRules;  // by type

static const Rules& RulesOf(const Text& type) {
  static const Rules none;
  return sRules.contains(type) ? sRules.at(type) : none;
}

PlayerItemType SlotRule::CurrencyOf(int32_t productId) const {
  return UseCurrency ? Currency : CollectionManager::GetCollectionInfo(productId)->PreferBuyItemType();
}

void DailyProductManager::Init() {
  sRules.clear();
  ProductTypeList.clear();
  ReadRows<SlotRule>("AssetBundles/Config/daily_product_rule.csv", [](SlotRule& rule, const CsvRow& cells) {
    auto type = cells.At<Text>("type");
    rule.HasTime = cells.Has("start_time");
    if (rule.HasTime) {
      rule.StartTime = cells.At<DateTime>("start_time");
      rule.EndTime = cells.At<DateTime>("end_time");
      sRules[type].timed.push_back(rule);
    } else {
      sRules[type].ordinary.Add(rule.SlotId, rule);
      // All slots of a type must be alike in this. IsAlwaysSell tells it of the first one. The log line has other names
      // for the two: Type2Fixed is IsAlwaysSell, and IsFixed is AlwaysSell.
      if (IsAlwaysSell(type) != rule.AlwaysSell) LogUtils::Error("Type2Fixed[dailyProductType] != rule.IsFixed");
    }
    if (!ProductTypeList.contains(type)) ProductTypeList.push_back(type);
    sRules[type].slots = std::max(GetMaxSlot(type), rule.SlotId + 1);
  });
}

int32_t DailyProductManager::GetMaxSlot(const Text& dailyProductType) { return RulesOf(dailyProductType).slots; }

int32_t DailyProductManager::GetMaxSlotsByLevel(const Text& dailyProductType, int32_t level, DateTime time) {
  int32_t highestSlot = 0;
  auto note = [&](const SlotRule& rule) {
    bool isOpen = rule.LimitLevel <= level && !rule.IsTimeLimit(time);
    if (isOpen) highestSlot = std::max(highestSlot, rule.SlotId);
  };
  for (auto& [slot, rule] : RulesOf(dailyProductType).ordinary) note(rule);
  for (auto& rule : RulesOf(dailyProductType).timed) note(rule);
  // Slots count from 0. Those before the highest open one count as well, and the first one in any case.
  return highestSlot + 1;
}

// A rule that holds only for a time comes before the slot's ordinary one. IsTimeLimit: it doesn't hold now.
Ptr<const SlotRule> DailyProductManager::GetSlotConfig(const Text& dailyProductType, int32_t id, DateTime time) {
  for (auto& rule : RulesOf(dailyProductType).timed)
    if (rule.SlotId == id && !rule.IsTimeLimit(time)) return &rule;
  return RulesOf(dailyProductType).ordinary.Find(id);
}

DateTime DailyProductManager::NextRuleChange(DateTime now) {
  DateTime next;
  for (auto& [type, rules] : sRules) {
    for (auto& rule : rules.timed) {
      for (DateTime time : {rule.StartTime, rule.EndTime})
        if (time > now && (next < now || time < next)) next = time;
    }
  }
  return next;
}

int32_t DailyProductManager::GetUnlockLevel(const Text& dailyProductType, int32_t index) {
  auto* rule = RulesOf(dailyProductType).ordinary.Find(index);
  constexpr int32_t kOutOfReach = 9'999'999;
  return rule ? rule->LimitLevel : kOutOfReach;
}

int32_t DailyProductManager::GetSlotRule(const Text& dailyProductType, int32_t id) {
  auto* rule = RulesOf(dailyProductType).ordinary.Find(id);
  return rule ? rule->RewardRule : -1;
}

bool DailyProductManager::IsAlwaysSell(const Text& dailyProductType) {
  auto& rules = RulesOf(dailyProductType).ordinary;
  return !rules.empty() && rules.begin()->second.AlwaysSell;
}

bool DailyProductManager::IsOnSaleTo(const Player& player, const CollectionInfo& product) {
  bool isGoldKit = product.CollectionType == CollectionType::WeaponKit && product.Quality == CollectionQuality::Gold;
  return ItemState::CanReceive(player, product) && !(isGoldKit && ItemState::IsOwned(player, product));
}

int32_t DailyProductManager::GetProductIdAndCount(const Player& player, const Text& dailyProductType, int32_t slot,
                                                  DateTime time, int32_t& id, int32_t& count) {
  id = count = 0;
  auto rule = GetSlotConfig(dailyProductType, slot, time);
  if (rule && rule->AlwaysSell) {
    for (auto& [item, amount] : rule->Reward) {  // It is only one item.
      id = item;
      count = amount;
    }
    return 0;
  }
  auto drawn = player.DailyProduct.Get(dailyProductType).Get(slot);  // an id and a count
  if (!rule || drawn.size() < 2) return ErrCode::PLAYER_DAILY_PRODUCT_NOT_EXIST;
  id = drawn[0];
  count = drawn[1];
  return 0;
}

// ---- requests and pushes. What the player pays comes off by a push of its own, PLAYER_COST.

static void LogRefusal(int32_t errCode) { LogUtils::Warn("daily products: {}", LanguageManager::GetErrText(errCode)); }

// Writes the products of a reply into the player's record, and gives that back. It doesn't raise OnDailyProductRebuild,
// since the page that has asked draws itself anew when it is called back.
static Player& TakeOver(const PlayerDailyProductResponse& rep) {
  auto& player = Me();
  player.DailyProduct = rep.DailyProduct;
  player.DailyProductRefreshTime = rep.DailyProductRefreshTime;
  player.DailyProductSellState = rep.DailyProductSellState;
  return player;
}

void OperPlayerGetDailyProduct::DoOperation(Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GET_DAILY_PRODUCT, {}, LogRefusal,
                          [=](const PlayerDailyProductResponse& rep) {
                            TakeOver(rep);
                            callback();
                          });
}

void OperPlayerRefreshDailyProduct::DoOperation(const Text& dailyProductType, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_REFRESH_DAILY_PRODUCT, dailyProductType, LogRefusal,
                          [=](const PlayerDailyProductResponse& rep) {
                            auto& player = TakeOver(rep);
                            player.DailyProductLastManualRefreshTime = rep.LastManualRefreshTime;
                            player.DailyProductManualRefreshCount = rep.ManualRefreshCount;
                            callback();
                          });
}

void OperPlayerBuyDailyProduct::DoOperation(const Text& dailyProductType, int32_t slot, PlayerItemType currency,
                                            int32_t couponIndex, Callback<void(const PlayerRewardResponse&)> callback) {
  auto req = New<PlayerBuyDailyProductRequest>();
  req->DailyProductType = dailyProductType;
  req->Slot = slot;
  req->Currency = currency;
  req->CouponIndex = couponIndex;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_BUY_DAILY_PRODUCT, req, ShowBuyError, [=](const PlayerRewardResponse& rep) {
    auto& player = Me();
    if (couponIndex > 0) player.RemoveCollectionByIndex(couponIndex, 1, DCSourceOperate::CouponUseCost);
    player.Award(rep.CollectionList, DCSourceOperate::DailyProduct);
    auto rule = DailyProductManager::GetSlotConfig(dailyProductType, slot, TimeManager::GetDateTime());
    // With a SellLimit the slot is sold out by this, until the server draws new products.
    if (rule && rule->SellLimit) player.UpdateSellState(dailyProductType, slot);
    player.OnDailyProductRebuild();
    callback(rep);
  });
}

// The server has filled slots that were empty, as after the player's new level. The message has all products.
static void MsgPlayerFillDailyProduct(Player& player, const PlayerFillDailyProductMsg& msg) {
  player.DailyProduct = msg.DailyProduct;
  player.OnDailyProductRebuild();
}
PLAYER_PUSH(PLAYER_FILL_DAILY_PRODUCT, MsgPlayerFillDailyProduct)

// The player has reached the level from which on he may buy in the black market.
static void MsgPlayerUnlockBlackMarket(Player& player) {
  player.UnlockBlackMarket = true;
  MyEventManager::OnUnlockBlackMarket();
}
PLAYER_PUSH(PLAYER_UNLOCK_BLACK_MARKET, MsgPlayerUnlockBlackMarket)
