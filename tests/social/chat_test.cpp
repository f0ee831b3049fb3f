// The chat and the mail, by clicks from the lobby.

#include "social/chat.h"

#include "device/device_manager.h"
#include "engine/input.h"
#include "engine/template.h"
#include "fixture.h"
#include "guilds/guild_requests.h"
#include "guilds/screens/guild_screens.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "server/guilds.h"
#include "server/mail.h"
#include "server/teams.h"
#include "social/mail.h"
#include "social/screens/player_card.h"
#include "teams/team_requests.h"
#include "ui/lists/free_size_scroll_rect.h"
#include "ui/windows/broadcast_manager.h"

namespace {

// The helpers of these tests push lines straight from the server and click on lines that are
// shown, so many tests here need no second client to have something in the chat.
struct Chat : SocialTest {
  void SetUp() override {
    SocialTest::SetUp();
    // Tests name world channel 1 by its number, as in Say(1, ...) and GetMessages(1), so they may
    // begin only once the client stands in it.
    ASSERT_TRUE(WaitUntil([] { return ChatManager::Instance()->WorldChannel() == 1; }, 5));
  }
  // Puts the lines into one batch, as if sample player 101 had said them, and has the server push
  // it to this client. No request for sending is made. With times = 1 the batch holds one line,
  // with 0 it is pushed empty.
  void Say(uint32_t channel, const Text& content, int times = 1) {
    auto batch = New<ChatAddMessageMsg>();
    batch->ChannelID = channel;
    while (times-- > 0) {
      auto& line = *batch->MessageList.emplace_back(New<ChatMessageInfo>());
      line.PlayerId = 101;
      line.Name = line.Icon = server.GetPlayer(101).Name;
      line.Content = content;
      line.ChannelId = ChatChannelManager::GMChannel;  // which a line can't claim for itself
    }
    server.PushTo(Me().Id, MsgType::CHAT_MESSAGE_ADD, batch);
    // The push is taken in during the frames that follow, so a caller can look at the list right
    // after Say.
    Wait(0.2);
  }
  // Clicks on the parent of the label, as the label itself is just the text. Reads waits for the
  // line but is content with a part of a text, while the loop wants the whole of it. A line that
  // merely contains the text therefore ends in FAIL.
  void ClickLine(std::string_view text) {
    ASSERT_TRUE(Reads("ChatRoomPanel", text));
    for (auto* label : FindVisible("ChatRoomPanel")->GetAll<Label>())
      if (label->text == text) return Click(*label->node->Parent());
    FAIL() << text;
  }
};

TEST_F(Chat, GoesOnInTheWorldOnOneLineAtATimeAndInATeam) {
  // Bob has to be connected before the first line is said, since Talk looks for that line among
  // the pushes he has got.
  OtherClient bob(*this, "bob");
  Click("ChatLine");
  Talk("ChatRoomPanel", bob, 1);
  EXPECT_TRUE(FindVisible("SendCountdownUI"));
  Click("ChannelList/Button");
  ASSERT_TRUE(WaitFor("ChannelList/Unit"));
  // Going back closes the list of channels and leaves the chat room beneath it open.
  PressBack();
  Wait(0.2);
  EXPECT_TRUE(FindVisible("ChatRoomPanel") && !FindVisible("ChannelList/Unit"));
  Click("ChannelList/Button");
  ASSERT_TRUE(WaitFor("ChannelList/Unit"));
  // Index 1 is the second button of the grid, which leads to world channel 2.
  Click(*FindVisible("ChannelList/Grid")->GetAll<Button>().at(1)->node);
  ASSERT_TRUE(WaitUntil([] { return ChatManager::Instance()->WorldChannel() == 2; }, 5));
  // The lines of a channel are dropped when the player leaves it.
  EXPECT_TRUE(ChatManager::Instance()->GetMessages(1).empty());
  // Nothing has been said in channel 2 yet, so this is the cool-down from the line in channel 1.
  // Changing the channel doesn't shorten it.
  EXPECT_GT(ChatManager::Instance()->CooldownLeftTime(2), 25);
  Type("SendArea/InputField", "so soon?");
  Click("SendArea/SendBtn");
  EXPECT_TRUE(IsTold("PLAYER_MESSAGE_COOL_DOWN"));
  // A moment on the server's clock in milliseconds, here one hour ahead. It is set on the server's
  // record, so the refusal and its reason have to reach the player from there.
  MeOnServer().BlockChatTime = LocalServer::Now() + 3'600'000;
  MeOnServer().BlockChatReason = "spam";
  Type("SendArea/InputField", "me again");
  Click("SendArea/SendBtn");
  EXPECT_TRUE(Reads("Windows", "spam"));
  // The ban ends before the part with the team, in which the player has to send again.
  MeOnServer().BlockChatTime = 0;
  WindowManager::Instance()->CloseAll();

  OperPlayerTeamCreate::DoOperation(1, GameListType::Ranking, -1, -1, 0);
  Click("TeamPanel/ChatBtn");
  auto& teams = server.Get<TeamService>();
  // Bob joins on the server's side, without an invitation. He must be in the team before Talk, or
  // the push to its channel wouldn't reach him.
  teams.AddPlayer(teams.TeamOf(Me().Id), server.GetPlayerToChange(bob.id));
  // The number of a team's channel is computed from the team's id, so bob's answer can name it
  // without asking the server.
  Talk("ChatRoomPanel", bob, ChatChannelManager::GetTeamChannel(MeManager::MainTeam()->Id));
  EXPECT_TRUE(Reads("ChatMonitorPanel", "pong"));
}

// The reply to the first line is held back. During that time a second click mustn't send the line
// again, and the reply mustn't wipe out what has been typed since.
TEST_F(Chat, ALineIsSentOnceAndWhatIsTypedMeanwhileStays) {
  OperPlayerTeamCreate::DoOperation(1, GameListType::Ranking, -1, -1, 0);
  Click("TeamPanel/ChatBtn");
  Type("SendArea/InputField", "ping");
  server.MisbehaveOnce(ReqType::PLAYER_CHAT_ADD_MESSAGE, ServerFront::Late);
  // Both clicks go to the button itself with no frame between them, so the second one comes while
  // the first request is under way.
  for (int twice = 0; twice < 2; ++twice) FindVisible("SendArea/SendBtn")->Get<Button>()->Click();
  Wait(0.3);
  EXPECT_EQ(std::ranges::count(server.receivedRequests, ReqType::PLAYER_CHAT_ADD_MESSAGE), 1);
  // The new text begins with the line that was sent. A reply that cleared the field, or cut the
  // sent part off, would show in the last check.
  Type("SendArea/InputField", "ping pong");
  server.MisbehaveOnce(ReqType::PLAYER_CHAT_ADD_MESSAGE, ServerFront::None);
  // The reply to "ping" comes only now, with the new text already in the field.
  server.SendHeldBack();
  Wait(0.5);
  EXPECT_EQ(FindVisible("SendArea/InputField")->Get<InputField>()->GetText(), "ping pong");
}

TEST_F(Chat, WhoHasScrolledBackStaysThereAndCanReachWhatHasCome) {
  Click("ChatLine");
  Say(1, "old", 95);
  auto& list = *FindVisible("Chat/ScrollRect")->Get<FreeSizeScrollRect>();
  // Moves the finger over ten frames, centred on the list. For up = 400 it goes from 200 below the
  // middle to 200 above it, 40 in each frame. A positive value brings later lines into view, a
  // negative one earlier lines.
  auto drag = [&](float up) {
    Vector2 at = CenterOf(*list.node) - Vector2{0, up / 2};
    Input::Press(at);
    Step();
    for (int i = 1; i <= 10; ++i) {
      Input::Move(at + Vector2{0, up * static_cast<float>(i) / 10});
      Step();
    }
    // The finger rests before it lifts, so the drag ends at a standstill and not as a flick.
    Wait(0.3);
    Input::Release();
    Wait(0.5);
  };
  drag(-400);
  drag(-400);
  // If the last line were still in view, the list could follow the new ones, and the checks below
  // would say nothing about a reader who has scrolled back.
  ASSERT_FALSE(list.IsLastVisible());
  Say(1, "new", 4);
  // Say has pushed 95 + 4 = 99 lines, so at least one of the 100 entries isn't from here.
  EXPECT_EQ(list.Count(), 100);
  EXPECT_FALSE(list.IsLastVisible());
  // The two drags back came to 800. Four drags of 400 make 1600, which takes that back and leaves
  // 800 for the lines that have come since.
  for (int i = 0; i < 4; ++i) drag(400);
  EXPECT_TRUE(Reads("ChatRoomPanel", "new"));
}

TEST_F(Chat, OthersAnswerInTheLanguageOfWhatWasSaid) {
  Click("ChatLine");
  // In UTF-8 the bytes E5 and E6 lead the characters from U+5000 to U+6FFF, among them many common
  // Chinese ones. One such character is enough: 来 is E6 9D A5. English text in ASCII has neither
  // byte.
  auto isChinese = [](const Text& line) { return line.find_first_of("\xE5\xE6") != Text::npos; };
  for (auto said : {"来玩吗？", "who plays?"}) {
    Type("SendArea/InputField", said);
    Click("SendArea/SendBtn");
    // What the player said has to be the last but one line, so that the last one is the answer to
    // it. The check of the size comes first because size() - 2 would wrap around with fewer than
    // two lines.
    ASSERT_TRUE(WaitUntil(
        [&] {
          auto& lines = ChatManager::Instance()->GetMessages(1);
          return lines.size() > 1 && lines[lines.size() - 2]->Content == said;
        },
        5));
    EXPECT_EQ(isChinese(ChatManager::Instance()->GetMessages(1).back()->Content), isChinese(said)) << said;
    Wait(12);  // until the channel takes the next line
  }
}

// Sample players keep to the same rules as others.
TEST_F(Chat, WhoIsAwayOrBlockedDoesNotAnswer) {
  // Three sample players with ids in a row: the first answers, the second is away, and bob blocks
  // the third.
  constexpr int32_t kBen = LocalServer::kFirstSampleId;
  constexpr int32_t kAway = kBen + 1;
  constexpr int32_t kBlocked = kBen + 2;
  OtherClient bob(*this, "bob");
  EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_SHIELD, kBlocked).errCode, 0);
  for (int32_t id : {kBen, kAway, kBlocked}) {
    auto whisper = Whisper("hello");
    // In this request Sender holds the one who is to get the line, not the one who writes it.
    whisper->Sender = id;
    // Sending succeeds for all three. Bob isn't told that somebody is away or blocked, he just
    // gets no answer.
    EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_CHAT_PRIVATE_SEND, whisper).errCode, 0);
    clock.Advance(500);  // Nobody may write faster.
  }
  Wait(3);
  // Ben was written to first. If one of the other two answered after him, that line would take the
  // place of his as the last push.
  EXPECT_EQ(bob.LastPush(MsgType::PLAYER_PRIVATE_CHAT_RECIEVE).To<PlayerChatPrivateRecieveMsg>().Info->From, kBen);
}

