// Tournaments, from the sign-up to the list of champions.

#include "battle/match/lobby_manager.h"
#include "guilds/competition.h"
#include "guilds/screens/competition_bracket.h"
#include "guilds/screens/competition_results.h"
#include "net/net_clock.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "server/game/game_service.h"
#include "server/game/match.h"
#include "server/news.h"
#include "server/teams.h"
#include "social/chat.h"
#include "social/fixture.h"
#include "support/other_match_client.h"
#include "teams/team_requests.h"

namespace {

// Plays whole cups through the client's windows against a server in the same process, whose
// services and players the tests also reach directly. A round runs in a fixed order: SignUp,
// Begin, EnterGame, Win, EndOtherGames, then EnterGame again, and each helper relies on the state
// that the one before has left. Time is mostly moved on with the clock instead of waited for,
// while matches are ended on the server without being played out. Other tests break this path by
// lost links, leaving, restarts or made-up replies, and check what the player is told and paid.
struct Tournaments : SocialTest {
  using SocialTest::SocialTest;
  GameService& games = server.Get<GameService>();

  // A failed ASSERT in a helper leaves only that helper, so the test itself goes on after it. The
  // cup must still be open for sign-up, and the player ends with the cancel button in sight.
  void SignUp(const std::string& cup) {
    Click("TournamentBtn");
    ASSERT_TRUE(Reads(cup, LanguageManager::GetText("CompetitionStatus.SignUp")));
    Click(cup + "/Btn");
    Click("SignUpBtn");
    // Every protection level but Adult gets a dialog that mentions 90, and the sign-up goes on
    // only once it is confirmed.
    if (MeOnServer().CPLevel != ChildProtectLevel::Adult) {
      EXPECT_TRUE(Reads("ConfirmDialog", "90"));
      Confirm();
    }
    ASSERT_TRUE(WaitFor("CancelSignUpBtn"));
    Wait(1);
    SavePicture(cup + "_signed_up");
  }
  // One minute ends the sign-up phase. The bracket has to open by itself, since nothing is clicked
  // here.
  void Begin() {
    clock.Advance(60'000);
    ASSERT_TRUE(WaitFor("CompetitionGroupPanel/TeamUI"));
    Wait(0.5);
    SavePicture("bracket_at_start");
  }
  // Twenty seconds are the pause before each game. The scene is awaited first because the second
  // wait dereferences MainGame().
  void EnterGame() {
    clock.Advance(20'000);
    ASSERT_TRUE(WaitForScene("Garden"));
    ASSERT_TRUE(WaitUntil([] { return MeManager::MainGame()->Started; }));
  }
  // Finish(0) makes side 0 the winner, which is the player's own side when he has signed up first.
  // The result window is awaited only after the match's closing scene has been left for the lobby.
  void Win(const std::string& window = "CompetitionWinPanel", std::string_view text = "") {
    games.MatchOf(Me().Id)->Finish(0);
    ASSERT_TRUE(WaitForScene("GameComplete"));
    LobbyManager::ExitToLobby();
    ASSERT_TRUE(WaitFor(window));
    // The expected texts are in the default language, so they aren't compared when TEST_LANGUAGE
    // is set.
    EXPECT_TRUE(std::getenv("TEST_LANGUAGE") || Reads(window, text));
    Wait(0.5);
    SavePicture(window);
    Click(window + "/OkBtn");
  }
  // Ends every match that isn't over yet with side 1 as the winner. Call it after the player's own
  // match has ended, or that one would be given to side 1 as well.
  void EndOtherGames() {
    for (auto* match : games.Matches())
      if (match->phase != sim::Match::Phase::Over) match->Finish(1);
    Wait(0.1);
  }
  // The reply comes through a callback that fills the local variable, hence the wait before it is
  // returned. A function with a return value can't use ASSERT, so without a reply within five
  // seconds the result is an empty Ref.
  Ref<CompetitionGroupResponse> GroupOf(int32_t cup, int32_t level) {
    Ref<CompetitionGroupResponse> group;
    OperPlayerCompetitionQuery::QueryCompetitionSubGroup(cup, 0, level, 0, [&](auto& rep, int32_t) { group = rep; });
    EXPECT_TRUE(WaitUntil([&] { return bool(group); }, 5));
    return group;
  }
  // Opens a match from the bracket, as a recording or live, and leaves it again. It ends on the
  // bracket where it began, so two calls can follow each other.
  void Watch(bool recording) {
    // The button is looked up anew on each call, so no pointer to a node is kept while the panel
    // may change.
    auto button = [&]() -> Node* {
      if (auto* map = FindVisible("CompetitionGroupPanel")) {
        for (auto* one : map->GetAll<CompetitionGameVideoBtn>())
          if (one->isVideo == recording) return one->node;
      }
      return nullptr;
    };
    ASSERT_TRUE(WaitUntil([&] { return button() != nullptr; }, 10));
    CloseWindowsAbove(FindVisible("CompetitionGroupPanel"));
    SavePicture("bracket");
    Click(*button());
    ASSERT_TRUE(WaitFor("GameObserveUI"));
    Wait(1);
    SavePicture(recording ? "cup_recording" : "cup_live");
    Click("GameObserveUI/ExitBtn");
    ASSERT_TRUE(WaitForScene("NewLobby") && WaitFor("CompetitionGroupPanel"));
    EXPECT_FALSE(FindVisible("Hall/ObserveHallPanel"));
  }
};

TEST_F(Tournaments, RunFromTheSignUpToTheReward) {
  SignUp("Cup200");
  // Leaves the list of friends open on purpose: the start of the cup has to close it, which is
  // checked after Begin().
  Click("TeamUI/InviteBtn");
  Begin();
  EXPECT_FALSE(IsOpen("TeamFriendsPanel"));
  // Level 1 holds the groups and level 0 the final. At the start four teams stand in the first
  // group, and the final is still empty.
  EXPECT_EQ(GroupOf(200, 1)->TeamDict.size(), 4u);
  EXPECT_TRUE(GroupOf(200, 0)->TeamDict.empty()) << "nobody has reached the final";
  int32_t diamonds = Me().Diamond();
  // Two wins take the team through its group of four: the first into the group's final, the second
  // to the group's title. The third game, played further down, is the cup's final.
  for (auto* text : {"进入01小组赛决赛", "获得01小组赛冠军"}) {
    EnterGame();
    Win("CompetitionWinPanel", text);
    EndOtherGames();
  }
  EXPECT_EQ(GroupOf(200, 1)->Group->NodeLists[0][0]->Status, CompGameStatus::End) << "the final is yet to come";
  EnterGame();
  ASSERT_TRUE(MeManager::Instance()->HasPlayerStatus(PlayerStatus::InCompetitionGameCountDown));
  EXPECT_FALSE(FindVisible("InCompetitionGameCountDown/Time"));
  // The time is hidden until the end is near. Moving the start back by 430,000 ms, or 7 minutes
  // and 10 seconds, leaves between 40 and 49 seconds to be shown.
  MeManager::MainGame()->RelativeStartTime -= 430'000;
  EXPECT_TRUE(Reads("InCompetitionGameCountDown", "00:4"));
  SavePicture("last_minute");
  // A new connection brings a new player object, so a changed MainPlayer() is the sign that he is
  // back. The old one must be noted before the links are cut.
  auto before = MeManager::MainPlayer();
  server.DropConnections();
  EXPECT_TRUE(WaitUntil([&] { return MeManager::MainPlayer() && MeManager::MainPlayer() != before; }, 10));
  EXPECT_TRUE(Reads("InCompetitionGameCountDown", "00:"));
  // Both ends have to be joined again before the match is finished: the seat on the server needs
  // its link, and the client its game.
  ASSERT_TRUE(WaitUntil([&] { return bool(games.MatchOf(Me().Id)->SeatOf(Me().Id)->link) && MeManager::MainGame(); }));
  // The champion gets a window of his own, and closing it leads to the reward panel and then to
  // the dialog with the items.
  Win("CompetitionChampionPanel");
  Click("CompetitionRewardPanel/OkBtn");
  EXPECT_TRUE(WaitFor("MultipleCollectionRewardDialog"));
  EXPECT_GT(Me().Diamond(), diamonds);
  EXPECT_EQ(Me().Diamond(), MeOnServer().Diamond());
  // Node level 0 is the top of the bracket, so the best result on record is the cup itself.
  EXPECT_EQ(Me().CompetitionData->BestDict.at(200)->NodeLevel, 0);

  CloseWindowsAbove();
  Click("TournamentBtn");
  EXPECT_TRUE(Reads("Champions", "Ann"));
  Click("TopBtn");
  EXPECT_TRUE(Reads("CompetitionTop", "Ann"));
  CloseWindow();
  Click("GameRecordBtn");
  Wait(0.5);
  SavePicture("replays");
  EXPECT_TRUE(Reads("CompetitionPage", LanguageManager::GetText("CompetitionTitle0")));
}

TEST_F(Tournaments, RobotsStayWithTheirTeamAndTheirHero) {
  using Side = std::set<int32_t>;
  // Returns the ids of one side as a sorted set, so two sides are equal whenever the same players
  // are in them, whatever their seats.
  auto sideOf = [](sim::Match& match, int32_t faction) {
    Side players;
    for (auto& seat : match.seats)
      if (seat.Faction() == faction) players.insert(seat.Id());
    return players;
  };
  std::set<Side> teams;  // those that have played in the last round
  SignUp("Cup200");
  Begin();
  for (int32_t round = 0; round < 3; ++round) {
    SCOPED_TRACE(round);
    EnterGame();
    auto& mine = *games.MatchOf(Me().Id);
    // From the second round on, both sides of the own match must be exactly teams of the round
    // before. The first round has nothing to be compared with.
    if (round > 0) {
      for (int32_t faction : {0, 1}) EXPECT_TRUE(teams.contains(sideOf(mine, faction))) << faction;
    }
    teams.clear();
    Side playing;
    for (auto* match : games.Matches()) {
      // Finished matches can still be in the list. Without this test, players of earlier rounds
      // would be counted again and seem to play for two teams.
      if (match->order.listType != GameListType::Competition || match->phase == sim::Match::Phase::Over) continue;
      for (int32_t faction : {0, 1}) {
        auto side = sideOf(*match, faction);
        EXPECT_EQ(side.size(), 3u);
        // The insertion fails if the id has already been met in this round, on either side of any
        // match.
        for (int32_t id : side) EXPECT_TRUE(playing.insert(id).second) << id << " plays for two teams";
        teams.insert(side);
      }
      for (auto& seat : match->seats) {
        if (seat.isRealPlayer) continue;
        auto& player = server.GetPlayer(seat.Id());
        // A robot has to enter the match with the look that its player has selected for his
        // current hero, not with one drawn for this game.
        int32_t usualLook = player.GetSelectedSkin(player.CharacterClassId);
        EXPECT_EQ(seat.player->CharacterClassId, usualLook) << "the result shows another hero";
      }
    }
    // The third round needs no winner, as only the line-ups are compared.
    if (round == 2) return;
    Win();
    EndOtherGames();
  }
}

TEST_F(Tournaments, ACancelledSignUpIsKnownAtOnce) {
  SignUp("Cup200");
  ASSERT_EQ(Competition().PlayerStatus, PlayerCompetitionStatus::SignUp);
  Click("CancelSignUpBtn");
  // The limit of one second is the point of this test: the status has to change promptly after the
  // click.
  EXPECT_TRUE(WaitUntil([] { return Competition().PlayerStatus == PlayerCompetitionStatus::None; }, 1));
}

TEST_F(Tournaments, ASignUpCountsForItsOwnCupOnly) {
  SignUp("Cup100");
  CloseWindow();
  Click("Cup200/Btn");
  ASSERT_TRUE(Reads("CompetitionPreparePanel", LanguageManager::GetText("巅峰赛")));
  Wait(1);
  SavePicture("other_cup");
  // The other cup's panel must not offer to cancel a sign-up or show a team that belongs to the
  // first cup.
  EXPECT_FALSE(FindVisible("CancelSignUpBtn") || FindVisible("CompetitionPreparePanel/TeamUI"));
  Click("SignUpBtn");
  // The server refuses a second sign-up while one is pending, and the client has to keep the cup
  // that he signed up for.
  EXPECT_TRUE(IsTold("COMPETITION_STATUS_NOT_NONE"));
  EXPECT_EQ(Competition().CompetitionId, CompetitionManager::kRegularId);
}

TEST_F(Tournaments, AFriendWhoseLinkIsCutAtTheStartStillWinsWithHisMate) {
  SignUp("Cup100");
  auto join = New<PlayerTeamJoinRequest>();
  join->TeamId = MeManager::MainTeam()->Id;
  {
    // This client lives only until the end of the block, which cuts bob's link as soon as the
    // bracket has opened.
    OtherClient bob(*this, "bob");
    EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_TEAM_JOIN, join).errCode, 0);
    ASSERT_TRUE(Reads("TeamUI", "bob"));
    Begin();
  }
  // These are the steps of EnterGame() taken apart, since bob must come back and join between the
  // change of scene and the start.
  clock.Advance(20'000);
  ASSERT_TRUE(WaitForScene("Garden"));
  OtherMatchClient bob(*this, "bob");
  // The server has to tell bob by itself that a game is waiting for him. Only then does he resume
  // it and join the match.
  ASSERT_TRUE(WaitUntil([&] { return bool(bob.LastPush(MsgType::GAME_RE_ENTER)); }, 5));
  EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_RESUME_GAME).errCode, 0);
  EXPECT_TRUE(bob.JoinMatch());
  ASSERT_TRUE(WaitUntil([] { return MeManager::MainGame()->Started; }));
  EXPECT_EQ(games.MatchOf(bob.id), games.MatchOf(Me().Id));
  Win();
  EndOtherGames();
  EnterGame();
  Win();
  EndOtherGames();
  EnterGame();
  Win();
  // Bob gets the result of the third win too: an ended cup at node level 0, which is the title,
  // with a reward.
  auto& told = bob.LastPush(MsgType::PLAYER_COMPETITION_RESULT).To<PlayerCompetitionResultMsg>();
  EXPECT_TRUE(told.Result->IsEnd && told.Result->NodeLevel == 0);
  EXPECT_FALSE(told.RewardList.empty());
}

