// Guilds, and challenges between guilds or two players, by clicks from the lobby.

#include "server/guilds.h"

#include "engine/template.h"
#include "guilds/screens/guild_screens.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "server/game/match.h"
#include "server/mail.h"
#include "server/teams.h"
#include "social/chat.h"
#include "social/fixture.h"
#include "social/screens/player_card.h"
#include "spectating/observe_requests.h"
#include "spectating/screens/game_observe_ui.h"
#include "support/other_match_client.h"
#include "teams/team_requests.h"
#include "ui/windows/window_name.h"

namespace {

// Drives guilds from two sides: the local player clicks through the real screens, while other
// clients send bare requests to the same local server. The helpers cover the steps that many tests
// need first.
struct GuildLife : SocialTest {
  // Leaves GuildPanel open with the local player as captain, and callers click on in it directly.
  // A failed ASSERT in here returns from this helper alone, so the calling test would still go on.
  void Found() {
    Click("GuildBtn");
    Click("GuildInitPanel/CreateBtn");
    Type("GuildNameInput", "Rollers");
    Click("CreateGuildPanel/CreateBtn");
    Confirm();
    ASSERT_TRUE(WaitFor("GuildPanel"));
  }
  // Founds a guild for another client without any screen and returns its id. Challenges are
  // allowed, so tests can use it as an opponent at once. When several guilds are to exist side by
  // side, the callers give them different names.
  int32_t Founds(OtherClient& captain, GuildJoinLimitType limit = GuildJoinLimitType::Open,
                 const Text& name = "Rivals") {
    auto request = New<GuildCreateRequest>();
    request->GuildName = name;
    request->JoinLimitType = static_cast<int32_t>(limit);
    request->AllowChallenge = true;
    return captain.SendRequest(ReqType::PLAYER_CREATE_GUILD, request).data.To<SeriResponse>().myVal.To<Guild>().Id;
  }
  // Clicks the member's row, which opens a menu, and then the button at the zero-based position in
  // it. The test below uses entry 1 to appoint a vice captain and entry 2 to hand over the guild.
  // A position past the end throws from at().
  void Choose(int32_t memberId, size_t entry) {
    for (auto* row : FindVisible("MemberGrid")->GetAll<PlayerRow>())
      if (row->myPlayerInfo->Id == memberId) Click(*row->node);
    Click(*FindVisible("MenuContent")->GetAll<Button>().at(entry)->node);
  }
  // Builds the reply that another client sends to the local player: Val names the player who is
  // answered, ValB says yes or no. Whoever answers somebody else has to replace Val.
  static auto Answer(bool accept) {
    auto request = New<IntBoolRequest>();
    request->Val = Me().Id;
    request->ValB = accept;
    return request;
  }
};

TEST_F(GuildLife, IsFoundedJoinedAndHandedOver) {
  int32_t money = Me().Money();
  Found();
  EXPECT_EQ(Me().Money(), money - 2000);
  OtherClient bob(*this, "bob");
  ASSERT_EQ(bob.SendRequest(ReqType::PLAYER_ENTER_GUILD, Me().GuildId).errCode, 0);
  uint32_t hall = ChatChannelManager::GetGuildChannel(Me().GuildId);
  Talk("GuildPanel", bob, hall);
  Click("ApplicantList");
  Wait(1);  // until bob may write again
  // The lines exchanged while the hall was on view count as read, so there is no mark. The next
  // line arrives while the applicants are shown instead of the hall, and that is what lights it.
  EXPECT_FALSE(FindVisible("Lobby/RedObj"));
  bob.SendRequest(ReqType::PLAYER_CHAT_ADD_MESSAGE, Line(hall, "Who plays?"));
  EXPECT_TRUE(WaitFor("Lobby/RedObj"));
  SavePicture("hall_calls");
  Click("PassBtn");
  Click("MemberList");
  ASSERT_TRUE(WaitUntil([] { return FindVisible("MemberGrid")->GetAll<PlayerRow>().size() == 3; }, 5));
  EXPECT_EQ(FindVisible("MemberGrid")->GetAll<PlayerRow>()[0]->myPlayerInfo->Id, Me().Id) << "the captain";
  Choose(bob.id, 1);
  Confirm();
  ASSERT_TRUE(WaitFor("MemberGrid/ViceCaptainIcon"));
  EXPECT_EQ(server.Get<MailService>().saved.Boxes.at(bob.id).back().mail->Title, "mail_vice_captain");
  Choose(bob.id, 2);
  Wait(5.5);
  Click("GuildCaptainTransferPanel/ConfirmBtn");
  ASSERT_TRUE(WaitUntil([&] { return MeManager::MainGuild()->IsCaptain(bob.id); }, 5));
  // The right to edit has passed to bob with the captaincy. Made vice captain by him just below,
  // the player gets the button back, which the next click relies on.
  EXPECT_FALSE(FindVisible("EditBtn"));

  bob.SendRequest(ReqType::PLAYER_SET_VICE_CAPTAIN, Answer(true));
  Click("EditBtn");
  Click("RenameBtn");
  ASSERT_TRUE(WaitFor("ChangeGuildNamePanel"));
  bob.SendRequest(ReqType::PLAYER_KICKOUT_GUILD, Me().Id);
  // Two windows lie over the guild's page when he is put out. All of them must go, not just the
  // page, hence the check that no top window is left.
  EXPECT_TRUE(WaitUntil([] { return !WindowManager::Instance()->GetTopWindow() && Me().GuildId == 0; }, 5));
}

TEST_F(GuildLife, ALostLinkMakesNoLineOfTheHallNewAgain) {
  Found();
  OtherClient bob(*this, "bob");
  ASSERT_EQ(bob.SendRequest(ReqType::PLAYER_ENTER_GUILD, Me().GuildId).errCode, 0);
  uint32_t hall = ChatChannelManager::GetGuildChannel(Me().GuildId);
  Talk("GuildPanel", bob, hall);
  // Leaves the hall, since a new line would light the mark only while the hall is out of sight.
  Click("MemberList");
  // Empties the local store, so the messages found after the reconnect must have been fetched
  // again from the server. These are old lines, and they must not count as unread.
  ChatManager::Instance()->Clear(hall);
  server.DropConnections();
  ASSERT_TRUE(WaitUntil([=] { return !ChatManager::Instance()->GetMessages(hall).empty(); }, 20));
  Wait(0.5);
  // The reconnect must also leave the page where it was, on the list of members.
  EXPECT_TRUE(FindVisible("GuildPanel/MemberGrid"));
  EXPECT_FALSE(FindVisible("Lobby/RedObj"));
}

TEST_F(GuildLife, InvitesIsChangedAndRenamed) {
  Found();
  PlayerInfoPanel::Open(101);
  Click("GuildInviteBtn");
  Confirm();
  EXPECT_TRUE(IsToasted("guild_invite_sended"));
  // The local client does nothing more after the invitation; player 101 accepts it on his own, and
  // the push brings him into the list.
  ASSERT_TRUE(WaitUntil([] { return MeManager::MainGuild()->IsMember(101); }, 5));
  CloseWindow();

  Click("EditBtn");
  Click("ChangeIconBtn");
  ASSERT_TRUE(WaitFor("GuildIconSelectPanel"));
  auto& icon = *FindVisible("GuildIconSelectPanel")->GetAll<GuildIconItem>().at(2);
  Click(*icon.node);
  Type("GuildModifierUI/Notice", "Welcome,\nall!");
  Click("InviteToggle");
  Click("SaveBtn");
  // The line break typed into the notice comes out as a space.
  ASSERT_TRUE(Reads("GuildPanel/Notice", "Welcome, all!"));
  EXPECT_TRUE(MeManager::MainGuild()->Icon == icon.IconName &&
              MeManager::MainGuild()->JoinLimitType == GuildJoinLimitType::Invite);

  Click("EditBtn");
  Click("RenameBtn");
  Type("ChangeGuildNamePanel/Input", "Strollers");
  // Renaming uses up one piece of item 25005. Without one, the first click buys it and the panel
  // then reads 1/1; the click after this block is the one that renames. A player who already owns
  // one skips the purchase.
  if (Me().GetCollectionAmount(25005) == 0) {
    Click("ChangeGuildNamePanel/Btn");
    Confirm();
    ASSERT_TRUE(Reads("ChangeGuildNamePanel", "1/1"));
  }
  Click("ChangeGuildNamePanel/Btn");
  Confirm();
  EXPECT_TRUE(Reads("CreateGuildPanel", "Strollers"));
  // The client's count must match the server's after the purchase and the use, whichever way the
  // branch above went.
  EXPECT_EQ(Me().GetCollectionAmount(25005), MeOnServer().GetCollectionAmount(25005));
}

TEST_F(GuildLife, TwoLeadersChangeItsSettingsAtOnce) {
  Found();
  OtherClient bob(*this, "bob");
  bob.SendRequest(ReqType::PLAYER_ENTER_GUILD, Me().GuildId);
  Click("ApplicantList");
  Click("PassBtn");
  ASSERT_TRUE(WaitUntil([&] { return MeManager::MainGuild()->IsMember(bob.id); }, 5));
  OperPlayerSetGuildViceCaptain::DoOperation(bob.id, true);
  Click("EditBtn");
  // Typed but not yet saved: the editor stays open while bob's changes arrive underneath it.
  Type("GuildModifierUI/Notice", "Hello");

  // Differs from the open editor in every setting. AllowChallenge is left at its default, which
  // the last expectation reads back as false.
  auto saves = New<GuildModiferRequest>();
  saves->GuildIcon = "TeamIcon/OfANewerClient";
  saves->GuildNotice = "Bob's notice";
  saves->JoinLimitType = static_cast<int32_t>(GuildJoinLimitType::Closed);
  ASSERT_EQ(bob.SendRequest(ReqType::PLAYER_MODIFER_GUILD, saves).errCode, 0);
  // Waits until bob's join limit shows in the open editor. Saving earlier would test the order of
  // arrival instead of the merging.
  ASSERT_TRUE(WaitUntil([] { return FindVisible("CloseToggle")->Get<Toggle>()->IsOn(); }, 5));
  Click("SaveBtn");
  ASSERT_TRUE(Reads("GuildPanel/Notice", "Hello"));
  auto& guild = *MeManager::MainGuild();
  // Saving sends the notice the player typed but keeps bob's values for what the player did not
  // touch. That includes an icon name this client does not know, which must not fall back to
  // another one.
  EXPECT_EQ(guild.Icon, saves->GuildIcon);
  EXPECT_EQ(guild.JoinLimitType, GuildJoinLimitType::Closed);
  EXPECT_FALSE(guild.AllowChallenge);
}

TEST_F(GuildLife, WhoLooksAtAnotherOneComesBackToHisOwn) {
  Found();
  Click("GuildPanel/SearchBtn");
  EXPECT_TRUE(Reads("SearchGuildPanel", "Tumblers")) << "it shows some before he types a name.";
  Type("SearchGuildPanel/Input", "Crab");
  Click("SearchGuildPanel/SearchBtn");
  ASSERT_TRUE(Reads("SearchGuildPanel", "Crab Club"));
  Click("SearchGuildPanel/ItemPrefab");
  ASSERT_TRUE(Reads("GuildPanel", "Crab Club"));
  Click("GuildPanel/MemberGrid/Member");
  ASSERT_TRUE(WaitFor("MenuContent"));
  PressBack();
  EXPECT_TRUE(IsGone("MenuContent"));
  EXPECT_TRUE(Reads("GuildPanel", "Crab Club")) << "the key closes only the menu";
  CloseWindow();
  Click("SearchGuildPanel/CloseBtn");
  EXPECT_TRUE(Reads("GuildPanel", "Rollers"));
  Click("MemberList");
  EXPECT_TRUE(WaitFor("GuildPanel/MemberGrid/Member"));
}

TEST_F(GuildLife, APageOfAnotherOneClosesForWhoeverIsPutOutOfHisOwn) {
  constexpr int32_t kAnother = 1002;
  OtherClient bob(*this, "bob");
  // Joins bob's guild first and opens the other guild's page from the callback, so the page is
  // built for somebody who already has a guild. That is why it offers no JoinBtn.
  OperPlayerEnterGuild::DoOperation(Founds(bob),
                                    [](auto&) { OperPlayerGetGuild::DoOperation(kAnother, GuildPanel::Open); });
  ASSERT_TRUE(WaitFor("GuildPanel/MemberGrid/Member"));
  EXPECT_FALSE(FindVisible("GuildPanel/JoinBtn"));
  ASSERT_EQ(bob.SendRequest(ReqType::PLAYER_KICKOUT_GUILD, Me().Id).errCode, 0);
  // The page shows a guild he was not put out of, yet it closes, because it was opened as a member
  // of another.
  EXPECT_TRUE(IsGone("GuildPanel"));

  OperPlayerGetGuild::DoOperation(kAnother, GuildPanel::Open);
  ASSERT_TRUE(WaitFor("GuildPanel/JoinBtn"));
  server.DropPlayerConnections();
  // Waits for the loss before waiting for the return. The status is still Success right after the
  // drop, so the second wait alone would pass at once.
  ASSERT_TRUE(WaitUntil([] { return ConnectManager::Instance()->Status != ConnectStatus::Success; }));
  ASSERT_TRUE(WaitUntil([] { return ConnectManager::Instance()->Status == ConnectStatus::Success; }));
  Wait(1);
  EXPECT_TRUE(FindVisible("GuildPanel/JoinBtn")) << "He is only told anew that he has none.";
}

TEST_F(GuildLife, IsFoundAppliedToLeftAndInvitesAgain) {
  OtherClient bob(*this, "bob");
  // With this limit, entering makes an application that the captain has to allow, which the later
  // steps depend on.
  int32_t id = Founds(bob, GuildJoinLimitType::Invite);
  OtherClient ann(*this, "ann"), cleo(*this, "cleo");
  Founds(ann, GuildJoinLimitType::Open, "Movers");
  Founds(cleo, GuildJoinLimitType::Open, "Shakers");
  Click("GuildBtn");
  ASSERT_TRUE(Reads("GuildInitPanel", "Tumblers"));
  Click("RefreshBtn");
  ASSERT_TRUE(Reads("GuildInitPanel", "Crab Club"));
  Click("RefreshBtn");
  ASSERT_TRUE(Reads("GuildInitPanel", "Shakers"));
  // Three guilds are shown at a time and RefreshBtn moves on by three: 1 to 3, 4 to 6, then 7, 1
  // and 2. The last page is filled from the start instead of showing a single entry.
  EXPECT_TRUE(Reads("GuildInitPanel", "Tumblers")) << "The first one follows the seventh, which is the last.";
  EXPECT_EQ(FindVisible("GuildInitPanel")->GetAll<GuildInfoItem>().size(), 3u);
  Click("GuildInitPanel/SearchBtn");
  Type("SearchGuildPanel/Input", "Riv");
  Click("SearchGuildPanel/SearchBtn");
  ASSERT_TRUE(Reads("SearchGuildPanel", "Rivals"));
  Click("SearchGuildPanel/ItemPrefab");
  ExpectOneRequest(ReqType::PLAYER_ENTER_GUILD, "JoinBtn");
  EXPECT_TRUE(IsToasted("guild_applied"));
  bob.SendRequest(ReqType::PLAYER_ALLOW_ENTER_GUILD, Me().Id);
  ASSERT_EQ(Me().GuildId, id);
  EXPECT_EQ(server.Get<MailService>().saved.Boxes.at(Me().Id).back().mail->Title, "mail_admitted");
  WindowManager::Instance()->Close(WindowName::SEARCH_GUILD_PANEL);
  EXPECT_TRUE(IsGone("GuildInitPanel")) << "his guild takes the place of the recommendations";
  Click("GuildPanel/ExitBtn");
  Confirm();
  ASSERT_TRUE(IsGone("GuildPanel"));

  bob.SendRequest(ReqType::PLAYER_GUILD_INVITE, Me().Id);
  // An invitation that arrives in the lobby marks the guild button. Accepting it leads straight to
  // the guild's hall and closes the list of invitations.
  EXPECT_TRUE(WaitFor("GuildBtn/Mark"));
  Click("GuildBtn");
  Click("InvitationsBtn");
  Click("AgreeBtn");
  ASSERT_TRUE(WaitFor("GuildPanel/Hall"));
  EXPECT_FALSE(FindVisible("GuildInvitePanel"));

  auto& teams = server.Get<TeamService>();
  // The team is set up on the server, because only its id matters here: bob's line carries it in a
  // bracketed command, and a click on the bubble joins that team.
  auto team = teams.Make(1, GameListType::Ranking);
  teams.AddLeader(team, server.GetPlayerToChange(bob.id));
  bob.SendRequest(ReqType::PLAYER_CHAT_ADD_MESSAGE,
                  Line(ChatChannelManager::GetGuildChannel(id), Format("[1:{0}]come", team->Id)));
  Click("Hall/Bubble");
  EXPECT_TRUE(WaitFor("TeamPanel") && MeManager::MainTeam()->Id == team->Id);
  WindowManager::Instance()->CloseAll();
  EXPECT_TRUE(Reads("ChatLine", ">come<")) << "the lobby's line shows the words without the command";
}

TEST_F(GuildLife, TellsWhomItDeclinesAndMindsItsNotice) {
  OtherClient bob(*this, "bob"), cara(*this, "cara");
  int32_t id = Founds(bob, GuildJoinLimitType::Invite);
  for (int times : {1, 2}) {
    ASSERT_EQ(cara.SendRequest(ReqType::PLAYER_ENTER_GUILD, id).errCode, 0);
    ASSERT_EQ(bob.SendRequest(ReqType::PLAYER_REFUSE_ENTER_GUILD, cara.id).errCode, 0);
    auto declines = [](auto& letter) { return letter.mail->Title == "mail_declined"; };
    // Counts over the whole box: one letter after the first refusal, two after the second. It also
    // shows that a refused player may apply again.
    EXPECT_EQ(std::ranges::count_if(server.Get<MailService>().saved.Boxes.at(cara.id), declines), times);
  }

  auto request = New<GuildModiferRequest>();
  request->GuildNotice = "Buy from GoldSeller";
  EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_MODIFER_GUILD, request).errCode, ErrCode::GUILD_NOTIC_ILLEGAL);
  // The words are harmless this time, so the refusal comes from the 46 characters alone.
  request->GuildNotice = std::string(46, 'x');
  EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_MODIFER_GUILD, request).errCode, ErrCode::GUILD_NOTIC_TOO_LONG);
}

