/*
 * Checks how the runner of an object's actions starts, pauses, breaks off and ends them, under
 * small rule tables written here. Two listeners on the enemy's agent log starts and ends as text,
 * and a test reads that log and empties it, so an expectation covers what happened since the last
 * reading. Records mostly arrive through the message helpers of the base fixture, a few calls go
 * straight to the agent, and time moves on by whole frames.
 */
#include "battle/actions/action_test.h"
#include "model/action_mutex.h"
#include "protocol/msg_type.h"

namespace {

using enum MyActionType;

struct ActionRunner : ActionTest {
  std::string told;  // +cookie for a start, -cookie for an end, with ! for a break

  void SetUp() override {
    ActionTest::SetUp();
    const char* none = "string,string\nfrom,Move\n";
    // A row is the running action and a column the new one: a running Status that meets a new Fire
    // is paused, one that meets a Stun is ended at once. Init comes after the tables because it
    // reads them.
    TextFiles rules{{"AssetBundles/Config/state_mutex.csv",
                     "string,string,string,string,string,string\nfrom,Stun,Freeze,Poison,Fire,Halt\n"
                     "Status,Immediate,Discard,Merge,Pause,Pause\n"},
                    {"AssetBundles/Config/sub_state_mutex.csv",
                     "string,string,string\nfrom,DurianFire,CollideOut\nGridTerrain,Discard,Pause\n"},
                    {"AssetBundles/Config/state_mutex_weapon.csv", none},
                    {"AssetBundles/Config/state_mutex_accessory.csv", none},
                    {"AssetBundles/Config/state_mutex_bubble.csv", none},
                    {"AssetBundles/Config/state_mutex_fireball.csv", none}};
    StateMutexManager::Init();
    Agent().OnActionStart.Add(this,
                              [this](Node*, BaseAction& action) { told += fmt::format("+{} ", action.myCookie()); });
    Agent().OnActionEnd.Add(this, [this](Node*, BaseAction& action, bool isBreak) {
      told += fmt::format("-{}{} ", action.myCookie(), isBreak ? "!" : "");
    });
  }
  void TearDown() override {
    // The enemy is gone after the test that removes it. Otherwise its listeners, which point at
    // this fixture, are dropped before the fixture is destroyed.
    if (enemy) Agent().ClearListener();
  }
  ActionAgent& Agent() { return *enemy->myActionAgent; }
  std::string Told() { return std::exchange(told, {}); }
  // A time of -1 sets no limit: such a status runs until something else ends it.
  Ref<StatusActionEntity> Of(int32_t cookie, MyActionType type, MySubActionType sub = {}, float time = -1) {
    return MakeAction<StatusActionEntity>(cookie, [=](auto& status) {
      status.ActionType = type;
      status.SubActionType = sub;
      status.Time = time;
    });
  }
  bool IsPaused(int32_t cookie) { return Agent().GetActionByCookie(cookie)->myPaused; }
};

TEST_F(ActionRunner, TheTablesTellHowANewActionMeetsARunningOne) {
  using Sub = MySubActionType;
  struct Case {
    MyActionType type;
    Sub sub;
    bool allowed;
    const char* told;
    bool paused;
  };
  for (auto [type, sub, allowed, expected, paused] : std::initializer_list<Case>{
           {Stun, Sub::None, true, "+1 -1 +2 ", false},
           {Freeze, Sub::None, false, "+1 -1 +2 ", false},  // the server has the last word
           {Poison, Sub::None, true, "+1 -1 +2 ", false},
           {Fire, Sub::None, true, "+1 +2 ", true},
           {Cure, Sub::None, true, "+1 +2 ", false},
           {Cure, Sub::DurianFire, false, "+1 -1 +2 ", false},
           {Fire, Sub::DurianFire, false, "+1 -1 +2 ", false},  // ending wins over pausing
           {Cure, Sub::CollideOut, true, "+1 +2 ", false},      // sub-kinds don't pause
       }) {
    SCOPED_TRACE(fmt::format("{} {}", int(type), int(sub)));
    StartAction(kEnemy, Of(1, Status, Sub::GridTerrain));
    // This is what the tables say of a new action. The record that follows is started whatever the
    // answer, so a refused Freeze still gives +2.
    EXPECT_EQ(Agent().CanDoAction(type, sub), allowed);
    StartAction(kEnemy, Of(2, type, sub));
    EXPECT_EQ(Told(), expected);
    // The test for a running cookie has to come first, since IsPaused follows the pointer that it
    // finds, and an ended action leaves none.
    EXPECT_EQ(Agent().HasCookiePlaying(1) && IsPaused(1), paused);
    // The handler keeps the records and the agent the running actions. Both have to shrink
    // together when the new action ends the old one.
    EXPECT_EQ(Agent().myHandler->Actions.size(), Agent().Actions().size());
    Agent().ClearAction();
    // Clearing logs ends too, and they must not leak into the next case.
    Told();
  }
}

TEST_F(ActionRunner, TheNewestEndsFirstAndWhomTheNewOneNamesIsBroken) {
  for (int32_t cookie : {1, 2, 3}) StartAction(kEnemy, Of(cookie, Status));
  EXPECT_EQ(Agent().GetCurrentCountByActionType(Status), 3);
  EXPECT_TRUE(Agent().IsCurrentOnlyActionType(Status));
  auto stun = Of(4, Stun);
  // The Stun ends each Status anyway, from the newest to the oldest. Naming cookie 2 here only
  // turns its end into a break, hence -3 -2! -1.
  stun->EndInfoList = {MakeRecord<ActionEndInfo>([](auto& end) { end.Cookie = 2; })};
  StartAction(kEnemy, stun);
  // An immediate action is over within this call, and its end is told before its start: -5 +5.
  StartAction<ImmediateActionEntity>(kEnemy, 5, [](auto& record) { record.ActionType = Pick; });
  EXPECT_EQ(Told(), "+1 +2 +3 -3 -2! -1 +4 -5 +5 ");
  EndAction(kEnemy, 4);
  EXPECT_TRUE(Agent().IsCurrentActionType(Idle));
  EXPECT_FALSE(Agent().IsEnabled());
}

TEST_F(ActionRunner, APausedActionOutlastsItsTimeUntilTheLastPauseEnds) {
  StartAction(kEnemy, Of(1, Status, {}, 0.2f));
  StartAction(kEnemy, Of(2, Fire));
  StartAction(kEnemy, Of(3, Halt));
  EndAction(kEnemy, 2);
  // The 0.2 s of action 1 run out in here, but Halt still holds it. Ending Fire lifted just one of
  // two pauses, so 1 ends in the first frame after Halt is gone.
  Wait(0.5);
  EXPECT_TRUE(IsPaused(1));
  EndAction(kEnemy, 3);
  Step();
  EXPECT_EQ(Told(), "+1 +2 +3 -2 -3 -1 ");

  StartAction(kEnemy, Of(4, Status));
  StartAction(kEnemy, Of(5, Fire));
  // Fire is broken off, yet its pause of action 4 stays. The end of 4 must then cope with a pause
  // whose cause no longer exists.
  Agent().ClearBut({Status});
  EXPECT_EQ(Told(), "+4 +5 -5! ");
  EXPECT_TRUE(IsPaused(4));
  EndAction(kEnemy, 4);  // nothing points at the one that was cleared
}

TEST_F(ActionRunner, AnEndMayEndOthersOfTheSameRunner) {
  // Four ways to end actions: by a new one, by type, by clearing and by running out of time.
  std::function<void()> ends[] = {[&] { StartAction(kEnemy, Of(9, Stun)); },
                                  [&] { Agent().EndActionByType(Status, /*isBreak=*/false); },
                                  [&] { Agent().ClearBut({}); }, [&] { Wait(0.2); }};
  for (auto& end : ends) {
    for (int32_t cookie : {1, 2, 3}) StartAction(kEnemy, Of(cookie, Status, {}, 0.1f));
    // Ending 3 ends 1 and 2 from inside the runner's own work, so its list shrinks under it.
    // Exactly three ends show that no action was ended twice or left over.
    Agent().GetActionByCookie(3)->OnEnd.Add(this, [this](BaseAction&) {
      EndAction(kEnemy, 1);
      EndAction(kEnemy, 2);
    });
    end();
    EXPECT_EQ(std::ranges::count(Told(), '-'), 3);
    Agent().ClearAction();
    Told();
  }
}

TEST_F(ActionRunner, TheClientsOwnActionsEndByRecordOnly) {
  // The first cookie that the agent hands out is -1, which keeps it apart from the positive ones
  // in records. Ending it by a direct call leaves it running; the end record with the same cookie
  // is what stops it.
  int32_t cookie = Agent().NewCookie();
  Agent().DoAction(Of(cookie, Status));
  Agent().EndActionByCookie(cookie, /*isbreak=*/true);
  EXPECT_TRUE(Agent().HasCookiePlaying(-1));
  EndAction(kEnemy, cookie);
  EXPECT_TRUE(Agent().IsCurrentIdle());
}

TEST_F(ActionRunner, ARecordThatNeverRanWaitsForARefreshOrItsEnd) {
  ExpectError("Unknown action type, entity: AccessoryActionEntity");
  // While the object is inactive its records are kept but not run. Activation alone starts
  // nothing; the refresh does, and by then 2 and 3 have been ended, so just 1 begins.
  enemy->node->SetActive(false);
  StartAction(kEnemy, Of(1, Status));
  StartAction(kEnemy, Of(2, Status));
  enemy->node->SetActive(true);
  StartAction<AccessoryActionEntity>(kEnemy, 3, [](auto&) {});
  EXPECT_EQ(Told(), "");
  EndAction(kEnemy, 2);
  EndAction(kEnemy, 3);
  Agent().RefreshActions();
  EXPECT_EQ(Told(), "+1 ");
  // One error, from the arrival of 3: neither its end nor the refresh complains again.
  EXPECT_EQ(logged.Errors().size(), 1);
}

TEST_F(ActionRunner, ChangesAreToldOnceAFrame) {
  int changes = 0;
  Agent().OnActionStateChanged.Add(this, [&](Node*) { ++changes; });
  // Three starts in one frame count as one change. The two that last 0.2 s end together and make
  // the second.
  StartAction(kEnemy, Of(1, Status));
  StartAction(kEnemy, Of(2, Status, {}, 0.2f));
  StartAction(kEnemy, Of(3, Status, {}, 0.2f));
  Wait(0.15);
  EXPECT_EQ(changes, 1);
  Wait(0.5);
  EXPECT_EQ(changes, 2);
}

TEST_F(ActionRunner, ARemovedObjectDropsItsActionsWithoutTheirEnds) {
  auto status = Of(1, Status);
  status->EffectID = kHeld;
  status->EndEffectId = kOtherHeld;
  StartAction(kEnemy, status);
  // Fetched now because Agent() goes through the enemy, which doesn't outlive the removal. The
  // action is broken off, but its record stays in the handler and no end effect is played.
  auto handler = Agent().myHandler;
  RemoveEntity(kEnemy);
  EXPECT_EQ(Told(), "+1 -1! ");
  EXPECT_EQ(handler->Actions.size(), 1);
  EXPECT_EQ(Runs(kHeld).size() + Runs(kOtherHeld).size(), 0);
}

TEST_F(ActionRunner, AListGoesOnPastWhatIsWrongInIt) {
  ExpectError("MsgActionList");
  Receive(MsgType::GAME_ACTION_LIST, MakeRecord<ActionListMsg>([&](auto& msg) {
            // 77 is no entity, and the fourth id has no action to go with it: two errors, while 1
            // and 3 start as usual. The end list then passes over cookie 2, which never ran.
            msg.EntityIdList = {kEnemy, 77, kEnemy, kEnemy};
            msg.ActionList = {Of(1, Status), Of(2, Status), Of(3, Status)};
          }));
  EXPECT_EQ(logged.Errors().size(), 2);
  Receive(MsgType::GAME_ACTION_END_LIST, MakeRecord<ActionEndListMsg>([&](auto& msg) {
            msg.EntityId = kEnemy;
            for (int32_t cookie : {1, 2, 3})
              msg.EndInfoList.push_back(MakeRecord<ActionEndInfo>([=](auto& end) { end.Cookie = cookie; }));
          }));
  EndAction(77, 1);
  EXPECT_EQ(Told(), "+1 +3 -1! -3! ");
}

TEST_F(ActionRunner, AnActionThatFailsIsNamedAndCanStillBeEnded) {
  ExpectError("StartAction excep, action = ArmWeaponAction type:ArmWeapon actionId:0 objId:2 objClassId:100\nexcep:");
  // There is no weapon 77, so the start fails and is logged. The record must still be found by its
  // cookie afterwards, or the agent would not return to idle.
  StartAction<ArmWeaponActionEntity>(kEnemy, 1, [](auto& arm) { arm.WeaponId = 77; });
  EXPECT_EQ(logged.Errors().size(), 1);
  Step();
  EndAction(kEnemy, 1);
  EXPECT_TRUE(Agent().IsCurrentIdle());
}

}  // namespace
