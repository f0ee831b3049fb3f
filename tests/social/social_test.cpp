/*
 * Drives the social screens through real clicks against a server the tests control, with a second
 * player, bob, who sends requests and records the pushes he gets. The fixture brings the client
 * into the lobby before each of its cases, which then compare what the windows show with the local
 * player's data and with the server's side. Steps build on each other inside a case, so a window
 * opened by one click is the ground for the next. The final case needs none of this and only
 * parses strings.
 */
#include "social/chat.h"
#include "social/friends_manager.h"
#include "social/mail.h"
#include "social/player_text.h"
#include "social/screens/player_card.h"
#include "support/client.h"

namespace {

struct Social : ClientTest {
  void SetUp() override { ASSERT_TRUE(EntersLobby()); }
  // Replaces the field's whole text in one go. It returns void because ASSERT_TRUE needs that, and
  // a failed assert leaves only this helper, not the calling test.
  void Type(std::string_view field, std::string_view text) {
    ASSERT_TRUE(Sees(field));
    Seen(field)->Get<InputField>()->SetText(text);
  }
  bool Reads(std::string_view window, std::string_view text) {
    // Matches part of a label's text, and the window is looked up again on each poll because it
    // may not exist yet.
    auto shows = [&](Label* label) { return label->text.find(text) != Text::npos; };
    return Until([&] { return Seen(window) && std::ranges::any_of(Seen(window)->GetAll<Label>(), shows); }, 10);
  }
  // Sender carries the local player's id although bob makes the request, so here the field names
  // the other side of the talk.
  static auto Whisper(const Text& content) {
    auto request = New<PlayerChatPrivateSendRequest>();
    request->Sender = Me().Id, request->Content = content;
    return request;
  }
};

TEST_F(Social, FollowsGivesAndBlocksFromTheCard) {
  Visitor bob(*this, "bob");
  PlayerInfoPanel::Open(bob.id);
  Click("PlayerInfoPanel/FollowBtn");
  ASSERT_TRUE(Sees("RemoveFollowBtn"));
  Wait(0.3);
  Snap("card");
  EXPECT_TRUE(bob.LastPush(MsgType::PLAYER_FANS_ADD));
  // IsBothFollow needs both directions, so bob must follow back after the click above.
  auto back = New<PlayerFollowRequest>();
  back->PlayerId = Me().Id;
  bob.Ask(ReqType::PLAYER_ADD_FOLLOW, back);
  EXPECT_TRUE(Until([&] { return FriendsManager::Instance()->IsBothFollow(bob.id); }, 5));

  bob.Ask(ReqType::PLAYER_MAIL);
  // Read before giving, so the check is relative: 3 chests must become 2, and bob's mail must hold
  // exactly 1.
  int32_t chests = Me().GetCollectionAmount(5000);
  Click("PlayerInfoPanel/GiveBtn");
  Click("SendGiftPanel/Gift");
  Snap("gift");
  Click("SendGiftPanel/SendBtn");
  ASSERT_TRUE(Sees("MessageDialog"));
  EXPECT_EQ(Me().GetCollectionAmount(5000), chests - 1);
  EXPECT_EQ(bob.LastPush(MsgType::PLAYER_RECEIVE_MAIL).To<PlayerReceiveMailMsg>().Mail->ItemDict.Get(5000), 1);
  CloseWindow();

  Click("PlayerInfoPanel/DetailBtn");
  Click("AboutTab");
  Snap("details");
  CloseWindow();
  Click("PlayerInfoPanel/AccusationBtn");
  Click("ChatDirty");
  Snap("report");
  Click("SubmitBtn");
  Click("AccusationResultPanel/OkBtn");

  Click("PlayerInfoPanel/ShieldBtn");
  Click("ConfirmDialog/ConfirmBtn");
  ASSERT_TRUE(Until([] { return !Seen("PlayerInfoPanel"); }, 5));
  // The same whisper is sent twice: refused while bob is blocked, accepted with code 0 once his
  // row is removed.
  EXPECT_EQ(bob.Ask(ReqType::PLAYER_CHAT_PRIVATE_SEND, Whisper("hey")).errCode, ErrCode::PLAYER_BE_SHIELD);
  Click("FriendsBtn");
  Click("BlockedBtn");
  Click("PlayerBlockListPanel/BlockRow/Btn");
  ASSERT_TRUE(Sees("EnptyObj"));
  EXPECT_EQ(bob.Ask(ReqType::PLAYER_CHAT_PRIVATE_SEND, Whisper("hey")).errCode, 0);
}

TEST_F(Social, TalksInTheWorldAndWithAStranger) {
  Visitor bob(*this, "bob");
  Wait(3);
  Snap("lobby");
  Click("ChatLine");
  Type("SendArea/InputField", "  hello all, this is a line that needs more than one row ");
  Click("SendArea/SendBtn");
  ASSERT_TRUE(Sees("SendCountdownUI"));
  // The typed text starts with two spaces, so the first five characters are "hello" only if they
  // were trimmed; untrimmed they would be "  hel".
  EXPECT_EQ(bob.LastPush(MsgType::CHAT_MESSAGE_ADD).To<ChatAddMessageMsg>().MessageList[0]->Content.substr(0, 5),
            "hello");
  EXPECT_TRUE(Reads("ChatRoomPanel", "hello all"));
  Click("ChannelList/Button");
  Wait(0.3);
  Snap("room");
  WindowManager::Instance()->CloseAll();

  bob.Ask(ReqType::PLAYER_CHAT_PRIVATE_SEND, Whisper("psst"));
  Click("FriendsBtn");
  Wait(0.3);
  Snap("friends");
  Click("FansObj");
  Wait(0.3);
  Click(*Seen("FriendsList/Grid")->GetBelow<PlayerRow>()->node);
  ASSERT_TRUE(Reads("SocialPanel", "psst"));
  Type("Talks/InputField", "who is it?");
  Click("Talks/SendBtn");
  ASSERT_TRUE(Reads("Talks/List", "who is it?"));
  EXPECT_TRUE(bob.LastPush(MsgType::PLAYER_PRIVATE_CHAT_RECIEVE));
  Snap("talk");
  Click("NearBtn");
  ASSERT_TRUE(Sees("NearRow"));
  Snap("near");
}

TEST_F(Social, HostileTextIsShownAsItIsAndKeptShort) {
  // Joins a size tag, a bracket command, two bytes that are not valid UTF-8 and 10,000 letters.
  // Each bad byte is expected to appear as one question mark.
  const Text hostile = "<size=900>[2:file:///etc/passwd]\xFF\xC3" + std::string(10'000, 'W');
  auto batch = New<ChatAddMessageMsg>();
  batch->ChannelID = 1;
  // Only the last of the 150 lines, i = 149, is hostile, so it must survive when the channel is
  // cut to 100 messages.
  for (int i = 0; i < 150; ++i) {
    auto& line = *batch->MessageList.emplace_back(New<ChatMessageInfo>());
    line.PlayerId = 101, line.Name = line.Icon = line.Content = i < 149 ? Text("hi") : hostile,
    line.ChannelId = ChatChannelManager::GMChannel;
  }
  Wait(1);
  server.PushTo(Me().Id, MsgType::CHAT_MESSAGE_ADD, batch);
  auto letter = New<PlayerReceiveMailMsg>();
  auto& mail = *(letter->Mail = New<Mail>());
  mail.Id = 999, mail.Sender = MailSender::Gift, mail.Title = mail.Content = hostile,
  mail.SendTime = LocalServer::Now();
  server.PushTo(Me().Id, MsgType::PLAYER_RECEIVE_MAIL, letter);
  server.GetPlayer(101).Name = hostile;
  Click("ChatLine");
  EXPECT_TRUE(Reads("ChatRoomPanel", "<size=900>[2:file:///etc/passwd]??"));
  EXPECT_EQ(ChatManager::Instance()->GetMessages(1).size(), 100u);
  Click("MailObj");
  Click("Mail/Plain");
  PlayerInfoPanel::Open(101);
  ASSERT_TRUE(Sees("PlayerInfoPanel"));
  for (auto* label : World::FindComponents<Label>(true)) {
    EXPECT_LT(label->text.size(), 4100u) << label->node->name;
    // The tag may be visible as plain text; it fails only on a label that interprets markup.
    EXPECT_FALSE(label->markup && label->text.find("<size=900") != Text::npos) << label->node->name;
  }
}

TEST_F(Social, MailRewardsAreBookedOnceHoweverOftenTheyAreAskedFor) {
  Click("MailBtn");
  ASSERT_TRUE(Sees("WithItems/GetBtn"));
  Wait(0.3);
  Snap("mail");
  int32_t money = Me().Money();
  int64_t id = MailUtils::Sorted(Me())[0]->Id;
  Click("WithItems");
  Wait(0.5);
  Snap("letter");
  // Both reward requests go out before SendLate is called. With 1000 money the balance must read
  // 1500 after them, and still 1500, not 2000, once the late replies arrive.
  server.Misbehave(ReqType::PLAYER_OPERATE_MAIL, ServerFront::Late);
  for (int i = 0; i < 2; ++i) OperPlayerOperateMail::DoOperation(id, MailState::Reward, MailUtils::Book), Wait(0.2);
  EXPECT_EQ(Me().Money(), money + 500);
  server.SendLate();
  Wait(0.2);
  EXPECT_EQ(Me().Money(), money + 500);
  EXPECT_EQ(MeOnServer().Money(), money + 500);
}

TEST(ChatCommands, AreTakenFromTheFirstBrackets) {
  using enum ChatOperation;
  // The first closed pair decides the operation, yet later pairs are cut from the content too:
  // "a[b]c[7:x]" gives None and "ac". An unknown number still keeps its parameters, a colon with
  // nothing after it yields one empty parameter, and unpaired brackets stay in the text.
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