TEST_F(GuildLife, ChallengesAnotherGuildAndIsChallenged) {
  Found();
  OtherClient bob(*this, "bob");
  OperPlayerGetGuild::DoOperation(Founds(bob), GuildPanel::Open);
  Click("GuildPanel/ChallengeBtn");
  Click("GuildChallengePanel/Btn");
  ASSERT_TRUE(WaitFor("InGuildChallenge"));
  bob.SendRequest(ReqType::PLAYER_GUILD_CHALLENGE_RESPONSE, Answer(false));
  EXPECT_TRUE(IsTold("对方拒绝了你的战队挑战"));
  // Once bob has declined, the bar for the waiting challenge must go as well as the message
  // appear.
  EXPECT_FALSE(FindVisible("InGuildChallenge"));

  bob.SendRequest(ReqType::PLAYER_GUILD_CHALLENGE, List<int32_t>{Me().GuildId, 3, 1});
  Click("GuildChallengAcceptPanel/AcceptBtn");
  ASSERT_TRUE(WaitFor("TeamPanelGuild") && WaitFor("InGuildTeam"));
  Wait(1);
  SavePicture("guild_team");
  Click("TeamPanelGuild/InviteBtn");
  EXPECT_TRUE(WaitFor("GuildPage"));
  CloseWindow();
  // Makes the first attempt to leave fail. The panel must then still be there, as the player is
  // still in the team on the server; the second attempt goes through and ends it on both screens.
  FailOnce(ReqType::PLAYER_TEAM_LEAVE);
  Click("InGuildTeam/CancelBtn");
  EXPECT_TRUE(Reads("ConfirmDialog", LanguageManager::GetText("msg_leave_ends_team")));
  Confirm();
  Wait(0.3);
  EXPECT_TRUE(FindVisible("TeamPanelGuild"));
  Click("InGuildTeam/CancelBtn");
  Confirm();
  EXPECT_TRUE(IsGone("TeamPanelGuild") && IsGone("InGuildTeam"));

  bob.SendRequest(ReqType::PLAYER_GUILD_CHALLENGE, List<int32_t>{Me().GuildId, 2, 1});
  Click("GuildChallengAcceptPanel/AcceptBtn");
  ASSERT_TRUE(WaitFor("TeamPanelGuild"));
  Click("RowCompleteBtn");
  Confirm();
  // Both sides have to declare their row complete before the match is made, the local player by a
  // click and bob by a request.
  bob.SendRequest(ReqType::PLAYER_TEAM_ROW_COMPLETE, true);
  ASSERT_TRUE(WaitUntil([&] { return server.Get<GameService>().MatchOf(Me().Id) != nullptr; }, 10));
  // Two players a side were agreed, so 2 x 2 makes 4 seats; the player and bob take two of them
  // and robots the other two.
  EXPECT_EQ(server.Get<GameService>().MatchOf(Me().Id)->seats.size(), 4u) << "robots fill up to what was agreed";
}

