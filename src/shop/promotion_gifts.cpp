#include "shop/promotion_gifts.h"

#include "core/time_util.h"
#include "net/my_event_manager.h"
#include "net/push.h"
#include "protocol/req_type.h"
#include "shop/records.h"
#include "ui/err_utils.h"

CONFIG_STEP(PromotionGiftManager)

// ---- the tables

static Map<int32_t, Ptr<const PromotionGiftInfoBase>> sGiftsByProduct;  // of all kinds
static List<DailyPromotionGiftBlackWhite> sBlackWhite;

static Text PathOf(std::string_view kind) { return Format("AssetBundles/Config/promotion_gift_{0}.csv", kind); }

// Reads the table of one kind of gifts. Each product can belong to one gift only, whatever its kind.
template <class Gift>
static void LoadGifts(Table<int32_t, Gift>& gifts, std::string_view kind, PayRewardType type) {
  gifts.Load(PathOf(kind), "id", [&](Gift& gift, const CsvRow& cells) {
    if (sGiftsByProduct.contains(gift.ProductId)) cells.Fail("product_id", "is sold by another gift");
    PromotionGiftManager::CheckProductId(gift.ProductId, type);
    // The pointer to the gift follows below: a row has its lasting place only when the whole table is read.
    sGiftsByProduct.Add(gift.ProductId);
  });
  for (auto& [id, gift] : gifts) sGiftsByProduct[gift.ProductId] = &gift;
}

// Prepares a rule for the server, which draws by it, and logs what is wrong with it. `seen` has the gifts of the rules
// before.
static void FinishRule(DailyPromotionGiftRule& rule, Set<int32_t>& seen) {
  auto report = [](std::string_view what) { LogUtils::Error("promotion_gift_daily_rule.csv: {}", what); };
  // Nothing goes by these two numbers of days so far.
  rule.MinDay = std::max(rule.MinDay, 1);
  rule.MaxDay = std::max(rule.MaxDay, rule.MinDay);
  if (rule.GiftIds.size() != rule.Weights.size()) report("info.Ids.Count != info.Weights.Count");
  for (int32_t id : rule.GiftIds) {
    if (!PromotionGiftManager::GetDailyProGift(id)) report(Format("礼包 Id 不存在: {0}", id));
    if (!seen.Add(id)) report(Format("一个礼包 Id 出只能现在一条规则中，重复 Id: {0}", id));
  }
  auto weights = rule.Weights;
  weights.resize(rule.GiftIds.size());  // A gift without a weight is never drawn.
  rule.Selector = WeightRandomSelector(rule.GiftIds, weights);
}

void PromotionGiftManager::Init() {
  sGiftsByProduct.clear();
  LoadGifts(NormalProGifts, "normal", PayRewardType::PromotionGiftNormal);
  LoadGifts(DailyProGifts, "daily", PayRewardType::PromotionGiftDaily);
  LoadGifts(OnceProGifts, "once", PayRewardType::PromotionGiftOnce);
  LoadGifts(NewHeroProGifts, "new_hero", PayRewardType::PromotionGiftNewHero);
  LoadGifts(LimitTimeProGifts, "limittime", PayRewardType::PromotionGiftLimitTime);
  for (auto& [id, gift] : OnceProGifts)
    if (!GetNormalProGift(gift.NormalGiftId)) LogUtils::Error("info.NormalGiftId: {} 无效", gift.NormalGiftId);
  for (auto& [id, gift] : LimitTimeProGifts) {
    if (!gift.IsDaily() && !gift.IsWeekly() && !gift.IsMonthly())
      LogUtils::Error("!info.IsDaily() && !info.IsWeekly() && !info.IsMonthly()");
  }
  Set<int32_t> seen;
  DailyProRules.Load(PathOf("daily_rule"), "id", [&](auto& rule, auto&) { FinishRule(rule, seen); });
  // Days that are exceptions for a rule.
  sBlackWhite = ReadRows<DailyPromotionGiftBlackWhite>(PathOf("daily_blackwhite"));
}

void PromotionGiftManager::CheckProductId(int32_t productId, PayRewardType payRewardType) {
  auto product = ShopManager::GetProduct(productId);
  if (!product)
    LogUtils::Error("ProductId 无效 {}", productId);
  else if (product->RewardType != payRewardType)
    LogUtils::Error("ProductId  {} RewardType 不是 {}", productId, NameOf(payRewardType));
}

Ptr<const NormalPromotionGiftInfo> PromotionGiftManager::GetNextNormalProGift(int32_t id) {
  Ptr<const NormalPromotionGiftInfo> next;
  for (auto& [other, gift] : NormalProGifts)
    if (other > id && (!next || other < next->Id)) next = &gift;
  return next;
}

Ptr<const PromotionGiftInfoBase> PromotionGiftManager::GetByProductId(int32_t productId) {
  return sGiftsByProduct.Get(productId);
}

// Whether that day is an exception for the rule. On a black day it offers no gift.
void PromotionGiftManager::IsBlackOrWhite(int32_t ruleId, DateTime timeUtc, bool& black, bool& white) {
  auto found = std::ranges::find_if(
      sBlackWhite, [&](auto& day) { return day.RuleId == ruleId && day.TimeUtc.Date() == timeUtc.Date(); });
  constexpr int32_t kBlack = 0;
  black = found != sBlackWhite.end() && found->Type == kBlack;
  white = found != sBlackWhite.end() && !black;
}