TEST_F(Chat, TheSystemsLinesOpenLinksAndShare) {
  // Stands for a phone that has the app installed and is otherwise like the Linux device.
  struct Phone : DeviceManagerLinux {
    bool WXAppInstalled() override { return true; }
  };
  DeviceManager::Replace(std::make_unique<Phone>());
  Click("ChatLine");
  Click("GMTab");
  for (auto* line : {"[2:file:///etc/passwd]file", "[3:x, to friends]tell", "for others#9999", "a#b#c"})
    Say(ChatChannelManager::GMChannel, line);
  // Four lines are pushed and three are kept. Both lines with brackets are clicked below, so the
  // one left out is one of the two with a #.
  EXPECT_EQ(ChatManager::Instance()->GetMessages(ChatChannelManager::GMChannel).size(), 3u);
  // The player can read the system's channel but not write in it.
  EXPECT_FALSE(FindVisible("SendArea"));
  // The click on the link mustn't open a local file. It logs one error instead, which has to be
  // announced before it happens.
  ExpectError("can't be shown: file:");
  ClickLine("file");
  EXPECT_EQ(logged.Errors().size(), 1u);
  // The shown text joins the content "tell" and the second parameter, " to friends", whose leading
  // blank is kept.
  ClickLine("tell to friends");
  EXPECT_TRUE(WaitFor("SharePanel"));
  // The manager is shared by the whole program, so the phone is taken away before other tests run.
  DeviceManager::Replace(nullptr);
}

