// The boss challenge around its match: tickets, records, and the roll for the prize.

#include "account/player_level_manager.h"
#include "battle/modes/roll_rewards.h"
#include "battle/modes/screens/boss_panels.h"
#include "collection/screens/item_parts.h"
#include "core/random_utils.h"
#include "game_server/fixture.h"
#include "game_server/modes.h"
#include "lobby/screens/after_match_window.h"
#include "progression/reward_tables.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "server/mail.h"
#include "startup/my_scene_manager.h"
#include "support/other_match_client.h"
#include "teams/team_requests.h"

namespace {

// Admits to the first level of boss 1, where most of the challenges below are fought.
constexpr int32_t kTicket = 6300;
// What a win with kTicket brings, so its count tells how often the prize was given.
constexpr int32_t kNextTicket = 6301;

// Plays boss matches against the test server and follows the outcome in the windows, in the
// client's record Me() and in the server's record MeOnServer(). The two records agree only after a
// push has arrived, so a test has to wait before it compares them.
struct BossChallenge : GameServerTest {
  // Up to the roll's window in the lobby.
  void Challenge(bool wins, bool alone) {
    // Alone means that no robots fill the team, so nobody else can throw for the prize.
    ASSERT_TRUE(EnterMatch(
        {.gameClassId = kBossMatch, .listType = GameListType::Boss, .costId = kTicket, .fillWithRobots = !alone}));
    // Finish takes the faction that wins. The player belongs to 0, so he loses when the monsters'
    // faction is passed.
    Mine().Finish(wins ? 0 : sim::Fighter::kMonsterFaction);
    ASSERT_TRUE(WaitForScene("GameComplete"));
    // The test leaves the result scene itself, since the window with the roll opens in the lobby.
    MySceneManager::Instance()->EnterLobbyScene();
    ASSERT_TRUE(WaitFor("BossChallengeCompletePanel"));
    Wait(0.5);
  }
  // Levels count from 0 here, while the infos of BossManager count from 1: level 0 of the first
  // boss is info 1.
  void Choose(int level) { FindVisible("LevelSelector")->Get<DropDown>()->SetValue(level); }
};

// Goes the whole way by clicks, from the list of bosses to the running match, and checks at which
// moment the ticket is taken.
TEST_F(BossChallenge, ATeamNeedsTheTicketOfItsLevelAndItsMatchTakesOne) {
  ASSERT_TRUE(EnterLobby());
  int32_t tickets = Me().GetCollectionAmount(kTicket);
  Click("BossBtn");
  Wait(0.5);
  SavePicture("boss_list");
  auto& bosses = FindVisible("ListUI")->Children();
  ASSERT_EQ(bosses.size(), 2u);
  // The second boss is locked. Its button is disabled, yet a click on it must still be answered
  // with a message that names the ticket he lacks.
  EXPECT_FALSE(bosses[1]->Get<Button>()->IsEnabled());
  Click(*bosses[1]);
  ASSERT_TRUE(WaitFor("SystemMsgPanel/MsgText"));
  EXPECT_EQ(TextOf("SystemMsgPanel/MsgText"),
            LanguageManager::GetText("boss_locked", LanguageManager::GetText("boss_ticket_4")));
  SavePicture("boss_locked");
  Click(*bosses[0]);
  Wait(0.5);
  SavePicture("boss_panel");

  // The second pass shows that the list can be opened again after the back key has closed it, and
  // that the key still spares the panel beneath.
  for (int twice = 0; twice < 2; ++twice) {
    Click("LevelSelector");
    EXPECT_TRUE(FindVisible("LevelSelector")->Get<DropDown>()->IsOpen());
    PressBack();
    Wait(0.5);
    ASSERT_TRUE(FindVisible("BossPanel")) << "the key closes only the list";
    EXPECT_FALSE(FindVisible("LevelSelector")->Get<DropDown>()->IsOpen());
  }

  // He has no ticket for the third level, so a dialog comes up and no team may be founded.
  Choose(2);
  Click("BossPanel/StartBtn");
  ASSERT_TRUE(WaitFor("MessageDialog"));
  EXPECT_FALSE(MeManager::MainTeam());
  CloseWindow();

  Choose(0);
  Click("BossPanel/StartBtn");
  ASSERT_TRUE(WaitFor("TeamPanel/StartBtn"));
  EXPECT_EQ(TextOf("TeamPanel/Boss/Content/Name"), BossManager::GetInfo(1)->Title());
  Wait(0.5);
  SavePicture("boss_team");
  Click("TeamPanel/StartBtn");
  ASSERT_TRUE(WaitForScene("Beach"));
  // The scene is loaded but the match hasn't started, so the server must not have taken the ticket
  // yet.
  EXPECT_EQ(MeOnServer().GetCollectionAmount(kTicket), tickets) << "it may still come to nothing";
  // The wait is for the client's count, which follows the server's by a push. Once it has dropped
  // by one, the match must be running and the server must show the same number.
  EXPECT_TRUE(WaitUntil([&] { return Me().GetCollectionAmount(kTicket) == tickets - 1; }));
  EXPECT_TRUE(MeManager::MainGame()->Started);
  EXPECT_EQ(MeOnServer().GetCollectionAmount(kTicket), tickets - 1);
}

TEST_F(BossChallenge, ATeamGoesBackToItsRoom) {
  ASSERT_TRUE(EnterLobby());
  // Opens the panel directly, because the way through the list is tested above.
  WindowManager::Open<BossPanel>()->Init(*BossManager::GetInfo(1));
  Click("BossPanel/StartBtn");
  ASSERT_TRUE(WaitFor("TeamPanel/StartBtn"));
  // A second member joins by invitation, so that there is a real team to come back to. The wait
  // leaves time for the answer before the start.
  OperPlayerTeamInvite::DoOperation(LocalServer::kFirstSampleId);
  Wait(0.5);
  Click("TeamPanel/StartBtn");
  ASSERT_TRUE(WaitUntil([] { return MeManager::MainGame() && MeManager::MainGame()->Started; }));
  Mine().Finish(sim::Fighter::kMonsterFaction);
  ASSERT_TRUE(WaitForScene("GameComplete"));
  MySceneManager::Instance()->EnterLobbyScene();
  ASSERT_TRUE(WaitFor("BossChallengeCompletePanel"));
  // The boss panel lies under the result. Closing the result must take both away, or the room of
  // the team would stay covered.
  EXPECT_TRUE(IsOpen("BossPanel"));
  Click("BossChallengeCompletePanel/CloseBtn");
  Wait(0.5);
  EXPECT_FALSE(IsOpen("BossPanel"));
  EXPECT_TRUE(FindVisible("TeamPanel/StartBtn"));
}

TEST_F(BossChallenge, ALevelThatTheBossLacksDoesNotLoseTheBoss) {
  ASSERT_TRUE(EnterLobby());
  auto panel = WindowManager::Open<BossPanel>();
  // Info 4 is the first level of the second boss, and info 5 its second level.
  panel->Init(*BossManager::GetInfo(4));
  Step();
  panel->SwitchBoss(nullptr);  // The sample bosses have all levels.
  // Without an info there is nothing to start, so the button is off. The panel must still remember
  // which boss it shows, because choosing level 1 has to find info 5 and not one of another boss.
  EXPECT_FALSE(FindVisible("BossPanel/StartBtn")->Get<Button>()->IsEnabled());
  Choose(1);
  EXPECT_EQ(TextOf("BossPanel/NameText"), BossManager::GetInfo(5)->Title());
}

TEST_F(BossChallenge, TheWinnerOfTheRollCollectsOnceAlsoAfterARefusal) {
  ASSERT_TRUE(EnterLobby());
  // Read before the match, so that the comparisons at the end don't depend on what the sample
  // player owns.
  int32_t had = Me().GetCollectionAmount(kNextTicket);
  ASSERT_NO_FATAL_FAILURE(Challenge(true, true));
  EXPECT_TRUE(Me().ActiveBossSet.contains(1));
  EXPECT_TRUE(Me().GetBossChallengeData(1, BossGameType::Challenge)->ChallengerWin);
  EXPECT_EQ(TextOf("Player/Name"), Me().Name);

  auto outcome = FindVisible("BossPanel")->Get<LobbyGameCompletePopupWindow>()->GameCompleteData;
  // A reference into the window's own data: changing it changes the id that the next click sends.
  int32_t& rollId = outcome.To<GameBossChallengeCompleteData>().RollData->Id;
  // The server has no roll with this id and refuses it with a dialog. Once the id is restored, the
  // same button must work, so a refusal may not use up his throw.
  ++rollId;
  Click("RollBtn");
  ASSERT_TRUE(WaitFor("MessageDialog"));
  CloseWindow();
  --rollId;
  Click("RollBtn");
  // He is alone, so there is nobody to wait for and the prize must be offered within a second.
  ASSERT_TRUE(WaitUntil([] { return FindVisible("GetBtn"); }, 1));
  Click("GetBtn");
  EXPECT_FALSE(FindVisible("GetBtn") || FindVisible("TitleRewardDialog"));
  EXPECT_EQ(Me().GetCollectionAmount(kNextTicket), had + 1);
  EXPECT_EQ(MeOnServer().GetCollectionAmount(kNextTicket), had + 1);
}

// He has won. Whatever has become of the window and the link meanwhile, he gets the prize once.
TEST_F(BossChallenge, ThePrizeIsThereOnceWhateverHidesTheRoll) {
  enum Hindrance { AnotherWindow, NoWindow, NoLink };
  for (auto hindrance : {AnotherWindow, NoWindow, NoLink}) {
    SCOPED_TRACE(hindrance);
    // Each round plays a match of its own, hence a new roll, and the count is read afresh after
    // it.
    ASSERT_NO_FATAL_FAILURE(Challenge(true, true));
    int32_t had = MeOnServer().GetCollectionAmount(kNextTicket);
    // The roll goes by the id of the match that it belongs to.
    int32_t rollId = result->gameId;
    auto* rollWindow = FindVisible("BossChallengeCompletePanel");

    if (hindrance == AnotherWindow) WindowManager::Instance()->Popup("PlayerBagPanel");
    if (hindrance == NoWindow) WindowManager::Instance()->CloseAll();
    // The next push of the result gets lost, so the client can't learn from it that he has won.
    if (hindrance == NoLink) server.MisbehaveOnce(MsgType::PLAYER_GET_ROLL_REWARD_RESULT, ServerFront::Missing);
    Wait(0.5);
    // Sent without the button, since in two of the three cases the roll window is covered or
    // closed.
    OperPlayerRollReward::DoOperation(RollRewardType::BossChallenge, rollId);
    Wait(1);
    // The lost push isn't repeated by itself. After the links are dropped and restored, the client
    // must find out about the win and offer the prize again.
    if (hindrance == NoLink) {
      server.DropPlayerConnections();
      ASSERT_TRUE(WaitFor("GetBtn"));
      Click("GetBtn");
      Wait(0.5);
    }

    for (auto* player : {&Me(), &MeOnServer()}) EXPECT_EQ(player->GetCollectionAmount(kNextTicket), had + 1);
    // The bag still lies over the roll window and has to go before its button can be clicked.
    if (hindrance == AnotherWindow) {
      CloseWindowsAbove(rollWindow);
      Click("BossChallengeCompletePanel/CloseBtn");
    }
    WindowManager::Instance()->CloseAll();
    Wait(0.5);
    // Closing windows may hand out a prize that is still open, but not one that he already has.
    EXPECT_EQ(Me().GetCollectionAmount(kNextTicket), had + 1);
  }
}

TEST_F(BossChallenge, APrizeThatComesDuringTheNextMatchIsShownAfterIt) {
  ASSERT_TRUE(EnterMatch({.gameClassId = 1}));
  // The result is pushed by hand into an ordinary match, as if a roll from an earlier one had just
  // ended.
  server.PushTo(Me().Id, MsgType::PLAYER_GET_ROLL_REWARD_RESULT, sim::Filled<PlayerRollRewardResultMsg>([](auto& msg) {
                  msg.WinPlayer = Me().Id;
                  msg.RewardList = ItemParts::SingleReward(kNextTicket, /*amount=*/1);
                }));
  Mine().Finish(0);
  ASSERT_TRUE(WaitForScene("GameComplete"));
  MySceneManager::Instance()->EnterLobbyScene();
  ASSERT_TRUE(WaitFor("CollectionRewardDialog"));
  Wait(1);
  SavePicture("prize_after_next_match");
}

// All have closed the game between the match and the lobby.
TEST_F(BossChallenge, APrizeForWhichNobodyRollsComesByMail) {
  ASSERT_TRUE(EnterMatch(
      {.gameClassId = kBossMatch, .listType = GameListType::Boss, .costId = kTicket, .fillWithRobots = false}));
  Mine().Finish(0);
  // 31 minutes are one more than the roll stays open, and the step lets the server notice it.
  clock.Advance(31 * 60'000);
  Step();
  auto& mail = *server.Get<MailService>().saved.Boxes.at(Me().Id).back().mail;
  EXPECT_EQ(mail.Title, "mail_boss_prize");
  EXPECT_EQ(mail.ItemDict, (Reward{{kNextTicket, 1}}));
}

TEST_F(BossChallenge, WhoseLinkIsDownAtTheEndStillTakesPartAndGetsHisPrizeByMail) {
  ASSERT_TRUE(EnterMatch(
      {.gameClassId = kBossMatch, .listType = GameListType::Boss, .costId = kTicket, .fillWithRobots = false}));
  auto& seat = *Mine().SeatOf(Me().Id);
  // The loop below steps the server alone until the seat has lost its link, so the match ends
  // while he is away.
  server.DropGameConnections();
  while (seat.link) server.Update();
  Mine().Finish(0);
  // With no link he misses the end of the match and lands in the lobby, not in the result scene.
  ASSERT_TRUE(WaitForScene("NewLobby"));
  auto hasPrize = [&](auto& letter) { return letter.mail->ItemDict == Reward{{kNextTicket, 1}}; };
  auto& mailboxes = std::as_const(server.Get<MailService>().saved.Boxes);
  // The letter needn't be the last or the only one in his box, so all are searched.
  EXPECT_TRUE(WaitUntil([&] { return std::ranges::any_of(*mailboxes.Find(Me().Id), hasPrize); }, 20));
}

TEST_F(BossChallenge, WhoLetsHisTimeGoByStillTakesPart) {
  ASSERT_NO_FATAL_FAILURE(Challenge(true, false));
  Wait(4);
  SavePicture("boss_roll");
  auto& roll = *RollRewardManager::Instance();
  // He doesn't touch the button. The roll has to be decided nevertheless, after a throw made in
  // his name.
  ASSERT_TRUE(WaitUntil([&] { return roll.WinPlayer > 0; }, 40));
  // He and two robots. A throw of 0 would mean that somebody was left out.
  EXPECT_EQ(roll.RollDict.size(), 3u);
  for (auto& [id, thrown] : roll.RollDict) EXPECT_GT(thrown->Roll, 0);
  // Chance decides who wins, so both endings are accepted: the winner gets the button for the
  // prize, a loser the one for closing.
  EXPECT_TRUE(FindVisible(roll.WinPlayer == Me().Id ? "GetBtn" : "BossChallengeCompletePanel/CloseBtn"));
  SavePicture("boss_rolled");
  EXPECT_EQ(TextOf("Prize/Rule"), LanguageManager::GetText("boss_roll_won", roll.GetPlayerInfo(roll.WinPlayer)->Name));
}

TEST_F(BossChallenge, WhoComesLaterFromTheResultIsWaitedForAndWhoComesTooLateSeesTheWinner) {
  ASSERT_TRUE(EnterLobby());
  // Real clients instead of robots, because the test must control when each of them joins.
  OtherMatchClient other(*this, "other"), third(*this, "third");
  ASSERT_TRUE(EnterMatchScene({.gameClassId = kBossMatch,
                               .seats = {{Me().Id, 0}, {other.id, 0}, {third.id, 0}},
                               .listType = GameListType::Boss,
                               .costId = kTicket}));
  ASSERT_TRUE(other.JoinMatch() && third.JoinMatch() && WaitUntilPlaying());
  Mine().Finish(0);
  ASSERT_TRUE(WaitForScene("GameComplete"));

  auto roll = sim::Filled<PlayerRollRewardRequest>([&](auto& req) { req.Id = result->gameId; });
  // The other joins and throws at once, while the player still looks at the result scene and the
  // third does nothing.
  EXPECT_EQ(other.SendRequest(ReqType::PLAYER_JOIN_ROLL_REWARD, roll).errCode, 0);
  EXPECT_EQ(other.SendRequest(ReqType::PLAYER_ROLL_REWARD, roll).errCode, 0);
  auto winner = [](OtherMatchClient& who) {
    return who.LastPush(MsgType::PLAYER_GET_ROLL_REWARD_RESULT).To<PlayerRollRewardResultMsg>().WinPlayer;
  };

  Wait(15);
  // 0 means that no winner has been announced.
  EXPECT_EQ(winner(other), 0);
  MySceneManager::Instance()->EnterLobbyScene();
  ASSERT_TRUE(WaitFor("BossChallengeCompletePanel"));
  Click("RollBtn");
  Wait(20);
  EXPECT_EQ(winner(other), 0) << "the third may still come";
  // The wait for the third has an end: after it the two throws decide.
  ASSERT_TRUE(WaitUntil([&] { return winner(other) > 0; }, 40));

  EXPECT_EQ(RollRewardManager::Instance()->RollDict.size(), 2u);
  // Joining after the decision is no error. The latecomer is sent the result, with the same winner
  // as the others.
  EXPECT_EQ(third.SendRequest(ReqType::PLAYER_JOIN_ROLL_REWARD, roll).errCode, 0);
  EXPECT_EQ(winner(third), winner(other));
}

TEST_F(BossChallenge, ARollThatSomebodyJoinsAtItsEndIsStillDecidedByThrows) {
  ASSERT_TRUE(EnterLobby());
  OtherMatchClient other(*this, "other");
  ASSERT_TRUE(EnterMatchScene({.gameClassId = kBossMatch,
                               .seats = {{Me().Id, 0}, {other.id, 0}},
                               .listType = GameListType::Boss,
                               .costId = kTicket}));
  ASSERT_TRUE(other.JoinMatch() && WaitUntilPlaying());
  Mine().Finish(0);
  ASSERT_TRUE(WaitForScene("GameComplete"));
  // 1,792 of the 1,800 seconds are gone, so he joins with eight seconds left at most.
  clock.Advance(1'792'000);  // It is open for half an hour.
  auto roll = sim::Filled<PlayerRollRewardRequest>([&](auto& req) { req.Id = result->gameId; });
  EXPECT_EQ(other.SendRequest(ReqType::PLAYER_JOIN_ROLL_REWARD, roll).errCode, 0);
  auto winner = [&] {
    return other.LastPush(MsgType::PLAYER_GET_ROLL_REWARD_RESULT).To<PlayerRollRewardResultMsg>().WinPlayer;
  };
  // The wait runs past the closing time: the late throws must still yield a winner.
  EXPECT_TRUE(WaitUntil([&] { return winner() > 0; }, 20));
}

TEST_F(BossChallenge, WhoseLinkIsDownWhenTheRollOpensJoinsWhenHeIsBack) {
  ASSERT_TRUE(EnterMatch({.gameClassId = kBossMatch, .listType = GameListType::Boss, .costId = kTicket}));
  Mine().Finish(0);
  ASSERT_TRUE(WaitForScene("GameComplete"));
  MySceneManager::Instance()->EnterLobbyScene();
  // Cut before the window opens, so that its first attempt to join the roll meets a dead link.
  server.DropConnections();
  ASSERT_TRUE(WaitFor("BossChallengeCompletePanel"));
  // An entry in RollDict shows that joining has succeeded after the link came back.
  ASSERT_TRUE(WaitUntil([] { return !RollRewardManager::Instance()->RollDict.empty(); }, 40));
  // Whatever the lost link has put on top would stand between the click and the button.
  CloseWindowsAbove(FindVisible("BossChallengeCompletePanel"));
  Click("RollBtn");
  EXPECT_TRUE(WaitUntil([] { return RollRewardManager::Instance()->WinPlayer > 0; }, 60));
}

TEST_F(BossChallenge, EachLevelHasHalfOfItsHealthMore) {
  ASSERT_TRUE(EnterLobby());
  // The ticket alone sets the level. From 60,000 the next two steps add 30,600 each, a little over
  // half of the first value; the last adds 60,000, about two such steps.
  for (auto [ticket, health] : {std::pair(6300, 60'000), {6301, 90'600}, {6302, 121'200}, {35002, 181'200}}) {
    // These matches run on the server alone and are stepped by hand; no client enters them.
    auto& match = games.CreateMatch({.gameClassId = kBossMatch, .costId = ticket});
    while (!match.game->Started) match.Step();
    // The boss is the fighter without a seat, so no player or robot, that has an anger skill.
    auto boss = std::ranges::find_if(match.fighters,
                                     [](auto* fighter) { return fighter->info.AngerSkillId > 0 && !fighter->seat; });
    EXPECT_EQ((*boss)->self.Hp(), health);
  }
}

TEST_F(BossChallenge, ThoseWhoShareTheHighestNumberRollAgain) {
  ASSERT_NO_FATAL_FAILURE(Challenge(true, false));
  auto& roll = *RollRewardManager::Instance();
  // Seeds again at each poll, so that throws made in different steps draw the same number. It
  // reads his entry in RollDict, so he must have joined before.
  auto tied = [&] {  // all dice fall alike
    RandomUtils::Seed(1);
    return roll.RollDict.at(Me().Id)->ShouldReroll;
  };
  // Called for the seed, before the click can lead to a throw. Its answer doesn't matter yet.
  tied();
  Click("RollBtn");
  ASSERT_TRUE(WaitUntil(tied, 20));
  Wait(0.2);
  SavePicture("boss_tie");
  EXPECT_TRUE(FindVisible("RollBtn")->Get<Button>()->IsEnabled());
  // This wait no longer seeds, so the new throws can differ and the tie can end.
  EXPECT_TRUE(WaitUntil([&] { return roll.WinPlayer > 0; }, 60));
}

TEST_F(BossChallenge, ALostOneHasNoRoll) {
  ASSERT_NO_FATAL_FAILURE(Challenge(false, true));
  SavePicture("boss_lost");
  EXPECT_FALSE(FindVisible("RollBtn"));
  // The back key closes the result alone and leaves the panel of the boss he fought, ready for
  // another try.
  PressBack();
  Wait(0.5);
  EXPECT_FALSE(FindVisible("BossChallengeCompletePanel"));
  EXPECT_EQ(TextOf("BossPanel/NameText"), BossManager::GetInfo(1)->Title());
}

TEST_F(BossChallenge, AWinWithoutATicketTellsWhyThereIsNoLoot) {
  // No costId: he takes part without paying, so the win earns nothing and the window gives the
  // reason in place of the rule.
  ASSERT_TRUE(EnterMatch({.gameClassId = kBossMatch, .listType = GameListType::Boss}));
  Mine().Finish(0);
  ASSERT_TRUE(WaitForScene("GameComplete"));
  MySceneManager::Instance()->EnterLobbyScene();
  EXPECT_TRUE(WaitFor("BossChallengeCompletePanel/NoPrize"));
  Wait(0.5);
  SavePicture("boss_without_ticket");
  EXPECT_FALSE(FindVisible("BossChallengeCompletePanel/Rule"));
}

// Nobody may miss the roll, so its window opens at once, over the other one.
TEST_F(BossChallenge, ANewLevelIsSeenOnceTheResultIsClosed) {
  ASSERT_TRUE(EnterLobby());
  int32_t nextLevelAt = PlayerLevelManager::GetLevelExp(Me().Level + 1);
  // One point short of the next level, so that even the little that a lost match earns lifts him
  // over it.
  MeOnServer().ItemDict[PlayerItemType::Exp] = nextLevelAt - 1;
  ASSERT_NO_FATAL_FAILURE(Challenge(false, true));
  EXPECT_FALSE(FindVisible("LevelUpPanel"));
  SavePicture("boss_lost_with_new_level");
  Click("BossChallengeCompletePanel/CloseBtn");
  Wait(0.5);
  // The boss panel is still open, and the news of the level waits for that one too.
  EXPECT_FALSE(FindVisible("LevelUpPanel"));
  Click("BossPanel/CloseBtn");
  Wait(0.5);
  EXPECT_TRUE(FindVisible("LevelUpPanel/PostLvText"));
  SavePicture("new_level_after_boss");
}

}  // namespace