TEST_F(GuildLife, IsChallengedByNobodyWhoHasLeftHisOwnGuild) {
  Found();
  OtherClient bob(*this, "bob");
  Founds(bob);
  bob.SendRequest(ReqType::PLAYER_GUILD_CHALLENGE, List<int32_t>{Me().GuildId, 2, 1});
  ASSERT_TRUE(WaitFor("GuildChallengAcceptPanel"));
  // The challenge is already on the player's screen when its sender leaves his guild. Accepting
  // must then fail with a message and leave no half-made team on the server.
  EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_EXIT_GUILD).errCode, 0);
  Click("GuildChallengAcceptPanel/AcceptBtn");
  EXPECT_TRUE(IsTold("join_team_failed"));
  EXPECT_FALSE(server.Get<TeamService>().TeamOf(Me().Id));
}

TEST_F(GuildLife, IsOverOnEachScreenForWhoIsPutOut) {
  OtherClient bob(*this, "bob");
  int32_t id = Founds(bob);
  // Runs one round: join, open the screen in question, be put out, wait until the client knows.
  // The guild is open to all, so the same id can be entered again in the next round.
  auto putOutAt = [&](const std::function<void()>& openScreen) {
    OperPlayerEnterGuild::DoOperation(id, {});
    ASSERT_TRUE(WaitUntil([] { return Me().GuildId > 0; }, 5));
    openScreen();
    EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_KICKOUT_GUILD, Me().Id).errCode, 0);
    ASSERT_TRUE(WaitUntil([] { return Me().GuildId == 0; }, 5));
  };

  putOutAt([&] {
    Click("ChatLine");
    Click("ChatRoomPanel/GuildTab");
    Talk("ChatRoomPanel", bob, ChatChannelManager::GetGuildChannel(id));
  });
  // The tab for the guild goes, but the chat room stays open and must still work for the world
  // channel.
  EXPECT_TRUE(IsGone("GuildTab"));
  Talk("ChatRoomPanel", bob, ChatManager::Instance()->WorldChannel());
  CloseWindow();

  putOutAt([&] {
    Click("FriendsBtn");
    Click("GuildObj");
    ASSERT_TRUE(Reads("FriendsList", "bob"));
  });
  // With the guild's tab gone, the list falls back to the friends, of whom player 101 is one.
  EXPECT_TRUE(IsGone("GuildObj") && Reads("FriendsList", server.GetPlayer(101).Name));
  CloseWindow();

  putOutAt([&] {
    auto& teams = server.Get<TeamService>();
    auto team = teams.Make(14, GameListType::Guild);
    // The two factions put the player and bob on opposite sides of a team that exists because of
    // the guild. Leaving the guild must therefore take him out of it, on the client and on the
    // server.
    teams.AddLeader(team, MeOnServer(), /*faction=*/0);
    teams.AddPlayer(team, server.GetPlayerToChange(bob.id), /*faction=*/1);
    ASSERT_TRUE(WaitFor("TeamPanelGuild"));
  });
  EXPECT_TRUE(IsToasted("team_kicked") && IsGone("TeamPanelGuild"));
  EXPECT_FALSE(server.Get<TeamService>().TeamOf(Me().Id));
}