TEST_F(Chat, HostileTextIsShownAsItIsAndKeptShortEverywhere) {
  // One text with a size tag, a link command, two bad bytes and 10,000 letters. FF occurs nowhere
  // in UTF-8, and C3 opens a character of two bytes but is followed by a W.
  const Text hostile = "<size=900>[2:file:///etc/passwd]\xFF\xC3" + std::string(10'000, 'W');
  // Waits until the text is shown in that place, so that the checks don't run over a window that
  // is still loading. They then cover the labels of the whole world, whatever window these belong
  // to.
  auto look = [&](std::string_view place) {
    EXPECT_TRUE(Reads(place, "size=900")) << place;
    for (auto* label : World::FindComponents<Label>(true)) {
      EXPECT_LT(label->text.size(), 4100u) << place << ' ' << label->node->name;
      EXPECT_EQ(label->text.find('\xFF'), Text::npos) << place << ' ' << label->node->name;
      // The tag may stand in a label that shows its text as it is. It mustn't reach one that reads
      // markup, where it would change the size.
      EXPECT_FALSE(label->markup && label->text.find("<size=900") != Text::npos) << place << ' ' << label->node->name;
    }
  };
  auto leave = [&](std::string_view place) {
    look(place);
    WindowManager::Instance()->CloseAll();
  };
  OtherClient bob(*this, "bob");
  // The names are cut to 5000 bytes, which is still more than the 4100 that look allows, so a
  // label that shows one has to shorten it.
  for (auto& [id, player] : server.Players())
    if (id != Me().Id) server.GetPlayerToChange(id).Name = hostile.substr(0, 5000);  // a message holds 64 KB
  // Player 106 is also the one whose card is opened below, and his guild is the one the player
  // joins.
  auto guild = GuildOf(server, server.GetPlayerToChange(106));
  guild->Name = guild->Notice = guild->Icon = hostile;

  Say(1, hostile);
  look("ChatLine");
  Click("ChatLine");
  // Each of the two bad bytes has become a question mark. The tag and the brackets stay as they
  // were written, because this line comes from a player.
  EXPECT_TRUE(Reads("ChatRoomPanel", "<size=900>[2:file:///etc/passwd]??"));
  server.Get<MailService>().Send(Me().Id, MailSender::Gift, hostile, hostile);
  Click("MailObj");
  look("Mail");
  Click("Mail/Plain");
  leave("MailDetailPanel");

  auto whisper = New<PlayerChatPrivateRecieveMsg>();
  (whisper->Info = New<PlayerChatPrivateChatInfo>())->From = 101;
  whisper->Info->Content = hostile;
  server.PushTo(Me().Id, MsgType::PLAYER_PRIVATE_CHAT_RECIEVE, whisper);
  Click("FriendsBtn");
  look("FriendsList");
  Click(*FindVisible("FriendsList")->GetBelow<PlayerRow>()->node);
  look("Talks/ContentText");
  Click("NearBtn");
  leave("NearListPanel");

  PlayerInfoPanel::Open(106);
  look("PlayerInfoPanel");
  Click("PlayerInfoPanel/GiveBtn");
  look("SendGiftPanel");
  // This closes the top window and leaves the card open for its next button, whereas leave closes
  // everything.
  CloseWindow();
  Click("PlayerInfoPanel/ChallengeBtn");
  look("SoloChallengePanel");
  CloseWindow();
  Click("PlayerInfoPanel/AccusationBtn");
  Click("ChatDirty");
  Click("SubmitBtn");
  look("AccusationResultPanel");
  CloseWindow();
  Click("PlayerInfoPanel/DetailBtn");
  Click("AboutTab");
  leave("StrangerDetailPanel");
  // Bob has the hostile name too, so his challenge carries it into the window that asks the
  // player.
  bob.SendRequest(ReqType::PLAYER_CHALLENGE, List<int32_t>{13, Me().Id, 1});
  leave("SoloChallengAcceptPanel");

  Click("GuildBtn");
  look("GuildInitPanel");
  OperPlayerGetGuild::DoOperation(guild->Id, GuildPanel::Open);
  look("MemberGrid");
  Click("GuildPanel/JoinBtn");
  ASSERT_TRUE(WaitFor("Hall"));
  Wait(0.3);
  // The line goes to the guild's channel, which is why it waits until the player has joined and
  // the hall is there.
  Say(ChatChannelManager::GetGuildChannel(guild->Id), hostile);
  leave("Hall");
  Click("TournamentBtn");
  look("Champions");
  Click("TopBtn");
  leave("CompetitionTop");
}

TEST_F(Chat, NoticesComeOneAtATimeAlsoAfterTheyWereHidden) {
  auto& panel = *FindVisible("SystemMsgPanel");
  // The panel is switched off and on before the first notice, so that the rest shows it still
  // works afterwards.
  panel.SetActive(false);
  panel.SetActive(true);
  BroadcastManager::SystemMsg("first");
  BroadcastManager::SystemMsg("second");
  BroadcastManager::GameMsg("goal");
  // This is read without waiting: messages of the game have a panel of their own and don't queue
  // behind the system's notices.
  EXPECT_EQ(TextOf("GameMsgPanel/MsgText"), "goal");
  ASSERT_TRUE(WaitFor("SystemMsgPanel/MsgText"));
  EXPECT_EQ(TextOf("SystemMsgPanel/MsgText"), "second");
  // The text of either panel has this name, so the wait ends when neither shows one.
  EXPECT_TRUE(IsGone("MsgText"));
}

TEST_F(Chat, PiecesForOtherTemplatesWork) {
  // A small template of its own gives the components what they need. The path ".." makes the root
  // the panel that the button "Hide" closes.
  auto shape = ReadTemplate(Json::Parse(R"({"name": "Pieces", "PageUI": {}, "children": [
    {"name": "Hide", "Button": {}, "HideChatRoomBtn": {"myChatRoomPanel": ".."}},
    {"name": "Box", "ChooseSexBox": {}, "children": [{"name": "Female", "Button": {}}, {"name": "Male", "Button": {}}, {"name": "CloseBtn", "Button": {}}]}]})"),
                            "pieces");
  Me().Gender = GenderType::Female;
  auto& pieces = *shape->Copy();
  pieces.SetActive(true);
  // The template has no pages, so these messages have nothing to turn to and must pass without
  // effect.
  pieces.Send("NextPage");
  pieces.Send("PrevPage");
  // The box doesn't offer the gender that the player has already.
  EXPECT_FALSE(FindVisible("Pieces/Female"));
  FindVisible("Pieces/Male")->Get<Button>()->Click();
  EXPECT_TRUE(WaitUntil([] { return Me().Gender == GenderType::Male && !FindVisible("Pieces/Box"); }, 5));
  FindVisible("Pieces/Hide")->Get<Button>()->Click();
  EXPECT_FALSE(FindVisible("Pieces"));
}

