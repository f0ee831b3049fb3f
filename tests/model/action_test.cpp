/*
 * Checks the actions that run on an entity: how they travel over the wire, which properties they
 * give, and how their values grow, end or are held within limits. Many cases fill an action by
 * hand and ask it directly, without a game. Those that depend on time or on the entity go through
 * an ActionHandler, which has to be set first because the action reaches its entity through it.
 * The cases based on MatchTest add a game with a clock that they can move.
 */
#include <gtest/gtest.h>

#include "model/character_actions.h"
#include "model/object_actions.h"
#include "model/records.h"
#include "model/status_actions.h"
#include "protocol/records.h"
#include "support/match_test.h"

namespace {

using enum PropType;

TEST(Actions, TravelAsTheServerSendsThem) {
  RegisterProtocolRecords();
  RegisterModelRecords();
  auto pick = New<PickActionEntity>();
  pick->Cookie = 1;
  pick->ActionType = MyActionType::Pick;
  pick->RelativeStartTime = 1500;
  auto end = New<PosActionEndInfo>();
  end->Cookie = 7;
  end->Pos = {1, 0, 2};
  end->Rot = Quaternion::Identity();
  pick->EndInfoList.push_back(end);
  // A missing entry in a list must survive the writing too, and not be skipped.
  pick->EndInfoList.push_back(nullptr);
  WireWriter out;
  WriteBody(out, pick.get());
  // The length is given because the bytes contain zeros, and a view made from the literal alone
  // would stop at the first. The literal is split only for reading.
  static constexpr std::string_view expected(
      "\xA7\x00\x97\x01\x51\x00\xCD\x05\xDC\xC3\x92"
      "\x21\x03\x93\x07\x3F\x80\x00\x00\x00\x00\x00\x00\x40\x00\x00\x00"
      "\x00\x00\x00\x00\x00\x00\x00\x00\x00\x00\x00\x00\x3F\x80\x00\x00\x00\x00\x00",
      46);
  EXPECT_EQ(std::string_view(reinterpret_cast<const char*>(out.Written().data()), out.Size()), expected);
}

TEST(Actions, AShortRecordHasNoDefaults) {
  RegisterProtocolRecords();
  RegisterModelRecords();
  // A status with the members of a plain action only.
  std::string_view bytes("\x72\x00\x97\x01\x3E\x00\x05\xC3\xC0\x00", 10);
  WireReader in({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
  auto status = ReadBody(in).As<StatusActionEntity>();
  EXPECT_EQ(status->ActionType, MyActionType::Status);
  // A list that the record doesn't carry is absent, which is not the same as empty. Props must
  // cope with that and give no properties.
  EXPECT_TRUE(status->EndInfoList.IsAbsent());
  EXPECT_FALSE(status->EffectTransfer);
  EXPECT_TRUE(status->Props().empty());
}

TEST(Actions, StatusesListTheirProperties) {
  TierStatusActionEntity status;
  status.PropKeys = {Attack, Speed};
  // Keys and values belong together by position. The third value has no key and is ignored; the
  // tier multiplies the rest, so 500 * 3 gives 1500 and -20 * 3 gives -60.
  status.PropValues = {500, -20, 7};
  status.Tier = 3;
  EXPECT_EQ(status.Props(), (PropMap{{Attack, 1500}, {Speed, -60}}));
  EXPECT_EQ(status.StatusActionEntity::Props(), (PropMap{{Attack, 500}, {Speed, -20}}));
  // A key may appear only once, and every key needs a value: the four keys further down have only
  // three.
  status.PropKeys = {Attack, Attack};
  EXPECT_THROW(status.Props(), std::exception);
  status.PropKeys = {Attack, Speed, Scale, MaxHp};
  EXPECT_THROW(status.Props(), std::exception);
}

TEST(Actions, AChargeGrowsButForTheSpeed) {
  WeaponChargeActionEntity charge;
  charge.PropKeys = {Speed, Attack};
  charge.PropValues = {10, 25};
  charge.SkillPropDict = {{WeaponChargeAdditionSpeed, -3000}};
  // Half a charge gives half of 25, and 12.5 becomes 12. Beyond a full charge the value stays at
  // 25.
  EXPECT_EQ(charge.PropsAt(0.5f).at(Attack), 12);
  EXPECT_EQ(charge.PropsAt(3).at(Attack), 25);
  // Speed doesn't grow with the charge. Already at half it has the whole -3000 from the skill's
  // properties, and the 10 from the list isn't used.
  EXPECT_EQ(charge.PropsAt(0.5f).at(Speed), -3000);
}

TEST(Actions, StepsHoldTheirEnds) {
  StepStatus steps{{10, 20, 30}, 2};
  // In these cases the index is the step less 3, held between 0 and 2: step 4 gives 1 and so 20,
  // step 9 is held at 2 and gives 30.
  for (auto [step, action] : {std::pair{0, 10}, {1, 10}, {3, 10}, {4, 20}, {5, 30}, {9, 30}})
    EXPECT_EQ(steps.GetAction(step), action) << step;
  EXPECT_THROW(StepStatus().GetAction(1), AccessError);
}

TEST(Actions, RevivalsAndAdditionsReachTheirValue) {
  ReliveActionEntity relive;
  relive.Hp = 100;
  relive.HpPercent = relive.ExpPercent = 0.5f;
  relive.MinExp = 100;
  // 100 and half of 1000 make 600. Someone who already has more, as in the next line, keeps his
  // 700.
  EXPECT_EQ(relive.HpAfter(200, 1000), 600);
  EXPECT_EQ(relive.HpAfter(700, 1000), 700);
  // Half is kept, but at least 100, and never more than there was: 150 would leave 75 and is
  // raised to 100, while 80 stays 80.
  for (auto [before, after] : {std::pair{300, 150}, {150, 100}, {80, 80}}) EXPECT_EQ(relive.ExpAfter(before), after);

  AdditionPropActionEntity addition;
  addition.StartPercent = 1;
  addition.Speed = 0.5f;
  // Falls from 1 by 0.5 a second, so half a second leaves 0.75. After nine seconds it would be
  // negative and is held at 0.
  EXPECT_EQ(addition.PercentAt(0.5f), 0.75f);
  EXPECT_EQ(addition.PercentAt(9), 0);

  ChargeProtectActionEntity shield;
  shield.MaxProtectValue = 100;
  EXPECT_EQ(shield.ChargedAt(0), 100);  // without a time it is full at once
  shield.ChargeTime = 2;
  EXPECT_EQ(shield.ChargedAt(1), 50);
}

TEST(Actions, SeatsHoldOneRiderEach) {
  LogLines log;
  BeenRideActionEntity mount;
  int changes = 0;
  mount.OnSeatUpdated.Add(&changes, [&](BeenRideActionEntity&) { ++changes; });
  auto ridden = New<CharacterEntity>();
  ridden->_ClassID = 103;
  ActionHandler handler;
  handler.Entity = ridden.get();
  mount.Handler = &handler;
  // 0 is a free seat and -1 one that can't be used. So seat 2 is refused like -1 and 3, which lie
  // outside the list.
  mount.RiderIds = {0, -1, 0};
  mount.RideActionCookies = {0, 0};
  EXPECT_TRUE(mount.AddRider(0, 12, 5));
  EXPECT_FALSE(mount.AddRider(0, 12, 5));
  EXPECT_TRUE(mount.AddRider(1, 13, 6));
  for (int32_t seat : {-1, 2, 3}) {
    EXPECT_FALSE(mount.AddRider(seat, 14, 7)) << seat;
    mount.RemoveRider(seat, 14);
  }
  // Seat 0 belongs to rider 12, so removing 13 from it changes nothing and sends no notice: the
  // count stays at the two successful additions.
  mount.RemoveRider(0, 13);
  EXPECT_EQ(mount.RiderIds, (List<int32_t>{12, 13, 0}));
  EXPECT_EQ(changes, 2);
  mount.RemoveRider(0, 12);
  EXPECT_EQ(mount.RiderIds, (List<int32_t>{0, 13, 0}));
  // Leaving frees only the rider's id; the cookie 5 stays in its place.
  EXPECT_EQ(mount.RideActionCookies, (List<int32_t>{5, 6}));
  EXPECT_EQ(changes, 3);
  EXPECT_EQ(log.Errors()[0], "AddRider duplicate, seat: 0");
  EXPECT_EQ(log.Errors()[1], "AddRider, seat not exist, seat: -1 beenRideCharacter: 103");
}

TEST_F(MatchTest, RunningActionsKnowTheirTime) {
  auto game = MakeGame();
  auto character = MakeCharacter(11, 100, 0, 1);
  game->AddEntity(character);
  ActionHandler handler;
  handler.Entity = character.get();
  PickActionEntity action;
  EXPECT_THROW(action.StartTime(), AccessError);
  action.Handler = &handler;
  // Starts half a second in the future. Until then the time since the start is 0 and not negative;
  // 2000 ms later it is 1500 ms, or 1.5 seconds.
  action.RelativeStartTime = game->GetRelativeTime() + 500;
  EXPECT_EQ(action.StartTime(), game->InitTime + action.RelativeStartTime);
  EXPECT_EQ(action.SecondsSinceStart(), 0);
  clock.Advance(2000);
  EXPECT_EQ(action.SecondsSinceStart(), 1.5f);
}

// Of the health that a character has, and its old and new maximum.
TEST_F(MatchTest, HealthFollowsItsMaximumToTheNearestNumber) {
  auto game = MakeGame();
  auto character = MakeCharacter(11, 100, 0, 1);
  game->AddEntity(character);
  struct {
    int32_t hp, maxHp, newMaxHp, newHp;
  } cases[] = {{50, 100, 200, 100}, {1, 3, 4, 1}, {1, 2, 5, 2}, {1, 0, 5, 0}};
  for (auto& [hp, maxHp, newMaxHp, newHp] : cases) {
    // The old maximum stands in PropDict and the new one in InfoPropDict. Both must be set before
    // the formula runs, since it works from their ratio.
    character->PropDict = {{PropType::MaxHp, maxHp}};
    character->InfoPropDict = {{PropType::MaxHp, newMaxHp}};
    character->_Hp = hp;
    Formula::CALC_PROP(*character);
    EXPECT_EQ(character->_Hp, newHp) << hp << "/" << maxHp;
  }
}

}  // namespace
