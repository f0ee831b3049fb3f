// From a cold start into the lobby, and what may come between.

#include <time.h>

#include "account/log_viewer_msg.h"
#include "account/nickname_manager.h"
#include "account/records.h"
#include "account/saved_logins.h"
#include "account/screens/login_panel.h"
#include "account/sdk_utils.h"
#include "battle/control/me_manager.h"
#include "core/json.h"
#include "device/device_manager.h"
#include "device/setting_manager.h"
#include "protocol/const.h"
#include "protocol/err_code.h"
#include "protocol/req_type.h"
#include "startup/channel_manager.h"
#include "startup/my_scene_manager.h"
#include "support/client.h"
#include "ui/windows/window_manager.h"
#include "ui/windows/window_name.h"

namespace {

// Received counts what has reached the server since the test began. The count goes on over a
// Restart, so a test can tell whether the second start sent anything of its own.
struct WayIn : ClientTest {
  int Received(int32_t reqType) const { return static_cast<int>(std::ranges::count(server.receivedRequests, reqType)); }
};

TEST_F(WayIn, ANewPlayerAgreesPlaysAndLogsOut) {
  LogLines log;
  // The agreement hasn't been accepted yet, so its panel comes between the tap and the login. Its
  // button stays locked until the toggle is on.
  ASSERT_TRUE(WaitFor("OldLoginBtn"));
  Click("OldLoginBtn");
  Click("QuickLoginBtn");
  ASSERT_TRUE(FindVisible("AgreementPanel"));
  auto& confirm = *FindVisible("ConfirmBtn")->Get<Button>();
  EXPECT_FALSE(confirm.interactable);
  FindVisible("AgreeToggle")->Get<Toggle>()->SetOn(true);
  EXPECT_TRUE(confirm.interactable);
  confirm.Click();
  ASSERT_TRUE(WaitForScene("NewLobby"));
  ASSERT_TRUE(WaitFor("NameText"));
  EXPECT_EQ(TextOf("NameText"), "Ann");
  EXPECT_EQ(TextOf("LevelText"), "12级");
  EXPECT_EQ(TextOf("Money/MoneyText"), "20000");
  EXPECT_EQ(TextOf("Diamond/MoneyText"), "1500");

  Click("ReleaseNotesPanel/OkBtn");
  Click("ProfileBtn");
  Click("LogoutBtn");
  Click("ConfirmBtn");
  ASSERT_TRUE(WaitForScene("Login"));
  EXPECT_TRUE(WaitFor("OrvellLoginBtn"));
  EXPECT_FALSE(MeManager::MainPlayer());
  // The screen changes without waiting for the server, so the request may arrive a little later.
  EXPECT_TRUE(WaitUntil([&] { return Received(ReqType::PLAYER_LOGOUT) == 1; }));
  // The log has been collected since the start, so an error anywhere on the way in or out fails
  // the test.
  EXPECT_EQ(log.Errors(), std::vector<std::string>());

  Restart();  // and isn't logged in by himself again
  ASSERT_TRUE(WaitFor("OrvellLoginBtn"));
  EXPECT_EQ(Received(ReqType::AAA_LOGIN_BY_COOKIE), 0);
}

TEST_F(WayIn, TheSecondStartUsesTheSavedLogin) {
  ASSERT_TRUE(EnterLobby());
  int32_t id = MeManager::Instance()->PlayerId;
  Restart();
  ASSERT_TRUE(WaitFor("EnterBtn"));
  // The cookie is sent before any tap. The player only has to enter, and the buttons for choosing
  // a login stay hidden.
  EXPECT_EQ(Received(ReqType::AAA_LOGIN_BY_COOKIE), 1);
  EXPECT_FALSE(FindVisible("OrvellLoginBtn"));
  Click("EnterBtn");
  ASSERT_TRUE(WaitForScene("NewLobby"));
  EXPECT_EQ(MeManager::Instance()->PlayerId, id);
}

TEST_F(WayIn, ThePublishersAccountIsAskedForEachTime) {
  // The agreement counts as accepted, so its panel doesn't come between the tap and the login.
  KeyValueStore::SetInt(AgreementPanel::AgreementKey, 1);
  Json sent;
  auto logIn = server.answers[ReqType::AAA_LOGIN];
  // The wrapper notes what the client sends and then lets the usual answer do its work, so the
  // login goes on as normal.
  server.answers[ReqType::AAA_LOGIN] = [&](LocalServer::Call& call) {
    sent = Json::Object{{"type", call.Get("ThirdpartyType")}, {"info", call.Get("AuthInfo")}};
    return logIn(call);
  };
  ASSERT_TRUE(WaitFor("OrvellLoginBtn"));
  Click("OrvellLoginBtn");
  ASSERT_TRUE(WaitForScene("NewLobby"));
  EXPECT_EQ(sent.at("type").AsString(), SDKUtils::APPSTORE);
  EXPECT_NE(sent.ToString().find(DeviceManager::Instance().GetDeviceId()), std::string::npos);
  Restart();
  // No tap is needed after the restart: the publisher is asked again by itself. That makes a
  // second full login, and no cookie is used.
  ASSERT_TRUE(WaitForScene("NewLobby"));
  EXPECT_EQ(Received(ReqType::AAA_LOGIN), 2);
  EXPECT_EQ(Received(ReqType::AAA_LOGIN_BY_COOKIE), 0);
}

// A publisher that tells more than the client asks for, and takes its time.
struct SlowPublisher : OrvellSdkDefault {
  // Static, because the SDK owns the object once it is installed while the test still has to reach
  // the handler. Login only keeps it; the test decides when, and how often, it is called.
  static inline Handler answer;
  void Login(Handler loginEvent) override { answer = std::move(loginEvent); }
};

TEST_F(WayIn, ThePublisherAnswersWhenItLikes) {
  Json result;
  // The usual publisher calls back before Login returns, so result is filled on the next line. The
  // extra field shows that the client ignores what it doesn't know.
  OrvellSdkDefault().Login([&](const Text& data) { result = Json::Parse(data); });
  result["vip"] = 3;
  OrvellSdk::Replace(std::make_unique<SlowPublisher>());
  KeyValueStore::SetInt(AgreementPanel::AgreementKey, 1);
  ASSERT_TRUE(WaitFor("OrvellLoginBtn"));
  Click("OrvellLoginBtn");
  ASSERT_TRUE(WaitUntil([] { return bool(SlowPublisher::answer); }));
  SlowPublisher::answer(result.ToString());
  EXPECT_TRUE(WaitForScene("NewLobby"));
  // The handler outlives its screen. A second answer must neither touch the screen nor send
  // another login.
  SlowPublisher::answer(result.ToString());  // the screen is gone
  EXPECT_EQ(Received(ReqType::AAA_LOGIN), 1);
  // The static handler would otherwise live on into other tests, along with what it holds from
  // this one.
  SlowPublisher::answer = {};
  OrvellSdk::Replace(nullptr);
}

TEST_F(WayIn, ALostLinkIsMadeAnew) {
  // The link is lost while the player is let in: he is told, and may try again.
  bool dropped = false;
  auto letIn = server.answers[ReqType::PM_CONNECT];
  server.answers[ReqType::PM_CONNECT] = [&](LocalServer::Call& call) {
    // The exchange returns false the first time and true from then on. Only the first attempt
    // loses its link; later ones get the usual answer.
    if (std::exchange(dropped, true)) return letIn(call);
    server.DropConnections();
    return call.Fail(ErrCode::PLAYER_COOKIE_ERROR);
  };
  KeyValueStore::SetInt(AgreementPanel::AgreementKey, 1);
  ASSERT_TRUE(WaitFor("OrvellLoginBtn"));
  Click("OrvellLoginBtn");
  ASSERT_TRUE(WaitUntil([] { return IsOpen(WindowName::MESSAGE_DIALOG); }));
  EXPECT_FALSE(IsOpen(WindowName::LOGIN_DIALOG));
  EXPECT_EQ(TextOf("MessageDialog/Content"), LanguageManager::GetErrText(ErrCode::PLAYER_LINK_ERROR));
  WindowManager::Instance()->CloseAll();
  ASSERT_TRUE(EnterLobby());

  // In the lobby the player stays where he is.
  server.DropConnections();
  // The status has to be seen leaving Success first. Otherwise the next wait would be over at
  // once, before the client has noticed the loss.
  ASSERT_TRUE(WaitUntil([&] { return ConnectManager::Instance()->Status != ConnectStatus::Success; }));
  ASSERT_TRUE(WaitUntil([&] { return ConnectManager::Instance()->Status == ConnectStatus::Success; }));
  EXPECT_EQ(World::SceneName(), "NewLobby");
  EXPECT_EQ(TextOf("NameText"), Me().Name);
  // One loss leads to one request, with no repeats.
  EXPECT_EQ(Received(ReqType::PM_RECONNECT), 1);

  // A server that was started anew has forgotten the player: he is told, and logged in again.
  Wait(1);  // for what he asks on coming back
  // From here on coming back is refused, so the client has to go through the login screen.
  server.answers[ReqType::PM_RECONNECT] = [](LocalServer::Call& call) {
    return call.Fail(ErrCode::PLAYER_CONN_INCORRECT);
  };
  server.DropConnections();
  ASSERT_TRUE(WaitForScene("Login"));
  ASSERT_TRUE(WaitFor("LoginDialog/Content"));
  EXPECT_TRUE(TextOf("LoginDialog/Content").starts_with(LanguageManager::GetErrText(ErrCode::PLAYER_LINK_ERROR)));
  EXPECT_FALSE(FindVisible("MsgText")) << "it would lie above that window";
  SavePicture("logged_in_again");
  // The saved login brings him back to the button for entering, without a new choice.
  ASSERT_TRUE(WaitFor("EnterBtn"));
  EXPECT_EQ(MySceneManager::Instance()->myUnshownError, 0);
}

// He is logged in again without a tap, so only the window of that login can tell him why.
TEST_F(WayIn, WhoLogsInByHisPublisherCanReadThatTheLinkWasLost) {
  KeyValueStore::SetInt(AgreementPanel::AgreementKey, 1);
  ASSERT_TRUE(WaitFor("OrvellLoginBtn"));
  Click("OrvellLoginBtn");
  ASSERT_TRUE(WaitForScene("NewLobby"));
  Wait(1);
  // Kept because the last part of the test needs a server that takes the player back again.
  auto reconnect = server.answers[ReqType::PM_RECONNECT];
  server.answers[ReqType::PM_RECONNECT] = [](LocalServer::Call& call) {
    return call.Fail(ErrCode::PLAYER_CONN_INCORRECT);
  };
  server.DropConnections();
  ASSERT_TRUE(WaitForScene("Login") && WaitFor("LoginDialog/Content"));
  // The login runs by itself and would be over quickly. After two seconds the window must still be
  // there to be read.
  Wait(2);
  SavePicture("logged_in_again_by_publisher");
  ASSERT_TRUE(IsOpen(WindowName::LOGIN_DIALOG));
  EXPECT_TRUE(TextOf("LoginDialog/Content").starts_with(LanguageManager::GetErrText(ErrCode::PLAYER_LINK_ERROR)));
  EXPECT_FALSE(FindVisible("MsgText")) << "it would lie above that window";
  EXPECT_TRUE(WaitForScene("NewLobby"));

  // He is in already, and the window stays only so that he can read it. Now the link breaks once more.
  Wait(1);
  server.DropConnections();
  // Both conditions together catch the moment that matters: the login screen is still shown, but
  // the player is already logged in.
  ASSERT_TRUE(WaitForScene("Login") && WaitUntil([] { return MeManager::MainPlayer() != nullptr; }));
  // This time the reconnect succeeds, and the broken link must not keep him from the lobby.
  server.answers[ReqType::PM_RECONNECT] = reconnect;
  ExpectError("OperPlayerChatPrivateQueryError");  // He had just asked for his private lines.
  server.DropConnections();
  EXPECT_TRUE(WaitForScene("NewLobby"));
}

// While the first device has no link, the second one logs in.
TEST_F(WayIn, TheSecondDeviceIsNotThrownOutByTheFirst) {
  ASSERT_TRUE(EnterLobby());
  int32_t id = Me().Id;
  // Only the link is lost, and a single frame passes, so the second device can log in before the
  // first has come back.
  server.DropPlayerConnections();
  Step();
  TavNetwork second;
  second.Connect("127.0.0.1", server.Port(), [](auto&, int32_t) {});
  ASSERT_TRUE(WaitUntil(
      [&] {
        // The app's frames don't drive this connection, so it has to be updated by hand while
        // waiting.
        second.Update();
        return second.Connected();
      },
      2));
  auto login = New<AAALoginByCookieRequest>();
  // A fresh cookie for the same player stands in for his login on another device.
  login->Cookie = server.logins.NewCookie(id);
  bool let = false;
  second.RPC(0, ReqType::AAA_LOGIN_BY_COOKIE, login, [&](auto&, int32_t errCode) { let = errCode == 0; });
  ASSERT_TRUE(WaitUntil(
      [&] {
        second.Update();
        return let;
      },
      2));
  ASSERT_TRUE(WaitForScene("Login"));
  ASSERT_TRUE(WaitFor("MessageDialog/Content"));
  EXPECT_EQ(TextOf("MessageDialog/Content"), LanguageManager::GetErrText(ErrCode::PLAYER_COOKIE_ERROR));
  EXPECT_TRUE(WaitFor("OrvellLoginBtn"));
  // Time enough for an automatic login, which would throw out the second device in turn. The one
  // cookie login counted is that of the second device.
  Wait(5);
  EXPECT_EQ(Received(ReqType::AAA_LOGIN_BY_COOKIE), 1);
}

// The player needn't choose again how to log in.
TEST_F(WayIn, AfterALongOutageOneTapIsEnough) {
  ASSERT_TRUE(EnterLobby());
  int32_t port = server.Port();
  // New connections go to a port that isn't the server's, so the outage lasts. The real port is
  // noted beforehand in order to end it later.
  NetHooks::ServerPort = [] { return 1; };
  server.answers[ReqType::PM_RECONNECT] = [](LocalServer::Call& call) {
    return call.Fail(ErrCode::PLAYER_CONN_INCORRECT);
  };
  server.DropConnections();
  ASSERT_TRUE(WaitForScene("Login"));
  ASSERT_TRUE(WaitFor("MessageDialog/CloseBtn"));
  CloseWindow();
  // The saved login is still there, so he sees the button for entering and not the choice of
  // logins.
  EXPECT_TRUE(FindVisible("EnterBtn"));
  EXPECT_FALSE(FindVisible("OrvellLoginBtn"));
  SavePicture("login_again");
  NetHooks::ServerPort = [port] { return port; };
  Click("EnterBtn");
  EXPECT_TRUE(WaitForScene("NewLobby"));
}

TEST_F(WayIn, ThePlayerWaitsInTheQueue) {
  KeyValueStore::SetInt(AgreementPanel::AgreementKey, 1);
  // The queue moves at 10 players a second.
  server.queueSeconds = 9.5f;  // 95 players
  ASSERT_TRUE(WaitFor("OldLoginBtn"));
  Click("OldLoginBtn");
  Click("QuickLoginBtn");
  ASSERT_TRUE(WaitFor("CountText"));
  double since = FrameTime::realNow;
  // While he waits there is no link to the game server, and the login is sent only after his turn
  // has come.
  EXPECT_EQ(ConnectManager::Instance()->Status, ConnectStatus::NoneLink);
  ASSERT_TRUE(WaitUntil([&] { return FrameTime::realNow >= since + 5; }));
  // Skips the words before the number. The size is in bytes, which is what the pointer needs, as
  // these characters take several bytes each.
  EXPECT_NEAR(std::atoi(TextOf("CountText").c_str() + std::string("前方还有").size()), 47, 1);
  EXPECT_EQ(Received(ReqType::AAA_LOGIN), 0);
  ASSERT_TRUE(WaitUntil([&] { return !IsOpen(WindowName::LOGIN_QUEUE_PANEL); }));
  EXPECT_NEAR(FrameTime::realNow - since, 10, 0.2);
  EXPECT_TRUE(WaitForScene("NewLobby"));
  EXPECT_EQ(Received(ReqType::AAA_LOGIN), 1);
}

TEST_F(WayIn, AQueueThatFailsLeavesTheButtons) {
  // A saved login starts by itself, so the queue is asked without a tap. If that fails, the player
  // must not be left on a screen with nothing to press.
  Cookie::SaveCookie("7", "phone", "secret");
  Cookie::SetLastLoginType("phone");
  server.answers[ReqType::LQ_ADD_TO_QUEUE] = [](LocalServer::Call& call) {
    return call.Fail(ErrCode::AAA_SERVER_NOT_READY);
  };
  ASSERT_TRUE(WaitFor("OrvellLoginBtn"));
  EXPECT_TRUE(IsOpen(WindowName::MESSAGE_DIALOG));
}

// One way the server may refuse a saved login, and what has to follow from it.
struct Refusal {
  int32_t errCode;
  std::string_view window;
  bool keepsLogin;  // for the next start
};
struct Refused : WayIn, testing::WithParamInterface<Refusal> {};

TEST_P(Refused, TellsWhyAndOffersTheButtons) {
  auto& [errCode, window, keepsLogin] = GetParam();
  // The refusal is also written to the log as an error, which is expected here.
  ExpectError("Login error");
  Cookie::SaveCookie("7", "phone", "secret");
  Cookie::SetLastLoginType("phone");
  server.answers[ReqType::AAA_LOGIN_BY_COOKIE] = [=](LocalServer::Call& call) { return call.Fail(errCode); };
  ASSERT_TRUE(WaitFor("OrvellLoginBtn"));
  EXPECT_TRUE(IsOpen(window));
  EXPECT_FALSE(IsOpen(WindowName::LOGIN_DIALOG));
  Text type, id, cookie;
  // Loading tells whether a login is still saved; the values themselves don't matter.
  EXPECT_EQ(Cookie::LoadLastLoginCookie(type, id, cookie), keepsLogin);
}
// The saved login is dropped where it can't succeed again: a wrong password or a missing account.
// After an update, a ban or a refused registration it is kept.
INSTANTIATE_TEST_SUITE_P(, Refused,
                         testing::Values(Refusal{ErrCode::AAA_FULL_UPDATE, WindowName::UPDATE_GAME_PANEL, true},
                                         Refusal{ErrCode::AAA_PLAYER_BAN, WindowName::MESSAGE_DIALOG, true},
                                         Refusal{ErrCode::AAA_PASSWORD_ERROR, WindowName::MESSAGE_DIALOG, false},
                                         Refusal{ErrCode::AAA_ACCOUNT_NOT_EXIST, WindowName::MESSAGE_DIALOG, false},
                                         Refusal{ErrCode::AAA_FORBIDDON_REGISTER, WindowName::CONFIRM_DIALOG, true}));

TEST_F(WayIn, TheBackKeyClosesOneThingAtATime) {
  ASSERT_TRUE(WaitFor("OldLoginBtn"));
  Click("OldLoginBtn");
  Click("QuickLoginBtn");
  // The agreement lies above the login panel, so this is the order of closing. Finding the second
  // panel at the start of its round shows that the first press didn't close both.
  for (auto* opened : {"AgreementPanel", "OldLoginPanel"}) {
    EXPECT_TRUE(FindVisible(opened));
    PressBack();
    EXPECT_FALSE(FindVisible(opened));
  }
}

TEST_F(WayIn, ThePlayerChoosesHisLanguage) {
  KeyValueStore::SetInt(AgreementPanel::AgreementKey, 1);
  ASSERT_TRUE(WaitFor("OldLoginBtn"));
  Click("OldLoginBtn");
  // The key also closes the open list of languages, not just panels.
  PressBack();
  EXPECT_FALSE(FindVisible("OldLoginPanel"));
  Click("Language");
  PressBack();
  Wait(0.1);
  EXPECT_FALSE(FindVisible("Language/Option"));

  std::string first = SettingManager::Language(), before = TextOf("OldLoginBtn");
  Click("Language");
  auto choices = FindVisible("Language")->GetAll<Toggle>();
  // Leaves the choices that can be tapped and would change something: neither the current language
  // nor hidden entries.
  std::erase_if(choices, [](Toggle* choice) { return choice->IsOn() || !choice->node->IsActive(); });
  Click(*choices.at(0)->node);
  Step();
  EXPECT_NE(SettingManager::Language(), first);
  EXPECT_NE(TextOf("OldLoginBtn"), before);
  // Texts are looked up by their Chinese wording, whatever the language.
  EXPECT_EQ(TextOf("OrvellLoginBtn"), LanguageManager::GetText("Orvell账号登录"));
  Text name = NicknameManager::GetRandomName();
  // Where char is signed, the bytes of letters outside ASCII are negative. The names must follow
  // the language too, so none may appear.
  EXPECT_TRUE(std::ranges::all_of(name, [](char letter) { return letter > 0; })) << name << " isn't English";
  EXPECT_TRUE(EnterLobby());
}

TEST_F(WayIn, ACodeLeadsToTheGameOnAnotherDevice) {
  ASSERT_TRUE(WaitFor("OldLoginBtn"));
  Click("QRCodeBtn");
  ASSERT_TRUE(WaitFor("QRCodeDialog/QRCode"));
  EXPECT_TRUE(FindVisible("QRCodeDialog/QRCode")->Get<RawImage>()->texture);
  Wait(0.3);
  SavePicture("qr_code");
  CloseWindow();
  Step();
  SavePicture("login_buttons");
}

TEST_F(WayIn, FiveTapsShowTheLog) {
  ASSERT_TRUE(WaitFor("LogViewer"));
  PointerEvent tap;
  for (int i = 0; i < 5; ++i) {
    // The log must stay hidden before each tap, the fifth included, and appear only after it.
    EXPECT_FALSE(FindVisible("Lines"));
    FindVisible("LogViewer")->Get<LogViewerMsg>()->OnPointerClick(tap);
    App::RunFrame(0.03);
  }
  LogUtils::Info("first\nsecond");
  App::RunFrame(0.03);
  // Only the first line of an entry is shown.
  EXPECT_TRUE(TextOf("Lines").ends_with("first\n"));
}

TEST_F(WayIn, APhoneIsRegisteredAndLogsIn) {
  KeyValueStore::SetInt(AgreementPanel::AgreementKey, 1);
  std::string password;
  server.answers[ReqType::AAA_PHONE_REGISTER] = [&](LocalServer::Call& call) {
    // No password yet means the first registration. Later calls just record the password and
    // succeed, without registering the number twice.
    bool isFirst = password.empty();
    password = call.Get("Password").AsString();
    if (isFirst) server.logins.Register(call.Get("PhoneNo").AsString(), password);
    return New<ResponseData>();
  };
  auto write = [](auto name, auto text) { FindVisible(name)->template Get<InputField>()->SetText(text); };
  ASSERT_TRUE(WaitFor("OldLoginBtn"));
  Click("OldLoginBtn");
  Click("PhoneLoginBtn");
  Click("RegisterBtn");
  write("PhoneInput", "13800000000");
  Click("SendBtn");
  ASSERT_TRUE(WaitFor("CountdownUI"));
  EXPECT_EQ(Received(ReqType::SMS_SEND), 1);
  Node& window = *FindVisible("PhoneVerifyPanel");
  // The countdown can't tick while the window is hidden. It has to go by the clock when shown
  // again, not by the frames it has seen.
  window.SetActive(false);  // as a page does that covers it
  clock.Advance(Const::SMS_SEND_INTERVALE * 1000);
  window.SetActive(true);
  EXPECT_TRUE(FindVisible("SendBtn")) << "the time to wait has passed meanwhile";
  auto confirm = [&] {
    write("CodeInput", "1234");
    write("PasswordInput", "secret");
    write("PasswordInput2", "secret");
    // Searched below its own panel, as other windows have a button of that name.
    FindVisible("PhoneVerifyPanel")->Find("ConfirmBtn")->Get<Button>()->Click();
  };
  confirm();
  ASSERT_TRUE(WaitUntil([&] { return !IsOpen(WindowName::PHONE_VERIFY_PANEL); }));
  // What is sent is not the word that was typed.
  EXPECT_EQ(password, "5EF50BDFAEBA5BE9DABDC9804099A663");
  EXPECT_TRUE(WaitFor("SystemMsgPanel/Content"));  // a line that asks for no answer

  Click("RegisterBtn");
  write("PhoneInput", "13800000000");
  confirm();
  // The reply belongs to the closed window. When it comes, it must not close the one opened for
  // the reset, which uses the same panel.
  CloseWindow();  // before the reply
  FindVisible("ResetBtn")->Get<Button>()->Click();
  Wait(1);
  EXPECT_TRUE(IsOpen(WindowName::PHONE_VERIFY_PANEL)) << "it has been opened anew since";
  CloseWindow();
  Click("LoginBtn");
  ASSERT_TRUE(WaitForScene("NewLobby"));
  // The type is saved so that the next start knows which login to use.
  EXPECT_EQ(KeyValueStore::GetText(Cookie::LAST_LOGIN_TYPE), "phone");
}

}  // namespace
