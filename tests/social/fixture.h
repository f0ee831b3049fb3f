/*
 * Brings a client into the lobby and drives it as a player would, by typing, clicking and reading
 * labels. The helpers that wait for a text or for its end poll for up to 10 seconds, so a test
 * needn't know how long a reply takes. FailOnce changes the server's answers instead, and Talk
 * joins both sides by sending a line each way.
 */
#pragma once
// What the tests of friends, chat, mail, guilds and tournaments share.

#include "protocol/err_code.h"
#include "protocol/req_type.h"
#include "social/records.h"
#include "support/client.h"
#include "ui/windows/window_name.h"

struct SocialTest : ClientTest {
  using ClientTest::ClientTest;
  void SetUp() override { ASSERT_TRUE(EnterLobby()); }

  void Type(std::string_view field, std::string_view text) {
    ASSERT_TRUE(WaitFor(field));
    FindVisible(field)->Get<InputField>()->SetText(text);
  }
  // A part of a label's text is enough. The window is looked up anew at each try, as it may open
  // late.
  bool Reads(std::string_view window, std::string_view text) {
    auto shows = [&](Label* label) { return label->text.find(text) != Text::npos; };
    return WaitUntil(
        [&] { return FindVisible(window) && std::ranges::any_of(FindVisible(window)->GetAll<Label>(), shows); }, 10);
  }
  // The player is told this, and takes note.
  bool IsTold(std::string_view key) {
    bool told = Reads("MessageDialog", LanguageManager::GetText(key));
    // Closed even if the text was another one, so that the dialog doesn't cover what is clicked
    // next.
    WindowManager::Instance()->Close(WindowName::MESSAGE_DIALOG);
    return told;
  }
  // A line that goes by itself tells the player this.
  bool IsToasted(std::string_view key) {
    return WaitUntil([&] { return TextOf("SystemMsgPanel/MsgText") == LanguageManager::GetText(key); }, 10);
  }
  void Confirm() { Click("ConfirmDialog/ConfirmBtn"); }
  bool IsGone(std::string_view name) {
    return WaitUntil([&] { return !FindVisible(name); }, 10);
  }
  void FailOnce(int32_t reqType) {
    auto& answer = server.answers.at(reqType);
    // The flag is shared by the copies of this function. exchange returns false the first time,
    // which fails the call, and true from then on, which gives the usual answer.
    answer = [usual = answer, failed = std::make_shared<bool>()](auto& call) {
      return std::exchange(*failed, true) ? usual(call) : call.Fail(ErrCode::REQUEST_ERROR);
    };
  }

  static auto Line(uint32_t channel, const Text& content) {
    auto request = New<PlayerChatMessageRequest>();
    request->ChannelID = channel;
    request->Content = content;
    return request;
  }
  static auto Whisper(const Text& content) {
    auto request = New<PlayerChatPrivateSendRequest>();
    // Sender is whom the line goes to, so another client that sends this writes to the player.
    request->Sender = Me().Id;
    request->Content = content;
    return request;
  }
  // Both ways, through the list and the sender that lie below that node.
  void Talk(const std::string& place, OtherClient& other, uint32_t channel) {
    Type(place + "/InputField", "ping");
    Click(place + "/SendBtn");
    EXPECT_TRUE(Reads(place, "ping"));
    // The pushes have to be taken in before they are searched.
    other.link.Update();
    EXPECT_TRUE(std::ranges::any_of(other.pushes, [&](auto& push) {
      auto heard = push.data.template As<ChatAddMessageMsg>();
      return heard && heard->ChannelID == channel && heard->MessageList[0]->Content == "ping";
    }));
    EXPECT_EQ(other.SendRequest(ReqType::PLAYER_CHAT_ADD_MESSAGE, Line(channel, "pong")).errCode, 0);
    EXPECT_TRUE(Reads(place, "pong"));
  }
};