TEST_F(Tournaments, WhoHasLeftTheGameOfHisTeamIsNotAskedWhetherToGiveUp) {
  OtherMatchClient bob(*this, "bob");
  SignUp("Cup100");
  auto join = New<PlayerTeamJoinRequest>();
  join->TeamId = MeManager::MainTeam()->Id;
  EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_TEAM_JOIN, join).errCode, 0);
  Begin();
  clock.Advance(20'000);
  ASSERT_TRUE(WaitForScene("Garden"));
  EXPECT_TRUE(bob.JoinMatch());
  ASSERT_TRUE(WaitUntil([] { return MeManager::MainGame()->Started; }));
  LobbyManager::ExitToLobby();
  ASSERT_TRUE(WaitForScene("NewLobby"));
  // The bracket may or may not have opened by itself after the return to the lobby, so it is
  // opened only if it is missing.
  if (!IsOpen("CompetitionGroupPanel")) CompetitionStateManager::OpenOwnGroup(false, {});
  Click("CompetitionGroupPanel/TeamUI/ExitBtn");
  // The refusal has to come at once, without first asking him to confirm something that can't be
  // done.
  EXPECT_TRUE(IsTold("PLAYER_COMPETITION_TEAM_STATUS_NOT_WAIT"));
  EXPECT_FALSE(IsOpen("ConfirmDialog"));
}

