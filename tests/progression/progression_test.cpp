// Ranks, seasons, the battle pass, tasks and leaderboards, by clicks from the lobby.

#include "../collection/collection_fixture.h"
#include "progression/battle_pass.h"
#include "progression/leaderboards.h"
#include "progression/player_rank_manager.h"
#include "progression/screens/rank_panels.h"
#include "progression/season_manager.h"
#include "progression/task_manager.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "server/mail.h"
#include "server/shop.h"
#include "startup/my_scene_manager.h"
#include "ui/windows/window_manager.h"

namespace {

// The tests click through a client's lobby by widget name while an in-process server answers, then
// check what the windows show and what the player's data holds. Me() is the client's copy of the
// player and MeOnServer() the server's. A test that sets up data by hand for both has to write the
// same value to each, as ExpectSameAsOnServer compares the two. Replies come later than the click
// or request that asked for them, so values are read after a WaitUntil, a WaitFor or a short Wait.
// Dates come from the clock, which a test moves to end a week or a season.
struct Progressing : CollectionTest {};

TEST_F(Progressing, ATaskEarnsALevelOfThePass) {
  int32_t before = Me().BattleExp();
  Click("TasksBtn");
  Look("tasks");
  Click("Tasks/GetBtn");
  // The experience is noted before the click because the reply may change it at any time
  // afterwards.
  ASSERT_TRUE(WaitUntil([&] { return Me().BattleExp() > before; }, 2));
  // One level takes 130, so this crosses exactly one border wherever he stands: from 0 he comes to
  // 130, from 129 to 259, and both are level 2.
  Gets({{static_cast<int32_t>(PlayerItemType::BattleExp), 130}});
  Wait(0.5);
  Look("pass_level_up");
  Click("BattleLevelUpPanel/ConfirmBtn");
  // The level window has to be confirmed first. Replacing a task asks for a confirmation of its
  // own, and the count rises to 1 when the reply is in.
  Click("Tasks/RefreshBtn");
  Click("ConfirmDialog/ConfirmBtn");
  EXPECT_TRUE(WaitUntil([] { return TaskManager::CountReplacedToday(Me()) == 1; }, 2));
  Click("WeeklyTaskToggle");
  Look("weekly");
  ExpectSameAsOnServer();
}

TEST_F(Progressing, WhoComesInTheMiddleOfASeasonBeginsWithThatWeeksTasks) {
  int64_t daysIntoSeason = DateTime::Now().TotalDays() - SeasonManager::GetPlayerSeason().StartTime.TotalDays();
  // Days 0 to 6 are week 1 and day 7 opens week 2, hence the + 1. Late in a long season the result
  // is held at the last week that has tasks.
  int64_t presentWeek = std::min<int64_t>(daysIntoSeason / 7 + 1, TaskManager::GetSeasonMaxWeek(Me().Season));
  // Comparing two truths checks both directions: tasks of earlier weeks must have expired, and
  // those of this week and later ones must not.
  for (auto& task : TaskManager::TasksOf(Me(), TaskType::BattleWeekly))
    EXPECT_EQ(task->TaskState == TaskState::Expired, task->Info()->Week < presentWeek) << task->Info()->Week;
}

TEST_F(Progressing, AWeekThatOnlyAWrongClockHasEndedIsOpenAgain) {
  constexpr int32_t kPresentWeek = 2;
  // 8 / 7 + 1 = 2, so this date has to stay within days 7 to 13 of the season for kPresentWeek to
  // hold.
  clock.Set(SeasonManager::GetPlayerSeason().StartTime.AddDays(8));  // long before the account was made
  // The clock is moved before the restart, so that he enters the lobby on the earlier date and the
  // weekly tasks are judged by it.
  Restart();
  ASSERT_TRUE(EnterLobby());
  for (auto& task : TaskManager::TasksOf(Me(), TaskType::BattleWeekly))
    EXPECT_EQ(task->TaskState == TaskState::Expired, task->Info()->Week < kPresentWeek) << task->Info()->Week;
}

TEST_F(Progressing, ThePassCallsUntilItsRewardsWereSeen) {
  // Both buttons lead to the same panel. The mark must still be there after the visit by way of
  // the tasks and go only after the one by way of the pass, so the order of the two matters.
  for (auto* button : {"TasksBtn", "BattlePassBtn"}) {
    EXPECT_TRUE(FindVisible("BattlePassBtn/Mark")) << button;
    Click(button);
    ASSERT_TRUE(WaitFor("BattlePassPanel"));
    Look(button);
    CloseWindowsAbove();
  }
  EXPECT_FALSE(FindVisible("BattlePassBtn/Mark"));
}

TEST_F(Progressing, ThePassOpensItsSecondRow) {
  Click("BattlePassBtn");
  Look("pass");
  Click("ScrollGrid/GetBtn");
  Look("pass_missed");
  Click("BuyBattlePassBtn");
  Look("pass_offer");
  Click("BuyPassLevelBtn");
  Click("ConfirmDialog/ConfirmBtn");
  Look("pass_unlocked");
  Click("BattlePassUnLockPanel/ConfirmBtn");
  Click("BattleLevelUpPanel/ConfirmBtn");
  // He had reached level 4 by himself, and the dearer pass adds 20: 4 + 20 = 24.
  EXPECT_EQ(Me().BattleLevel(), 24);
  Click("BuyLevelBtn");
  // One click here makes it two levels, which cost 160 diamonds together and lead from 24 to 26.
  Click("BuyLeveRightBtn");
  Look("pass_levels");
  Click("BuyLeveBtn");
  for (auto* value : {"160", "2", "26"})  // diamonds, levels, and the level that he will have
    EXPECT_NE(TextOf("ConfirmDialog/Content").find(value), std::string::npos) << value;
  Click("ConfirmDialog/ConfirmBtn");
  Click("BattleLevelUpPanel/ConfirmBtn");
  EXPECT_EQ(Me().BattleLevel(), 26);
  Click("BuyBattleLevelPanel/CloseBtn");
  Click("GetAllBtn");
  // The list of levels that can still be claimed runs empty on the client once the reply has been
  // applied. Only then do the two reward sets have to agree in size.
  EXPECT_TRUE(WaitUntil([] { return BattleRewardManager::AllCanGetLevels(Me()).empty(); }, 2));
  EXPECT_EQ(Me().BattleRewardSet.size(), MeOnServer().BattleRewardSet.size());
  ExpectSameAsOnServer();
  ASSERT_TRUE(WaitFor("MuchCollectionRewardDialog"));
  Look("pass_all");
  auto labels = FindVisible("MuchCollectionRewardDialog")->GetAll<Label>();
  // Several levels pay gold, which the dialog must add up under a single label. A second label
  // with this text would mean that the levels were listed one by one.
  EXPECT_EQ(std::ranges::count(labels, "金币", [](auto* label) { return label->text; }), 1) << "one sum for all levels";
}

// The track ends with level 160, and the dearer pass comes with 20 levels.
TEST_F(Progressing, ThePassIsSoldWithLevelsOnlyWhereTheyCount) {
  // From 140 the pass leads to 140 + 20 = 160, just the end of the track. From 141 it would lead
  // to 161, so the button for it must be missing while the plain pass stays on offer.
  for (auto [level, hasRoom] : {std::pair(140, true), {141, false}}) {
    SCOPED_TRACE(level);
    // Level 1 begins at 0, so level n begins at (n - 1) * 130; level 140 begins at 139 * 130 =
    // 18070. Both copies are set, as the window reads the client's and the purchase is decided by
    // the server.
    for (auto* me : {&Me(), &MeOnServer()}) me->ItemDict[PlayerItemType::BattleExp] = (level - 1) * 130;
    WindowManager::Instance()->Popup("BuyBattlePassPanel");
    Look(Format("pass_offer_{0}", level));
    EXPECT_TRUE(FindVisible("BuyPassBtn"));
    EXPECT_EQ(bool(FindVisible("BuyPassLevelBtn")), hasRoom);
    CloseWindow();
    Wait(0.5);
  }
  int32_t diamonds = MeOnServer().Diamond();
  int32_t answer = 0;
  // The last round left him at level 141. This request goes past the window, which has no button
  // for it, and so shows that the server refuses by itself.
  GameNetUtils::PlayerRPC(ReqType::PLAYER_BUY_SEASON_BATTLE_PASS, true, [&](int32_t errCode) { answer = errCode; });
  // The answer starts at 0 and a success would leave it there, so only an error code ends the
  // wait. The diamonds are compared after that, when a purchase would already have been charged.
  EXPECT_TRUE(WaitUntil([&] { return answer != 0; }, 2));
  EXPECT_EQ(MeOnServer().Diamond(), diamonds);
}

TEST_F(Progressing, TheFreeRowOfThePassHasWhatNoShopSells) {
  constexpr int32_t kTrialCard = 6000;
  constexpr int32_t kGoldCard = 5300;
  constexpr int32_t kKeyCard = 5301;
  constexpr int32_t kCostumeCoupon = 6400;
  constexpr int32_t kCostumeExtension = 6600;
  constexpr int32_t kBlackCoins = 11;
  // The trial card is left out because it turns into gold. The black coins have to stay last, as
  // the wait below reads their old amount with before.back().
  const std::array items = {kGoldCard, kKeyCard, kCostumeCoupon, kCostumeExtension, kBlackCoins};
  std::array<int32_t, items.size()> before;
  std::ranges::transform(items, before.begin(), [](int32_t id) { return Me().GetCollectionAmount(id); });
  // 2000 is 15 levels of 130 and 50 more, so even from 0 he would reach level 16.
  Gets({{static_cast<int32_t>(PlayerItemType::BattleExp), 2000}});
  // Without the pass only the free row pays, so whatever arrives below must come from there.
  ASSERT_FALSE(Me().HasBattlePass);
  // With 0 the operation claims all open levels at once instead of a single one.
  OperPlayerGetBattleReward::DoOperation(0);
  ASSERT_TRUE(WaitUntil([&] { return Me().GetCollectionAmount(kBlackCoins) > before.back(); }, 2));
  EXPECT_FALSE(Me().ExistCollection(kTrialCard)) << "He has Mika, so he gets gold for it.";
  for (size_t i = 0; i < items.size(); ++i) EXPECT_GT(Me().GetCollectionAmount(items[i]), before[i]) << items[i];
  ExpectSameAsOnServer();
}

TEST_F(Progressing, KeysForWhichThereIsNoRoomArePaidOutInGold) {
  // 12 * 130 = 1560 is the first point of level 13, as level 1 begins at 0.
  constexpr int32_t kExpOfLevel13 = 12 * 130;
  for (auto* me : {&Me(), &MeOnServer()}) {
    me->ItemDict[PlayerItemType::BattleExp] = kExpOfLevel13;
    // Levels claimed earlier would pay nothing, and the sums below count from the first level on.
    me->BattleRewardSet.clear();
    me->ItemDict[PlayerItemType::Key] = 990;
  }
  int32_t gold = Me().Money();
  OperPlayerGetBattleReward::DoOperation(0);  // Three of these levels bring 30 keys each.
  // From 990 the first 30 keys still go in whole and give 1020. The other two lots find no room
  // and become 60 gold each, which is the 2 * 60 in the sum below.
  ASSERT_TRUE(WaitUntil([] { return Me().Key() == 1020; }, 2));
  constexpr int32_t kGoldOfFirstLevel = 200;
  constexpr int32_t kGoldForTrialCard = 300;  // The second level has one for a hero who is his.
  EXPECT_EQ(Me().Money(), gold + kGoldOfFirstLevel + kGoldForTrialCard + 2 * 60);
  ExpectSameAsOnServer();
}

TEST_F(Progressing, ARanksRewardIsClaimedOnce) {
  Click("RankBtn");
  Look("rank");
  Click("RankAwardBtn");
  Click("CollectionRewardDialog/ConfirmBtn");
  // The claim is recorded by rank on the server, so a second one for the same rank can be
  // recognised.
  EXPECT_TRUE(MeOnServer().RankRewardSet.contains(Me().Rank));
  struct Link {
    std::string button, window;
  };
  // RankAwardBtn comes again on purpose: its first click paid the reward, and with nothing left to
  // claim the same button must now open the panel.
  for (auto& [button, window] : {Link{"RankAwardBtn", "RankAwardPanel"}, Link{"SeasonAwardBtn", "SeasonAwardPanel"},
                                 Link{"LadderBtn", "RankScorePanel"}, Link{"HistoryBtn", "RankingHistoryPanel"}}) {
    Click(button);
    Look(window);
    Click(window + "/CloseBtn");
  }
  ExpectSameAsOnServer();
}

TEST_F(Progressing, AChangeOfRankEndsOnTheNewStanding) {
  struct Case {
    const char* name;
    int32_t preScore, score, preRank, rank, stars;
  };
  // Rank 9 begins at 26 and a star is one point: 28 - 26 = 2 stars, 29 - 26 = 3. The border, 30,
  // counts as rank 9 on the way up and as rank 10 on the way down, so 30 to 31 is a rise with 31 -
  // 30 = 1 star, and 30 to 29 is a fall.
  for (auto [name, preScore, score, preRank, rank, stars] : {Case{"gain", 27, 28, 9, 9, 2},
                                                             {"loss", 28, 27, 9, 9, 1},
                                                             {"two lost", 29, 27, 9, 9, 1},
                                                             {"rise", 30, 31, 9, 10, 1},
                                                             {"fall", 30, 29, 10, 9, 3},
                                                             {"saved", 28, 28, 9, 9, 2}}) {
    // Equal scores stand for a star saved by the card, which has a popup of its own. Both
    // functions take the same arguments, so one call serves all cases.
    auto popup = score == preScore ? RankChangePanel::PopupOnProtectScoreCardUsed : RankChangePanel::PopupIfChanged;
    popup(preScore, score, preRank, rank, OrderedPopupPriority::Low);
    ASSERT_TRUE(WaitFor("RankChangePanel/CloseText"));
    SavePicture(std::string("rank_") + name);
    EXPECT_EQ(TextOf("RankChangePanel/TextRank"), LanguageManager::GetText(Format("rank_{0}", rank))) << name;
    // The row also holds places that are switched off and places whose star is out, so a place
    // counts only when it and its star are both active.
    auto lit = [](Node* place) { return place->IsActive() && place->Child("Star")->IsActive(); };
    EXPECT_EQ(std::ranges::count_if(FindVisible("RankChangePanel/StarsRoot")->Children(), lit), stars) << name;
    EXPECT_EQ(bool(FindVisible("RankChangePanel/ProtectObj")), score == preScore);
    // The window is closed before the next round, otherwise the next WaitFor could find the old
    // one.
    Click("RankChangePanel/CloseBtn");
  }
}

// The phone's "back" closes the window, too.
TEST_F(Progressing, ABurstForARiseEndsWithItsWindow) {
  // Without a window there is no slot, and that counts as no effects rather than as a failure.
  auto effects = [] {
    auto* slot = FindVisible("RankChangePanel/EffectSlot");
    return slot ? slot->Children().size() : 0;
  };
  RankChangePanel::PopupIfChanged(30, 31, 9, 10, OrderedPopupPriority::Low);
  ASSERT_TRUE(WaitUntil([&] { return effects() == 1; }, 5));
  // Escape closes the window while the burst still plays, without going through its close button.
  WindowManager::Instance()->GetTopWindow()->OnEscapeClick();
  Wait(0.5);
  // A fall from 31 to 30 has no burst of its own, so any effect in the slot would be left over
  // from the first window.
  RankChangePanel::PopupIfChanged(31, 30, 10, 9, OrderedPopupPriority::Low);
  ASSERT_TRUE(WaitFor("RankChangePanel/CloseText"));
  EXPECT_EQ(effects(), 0u);
}

TEST_F(Progressing, TheLastSeasonGoesOnWithoutAnEnd) {
  // No season begins after 2100, so this date yields the last one, which has no successor to tell
  // its end. The windows below must open all the same.
  Me().Season = MeOnServer().Season = SeasonManager::CalcSeason(DateTime::Of(2100, 1, 1), 0).Id;
  Wait(3);  // the camera comes to rest
  TapObject("StandardBtn");
  EXPECT_TRUE(WaitFor("RankAwardBtn"));
  Click("HistoryBtn");
  EXPECT_TRUE(WaitFor("RankingHistoryPanel"));
  CloseWindowsAbove();
  Click("BattlePassBtn");
  EXPECT_TRUE(WaitFor("ScrollGrid/GetBtn"));
  Click("BuyPassBtn");
  Look("pass_last_season");
}

TEST_F(Progressing, AwardsSumWhatIsNamedTwiceAndSkipWhatIsUnknown) {
  // The unknown id must be reported as an error, and the test expects that report.
  ExpectError("999999");
  AwardManager::Rewards rewards;
  // Id 1 is gold and comes twice with 7, so 14 are due. The unknown id between them must not stop
  // the second one from being counted.
  for (int32_t id : {1, 999'999, 1}) {
    rewards.emplace_back(New<ChestRewardData>())->Id = id;
    rewards.back()->Amount = 7;
  }
  int32_t before = Me().Money();
  auto& awards = *AwardManager::Instance();
  AwardManager::Items told;
  awards.RewardListToPlayerItemDict(rewards, told);
  EXPECT_EQ(told, (AwardManager::Items{{PlayerItemType::Money, 14}}));
  // This pays the client's copy alone, so the two copies are not compared here.
  awards.Award(rewards, DCSourceOperate::Debug);
  EXPECT_EQ(Me().Money(), before + 14);
}

TEST_F(Progressing, AMatchsKeysAndMedalsFlyToTheirChests) {
  // Two medals are in hand, and the three he wins make the 5 checked at the end.
  Me().ItemDict[PlayerItemType::Medal] = MeOnServer().ItemDict[PlayerItemType::Medal] = 2;
  Reward won{{static_cast<int32_t>(PlayerItemType::Key), 20}, {static_cast<int32_t>(PlayerItemType::Medal), 3}};
  // The weak pointer turns empty when the old lobby is destroyed. Without waiting for that, the
  // checks below could read the old button instead of the new one.
  Weak<Node> left = FindVisible("KeyChestBtn");
  MySceneManager::Instance()->EnterLobbyScene();
  ASSERT_TRUE(WaitUntil([&] { return !left; }));
  // The server's copy is paid first, and what Give returns is handed to the client to be shown in
  // the new lobby.
  AwardManager::Instance()->AwardOnGameComplete(1, Give(MeOnServer(), won, DCSourceOperate::GameEnd));
  // The chest first shows the 130 keys he had before the match, though the win is already known.
  EXPECT_TRUE(WaitUntil([] { return FindVisible("KeyChestBtn") && TextOf("KeyChestBtn/Text") == "130/100"; }, 5));
  // Any other text means that the first keys have landed, so the picture is taken on the way from
  // 130 to 150.
  EXPECT_TRUE(WaitUntil([] { return TextOf("KeyChestBtn/Text") != "130/100"; }, 10));
  SavePicture("flying");
  EXPECT_TRUE(WaitUntil([] { return TextOf("KeyChestBtn/Text") == "150/100"; }, 10));
  EXPECT_EQ(Me().Medal(), 5);
  ExpectSameAsOnServer();
}

TEST_F(Progressing, AFinishedDailyTaskIsFollowedByAnotherOne) {
  auto& player = MeOnServer();
  player.LastDailyBattleTaskRefreshTime = DateTime::Now().AddDays(-4);  // so that a new one is due after each
  // Each round finishes the first task on the server and lets the client claim it. Three must
  // remain each time: the finished one leaves the front and a new one joins at the back.
  for (int round = 0; round < 8; ++round) {
    auto finished = TaskManager::TasksOf(player, TaskType::BattleDaily)[0];
    finished->CompletedTimes = finished->Info()->CompleteTimes();
    OperPlayerReceiveTaskReward::DoOperation(finished->TaskId);
    Wait(0.2);
    auto tasks = TaskManager::TasksOf(player, TaskType::BattleDaily);
    ASSERT_EQ(tasks.size(), 3u);
    EXPECT_NE(tasks[0]->TaskId, finished->TaskId) << "it has gone";
    // The newcomer stands last and must be of another class than the task just done.
    EXPECT_NE(tasks.back()->TaskClassId, finished->TaskClassId);
  }
}

TEST_F(Progressing, TasksKeepTheirPlacesAndUnknownOnesAreSkipped) {
  ExpectError("There is no task 999999");
  int32_t known = TaskManager::TasksOf(Me(), TaskType::BattleDaily)[0]->TaskClassId;
  // This sends a task update as the server would, and returns the ids the client then holds, in
  // their order.
  auto push = [&](bool all, const List<int32_t>& gone, const List<int32_t>& ids) {
    auto msg = New<PlayerTaskUpdateMsg>();
    msg->UpdateAll = all;
    msg->RemoveTaskList = gone;
    msg->LastDailyRefreshTime = DateTime::Now();
    for (int32_t id : ids) {
      auto& task = *msg->TaskList.emplace_back(New<TaskData>());
      task.TaskId = id;
      // Task 9 gets a class that no table has, which brings about the error expected above.
      task.TaskClassId = id == 9 ? 999'999 : known;
    }
    server.Announce(MsgType::PLAYER_TASK_UPDATE, msg);
    Wait(0.2);
    List<int32_t> held;
    for (auto& task : Me().Tasks) held.push_back(task->TaskId);
    return held;
  };
  // The window stays open, so each update also has to pass through the list on display.
  Click("TasksBtn");
  // A full update replaces whatever he held, which leaves 7 and 5 in this order.
  push(true, {}, {7, 5});
  // Removal comes before adding: 7 leaves, 5 moves to the front, and then 7 and 9 are appended. In
  // the other order 7 would be missing at the end.
  EXPECT_EQ(push(false, {7}, {7, 9}), (List<int32_t>{5, 7, 9}));
  // News of a task he already holds changes it in place and doesn't move it to the back.
  EXPECT_EQ(push(false, {}, {5}), (List<int32_t>{5, 7, 9}));
  // Task 9 stays in the raw list but has no known class, so a search by type passes over it.
  EXPECT_EQ(TaskManager::TasksOf(Me(), TaskType::BattleDaily).size(), 2u);

  Me().BattleTaskReplaceTimesToday = 3;
  // 365 days ago is the same month and day of another year, unless a 29 February lies between. The
  // count must therefore look at the whole date, and the old 3 no longer counts today.
  Me().LastDailyBattleTaskReplaceTime = DateTime::Now().AddDays(-365);
  EXPECT_EQ(TaskManager::CountReplacedToday(Me()), 0);
}

TEST_F(Progressing, ANewSeasonPaysAndSetsHimBack) {
  // The request made on entering has to be over first. Its reply could otherwise arrive after the
  // season is set back below and spoil the start of the test.
  ASSERT_TRUE(WaitUntil([&] { return std::ranges::count(server.receivedRequests, ReqType::PLAYER_UPDATE_SEASON); },
                        2));  // asked on entering
  Wait(0.3);
  int32_t season = Me().Season;
  // The rank to expect is read from the table now, because his own rank has changed by the time of
  // the check.
  int32_t rank = PlayerRankManager::GetRankInfo(Me().Rank)->NewSeasonRank;
  // Both copies go back one season while the date stays, so for him the present season is a new
  // one.
  Me().Season = MeOnServer().Season = season - 1;
  Click("RankBtn");
  CloseWindow();
  Look("season_new");
  // The three windows follow one another: the new season, the reward for the old one, and then the
  // rank he begins with.
  Click("NewSeasonPanel/ConfirmBtn");
  Click("SeasonRewardDialog/ConfirmBtn");
  Wait(1);
  SavePicture("season_rank");
  Click("SeasonRankPanel/ConfirmBtn");
  EXPECT_FALSE(FindVisible("NewSeasonParentPanel"));
  EXPECT_EQ(Me().Season, season);
  EXPECT_EQ(Me().Rank, rank);
  // Level 1 shows that the experience of the old pass is gone as well.
  EXPECT_EQ(Me().BattleLevel(), 1);
  ExpectSameAsOnServer();
}

TEST_F(Progressing, ASeasonThatEndsWhileHeLooksAtTheLobbyMovesHimOn) {
  int32_t season = Me().Season;
  Wait(3);
  CloseWindowsAbove();
  // The clock runs on from here, ten seconds before the year and the season end. After five he
  // must still be in the old season, and soon after that in the next one without a click.
  clock.Set(DateTime::Of(2026, 12, 31, 23, 59, 50));
  Wait(5);
  EXPECT_EQ(Me().Season, season);
  ASSERT_TRUE(WaitUntil([&] { return Me().Season == season + 1; }, 10));
  EXPECT_TRUE(WaitFor("NewSeasonPanel"));
}

TEST_F(Progressing, AStarThatACardHasSavedIsAlsoToldInTheLobby) {
  Gets({{AwardManager::kProtectScoreCardId, 1}});
  // The message comes straight from the server, with no match before it, so the lobby itself must
  // open the window.
  server.PushTo(Me().Id, MsgType::PLAYER_USE_PROTECT_SCORE_CARD);
  EXPECT_TRUE(WaitFor("RankChangePanel/ProtectObj"));
  // Once the window has told him, the flag must be down again.
  EXPECT_FALSE(AwardManager::Instance()->ProtectScoreCardUsed);
}

TEST_F(Progressing, ASeasonThatEndsSellsNothingMoreAndMailsWhatWasntClaimed) {
  Click("BattlePassBtn");
  WindowManager::Instance()->Popup("BuyBattlePassPanel");
  ASSERT_TRUE(WaitFor("BuyPassLevelBtn"));
  // The offer is hidden and shown again before the season ends, and must still notice the end and
  // close.
  WindowManager::Instance()->Popup("ShopPanel");  // It hides the offer for a while.
  Wait(0.3);
  WindowManager::Instance()->Close("ShopPanel");
  Wait(0.3);
  // The task is finished but not claimed, and only on the server. Its experience lifts him from
  // level 4 to 5, which the mail has to take into account.
  TaskManager::TasksOf(MeOnServer(), TaskType::BattleWeekly)[0]->TaskState = TaskState::Completed;
  clock.Set(DateTime::Of(2027, 1, 1));
  ASSERT_TRUE(WaitFor("MessageDialog"));
  EXPECT_FALSE(FindVisible("BuyBattlePassPanel"));
  CloseWindow();
  Look("season_over");
  EXPECT_FALSE(FindVisible("BattlePassPanel/BuyPassBtn"));
  EXPECT_EQ(TextOf("BattlePassPanel/SeasonEndTime"), "本赛季已结束");
  int32_t diamonds = MeOnServer().Diamond();
  int32_t answer = 0;
  // The window is gone, so the request is sent directly. The server must refuse it by itself, with
  // an error code and without taking diamonds.
  GameNetUtils::PlayerRPC(ReqType::PLAYER_BUY_SEASON_BATTLE_PASS, true, [&](int32_t errCode) { answer = errCode; });
  EXPECT_TRUE(WaitUntil([&] { return answer != 0; }, 2));
  EXPECT_EQ(MeOnServer().Diamond(), diamonds);
  Click("ScrollGrid/GetBtn");  // the first level, without a word of the pass that can't be bought any more
  ASSERT_TRUE(WaitFor("CollectionRewardDialog"));
  EXPECT_FALSE(FindVisible("BuyBattlePassBtn"));

  // Windows are closed one at a time until the new season shows itself. The second condition ends
  // the loop when nothing is left to close.
  while (!FindVisible("NewSeasonPanel") && WindowManager::Instance()->HasWindowPopup()) {
    CloseWindow();
    Wait(0.5);
  }
  ASSERT_TRUE(WaitFor("NewSeasonPanel"));
  auto& mail = *server.Get<MailService>().saved.Boxes.at(Me().Id).back().mail;
  EXPECT_EQ(mail.Title, "mail_season");  // the next four levels of the pass, the last by his task
  // Level 1 was claimed by the click above and must not come again. Levels 2 to 5 are in the mail,
  // and 5 is there only because of the finished task.
  EXPECT_EQ(mail.ItemDict, (Reward{{6000, 1}, {8, 30}, {5000, 1}, {5, 10}}));
  EXPECT_EQ(mail.ExpireTime, 0);
  // The first reward of his rank waits for him there, on his screen as well.
  for (auto* me : {&Me(), &MeOnServer()}) EXPECT_TRUE(RankReward::ForPlayer(*me, 9).first);
}

TEST_F(Progressing, NewWeeksAndSeasonsReachThoseWhoAreAway) {
  // The other client exists only for this line, so ben is no longer connected when the week
  // changes.
  auto& ben = server.GetPlayerToChange(OtherClient(*this, "ben").id);
  ben.RecordGameData(1, {.gameScore = 70});
  // The sums over all his games tell the lasting score from that of the week.
  auto scores = [&] {
    int32_t total = 0, week = 0;
    for (auto& [game, data] : ben.DataGameRecord) {
      total += data->GameScore;
      week += data->WeekGameScore;
    }
    return std::pair(total, week);
  };
  auto [total, week] = scores();
  EXPECT_GT(week, 0);
  clock.Set(DateTime::Of(2026, 12, 27, 10));  // a Sunday
  // The server needs a moment to notice the new date before the scores are read.
  Wait(1.1);
  EXPECT_EQ(scores(), std::pair(total, week));
  // Monday begins a new week: the score of the week falls to 0 and the lasting one stays.
  clock.Set(DateTime::Of(2026, 12, 28, 10));
  Wait(1.1);
  EXPECT_EQ(scores(), std::pair(total, 0));
}

// Years later the sample players still stand on all boards, and friends can be invited to the Peak Cup.
TEST_F(Progressing, TheSamplePlayersKeepTheirPlacesOnTheBoards) {
  // Each call asks anew as bob, so the board comes from the server and not from a list that Ann's
  // client has kept.
  auto board = [&](TopType type) {
    auto req = New<PlayerTopGetRequst>();
    req->TopType = type;
    req->GameId = 1;
    return OtherClient(*this, "bob").SendRequest(ReqType::PLAYER_TOP_GET, req).data.To<IntArrayResponse>().Val;
  };
  auto firstWeek = board(TopType::GameScoreWeekTop);
  // The dates lie in the last week of the old season, on the first Monday of the next one, and
  // years later.
  for (auto date : {DateTime::Of(2026, 12, 29), DateTime::Of(2027, 1, 4), DateTime::Of(2030, 7, 2)}) {
    SCOPED_TRACE(date.ToString("yyyy-MM-dd"));
    clock.Set(date);
    Wait(1.1);
    // Real players may stand on the board too, so the number of sample players is a lower bound.
    EXPECT_GE(board(TopType::GameScoreWeekTop).Count(), LocalServer::kSampleCount);
    EXPECT_GE(board(TopType::RankTop).Count(), LocalServer::kSampleCount);
  }
  // The sample players must also go on playing: a board that never changed would pass the counts
  // above.
  EXPECT_NE(board(TopType::GameScoreWeekTop), firstWeek);
}

// The best of them has rank 24, which a new season sets back to 20 (player_rank.csv). One who may play in the Peak Cup,
// for rank 4 and above, still may then.
TEST_F(Progressing, TheSamplePlayersClimbAnewInEachSeason) {
  // The ranks are sorted, so back() is the best, and two dates can be compared without regard to
  // who holds which rank.
  auto ranks = [&](DateTime date) {
    clock.Set(date);
    Wait(1.1);
    List<int32_t> found;
    for (int32_t i = 0; i < LocalServer::kSampleCount; ++i)
      found.push_back(server.GetPlayer(LocalServer::kFirstSampleId + i).Rank);
    Sort(found);
    return found;
  };
  auto last = ranks(DateTime::Of(2026, 12, 31));
  EXPECT_EQ(last.back(), 24);
  auto first = ranks(DateTime::Of(2027, 1, 1));
  EXPECT_EQ(first.back(), 20);
  auto mayPlay = [](int32_t rank) { return rank >= 4; };
  // As many may play on the first day of the season as on the last, so the setback takes nobody
  // below rank 4.
  EXPECT_EQ(std::ranges::count_if(first, mayPlay), std::ranges::count_if(last, mayPlay));
  // After a month the best is on his way, above the 20 he began with and still below 24.
  auto later = ranks(DateTime::Of(2027, 1, 31));
  EXPECT_GT(later.back(), 20);
  EXPECT_LT(later.back(), 24);
  // By March the whole list, not just the best, is again what it was at the end of the old season.
  EXPECT_EQ(ranks(DateTime::Of(2027, 3, 2)), last);
}

TEST_F(Progressing, NothingWaitsForADateThatOnlyAWrongClockHasTold) {
  constexpr int64_t kDay = 86'400'000;  // ms
  constexpr int64_t kYear = 365 * kDay;
  auto& me = MeOnServer();
  auto& nextChest = server.Get<ShopService>().saved.NextChest.at(me.Id);
  // These times lie a year ahead, as if they had been stored under a wrong clock. Left alone, they
  // would keep him waiting for a year.
  for (int64_t* time : {&me.DailyProductRefreshTime, &me.EssencesPoolUpdateTime, &me.KeyPoolUpdateTime, &nextChest})
    *time = LocalServer::Now() + kYear;
  me.LastDailyBattleTaskRefreshTime = DateTime::Now().AddDays(365);
  auto& gifts = me.PromotionGiftNewHero->Actives;
  gifts[1] = LocalServer::Now() + kYear;
  auto& ben = server.GetPlayerToChange(LocalServer::kFirstSampleId);
  // The true season is kept for the comparison while both players are put into season 4. One of
  // them enters the lobby and the other doesn't, and both must be brought back.
  int32_t season = std::exchange(me.Season, 4);
  ben.Season = 4;
  Restart();
  ASSERT_TRUE(EnterLobby());
  // The references taken above are read again after the restart, so the server's player data has
  // to stay in place through it.
  EXPECT_EQ(std::tuple(Me().Season, me.Season, ben.Season), std::tuple(season, season, season));
  EXPECT_LE(me.LastDailyBattleTaskRefreshTime, DateTime::Now());
  for (int64_t time : {me.EssencesPoolUpdateTime, me.KeyPoolUpdateTime}) EXPECT_LE(time, LocalServer::Now());
  // These two name the next time something is due, so they may lie ahead, but by no more than a
  // day. The pools above hold the time of their last update, which can't be later than now.
  for (int64_t time : {me.DailyProductRefreshTime, nextChest}) EXPECT_LE(time, LocalServer::Now() + kDay);
  EXPECT_TRUE(WaitUntil([&] { return gifts.at(1) <= LocalServer::Now() + 2 * kDay; }, 2));
}

TEST_F(Progressing, TheBoardsShowTheBestAndHisOwnPlace) {
  server.GetPlayerToChange(LocalServer::kFirstSampleId).Rank = 999;  // a rank of a newer table
  Click("RankingBtn");
  ASSERT_TRUE(WaitFor("SelfUnit"));
  Look("top");
  EXPECT_EQ(TextOf("SelfUnit/NameText"), "Ann");
  Click("TopPanel/FriendToggle");
  Look("top_friends");
  // The second click takes the filter for friends off again, so the boards below are those of
  // everyone.
  Click("TopPanel/FriendToggle");
  // The next request for a board stays without its answer. His own line must then be hidden
  // instead of showing the place from another board.
  server.MisbehaveOnce(ReqType::PLAYER_TOP_GET, ServerFront::Missing);
  Click("Game2Tab");
  Wait(0.3);
  EXPECT_FALSE(FindVisible("SelfUnit"));
  // The new connection makes the window ask once more, and this time the answer comes.
  server.DropConnections();
  EXPECT_TRUE(WaitFor("SelfUnit")) << "it is asked for again";
  Click("WeekToggle");
  Look("top_game");
  EXPECT_EQ(TextOf("SelfUnit/IndexText"), LanguageManager::GetText("top_not_exist"));

  EXPECT_FALSE(FindVisible("TopPanel/HistoryRankObj"));
  // The level rises while the window is open, and the history must appear without opening it
  // again.
  Me().SetLevel(20);
  EXPECT_TRUE(FindVisible("TopPanel/HistoryRankObj"));

  auto& boards = *TopManager::Instance();
  boards.MarkAsDirty();
  // The reply to this request is still on its way when the boards are marked again, so it must
  // count as outdated on arrival.
  boards.GetTop(TopType::RankTop, 0, {});
  boards.MarkAsDirty();  // The window closes before the reply.
  Wait(0.3);
  bool arrived = false;
  // A kept board would be handed over within this call. The callback must not have run by the next
  // line, and must run once a fresh reply is there.
  boards.GetTop(TopType::RankTop, 0, [&](auto&) { arrived = true; });
  EXPECT_FALSE(arrived) << "an old board is shown";
  EXPECT_TRUE(WaitUntil([&] { return arrived; }, 2));
}

}  // namespace