TEST_F(GuildLife, IsChallengedWhileThePlayerStillLooksAtAResult) {
  Found();
  OtherClient bob(*this, "bob");
  Founds(bob);
  WindowManager::Instance()->CloseAll();
  Click("PlayBtn");
  Click("Slot/Game1");
  Click("StartBtn");
  ASSERT_TRUE(WaitUntil([] { return MeManager::MainGame() && MeManager::MainGame()->Started; }));
  // Ends the match from the server's side, so the result screen is reached without playing.
  server.Get<GameService>().MatchOf(Me().Id)->Finish(0);
  ASSERT_TRUE(WaitForScene("GameComplete"));
  bob.SendRequest(ReqType::PLAYER_GUILD_CHALLENGE, List<int32_t>{Me().GuildId, 2, 1});
  Click("GuildChallengAcceptPanel/AcceptBtn");
  // Accepting has to leave the result scene first, as the team panel belongs to the lobby.
  EXPECT_TRUE(WaitForScene("NewLobby") && WaitFor("TeamPanelGuild"));
}

TEST_F(GuildLife, TheBarOfAWaitingTeamLeadsBackFromAWatchedMatch) {
  auto& teams = server.Get<TeamService>();
  auto team = teams.Make(14, GameListType::Guild);
  teams.AddLeader(team, MeOnServer(), /*faction=*/0);
  teams.AddPlayer(team, server.GetPlayerToChange(LocalServer::kFirstSampleId + 9), /*faction=*/1);
  ASSERT_TRUE(WaitFor("TeamPanelGuild"));
  CloseWindow();
  // After the reconnect the client learns again that he is in a team. The wait gives it time to
  // open the panel wrongly.
  server.DropConnections();
  Wait(5);
  EXPECT_FALSE(IsOpen("TeamPanelGuild")) << "he has closed it";

  OtherMatchClient bob(*this, "bob");
  auto& match = server.Get<GameService>().CreateMatch({.gameClassId = 1, .seats = {{bob.id}}});
  // The match must be under way before it can be watched, so bob really joins it instead of just
  // holding a seat.
  ASSERT_TRUE(bob.JoinMatch() && WaitUntil([&] { return match.phase == sim::Match::Phase::Playing; }));
  OperPlayerEnterLiveGame::DoOperation(match.game->Id, MessageDialogObserve::Popup);
  ASSERT_TRUE(WaitFor("GameObserveUI"));
  Wait(1);
  SavePicture("guild_bar_over_watched_match");
  Click("InGuildTeam/Content");
  // One click on the bar has to do two things: leave the watched match and open the team's panel
  // again in the lobby.
  EXPECT_TRUE(WaitForScene("NewLobby") && WaitFor("TeamPanelGuild"));
}

