// Prices, odds and the calendars of what is on offer.

#include "core/time_manager.h"
#include "protocol/source_operate.h"
#include "shop/activity_manager.h"
#include "shop/chest_manager.h"
#include "shop/coupon_manager.h"
#include "shop/daily_products.h"
#include "shop/monthly_rewards.h"
#include "shop/promotion_gifts.h"
#include "shop/screens/chest_rates.h"
#include "shop_fixture.h"

namespace {

using enum PlayerItemType;

// Checks prices, odds and calendars mostly by direct calls, with times passed as arguments so that
// the edges of a period can be hit to the millisecond. Sale builds an activity whose data is still
// raw JSON, and Read puts it through the response's own deserializing step before prices are asked
// for. Tests that need the game's tables or a player who is logged in use this fixture, the rest
// are plain tests. Random draws are repeated often enough for wide tolerances to hold.
struct ShopRules : ShopTest {};

const DateTime kStart = DateTime::Of(2026, 3, 1), kEnd = DateTime::Of(2026, 3, 8);

Ref<ActivityData> Sale(ActivityType type, const Text& data) {
  auto activity = New<ActivityData>();
  activity->ActivityTypeCode = static_cast<int32_t>(type);
  activity->Data = data;
  activity->StartTime = kStart;
  activity->EndTime = kEnd;
  return activity;
}

ActivityUtil::Activities Read(const ActivityUtil::Activities& sent) {
  ActivityGetResponse rep;
  rep.Activities = sent;
  rep.OnAfterDeserialize();
  return rep.Activities;
}

TEST(Discounts, AnItemsOwnCountsBeforeTheShops) {
  // Item 1 takes its own 0.5 over the shop's 0.8, and the 0.5 of the earlier sale holds against
  // the 0.2 of the later. Item 3 is on the black list and pays in full. Item 4 has a discount of
  // its own for gold alone, so for diamonds the 0.8 of the shop applies. Factors of 0 and -1 count
  // as no discount, and they also keep the shop's 0.8 away from items 5 and 6.
  auto sales =
      Read({Sale(ActivityType::AllDiscount, R"({"DiscountDict": {"Diamond": 0.8}, "BlackList": [3]})"),
            Sale(ActivityType::Discount, R"({"1": {"Diamond": 0.5}, "4": {"Money": 0.1}, "5": {"Diamond": 0}})"),
            Sale(ActivityType::Discount, R"({"1": {"Diamond": 0.2}, "6": {"Diamond": -1}})")});
  struct Case {
    int32_t id;
    DateTime now;
    float factor;
  };
  for (auto [id, now, factor] : {Case{1, kStart, 0.5f},
                                 {1, kEnd, 0.5f},
                                 {1, kEnd.AddMilliseconds(1), 1},
                                 {1, kStart.AddMilliseconds(-1), 1},
                                 {2, kStart, 0.8f},
                                 {3, kStart, 1},
                                 {4, kStart, 0.8f},
                                 {5, kStart, 1},
                                 {6, kStart, 1}})
    EXPECT_EQ(ActivityUtil::GetDiscount(id, Diamond, sales, now), factor) << id;
}

TEST(Discounts, OneThatIsMalformedCostsNoOther) {
  LogLines logged;
  // The broken sale is dropped with one logged error, and the package beside it is kept.
  EXPECT_EQ(Read({Sale(ActivityType::Discount, "{"), Sale(ActivityType::CollectionPackage, "[1]")}).size(), 1u);
  EXPECT_EQ(logged.Errors().size(), 1u);
}

TEST_F(ShopRules, TheDailyShopSellsOnlyWhatHeCanUse) {
  auto isOnSale = [](int32_t id) {
    return DailyProductManager::IsOnSaleTo(Me(), *CollectionManager::GetCollectionInfo(id));
  };
  constexpr int32_t kOwnGoldenKit = 4006;
  constexpr int32_t kOwnSkin = 2020;
  constexpr int32_t kOwnSpray = 1300;
  Gets({{kOwnGoldenKit, 1}, {kOwnSkin, 1}, {kOwnSpray, 1}});
  EXPECT_FALSE(isOnSale(kOwnGoldenKit) || isOnSale(kOwnSkin));
  // A plain kit, another golden one, a voucher, and another skin.
  for (int32_t id : {4000, 4009, 5100, 2030}) EXPECT_TRUE(isOnSale(id)) << id;

  MeOnServer().Level = 18;
  for (int day = 0; day < 20; ++day) {
    // With the refresh time at zero the server draws the products anew, so that twenty different
    // days are tried.
    MeOnServer().DailyProductRefreshTime = 0;
    OperPlayerGetDailyProduct::DoOperation({});
    // The reply has to arrive before the client's copy is read.
    Wait(0.1);
    EXPECT_EQ(Me().DailyProduct.at("Daily").size(), 8u);
    for (auto* type : {"Daily", "BlackMarket"})
      for (auto& [slot, product] : Me().DailyProduct.at(type)) EXPECT_TRUE(isOnSale(product[0])) << type << product[0];
  }

  auto over = New<CollectionParamExpireTime>();
  over->ExpireTime = DateTime::Now().AddMilliseconds(-1);
  // The skin is still in his collection, but its time ran out a millisecond ago, so the shop may
  // offer it again.
  Me().GetCollectionData(IndexOf(kOwnSkin))->AddParam(over);
  EXPECT_TRUE(isOnSale(kOwnSkin));
}

TEST_F(ShopRules, PricesAreSinglePrecisionProductsRoundedUp) {
  auto& item = const_cast<CollectionInfo&>(*CollectionManager::GetCollectionInfo(2020));
  // As a float, 0.8 is slightly more than 0.8. A product in double precision would be 80.000001
  // and round up to 81, while in single precision it is exactly 80. The others show the rounding:
  // 3.3 becomes 4 and 0.75 becomes 1.
  for (auto [full, factor, price] : {std::tuple{100, "0.8", 80}, {10, "0.33", 4}, {1, "0.75", 1}}) {
    item.Price[Diamond] = full;
    // Doubled braces stand for single ones in the format, so the text reads {"2020": {"Diamond":
    // 0.8} }.
    auto sales = Read({Sale(ActivityType::Discount, Format(R"({{"2020": {{"Diamond": {0}}} }})", factor))});
    EXPECT_EQ(ActivityUtil::GetPrice(2020, Diamond, sales, kStart), price);
    EXPECT_EQ(ActivityUtil::GetPrice(2020, BlackCoin, sales, kStart), -1);
  }
}

TEST(Coupons, TakeOffWhatTheyFit) {
  CouponInfo coupon;
  coupon.PlayerItemType = Diamond;
  coupon.DiscountPercent = 0.75f;
  coupon.MinPrice = 100;
  coupon.ProductIds = {7};
  CollectionInfo fitting, other;
  fitting.Id = 7;
  // Zero means that the coupon can be used, and a price equal to the minimum is enough.
  EXPECT_EQ(coupon.CanUse(fitting, Diamond, 100), 0);
  EXPECT_EQ(coupon.CanUse(other, Diamond, 100), 5451);
  EXPECT_EQ(coupon.CanUse(fitting, Diamond, 99), 5453);
  // Currency, product and price are all wrong here, and the code for the currency is the one
  // reported.
  EXPECT_EQ(coupon.CanUse(other, Money, 99), 5454);
  EXPECT_EQ(coupon.Discount(99), 74);
  coupon.DiscountValue = 10;
  // A fixed value replaces the percentage: 8 - 10 is -2, whereas taking 10 from 75 percent of 8
  // would give -4. The result isn't held at zero.
  EXPECT_EQ(coupon.Discount(8), -2);
}

TEST(Odds, EachNameKeepsItsBestChance) {
  ChestManager::Rates rates;
  // The rates are shared by the calls, so each result also depends on the rules added before it.
  auto add = [&](float percent, const Map<Text, int32_t>& weights) {
    RewardRule rule;
    rule.Percent = percent;
    rule.Weights = weights;
    ChestManager::CalcRewardRuleRate(rule, rates);
    return rates.Get("a");
  };
  // The weights add up to zero here, which must give a chance of 0 and not a division by zero.
  EXPECT_EQ(add(1, {{"a", 0}}), 0);
  EXPECT_EQ(add(1, {{"a", 1}, {"b", 3}}), 0.25f);
  // A chance of 0.2 doesn't lower the 0.25 that is already there.
  EXPECT_EQ(add(0.2f, {{"a", 1}}), 0.25f);
  EXPECT_EQ(add(0.5f, {{"a", 1}}), 0.5f);
  // A percent of 2 is capped at certainty.
  EXPECT_EQ(add(2, {{"a", 1}}), 1);
  EXPECT_EQ(rates.Get("b"), 0.75f);
  for (auto [rate, text] : {std::pair{0.05f, "5%"}, {0.123456f, "12.35%"}, {1, "100%"}})
    EXPECT_EQ(RewardRatePanel::PercentText(rate), text);
}

TEST_F(ShopRules, TheBestAndRarestAreListedFirst) {
  ChestManager::Rates rates{{"plain", 0.001f}, {"a_Purple", 0.3f}, {"b_Gold", 0.01f}, {"c_Gold", 0.005f}};
  // Quality comes first, then the smaller chance. So c_Gold at 0.5 percent precedes b_Gold at 1
  // percent, while plain comes last although it is the rarest.
  EXPECT_EQ(RewardRatePanel().Sorted(rates), (List<Text>{"c_Gold", "b_Gold", "a_Purple", "plain"}));
  EXPECT_EQ(ChestManager::CalcChestRewardRate(1).at("Money_Small"), 0.6f);  // of rules that give it 60 and 30 percent
}

TEST_F(ShopRules, DrawsFollowTheRatesAndTheGuarantees) {
  struct Draws {
    int hits = 0;         // how many gave an item that counts
    int longestWait = 0;  // draws that the longest wait for such an item took
  };
  Player player;
  auto draw = [&](int32_t rule, int times, auto counts) {
    Draws result;
    int sinceHit = 0;
    for (int i = 0; i < times; ++i) {
      auto drawn = DrawReward(player, rule);
      // Counted before the result is known, so a hit on the very first draw is a wait of 1. A run
      // without a hit at the end counts too.
      ++sinceHit;
      result.longestWait = std::max(result.longestWait, sinceHit);
      if (drawn.empty() || !counts(*CollectionManager::GetCollectionInfo(drawn.begin()->first))) continue;
      ++result.hits;
      sinceHit = 0;
    }
    return result;
  };
  auto isSkin = [](auto& item) { return item.CollectionType == CollectionType::CharacterSkin; };
  // 60 percent of 2000 draws is 1200. The spread is about 22, so a tolerance of 150 practically
  // never fails by chance.
  EXPECT_NEAR(draw(1, 2000, [](auto& item) { return item.Id == static_cast<int32_t>(Money); }).hits, 1200, 150);
  EXPECT_NEAR(draw(4, 2000, [](auto&) { return true; }).hits, 1000, 150);
  // Shows both that a purple item comes by the twentieth draw at the latest and that the guarantee
  // was really needed in this run.
  EXPECT_EQ(draw(2, 2000, [](auto& item) { return item.Quality == CollectionQuality::Purple; }).longestWait, 20);
  EXPECT_GE(draw(31000, 40, [](auto& item) { return item.Id == 4006; }).hits, 1);
  player.Level = 0;
  EXPECT_EQ(draw(3, 500, isSkin).hits, 0);
  player.Level = 1;
  EXPECT_GT(draw(3, 500, isSkin).hits, 0);
}

TEST_F(ShopRules, AnItemThatWasDrawnOrIsOwnedIsDrawnAnew) {
  Player player;
  // At level 0 rule 3 gives no skins, and the check for costumes below would pass without testing
  // anything.
  player.Level = 1;
  Give(player, {{2000, 1}, {2010, 1}, {2020, 1}}, DCSourceOperate::Debug);
  for (int i = 0; i < 300; ++i) {
    EXPECT_FALSE(DrawReward(player, 2, /*drawnBefore=*/{{4001, 1}}).contains(4001));
    auto drawn = DrawReward(player, 3);
    for (int32_t costume : {2000, 2010, 2020}) EXPECT_FALSE(drawn.contains(costume));
  }
}

TEST_F(ShopRules, LimitedGiftsComeBackWithTheServersCalendar) {
  auto millisecondsOf = [](const char* local) {
    // The text is read as the server's local time, and taking off the offset gives the moment
    // itself.
    return DateTime::Parse(local).TotalMilliseconds() - TimeManager::ServerLocalTimeOffset;
  };
  struct Case {
    int32_t days;
    const char *bought, *asked;
    int32_t left;
  };
  // The periods follow the calendar and not the time since the purchase: bought at 23:59, a daily
  // gift is back a minute later. In the same way 30 days mean a month, as a purchase on 5 January
  // is free again on 1 February.
  for (auto [days, bought, asked, left] : {Case{1, "2026-03-04 00:00:00", "2026-03-04 23:59:59", 0},
                                           {1, "2026-03-04 23:59:00", "2026-03-05 00:00:00", 2},
                                           {1, "2026-12-31 12:00:00", "2027-01-01 12:00:00", 2},
                                           {7, "2026-03-02 00:00:00", "2026-03-08 23:59:59", 0},  // Monday to Sunday
                                           {7, "2026-03-08 12:00:00", "2026-03-09 00:00:00", 2},
                                           {30, "2026-01-05 12:00:00", "2026-01-30 12:00:00", 0},
                                           {30, "2026-01-05 12:00:00", "2026-02-01 00:00:00", 2}}) {
    LimitTimePromotionGiftInfo gift;
    gift.Day = days;
    gift.MaxCount = 2;
    PromotionGiftLimitTimeData state;
    state.OnBuySuccess(gift, millisecondsOf(bought));
    state.OnBuySuccess(gift, millisecondsOf(bought));
    // Starts at a value that no case expects, so a count that isn't written shows up.
    int32_t count = -1;
    EXPECT_EQ(state.CanBuy(gift, millisecondsOf(asked), count), left > 0) << asked;
    EXPECT_EQ(count, left) << asked;
    state.OnBuySuccess(gift, millisecondsOf(asked));
    // A purchase in a new period starts the count at 1. In the same period it becomes 3, since
    // recording a purchase doesn't enforce the limit of 2.
    EXPECT_EQ(state.GetBuyCount(gift.Id), left > 0 ? 1 : 3) << asked;
  }
}

TEST(MonthlyCards, GatherARewardEachEvening) {
  auto afterHours = [](int hours) { return kStart.TotalMilliseconds() + hours * int64_t{3'600'000}; };
  // Hours count from midnight, and a reward falls due at 22:00. From hour 23 to hour 94 these are
  // the hours 46, 70 and 94, so three. With the card expiring at hour 58, only 46 remains.
  for (auto [collected, expires, now, due] :
       {std::array{22, 999, 22, 1}, {21, 999, 23, 1}, {23, 999, 45, 0}, {23, 999, 94, 3}, {23, 58, 120, 1}}) {
    MonthlyRewardInfo card;
    card.LastReceiveTime = afterHours(collected);
    card.ExpireTime = afterHours(expires);
    card.FirstRewardNum = 10;
    // The 10 of the first reward come on top of the evenings.
    EXPECT_EQ(MonthlyRewardUtils::CalcMissedMonthlyRewardNum(card, afterHours(now)), 10 + due)
        << collected << " " << now;
  }
}

TEST(DailySlots, TimedRulesGovernWhileTheyAreOpen) {
  TextFiles files{
      {"AssetBundles/Config/daily_product_rule.csv",
       "string,bool,int,int,int,string,bool,string,bool,string,string\n"
       "type,always_sell,slot_id,level,reward_rule,reward,use_currency,currency,sell_limit,start_time,end_time\n"
       "A,false,0,2,10,{},true,Money,true,,\n"
       "A,false,1,5,11,{},true,Money,true,,\n"
       "A,false,1,5,21,{},true,Money,true,2026-03-01 00:00:00,2026-03-08 00:00:00\n"
       "A,false,1,5,31,{},true,Money,true,2026-03-01 00:00:00,2026-03-09 00:00:00\n"
       "A,false,6,9,26,{},true,Money,true,2026-03-01 00:00:00,2026-03-08 00:00:00\n"}};
  using Slots = DailyProductManager;
  // Has to follow the replacement of the file, as the rules are read here.
  Slots::Init();
  DateTime later = kEnd.AddDays(2);
  // On the first days rules 21 and 31 are both open and the one listed first wins. Rule 31 takes
  // over after 8 March, and the untimed 11 once that has ended too.
  for (auto [time, rule] : {std::pair{kStart, 21}, {kEnd, 21}, {kEnd.AddDays(1), 31}, {later, 11}})
    EXPECT_EQ(Slots::GetSlotConfig("A", 1, time)->RewardRule, rule);
  // The result is the highest open slot number plus one, not a count of rules: slot 6 alone raises
  // it from 2 to 7. Level 1 still gets one slot, though slot 0 asks for level 2.
  for (auto [level, time, slots] : {std::tuple{1, kStart, 1}, {8, kStart, 2}, {9, kStart, 7}, {9, later, 2}})
    EXPECT_EQ(Slots::GetMaxSlotsByLevel("A", level, time), slots);
  EXPECT_FALSE(Slots::GetSlotConfig("A", 6, later));
  EXPECT_EQ(Slots::GetMaxSlot("A"), 7);
  // Slot 6 has no untimed rule, so it reports a level out of reach instead of the 9 in its timed
  // rule.
  EXPECT_EQ(Slots::GetUnlockLevel("A", 6), 9'999'999);
  int32_t id = 1, count = 1;
  EXPECT_EQ(Slots::GetProductIdAndCount(Player(), "A", 0, later, id, count), 457);
}

}  // namespace
