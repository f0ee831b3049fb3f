#include "battle/match/lobby_manager.h"
#include "guilds/competition.h"
#include "guilds/screens/guild_screens.h"
#include "server/game/game_service.h"
#include "server/game/match.h"
#include "social/chat.h"
#include "social/screens/player_card.h"
#include "support/client.h"

namespace {

struct GuildLife : ClientTest {
  void SetUp() override { ASSERT_TRUE(EntersLobby()); }
  void Found() {
    Click("GuildBtn");
    ASSERT_TRUE(Sees("GuildInitPanel/LimitType"));
    Snap("guilds");
    Click("GuildInitPanel/CreateBtn");
    ASSERT_TRUE(Sees("GuildNameInput"));
    Seen("GuildNameInput")->Get<InputField>()->SetText("Rollers");
    Wait(0.3);
    Snap("found");
    Click("CreateGuildPanel/CreateBtn");
    Click("ConfirmDialog/ConfirmBtn");
    ASSERT_TRUE(Sees("GuildPanel"));
  }
  static auto Answer(bool accept) {
    auto request = New<IntBoolRequest>();
    request->Val = Me().Id, request->ValB = accept;
    return request;
  }
};

TEST_F(GuildLife, IsFoundedJoinedAndHandedOver) {
  int32_t money = Me().Money();
  Found();
  EXPECT_EQ(Me().Money(), money - 2000);
  Visitor bob(*this, "bob");
  server.GetPlayer(bob.id).Name = "Bob";
  ASSERT_EQ(bob.Ask(ReqType::PLAYER_ENTER_GUILD, Me().GuildId).errCode, 0);
  Seen("ChatSender/InputField")->Get<InputField>()->SetText("welcome");
  Click("ChatSender/SendBtn");
  ASSERT_TRUE(Until([] { return TextOf("Hall/ContentText") == "welcome"; }, 5));
  EXPECT_TRUE(bob.LastPush(MsgType::CHAT_MESSAGE_ADD));
  Snap("hall");
  Wait(2);
  Click("ApplicantList");
  Click("PassBtn");
  Click("MemberList");
  ASSERT_TRUE(Until([] { return Seen("MemberGrid")->GetAll<PlayerRow>().size() == 3; }, 5));
  for (auto* row : Seen("MemberGrid")->GetAll<PlayerRow>())
    if (row->myPlayerInfo->Id == bob.id) Click(*row->node);
  Snap("members");
  Click(*Seen("MenuContent")->GetAll<Button>().at(2)->node);
  Wait(5.5);
  Snap("transfer");
  Click("GuildCaptainTransferPanel/ConfirmBtn");
  ASSERT_TRUE(Until([&] { return MeManager::MainGuild()->IsCaptain(bob.id); }, 5));
  EXPECT_FALSE(Seen("EditBtn"));
  bob.Ask(ReqType::PLAYER_KICKOUT_GUILD, Me().Id);
  EXPECT_TRUE(Until([] { return !Seen("GuildPanel") && Me().GuildId == 0; }, 5));
}

TEST_F(GuildLife, ChallengesAnotherGuild) {
  Found();
  OperPlayerGetGuild::DoOperation(1001, GuildPanel::Open);
  Click("GuildPanel/ChallengeBtn");
  Wait(0.3);
  Snap("challenge");
  Click("GuildChallengePanel/Btn");
  ASSERT_TRUE(Sees("InGuildChallenge"));
  ASSERT_TRUE(Sees("TeamPanelGuild"));
  Wait(1);
  Snap("guild_team");
  EXPECT_TRUE(Seen("InGuildTeam") && !Seen("InGuildChallenge"));
}

TEST_F(GuildLife, EachChallengerGetsAnAnswer) {
  Visitor bob(*this, "bob"), cat(*this, "cat");
  for (auto* visitor : {&bob, &cat}) visitor->Ask(ReqType::PLAYER_CHALLENGE, List<int32_t>{13, Me().Id, 1});
  Wait(1);
  Snap("challenged");
  EXPECT_TRUE(bob.LastPush(MsgType::PLAYER_SOLO_CHALLENGE_REFUSE));
  EXPECT_FALSE(cat.LastPush(MsgType::PLAYER_SOLO_CHALLENGE_REFUSE));
  Wait(16);
  EXPECT_TRUE(cat.LastPush(MsgType::PLAYER_SOLO_CHALLENGE_REFUSE));

  PlayerInfoPanel::Open(bob.id);
  Click("PlayerInfoPanel/ChallengeBtn");
  Click("SoloChallengePanel/Btn");
  ASSERT_TRUE(Sees("InChallenge"));
  EXPECT_EQ(bob.Ask(ReqType::PLAYER_CHALLENGE_RESPONSE, Answer(true)).errCode, 0);
  EXPECT_TRUE(Enters("Yard"));
}

struct Tournaments : ClientTest {
  void SignUp(std::string_view cup) {
    ASSERT_TRUE(EntersLobby());
    Click("TournamentBtn");
    Wait(1);
    Snap("cups");
    Click(std::string(cup) + "/Btn");
    Click("RuleBtn");
    Wait(0.4);
    Snap("rules");
    CloseWindow();
    Click("SignUpBtn");
    ASSERT_TRUE(Sees("CancelSignUpBtn"));
    Wait(1);
    Snap("prepare");
    clock.Advance(30'000);
    ASSERT_TRUE(Sees("CompetitionGroupPanel/TeamUI"));
    Wait(1);
    Snap("bracket");
  }
};

TEST_F(Tournaments, RunFromTheSignUpToTheReward) {
  SignUp("Cup100");
  int32_t diamonds = Me().Diamond();
  for (int round = 0; round < 3; ++round) {
    clock.Advance(20'000);
    ASSERT_TRUE(Enters("Garden"));
    ASSERT_TRUE(Until([] { return MeManager::MainGame()->Started; }));
    server.Get<GameService>().MatchOf(Me().Id)->Finish(0);
    ASSERT_TRUE(Enters("GameComplete"));
    LobbyManager::ExitToLobby();
    ASSERT_TRUE(Sees("CompetitionWinPanel"));
    Wait(0.3);
    Snap("win");
    Click("CompetitionWinPanel/OkBtn");
    if (round == 1) Snap("bracket2");
  }
  Click("CompetitionRewardPanel/OkBtn");
  EXPECT_TRUE(Sees("MultipleCollectionRewardDialog"));
  EXPECT_EQ(Me().Diamond(), diamonds + 100);
  EXPECT_EQ(Me().CompetitionData->BestDict.at(100)->NodeLevel, 0);
}

TEST_F(Tournaments, CanBeGivenUp) {
  SignUp("Cup200");
  Click("IndexBtn");
  ASSERT_TRUE(Sees("SelfObj"));
  Snap("groups");
  Click("GameBtn");
  Click("TeamUI/ExitBtn");
  ASSERT_TRUE(Sees("VoteState"));
  Wait(0.4);
  Snap("vote");
  ASSERT_TRUE(Sees("CompetitionLosePanel"));
  EXPECT_FALSE(Seen("CompetitionGroupPanel"));
}

}  // namespace