TEST_F(GuildLife, WhoChallengesReadsThatALostLinkHasEndedIt) {
  OtherClient bob(*this, "bob");
  PlayerInfoPanel::Open(bob.id);
  Click("PlayerInfoPanel/ChallengeBtn");
  Click("SoloChallengePanel/Btn");
  ASSERT_TRUE(WaitFor("InChallenge"));
  // The challenge was still waiting for bob's answer. The drop ends it, so the player must be told
  // and must not be left with a bar for something that is gone.
  server.DropConnections();
  EXPECT_TRUE(IsToasted("challenge_lost"));
  EXPECT_TRUE(IsGone("InChallenge"));
}

TEST_F(GuildLife, EachChallengerGetsAnAnswer) {
  OtherClient bob(*this, "bob"), cat(*this, "cat");
  auto isSolo = List<int32_t>{13, Me().Id, 1};
  EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_CHALLENGE, isSolo).errCode, 0);
  // One open challenge at a time: the second challenger gets an error at once instead of waiting
  // in a queue.
  EXPECT_EQ(cat.SendRequest(ReqType::PLAYER_CHALLENGE, isSolo).errCode, ErrCode::PLAYER_SOLO_CHALLENGE_BUSY);
  Wait(1);
  EXPECT_FALSE(bob.LastPush(MsgType::PLAYER_SOLO_CHALLENGE_REFUSE)) << "The player still reads his challenge.";
  // The test moves the clock instead of waiting. After these 15 seconds silence counts as a
  // refusal, and bob hears of it although the player has clicked nothing.
  clock.Advance(15'000);
  Wait(0.5);
  EXPECT_TRUE(bob.LastPush(MsgType::PLAYER_SOLO_CHALLENGE_REFUSE));

  // Expects bob's PlayerInfoPanel to be open already and leaves it open, so it can be called again
  // after a challenge has ended.
  auto challenge = [&] {
    Click("PlayerInfoPanel/ChallengeBtn");
    Click("SoloChallengePanel/Btn");
    ASSERT_TRUE(WaitFor("InChallenge"));
  };
  PlayerInfoPanel::Open(bob.id);
  challenge();
  // While his challenge is pending, the same button leads to a panel that can take it back.
  Click("PlayerInfoPanel/ChallengeBtn");
  Click("SoloChallengePanel/CancelBtn");
  CloseWindow();
  EXPECT_TRUE(WaitUntil([&] { return bool(bob.LastPush(MsgType::PLAYER_CHALLENGE_CANCELED)); }, 5));
  Wait(0.5);  // Nobody is asked more often.
  challenge();
  // The same rule from the other side: bob lets the time run out and the player is told that he
  // refused.
  clock.Advance(20'000);
  EXPECT_TRUE(IsTold("对方拒绝了你的挑战"));
  challenge();
  EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_CHALLENGE_RESPONSE, Answer(true)).errCode, 0);
  EXPECT_TRUE(WaitForScene("Yard"));
  EXPECT_TRUE(server.Get<GameService>().MatchOf(Me().Id)->order.isHidden);
}