// ---- mail

constexpr int32_t kGold = 100;  // in the welcome mail

// The parameter is the way in which the reply to the first request goes astray.
struct Mailbox : SocialTest, testing::WithParamInterface<ServerFront::Fault> {};

// The player asks for the reward once, gets no reply in time and asks twice more. The gold must be
// added once on the server and once on the client.
TEST_P(Mailbox, RewardsAreBookedOnceHoweverOftenTheyAreAskedFor) {
  ExpectError("");  // of the broken link
  Click("MailBtn");
  ASSERT_TRUE(WaitFor("WithItems/GetBtn"));
  int32_t money = Me().Money();
  int64_t id = MailUtils::GetMails(Me())[0]->Id;
  // CutOff is made of two parts: the reply goes missing here, and the link is dropped further
  // down.
  server.MisbehaveOnce(ReqType::PLAYER_OPERATE_MAIL,
                       GetParam() == ServerFront::Late ? GetParam() : ServerFront::Missing);
  Click("WithItems/GetBtn");
  ASSERT_TRUE(WaitUntil([&] { return MeOnServer().Money() == money + kGold; }, 5));
  // The server has booked the gold and the client doesn't know it yet. From 500 on, say, the
  // server is at 600 and the client still at 500, which is the gap that the repeated requests must
  // close.
  EXPECT_EQ(Me().Money(), money);
  if (GetParam() == ServerFront::CutOff) {
    server.DropConnections();
    // The status has to leave Success first. Otherwise the second wait would see the old link and
    // end at once.
    ASSERT_TRUE(WaitUntil([] { return ConnectManager::Instance()->Status != ConnectStatus::Success; }));
    ASSERT_TRUE(WaitUntil([] { return ConnectManager::Instance()->Status == ConnectStatus::Success; }));
  }
  for (int twice = 0; twice < 2; ++twice)
    OperPlayerOperateMail::DoOperation(id, MailState::Reward, MailUtils::GiveRewards);
  Wait(0.3);
  // With Late, the first reply comes after those to the repeats and mustn't add the gold a second
  // time.
  server.SendHeldBack();
  Wait(0.3);
  EXPECT_EQ(Me().Money(), money + kGold);
  EXPECT_EQ(MeOnServer().Money(), money + kGold);
}
INSTANTIATE_TEST_SUITE_P(Replies, Mailbox,
                         testing::Values(ServerFront::Late, ServerFront::Missing, ServerFront::CutOff));