TEST_F(Tournaments, TheNextOpponentIsWatchedLiveAndTheOwnGameAgain) {
  for (int32_t id = 101; LocalServer::IsSamplePlayer(id); ++id)
    server.GetPlayerToChange(id).RefuseObserve = true;  // in a cup no more
  SignUp("Cup100");
  Begin();
  EnterGame();
  Wait(2);
  // EndOtherGames() is left out here because the live view needs a match that is still being
  // played.
  Win();
  Watch(false);
  Watch(true);
  OperPlayerCompetitionGiveup::StartVote();  // the others still play
  EXPECT_TRUE(WaitFor("CompetitionLosePanel"));
  // List 2 holds the last four, which the own team has reached by its win. Giving up must mark
  // that one slot as dead and none of the others.
  auto slots = GroupOf(100, 0)->Group->NodeLists[2];
  EXPECT_EQ(std::ranges::count_if(slots, [](auto& slot) { return slot->Dead; }), 1);
}

TEST_F(Tournaments, WhoLeavesBeforeTheStartLosesToo) {
  SignUp("Cup100");
  Begin();
  clock.Advance(20'000);
  // Waits only until the match exists on the server, so that he leaves before it has started.
  ASSERT_TRUE(WaitUntil([&] { return games.MatchOf(Me().Id) != nullptr; }, 5));
  LobbyManager::ExitGame();
  EXPECT_TRUE(WaitFor("CompetitionLosePanel"));
}

TEST_F(Tournaments, NobodyWinsByTheRobotsThatHaveTakenHisPlace) {
  OtherClient cat(*this, "cat");
  // she has the first place, Ann the second
  cat.SendRequest(ReqType::PLAYER_COMPETITION_SIGN_UP, List<int32_t>{100, 0});
  SignUp("Cup100");
  Begin();
  clock.Advance(20'000);
  // The first condition is needed because two missing matches would also compare as equal.
  ASSERT_TRUE(WaitUntil([&] { return games.MatchOf(cat.id) && games.MatchOf(cat.id) == games.MatchOf(Me().Id); }, 5));
  cat.SendRequest(ReqType::PLAYER_EXIT_GAME);
  ASSERT_TRUE(WaitForScene("Garden") && WaitUntil([] { return MeManager::MainGame()->Started; }));
  // Side 0 is the one of cat, who holds the first place. Though the match is ended in its favour,
  // Ann must get the window for a win, since only robots are left on that side.
  Win();
}

TEST_F(Tournaments, WhatHappensDuringALostLinkIsToldAfterwards) {
  OtherClient bob(*this, "bob");
  SignUp("Cup100");
  auto join = New<PlayerTeamJoinRequest>();
  join->TeamId = MeManager::MainTeam()->Id;
  EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_TEAM_JOIN, join).errCode, 0);
  Begin();
  bob.SendRequest(ReqType::PLAYER_COMPETITION_GIVEUP, List<int32_t>{OperPlayerCompetitionGiveup::kStartVote});
  // The current player is captured when the lambda is made, before the links are cut. Created
  // later, it could already hold the new one and would never report a return.
  auto isBack = [&, before = MeManager::MainPlayer()] { return Me().Id && MeManager::MainPlayer() != before; };
  Click("CompetitionExitVotePanel/RefuseBtn");
  ASSERT_TRUE(IsGone("CompetitionExitVotePanel/RefuseBtn"));
  server.DropConnections();
  // The vote runs out while the link is down, so the panel must be gone once he is back.
  clock.Advance(3000);
  EXPECT_TRUE(WaitUntil(isBack, 20) && IsGone("CompetitionExitVotePanel"));
  Wait(6);  // The bracket asks every five seconds.
  EXPECT_TRUE(FindVisible("CompetitionGroupPanel/TeamUI"));

  int32_t money = Me().Money();
  EnterGame();
  auto& match = *games.MatchOf(Me().Id);
  server.DropConnections();
  Step();
  // The match is lost while he is cut off. He must land in the lobby with the result and the
  // money, without having seen the match end.
  match.Finish(1);
  EXPECT_TRUE(WaitForScene("NewLobby") && WaitFor("CompetitionLosePanel"));
  EXPECT_GE(Me().Money(), money + 200);
  EXPECT_EQ(Me().Money(), MeOnServer().Money());
}