TEST_F(GuildLife, ChallengesThatCrossNeedOneAnswer) {
  OtherClient bob(*this, "bob");
  PlayerInfoPanel::Open(bob.id);
  Click("PlayerInfoPanel/ChallengeBtn");
  Click("SoloChallengePanel/Btn");
  ASSERT_TRUE(WaitFor("InChallenge"));
  EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_CHALLENGE, List<int32_t>{13, Me().Id, 1}).errCode, 0);
  Click("SoloChallengAcceptPanel/AcceptBtn");
  EXPECT_TRUE(WaitForScene("Yard"));
  // The player's own challenge to bob was open as well. Accepting settles both, so bob must hear
  // of an acceptance and not of a cancellation, which would contradict it.
  EXPECT_TRUE(bob.LastPush(MsgType::PLAYER_SOLO_CHALLENGE_ACCEPT));
  EXPECT_FALSE(bob.LastPush(MsgType::PLAYER_CHALLENGE_CANCELED));
}

// Otherwise his answer would take the leader out of the team again, which would end.
TEST_F(GuildLife, WhoGathersForAGuildsChallengeHasNoOtherOneOpen) {
  Found();
  OtherClient bob(*this, "bob"), cat(*this, "cat");
  Founds(bob);
  PlayerInfoPanel::Open(cat.id);
  Click("PlayerInfoPanel/ChallengeBtn");
  Click("SoloChallengePanel/Btn");
  ASSERT_TRUE(WaitFor("InChallenge"));
  bob.SendRequest(ReqType::PLAYER_GUILD_CHALLENGE, List<int32_t>{Me().GuildId, 3, 1});
  Click("GuildChallengAcceptPanel/AcceptBtn");
  ASSERT_TRUE(WaitFor("TeamPanelGuild"));
  EXPECT_TRUE(IsGone("InChallenge"));
  // Accepting the guild's challenge takes back the duel offered to cat. She is told, and if she
  // accepts all the same, the error says that it was canceled.
  EXPECT_TRUE(cat.LastPush(MsgType::PLAYER_CHALLENGE_CANCELED));
  EXPECT_EQ(cat.SendRequest(ReqType::PLAYER_CHALLENGE_RESPONSE, Answer(true)).errCode,
            ErrCode::PLAYER_SOLO_CHALLENGE_CANCELED);
  // Any other team is refused while the guild's team is gathering.
  OperPlayerTeamCreate::DoOperation(1, GameListType::Ranking, -1, -1, 0);
  EXPECT_TRUE(IsTold("PLAYER_IN_GUILD_TEAM"));
  cat.SendRequest(ReqType::PLAYER_CHALLENGE, List<int32_t>{13, Me().Id, 1});
  Click("SoloChallengAcceptPanel/AcceptBtn");
  Wait(0.5);
  // Accepting cat's new challenge must not pull him out either: after the wait he is still in the
  // team with bob.
  EXPECT_TRUE(MeManager::MainTeam() && MeManager::MainTeam()->FindPlayerInfo(bob.id));
}

TEST_F(GuildLife, HeWaitsOnForHisAnswerWhenSomebodyElseTakesAChallengeBack) {
  OtherClient bob(*this, "bob"), cat(*this, "cat");
  PlayerInfoPanel::Open(bob.id);
  Click("PlayerInfoPanel/ChallengeBtn");
  Click("SoloChallengePanel/Btn");
  ASSERT_TRUE(WaitFor("InChallenge"));
  cat.SendRequest(ReqType::PLAYER_CHALLENGE, List<int32_t>{13, Me().Id, 1});
  ASSERT_TRUE(WaitFor("SoloChallengAcceptPanel"));
  cat.SendRequest(ReqType::PLAYER_CANCEL_CHALLENGE);
  EXPECT_TRUE(IsTold("对方取消了对您的挑战"));
  // Two challenges are open in opposite directions. Cat's withdrawal closes the panel that asks
  // about hers and must not touch the bar that waits for bob.
  EXPECT_FALSE(FindVisible("SoloChallengAcceptPanel"));
  EXPECT_TRUE(FindVisible("InChallenge"));
}

