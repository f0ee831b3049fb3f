/*
 * Checks the bookkeeping of a Player by calling its methods and reading its fields back. The
 * fixture supplies the player as me, and At moves the clock that the rules about days and growth
 * depend on. Within a test the statements build on one another: a refusal is seen, its cause
 * removed, and the next call shows the following rule, so their order matters. The expected values
 * also depend on the fixture's tables and starting time, which must change together with them.
 */
#include "player_fixture.h"
#include "progression/task_data.h"
#include "protocol/const.h"
#include "protocol/err_code.h"
#include "protocol/source_operate.h"
#include "social/records.h"
#include "sprays/records.h"
#include "sprays/spray_manager.h"

namespace {
struct PlayerRules : PlayerTest {};

// ---- growth

TEST_F(PlayerRules, TheEssencesPoolFillsUpToItsSize) {
  // Half an hour adds 3, which is 6 an hour. Seven hours would make 10 + 42 = 52, so the pool
  // stops at 50. A clock set back an hour takes nothing away: the pool reads 10 again, not 4.
  me->SetEssencesPool(10);
  auto start = DateTime::Of(2026, 3, 3, 12);
  At(start.AddMilliseconds(1'800'000));
  EXPECT_FLOAT_EQ(me->EssencesPool(), 13);
  At(start.AddMilliseconds(7 * 3'600'000));
  EXPECT_FLOAT_EQ(me->EssencesPool(), 50);
  At(start.AddMilliseconds(-3'600'000));
  EXPECT_FLOAT_EQ(me->EssencesPool(), 10);
}

TEST_F(PlayerRules, WeaponsGrowOverSeveralLevelsAtOnce) {
  // Weapon 311 has 40 + 250 = 290: the first level takes 100, the second 150, and 40 remain at
  // level 3. Weapon 312 reaches exactly 100, which is already level 2 with nothing left over. Two
  // weapons rise, yet the event comes once for the whole call.
  int raised = 0;
  me->OnWeaponExpLevelChanged.Add(this, [&] { ++raised; });
  me->WeaponExpDict = {{311, 40}, {312, 60}};
  EXPECT_TRUE(me->IncreaseWeaponExp({{311, 250}, {312, 40}, {313, -5}, {314, 99}}));
  EXPECT_EQ(std::pair(me->GetWeaponExpLevel(311), me->GetWeaponExp(311)), std::pair(3, 40));
  EXPECT_EQ(std::pair(me->GetWeaponExpLevel(312), me->GetWeaponExp(312)), std::pair(2, 0));
  EXPECT_EQ(std::pair(me->GetWeaponExpLevel(314), me->GetWeaponExp(314)), std::pair(1, 99));
  EXPECT_EQ(raised, 1);
}

TEST_F(PlayerRules, DrawingsAreRefusedInOrder) {
  // One obstacle is removed at a time, so each answer shows which check comes first. The level is
  // asked before the cost, since the player has neither at the start. With the level reached and
  // still no money, the second drawing is refused for its predecessor, not for its price.
  auto& drawing = *DrawingManager::GetDrawingInfo(7000);
  auto& next = *DrawingManager::GetDrawingInfo(7001);
  EXPECT_EQ(me->CanMakeDrawing(drawing), ErrCode::PLAYER_LEVEL_NOT_ENOUGH);
  me->Level = 3;
  EXPECT_EQ(me->CanMakeDrawing(next), ErrCode::PLAYER_PRE_DRAWING_NOT_COMPLETE);
  EXPECT_EQ(me->CanMakeDrawing(drawing), ErrCode::PLAYER_DRAWING_COST);
  me->ItemDict[PlayerItemType::Money] = 100;
  EXPECT_EQ(me->CanMakeDrawing(drawing), 0);
  me->SetDrawingTime(7000, 5);
  EXPECT_EQ(me->CanMakeDrawing(drawing), ErrCode::PLAYER_DRAWING_MAKING);
  // Completing it blocks a second making, applies its effect to KeyPoolMax and opens the drawing
  // that depends on it.
  me->CompleteDrawing(drawing);
  EXPECT_EQ(me->CanMakeDrawing(drawing), ErrCode::PLAYER_DRAWING_UNIQUE);
  EXPECT_EQ(me->GetProp(PlayerPropType::KeyPoolMax), 350);
  EXPECT_EQ(me->CanMakeDrawing(next), 0);
}

TEST_F(PlayerRules, ChestsAreBookedOnceAndCountedForWhoReturns) {
  EXPECT_TRUE(me->RewardChest(8, 2));
  // The same booking again is refused and must not add to the count, which stays at 2.
  EXPECT_FALSE(me->RewardChest(8, 2));
  EXPECT_EQ(me->Chest(), 2);
  EXPECT_EQ(me->NotifyReturnOpenChest(3), -1);
  me->IsLastLongReturning = true;
  // Text that can't be parsed counts as an empty record: counting starts at 1 instead of failing,
  // and the text is replaced by proper JSON.
  me->SetNewTmpInfo("ReturnOpenChestData", "no json");
  EXPECT_EQ(me->NotifyReturnOpenChest(3), 1);
  EXPECT_EQ(me->NotifyReturnOpenChest(3), 2);
  EXPECT_EQ(me->GetNewTmpInfo("ReturnOpenChestData"), R"({"3":2})");
}

// ---- profile

TEST_F(PlayerRules, AnImageInUseIsReplacedWhenItGoes) {
  auto add = [&](const char* name, ImageType type, ImageState state) { me->AddImage(name, type, state, 0, 0); };
  add("a", ImageType::Photo, ImageState::Pass);
  add("b", ImageType::Photo, ImageState::Pass);
  add("c", ImageType::Photo, ImageState::Wait);
  add("s", ImageType::Spray, ImageState::Pass);
  // Only a photo that has passed can step in as the icon. When a goes, b follows; when b goes, c
  // is still waiting, so the built-in icon is used. Removing the spray leaves the icon alone and
  // empties the spray's name. The waiting photo still counts as a photo.
  me->SetIcon("a");
  me->SetSprayFileName("s");
  std::string icons;
  for (auto* gone : {"a", "b", "s"}) {
    me->RemoveImage(gone);
    icons += me->Icon + ' ';
  }
  EXPECT_EQ(icons, "b PlayerIcon/pi5 PlayerIcon/pi5 ");
  EXPECT_EQ(me->SprayFileName, "");
  EXPECT_EQ(me->GetImageCount(ImageType::Photo), 1);
}

TEST_F(PlayerRules, TheSprayHistoryKeepsWhatThePlayerStillHas) {
  // The history is full with 100 entries. The oldest one the player no longer has makes room: s0
  // is owned and stays, s1 goes, and s2 moves up to second place.
  for (int i = 0; i < 100; ++i) me->AddBuySprayHistory("s" + std::to_string(i));
  me->AddImage("s0", ImageType::Spray, ImageState::Pass, 0, 0);
  me->AddBuySprayHistory("new");
  EXPECT_EQ(me->BuySprayHistory.Count(), 100);
  EXPECT_EQ(me->BuySprayHistory[0] + me->BuySprayHistory[1], "s0s2");
}

TEST_F(PlayerRules, ANewEmotionTakesTheFirstEmptySlot) {
  using Slots = List<int32_t>;
  auto gets = [&](int32_t index, int32_t id) { me->ActiveCollection(index, id, 1, {}, DCSourceOperate::Debug); };
  // A 0 marks an empty slot. Losing 3001 doesn't clear its slot, so getting it again must not fill
  // a second one; the last free slot is left for 3002, and 3003 finds none.
  me->CommonEmotions = {9, 0, 8, 0};
  gets(1, 3001);
  gets(2, 2000);
  EXPECT_EQ(me->CommonEmotions, (Slots{9, 3001, 8, 0})) << "a costume takes none";
  me->RemoveCollection(3001, 1, DCSourceOperate::Expire);
  gets(3, 3001);
  EXPECT_EQ(me->CommonEmotions, (Slots{9, 3001, 8, 0})) << "it still has its own";
  gets(4, 3002);
  gets(5, 3003);
  EXPECT_EQ(me->CommonEmotions, (Slots{9, 3001, 8, 3002})) << "all are taken";
}

TEST_F(PlayerRules, ANewSprayReplacesOnlyTheOneOfAllBeginners) {
  constexpr auto kFirst = "remote_spray_def_1.png";
  // Spray 7 takes over because the beginners' spray is in use. Spray 8 then finds another one
  // there and changes nothing. Adding 8 once more, when it is already owned, must not override a
  // player who went back to the first spray.
  me->SetSprayFileName(kFirst);
  SprayManager::AddTo(*me, 7);
  SprayManager::AddTo(*me, 8);
  EXPECT_EQ(me->SprayFileName, "Spray/7");
  me->SetSprayFileName(kFirst);
  SprayManager::AddTo(*me, 8);  // as at each login
  EXPECT_EQ(me->SprayFileName, kFirst) << "his own choice";
}

TEST_F(PlayerRules, AnEmotionHasOneSlot) {
  me->ActiveCollection(1, 3001, 1, {}, DCSourceOperate::Debug);
  // Setting 3001 in slot 2 empties slot 5, so it is never in two places. Switching slots 2 and 0
  // then moves it to the front. Indexes outside the six slots, here 6 and -1, are refused without
  // a change.
  me->CommonEmotions = {0, 0, 0, 0, 0, 3001};
  EXPECT_TRUE(me->SetCommonEmotion(2, 3001));
  EXPECT_FALSE(me->SetCommonEmotion(1, 3002)) << "not owned";
  EXPECT_FALSE(me->SetCommonEmotion(6, 0));
  EXPECT_TRUE(me->SwitchCommonEmotion(2, 0));
  EXPECT_FALSE(me->SwitchCommonEmotion(0, -1));
  EXPECT_EQ(me->CommonEmotions, (List<int32_t>{3001, 0, 0, 0, 0, 0}));
}

TEST_F(PlayerRules, TheDeviceRemembersTheEmojiUsedLast) {
  // The latest comes first and a repeated one moves up instead of appearing twice.
  for (int32_t id : {3001, 3002, 3003, 3001, 3001}) me->NotifyCommonEmoji(id);
  EXPECT_EQ(me->CommonEmojiIds, (List<int32_t>{3001, 3003, 3002}));
  auto other = New<Player>();
  other->ActiveCollection(1, 3002, 1, {}, DCSourceOperate::Debug);
  other->ActiveCollection(2, 3001, 1, {}, DCSourceOperate::Debug);
  // The second player gets the order kept by the device, not the order in which he got his
  // emotions. 3003 is left out because he doesn't own it.
  other->LoadCommonEmoji();
  EXPECT_EQ(other->CommonEmojiIds, (List<int32_t>{3001, 3002}));
}

// ---- matches

TEST_F(PlayerRules, MatchesAreCounted) {
  // Rankings count from 0, so the two wins land in RankCount[0]. The defeat at the end resets the
  // run of wins to 0 but not the number of wins.
  for (bool win : {true, true, false}) me->RecordGameData(7, {.win = win, .ranking = win ? 0 : 12, .gameScore = 5});
  auto record = me->GetGameRecordData(7);
  EXPECT_EQ(std::tuple(record->PlayCount, record->WinCount, record->ConWinCount, record->RankCount[0]),
            std::tuple(3, 2, 0, 2));
  EXPECT_EQ(record->WeekGameScore, 15);
  // The record fetched above shows the cleared week without being fetched again; the total score
  // must survive.
  me->ClearWeekGameScore();
  EXPECT_EQ(std::pair(record->GameScore, record->WeekGameScore), std::pair(15, 0));
}

TEST_F(PlayerRules, TheNextMatchesStyle) {
  using enum GameStyle;
  using enum GameStyleRate;
  struct {
    int32_t played;
    GameStyle last, before;
    GameStyleRate rate;
    int32_t lost, rank;
    bool ranking;
    GameStyle next;
  } cases[] = {
      {0, Normal, Normal, Bad, 0, 1, false, First},      {1, First, Normal, Good, 0, 1, false, Second},
      {1, First, Normal, Excellent, 0, 1, false, Third}, {3, Second, Second, Bad, 0, 1, false, First},
      {3, Second, First, Bad, 0, 1, false, Second},      {4, Third, Third, Bad, 0, 1, false, Second},
      {5, First, Normal, Bad, 0, 1, false, Normal},      {9, Normal, Normal, Bad, 2, 5, true, Compensate},
      {9, Normal, Normal, Bad, 2, 8, true, Normal},      {9, Normal, Normal, Bad, 2, 11, false, Compensate},
      {9, Normal, Normal, Bad, 1, 11, false, Normal},
  };
  // The rows cover new players first: two Second or two Third in a row with a Bad rate step down
  // by one, a single Second stays. From the fifth match on it is Normal, unless two defeats in a
  // row earn Compensate. With ranking, rank 5 still gets it and rank 8 doesn't; without ranking
  // even 11 does. The number printed on failure is the row's index.
  for (auto& c : cases) {
    PlayerGameStyleInfo info;
    info.PlayCount = c.played;
    info.LastGameStyle = {c.last, c.before};
    info.LastGameRate = c.rate;
    info.ConLoseCount = c.lost;
    EXPECT_EQ(info.GetNextStyle(c.rank, c.ranking), c.next) << &c - cases;
  }
  PlayerGameStyleInfo shortRecord;  // as an old server may send it
  // Recording must cope with a missing list: the newest style goes in front and Normal fills the
  // second place.
  shortRecord.LastGameStyle = Absent;
  shortRecord.Record(Third, Good, /*win=*/false);
  EXPECT_EQ(shortRecord.LastGameStyle, (List<GameStyle>{Third, Normal}));
  // What is recorded under 7 shows up in the count read under 0.
  me->RecordGameStyleInfo(7, First, Good, /*win=*/true);
  EXPECT_EQ(me->GetGameStyleInfo(0)->PlayCount, 1);
}

TEST_F(PlayerRules, ANewTaskIsNumberedAndTheLastSevenAreExcluded) {
  auto task = [](int32_t id, int32_t classId) {
    auto made = New<TaskData>();
    made->TaskId = id;
    made->TaskClassId = classId;
    return made;
  };
  me->Tasks = {task(41, 2), task(7, 1)};
  // The new id is one above the highest, 41 + 1, not one above the last in the list. The count of
  // 2 covers the tasks of class 1 only.
  auto added = task(0, 1);
  me->AddTask(added, /*addToDailyExclude=*/true);
  EXPECT_EQ(added->TaskId, 42);
  EXPECT_EQ(me->GetDailyBatlleTaskCount(), 2);
  for (int32_t id = 2; id <= 10; ++id) me->AddExludeDailyBattleTask(id);
  EXPECT_EQ(me->ExcludeDailyBattleTasks, (List<int32_t>{4, 5, 6, 7, 8, 9, 10}));
}

// ---- shop, mail and other players

TEST_F(PlayerRules, CountsOfADayFollowTheServersCalendar) {
  // The same player can be liked once a day. On the 4th the refresh count reads 0, but the stored
  // value isn't erased by that.
  me->SetDailyProductManualRefreshCountToday("hero", 3);
  EXPECT_TRUE(me->LikePlayer(5));
  EXPECT_FALSE(me->LikePlayer(5));
  At(DateTime::Of(2026, 3, 4));
  EXPECT_EQ(me->GetDailyProductManualRefreshCountToday("hero"), 0);
  EXPECT_TRUE(me->LikePlayer(5));
  At(DateTime::Of(2026, 4, 3));
  EXPECT_EQ(me->GetDailyProductManualRefreshCountToday("hero"), 3);  // the day of the month alone counts
}

TEST_F(PlayerRules, AMailThatIsGoneStaysGone) {
  auto mail = New<Mail>();
  mail->Id = 9;
  me->AddNewMail(mail);
  auto received = me->MailInfoDict.at(9)->ReceiveTime;
  // The same mail arriving two days later must not look newly received.
  At(DateTime::Of(2026, 3, 5));
  me->AddNewMail(Clone(mail));
  EXPECT_EQ(me->MailInfoDict.at(9)->ReceiveTime, received);
  EXPECT_EQ(me->MailDict.at(9), mail);
  // Delete is final: the later Read doesn't bring the mail back. The mail itself is dropped while
  // its info stays with the state.
  for (auto state : {MailState::Read, MailState::Delete, MailState::Read}) me->ChangeMailState(9, state);
  EXPECT_EQ(me->MailInfoDict.at(9)->State, MailState::Delete);
  EXPECT_TRUE(me->MailDict.empty());
}

TEST_F(PlayerRules, PlayersMetLast) {
  for (int32_t id = 1; id <= 10; ++id) me->AddRecentlyPlayer(id);
  // Newest first. Meeting 5 again moves it to the front, and 1, the oldest, has dropped out, which
  // leaves nine.
  me->AddRecentlyPlayer(5);
  EXPECT_EQ(me->RecentlyPlayerList, (List<int32_t>{5, 10, 9, 8, 7, 6, 4, 3, 2}));
}

TEST_F(PlayerRules, TheReturnActivityEndsWithItsLastDay) {
  me->LastLongReturnTime = DateTime::Of(2026, 5, 1, 10).ticks;
  // The end isn't 30 times 24 hours after the return, which would be 10:00 on the 31st. The last
  // second still belongs to the activity, the next one doesn't, and without the flag the date
  // alone isn't enough.
  auto end = DateTime::Of(2026, 5, 31, 15, 59, 59);
  At(end);
  EXPECT_FALSE(me->IsInReturnActivity());
  me->IsLastLongReturning = true;
  EXPECT_TRUE(me->IsInReturnActivity());
  At(end.AddMilliseconds(1000));
  EXPECT_FALSE(me->IsInReturnActivity());
}
}  // namespace
