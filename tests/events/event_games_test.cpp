// The events that are games: draws, the snowball battle and the card duel.

#include "events/screens/event_page.h"
#include "events/screens/lucky_draw.h"
#include "events/year_monster.h"
#include "events_fixture.h"
#include "guilds/competition.h"
#include "lobby/records.h"
#include "progression/task_data.h"
#include "protocol/err_code.h"
#include "protocol/req_type.h"
#include "server/mail.h"

namespace {

// events
constexpr int32_t kDuel = 606;
constexpr int32_t kRollDice = 607;
constexpr int32_t kLuckyDraw = 608;
constexpr int32_t kFlipCards = 609;
constexpr int32_t kWheels = 635;
constexpr int32_t kSnowBall = 654;

// the items that pay for a draw
constexpr int32_t kDie = 34000;
constexpr int32_t kCoin = 34001;

// The number equals kCoin but is of another kind: this one goes into the Rewards of a
// configuration, while kCoin is looked up among the player's items.
constexpr int32_t kGold = 34001;  // a reward: 300 gold

struct EventGames : EventsTest {};

// A draw is settled by the server at once, and the page then plays it out before the rewards are
// shown. Leaving the page, by closing the window or by another tab, must cut the play short and
// show them right away.
TEST_F(EventGames, WhatADrawWinsIsShownAlsoWhenItsPageIsLeft) {
  ASSERT_TRUE(EnterLobby());
  for (auto [id, button, item] : {std::tuple(kRollDice, "RollDice/Btn", kDie), {kLuckyDraw, "LuckyDrawBtn", kCoin}}) {
    OpenPage(id);
    Click(button);
    // Half a second in, the draw is still being played, so nothing may be shown yet.
    EXPECT_FALSE(TakesRewards(0.5));
    EXPECT_TRUE(TakesRewards());
    for (bool closes : {false, true}) {
      OpenPage(id);
      Click(button);
      // Long enough for the answer to arrive, short enough that the draw is still running when the
      // page is left.
      Wait(0.3);
      closes ? CloseWindow() : Click("NoticePageTab");
      EXPECT_TRUE(TakesRewards(0.2));
    }
    ExpectSameBelongings();
    // The red mark stays as long as he still has an item to pay for another draw.
    EXPECT_EQ(IsRed(id), Me().ExistCollection(item));
  }
  OpenPage(kFlipCards);
  EXPECT_FALSE(FindVisible("RefreshBtn")->Get<Button>()->interactable);  // There is nothing to shuffle yet.
  // The disabled button isn't the only guard: the same request sent directly must be refused too.
  EXPECT_NE(Answer(ReqType::PLAYER_CELE_FANPAI, Ints{OperPlayerFanPai::Shuffle, kFlipCards, 0}), 0);
  Click("Card/Btn");
  Click("ConfirmBtn");
  EXPECT_TRUE(TakesRewards() && FindVisible("Card/RewardParent"));
  Click("RefreshBtn");
  Click("ConfirmBtn");
  ExpectSameBelongings();
  EXPECT_FALSE(FindVisible("Card/RewardParent"));
}

TEST_F(EventGames, HisCountersTellNothingBeforeTheEndOfADraw) {
  ASSERT_TRUE(EnterLobby());
  // With the same reward in every cell the win is known beforehand, whatever is rolled. The
  // configuration is handed out as const, hence the cast.
  std::ranges::fill(const_cast<RollDiceConfig&>(Row(kRollDice).Config<RollDiceConfig>()).Rewards, kGold);
  OpenPage(kRollDice);
  int32_t money = Me().Money();
  Click("RollDice/Btn");
  Wait(0.5);
  // The player already owns the gold while the counter on the page still shows the old sum; a
  // counter that followed at once would give the result away.
  EXPECT_EQ(Me().Money(), money + 300);
  EXPECT_EQ(TextOf("CelebrationPanel/Money/MoneyText"), std::to_string(money));
  EXPECT_TRUE(TakesRewards());
  EXPECT_EQ(TextOf("CelebrationPanel/Money/MoneyText"), std::to_string(money + 300));
}

TEST_F(EventGames, ASecondRollShowsWhatTheFirstHasWon) {
  constexpr int32_t kDice = 34002;  // a reward that no counter above the page shows
  ASSERT_TRUE(EnterLobby());
  auto& rewards = const_cast<RollDiceConfig&>(Row(kRollDice).Config<RollDiceConfig>()).Rewards;
  std::ranges::fill(rewards, kGold);
  OpenPage(kRollDice);
  int32_t money = Me().Money();
  Click("RollDice/Btn");
  Wait(0.5);
  // The first roll is still playing when the second begins. Its reward is one without a counter,
  // so the 300 that appear at the end can come only from the first roll.
  std::ranges::fill(rewards, kDice);
  Click("RollDice/Btn");
  EXPECT_TRUE(TakesRewards());
  EXPECT_EQ(TextOf("CelebrationPanel/Money/MoneyText"), std::to_string(money + 300));
}

TEST_F(EventGames, TheLightStopsOnItsCellOnABoardOfAnySize) {
  ASSERT_TRUE(EnterLobby());
  // Seven cells instead of the configured number, so the way of the light can't depend on a fixed
  // board.
  const_cast<SpysiesConfig&>(Row(kLuckyDraw).Config<SpysiesConfig>()).Rewards.resize(7);
  OpenPage(kLuckyDraw);
  Click("LuckyDrawBtn");
  ASSERT_TRUE(TakesRewards());
  // The mark hangs below the cell it stands on, so its parent's place among its siblings is the
  // index, to be compared with the one the server has stored.
  EXPECT_EQ(FindVisible("LuckyDrawItems/Mark")->Parent()->SiblingIndex(),
            EventState<PlayerSpysiesInfo>(MeOnServer(), Row(kLuckyDraw))->CurrentIndex);
}

TEST_F(EventGames, TheWheelStopsOnItsCellWhateverItsSettings) {
  ASSERT_TRUE(EnterLobby());
  Weak pointer = new Node("Pointer");
  // The second set has zeros in its last two values; the turn must still come to an end instead of
  // running for ever or dividing by zero.
  for (auto param : {LuckyDrawUtil::Param{30, 16, 0.6f, 10}, {30, 16, 0, 0}}) {
    for (int32_t cells : {6, 0}) {
      RoutineSlot spin;
      CelebrationTotalController::Instance()->Run(spin, LuckyDrawUtil::RotatePointer(pointer, 4, cells, param));
      ASSERT_TRUE(WaitUntil([&] { return !spin.IsRunning(); }, 20));
      // Cell 4 of 6 is 4 * 60 = 240 degrees clockwise from the top, whose sine is -0.866. With 0
      // cells there is nothing to aim at and the x of the pointer is 0.
      EXPECT_NEAR(pointer->Up().x, cells ? -0.866 : 0, 0.03);
    }
  }
}

TEST_F(EventGames, WhatIsAskedAgainAndAgainKeepsQuietAboutALostLink) {
  ASSERT_TRUE(EnterLobby());
  Wait(3);
  // Both requests go out just before the connections are dropped, so they are the ones that fail.
  // A dialog must not appear in the whole ten seconds.
  OperPlayerSnowBallGetInfo::GetAll(kSnowBall, {}, {});
  OperPlayerCompetitionQuery::QueryCompetitionStatus(100, {});
  server.DropConnections();
  EXPECT_FALSE(WaitUntil([] { return IsOpen("MessageDialog"); }, 10));
}

TEST_F(EventGames, SnowballsTakeAnAreaAndOpenTheNext) {
  ASSERT_TRUE(EnterLobby());
  OpenPage(kSnowBall);
  Click("SnowBall/Btn");
  Click("SelectFaction/Btn");
  Wait(1);
  SavePicture("snow_faction");
  Click("ClickToClose");
  // An area that can't be reached yet may be looked at, but its throw button is dead. C1 can be
  // thrown at, and after that C2 can be chosen.
  Click("B4");
  Wait(0.2);
  EXPECT_FALSE(FindVisible("ThrowBtn")->Get<Button>()->interactable);
  Click("C1");
  Click("ThrowBtn");
  Click("RightBtn");
  Click("RightBtn");
  Wait(0.3);
  SavePicture("snow_count");
  Click("Panel/ThrowBtn");
  EXPECT_TRUE(TakesRewards());
  EXPECT_EQ(TextOf("SnowBallCount"), "17");
  ExpectSameBelongings();
  SavePicture("snow_map");
  Click("ToggleGroup/Top");
  Wait(0.5);
  SavePicture("snow_top");
  EXPECT_EQ(TextOf("AreaTop/Item/Rank"), "1");
  Click("ToggleGroup/Area");
  Click("C2");
  // Opened twice to show that closing the rules leaves the page able to open them again.
  for (int times = 0; times < 2; ++times) {
    Click("RuleBtn");
    Wait(0.5);
    SavePicture("snow_rules");
    CloseWindow();
  }

  // What the areas yield comes the next day, and at the end the rewards of his rank.
  auto lastMail = [&] { return server.Get<MailService>().saved.Boxes.at(Me().Id).back().mail; };
  ComesBackAfter(kDay);
  auto daily = lastMail();
  EXPECT_TRUE(daily->Content == "mail_snowball_daily" && !daily->ItemDict.empty());
  ComesBackAfter(3 * kDay);
  // Several days of absence come as one mail with the sum: three days bring three times the
  // amounts of the one day before.
  for (auto& [id, amount] : daily->ItemDict) EXPECT_EQ(lastMail()->ItemDict.Get(id), 3 * amount);
  // Remembers the newest mail, so that the final one can be told apart from it below.
  daily = lastMail();
  OpenPage(kSnowBall);
  Click("SnowBall/Btn");
  Click("C1");
  // Ending the event while its page is open: the page has to notice it by itself and disable the
  // button before the final mail arrives.
  Row(kSnowBall).EndTime = DateTime::Now();
  EXPECT_TRUE(WaitUntil([] { return !FindVisible("ThrowBtn")->Get<Button>()->interactable; }, 6));
  SavePicture("snow_over");
  ASSERT_TRUE(WaitUntil([&] { return lastMail() != daily; }, 20));
  EXPECT_GE(lastMail()->ItemDict.Get(5001), 2);
}

// Who has thrown nothing gets the last of the final rewards.
TEST_F(EventGames, ASnowballBattleIsPaidAlsoWhenTheNextOneHasBegun) {
  constexpr int32_t kNextBattle = 655;
  constexpr int32_t kJoin = ReqType::PLAYER_SNOW_BALL_SELECT_FACTION;
  ASSERT_TRUE(EnterLobby());
  ASSERT_EQ(Answer(kJoin, Ints{kSnowBall}), 0);
  // The second battle is a copy of the first and is made before the end of the first is set, so it
  // stays open when the first one closes.
  auto& events = const_cast<Map<int32_t, Ref<CelebrationInfo>>&>(CelebrationManager::GetAll());
  (events[kNextBattle] = New<CelebrationInfo>(Row(kSnowBall)))->ID = kNextBattle;
  Row(kSnowBall).EndTime = DateTime::Now();
  EXPECT_EQ(Answer(kJoin, Ints{kNextBattle}), 0);
  // One may choose a side once per battle; the choice in the old battle didn't count against the
  // new one, the second choice here does.
  EXPECT_EQ(Answer(kJoin, Ints{kNextBattle}), ErrCode::SNOW_BALL_SELECT_FACTION_REPEAT);
  server.DropConnections();
  // A reference, so the condition below sees mails that arrive while it waits.
  auto& mails = server.Get<MailService>().saved.Boxes.at(Me().Id);
  ASSERT_TRUE(WaitUntil([&] { return mails.back().mail->Content == "mail_snowball_final"; }, 20));
  EXPECT_EQ(mails.back().mail->ItemDict.Get(1), 1000);
}

TEST_F(EventGames, WhoComesBackAfterASnowballBattleIsPaidForItsLastDays) {
  ASSERT_TRUE(EnterLobby());
  ASSERT_EQ(Answer(ReqType::PLAYER_SNOW_BALL_SELECT_FACTION, Ints{kSnowBall}), 0);
  auto mails = [&] { return server.Get<MailService>().saved.Boxes.at(Me().Id); };
  ComesBackAfter(kDay);
  auto oneDay = mails().back().mail;
  ASSERT_EQ(oneDay->Content, "mail_snowball_daily");
  // The battle ends two days from now and he stays away for five. He is paid for the two days that
  // still belonged to it, and the final mail comes after the daily one.
  Row(kSnowBall).EndTime = DateTime::Now().AddDays(2);
  ComesBackAfter(5 * kDay);
  auto lastDays = mails()[mails().Count() - 2].mail;
  EXPECT_EQ(mails().back().mail->Content, "mail_snowball_final");
  EXPECT_EQ(lastDays->Content, "mail_snowball_daily");
  for (auto& [id, amount] : oneDay->ItemDict) EXPECT_EQ(lastDays->ItemDict.Get(id), 2 * amount);
}

TEST_F(EventGames, WrongIndexesOfTheServerAreLoggedAndSurvived) {
  ASSERT_TRUE(EnterLobby());
  // Wrong indexes are to be logged, so the error is announced before it happens. The rewards must
  // still be shown, although there is no cell for the light or the die to stop on.
  ExpectError("the server names");
  Tamper<PlayerRollDiceResponse>(ReqType::PLAYER_ROLL_DICE, [](auto& rep) { rep.RollResult = 9; });
  OpenPage(kRollDice);
  Click("RollDice/Btn");
  EXPECT_TRUE(TakesRewards());
  Tamper<SpysiesRewardResponse>(ReqType::PLAYER_CELEBRATION_OP, [](auto& rep) { rep.DrawIndex = -8; });
  OpenPage(kLuckyDraw);
  Click("LuckyDrawBtn");
  EXPECT_TRUE(TakesRewards());

  // He chooses his side by a direct request, so the map can be opened without the choice coming
  // up.
  Answer(ReqType::PLAYER_SNOW_BALL_SELECT_FACTION, Ints{kSnowBall});
  // Fewer areas than the map has, one of them held by a faction that doesn't exist.
  Tamper<SnowBallInfoResponse>(ReqType::PLAYER_SNOW_BALL_GET_INFO, [](auto& rep) {
    rep.Areas.resize(3);
    rep.Areas[2]->Faction = 99;
  });
  Tamper<SnowBallAreaInfoResponse>(ReqType::PLAYER_SNOW_BALL_GET_AREA_INFO,
                                   [](auto& rep) { rep.TopPlayerIds = {Me().Id, 987654}; });
  // One of the two best players is unknown, so fewer players come back than were asked for. The
  // list must still show the one that was found.
  ExpectError("list.Count != rep.TopPlayerIds.Count");
  OpenPage(kSnowBall);
  Click("SnowBall/Btn");
  Click("ToggleGroup/Top");
  EXPECT_TRUE(WaitFor("AreaTop/Item"));
}

TEST_F(EventGames, ARefusedDrawCanBeTriedAgain) {
  ASSERT_TRUE(EnterLobby());
  server.answers[ReqType::PLAYER_CELEBRATION_OP] = [](auto& call) { return call.Fail(ErrCode::REQUEST_ERROR); };
  OpenPage(kLuckyDraw);
  Click("LuckyDrawBtn");
  ASSERT_TRUE(WaitFor("MessageDialog"));
  CloseWindow();
  // Changes nothing in the answer, but takes the place of the refusal above, so the draw works
  // again. The button must not have stayed locked by the failed try.
  Tamper<SpysiesRewardResponse>(ReqType::PLAYER_CELEBRATION_OP, [](auto&) {});
  Click("LuckyDrawBtn");
  EXPECT_TRUE(TakesRewards());
}

TEST_F(EventGames, TheWheelsGoRoundByRound) {
  ASSERT_TRUE(EnterLobby());
  // The topped up sum pays for the rounds of both wheels that follow.
  CountTopUp(server, MeOnServer(), 68);
  OpenPage(kWheels);
  Click("LuckyDrawBtn");
  Wait(0.3);
  Click("btn");
  // The second wheel finishes first, and its rewards come while the other one is still turning,
  // which therefore can't be started again.
  EXPECT_TRUE(TakesRewards(0.5));
  EXPECT_FALSE(FindVisible("LuckyDrawBtn")->Get<Button>()->interactable) << "the wheel still turns";
  EXPECT_TRUE(TakesRewards());
  // With the first spins this makes three for each wheel. The button for the next round may appear
  // only when both are used up, and the new round gives three again.
  for (auto* button : {"btn", "btn", "LuckyDrawBtn", "LuckyDrawBtn"}) {
    EXPECT_FALSE(FindVisible("AddRoundBtn"));
    Click(button);
    EXPECT_TRUE(TakesRewards());
  }
  SavePicture("wheel_round");
  Click("AddRoundBtn");
  Wait(0.2);
  EXPECT_EQ(TextOf("LuckyDrawLeftCount"), "3");
  Click("LuckyDrawBtn");
  Wait(0.3);
  Click("NoticePageTab");
  EXPECT_TRUE(TakesRewards(0.2));
  ExpectSameBelongings();
}

// Plays the duel through its refusals, a defeat, a change during a drag, a change during a
// question, a victory and the next day. Each part sets the state it needs with deal, since the
// parts leave hands and health behind.
TEST_F(EventGames, TheMonsterIsFoughtByDraggingCards) {
  // cards
  constexpr int32_t kCracker = 1;
  constexpr int32_t kDrum = 2;
  constexpr int32_t kFirework = 3;
  constexpr int32_t kClaw = 11;
  constexpr int32_t kFireworkTask = 34032;
  ASSERT_TRUE(EnterLobby());
  OpenPage(kDuel);
  ASSERT_TRUE(WaitFor("Card0"));
  // The points left in this turn are the active children.
  auto points = [&] { return std::ranges::count_if(FindVisible("Actions")->Children(), &Node::IsActive); };
  // Drags the card onto the monster with a step after each event, then waits for the answer.
  auto play = [&](int slot) {
    Input::Press(CenterOf(*FindVisible(Format("Card{0}", slot))));
    Step();
    Input::Move(CenterOf(*FindVisible("MonsterDropArea")));
    Step();
    Input::Release();
    Wait(0.2);
  };
  // Four crackers and a firework, whose task isn't done.
  auto taskOf = [&](Player& player) {
    return *std::ranges::find(player.Tasks, kFireworkTask, [](auto& held) { return held->TaskClassId; });
  };
  // Writes hand and health into the state on the server. Going to another page and back makes the
  // duel page load it.
  auto deal = [&](int32_t myHp, int32_t itsHp) {
    auto game = EventState<PlayerYearMonsterInfo>(MeOnServer(), Row(kDuel));
    for (auto& card : game->Me->Cards) card->Set(kCracker, 0, false);
    game->Me->Cards[4]->Set(kFirework, taskOf(Me())->TaskId, false);
    game->Monster->Cards[0]->Set(kClaw, 0, false);
    game->Me->Hp = myHp;
    game->Monster->Hp = itsHp;
    SaveEventState(server, MeOnServer(), Row(kDuel), game);
    OpenPage(kRollDice);
    OpenPage(kDuel);
  };
  deal(20, 80);
  SavePicture("duel");
  EXPECT_TRUE(IsRed(kDuel));

  server.answers[ReqType::PLAYER_YEAR_MONTER_PLAY] = [](auto& call) { return call.Fail(ErrCode::REQUEST_ERROR); };
  play(0);
  ASSERT_TRUE(WaitFor("MessageDialog"));
  // A refused card must give its point back.
  EXPECT_EQ(points(), 3);
  CloseWindow();
  Tamper<YearMonsterCardPlayResponse>(ReqType::PLAYER_YEAR_MONTER_PLAY, [](auto&) {});

  play(4);
  // The firework can't be played before its task is done, and the try costs nothing.
  EXPECT_EQ(points(), 3);
  play(0);
  SavePicture("duel_hit");
  play(1);
  play(2);
  EXPECT_EQ(points(), 0);
  ASSERT_TRUE(WaitFor("RestartBtn"));
  // Three crackers took 36 of the 80. With the last point gone the monster strikes, and its claw
  // is enough for the 20 he had.
  EXPECT_TRUE(TextOf("MonsterHp").starts_with("44/"));
  SavePicture("duel_lost");
  ExpectOneRequest(ReqType::PLAYER_YEAR_MONTER_INIT, "RestartBtn");
  ASSERT_TRUE(WaitFor("Card0"));

  // The duel ends while he holds a card over the monster.
  deal(60, 35);
  Input::Press(CenterOf(*FindVisible("Card0")));
  Step();
  Input::Move(CenterOf(*FindVisible("MonsterDropArea")));
  Step();
  auto& dropArea = *FindVisible("MonsterDropArea")->Get<Picture>();
  // Red shows that a card is held over the area. When the state says he is dead, a refresh must
  // clear the colour although the finger is still down.
  EXPECT_EQ(dropArea.color, (Color{1, 0, 0, 1}));
  auto ended = EventState<PlayerYearMonsterInfo>(MeOnServer(), Row(kDuel));
  ended->Me->Dead = true;
  SaveEventState(server, MeOnServer(), Row(kDuel), ended);
  Wait(0.1);
  World::FindComponent<CelebrationDrawPanel>()->Refresh();
  EXPECT_EQ(dropArea.color, Color{});
  Input::Release();
  // deal doesn't touch this flag, so it has to be undone here for the parts that follow.
  ended->Me->Dead = false;
  SaveEventState(server, MeOnServer(), Row(kDuel), ended);

  // A new hand is dealt while he is asked whether he pays for a card of the old one.
  int64_t diamonds = Me().Diamond();
  deal(60, 35);
  Click("Card4/DiamondBtn");
  auto dealt = EventState<PlayerYearMonsterInfo>(MeOnServer(), Row(kDuel));
  // Another card in the same slot with the same task, so neither slot nor task tells that the
  // offer is out of date. Confirming must then cost nothing.
  dealt->Me->Cards[4]->Set(kDrum, taskOf(Me())->TaskId, false);
  SaveEventState(server, MeOnServer(), Row(kDuel), dealt);
  Wait(0.1);
  World::FindComponent<CelebrationDrawPanel>()->Refresh();
  Click("ConfirmBtn");
  Wait(0.5);
  EXPECT_EQ(Me().Diamond(), diamonds);

  deal(60, 35);
  Click("Card4/DiamondBtn");
  Click("ConfirmBtn");
  Wait(0.5);
  // The same offer on an unchanged hand takes 30 diamonds and makes the firework playable; it then
  // beats the monster's 35.
  EXPECT_EQ(Me().Diamond(), diamonds - 30);
  Text money = TextOf("CelebrationPanel/Money/MoneyText");
  play(4);
  EXPECT_EQ(TextOf("CelebrationPanel/Money/MoneyText"), money) << "it would tell the win";
  Click("NoticePageTab");  // before the blow has been shown
  EXPECT_TRUE(TakesRewards(0.2));
  OpenPage(kDuel);
  SavePicture("duel_won");
  EXPECT_TRUE(FindVisible("MonsterDeadText"));
  EXPECT_FALSE(IsRed(kDuel));
  ExpectSameBelongings();
  Click("QBtn");
  Wait(0.5);
  SavePicture("duel_rules");

  // Against the next day's monster the cards must be earned anew.
  taskOf(MeOnServer())->CompletedTimes = 1;
  taskOf(MeOnServer())->TaskState = TaskState::Completed;
  ComesBackAfter(kDay);
  OpenPage(kDuel);
  EXPECT_TRUE(WaitFor("Card0"));
  Wait(0.5);
  for (auto* player : {&Me(), &MeOnServer()}) EXPECT_EQ(taskOf(*player)->CompletedTimes, 0);
  auto duel = EventState<PlayerYearMonsterInfo>(Me(), Row(kDuel));
  // The new hand must name the task that he holds now, or its firework could not be earned.
  for (auto& card : duel->Me->Cards)
    if (card->Id == kFirework) EXPECT_EQ(card->TaskId, taskOf(Me())->TaskId);
}

TEST_F(EventGames, TheNextDaysMonsterAnnouncesItself) {
  CelebrationTotalController::PopsUpAfterLogin = true;
  clock.Set(DateTime::Of(2026, 12, 29, 12));
  Restart();
  ASSERT_TRUE(EnterLobby());
  OpenPage(kDuel);
  ASSERT_TRUE(WaitFor("Card0"));
  auto game = EventState<PlayerYearMonsterInfo>(MeOnServer(), Row(kDuel));
  // He has beaten the monster of this day, so no announcement is due until the next one comes.
  game->Monster->Dead = true;
  SaveEventState(server, MeOnServer(), Row(kDuel), game);
  Wait(0.1);

  // Its day ends at 20:00 UTC.
  for (auto [hour, popsUp] : {std::pair(19, false), {21, true}}) {
    // The clock is set between closing and starting, so the whole session sees the new hour.
    App::Close();
    clock.Set(DateTime::Of(2026, 12, 29, hour));
    Start();
    ASSERT_TRUE(WaitUntil([] { return World::SceneName() == "Login" && CelebrationManager::GetInfo(kDuel); }));
    for (auto& [id, cel] : CelebrationManager::GetAll())
      if (id != kDuel) cel->EndTime = cel->StartTime;
    // An empty list of notices, which could otherwise open in place of the duel.
    server.answers[ReqType::PLAYER_NOTIFICATION_GET] = [](auto&) { return New<NoticeGetResponse>(); };
    ASSERT_TRUE(EnterLobby());
    // At 19 the wait has to run out without the panel; at 21 the panel must come up by itself.
    EXPECT_EQ(WaitUntil([] { return FindVisible("PanelSlot/YearMonster"); }, 5), popsUp) << hour;
  }
  EXPECT_TRUE(WaitFor("Card0"));
}

}  // namespace
