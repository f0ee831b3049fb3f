/*
 * Checks the counted items of a player and what hangs on them: level, rank, key pool, properties
 * and season rewards. Changes go through the add, minus, set and award calls, and listeners turn
 * the resulting events into text, so that both the new value and the order of events are compared.
 * Levels and ranks follow from Exp and Score through the tables of the fixture. The last test
 * sends a whole record through Clone to see which of these values are worked out anew.
 */
#include "core/enum_names.h"
#include "core/record.h"
#include "player_fixture.h"
#include "protocol/const.h"
#include "protocol/source_operate.h"

namespace {
using enum PlayerItemType;

struct PlayerItems : PlayerTest {
  void SetUp() override {
    PlayerTest::SetUp();
    me->OnPlayerItemUpdate.Add(this, [this](Player&, PlayerItemType type, DCSourceOperate, int32_t change) {
      Hear("{}{:+}", NameOf(type), change);
    });
    me->OnRankUpdate.Add(this, [this](Player& player) { Hear("Rank{}", player.Rank); });
    me->OnLevelUpdate.Add(this, [this](Player& player) { Hear("Level{}", player.Level); });
    // The pool has an event of its own that tells the value before and after, not the change.
    me->OnKeyPoolUpdate.Add(this, [this](Player&, float before, float after) { Hear("{}>{}", before, after); });
  }
};

// A change must lie between 1 and 9,999,999, except for Score, which takes 2,000,000,000 and
// negative ones. Clipping at a bound still counts as accepted, and the event tells the change
// asked for: 999,999,000 + 5000 stops at 999,999,999 but reports +5000. Where nothing can be
// added, as with a fifth chest already there, no event comes. A negative count is taken as 0, so
// -7 + 5 gives 5.
TEST_F(PlayerItems, AmountsAreCheckedAndCountsHaveBounds) {
  struct {
    PlayerItemType type;
    int32_t before;
    int64_t change;
    bool accepted;
    int32_t after;
    std::string_view heard;
  } cases[] = {
      {Money, 0, 0, false, 0, ""},
      {Money, 0, 10'000'000, false, 0, ""},
      {Money, 0, 9'999'999, true, 9'999'999, "Money+9999999 "},
      {Money, 999'999'000, 5000, true, 999'999'999, "Money+5000 "},
      {Diamond, 30, -50, false, 30, ""},
      {Diamond, -7, 5, true, 5, "Diamond+5 "},
      {Key, 995, 10, true, 1005, "Key+10 "},
      {Key, 1005, 1, true, 1005, ""},
      {Key, 1005, -10, true, 995, "Key-10 "},
      {PlayerItemType::Chest, 5, 1, true, 5, ""},
      {PlayerItemType::Chest, 4, 3, true, 5, "Chest+3 "},
      {CreditScore, 95, 10, true, 100, "CreditScore+10 "},
      {Medal, 3, 5, true, 3, ""},
      {Exp, 90, 500, true, 590, "Level4 Exp+500 "},
      {Score, 25, 5, true, 30, "Rank2 Score+5 "},
      {Score, 3, -5, true, 0, "Score-5 "},
      {Score, 2'000'000'000, 2'000'000'000, true, 999'999'999, "Rank3 Score+2000000000 "},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(fmt::format("{} {} {:+}", NameOf(c.type), c.before, c.change));
    me->ItemDict = {{c.type, c.before}};
    // Level and rank restart at 1, so each case raises its own events; "Level4" stands before
    // "Exp+500" because the level is updated first.
    me->Level = me->Rank = 1;
    auto source = DCSourceOperate::Debug;
    // Score is lowered by adding a negative change; the other items go through PlayerItemMinus
    // with a positive amount.
    EXPECT_EQ(c.change < 0 && c.type != Score ? me->PlayerItemMinus(c.type, -c.change, source)
                                              : me->PlayerItemAdd(c.type, c.change, source),
              c.accepted);
    EXPECT_EQ(me->GetPlayerItem(c.type), c.after);
    EXPECT_EQ(Heard(), c.heard);
  }
  // One error for each of the three refused cases.
  EXPECT_EQ(logged.Errors().size(), 3u);
}

// Rank 2 ends at 30 stars. Reaching 31 gives rank 3, and falling back to 30 keeps it, but 29 loses
// it; coming up again, 30 is still rank 2. The best rank and score stay at 3 and 31.
TEST_F(PlayerItems, RankKeepsItsStarsOnTheWayUpOnly) {
  me->PlayerItemSet(Score, 31, DCSourceOperate::Debug);
  EXPECT_EQ(me->Rank, 3);
  me->PlayerItemSet(Score, 30, DCSourceOperate::Debug);
  EXPECT_EQ(me->Rank, 3);
  me->PlayerItemSet(Score, 29, DCSourceOperate::Debug);
  me->PlayerItemSet(Score, 30, DCSourceOperate::Debug);
  EXPECT_EQ(me->Rank, 2);
  EXPECT_EQ(std::tuple(me->MaxRank, me->SeasonMaxRank, me->SeasonMaxScore), std::tuple(3, 3, 31));
  Heard();
  // Setting the rank it already has raises no event.
  me->SetRank(2);
  EXPECT_EQ(heard, "");
}

// Protection looks at the score before the loss: with 3 stars nothing is taken, with 4 a loss of 9
// goes through and stops at 0.
TEST_F(PlayerItems, AScoreOfFewStarsIsProtected) {
  me->ItemDict[Score] = 3;
  EXPECT_FALSE(me->AwardPlayerItem(Score, -2, DCSourceOperate::GameEnd));
  me->ItemDict[Score] = 4;
  EXPECT_TRUE(me->AwardPlayerItem(Score, -9, DCSourceOperate::GameEnd));
  EXPECT_EQ(me->Score(), 0);
}

TEST_F(PlayerItems, AListenerThatThrowsDoesNoHarmToTheCount) {
  me->OnPlayerItemUpdate.Add(
      me.get(), [](Player&, PlayerItemType, DCSourceOperate, int32_t) { throw std::runtime_error("broken widget"); });
  // The exception is caught and logged around the event, so the caller still gets true and the
  // money stays booked.
  EXPECT_TRUE(me->PlayerItemAdd(Money, 5, DCSourceOperate::Debug));
  EXPECT_EQ(me->Money(), 5);
  EXPECT_EQ(logged.Errors(), std::vector<std::string>{"OnPlayerItemUpdate exception: broken widget"});
}

// The pool gains 12 an hour up to 300, then 6 an hour up to 1000. From 100, 20 hours make 320: 16
// hours 40 minutes to reach 300, and 20 more in the remaining 3 hours 20 minutes. A pool already
// above 1000 stays as it is.
TEST_F(PlayerItems, TheKeyPoolFillsByTheHour) {
  struct {
    float content, hours, after;
  } cases[] = {{100, 10, 220}, {100, 20, 320}, {300, 200, 1000}, {1200, 50, 1200}, {100, 0, 100}};
  for (auto& c : cases) {
    me->KeyPoolUpdateValue = c.content;
    me->KeyPoolUpdateTime = TimeManager::GetTime() - static_cast<int64_t>(c.hours * 3'600'000);
    EXPECT_NEAR(me->KeyPool(), c.after, 0.01f) << c.content << " after " << c.hours;
  }
  // Starts from the 100 that the last case left, so that case must stay last. Taking 100 from 5 is
  // refused without an event.
  EXPECT_TRUE(me->PlayerItemAdd(PlayerItemType::KeyPool, 5, DCSourceOperate::Debug));
  EXPECT_TRUE(me->PlayerItemMinus(PlayerItemType::KeyPool, 100, DCSourceOperate::Debug));
  EXPECT_FALSE(me->PlayerItemMinus(PlayerItemType::KeyPool, 100, DCSourceOperate::Debug));
  me->PlayerItemSet(PlayerItemType::KeyPool, 2000, DCSourceOperate::Debug);  // has no bound
  EXPECT_EQ(heard, "100>105 105>5 5>2000 ");
}

TEST_F(PlayerItems, APurchaseDayBeginsAtFour) {
  TimeManager::ServerLocalTimeOffset = 8 * 3'600'000;
  // Turns a local time at eight hours ahead into server time: 3:59 becomes 19:59 of the day
  // before. The two moments are two minutes apart, but four o'clock lies between them.
  auto local = [](int hour, int minute) { return DateTime::Of(2026, 3, 3, hour, minute).AddMilliseconds(-28'800'000); };
  At(local(3, 59));
  me->SetKeyPoolBuyTimesToday(2);
  EXPECT_EQ(me->KeyPoolBuyTimesToday(), 2);
  At(local(4, 1));
  EXPECT_EQ(me->KeyPoolBuyTimesToday(), 0);
}

TEST_F(PlayerItems, CompletedDrawingsRaiseThePropertiesEachTime) {
  // Drawing 7000 adds 50 for each completion, so 300 becomes 400; 7001 has no player properties
  // and the unknown 9999 is passed over.
  me->CompleteDrawingDict = {{7000, 2}, {7001, 1}, {9999, 1}};
  me->CalcProp();
  EXPECT_EQ(me->GetProp(PlayerPropType::KeyPoolMax), 400);
}

TEST_F(PlayerItems, RankRewardsAreTakenOnceASeason) {
  me->Season = 7;
  EXPECT_TRUE(me->MarkRankRewart(4));
  EXPECT_FALSE(me->MarkRankRewart(4));
  me->ClearRankReward();
  me->Season = 8;
  EXPECT_TRUE(me->MarkRankRewart(4));
  // Clearing the rewards opens rank 4 again but keeps the season in which it was first taken.
  EXPECT_EQ(me->FirstRankRewardSeasons.Get(4), 7);
}

TEST_F(PlayerItems, ARecordIsReadyWhenItIsRead) {
  me->ItemDict = {{Exp, 250}};
  me->Level = 40;
  me->Rank = 9;
  me->MaxRank = 5;
  me->Icon = Absent;
  me->PayAmount = Decimal::Parse("12.5");
  me->CollectionDict = Absent;
  me->CompleteDrawingDict = Absent;
  auto read = Clone(me);
  EXPECT_TRUE(read->Inited);
  // Level is worked out anew from 250 Exp, which lies between 100 and 300, so the stored 40
  // becomes 2. Rank and MaxRank are kept as stored, even though 9 exceeds 5.
  EXPECT_EQ(std::tuple(read->Level, read->Rank, read->MaxRank), std::tuple(2, 9, 5));
  EXPECT_TRUE(read->Icon.IsAbsent());
  EXPECT_EQ(read->PayAmount.ToString(), "12.5");
  // Properties are ready without a call of CalcProp, and absent collections or drawings read as
  // none owned.
  EXPECT_EQ(read->GetProp(PlayerPropType::KeyPoolMax2), 1000);
  EXPECT_EQ(read->GetCollectionAmount(100), 0);
}
}  // namespace