// Nobody has noticed yet that his link is dead when he loses.
TEST_F(Tournaments, TheResultWaitsForWhoseLinkIsSilent) {
  SignUp("Cup100");
  Begin();
  EnterGame();
  int32_t money = Me().Money();
  NetClock::Advance(3);
  games.MatchOf(Me().Id)->Finish(1);
  // The server has to handle the end of the match before the links are cut, while it still takes
  // the silent link for a live one. The other way round, this would be an ordinary disconnection.
  server.Update();
  server.DropConnections();
  ASSERT_TRUE(WaitForScene("GameComplete"));
  LobbyManager::ExitToLobby();
  EXPECT_TRUE(WaitFor("CompetitionLosePanel"));
  EXPECT_GE(Me().Money(), money + 200);
  EXPECT_EQ(Me().Money(), MeOnServer().Money());
}

// His client has heard of it, and he still reads how the match has ended.
TEST_F(Tournaments, TheResultOutlivesALinkThatBreaksAfterIt) {
  SignUp("Cup100");
  Begin();
  EnterGame();
  games.MatchOf(Me().Id)->Finish(1);
  ASSERT_TRUE(WaitForScene("GameComplete"));
  // Gives the result time to arrive before the link breaks, which sets this test apart from the
  // one before.
  Wait(3);
  auto before = MeManager::MainPlayer();
  server.DropConnections();
  ASSERT_TRUE(WaitUntil([&] { return MeManager::MainPlayer() && MeManager::MainPlayer() != before; }, 20));
  LobbyManager::ExitToLobby();
  EXPECT_TRUE(WaitFor("CompetitionLosePanel"));
}