// ---- gifts of which one can buy only so many in a day, a week or a month

// Whether another period has begun since `lastTime`, so that the player can buy the gift again. With each year all
// periods begin anew, also in the middle of a week.
static bool IsNewPeriod(const LimitTimePromotionGiftInfo& info, int64_t lastTime, int64_t timeNow) {
  auto periodOf = [&](int64_t time) {
    DateTime date = TimeManager::ToServerLocalDateTime(time);
    int64_t period = 0;
    if (info.IsDaily()) period = date.TotalDays();
    if (info.IsWeekly()) period = TimeUtil::GetWeekOfYear(date);
    if (info.IsMonthly()) period = date.Month();
    return std::pair(date.Year(), period);
  };
  return periodOf(timeNow) > periodOf(lastTime);
}

bool PromotionGiftLimitTimeData::CanBuy(const LimitTimePromotionGiftInfo& info, int64_t timeNow,
                                        int32_t& canBuyCount) const {
  bool hasBoughtNoneYet = !BuyTimes.contains(info.Id) || IsNewPeriod(info, BuyTimes.at(info.Id), timeNow);
  canBuyCount = hasBoughtNoneYet ? info.MaxCount : std::max(0, info.MaxCount - GetBuyCount(info.Id));
  // The servers allow the first purchase of a period even if MaxCount is 0.
  return hasBoughtNoneYet || canBuyCount > 0;
}

bool PromotionGiftLimitTimeData::CanBuy(const LimitTimePromotionGiftInfo& info, int64_t timeNow) const {
  int32_t left = 0;
  return CanBuy(info, timeNow, left);
}

// Notes a purchase, and counts it for the present day, week or month.
void PromotionGiftLimitTimeData::OnBuySuccess(const LimitTimePromotionGiftInfo& info, int64_t timeNow) {
  // False only by a fault in the table. Then each purchase counts as the first.
  bool hasPeriods = info.IsDaily() || info.IsWeekly() || info.IsMonthly();
  bool isSamePeriod = hasPeriods && BuyTimes.contains(info.Id) && !IsNewPeriod(info, BuyTimes.at(info.Id), timeNow);
  BuyTimes[info.Id] = timeNow;
  BuyCounts[info.Id] = isSamePeriod ? GetBuyCount(info.Id) + 1 : 1;
}

// ---- requests and pushes

void OperPlayerGetPromotionGiftDailyList::DoOperation(Callback<void(const Map<int32_t, DateTime>&)> onSuccess) {
  GameNetUtils::PlayerRPC(ReqType::DAILYPROMOTIONGIFT_GETLIST, {}, ErrUtils::ShowErrorUnlessOffline,
                          [=](const Ref<DailyPromotionGiftListResponse>& rep) {
                            if (rep) onSuccess(rep->ActiveIds);
                          });
}

void OperPlayerDailyPromotionGiftRefresh::DoOperation(int32_t hour) {
  GameNetUtils::PlayerRPC(ReqType::DAILYPROMOTIONGIFT_REFRESH, hour, ShowError, [] {});
}

// Takes over what a push tells of one kind of offers. Without data there are none.
template <class Data>
static void Replace(Ref<Data>& state, const Ref<Data>& pushed) {
  state = pushed ? pushed : New<Data>();
  MyEventManager::OnPromotionGiftUpdate();
}

static void MsgPlayerPromotionGiftNormal(Player& player, const PlayerPromotionGiftNormalMsg& msg) {
  Replace(player.PromotionGiftNormal, msg.Data);
}
PLAYER_PUSH(PLAYER_PROMOTION_GIFT_NORMAL, MsgPlayerPromotionGiftNormal)

static void MsgPlayerPromotionGiftDaily(Player& player, const PlayerPromotionGiftDailyMsg& msg) {
  Replace(player.PromotionGiftDaily, msg.Data);
}
PLAYER_PUSH(PLAYER_PROMOTION_GIFT_DAILY, MsgPlayerPromotionGiftDaily)

static void MsgPlayerPromotionGiftNewHero(Player& player, const PlayerPromotionGiftNewHeroMsg& msg) {
  Replace(player.PromotionGiftNewHero, msg.Data);
}
PLAYER_PUSH(PLAYER_PROMOTION_GIFT_NEWHERO, MsgPlayerPromotionGiftNewHero)

static void MsgPlayerPromotionGiftOnce(Player& player, const PlayerPromotionGiftOnceMsg& msg) {
  Replace(player.PromotionGiftOnce, msg.Data);
}
PLAYER_PUSH(PLAYER_PROMOTION_GIFT_ONCE, MsgPlayerPromotionGiftOnce)

static void MsgPlayerPromotionGiftLimitTime(Player& player, const PlayerPromotionGiftLimitTimeMsg& msg) {
  Replace(player.PromotionGiftLimitTime, msg.Data);
}
PLAYER_PUSH(PLAYER_PROMOTION_GIFT_LIMIT_TIME, MsgPlayerPromotionGiftLimitTime)
