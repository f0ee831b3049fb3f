// Teams among real clients.

#include "server/teams.h"

#include <numeric>
#include <set>

#include "engine/input.h"
#include "model/team.h"
#include "server/game/game_service.h"
#include "support/client.h"
#include "teams/screens/team_hall.h"
#include "teams/team_manager.h"
#include "teams/team_requests.h"

namespace {

struct Teams : ClientTest {
  static Team& Mine() { return *MeManager::MainTeam(); }
  // Who sits where: "faction.seat=player" for each.
  static std::string SeatsOf(const Team& team) {
    std::set<std::string> seats;
    for (auto& member : team.Members()) {
      auto seat = team.FindSeat(member->PlayerId);
      seats.insert(Format("{0}.{1}={2} ", seat.row->Faction, seat.index, member->PlayerId));
    }
    return std::accumulate(seats.begin(), seats.end(), std::string());
  }
  void ExpectSameSeats() {
    Wait(0.2);
    EXPECT_EQ(SeatsOf(Mine()), SeatsOf(*server.Get<TeamService>().TeamOf(Me().Id)));
  }
  template <class Request>
  static Ref<Request> Make(auto fill) {
    auto req = New<Request>();
    fill(*req);
    return req;
  }
  void ClickSeat(std::string_view grid, size_t index) {
    ASSERT_TRUE(Sees(grid));
    Click(*Seen(grid)->Children().at(index));
  }
};

TEST_F(Teams, ThreeClicksAskForAMatch) {
  List<int32_t> asked;
  server.answers[ReqType::PLAYER_TEAM_START_GAME] = [&](auto& call) {
    asked.push_back(server.Get<TeamService>().TeamOf(call.playerId)->GameClassId);
    return New<ResponseData>();
  };
  ASSERT_TRUE(EntersLobby());
  Click("PlayBtn");
  Wait(0.5), Snap("entries");
  Click("Slot/Game1");
  ASSERT_TRUE(Sees("StartBtn"));
  Wait(0.5), Snap("team");
  Click("StartBtn");
  EXPECT_TRUE(Until([&] { return asked == List{1}; }, 5));
  Click("TeamPanel/BtnBack");
  EXPECT_TRUE(Until([] { return !MeManager::MainTeam(); }, 5));
}

TEST_F(Teams, TwoClientsInviteSwapGetReadyAndChangeTheirLeader) {
  ASSERT_TRUE(EntersLobby());
  Visitor other(*this, "other");
  other.Ask(ReqType::PLAYER_TEAM_CREATE, Make<PlayerTeamCreateRequest>([](auto& req) { req.GameClassId = 1; }));
  other.Ask(ReqType::PLAYER_TEAM_INVITE,
            Make<PlayerTeamInviteRequest>([](auto& req) { req.TargetPlayerId = Me().Id; }));
  ASSERT_TRUE(Sees("InvitePanel"));
  Wait(0.5), Snap("invitation");
  Click("AcceptBtn");
  Click("ReadyBtn");
  ASSERT_TRUE(Sees("UnreadyBtn"));
  EXPECT_TRUE(other.LastPush(MsgType::TEAM_PLAYER_READY).To<TeamPlayerReadyMsg>().Ready);
  EXPECT_FALSE(Seen("StartBtn"));

  other.Ask(ReqType::PLAYER_TEAM_ASK_SIT, Make<PlayerTeamSitRequest>([](auto& req) { req.Index = 1; }));
  Wait(0.5), Snap("swap");
  Click("YesBtn");
  ExpectSameSeats();
  EXPECT_EQ(Mine().FindSeat(Me().Id).index, 0);
  EXPECT_EQ(other.LastPush(MsgType::TEAM_SWITCH).To<TeamPlayerSwitchMsg>().TargetPlayerId, other.id);
  ClickSeat("CenterGrid", 2);
  ExpectSameSeats();
  EXPECT_EQ(Mine().FindSeat(Me().Id).index, 2);

  OperPlayerTeamInvite::DoOperation(LocalServer::kFirstSampleId);
  Wait(0.2);
  Visitor third(*this, "third");
  auto join = Make<PlayerTeamJoinRequest>([](auto& req) { req.TeamId = Mine().Id; });
  EXPECT_EQ(third.Ask(ReqType::PLAYER_TEAM_JOIN, join).errCode, ErrCode::TEAM_FULL);
  ClickSeat("CenterGrid", 0);
  Snap("team_menu");
  Click("ExchangeBtn");
  Click("UnreadyBtn");  // or a sample player who gets the lead starts the match
  ASSERT_TRUE(Sees("ReadyBtn"));
  other.Ask(ReqType::PLAYER_TEAM_LEAVE);
  ExpectSameSeats();
  EXPECT_EQ(Mine().TeamLeaderId, server.Get<TeamService>().TeamOf(Me().Id)->TeamLeaderId);
  EXPECT_EQ(Mine().Members().size(), 2u);
  server.PushTo(Me().Id, MsgType::TEAM_ASK_SIT, Make<TeamPlayerAskSitMsg>([&](auto& msg) { msg.PlayerId = other.id; }));
  Wait(0.5);
  EXPECT_FALSE(Seen("YesBtn")) << "he has left";
}

TEST_F(Teams, AnUnreadableTimeOfTheLastInvitationBarsNobody) {
  ASSERT_TRUE(EntersLobby());
  for (int32_t i = 0; i < LocalServer::kSampleCount; ++i)
    KeyValueStore::SetText(Format("LastInvite:{0}", LocalServer::kFirstSampleId + i), "soon");
  Click("PlayBtn"), Click("Slot/Game1"), Click("TeamPanel/InviteBtn"), Click("FriendsList/InviteBtn");
  EXPECT_TRUE(Until([] { return Mine().Members().size() == 2; }, 5));
}

TEST_F(Teams, APrivateRoomHasRobotsAndAnAudienceThatStartsEmptyEachTime) {
  ASSERT_TRUE(EntersLobby());
  Click("PrivateBtn"), Click("Game1");
  Click("AddRobotBtn1"), Click("AddRobotBtn");
  Click("AddAudienceBtn"), Click("ConfirmBtn");
  ASSERT_TRUE(Sees("AudienceGrid"));
  Visitor other(*this, "other");
  other.Ask(ReqType::PLAYER_TEAM_JOIN, Make<PlayerTeamJoinRequest>([](auto& req) {
              req.TeamId = Mine().Id, req.Faction = Team::AUDIENCE_FACTION;
            }));
  ExpectSameSeats();
  EXPECT_TRUE(Seen("AudienceGrid/NameText"));
  Snap("private_room");
  for (int twice = 0; twice < 2; ++twice) Click("AddAudienceBtn"), Click("ConfirmBtn"), Wait(0.3);
  EXPECT_TRUE(Seen("AudienceGrid"));
  EXPECT_FALSE(Seen("AudienceGrid/NameText"));
  EXPECT_EQ(other.LastPush(MsgType::TEAM_MEMBER_REMOVE).To<TeamPlayerLeaveMsg>().Reason,
            TeamPlayerLeaveReason::RemoveAudience);
  ClickSeat("Grid1", 0);
  EXPECT_FALSE(Seen("ExchangeBtn"));
  Click("KickBtn");
  ExpectSameSeats();
  EXPECT_EQ(Mine().GetPlayerCount(true, true), 2);

  Click("PublishRoomIDBtn");
  Wait(0.5), Snap("publish");
  Click("PublishBtn");
  ASSERT_TRUE(Sees("MessageDialog"));
  auto wanted = Make<TeamPlayerGetPublishDataRequest>(
      [](auto& req) { req.GameListTypes = {GameListType::Private}, req.GameClassIds = {1}; });
  EXPECT_TRUE(
      other.Ask(ReqType::PLAYER_TEAM_GET_PUBLISH_TEAM_IDS, wanted).data.To<IntArrayResponse>().Val.contains(Mine().Id));
}

TEST_F(Teams, AGuildMatchMarksTheOwnSideFirstAndCountsDownWhenBothAreComplete) {
  ASSERT_TRUE(EntersLobby());
  auto& teams = server.Get<TeamService>();
  auto team = teams.Make(14, GameListType::Guild);
  teams.Open(team, MeOnServer(), 1);
  Visitor other(*this, "other");
  teams.Add(team, server.GetPlayer(other.id), 0);
  ASSERT_TRUE(Sees("TeamPanelGuild"));
  EXPECT_FALSE(Seen("Complete"));
  Click("RowCompleteBtn"), Click("ConfirmBtn");
  Wait(0.5), Snap("guild_team");
  EXPECT_TRUE(Seen("Guild0/Complete") && !Seen("Guild1/Complete"));

  auto completes = [&](bool value) { other.Ask(ReqType::PLAYER_TEAM_ROW_COMPLETE, value), Wait(0.3); };
  completes(true);
  EXPECT_TRUE(IsOpen("TeamCompleteBlock"));
  completes(false), Wait(6);
  EXPECT_TRUE(IsOpen("MessageDialog") && !IsOpen("TeamCompleteBlock"));
  EXPECT_FALSE(server.Get<GameService>().MatchOf(Me().Id));
  completes(true);
  other.Ask(ReqType::PLAYER_TEAM_LEAVE), Wait(0.3);
  EXPECT_FALSE(IsOpen("TeamCompleteBlock") || IsOpen("TeamPanelGuild"));
}

TEST_F(Teams, TheHallFiltersItsTeamsAndComesBackAfterOneIsLeft) {
  ASSERT_TRUE(EntersLobby());
  Click("TeamHallBtn");
  ASSERT_TRUE(Sees("JoinBtn"));
  Wait(0.5), Snap("hall");
  Click("FilterBtn");
  Wait(0.5), Snap("filter");
  ClickSeat("Types", 1);  // none of them
  Click("OKBtn");
  ASSERT_TRUE(IsOpen("MessageDialog"));
  CloseWindow();
  ClickSeat("Types", 4);
  ClickSeat("Games/Content", 1);
  Click("OKBtn");
  Wait(0.5);
  Click("JoinBtn");
  ASSERT_TRUE(Sees("TeamPanel"));
  EXPECT_EQ(Mine().GameType, GameListType::Private);
  Click("TeamPanel/BtnBack"), Click("ConfirmBtn");
  Wait(0.5);
  EXPECT_TRUE(IsOpen(WindowName::TEAM_HALL_PANEL));

  Click("EnterTeamBtn");
  Wait(0.3);
  Input::Type("77");
  Snap("enter_team");
  Click("ConfirmBtn");
  ASSERT_TRUE(Sees("MessageDialog"));
  EXPECT_FALSE(MeManager::MainTeam());
}

TEST_F(Teams, TheHeirOfALeaderStartsTheMatchForBoth) {
  ASSERT_TRUE(EntersLobby());
  Visitor first(*this, "first"), other(*this, "other");
  first.Ask(ReqType::PLAYER_TEAM_CREATE, Make<PlayerTeamCreateRequest>([](auto& req) { req.GameClassId = 1; }));
  TeamManager::Instance()->HandleQRCode(ToText(server.Get<TeamService>().TeamOf(first.id)->Id));
  ASSERT_TRUE(Sees("ReadyBtn"));
  auto joined =
      other.Ask(ReqType::PLAYER_TEAM_JOIN, Make<PlayerTeamJoinRequest>([](auto& req) { req.TeamId = Mine().Id; }));
  Wait(0.2);
  EXPECT_EQ(SeatsOf(Mine()), SeatsOf(*joined.data.To<TeamResponse>().Team));
  first.Ask(ReqType::PLAYER_TEAM_LEAVE);
  Click("StartBtn");
  Click("MessageDialog/CloseBtn");  // the other isn't ready
  other.Ask(ReqType::PLAYER_TEAM_READY, Make<PlayerTeamReadyRequest>([](auto& req) { req.Ready = true; }));
  Click("StartBtn");
  auto& games = server.Get<GameService>();
  ASSERT_TRUE(Until([&] { return other.LastPush(MsgType::LOBBY_GAME_START) != nullptr; }, 5));
  EXPECT_EQ(games.MatchOf(Me().Id), games.MatchOf(other.id));
}

TEST_F(Teams, TheWindowFollowsWhatALostLinkHasLeftOfTheTeam) {
  ASSERT_TRUE(EntersLobby());
  Click("PrivateBtn"), Click("Game2");
  Click("AddAudienceBtn"), Click("ConfirmBtn");
  ASSERT_TRUE(Sees("AudienceGrid"));
  auto& teams = server.Get<TeamService>();
  teams.Entered(MeOnServer(), true);  // which sends the team anew
  teams.AddRobot(teams.TeamOf(Me().Id), 0);
  teams.Remove(teams.TeamOf(Me().Id)->Members(false).back()->PlayerId);
  Wait(0.2);
  EXPECT_TRUE(Seen("CenterGrid/SelfNameText")) << "one row, with an audience";
  EXPECT_FALSE(Seen("CenterGrid/RobotObj"));

  Click("InviteBtn");
  ASSERT_TRUE(IsOpen("TeamInvitePanel"));
  server.DropConnections();
  EXPECT_TRUE(Until([] { return !MeManager::MainTeam(); }, 30));
  Wait(0.2);
  EXPECT_FALSE(IsOpen("TeamInvitePanel") || IsOpen("TeamPanel"));
}

TEST_F(Teams, NeitherARowWithoutDataNorAGuildTeamWithoutAGuildGoesAnywhere) {
  ASSERT_TRUE(EntersLobby());
  Click("TeamHallBtn");
  ASSERT_TRUE(Sees("JoinBtn"));
  auto& join = *Seen("JoinBtn")->Get<Button>();
  join.node->GetAbove<TeamListPanelItem>()->InitNoData(77);
  join.OnClick(), Wait(0.2);
  EXPECT_EQ(std::ranges::count(server.received, ReqType::PLAYER_TEAM_JOIN), 0);

  ExpectError("!canPublishWorld && !canPublishGuild");
  Me().GuildId = 0;
  WindowManager::Open<TeamPublishSettingPanel>(WindowName::TEAM_PUBLISH_SETTING_PANEL)
      ->Init(*server.Get<TeamService>().Make(14, GameListType::Guild));
  EXPECT_FALSE(Seen("PublishBtn")->Get<Button>()->interactable);
}

}  // namespace