TEST_F(Tournaments, WhoTakesNoPartReadsWhenTheNextOneOpens) {
  OtherClient cat(*this, "cat");
  cat.SendRequest(ReqType::PLAYER_COMPETITION_SIGN_UP, List<int32_t>{100, 0});
  clock.Advance(60'000);
  // Cat's sign-up makes the cup take place. The question about the time left makes sense only once
  // she has been told of the start.
  ASSERT_TRUE(WaitUntil([&] { return bool(cat.LastPush(MsgType::PLAYER_COMPETITION_START)); }, 5));
  auto timeLeft = [&] {
    float seconds = 0;
    OperPlayerCompetitionQuery::QueryCompetitionStatus(100, [&](auto& rep) { seconds = rep.Time; });
    Wait(0.5);
    return seconds;
  };
  // Three games of five minutes, a pause of 20 seconds before each of them, and 45 seconds after the last one.
  EXPECT_NEAR(timeLeft(), 1005, 5);
  clock.Advance(20'000);
  Wait(1);
  EXPECT_NEAR(timeLeft(), 985, 5) << "the first game has begun";
}

TEST_F(Tournaments, WhoStillLooksAtHisResultWhenTheNextGameBeginsCanComeBackIntoThatGame) {
  SignUp("Cup100");
  Begin();
  EnterGame();
  games.MatchOf(Me().Id)->Finish(0);
  // He stays in this scene instead of going back to the lobby, and the next round begins around
  // him.
  ASSERT_TRUE(WaitForScene("GameComplete"));
  EndOtherGames();
  EnterGame();
  // Taken after EnterGame(), so that it is the seat in the new match and not the one in the
  // finished match.
  auto& seat = *games.MatchOf(Me().Id)->SeatOf(Me().Id);
  server.DropGameConnections();
  ASSERT_TRUE(WaitUntil([&] { return !seat.link; }, 5));
  EXPECT_TRUE(WaitUntil([&] { return bool(seat.link); }, 40));
  EXPECT_TRUE(MeManager::MainGame());
}

TEST_F(Tournaments, WhoComesBackIntoHisGameSeesTheBracketOnlyIfThatFails) {
  SignUp("Cup100");
  Begin();
  EnterGame();
  Restart();
  ASSERT_TRUE(EnterLobby());
  // The way back into the game leads through the lobby, where the bracket must not flash up before
  // the scene changes.
  EXPECT_FALSE(HappensBefore("Garden", [] { return FindVisible("CompetitionGroupPanel") != nullptr; }));

  // With the resumption refused there is no game to return to, and the bracket has to appear
  // instead.
  server.answers[ReqType::PLAYER_RESUME_GAME] = [](auto& call) { return call.Fail(ErrCode::PLAYER_NOT_IN_GAME); };
  Restart();
  ASSERT_TRUE(EnterLobby());
  EXPECT_TRUE(WaitFor("CompetitionGroupPanel"));
}

// His link comes back when the match has long been over. The bracket opens by itself, and must not hide the message.
TEST_F(Tournaments, WhoHasLostHisGameReadsWhy) {
  SignUp("Cup100");
  Begin();
  EnterGame();
  // The answer must be in place before the links are cut, since the client runs into it when it
  // connects again.
  server.answers[ReqType::GAMA_CONNECT] = [](auto& call) { return call.Fail(ErrCode::GAME_END); };
  server.DropGameConnections();
  ASSERT_TRUE(WaitFor("CompetitionGroupPanel"));
  Wait(0.5);
  EXPECT_TRUE(FindVisible("MessageDialog"));
}

// Keeps the server's data in a folder, so that a second server can be started from a copy of it.
struct TournamentsOnDisk : Tournaments {
  TournamentsOnDisk() : Tournaments(OnDisk) {}
};

// The server is killed after his first win. The place that he has reached brings 500 gold and a chest.
TEST_F(TournamentsOnDisk, ACupThatEndsWithTheServerPaysForThePlaceReached) {
  SignUp("Cup100");
  Begin();
  EnterGame();
  Win();
  EndOtherGames();
  server.Save();
  // The copy is made after saving and holds the cup in the middle of its run. The first server
  // goes on with its own folder.
  std::filesystem::copy(dataFolder / "server", dataFolder / "killed");
  // The second start opens what the first has left behind. One result in both passes means that
  // the place is paid once and not again at each start.
  for (int start = 0; start < 2; ++start) {
    LocalServer later(0, dataFolder / "killed");
    auto& unheard = later.Get<NewsService>().saved.Unheard.at(Me().Id);
    auto isResult = [](auto& news) { return news.Type == MsgType::PLAYER_COMPETITION_RESULT; };
    ASSERT_EQ(std::ranges::count_if(unheard, isResult), 1);
    EXPECT_EQ(std::ranges::find_if(unheard, isResult)->Items, (Reward{{1, 500}, {5000, 1}}));
  }
}

TEST_F(Tournaments, WhoLeavesHisGameLosesIt) {
  SignUp("Cup100");
  Begin();
  EnterGame();
  Click("SettingBtn");
  Click("SettingPanel/ExitBtn");
  Confirm();
  EXPECT_TRUE(WaitForScene("NewLobby") && WaitFor("CompetitionLosePanel"));
}

TEST_F(Tournaments, ATeamTalksAndVotesToGiveUp) {
  OtherClient bob(*this, "bob");
  SignUp("Cup200");
  // A cancelled sign-up must not stand in the way of a new one for the same cup.
  OperPlayerCompetitionSignUpCancel::DoOperation(200, 0);
  Click("SignUpBtn");
  Click("TeamUI/InviteBtn");
  Click("FriendsBar/InviteBtn");
  EXPECT_TRUE(IsTold("TEAM_INVITE_TARGET_RANK_NOT_ENOUGH"));
  CloseWindow();
  OperPlayerTeamInvite::DoOperation(LocalServer::kFirstSampleId + 2);
  auto& teams = server.Get<TeamService>();
  ASSERT_TRUE(Reads("TeamUI", "Dario"));
  // Bob is put into the team directly on the server, without an invitation.
  teams.AddPlayer(teams.TeamOf(Me().Id), server.GetPlayerToChange(bob.id));
  // With all windows closed the start has to announce itself by a dialog, so Begin(), which
  // expects the bracket, isn't used.
  WindowManager::Instance()->CloseAll();
  clock.Advance(60'000);
  Click("CompetitionStartDialog/GoBtn");
  Click("TeamUI/ChatBtn");
  Talk("ChatRoomPanel", bob,
       ChatChannelManager::GenerateChannelId(ChatChannelType::CompetitionTeam, Competition().CompetitionTeamId));
  CloseWindow();
  Click("IndexBtn");
  ASSERT_TRUE(WaitFor("SelfObj"));
  Click("GameBtn");

  bob.SendRequest(ReqType::PLAYER_COMPETITION_GIVEUP, List<int32_t>{OperPlayerCompetitionGiveup::kStartVote});
  EXPECT_TRUE(Reads("CompetitionExitVotePanel", LanguageManager::GetText("competition_vote_by", "bob")));
  Ref<CompGiveupVoteInfo> vote;
  OperPlayerCompetitionGiveup::Query(0, 0, [&](auto& told) { vote = told; });
  EXPECT_TRUE(WaitUntil([&] { return vote && vote->Votes.Get(bob.id); }, 5));
  EXPECT_EQ(vote->Votes.size(), 1u) << "Dario doesn't help him to outvote the other one.";
  // The back key must not dismiss the vote, as its button to agree is still clicked below.
  PressBack();
  EXPECT_TRUE(FindVisible("InCompetition/Content"));
  // With Ann's consent both people in the team have voted to give up, and Dario's vote isn't
  // needed.
  Click("CompetitionExitVotePanel/AgreeBtn");
  ASSERT_TRUE(WaitFor("CompetitionLosePanel"));
  EXPECT_FALSE(FindVisible("CompetitionGroupPanel"));
  Wait(0.3);
  EXPECT_FALSE(FindVisible("InCompetition/Content")) << "The bar still says that the round is on.";
  CloseWindowsAbove();
  clock.Advance(20'000);
  Wait(0.3);
  Click("TournamentBtn");
  // The cup goes on for the others but is closed to him, and its button now leads to the history.
  EXPECT_TRUE(Reads("Cup200", LanguageManager::GetText("CompetitionStatus.Close")));
  EXPECT_TRUE(Reads("Cup200/Btn", LanguageManager::GetText("competition_history")));
  SavePicture("closed_cup");
  Click("Cup200/Btn");
  EXPECT_TRUE(Reads("CompetitionHistroyPanel200", "bob"));
}

TEST_F(Tournaments, WhoGivesUpBeforeHisFirstGameIsAskedAndWinsNothing) {
  SignUp("Cup100");
  Begin();
  int32_t ownTeam = Competition().CompetitionTeamId;
  WindowManager::Open<CompetitionIndexPanel>()->Init(CompetitionManager::kPeakId, /*level=*/0, /*index=*/0);
  Wait(0.5);
  CloseWindow();
  // Looking at another cup must not replace the id of the own team, which the client still needs
  // for its own cup.
  EXPECT_EQ(Competition().CompetitionTeamId, ownTeam) << "though he has looked at another tournament";

  int32_t money = Me().Money();
  Click("CompetitionGroupPanel/TeamUI/ExitBtn");
  Confirm();
  clock.Advance(3000);
  ASSERT_TRUE(WaitFor("CompetitionLosePanel"));
  Click("CompetitionLosePanel/OkBtn");
  EXPECT_FALSE(IsOpen("CompetitionRewardPanel"));
  // The client and the server are compared in one go, and neither may have gained or lost
  // anything.
  EXPECT_EQ(std::pair(Me().Money(), MeOnServer().Money()), std::pair(money, money));
}

TEST_F(Tournaments, AMinorIsWarnedAndWhoComesLateFindsNoPlace) {
  // A deque leaves its elements where they are when it grows, whereas a vector would have to move
  // the clients.
  std::deque<OtherClient> others;
  // Eight teams fill this cup, so whoever signs up as the ninth gets no place.
  for (int i = 0; i < 8; ++i) {
    others.emplace_back(*this, Format("v{0}", i))
        .SendRequest(ReqType::PLAYER_COMPETITION_SIGN_UP, List<int32_t>{100, 0});
  }
  // Any level but Adult makes SignUp() expect the warning and confirm it.
  MeOnServer().CPLevel = ChildProtectLevel::Senior;
  SignUp("Cup100");
  clock.Advance(60'000);
  EXPECT_TRUE(IsTold("挑战赛报名失败"));
  EXPECT_FALSE(FindVisible("CompetitionPreparePanel"));
  // To him it is over, which others aren't told.
  Competition().RefreshCompetitionStatus(100, true);
  EXPECT_TRUE(Reads("Cup100", LanguageManager::GetText("CompetitionStatus.Close")));
  EXPECT_EQ(Competition().GetCompetitionStatus(100)->Status, CompetitionStatus::Started);
}

TEST_F(Tournaments, ABrokenBracketShowsWhatItHasAndARefusalEndsThePolls) {
  auto rep = New<CompetitionGroupResponse>();
  // Builds a node with a parent that can't exist. The lists below add children that are negative,
  // repeated or far out of range, and one node that is null.
  auto slot = [](List<int32_t> children) {
    auto node = New<CompNodeInfo>();
    node->Children = children;
    node->ParentIndex = -7;
    node->teamId = 99;
    node->Status = CompGameStatus::End;
    return node;
  };
  (rep->Group = New<CompGroupInfo>())->NodeLists = {{slot({0, 0, 1, 2, -1, 900})}, {slot({5}), nullptr, slot({})}};
  int asked = 0;
  Wait(0.5);  // for the lobby's own questions
  // Questions whose first value is 4 get an empty index. Of the others the first gets the broken
  // bracket, and each later one is refused.
  server.answers[ReqType::PLAYER_COMPETITION_QUERY] = [&](ServerFront::Call& call) -> Ref<GSerializable> {
    if (call.msg.data.To<IntArrayRequest>().ValArray[0] == 4) return New<CompetitionIndexResponse>();
    return ++asked == 1 ? Ref<GSerializable>(rep) : call.Fail(ErrCode::COMPETITION_NOT_EXIST);
  };
  WindowManager::Open<CompetitionGroupPanel>()->Init(100, 0, 0, 0);
  ASSERT_TRUE(WaitFor("Slots/Slot"));
  // One slot in the first list and two in the second make three; the null node is skipped.
  EXPECT_EQ(std::ranges::count_if(FindVisible("Slots")->Children(), &Node::IsActive), 3);
  // At one question every five seconds, 16 seconds would bring about three more. The count stays
  // at 2 because the refusal ends them.
  Wait(16);
  EXPECT_EQ(asked, 2);
  CloseWindow();
  EXPECT_TRUE(IsGone("CompetitionGroupPanel"));

  // Announced beforehand, since the empty index makes the client log this error. No bracket may
  // open then.
  ExpectError("rep.BelongGroups err!!!");
  CompetitionStateManager::OpenOwnGroup(false, {});
  EXPECT_TRUE(WaitUntil([&] { return !logged.Errors().empty(); }, 5) && !FindVisible("CompetitionGroupPanel"));
}

TEST_F(Tournaments, ResultsAndTimesAreWorded) {
  if (std::getenv("TEST_LANGUAGE")) GTEST_SKIP();
  using enum CompTeamChangeReason;
  // Group index 4 is worded as 05, and node level n stands for the last 2^n: 3 gives the last 8, 4
  // the last 16, 1 the final. Group levels 2, 1 and 0 choose between group, division and the cup
  // itself.
  const std::tuple<int, int, int, CompTeamChangeReason, bool, const char*, const char*> cases[] = {
      {200, 2, 3, Win_GameEnd, false, "CompetitionWinPanel", "进入05小组赛8强"},
      {200, 1, 1, Win_LunKong, false, "CompetitionWinPanel", "进入05分区赛决赛"},
      {200, 1, 1, Lose_GameEnd, true, "CompetitionLosePanel", "05分区赛决赛亚军"},
      {200, 0, 4, Lose_GameEnd, true, "CompetitionResultTopPanel", "16"},
      {200, 0, 1, Lose_GameEnd, true, "CompetitionRunnerupPanel", "Ann"},
      {100, 0, 2, Win_GameEnd, true, "CompetitionWinPanel", "获得4强"},
      {100, 0, 1, Win_GameEnd, false, "CompetitionWinPanel", "进入决赛"}};
  for (auto& [id, groupLevel, nodeLevel, reason, isEnd, window, text] : cases) {
    // Each case starts with a fresh message, so nothing is carried over from the case before.
    auto& result = *(Competition().Result = New<PlayerCompetitionResultMsg>())->Result;
    result.CompetitionId = id;
    result.GroupLevelCount = 3;
    result.GroupLevel = groupLevel;
    result.GroupIndex = 4;
    result.NodeLevel = nodeLevel;
    result.ChangeReason = reason;
    result.IsEnd = isEnd;
    result.Players = {Me().Id};
    Competition().PopResult();
    EXPECT_TRUE(Reads(window, text)) << text;
    CloseWindow();
  }

  auto until = New<PlayerStatusParam>();
  // 3,723,900 ms are 1 hour, 2 minutes and 3.9 seconds. The extra 0.9 seconds keep the display at
  // 1:02:03 while the window is being read.
  until->dateTime = TimeManager::GetDateTime().AddMilliseconds(3'723'900);
  MeManager::Instance()->SetPlayerStatus(PlayerStatus::InChallenge, until);
  EXPECT_TRUE(Reads("InChallenge", "1:02:03"));
}

}  // namespace