TEST_F(GuildLife, AMemberWhoIsBackFromAMatchCanBeInvited) {
  OtherClient bob(*this, "bob");
  OperPlayerEnterGuild::DoOperation(Founds(bob), {});
  ASSERT_TRUE(WaitUntil([] { return Me().GuildId > 0; }, 5));
  // Puts bob into a match without his client taking part; that is enough for the list to show him
  // as playing and to offer no invitation.
  server.Get<GameService>().CreateMatch({.gameClassId = 1, .seats = {{bob.id}}});
  OperPlayerTeamCreate::DoOperation(1, GameListType::Ranking, -1, -1, 0);
  Click("TeamPanel/InviteBtn");
  Click("GuildObj");
  ASSERT_TRUE(Reads("FriendsList", LanguageManager::GetText("game_1") + "..."));
  EXPECT_FALSE(FindVisible("FriendsList/InviteBtn"));
  bob.SendRequest(ReqType::PLAYER_EXIT_GAME);
  // The list stays open throughout, so it has to notice by itself that bob is back; 20 seconds
  // leave room for its next look.
  EXPECT_TRUE(WaitUntil([] { return FindVisible("FriendsList/InviteBtn"); }, 20));
}

TEST_F(GuildLife, TheListOfMembersFollowsWhatTheyDo) {
  OtherClient bob(*this, "bob");
  OperPlayerEnterGuild::DoOperation(Founds(bob), {});
  ASSERT_TRUE(WaitUntil([] { return Me().GuildId > 0; }, 5));
  Text game = LanguageManager::GetText("game_1") + "...";
  // Looks for a label with exactly the text that marks a member as playing, anywhere in the grid.
  auto isTold = [&] {
    auto labels = FindVisible("MemberGrid")->GetAll<Label>();
    return std::ranges::find(labels, game, [](auto* label) { return label->text; }) != labels.end();
  };
  Click("GuildBtn");
  Click("MemberList");
  ASSERT_TRUE(Reads("MemberGrid", "bob"));
  server.Get<GameService>().CreateMatch({.gameClassId = 1, .seats = {{bob.id}}});
  EXPECT_TRUE(WaitUntil(isTold, 21));
  CloseWindow();

  bob.SendRequest(ReqType::PLAYER_EXIT_GAME);
  // Changed on the client alone. If the row showed the kept card, it would still carry the old
  // name; the player's own row must come from his live data.
  Me().Name = "Zoe";
  clock.Advance(16'000);  // The members' cards are still kept.
  Click("GuildBtn");
  Click("MemberList");
  ASSERT_TRUE(Reads("MemberGrid", "bob"));
  // Bob's match is over, so what he is doing must be asked anew even while his card is reused.
  EXPECT_FALSE(isTold());
  EXPECT_TRUE(Reads("MemberGrid", "Zoe"));
}

TEST_F(GuildLife, WhoIsBusyNeitherChallengesNorIsChallenged) {
  OtherClient bob(*this, "bob"), cat(*this, "cat");
  auto isSolo = List<int32_t>{13, Me().Id, 1};
  bob.SendRequest(ReqType::PLAYER_CHALLENGE, isSolo);
  ASSERT_TRUE(WaitFor("SoloChallengAcceptPanel"));
  auto start = New<PlayerStartGameRequest>();
  start->GameClassId = 1;
  // Starting a game withdraws bob's open challenge. The player's panel closes with a message, and
  // bob gets the push for an acceptance, though nobody accepted.
  bob.SendRequest(ReqType::PLAYER_START_GAME, start);
  EXPECT_TRUE(IsTold("对方取消了对您的挑战"));
  EXPECT_FALSE(FindVisible("SoloChallengAcceptPanel"));
  EXPECT_TRUE(WaitUntil([&] { return bool(bob.LastPush(MsgType::PLAYER_SOLO_CHALLENGE_ACCEPT)); }, 5))
      << "his bar goes";
  EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_CHALLENGE, isSolo).errCode, ErrCode::PLAYER_IN_GAME);

  bob.SendRequest(ReqType::PLAYER_EXIT_GAME);
  Wait(0.5);  // Nobody is asked more often.
  bob.SendRequest(ReqType::PLAYER_CHALLENGE, isSolo);
  cat.SendRequest(ReqType::PLAYER_COMPETITION_SIGN_UP, List<int32_t>{100, 0});
  EXPECT_EQ(cat.SendRequest(ReqType::PLAYER_CHALLENGE, isSolo).errCode, ErrCode::PLAYER_IN_COMPETITION);
  // Succeeds because bob's second challenge is still open: cat's failed attempt in between has not
  // replaced it.
  EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_CANCEL_CHALLENGE).errCode, 0);
  EXPECT_TRUE(IsTold("对方取消了对您的挑战"));
  EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_CHALLENGE, List<int32_t>{13, cat.id, 1}).errCode,
            ErrCode::TARGET_PLAYER_IN_COMPETITION);

  Found();
  int32_t id = Founds(bob);
  // Bob's personal wish not to be challenged also holds for the guild he leads, as the player's
  // attempt then shows.
  bob.SendRequest(ReqType::PLAYER_REFUSE_CHALLENGE, true);
  OperPlayerGetGuild::DoOperation(id, GuildPanel::Open);
  Click("GuildPanel/ChallengeBtn");
  Click("GuildChallengePanel/Btn");
  EXPECT_TRUE(IsTold("PLAYER_GUILD_CHALLENGE_REFUSE"));
}

TEST_F(GuildLife, WhoIsBannedAfterHisChallengeGetsNoDuel) {
  OtherClient bob(*this, "bob"), cat(*this, "cat");
  EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_CHALLENGE, List<int32_t>{13, cat.id, 1}).errCode, 0);
  // Sets the end of the ban in the future, after the challenge was let through. So the check must
  // be made again when cat accepts, and no match may come of it.
  server.GetPlayerToChange(bob.id).CreditScoreUnbanTime = LocalServer::Now() + 600'000;
  auto accept = Answer(true);
  // Answer() names the local player, who has no part in this duel; cat answers bob.
  accept->Val = bob.id;
  EXPECT_EQ(cat.SendRequest(ReqType::PLAYER_CHALLENGE_RESPONSE, accept).errCode,
            ErrCode::PLAYER_SOLO_CHALLENGE_BAN_GAME);
  EXPECT_FALSE(server.Get<GameService>().MatchOf(bob.id));
}

