// Teams among real clients.

#include "server/teams.h"

#include <numeric>
#include <set>

#include "account/console_info_recorder.h"
#include "battle/match/lobby_manager.h"
#include "collection/screens/item_parts.h"
#include "engine/input.h"
#include "guilds/competition.h"
#include "model/game.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "server/game/match.h"
#include "server/relations.h"
#include "server/rewards.h"
#include "social/chat.h"
#include "social/screens/player_card.h"
#include "support/client.h"
#include "teams/game_lists.h"
#include "teams/screens/team_hall.h"
#include "teams/screens/team_panel.h"
#include "teams/team.h"
#include "teams/team_manager.h"
#include "teams/team_requests.h"
#include "ui/refresh_time.h"
#include "ui/windows/window_name.h"

namespace {

// Runs the client itself through its windows against a server in the same process, while each
// OtherClient is a further player who sends requests without windows. A test can thus compare both
// sides: Mine() is the client's copy of the team, TeamService::TeamOf the server's.
struct Teams : ClientTest {
  // Needs a team: the pointer is followed unchecked, so a test that may have none asks
  // MeManager::MainTeam() first.
  static Team& Mine() { return *MeManager::MainTeam(); }
  // Who sits where: "faction.seat=player" for each.
  static std::string SeatsOf(const Team& team) {
    // The set sorts the entries, so two copies of a team give the same text even if they list
    // their members in another order. Players 7 and 8 side by side in row 0 give "0.0=7 0.1=8 ".
    std::set<std::string> seats;
    for (auto& member : team.Members()) {
      auto seat = team.FindSeat(member->PlayerId);
      seats.insert(Format("{0}.{1}={2} ", seat.row->Faction, seat.index, member->PlayerId));
    }
    return std::accumulate(seats.begin(), seats.end(), std::string());
  }
  void ExpectSameSeats() {
    // Gives the server's pushes time to arrive, so a test may call this right after a change. Both
    // sides must still have a team for the player.
    Wait(0.2);
    EXPECT_EQ(SeatsOf(Mine()), SeatsOf(*server.Get<TeamService>().TeamOf(Me().Id)));
  }
  template <class Request>
  static Ref<Request> Make(auto fill) {
    auto req = New<Request>();
    fill(*req);
    return req;
  }
  // From the lobby: a private room for both, whose leader is asked whether to start with free seats.
  void IsAskedWhetherToStartWith(OtherClient& other) {
    Click("PrivateBtn");
    Click("Game1");
    ASSERT_TRUE(WaitFor("TeamPanel"));
    auto join = Make<PlayerTeamJoinRequest>([](auto& req) { req.TeamId = Mine().Id; });
    other.SendRequest(ReqType::PLAYER_TEAM_JOIN, join);
    // The other one is ready before the start is clicked. Otherwise the leader would read that
    // somebody isn't ready, instead of the question about free seats.
    other.SendRequest(ReqType::PLAYER_TEAM_READY, Make<PlayerTeamReadyRequest>([](auto& req) { req.Ready = true; }));
    Click("TeamPanel/StartBtn");
    ASSERT_TRUE(WaitFor("ConfirmDialog"));
  }
  void EntersAMatchWith(OtherClient& other) {
    // An ASSERT in a helper leaves just that helper. The wrapper carries its failure on, here and
    // in the tests that call these helpers, so that they don't click on in a wrong window.
    ASSERT_NO_FATAL_FAILURE(IsAskedWhetherToStartWith(other));
    Click("ConfirmDialog/ConfirmBtn");
    // The scene is there, but the match may not have begun. A test that needs it running also
    // waits for MainGame()->Started.
    ASSERT_TRUE(WaitForScene("Garden"));
  }
  // The inviter first founds a team for game 1, so he asks the player into a team of his own. It
  // ends with the invitation open and unanswered.
  void IsInvitedBy(OtherClient& other) {
    other.SendRequest(ReqType::PLAYER_TEAM_CREATE,
                      Make<PlayerTeamCreateRequest>([](auto& req) { req.GameClassId = 1; }));
    other.SendRequest(ReqType::PLAYER_TEAM_INVITE,
                      Make<PlayerTeamInviteRequest>([](auto& req) { req.TargetPlayerId = Me().Id; }));
    ASSERT_TRUE(WaitFor("InvitePanel"));
  }
  // Clicks the child at `index`, counted from 0, of a visible grid. It serves for other lists too,
  // such as the choices in the hall's filter.
  void ClickSeat(std::string_view grid, size_t index) {
    ASSERT_TRUE(WaitFor(grid));
    Click(*FindVisible(grid)->Children().at(index));
  }
};

TEST_F(Teams, ThreeClicksAskForAMatch) {
  List<int32_t> asked;
  // Replaces the server's own answer: the game asked for is noted and no match begins, so the
  // client stays in the team's window and can go back from there.
  server.answers[ReqType::PLAYER_TEAM_START_GAME] = [&](auto& call) {
    asked.push_back(server.Get<TeamService>().TeamOf(call.playerId)->GameClassId);
    return New<ResponseData>();
  };
  ASSERT_TRUE(EnterLobby());
  Click("PlayBtn");
  Wait(0.5);
  SavePicture("entries");
  Click("Slot/Game1");
  ASSERT_TRUE(WaitFor("StartBtn"));
  Wait(0.5);
  SavePicture("team");
  Click("StartBtn");
  // Comparing the whole list also shows that the one click sent a single request, and for game 1.
  EXPECT_TRUE(WaitUntil([&] { return asked == List{1}; }, 5));
  Click("TeamPanel/BtnBack");
  EXPECT_TRUE(WaitUntil([] { return !MeManager::MainTeam(); }, 5));
}

TEST_F(Teams, TwoClientsInviteSwapGetReadyAndChangeTheirLeader) {
  ASSERT_TRUE(EnterLobby());
  OtherClient other(*this, "other");
  ASSERT_NO_FATAL_FAILURE(IsInvitedBy(other));
  // The invitation alone enters each of them in the other's list of recent players; it hasn't been
  // accepted yet.
  EXPECT_EQ(MeOnServer().RecentlyPlayerList, List{other.id});
  EXPECT_EQ(server.GetPlayer(other.id).RecentlyPlayerList, List{Me().Id});
  Wait(0.5);
  SavePicture("invitation");
  Click("AcceptBtn");
  Click("ReadyBtn");
  ASSERT_TRUE(WaitFor("UnreadyBtn"));
  EXPECT_FALSE(IsTouchable(*FindVisible("UnreadyBtn"))) << "a second quick tap would undo the first";
  EXPECT_TRUE(other.LastPush(MsgType::TEAM_PLAYER_READY).To<TeamPlayerReadyMsg>().Ready);
  EXPECT_FALSE(FindVisible("StartBtn"));

  // The player has accepted and sits on seat 1, so the other one asks for that seat. After "Yes"
  // they have swapped: the player is on 0 and the other on 1.
  other.SendRequest(ReqType::PLAYER_TEAM_ASK_SIT, Make<PlayerTeamSitRequest>([](auto& req) { req.Index = 1; }));
  Wait(0.8);
  SavePicture("swap");
  Click("YesBtn");
  ExpectSameSeats();
  EXPECT_EQ(Mine().FindSeat(Me().Id).index, 0);
  EXPECT_EQ(other.LastPush(MsgType::TEAM_SWITCH).To<TeamPlayerSwitchMsg>().TargetPlayerId, other.id);
  // Seat 2 is free, so a click moves the player there without asking anybody.
  ClickSeat("CenterGrid", 2);
  ExpectSameSeats();
  EXPECT_EQ(Mine().FindSeat(Me().Id).index, 2);

  // The sample player accepts by himself and takes seat 0, the last of three. The third client is
  // therefore refused with TEAM_FULL.
  OperPlayerTeamInvite::DoOperation(LocalServer::kFirstSampleId);
  Wait(0.2);
  OtherClient third(*this, "third");
  auto join = Make<PlayerTeamJoinRequest>([](auto& req) { req.TeamId = Mine().Id; });
  EXPECT_EQ(third.SendRequest(ReqType::PLAYER_TEAM_JOIN, join).errCode, ErrCode::TEAM_FULL);
  ClickSeat("CenterGrid", 0);
  SavePicture("team_menu");
  Click("UnreadyBtn");  // or a sample player who gets the lead starts the match
  ASSERT_TRUE(WaitFor("ReadyBtn"));
  EXPECT_FALSE(FindVisible("SubMenu"));
  ClickSeat("CenterGrid", 0);
  Click("ExchangeBtn");
  other.SendRequest(ReqType::PLAYER_TEAM_LEAVE);
  ExpectSameSeats();
  EXPECT_EQ(Mine().TeamLeaderId, server.Get<TeamService>().TeamOf(Me().Id)->TeamLeaderId);
  EXPECT_EQ(Mine().Members().size(), 2u);
  // The server itself has no reason to send this any more. It stands for a question that was under
  // way when the other one left, and the client must not show it.
  server.PushTo(Me().Id, MsgType::TEAM_ASK_SIT, Make<TeamPlayerAskSitMsg>([&](auto& msg) { msg.PlayerId = other.id; }));
  Wait(0.5);
  EXPECT_FALSE(FindVisible("YesBtn")) << "he has left";
}

TEST_F(Teams, WhoAcceptsTooLateStaysInHisTeam) {
  ASSERT_TRUE(EnterLobby());
  Click("PlayBtn");
  Click("Slot/Game1");
  ASSERT_TRUE(WaitFor("StartBtn"));
  int32_t own = Mine().Id;
  OtherClient other(*this, "other");
  auto invites = [&](int32_t id) {
    auto req = Make<PlayerTeamInviteRequest>([&](auto& it) { it.TargetPlayerId = id; });
    return other.SendRequest(ReqType::PLAYER_TEAM_INVITE, req).errCode;
  };
  other.SendRequest(ReqType::PLAYER_TEAM_CREATE, Make<PlayerTeamCreateRequest>([](auto& req) { req.GameClassId = 1; }));
  EXPECT_EQ(invites(Me().Id), 0);
  // The inviter and two sample players fill the three seats while the player's invitation is still
  // open. The next one is already refused, and so is the player when he accepts; he must then
  // still be in the team with the id `own`.
  for (int32_t n : {0, 1}) EXPECT_EQ(invites(LocalServer::kFirstSampleId + n), 0);
  EXPECT_EQ(invites(LocalServer::kFirstSampleId + 2), ErrCode::TEAM_FULL);
  Click("InvitePanel/AcceptBtn");
  ASSERT_TRUE(WaitFor("MessageDialog"));
  EXPECT_TRUE(Mine().Id == own && IsOpen("TeamPanel"));
}

// The inviter sits in the room of somebody else, and comes into the player's own one before he reads the invitation.
TEST_F(Teams, WhoAcceptsAnInvitationOfHisOwnGuestStaysWithHim) {
  ASSERT_TRUE(EnterLobby());
  OtherClient dora(*this, "Dora"), cat(*this, "Cat");
  dora.SendRequest(ReqType::PLAYER_TEAM_CREATE, Make<PlayerTeamCreateRequest>([](auto& req) { req.GameClassId = 1; }));
  auto joins = [&](int32_t leader) {
    auto req = Make<PlayerTeamJoinRequest>([&](auto& it) { it.TeamId = server.Get<TeamService>().TeamOf(leader)->Id; });
    EXPECT_EQ(cat.SendRequest(ReqType::PLAYER_TEAM_JOIN, req).errCode, 0);
  };
  joins(dora.id);
  cat.SendRequest(ReqType::PLAYER_TEAM_INVITE,
                  Make<PlayerTeamInviteRequest>([](auto& req) { req.TargetPlayerId = Me().Id; }));
  ASSERT_TRUE(WaitFor("InvitePanel"));
  OperPlayerTeamCreate::DoOperation(/*gameClassId=*/1, GameListType::Private, /*entryId=*/-1, kAnyFaction,
                                    /*costId=*/0);
  ASSERT_TRUE(WaitFor("TeamPanel/StartBtn"));
  int32_t own = Mine().Id;
  // Cat leaves Dora's team for the player's, so the open invitation now comes from a member of his
  // own room.
  joins(Me().Id);
  Wait(0.2);
  // To accept has nothing left to do but close the invitation. There must be no question whether
  // he wants to leave his guest, and the team must keep its id.
  Click("InvitePanel/AcceptBtn");
  Wait(0.5);
  EXPECT_TRUE(IsOpen("TeamPanel") && !IsOpen("InvitePanel") && !IsOpen("ConfirmDialog"));
  EXPECT_TRUE(MeManager::MainTeam() && Mine().Id == own && Mine().FindPlayerInfo(cat.id));
}

// The invitation comes while the player's own team is being made.
TEST_F(Teams, AnInvitationStaysAboveTheOwnTeamAndBothMayAccept) {
  ASSERT_TRUE(EnterLobby());
  OtherClient other(*this, "other");
  ASSERT_NO_FATAL_FAILURE(IsInvitedBy(other));
  OperPlayerTeamCreate::DoOperation(/*gameClassId=*/1, GameListType::Joy, /*entryId=*/-1, kAnyFaction, /*costId=*/0);
  ASSERT_TRUE(WaitFor("TeamPanel/StartBtn"));
  Wait(0.5);
  SavePicture("invitation_above_team");
  // The team's window opened after the invitation, yet must not cover it or take its clicks.
  ASSERT_TRUE(IsTouchable(*FindVisible("InvitePanel/AcceptBtn")));

  int32_t own = Mine().Id;
  // The other one comes in the same moment, so that his own team has ended when the server reads the player's answer.
  server.answers[ReqType::PLAYER_TEAM_JOIN] = [&, answer = server.answers[ReqType::PLAYER_TEAM_JOIN]](auto& call) {
    // The server's usual answer was copied into `answer` before it was replaced. The other one is
    // thus moved into the player's team first, and then the request is handled as usual, although
    // the team that it names has ended.
    auto& teams = server.Get<TeamService>();
    teams.AddPlayer(teams.Find(own), server.GetPlayerToChange(other.id), kAnyFaction);
    return answer(call);
  };
  Click("InvitePanel/AcceptBtn");
  Wait(0.5);
  EXPECT_FALSE(FindVisible("MessageDialog")) << "they are together";
  EXPECT_TRUE(IsOpen("TeamPanel") && Mine().Id == own && Mine().FindPlayerInfo(other.id));
}

// Two rounds. In the first the player rejects Anna, then sees and rejects Ben. In the second he
// accepts Anna, and Ben's waiting invitation must be dropped.
TEST_F(Teams, ASecondInvitationWaitsUntilThePlayerHasDecidedOnTheFirst) {
  ASSERT_TRUE(EnterLobby());
  OtherClient anna(*this, "Anna");
  OtherClient ben(*this, "Ben");
  auto expectInviter = [](const char* name) { EXPECT_EQ(TextOf("InvitePanel/NameText"), name); };
  for (auto* decision : {"RejectBtn", "AcceptBtn"}) {
    ASSERT_NO_FATAL_FAILURE(IsInvitedBy(anna));
    ASSERT_NO_FATAL_FAILURE(IsInvitedBy(ben));
    Wait(0.5);
    expectInviter("Anna");
    Click(decision);
    Wait(1);
    // Reached after Anna has been accepted, which ends the loop. Should it happen after the
    // rejection, the check for Anna's team below fails, since Ben's invitation has to follow
    // there.
    if (!IsOpen("InvitePanel")) break;
    expectInviter("Ben");
    Click("RejectBtn");
    Wait(1);
    ASSERT_FALSE(IsOpen("InvitePanel"));
  }
  EXPECT_TRUE(MeManager::MainTeam() && Mine().FindPlayerInfo(anna.id)) << "Ben's has gone with the second decision";
  EXPECT_TRUE(IsOpen("TeamPanel"));
}

// The player hosts a guest, so accepting Anna first asks whether he wants to leave. While that
// question is open Ben's invitation waits; after "Cancel" it is shown.
TEST_F(Teams, WhoDoesntLeaveHisGuestsForTheFirstInvitationReadsTheSecond) {
  ASSERT_TRUE(EnterLobby());
  OtherClient guest(*this, "guest"), anna(*this, "Anna"), ben(*this, "Ben");
  Click("PrivateBtn");
  Click("Game1");
  ASSERT_TRUE(WaitFor("TeamPanel"));
  guest.SendRequest(ReqType::PLAYER_TEAM_JOIN, Make<PlayerTeamJoinRequest>([](auto& req) { req.TeamId = Mine().Id; }));
  for (auto* inviter : {&anna, &ben}) ASSERT_NO_FATAL_FAILURE(IsInvitedBy(*inviter));
  Click("InvitePanel/AcceptBtn");
  ASSERT_TRUE(WaitFor("ConfirmDialog"));
  Wait(0.5);
  EXPECT_FALSE(IsOpen("InvitePanel")) << "the question comes first";
  Click("ConfirmDialog/CancelBtn");
  ASSERT_TRUE(WaitFor("InvitePanel"));
  EXPECT_EQ(TextOf("InvitePanel/NameText"), "Ben");
  // Anna asks again and now stands behind Ben. Once the player has confirmed that he goes to Ben,
  // her second invitation must not turn up.
  ASSERT_NO_FATAL_FAILURE(IsInvitedBy(anna));
  Click("InvitePanel/AcceptBtn");
  Click("ConfirmDialog/ConfirmBtn");
  EXPECT_TRUE(WaitUntil([&] { return MeManager::MainTeam() && Mine().FindPlayerInfo(ben.id); }, 5));
  Wait(1);
  EXPECT_FALSE(IsOpen("InvitePanel")) << "he has decided";
}

TEST_F(Teams, WhoReadsHisResultSeesTheInvitationInTheLobby) {
  ASSERT_TRUE(EnterLobby());
  OtherClient other(*this, "other");
  ASSERT_NO_FATAL_FAILURE(EntersAMatchWith(other));
  ASSERT_TRUE(WaitUntil([] { return MeManager::MainGame() && MeManager::MainGame()->Started; }));
  // Ends the match on the server, so the client comes to the results as after a real one.
  server.Get<GameService>().MatchOf(Me().Id)->Finish(0);
  ASSERT_TRUE(WaitForScene("GameComplete"));
  other.SendRequest(ReqType::PLAYER_TEAM_CREATE, Make<PlayerTeamCreateRequest>([](auto& req) { req.GameClassId = 1; }));
  other.SendRequest(ReqType::PLAYER_TEAM_INVITE,
                    Make<PlayerTeamInviteRequest>([](auto& req) { req.TargetPlayerId = Me().Id; }));
  Wait(1);
  EXPECT_FALSE(IsOpen("InvitePanel"));
  // Reports a rise from the level below, so that the lobby has a window of its own to show. The
  // invitation has to wait twice: for the end of the results and then for this window to close.
  ConsoleInfoRecorder::Instance()->NotifyLevelUp(Me().Level - 1, {});
  LobbyManager::ExitToLobby();
  ASSERT_TRUE(WaitFor("LevelUpPanel"));
  Wait(1);
  EXPECT_FALSE(IsOpen("InvitePanel")) << "the level would be gone when he accepts";
  WindowManager::Instance()->Close("LevelUpPanel");
  ASSERT_TRUE(WaitFor("InvitePanel"));
  Wait(2);
  SavePicture("invitation_after_match");
  Click("InvitePanel/AcceptBtn");
  EXPECT_TRUE(WaitUntil([&] { return MeManager::MainTeam() && Mine().FindPlayerInfo(other.id); }, 5));
}

TEST_F(Teams, WhoAcceptsAnInvitationAboveAPrizeSeesThePrizeInTheTeam) {
  ASSERT_TRUE(EnterLobby());
  // The result is filled in by hand in place of a competition played to its end. PopResult opens
  // its first window, and OK there leads to the prize, which is still unclaimed when the
  // invitation comes.
  auto& result = Competition().Result = New<PlayerCompetitionResultMsg>();
  result->Result->CompetitionId = 100;
  result->Result->ChangeReason = CompTeamChangeReason::Win_Unknown;
  result->RewardList = ItemParts::SingleReward(/*id=*/5800, /*amount=*/1);
  Competition().PopResult();
  Click("CompetitionWinPanel/OkBtn");
  ASSERT_TRUE(WaitFor("CompetitionRewardPanel"));

  OtherClient other(*this, "other");
  ASSERT_NO_FATAL_FAILURE(IsInvitedBy(other));
  Click("InvitePanel/AcceptBtn");
  EXPECT_TRUE(WaitFor("CollectionRewardDialog"));
  Wait(0.5);
  SavePicture("prize_in_team");
  // Accepting closes the prize's window in the lobby. The prize itself must not be lost with it
  // and shows as a dialog above the team.
  EXPECT_TRUE(IsOpen("CollectionRewardDialog") && IsOpen("TeamPanel") && !IsOpen("CompetitionRewardPanel"));
}

TEST_F(Teams, TheQuestionWhetherToLeaveWarnsTheHostAndGoesWithTheTeam) {
  ASSERT_TRUE(EnterLobby());
  OtherClient other(*this, "other");
  auto makesRoom = Make<PlayerTeamCreateRequest>([](auto& req) {
    req.GameClassId = 1;
    req.GameType = GameListType::Private;
  });
  other.SendRequest(ReqType::PLAYER_TEAM_CREATE, makesRoom);
  other.SendRequest(ReqType::PLAYER_TEAM_INVITE,
                    Make<PlayerTeamInviteRequest>([](auto& req) { req.TargetPlayerId = Me().Id; }));
  Click("InvitePanel/AcceptBtn");
  Click("TeamPanel/BtnBack");
  ASSERT_TRUE(WaitFor("ConfirmDialog"));
  // The exact text: a guest is asked whether to leave, with no warning, since the room goes on
  // without him.
  EXPECT_EQ(TextOf("ConfirmDialog/Content"), LanguageManager::GetText("msg_leave_team"));
  // The host puts the player out while he is still being asked. The question has lost its sense
  // and must close together with the room.
  other.SendRequest(ReqType::PLAYER_TEAM_KICK,
                    Make<PlayerTeamKickRequest>([](auto& req) { req.TargetPlayerId = Me().Id; }));
  EXPECT_TRUE(WaitUntil([] { return !IsOpen("ConfirmDialog") && !IsOpen("TeamPanel"); }, 5));

  OperPlayerTeamCreate::DoOperation(/*gameClassId=*/1, GameListType::Private, /*entryId=*/-1, kAnyFaction,
                                    /*costId=*/0);
  ASSERT_TRUE(WaitFor("TeamPanel"));
  other.SendRequest(ReqType::PLAYER_TEAM_JOIN, Make<PlayerTeamJoinRequest>([](auto& req) { req.TeamId = Mine().Id; }));
  Click("TeamPanel/BtnBack");
  ASSERT_TRUE(WaitFor("ConfirmDialog"));
  Wait(0.5);
  SavePicture("host_leaves");
  // Looks for the warning within the text, because the question to a host may hold more than this
  // sentence.
  auto isWarned = [] {
    return TextOf("ConfirmDialog/Content").find(LanguageManager::GetText("msg_leave_ends_team")) != std::string::npos;
  };
  EXPECT_TRUE(isWarned());
  CloseWindow();

  // The host challenges a player who isn't in his room.
  OtherClient third(*this, "third");
  // The host's room must outlive the mere questions. Its id is compared further down, before he
  // confirms.
  int32_t own = Mine().Id;
  PlayerInfoPanel::Open(third.id);
  Click("PlayerInfoPanel/ChallengeBtn");
  Click("SoloChallengePanel/Btn");
  ASSERT_TRUE(WaitFor("ConfirmDialog"));
  EXPECT_TRUE(isWarned());
  for (auto* window : {"ConfirmDialog", "SoloChallengePanel", "PlayerInfoPanel"})
    WindowManager::Instance()->Close(window);

  // That player invites the host.
  ASSERT_NO_FATAL_FAILURE(IsInvitedBy(third));
  Click("InvitePanel/AcceptBtn");
  ASSERT_TRUE(WaitFor("ConfirmDialog"));
  Wait(0.5);
  SavePicture("host_is_invited");
  // At this point he has accepted but not yet confirmed, so he must still be in his own room;
  // confirming moves him to the third player's team.
  EXPECT_TRUE(isWarned() && Mine().Id == own);
  Click("ConfirmDialog/ConfirmBtn");
  EXPECT_TRUE(WaitUntil([&] { return MeManager::MainTeam() && Mine().FindPlayerInfo(third.id); }, 5));
}

TEST_F(Teams, TheQuestionWhetherToStartGoesWithAFriendWhoLeaves) {
  ASSERT_TRUE(EnterLobby());
  OtherClient other(*this, "other");
  ASSERT_NO_FATAL_FAILURE(IsAskedWhetherToStartWith(other));
  Wait(0.5);
  SavePicture("start_with_friend");
  // The question was asked with the friend in the room. When he leaves it is withdrawn, and the
  // leader is back at the room with its start button.
  other.SendRequest(ReqType::PLAYER_TEAM_LEAVE);
  EXPECT_TRUE(WaitUntil([] { return !IsOpen("ConfirmDialog"); }, 5));
  Wait(0.5);
  SavePicture("friend_has_left");
  EXPECT_TRUE(FindVisible("TeamPanel/StartBtn"));
}

TEST_F(Teams, WhoTakesTheLastSeatOfARelayComesLast) {
  constexpr int32_t kRelay = 14;
  ASSERT_TRUE(EnterLobby());
  OperPlayerTeamCreate::DoOperation(kRelay, GameListType::Private, /*entryId=*/-1, kAnyFaction, /*costId=*/0);
  // The player moves to the fifth seat of his row while it is empty. The four robots then fill
  // seats 0 to 3, which makes five members.
  ClickSeat("Grid0", 4);
  for (int robot = 0; robot < 4; ++robot) {
    Click("AddRobotBtn");
    Wait(0.3);
  }
  ASSERT_EQ(Mine().Members().size(), 5u);
  SavePicture("relay_room");
  auto& games = server.Get<GameService>();
  Click("StartBtn");
  Click("ConfirmDialog/ConfirmBtn");  // Robots are to be the rivals.
  ASSERT_TRUE(WaitUntil([&] { return games.MatchOf(Me().Id); }, 20));
  // The order in the match comes from the seats, not from who came first: the founder of the room
  // has index 4, the last one.
  EXPECT_EQ(games.MatchOf(Me().Id)->SeatOf(Me().Id)->indexInFaction, 4);
}

TEST_F(Teams, WhoWantsToChangeSeatsDuringTheTeamsMatchReadsWhyNot) {
  ASSERT_TRUE(EnterLobby());
  OtherClient other(*this, "other");
  ASSERT_NO_FATAL_FAILURE(EntersAMatchWith(other));
  // The player leaves the scene of the match, which goes on with the other one. The room is shown
  // again while the team still counts as playing.
  LobbyManager::ExitToLobby();
  ASSERT_TRUE(WaitForScene("NewLobby") && WaitFor("TeamPanel"));
  Wait(1);
  // Used after each attempt: the refusal must be shown, and closing what lies above the room gets
  // the test ready for the next one. `attempt` names the click in a failure.
  auto expectRefusal = [&](const char* attempt) {
    ASSERT_TRUE(WaitFor("MessageDialog")) << attempt;
    Wait(0.5);
    SavePicture("seats_during_match");
    EXPECT_EQ(TextOf("MessageDialog/Content"), "队伍正在对战中") << attempt;
    CloseWindowsAbove(FindVisible("TeamPanel"));
  };
  for (auto* button : {"ExchangeBtn", "KickBtn"}) {
    ClickSeat("Grid0", 1);
    Click(button);
    expectRefusal(button);
  }
  ClickSeat("Grid1", 0);
  expectRefusal("free seat");
  Click("AddRobotBtn1");
  expectRefusal("robot");
  // The exchange was refused before it reached the other player, who would otherwise have been
  // asked for his seat.
  EXPECT_FALSE(other.LastPush(MsgType::TEAM_ASK_SIT));
}

TEST_F(Teams, AnUnreadableTimeOfTheLastInvitationBarsNobody) {
  ASSERT_TRUE(EnterLobby());
  // Written for each sample player, as whoever comes first in the list of friends is clicked
  // below. "soon" can't be read as a time and must count as if no invitation had been sent.
  for (int32_t i = 0; i < LocalServer::kSampleCount; ++i)
    KeyValueStore::SetText(Format("LastInvite:{0}", LocalServer::kFirstSampleId + i), "soon");
  Click("PlayBtn");
  Click("Slot/Game1");
  Click("TeamPanel/InviteBtn");
  Click("FriendsList/InviteBtn");
  EXPECT_TRUE(WaitUntil([] { return Mine().Members().size() == 2; }, 5));
}

TEST_F(Teams, APrivateRoomHasRobotsAndAnAudienceThatStartsEmptyEachTime) {
  ASSERT_TRUE(EnterLobby());
  Click("PrivateBtn");
  Click("Game1");
  Click("AddRobotBtn1");
  Click("AddRobotBtn");
  Click("AddAudienceBtn");
  Click("ConfirmBtn");
  ASSERT_TRUE(WaitFor("AudienceGrid"));
  OtherClient other(*this, "other");
  // The other one joins as a spectator by naming the audience's faction instead of a side.
  other.SendRequest(ReqType::PLAYER_TEAM_JOIN, Make<PlayerTeamJoinRequest>([](auto& req) {
                      req.TeamId = Mine().Id;
                      req.Faction = Team::AUDIENCE_FACTION;
                    }));
  ExpectSameSeats();
  EXPECT_TRUE(FindVisible("AudienceGrid/NameText"));
  SavePicture("private_room");
  // The button works both ways. The first round closes the audience and puts the other one out,
  // with RemoveAudience as the reason; the second opens it again, and he must not be back on his
  // seat.
  for (int twice = 0; twice < 2; ++twice) {
    Click("AddAudienceBtn");
    Click("ConfirmBtn");
    Wait(0.3);
  }
  EXPECT_TRUE(FindVisible("AudienceGrid"));
  EXPECT_FALSE(FindVisible("AudienceGrid/NameText"));
  EXPECT_EQ(other.LastPush(MsgType::TEAM_MEMBER_REMOVE).To<TeamPlayerLeaveMsg>().Reason,
            TeamPlayerLeaveReason::RemoveAudience);
  // A robot sits here, so the menu offers to put it out but not to swap seats with it.
  ClickSeat("Grid1", 0);
  EXPECT_FALSE(FindVisible("ExchangeBtn"));
  Click("KickBtn");
  ExpectSameSeats();
  // The player and the robot on his own side are left; the rival robot has just been put out.
  EXPECT_EQ(Mine().GetPlayerCount(true, true), 2);

  Click("PublishRoomIDBtn");
  Wait(0.5);
  SavePicture("publish");
  Click("PublishBtn");
  ASSERT_TRUE(WaitFor("MessageDialog"));
  auto wanted = Make<TeamPlayerGetPublishDataRequest>([](auto& req) {
    req.GameListTypes = {GameListType::Private};
    req.GameClassIds = {1};
  });
  EXPECT_TRUE(other.SendRequest(ReqType::PLAYER_TEAM_GET_PUBLISH_TEAM_IDS, wanted)
                  .data.To<IntArrayResponse>()
                  .Val.contains(Mine().Id));
}

TEST_F(Teams, ANewCostumeIsSeenByTheWholeRoomAtOnce) {
  constexpr int32_t kPirate = 2000;  // a costume of the hero with whom everybody begins
  ASSERT_TRUE(EnterLobby());
  OtherClient other(*this, "other");
  other.SendRequest(ReqType::PLAYER_TEAM_CREATE, Make<PlayerTeamCreateRequest>([](auto& req) { req.GameClassId = 1; }));
  int32_t teamId = server.Get<TeamService>().TeamOf(other.id)->Id;
  OperPlayerTeamJoin::DoOperation(teamId, kAnyFaction, /*condition=*/nullptr,
                                  [] { TeamManager::Instance()->JoinTeamSuccess(); });
  ASSERT_TRUE(WaitFor("TeamPanel/NameText"));
  // The label NameText belongs to the other player, since the player's own is called SelfNameText.
  // From there the way leads up to the seat and down to the picture of its figure.
  auto shown = [] {
    return FindVisible("TeamPanel/NameText")
        ->GetAbove<TeamCharacterItem>()
        ->node->Find("Figure")
        ->Get<Picture>()
        ->sprite;
  };
  auto usual = shown();
  SavePicture("usual_clothes");
  // The costume is put into the other's collection on the server first, since he can wear just
  // what he has. Equipping it is a normal request, and the room must learn of it from the server
  // within the short wait.
  Give(server.GetPlayerToChange(other.id), {{kPirate, 1}}, DCSourceOperate::Debug);
  ASSERT_EQ(other.SendRequest(ReqType::PLAYER_COLLECTION_EQUIP, kPirate).errCode, 0);
  Wait(0.1);
  EXPECT_EQ(Mine().FindPlayerInfo(other.id)->CharacterClassId, kPirate);
  EXPECT_NE(shown(), usual);
  SavePicture("new_costume");
}

TEST_F(Teams, AGuestOfARoomFindsNoMenuOverARobot) {
  ASSERT_TRUE(EnterLobby());
  OtherClient other(*this, "other");
  other.SendRequest(ReqType::PLAYER_TEAM_CREATE, Make<PlayerTeamCreateRequest>([](auto& req) {
                      req.GameClassId = 1;
                      req.GameType = GameListType::Private;
                    }));
  other.SendRequest(ReqType::PLAYER_TEAM_ADD_ROBOT,
                    Make<PlayerTeamAddRobotRequest>([](auto& req) { req.Faction = 1; }));
  other.SendRequest(ReqType::PLAYER_TEAM_INVITE,
                    Make<PlayerTeamInviteRequest>([](auto& req) { req.TargetPlayerId = Me().Id; }));
  Click("InvitePanel/AcceptBtn");
  // The founder of the room has seat 0 of the first row, so this opens his menu. "Back" must close
  // just the menu and not ask whether to leave the room.
  ClickSeat("Grid0", 0);
  EXPECT_TRUE(FindVisible("SubMenu")) << "of the leader";
  PressBack();
  EXPECT_FALSE(FindVisible("SubMenu") || FindVisible("ConfirmDialog"));
  ClickSeat("Grid0", 0);
  // A guest may do nothing with a robot. The click on it closes the leader's menu, which was open,
  // and opens none in its place.
  ClickSeat("Grid1", 0);
  EXPECT_FALSE(FindVisible("SubMenu"));
}

TEST_F(Teams, TheCardOfAGameOpensWhenItsDayBegins) {
  constexpr int32_t kThursday = 4;
  ASSERT_TRUE(EnterLobby());
  // The next midnight is moved on a day at a time until it begins a Friday by the server's local
  // calendar, where Sunday counts as 0 and Friday as 5.
  DateTime midnight = RefreshTime::NextDay();
  while (TimeManager::ToServerLocalDateTime(midnight).DayOfWeek() != kThursday + 1) midnight = midnight.AddDays(1);
  // Ten seconds before that Friday: time enough to open the entries and see the card closed. The
  // wait of 12 s at the end then reaches past midnight.
  clock.Set(midnight.AddMilliseconds(-10'000));
  Wait(2);
  CloseWindowsAbove();
  Click("PlayBtn");
  auto isOpen = [] {
    auto* card = FindVisible("GameEntryPanel2/Game2");
    return card && card->GetBelow<Button>(true)->interactable;
  };
  ASSERT_TRUE(WaitFor("GameEntryPanel2/Game2"));
  EXPECT_FALSE(isOpen()) << "it is played from Friday to Sunday";
  EXPECT_TRUE(WaitUntil(isOpen, 12));
}

TEST_F(Teams, AGuildMatchMarksTheOwnSideFirstAndCountsDownWhenBothAreComplete) {
  ASSERT_TRUE(EnterLobby());
  auto& teams = server.Get<TeamService>();
  auto team = teams.Make(14, GameListType::Guild);
  // The player is put on side 1 and the other one on side 0, so that the order on the screen
  // differs from the numbers of the sides.
  teams.AddLeader(team, MeOnServer(), 1);
  OtherClient other(*this, "other");
  teams.AddPlayer(team, server.GetPlayerToChange(other.id), 0);
  ASSERT_TRUE(WaitFor("TeamPanelGuild"));
  EXPECT_FALSE(FindVisible("Complete"));
  Click("RowCompleteBtn");
  Click("ConfirmBtn");
  Wait(0.5);
  SavePicture("guild_team");
  // Guild0 is the player's own side although his faction is 1: the window puts the own side first.
  // Just his row is marked as complete so far.
  EXPECT_TRUE(FindVisible("Guild0/Complete") && !FindVisible("Guild1/Complete"));

  auto completes = [&](bool value) {
    other.SendRequest(ReqType::PLAYER_TEAM_ROW_COMPLETE, value);
    Wait(0.3);
  };
  completes(true);
  EXPECT_TRUE(IsOpen("TeamCompleteBlock"));
  // Set straight on the server, which tells nobody. PlayerConnected then sends the player his team
  // anew, and the client must take down the countdown and the rival's mark from that alone.
  team->GetRow(0)->RowComplete = false;  // while his link is down
  teams.PlayerConnected(MeOnServer(), true);
  Wait(0.3);
  EXPECT_FALSE(IsOpen("TeamCompleteBlock") || FindVisible("Guild1/Complete"));
  completes(true);
  completes(false);
  EXPECT_TRUE(IsOpen("MessageDialog") && !IsOpen("TeamCompleteBlock"));
  // Long enough for the countdown to have run out. The rival took his word back, so no match may
  // have begun.
  Wait(6);
  // In Chinese the text is a short line, which goes by itself.
  if (IsOpen("MessageDialog")) Click("MessageDialog/CloseBtn");
  EXPECT_FALSE(server.Get<GameService>().MatchOf(Me().Id));
  EXPECT_FALSE(FindVisible("AddRobotBtn") || FindVisible("AddRobotBtn1"));
  Click("RowUnCompleteBtn");
  ASSERT_TRUE(WaitFor("AddRobotBtn"));
  EXPECT_FALSE(FindVisible("AddRobotBtn1")) << "that would be a rival";
  Click("AddRobotBtn");
  Wait(0.3);
  // Row 1 is the player's own, and now holds him and the robot. That the rival may not put him out
  // is checked next: each side has its own leader.
  ASSERT_EQ(Mine().GetRow(1)->PlayerDict.size(), 2u);
  auto kick = Make<PlayerTeamKickRequest>([](auto& req) { req.TargetPlayerId = Me().Id; });
  EXPECT_EQ(other.SendRequest(ReqType::PLAYER_TEAM_KICK, kick).errCode, ErrCode::TEAM_PLAYER_NOT_ROW_LEADER);
  Click("RowCompleteBtn");
  Click("ConfirmBtn");
  completes(true);
  ASSERT_TRUE(IsOpen("TeamCompleteBlock"));
  WindowManager::Instance()->Close("TeamPanelGuild");  // as a member does who leads no row
  // The room's window is already closed, but the countdown still stands above the lobby. When the
  // rival leaves, it must go without bringing the window back.
  other.SendRequest(ReqType::PLAYER_TEAM_LEAVE);
  Wait(0.3);
  EXPECT_FALSE(IsOpen("TeamCompleteBlock") || IsOpen("TeamPanelGuild"));
}

TEST_F(Teams, ARoomShowsTheNewNameOfAMemberAndCallsItsGuildOnce) {
  ASSERT_TRUE(EnterLobby());
  // Set on both sides, since a direct change to the server's player isn't in the client's copy.
  MeOnServer().GuildId = Me().GuildId = 1001;
  int calls = 0;
  // Counts the messages that the client writes to chat, in place of sending them on. A guild room
  // calls the guild once; later changes to its members must not call it again.
  server.answers[ReqType::PLAYER_CHAT_ADD_MESSAGE] = [&](auto&) {
    ++calls;
    return New<ResponseData>();
  };
  auto& teams = server.Get<TeamService>();
  auto team = teams.Make(14, GameListType::Guild);
  teams.AddLeader(team, MeOnServer());
  OtherClient other(*this, "other");
  teams.AddPlayer(team, server.GetPlayerToChange(other.id));
  ASSERT_TRUE(WaitFor("TeamPanelGuild"));
  Wait(0.5);
  EXPECT_EQ(calls, 1);

  // Changes just the server's record, with no request from the other client. The new name must
  // still reach the seat's label within three seconds.
  server.GetPlayerToChange(other.id).Name = "Zoe";
  auto isShown = [] {
    auto seats = FindVisible("TeamPanelGuild")->GetAll<Label>();
    return std::ranges::any_of(seats, [](auto* label) { return label->text == "Zoe"; });
  };
  EXPECT_TRUE(WaitUntil(isShown, 3));
  EXPECT_EQ(calls, 1);
}

TEST_F(Teams, InAGuildMatchRobotsShowTheGuildOfTheirSide) {
  ASSERT_TRUE(EnterLobby());
  auto& teams = server.Get<TeamService>();
  auto team = teams.Make(14, GameListType::Guild);
  List<int32_t> guilds;
  for (auto& [id, player] : server.Players()) {
    if (!LocalServer::IsSamplePlayer(id) || player->GuildId == 0 || guilds.contains(player->GuildId)) continue;
    // Takes the first player of each of the first two guilds found. The count is read before the
    // guild is added, so the first player goes to side 0 and the second to side 1, and
    // guilds[side] is the guild of that side.
    if (guilds.size() < 2) teams.AddPlayer(team, server.GetPlayerToChange(id), guilds.Count());
    guilds.push_back(player->GuildId);
  }
  for (int32_t faction : {0, 1}) {
    teams.AddRobot(team, faction);
    for (auto& [index, member] : team->GetRow(faction)->PlayerDict) EXPECT_EQ(member->GuildId, guilds[faction]);
  }
  // Robots that fill up the match are checked as well: every seat on a side must carry that side's
  // guild.
  teams.StartMatch(team);
  for (auto& seat : server.Get<GameService>().Matches().back()->seats)
    EXPECT_EQ(seat.player->GuildId, guilds[seat.Faction()]);
}

TEST_F(Teams, TheHallFiltersItsTeamsAndComesBackAfterOneIsLeft) {
  ASSERT_TRUE(EnterLobby());
  Click("TeamHallBtn");
  ASSERT_TRUE(WaitFor("JoinBtn"));
  Wait(0.5);
  SavePicture("hall");
  Click("FilterBtn");
  Wait(0.5);
  SavePicture("filter");
  // After this click no kind of game is chosen. OK must then explain itself in a message and leave
  // the filter open for another choice.
  ClickSeat("Types", 1);  // none of them
  Click("OKBtn");
  ASSERT_TRUE(IsOpen("MessageDialog"));
  CloseWindow();
  ClickSeat("Types", 4);
  ClickSeat("Games/Content", 1);
  Click("OKBtn");
  Wait(0.5);
  Click("JoinBtn");
  ASSERT_TRUE(WaitFor("TeamPanel"));
  EXPECT_EQ(Mine().GameType, GameListType::Private);
  Click("TeamPanel/BtnBack");
  Click("ConfirmBtn");
  Wait(0.5);
  // The room was entered from the hall, so leaving it leads back there and not just to the lobby.
  EXPECT_TRUE(IsOpen(WindowName::TEAM_HALL_PANEL));

  Click("EnterTeamBtn");
  Wait(0.3);
  // No team has this number. Return sends it as the button would, and after the message the field
  // must still have the focus.
  Input::Type("77");
  SavePicture("enter_team");
  Input::SetKeyHeld(KeyCode::Return, true);
  Input::SetKeyHeld(KeyCode::Return, false);
  ASSERT_TRUE(WaitFor("MessageDialog"));
  EXPECT_TRUE(InputField::Focused()) << "he can mend the number";
  EXPECT_FALSE(MeManager::MainTeam());
}

TEST_F(Teams, TheHeirOfALeaderStartsTheMatchForBoth) {
  ASSERT_TRUE(EnterLobby());
  OtherClient first(*this, "first"), other(*this, "other");
  first.SendRequest(ReqType::PLAYER_TEAM_CREATE, Make<PlayerTeamCreateRequest>([](auto& req) { req.GameClassId = 1; }));
  // The id as text is what the client reads from a room's QR code; handling it joins that room.
  TeamManager::Instance()->HandleQRCode(ToText(server.Get<TeamService>().TeamOf(first.id)->Id));
  ASSERT_TRUE(WaitFor("ReadyBtn"));
  auto joined = other.SendRequest(ReqType::PLAYER_TEAM_JOIN,
                                  Make<PlayerTeamJoinRequest>([](auto& req) { req.TeamId = Mine().Id; }));
  Wait(0.2);
  // The answer to a join carries the whole team. Its seats must match those that the player's
  // client has built up from single pushes.
  EXPECT_EQ(SeatsOf(Mine()), SeatsOf(*joined.data.To<TeamResponse>().Team));
  first.SendRequest(ReqType::PLAYER_TEAM_LEAVE);
  Click("StartBtn");  // He has meant "Ready", which lay there until now.
  Wait(1);
  // The click came right after the lead had passed to the player and the button had changed under
  // his finger. It must not have sent a start; the same click a second later counts.
  EXPECT_EQ(std::ranges::count(server.receivedRequests, ReqType::PLAYER_TEAM_START_GAME), 0);
  Click("StartBtn");
  Click("MessageDialog/CloseBtn");  // the other isn't ready
  other.SendRequest(ReqType::PLAYER_TEAM_READY, Make<PlayerTeamReadyRequest>([](auto& req) { req.Ready = true; }));
  Click("StartBtn");
  auto& games = server.Get<GameService>();
  ASSERT_TRUE(WaitUntil([&] { return other.LastPush(MsgType::LOBBY_GAME_START) != nullptr; }, 5));
  EXPECT_EQ(games.MatchOf(Me().Id), games.MatchOf(other.id));
}

// After a lost link a client knows the members in another order than the server.
TEST_F(Teams, AllAgreeOnTheHeirOfALeaderWhoeverHasComeAndGone) {
  ASSERT_TRUE(EnterLobby());
  auto& teams = server.Get<TeamService>();
  OtherClient leader(*this, "leader"), leaver(*this, "leaver"), late(*this, "late");
  leader.SendRequest(ReqType::PLAYER_TEAM_CREATE,
                     Make<PlayerTeamCreateRequest>([](auto& req) { req.GameClassId = 1; }));
  int32_t teamId = teams.TeamOf(leader.id)->Id;
  auto join = Make<PlayerTeamJoinRequest>([&](auto& req) { req.TeamId = teamId; });
  leaver.SendRequest(ReqType::PLAYER_TEAM_JOIN, join);
  TeamManager::Instance()->HandleQRCode(ToText(teamId));
  ASSERT_TRUE(WaitFor("ReadyBtn"));
  // The leaver frees the seat between the leader and the player. The late one then sits ahead of
  // the player although he came after him, so choosing the heir by seat or by arrival would give
  // different results.
  leaver.SendRequest(ReqType::PLAYER_TEAM_LEAVE);
  teams.PlayerConnected(MeOnServer(), true);  // which sends the team anew
  Wait(0.2);
  late.SendRequest(ReqType::PLAYER_TEAM_JOIN, join);
  leader.SendRequest(ReqType::PLAYER_TEAM_LEAVE);
  Wait(0.2);
  // Both sides work out the new leader. If they differed, the player's client would offer the
  // start to the wrong one.
  EXPECT_EQ(Mine().TeamLeaderId, teams.TeamOf(Me().Id)->TeamLeaderId);
}

TEST_F(Teams, TheWindowFollowsWhatALostLinkHasLeftOfTheTeam) {
  ASSERT_TRUE(EnterLobby());
  Click("PrivateBtn");
  Click("Game2");
  Click("AddAudienceBtn");
  Click("ConfirmBtn");
  ASSERT_TRUE(WaitFor("AudienceGrid"));
  auto& teams = server.Get<TeamService>();
  teams.PlayerConnected(MeOnServer(), true);  // which sends the team anew
  // A robot comes and is put out again after the team was sent anew. The window must follow these
  // pushes on the new copy of the team: seat 1 is empty again and can be filled.
  teams.AddRobot(teams.TeamOf(Me().Id), 0);
  teams.RemovePlayer(teams.TeamOf(Me().Id)->Members(false).back()->PlayerId);
  Wait(0.2);
  // Game 2 has one row, which sits in the middle. The audience is a second row of the team, yet
  // must not make the window show two sides.
  EXPECT_TRUE(FindVisible("CenterGrid/SelfNameText")) << "one row, with an audience";
  EXPECT_FALSE(FindVisible("CenterGrid/RobotObj"));
  EXPECT_TRUE(FindVisible("AddRobotBtn"));
  EXPECT_FALSE(FindVisible("AddRobotBtn1") || FindVisible("PrivateBG/Versus")) << "the audience is no rival";
}

TEST_F(Teams, ALostLinkLeavesTheWindowsAsTheyAreAndAnEndIsToldWhateverIsOpen) {
  ASSERT_TRUE(EnterLobby());
  OtherClient leader(*this, "leader");
  leader.SendRequest(ReqType::PLAYER_TEAM_CREATE, Make<PlayerTeamCreateRequest>([](auto& req) {
                       req.GameClassId = 1;
                       req.GameType = GameListType::Private;
                     }));
  TeamManager::Instance()->HandleQRCode(ToText(server.Get<TeamService>().TeamOf(leader.id)->Id));
  Click("TeamPanel/InviteBtn");
  ASSERT_TRUE(WaitFor("TeamInvitePanel"));
  auto losesLink = [&](const char* topWindow) {
    SCOPED_TRACE(topWindow);
    // A new Team object is the sign that the link is back and the server has sent the team again,
    // so the pointers are compared and not the ids.
    auto before = MeManager::MainTeam();
    server.DropConnections();
    ASSERT_TRUE(WaitUntil([&] { return MeManager::MainTeam() && MeManager::MainTeam() != before; }, 20));
    Wait(1);
    EXPECT_EQ(WindowManager::Instance()->GetTopWindow()->node->name, topWindow);
  };
  losesLink("TeamInvitePanel");
  CloseWindow();
  losesLink("TeamPanel");
  Click("TeamPanel/InviteBtn");
  // The leader is taken out on the server, which ends his room for the guest. He must read so even
  // with the invitation window on top, and both windows must close.
  server.Get<TeamService>().RemovePlayer(leader.id);
  ASSERT_TRUE(WaitFor("MessageDialog"));
  EXPECT_EQ(TextOf("MessageDialog/Content"), LanguageManager::GetText("team_dismissed"));
  EXPECT_FALSE(IsOpen("TeamInvitePanel") || IsOpen("TeamPanel"));
}

TEST_F(Teams, ARoomThatIsGoneAfterALostLinkClosesWithoutAWordOfTheServer) {
  ASSERT_TRUE(EnterLobby());
  Click("PrivateBtn");
  Click("Game1");
  Click("TeamPanel/QRCodeBtn");
  ASSERT_TRUE(WaitFor("TeamQRCodePanel"));
  auto& teams = server.Get<TeamService>();
  // The link is cut before the room is dismissed, so no push can tell the client. It must conclude
  // after the new login, which brings no team, that the room is gone, and close the window above
  // it too.
  server.DropConnections();
  teams.Dismiss(teams.TeamOf(Me().Id));
  EXPECT_TRUE(WaitUntil([] { return !IsOpen("TeamPanel") && !IsOpen("TeamQRCodePanel"); }, 20));
}

TEST_F(Teams, TheRoomsChatTellsWhatHasHappened) {
  ASSERT_TRUE(EnterLobby());
  Click("PrivateBtn");
  Click("Game1");
  ASSERT_TRUE(WaitFor("TeamPanel"));
  OtherClient other(*this, "other");
  auto join = Make<PlayerTeamJoinRequest>([](auto& req) { req.TeamId = Mine().Id; });
  auto told = [] {
    std::string keys;
    // Joins the contents of the messages in the order of the channel, so one comparison checks
    // which events were told, how often and in what order.
    for (auto& line : ChatManager::Instance()->GetMessages(ChatChannelManager::GetTeamChannel(Mine().Id)))
      keys += line->Content + " ";
    return keys;
  };
  auto text = [](const char* key) { return LanguageManager::GetText(key) + " "; };
  OperPlayerTeamInvite::DoOperation(other.id);
  Wait(1);
  other.SendRequest(ReqType::PLAYER_TEAM_JOIN, join);
  Wait(1);
  other.SendRequest(ReqType::PLAYER_TEAM_LEAVE);
  Wait(16);  // An invitation that isn't followed is told after 15 seconds.
  other.SendRequest(ReqType::PLAYER_TEAM_JOIN, join);
  Wait(1);
  other.link.Close();
  Wait(1);
  OperPlayerTeamKick::DoOperation(other.id);
  Wait(1);
  // The invitation was followed in time, so nothing is told of it although more than 15 seconds
  // have passed. A closed link and being put out are told apart from leaving.
  EXPECT_EQ(told(),
            text("room_joined") + text("room_left") + text("room_joined") + text("room_lost") + text("room_put_out"));
}

TEST_F(Teams, WhoLeavesAMatchEarlySeesWhoStillPlays) {
  ASSERT_TRUE(EnterLobby());
  OtherClient other(*this, "other");
  ASSERT_NO_FATAL_FAILURE(EntersAMatchWith(other));
  LobbyManager::ExitToLobby();
  ASSERT_TRUE(WaitForScene("NewLobby") && WaitFor("TeamPanel/InGameObj"));
  Wait(0.5);
  SavePicture("room_while_others_play");
  auto playing = [] {
    auto marks = FindVisible("TeamPanel")->GetAll<TeamCharacterItem>();
    // Counts the seats whose mark is switched on, whether or not something covers them. Just the
    // other player is still in the match; when it ends, his mark must go without a reload of the
    // room.
    return std::ranges::count_if(marks, [](auto* seat) { return seat->node->Child("InGameObj")->IsActiveSelf(); });
  };
  EXPECT_EQ(playing(), 1);
  server.Get<GameService>().MatchOf(other.id)->Finish(0);
  EXPECT_TRUE(WaitUntil([&] { return playing() == 0; }, 5));
}

TEST_F(Teams, TheEndOfAMatchThatATeamHasLeftDoesntTakeItOutOfItsNextOne) {
  ASSERT_TRUE(EnterLobby());
  OtherClient other(*this, "other");
  ASSERT_NO_FATAL_FAILURE(EntersAMatchWith(other));
  auto& games = server.Get<GameService>();
  auto* first = games.MatchOf(other.id);
  // The other one leaves the team but not the match, so the first match still runs while the team,
  // now just the player, is idle again and can start a second one.
  other.SendRequest(ReqType::PLAYER_TEAM_LEAVE);  // He goes on playing.
  LobbyManager::ExitToLobby();
  ASSERT_TRUE(WaitForScene("NewLobby") && WaitUntil([] { return Mine().Status == TeamStatus::Idle; }, 5));
  Click("AddRobotBtn1");
  Click("TeamPanel/StartBtn");
  Click("ConfirmDialog/ConfirmBtn");
  ASSERT_TRUE(WaitForScene("Garden") && games.MatchOf(Me().Id) != first);
  // The end of the first match must not touch the team, which belongs to the second one by now. If
  // it did, the team would read as idle in the middle of its match.
  first->Finish(0);
  Wait(0.5);
  EXPECT_EQ(server.Get<TeamService>().TeamOf(Me().Id)->Status, TeamStatus::Game);
}

TEST_F(Teams, WhoComesBackIntoAMatchSeesHisRoomOnlyIfThatFails) {
  ASSERT_TRUE(EnterLobby());
  OtherClient other(*this, "other");
  ASSERT_NO_FATAL_FAILURE(EntersAMatchWith(other));
  ASSERT_TRUE(WaitUntil([] { return MeManager::MainGame()->Started; }));

  // The client begins anew while the server keeps the team and the match. After the login the
  // player has both, and must come to the match without seeing the room on the way.
  Restart();
  ASSERT_TRUE(EnterLobby());
  ASSERT_TRUE(MeManager::MainTeam());
  EXPECT_FALSE(HappensBefore("Garden", [] { return FindVisible("TeamPanel") != nullptr; }));

  // Now the way back into the match is refused. After the message has been closed the room has to
  // appear, or the player would be left in a team that he can't see.
  server.answers[ReqType::PLAYER_RESUME_GAME] = [](auto& call) { return call.Fail(ErrCode::PLAYER_NOT_IN_GAME); };
  Restart();
  ASSERT_TRUE(EnterLobby() && WaitFor("MessageDialog"));
  CloseWindow();
  EXPECT_TRUE(WaitFor("TeamPanel"));
}

TEST_F(Teams, ALostLinkKeepsTheSeatForHalfAMinute) {
  ASSERT_TRUE(EnterLobby());
  Click("PrivateBtn");
  Click("Game1");
  Click("AddRobotBtn1");
  ASSERT_TRUE(WaitFor("RobotObj"));
  int32_t id = Mine().Id;
  auto& teams = server.Get<TeamService>();
  OtherClient other(*this, "other");
  other.SendRequest(ReqType::PLAYER_TEAM_JOIN, Make<PlayerTeamJoinRequest>([&](auto& req) { req.TeamId = id; }));
  auto ready = Make<PlayerTeamReadyRequest>([](auto& req) { req.Ready = true; });
  other.SendRequest(ReqType::PLAYER_TEAM_READY, ready);
  OperPlayerTeamReady::DoOperation(/*ready=*/true);
  ASSERT_TRUE(WaitUntil([] { return Mine().FindPlayerInfo(Me().Id)->Ready; }, 5));
  // Kept to be compared with the team after the new login; another object shows that it was sent
  // again.
  auto before = MeManager::MainTeam();
  server.DropConnections();
  ASSERT_TRUE(WaitUntil([&] { return MeManager::MainTeam() && MeManager::MainTeam() != before; }, 20));
  // The player's client comes back by itself and is ready as before. The other one stays away, so
  // his mark must be off, while both keep their seats and the player the lead.
  EXPECT_TRUE(WaitUntil([] { return Mine().FindPlayerInfo(Me().Id)->Ready; }, 5)) << "as before";
  EXPECT_FALSE(Mine().FindPlayerInfo(other.id)->Ready) << "He is away, so the match can't begin.";
  EXPECT_EQ(Mine().Id, id);
  EXPECT_TRUE(WaitFor("TeamPanel/RobotObj"));
  ExpectSameSeats();
  EXPECT_EQ(Mine().TeamLeaderId, Me().Id);

  // The clock goes on in two steps of 15 s, with three seconds of waiting after each. After about
  // 18 s the seat is still kept; after about 36 s the half minute is over and the other one is
  // out.
  clock.Advance(15'000);
  Wait(3);
  EXPECT_TRUE(teams.TeamOf(other.id)) << "he may still be back";
  clock.Advance(15'000);
  Wait(3);
  EXPECT_FALSE(teams.TeamOf(other.id));
  ExpectSameSeats();
  // The same login, so the same player. He must be told at his return why he has lost his seat.
  OtherClient again(*this, "other");
  ASSERT_TRUE(WaitUntil([&] { return bool(again.LastPush(MsgType::TEAM_MEMBER_REMOVE)); }, 5));
  EXPECT_EQ(again.LastPush(MsgType::TEAM_MEMBER_REMOVE).To<TeamPlayerLeaveMsg>().Reason,
            TeamPlayerLeaveReason::OperTeamLogin);
}

TEST_F(Teams, WhoIsPutOutWhileHisLinkIsDownHearsOfIt) {
  ASSERT_TRUE(EnterLobby());
  Click("PrivateBtn");
  Click("Game1");
  int32_t otherId = 0;
  {
    OtherClient other(*this, "other");
    otherId = other.id;
    other.SendRequest(ReqType::PLAYER_TEAM_JOIN,
                      Make<PlayerTeamJoinRequest>([](auto& req) { req.TeamId = Mine().Id; }));
  }
  Wait(0.5);
  // The block above has ended the other's link but not his membership, so he is put out while
  // nobody can tell him. The news must wait for his next login.
  OperPlayerTeamKick::DoOperation(otherId);
  ExpectSameSeats();
  EXPECT_EQ(Mine().Members().size(), 1u);
  OtherClient again(*this, "other");
  EXPECT_TRUE(WaitUntil([&] { return bool(again.LastPush(MsgType::TEAM_MEMBER_REMOVE)); }, 5));
}

TEST_F(Teams, WhoHasLoggedOutOfARoomIsntToldThatHeWasAwayForTooLong) {
  ASSERT_TRUE(EnterLobby());
  Click("PrivateBtn");
  Click("Game1");
  {
    OtherClient other(*this, "other");
    other.SendRequest(ReqType::PLAYER_TEAM_JOIN,
                      Make<PlayerTeamJoinRequest>([](auto& req) { req.TeamId = Mine().Id; }));
    ASSERT_TRUE(server.Get<TeamService>().TeamOf(other.id));
    other.SendRequest(ReqType::PLAYER_LOGOUT);
    // Logging out gives up the seat at once, unlike a lost link, which keeps it for a while.
    EXPECT_FALSE(server.Get<TeamService>().TeamOf(other.id));
  }
  Wait(0.5);
  OtherClient again(*this, "other");
  Wait(1);
  auto removal = again.LastPush(MsgType::TEAM_MEMBER_REMOVE).As<TeamPlayerLeaveMsg>();
  // He may hear of his own leaving, or of nothing. Just the reason for a seat lost by long absence
  // would be wrong here.
  EXPECT_TRUE(!removal || removal->Reason != TeamPlayerLeaveReason::OperTeamLogin);
}

TEST_F(Teams, ARoomIsStillThereAfterItsMatchButForWhoHasGone) {
  ASSERT_TRUE(EnterLobby());
  Click("PrivateBtn");
  Click("Game1");
  // Three robots on the other side; with the player and the other one that makes five members, and
  // a seat stays free, hence the question at the start.
  for (int robots = 0; robots < 3; ++robots) Click("AddRobotBtn1");
  auto& teams = server.Get<TeamService>();
  int32_t otherId = 0;
  {
    OtherClient other(*this, "other");
    otherId = other.id;
    other.SendRequest(ReqType::PLAYER_TEAM_JOIN,
                      Make<PlayerTeamJoinRequest>([](auto& req) { req.TeamId = Mine().Id; }));
    other.SendRequest(ReqType::PLAYER_TEAM_READY, Make<PlayerTeamReadyRequest>([](auto& req) { req.Ready = true; }));
    Click("StartBtn");
    EXPECT_TRUE(WaitFor("ConfirmDialog")) << "seats are free";
    Click("ConfirmDialog/ConfirmBtn");
    auto losesMark = [&] {
      auto* room = FindVisible("TeamPanel");
      return room && !room->Get<TeamPanel>()->FindCharacterItem(otherId)->node->Find("ReadyObj")->IsActive();
    };
    EXPECT_FALSE(HappensBefore("Garden", losesMark)) << "He reads as ready until the match covers the room.";
    // He leaves the match but not the room, and may get ready for the next round while the others
    // still play. At the end of this block his link goes as well.
    other.SendRequest(ReqType::PLAYER_EXIT_GAME);
    other.SendRequest(ReqType::PLAYER_TEAM_READY, Make<PlayerTeamReadyRequest>([](auto& req) { req.Ready = true; }));
    EXPECT_TRUE(teams.TeamOf(otherId)->FindPlayerInfo(otherId)->Ready) << "for the next match";
  }
  ASSERT_TRUE(WaitUntil([] { return MeManager::MainGame() && MeManager::MainGame()->Started; }));
  for (auto& member : Mine().Members()) {
    if (!member->IsRobot) continue;
    // A robot keeps the name and the costume that the room has shown for it, so the match must
    // have a player with both.
    auto isMember = [&](auto& player) {
      return player->Name == member->Name && player->CharacterClassId == member->CharacterClassId;
    };
    EXPECT_TRUE(std::ranges::any_of(MeManager::Instance()->GamePlayerList, isMember))
        << "who was announced is who comes";
  }
  // More than the half minute after which an absent member loses his seat. It doesn't count while
  // the team's match runs, so he is still a member.
  clock.Advance(40'000);
  Wait(3);
  EXPECT_TRUE(teams.TeamOf(otherId)) << "the match goes on";
  server.Get<GameService>().MatchOf(Me().Id)->Finish(0);
  ASSERT_TRUE(WaitForScene("GameComplete"));
  LobbyManager::ExitToLobby();
  ASSERT_TRUE(WaitForScene("NewLobby") && WaitFor("TeamPanel/RobotObj"));
  EXPECT_EQ(Mine().Members().size(), 5u);
  // With the match over the time of absence does count. Five members become four, and the client
  // must hear of it.
  clock.Advance(30'000);
  Wait(3);
  ExpectSameSeats();
  EXPECT_EQ(Mine().Members().size(), 4u);
}

TEST_F(Teams, ALeaderTakesHisTeamToAnotherGameThatIsOnOffer) {
  ASSERT_TRUE(EnterLobby());
  auto& teams = server.Get<TeamService>();
  OtherClient leader(*this, "leader");
  leader.SendRequest(ReqType::PLAYER_TEAM_CREATE,
                     Make<PlayerTeamCreateRequest>([](auto& req) { req.GameClassId = 1; }));
  TeamManager::Instance()->HandleQRCode(ToText(teams.TeamOf(leader.id)->Id));
  ASSERT_TRUE(WaitFor("ReadyBtn"));
  auto moveTo = [&](int32_t gameClassId) {
    return leader
        .SendRequest(ReqType::PLAYER_TEAM_TRANSFER,
                     Make<PlayerTeamTransferRequest>([&](auto& req) { req.GameClassId = gameClassId; }))
        .errCode;
  };
  EXPECT_EQ(moveTo(3), 0);
  EXPECT_TRUE(WaitUntil([] { return Mine().GameClassId == 3; }, 5));
  EXPECT_EQ(Mine().TeamLeaderId, leader.id);
  ExpectSameSeats();

  // Two days in milliseconds. Game 2, which was on offer from Friday to Sunday, is closed then, so
  // the team can't be moved to it.
  clock.Advance(2 * 86'400'000);  // to a Monday
  EXPECT_EQ(moveTo(2), ErrCode::GAME_ENTRY_NOT_OPEN) << "it opens on Fridays";
  auto match = teams.Make(14, GameListType::Guild);
  // Puts the leader into a team of the guild list. The move to game 3 that worked before must now
  // be refused.
  teams.AddPlayer(match, server.GetPlayerToChange(leader.id));
  EXPECT_EQ(moveTo(3), ErrCode::GAME_LIST_TYPE_NOT_EXIST) << "it would no longer be the guilds' match";
}

// A client asks for the new season once no window is open any more, and until then the stars that its player wins would
// still be for the old one.
struct TeamsAtSeasonEnd : Teams {
  void OpenRankedRoom() {
    // One minute before the year and the season end, so the change falls into the test itself.
    clock.Set(DateTime::Of(2026, 12, 31, 23, 59));
    ASSERT_TRUE(EnterLobby());
    // Closes what the lobby has opened by itself, so the room is the window that keeps the new
    // season waiting.
    CloseWindowsAbove();
    OperPlayerTeamCreate::DoOperation(1, GameListType::Ranking, -1, -1, 0);
    ASSERT_TRUE(WaitFor("TeamPanel"));
  }
  static bool IsNewYear() { return DateTime::Now() >= DateTime::Of(2027, 1, 1); }
};

TEST_F(TeamsAtSeasonEnd, ARankedRoomGivesWayToTheNewSeason) {
  ASSERT_NO_FATAL_FAILURE(OpenRankedRoom());
  ASSERT_TRUE(WaitFor("MessageDialog"));
  EXPECT_TRUE(IsNewYear());
  EXPECT_EQ(TextOf("MessageDialog/Content"), "本赛季已结束，返回大厅开启新赛季");
  SavePicture("season_ends_in_room");
  CloseWindow();
  // The message names the end of the season; once it is closed the room must close too, which
  // clears the way for the new season's window.
  EXPECT_TRUE(WaitFor("NewSeasonPanel"));
  EXPECT_FALSE(IsOpen("TeamPanel"));
}

TEST_F(TeamsAtSeasonEnd, ATeamFinishesItsMatchBefore) {
  ASSERT_NO_FATAL_FAILURE(OpenRankedRoom());
  OtherClient mate(*this, "mate");
  auto& teams = server.Get<TeamService>();
  teams.AddPlayer(teams.TeamOf(Me().Id), server.GetPlayerToChange(mate.id));
  teams.StartMatch(teams.TeamOf(Me().Id));
  // Waits for both: the match has begun and the year has changed. The season has thus ended while
  // the team plays, and three seconds later it must still be together.
  ASSERT_TRUE(WaitUntil([] { return IsNewYear() && MeManager::MainGame() && MeManager::MainGame()->Started; }));
  Wait(3);
  EXPECT_TRUE(MeManager::MainTeam());
  server.Get<GameService>().MatchOf(Me().Id)->Finish(0);
  // As soon as the match is over the team is dissolved, even before the player returns to the
  // lobby.
  EXPECT_TRUE(WaitUntil([] { return !MeManager::MainTeam(); }, 5));
  SavePicture("season_ends_in_match");
  LobbyManager::ExitToLobby();
  ASSERT_TRUE(WaitForScene("NewLobby"));
  // The lobby may first show windows of its own. They are closed one by one, with half a second
  // between, for at most 20 rounds or about ten seconds.
  for (int left = 20; left > 0 && !FindVisible("NewSeasonPanel"); --left, Wait(0.5))
    if (WindowManager::Instance()->GetTopWindow()) CloseWindow();
  EXPECT_TRUE(FindVisible("NewSeasonPanel"));
}

TEST_F(Teams, ARoomOutlivesNeitherItsDayNorItsTicket) {
  ASSERT_TRUE(EnterLobby());
  OtherClient leader(*this, "leader");
  auto founds = [&](int32_t game, GameListType type, int32_t cost) {
    return leader
        .SendRequest(ReqType::PLAYER_TEAM_CREATE, Make<PlayerTeamCreateRequest>([&](auto& req) {
                       req.GameClassId = game;
                       req.GameType = type;
                       req.CostId = cost;
                     }))
        .errCode;
  };
  auto starts = [&] { return leader.SendRequest(ReqType::PLAYER_TEAM_START_GAME, 0).errCode; };
  EXPECT_EQ(founds(2, GameListType::Joy, 0), 0);  // on a Saturday
  clock.Advance(2 * 86'400'000);
  EXPECT_EQ(starts(), ErrCode::GAME_ENTRY_NOT_OPEN);

  constexpr int32_t kTicket = 6300;
  // Brings the leader down to a single ticket, so that one match uses up what he has.
  while (server.GetPlayerToChange(leader.id).GetCollectionAmount(kTicket) > 1)
    server.GetPlayerToChange(leader.id).RemoveCollection(kTicket, 1, DCSourceOperate::Debug);
  EXPECT_EQ(founds(12, GameListType::Boss, kTicket), 0);
  auto team = server.Get<TeamService>().TeamOf(leader.id);
  OtherClient mate(*this, "mate");
  server.Get<TeamService>().AddPlayer(team, server.GetPlayerToChange(mate.id));
  mate.SendRequest(ReqType::PLAYER_TEAM_READY, Make<PlayerTeamReadyRequest>([](auto& req) { req.Ready = true; }));
  EXPECT_EQ(starts(), 0);
  // He still has the ticket, but the match that has been started is to take it. It can't pay for a
  // second room in the meantime.
  EXPECT_EQ(founds(12, GameListType::Boss, kTicket), ErrCode::PLAYER_GAME_TICKET_NOT_ENOUGH)
      << "the match will take it";
  auto& match = *server.Get<GameService>().MatchOf(leader.id);
  // The leader leaves before the match has reached its playing phase. It then can't collect from
  // him: it is marked as unpaid, he keeps his one ticket and may use it for a new room.
  server.Get<GameService>().Leave(leader.id);
  server.Get<TeamService>().RemovePlayer(leader.id);
  ASSERT_TRUE(WaitUntil([&] { return match.phase == sim::Match::Phase::Playing; }));
  EXPECT_TRUE(match.isTicketUnpaid);
  EXPECT_EQ(server.GetPlayerToChange(leader.id).GetCollectionAmount(kTicket), 1);
  EXPECT_EQ(founds(12, GameListType::Boss, kTicket), 0);
}

TEST_F(Teams, ARankedRoomStaysRankedWhileOtherGamesHaveTheirTurn) {
  constexpr int32_t kEntry = 101;  // game 1, one of the three that take turns
  // Half an hour in milliseconds, the length of a turn by which the clock is moved.
  constexpr int64_t kTurn = 30 * 60'000;
  ASSERT_TRUE(EnterLobby());
  OtherClient leader(*this, "leader");
  auto isRanked = [] { return GameEntryManager2::GetCurrentGameListType(kEntry) == GameListType::Ranking; };
  auto create = Make<PlayerTeamCreateRequest>([](auto& req) {
    req.GameClassId = 1;
    req.GameType = GameListType::Ranking;
  });
  while (!isRanked()) clock.Advance(kTurn);
  ASSERT_EQ(leader.SendRequest(ReqType::PLAYER_TEAM_CREATE, create).errCode, 0);
  while (isRanked()) clock.Advance(kTurn);
  // The second loop has moved the clock out of the ranked turn. A room that was founded in time
  // still starts as a ranked one, while founding a new one is refused because the entry has
  // changed.
  EXPECT_EQ(leader.SendRequest(ReqType::PLAYER_TEAM_START_GAME, 0).errCode, 0);
  auto match = server.Get<GameService>().MatchOf(leader.id);
  EXPECT_TRUE(match && match->order.listType == GameListType::Ranking);
  EXPECT_EQ(leader.SendRequest(ReqType::PLAYER_TEAM_CREATE, create).errCode, ErrCode::GAME_ENTRY_UPDATED);
}

// Only a changed client asks for these.
TEST_F(Teams, WhatTheScreensDontOfferIsRefused) {
  ASSERT_TRUE(EnterLobby());
  OtherClient leader(*this, "leader");
  leader.SendRequest(ReqType::PLAYER_TEAM_CREATE,
                     Make<PlayerTeamCreateRequest>([](auto& req) { req.GameClassId = 1; }));
  // This is an ordinary team, which has no rows to declare complete and takes no robots.
  EXPECT_NE(leader.SendRequest(ReqType::PLAYER_TEAM_ROW_COMPLETE, true).errCode, 0);
  EXPECT_NE(leader.SendRequest(ReqType::PLAYER_TEAM_ADD_ROBOT, New<PlayerTeamAddRobotRequest>()).errCode, 0);
  // Matches of a cup and between guilds can't be started directly, not even for games that exist.
  for (auto [game, type] : {std::pair(1, GameListType::Competition), {14, GameListType::Guild}}) {
    auto start = New<PlayerStartGameRequest>();
    start->GameClassId = game;
    start->GameType = type;
    EXPECT_EQ(leader.SendRequest(ReqType::PLAYER_START_GAME, start).errCode, ErrCode::GAME_LIST_TYPE_NOT_EXIST);
  }
}

// The hall's sample teams play what is open, and give way when that has ended.
TEST_F(Teams, TheHallOffersNothingWhoseTimeIsOver) {
  ASSERT_TRUE(EnterLobby());
  OtherClient guest(*this, "guest");
  auto& teams = server.Get<TeamService>();
  auto all = Make<TeamPlayerGetPublishDataRequest>([](auto& req) {
    req.GameListTypes = {GameListType::Joy, GameListType::Ranking, GameListType::Private};
    for (int32_t game = 1; game < 20; ++game) req.GameClassIds.push_back(game);
  });
  // Four steps of half an hour, so that the ranked games change in between. The hall must offer
  // five teams each time.
  for (int halfHour = 0; halfHour < 4; ++halfHour) {
    SCOPED_TRACE(halfHour);
    auto found = guest.SendRequest(ReqType::PLAYER_TEAM_GET_PUBLISH_TEAM_IDS, all).data.To<IntArrayResponse>().Val;
    EXPECT_EQ(found.Count(), 5);
    for (int32_t id : found) {
      auto& team = *teams.Find(id);
      // The id of a game's entry is 100 more than that of the game: game 1 has entry 101.
      auto entry = GameEntryManager2::GetGameEntfyInfo(100 + team.GameClassId);
      if (team.GameType == GameListType::Ranking)
        EXPECT_EQ(GameEntryManager2::GetCurrentGameListType(entry->Id), GameListType::Ranking) << team.GameClassId;
    }
    clock.Advance(30 * 60'000);
    // Gives the server time to replace sample teams whose turn is over before the next round
    // looks.
    Wait(2.5);
  }
}

TEST_F(Teams, TheHallLeadsToARealPlayersTeamFirst) {
  ASSERT_TRUE(EnterLobby());
  OtherClient guest(*this, "guest");
  auto& teams = server.Get<TeamService>();
  auto filter = Make<TeamPlayerGetPublishDataRequest>([](auto& req) {
    req.GameListTypes = {GameListType::Private};
    for (int32_t game = 1; game < 20; ++game) req.GameClassIds.push_back(game);
  });
  EXPECT_GT(teams.FindPublished(MeOnServer(), *filter).Count(), 0) << "teams of sample players";
  auto room = teams.Make(1, GameListType::Private);
  teams.AddLeader(room, MeOnServer());
  TeamPlayerPublishRequest publish;
  publish.Name = "us";
  publish.MinGrade = 1;
  publish.MaxGrade = 8;
  teams.Publish(room, MeOnServer(), publish);
  auto quickJoin = Make<PlayerTeamJoinRequest>([&](auto& req) {
    // With -1 no certain team is meant: the server picks one that fits the filter.
    req.TeamId = -1;
    req.condition = filter;
  });
  // The guest has blocked the host, so he is led to a team of sample players. Without the block
  // the same request must bring him to the host's room, although the other teams are still on
  // offer.
  guest.SendRequest(ReqType::PLAYER_SHIELD, Me().Id);
  EXPECT_EQ(guest.SendRequest(ReqType::PLAYER_TEAM_JOIN, quickJoin).errCode, 0);
  EXPECT_NE(teams.TeamOf(guest.id), room) << "not to whom he has blocked";
  guest.SendRequest(ReqType::PLAYER_UNSHIELD, Me().Id);
  EXPECT_EQ(guest.SendRequest(ReqType::PLAYER_TEAM_JOIN, quickJoin).errCode, 0);
  EXPECT_EQ(teams.TeamOf(guest.id), room);

  auto isListed = [&] {
    return std::ranges::count(teams.FindPublished(MeOnServer(), *filter), room, &TeamPublishInfo::Team) > 0;
  };
  // A team that plays can't be joined and leaves the list. Its entry must come back after the
  // match without being published again.
  teams.StartMatch(room);
  EXPECT_FALSE(isListed());
  server.Get<GameService>().MatchOf(Me().Id)->Finish(0);
  EXPECT_TRUE(WaitUntil(isListed, 20)) << "after its match again";
}

// A friend whom the server plays follows nobody else out of a room in which a real player is with him.
TEST_F(Teams, ASampleFriendStaysWithWhoHasInvitedHimFirst) {
  constexpr int32_t kFriend = LocalServer::kFirstSampleId;
  ASSERT_TRUE(EnterLobby());
  OtherClient first(*this, "first"), second(*this, "second");
  auto& teams = server.Get<TeamService>();
  auto invite = Make<PlayerTeamInviteRequest>([](auto& req) { req.TargetPlayerId = kFriend; });
  for (auto* host : {&first, &second}) {
    host->SendRequest(ReqType::PLAYER_TEAM_CREATE,
                      Make<PlayerTeamCreateRequest>([](auto& req) { req.GameClassId = 1; }));
    EXPECT_EQ(host->SendRequest(ReqType::PLAYER_TEAM_INVITE, invite).errCode, 0);
    // The same in both rounds: the first host's invitation brings the friend in, and the second
    // one is accepted by the server but doesn't draw him away.
    EXPECT_EQ(teams.TeamOf(kFriend), teams.TeamOf(first.id));
  }
  // A challenge would take him out of the room as well, so he refuses the second host. From the
  // first, with whom he sits, he accepts it.
  second.SendRequest(ReqType::PLAYER_CHALLENGE, List<int32_t>{13, kFriend, 1});
  EXPECT_TRUE(WaitUntil([&] { return bool(second.LastPush(MsgType::PLAYER_SOLO_CHALLENGE_REFUSE)); }, 10));
  first.SendRequest(ReqType::PLAYER_CHALLENGE, List<int32_t>{13, kFriend, 1});
  EXPECT_TRUE(WaitUntil([&] { return bool(first.LastPush(MsgType::PLAYER_SOLO_CHALLENGE_ACCEPT)); }, 10));
}

TEST_F(Teams, WhoIsInACupOrInNeitherGuildStaysOutside) {
  ASSERT_TRUE(EnterLobby());
  auto& teams = server.Get<TeamService>();
  OtherClient other(*this, "other");
  auto join = [&](const Ref<Team>& team) {
    return other
        .SendRequest(ReqType::PLAYER_TEAM_JOIN, Make<PlayerTeamJoinRequest>([&](auto& req) { req.TeamId = team->Id; }))
        .errCode;
  };
  auto room = teams.Make(1, GameListType::Private), match = teams.Make(14, GameListType::Guild);
  teams.AddLeader(room, MeOnServer());
  int32_t ownGuild = server.GetPlayer(LocalServer::kFirstSampleId + 5).GuildId;
  // Sample player 9 goes to side 0 and player 5 to side 1, since 9 - 4 * side gives 9 and 5. The
  // guild that the other client joins later is thus on side 1.
  for (int32_t side : {0, 1})
    teams.AddPlayer(match, server.GetPlayerToChange(LocalServer::kFirstSampleId + 9 - 4 * side), side);
  EXPECT_EQ(join(match), ErrCode::TEAM_PLAYERR_NOT_GUILD_MEMBER);
  server.GetPlayerToChange(other.id).GuildId = ownGuild;
  TeamPlayerPublishRequest publish;
  publish.Name = "us";
  publish.Type = TeamPublishType::Guild;
  publish.MinGrade = 1;
  publish.MaxGrade = 8;
  // Both sides publish the same match. A player must find just the entry of his own guild's
  // leader.
  for (int32_t leader : {5, 9})
    teams.Publish(match, server.GetPlayerToChange(LocalServer::kFirstSampleId + leader), publish);
  auto listed =
      other.SendRequest(ReqType::PLAYER_TEAM_GET_PUBLISH_DATA, List{match->Id}).data.To<TeamPublishInfoResponse>();
  ASSERT_EQ(listed.List.size(), 1u);
  EXPECT_EQ(listed.List[0]->LeaderId, LocalServer::kFirstSampleId + 5) << "each guild has its own entry";
  EXPECT_EQ(join(match), 0);
  EXPECT_EQ(match->FindSeat(other.id).row->Faction, 1) << "his guild is the challenged one";

  auto& relations = server.Get<RelationService>();
  relations.saved.Blocked[Me().Id].Add(other.id);
  EXPECT_EQ(join(room), ErrCode::PLAYER_BE_SHIELD) << "the leader has blocked him";
  // An invitation opens the door to one whom the leader has blocked, but for a single entry: when
  // he has left, the block counts again.
  OperPlayerTeamInvite::DoOperation(other.id);
  Wait(0.2);
  EXPECT_EQ(join(room), 0) << "the leader has invited him";
  other.SendRequest(ReqType::PLAYER_TEAM_LEAVE);
  EXPECT_EQ(join(room), ErrCode::PLAYER_BE_SHIELD) << "once";
  relations.saved.Blocked[Me().Id].erase(other.id);

  // Signing up for the cup moves him into a team of its own kind. He can then neither join an
  // ordinary room nor found one.
  EXPECT_EQ(other.SendRequest(ReqType::PLAYER_COMPETITION_SIGN_UP, List<int32_t>{100, 0}).errCode, 0);
  EXPECT_EQ(join(room), ErrCode::PLAYER_COMPETITION_TEAM_CANNOT_JOIN_NORMAL_TEAM);
  EXPECT_EQ(other.SendRequest(ReqType::PLAYER_TEAM_CREATE, New<PlayerTeamCreateRequest>()).errCode,
            ErrCode::PLAYER_IN_COMPETITION);
  EXPECT_EQ(teams.TeamOf(other.id)->GameType, GameListType::Competition);

  // The ranks are set apart so that the last join is refused for the rank and not for another
  // reason.
  MeOnServer().Rank = 4;
  server.GetPlayerToChange(other.id).Rank = 3;
  OperPlayerCompetitionSignUp::DoOperation(200, 0, false);
  ASSERT_TRUE(WaitUntil([&] { return teams.TeamOf(Me().Id) != room; }, 5));
  EXPECT_EQ(join(teams.TeamOf(Me().Id)), ErrCode::PLAYER_COMPETITION_TEAM_JOIN_RANK_ERROR);
}

TEST_F(Teams, ASeatIsSwappedOnlyWithWhoHasAskedAndIsAllowed) {
  ASSERT_TRUE(EnterLobby());
  Click("PrivateBtn");
  Click("Game1");
  OtherClient other(*this, "other"), third(*this, "third");
  auto join = Make<PlayerTeamJoinRequest>([](auto& req) { req.TeamId = Mine().Id; });
  for (auto* client : {&other, &third}) client->SendRequest(ReqType::PLAYER_TEAM_JOIN, join);
  auto take = Make<PlayerTeamSwitchRequest>([](auto& req) { req.TargetPlayerId = Me().Id; });
  // Nobody has asked him, so he can't take the player's seat by claiming to agree.
  EXPECT_EQ(other.SendRequest(ReqType::PLAYER_TEAM_SWITCH, take).errCode, ErrCode::TEAM_SIT_FAILED);
  // The untouched index asks for seat 0, where the player sits. He says no, and both sides must
  // leave the seats as they were.
  other.SendRequest(ReqType::PLAYER_TEAM_ASK_SIT, New<PlayerTeamSitRequest>());
  Click("NoBtn");
  ExpectSameSeats();
  EXPECT_EQ(Mine().FindSeat(Me().Id).index, 0);
  Wait(2);
  // The player asks two members right after each other.
  for (size_t seat : {2, 1}) {
    ClickSeat("Grid0", seat);
    Click("ExchangeBtn");
  }
  for (auto* client : {&third, &other})
    ASSERT_TRUE(WaitUntil([&] { return bool(client->LastPush(MsgType::TEAM_ASK_SIT)); }, 5));
  // The player asked the third client, on seat 2, before the other one on seat 1. The later
  // question must not cancel the earlier, so the third may still agree and the player ends on seat
  // 2.
  EXPECT_EQ(third.SendRequest(ReqType::PLAYER_TEAM_SWITCH, take).errCode, 0) << "he was asked first";
  ExpectSameSeats();
  EXPECT_EQ(Mine().FindSeat(Me().Id).index, 2);
}

TEST_F(Teams, NeighboursWhoWriteAtOnceCanBothBeRead) {
  ASSERT_TRUE(EnterLobby());
  Click("PrivateBtn");
  Click("Game2");  // which has six seats in one row
  ASSERT_TRUE(WaitFor("TeamPanel"));
  // Five robots and the player fill the row, so each seat has a neighbour whose bubble could be in
  // the way.
  for (int i = 0; i < 5; ++i) OperPlayerTeamAddRobot::DoOperation(/*faction=*/0);
  Wait(0.5);
  auto& panel = *FindVisible("TeamPanel")->Get<TeamPanel>();
  auto members = Mine().Members();
  for (auto& member : members) panel.ShowBubble(member->PlayerId, "Who takes the bubble gun? I like the hammer more.");
  Wait(0.3);
  SavePicture("room_bubbles");
  auto bubbles = panel.node->GetAll<TeamBubble>();
  ASSERT_EQ(bubbles.size(), members.size());
  for (auto* one : bubbles) {
    auto corners = one->node->rect->WorldCorners();
    for (auto* other : bubbles) {
      auto others = other->node->rect->WorldCorners();
      // Corner 0 has the smallest x and y, corner 2 the largest. Two rectangles don't overlap if
      // one ends before the other begins on at least one axis; touching edges are allowed.
      bool isBeside = corners[2].x <= others[0].x || corners[0].x >= others[2].x;
      bool isAboveOrBelow = corners[2].y <= others[0].y || corners[0].y >= others[2].y;
      EXPECT_TRUE(one == other || isBeside || isAboveOrBelow);
    }
  }
}

TEST_F(Teams, AQuestionForASeatGoesWithWhoHasAsked) {
  ASSERT_TRUE(EnterLobby());
  Click("PrivateBtn");
  Click("Game1");
  OtherClient other(*this, "other");
  auto join = Make<PlayerTeamJoinRequest>([](auto& req) { req.TeamId = Mine().Id; });
  auto seat = [](int32_t index) { return Make<PlayerTeamSitRequest>([=](auto& req) { req.Index = index; }); };
  auto& requests = server.Get<TeamService>().seatRequests;
  // The three ways in which a question loses its sense: the asker moves to another seat, the
  // player who was asked moves, or the asker leaves. Leaving comes last, since he must be a member
  // to ask again.
  const std::function<void()> moves[] = {
      [&] { other.SendRequest(ReqType::PLAYER_TEAM_SIT, seat(2)); },
      [&] { OperPlayerTeamSit::DoOperation(/*index=*/1, /*faction=*/0); },
      [&] { other.SendRequest(ReqType::PLAYER_TEAM_LEAVE); },
  };
  other.SendRequest(ReqType::PLAYER_TEAM_JOIN, join);
  for (auto& move : moves) {
    // The player's seat is read anew each round, because the second move takes him from seat 0 to
    // seat 1.
    other.SendRequest(ReqType::PLAYER_TEAM_ASK_SIT, seat(Mine().FindSeat(Me().Id).index));
    ASSERT_TRUE(WaitFor("YesBtn"));
    EXPECT_EQ(requests.size(), 1u);
    move();
    EXPECT_TRUE(WaitUntil([] { return !FindVisible("YesBtn"); }, 3));
    // The server must forget the question as well, or a late answer could still swap the seats.
    EXPECT_TRUE(requests.empty());
  }
}

TEST_F(Teams, NeitherARowWithoutDataNorAGuildTeamWithoutAGuildGoesAnywhere) {
  ASSERT_TRUE(EnterLobby());
  Click("TeamHallBtn");
  ASSERT_TRUE(WaitFor("JoinBtn"));
  auto& join = *FindVisible("JoinBtn")->Get<Button>();
  // Turns the row into one that has an id but no team behind it. Its button must then send no
  // request.
  join.node->GetAbove<TeamListPanelItem>()->InitNoData(77);
  join.OnClick();
  Wait(0.2);
  EXPECT_EQ(std::ranges::count(server.receivedRequests, ReqType::PLAYER_TEAM_JOIN), 0);

  ExpectError("!canPublishWorld && !canPublishGuild");
  // Just the client's player loses his guild, and the team is of the guild list. No place is left
  // where it could be published, so the window reports that and locks its button.
  Me().GuildId = 0;
  WindowManager::Open<TeamPublishSettingPanel>(WindowName::TEAM_PUBLISH_SETTING_PANEL)
      ->Init(*server.Get<TeamService>().Make(14, GameListType::Guild));
  EXPECT_FALSE(FindVisible("PublishBtn")->Get<Button>()->interactable);
}

}  // namespace