struct Letters : SocialTest {};

TEST_F(Letters, AreAskedForAgainAndDealtWithAllAtOnceOrWithdrawn) {
  ASSERT_TRUE(WaitUntil([] { return MailUtils::HasPending(Me()); }, 5));
  // The first request for the mails after the restart fails, so the mailbox looks empty until the
  // client asks again by itself.
  FailOnce(ReqType::PLAYER_MAIL);
  Restart();
  ASSERT_TRUE(EnterLobby());
  Click("MailBtn");
  EXPECT_TRUE(IsTold("邮箱为空"));
  ASSERT_TRUE(WaitUntil([] { return MailUtils::HasPending(Me()); }, 5));
  Wait(0.1);
  Click("MailBtn");
  int32_t money = Me().Money();
  Click("Buttons/ReadBtn");
  EXPECT_TRUE(IsTold("MailListPanel.ReadSuccess"));
  Click("Buttons/DeleteBtn");
  EXPECT_TRUE(IsTold("MailListPanel.DeleteSuccess"));
  ASSERT_EQ(Me().MailDict.size(), 1u);  // whose items he hasn't taken
  ExpectOneRequest(ReqType::PLAYER_OPERATE_MAIL_LIST, "Buttons/GetBtn");
  EXPECT_TRUE(WaitUntil([&] { return Me().Money() == money + kGold && !MailUtils::HasPending(Me()); }, 5));

  auto& mails = server.Get<MailService>();
  EXPECT_GT(mails.saved.Boxes[Me().Id].back().mail->ExpireTime, 0) << "Claimed mail would be kept for good.";
  mails.Send(Me().Id, MailSender::GM, "For a moment", "");
  EXPECT_TRUE(Reads("MailPanel", "For a moment"));
  // The letter just sent gets the present as its end, so it has to vanish from the open list
  // without a click.
  mails.saved.Boxes[Me().Id].back().mail->ExpireTime = LocalServer::Now();
  EXPECT_TRUE(IsGone("MailPanel/Plain"));
}