TEST_F(GuildLife, WhatHasEndedLeavesNothingBehind) {
  OtherClient bob(*this, "bob");
  Founds(bob);
  bob.SendRequest(ReqType::PLAYER_GUILD_INVITE, Me().Id);
  Click("GuildBtn");
  Click("InvitationsBtn");
  ASSERT_TRUE(WaitFor("AgreeBtn"));
  // Bob is the sole member, so the guild ends with his leaving while the invitation is still on
  // screen. Agreeing then fails, and the dead invitation must vanish from the data and from the
  // list.
  bob.SendRequest(ReqType::PLAYER_EXIT_GUILD);
  Click("AgreeBtn");
  EXPECT_TRUE(IsTold("GUILD_NOT_EXIST"));
  EXPECT_TRUE(Me().GuildInviteList.empty() && IsGone("AgreeBtn"));

  constexpr int32_t kAsks = 1002;  // it is led by a sample player, who answers after a moment
  EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_ENTER_GUILD, kAsks).errCode, 0);
  int32_t id = Founds(bob);  // the name is free again
  Wait(3);
  // Bob founded his own guild before his application was answered. The wait outlasts the answer,
  // and the empty list shows that founding has withdrawn it.
  EXPECT_TRUE(
      bob.SendRequest(ReqType::PLAYER_GET_GUILD, kAsks).data.To<SeriResponse>().myVal.To<Guild>().Applicants.empty());

  bob.SendRequest(ReqType::PLAYER_GUILD_INVITE, Me().Id);
  Click("GuildInvitePanel/ItemPrefab");
  Click("GuildPanel/JoinBtn");
  ASSERT_TRUE(WaitFor("GuildPanel/Hall"));
  EXPECT_EQ(Me().GuildId, id);
  server.DropConnections();
  // Written straight into the server's data while the link is down, so no push tells him; he has
  // to learn it from the reconnect.
  MeOnServer().GuildId = 0;  // he is put out meanwhile
  EXPECT_TRUE(WaitUntil([] { return Me().GuildId == 0; }, 20) && IsGone("GuildPanel"));
  EXPECT_FALSE(IsOpen("GuildInvitePanel"));
}

TEST_F(GuildLife, APlayerHasNoMoreThanTwentyInvitations) {
  OtherClient bob(*this, "bob"), cat(*this, "cat");
  auto& founder = server.GetPlayerToChange(bob.id);
  // Founding costs 2000 and 21 guilds are founded, 42,000 in all, so money cannot be what stops
  // the loop.
  founder.ItemDict[PlayerItemType::Money] = 1'000'000;
  for (int n = 0; n <= 20; ++n) {
    Founds(bob, GuildJoinLimitType::Open, Format("Rivals{0}", n));
    int32_t error = bob.SendRequest(ReqType::PLAYER_GUILD_INVITE, cat.id).errCode;
    // The first 20 invitations, n from 0 to 19, come from different guilds and are accepted; the
    // one for n = 20 would be the 21st.
    EXPECT_EQ(error, n < 20 ? 0 : ErrCode::GUILD_INVITE_COUNT_MAX);
    founder.GuildId = 0;  // He can found the next one, and this one goes on.
  }
}

TEST_F(GuildLife, AFullGuildKeepsWhoAppliesAndAnyAnswerEndsAnInvitation) {
  OtherClient bob(*this, "bob"), cat(*this, "cat");
  int32_t id = Founds(bob, GuildJoinLimitType::Invite);
  auto& guild = *GuildOf(server, server.GetPlayerToChange(bob.id));
  // Cat holds an invitation and an application to the same guild at once. The rest of the test
  // follows what becomes of both.
  bob.SendRequest(ReqType::PLAYER_GUILD_INVITE, cat.id);
  cat.SendRequest(ReqType::PLAYER_ENTER_GUILD, id);
  // Changes the count without adding members, which is enough for the check on admission.
  guild.MemberCount = Guild::kMaxMembers;
  EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_ALLOW_ENTER_GUILD, cat.id).errCode, ErrCode::GUILD_MEMBER_COUNT_MAX);
  guild.MemberCount = 1;
  // The same request now succeeds without a new application, so the failed attempt has kept the
  // old one.
  EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_ALLOW_ENTER_GUILD, cat.id).errCode, 0);

  auto refusal = New<IntBoolRequest>();
  // ValB keeps its default, which makes this a refusal. Cat has joined meanwhile, yet the answer
  // is still taken and her list of invitations ends up empty.
  refusal->Val = id;
  EXPECT_EQ(cat.SendRequest(ReqType::PLAYER_GUILD_INVITE_RESPONSE, refusal).errCode, 0);
  EXPECT_TRUE(cat.LastPush(MsgType::PLAYER_GUILD_INVITE_UPDATE).To<IntListMsg>().ValList.empty());
}

TEST_F(GuildLife, AWindowForWaitingEndsWithTheTimeForAnAnswer) {
  auto shape =
      ReadTemplate(Json::Parse(R"({"name": "Waiting", "PopupWindow": {}, "SoloChallengWaitPanel": {}})"), "wait");
  // Hands out the window built above for any name asked for, since no resource exists under this
  // one. The usual loader must be back before the message at the end, which needs its real window.
  WindowManager::SetLoadAssetDelegate([&](std::string_view) { return shape.get(); });
  WindowManager::Instance()->Popup("Waiting");
  WindowManager::SetLoadAssetDelegate(WindowManager::LoadAssetFromResource);
  Wait(15);
  EXPECT_TRUE(FindVisible("Waiting"));
  // The order counts: waiting for the message gives the window the time to run out, and only then
  // is it checked to be gone. At 15 seconds it was still open.
  EXPECT_TRUE(IsTold("对方拒绝了你的挑战") && !FindVisible("Waiting"));
}

}  // namespace