TEST_F(Letters, TheOthersStayInTheirPlacesWhenOneIsDeleted) {
  auto& mails = server.Get<MailService>();
  // Numbers from 10 to 29 have two digits each, so the titles sort as text just as they do by
  // number.
  for (int i = 10; i < 30; ++i) mails.Send(Me().Id, MailSender::GM, Format("Letter {0}", i), "");
  Click("MailBtn");
  ASSERT_TRUE(WaitFor("MailPanel/Plain"));
  auto list = FindVisible("MailPanel")->GetBelow<FreeSizeScrollRect>();
  for (int i = 0; i < 10; ++i) {
    PointerEvent wheel;
    wheel.scroll = {0, -3};
    list->OnScroll(wheel);
    Wait(0.1);
  }
  // Maps each title that has a label now to its height, sorted by title. Rounding keeps tiny
  // shifts of the layout from counting as a move.
  auto places = [&] {
    std::map<Text, float> places;  // of the letters, by their titles
    for (auto* title : list->node->GetAll<Label>())
      if (title->text.starts_with("Letter")) places[title->text] = std::round(title->node->Position().y);
    return places;
  };
  auto before = places();
  ASSERT_FALSE(before.contains("Letter 29")) << "the first one";
  // One title to delete, one before it and at least one after it are needed, or the last loop
  // would compare nothing.
  ASSERT_GE(before.size(), 3u);
  // The newest letter stands first, so a higher number is further up. If 14 to 19 are shown, 15 is
  // deleted: 16 to 19 lie above it and must keep their places, while 14 isn't checked.
  auto deleted = std::next(before.begin())->first;
  auto letters = MailUtils::GetMails(Me());
  auto letter = std::ranges::find(letters, deleted, [](auto& mail) { return mail->Title; });
  OperPlayerOperateMail::DoOperation((*letter)->Id, MailState::Delete, {});
  ASSERT_TRUE(WaitUntil([&] { return !places().contains(deleted); }, 5));
  for (auto& [title, y] : places())
    if (title > deleted && before.contains(title)) EXPECT_EQ(y, before[title]) << title;
}

TEST_F(Letters, OneThatIsOpenedWhileAllAreClaimedShowsNoError) {
  Click("MailBtn");
  ASSERT_TRUE(WaitFor("WithItems/GetBtn"));
  // Both handlers run in the same frame, so the mail is opened while the request for all rewards
  // is still under way.
  FindVisible("Buttons/GetBtn")->Get<Button>()->OnClick();
  FindVisible("MailPanel/WithItems")->Get<Button>()->OnClick();
  Wait(0.5);
  EXPECT_FALSE(FindVisible("MessageDialog"));
}

TEST_F(Letters, ATapThatEndsAfterAllAreClaimedOpensNoneOverTheGifts) {
  Click("MailBtn");
  ASSERT_TRUE(WaitFor("WithItems/GetBtn"));
  Wait(0.5);
  Input::Press(CenterOf(*FindVisible("MailPanel/WithItems")));
  // Called directly, because the one pointer is still held down on the mail.
  FindVisible("Buttons/GetBtn")->Get<Button>()->OnClick();
  // Once the top page isn't the mailbox any more, the finger lifts over another window and mustn't
  // open the mail beneath.
  ASSERT_TRUE(WaitUntil([] { return WindowManager::Instance()->GetTopPage()->node->name != "MailPanel"; }));
  Input::Release();
  EXPECT_FALSE(FindVisible("MailDetailPanel"));
}

TEST_F(Letters, AnOpenOneKnowsAfterALostLinkThatItsItemsWereTaken) {
  ExpectError("");  // of the broken link
  Click("MailBtn");
  Click("WithItems");
  int32_t money = Me().Money();
  server.MisbehaveOnce(ReqType::PLAYER_OPERATE_MAIL, ServerFront::Missing);
  Click("MailDetailPanel/GetBtn");
  ASSERT_TRUE(WaitUntil([&] { return MeOnServer().Money() == money + kGold; }, 5));
  // The reply to the claim is lost for good. What the client gets after it has connected again
  // must bring the gold and also change the window that is still open.
  server.DropConnections();
  ASSERT_TRUE(WaitUntil([&] { return Me().Money() == money + kGold; }));
  EXPECT_TRUE(IsGone("MailDetailPanel/GetBtn"));
  EXPECT_TRUE(FindVisible("MailDetailPanel/DeleteBtn"));
}

TEST(ChatCommands, AreTakenFromTheFirstBrackets) {
  using enum ChatOperation;
  // The number before the colon picks the operation, and commas part the parameters. In
  // "a[b]c[7:x]" the first brackets hold no number, so nothing is to be done, and both pairs
  // vanish from the content. An unknown number such as -1 keeps its parameters. "[3:]" gives one
  // empty parameter, "[2]" none, and a bracket that isn't closed stays text.
  const std::tuple<const char*, ChatOperation, List<Text>, const char*> cases[] = {
      {"[1:1234,2]come", EnterRoom, {"1234", "2"}, "come"},
      {"[2]news", Hyperlink, {}, "news"},
      {"a[b]c[7:x]", None, {}, "ac"},
      {"[-1:x]hi", None, {"x"}, "hi"},
      {"]a[[3:]b", Share, {""}, "]a[b"},
      {"[open", None, {}, "[open"}};
  for (auto& [line, operation, params, content] : cases) {
    auto command = ChatCommandFactory::CreateCommand(line);
    EXPECT_TRUE(command.myOperation == operation && command.myParams == params && command.myContent == content) << line;
  }
}

}  // namespace
