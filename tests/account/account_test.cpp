// Binding, child protection, lost links and the store's receipts.

#include "account/child_protection.h"
#include "account/ios_iap_manager.h"
#include "account/saved_logins.h"
#include "account/screens/player_icon.h"
#include "account/sdk_utils.h"
#include "device/device_manager.h"
#include "device/test_ping.h"
#include "engine/draw/bitmap.h"
#include "engine/input.h"
#include "net/my_tav_network.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "server/child_protection.h"
#include "server/front/web_server.h"
#include "server/images.h"
#include "server/service.h"
#include "shop/records.h"
#include "sprays/image_cache.h"
#include "startup/my_scene_manager.h"
#include "support/client.h"
#include "ui/windows/window_name.h"

namespace {

// Adds to ClientTest what these tests share: filling in a form, pushing a child protection code
// and counting requests. Several tests drive the client through its windows and then compare Me()
// with MeOnServer(), as both sides have to agree.
struct Account : ClientTest {
  void Fill(std::string_view field, const Text& text) {
    // When the field doesn't come, ASSERT_TRUE leaves this helper before a null node is used; the
    // test itself goes on.
    ASSERT_TRUE(WaitFor(field));
    FindVisible(field)->Get<InputField>()->SetText(text);
  }
  // Code 0 lifts the protection again. The wait gives the client time to handle the message, so
  // callers can check the result at once.
  void Protect(int32_t code) {
    server.PushTo(Me().Id, MsgType::PLAYER_CHILD_PROTECT, WithValue<IntMsg>(code));
    Wait(0.3);
  }
  // Nothing resets the list between calls, so a test has to reckon with the requests of its own
  // earlier steps.
  auto Count(int32_t request) { return std::ranges::count(server.receivedRequests, request); }
};

TEST_F(Account, ABoundPhoneFindsThePlayerAgain) {
  ASSERT_TRUE(EnterLobby());
  int32_t id = Me().Id;
  Click("MoreBtn");
  Click("BindBtn");
  Wait(0.5);
  SavePicture("bind");
  EXPECT_FALSE(FindVisible("BindWxBtn") || FindVisible("BindQQBtn"));
  Click("BindPhoneBtn");
  Fill("PhoneInput", "13800000001");
  Fill("CodeInput", "123456");
  Fill("PasswordInput", "secret12");
  Fill("PasswordInput2", "secret12");
  Click("ConfirmBtn");
  ASSERT_TRUE(WaitFor("MessageDialog"));
  EXPECT_FALSE(IsOpen("PhoneVerifyPanel") || IsOpen("BindConfirmPanel"));
  EXPECT_EQ(KeyValueStore::GetText(Cookie::LAST_LOGIN_TYPE), "phone");
  // The phone number alone must lead to the player: the lookup names neither the code nor the
  // password.
  EXPECT_EQ(server.logins.HolderOf(Json::Parse(R"({"PhoneNo": "13800000001"})")), id);
}

TEST_F(Account, AProtectedPlayerIsWarnedAndThenBarred) {
  ASSERT_TRUE(EnterLobby());
  Me().CPLevel = ChildProtectLevel::Young;
  App::OnFocus(false);
  Click("PlayBtn");
  Click("Slot/Game1");
  ASSERT_TRUE(WaitFor("TeamPanel"));
  EXPECT_EQ(Count(ReqType::PLAYER_CLIENT_FOCUS), 1);

  // The end lies 20 seconds ahead, which leaves room to see the countdown before the dialog takes
  // over.
  server.PushTo(Me().Id, MsgType::PLAYER_CP_TIME_END, WithValue<LongMsg>(LocalServer::Now() + 20'000));
  Protect(ErrCode::PLAYER_CHILD_PROTECT_FORBID_GAME);
  EXPECT_FALSE(MeManager::MainTeam() || IsOpen("TeamPanel"));
  while (!WindowManager::Instance()->myWindowList.empty()) CloseWindow();
  Wait(0.5);
  SavePicture("protect_warning");
  EXPECT_TRUE(FindVisible("CountDownUI"));
  ASSERT_TRUE(WaitFor("ChildProtectDialog"));
  Wait(0.5);
  SavePicture("protect_dialog");
  // A Young player isn't offered to verify himself; the Uncertified one below gets the button,
  // which leads to IDVerifyPanel.
  EXPECT_FALSE(FindVisible("VerifyBtn"));
  Protect(0);
  EXPECT_FALSE(IsOpen("ChildProtectDialog") || FindVisible("CountDownUI"));

  Protect(ErrCode::PLAYER_GUEST_CANNOT_LOGIN);
  EXPECT_EQ(TextOf("VerifyBtn"), LanguageManager::GetText("upgrade_account"))
      << "also in the window that had hidden it";
  Protect(0);
  Me().CPLevel = MeOnServer().CPLevel = ChildProtectLevel::Uncertified;
  Protect(ErrCode::PLAYER_CHILD_PROTECT_FORBID_GAME);
  Click("VerifyBtn");
  ASSERT_TRUE(WaitFor("IDVerifyPanel"));
  Wait(0.5);
  SavePicture("id_verify");
  CloseWindow();
  Click("ExitBtn");
  EXPECT_TRUE(WaitForScene("Login"));
}

// Enters card numbers one after another and checks message, level and reward. Digits 7 to 14 of a
// number are the birthday, which is compared with the server's day.
TEST_F(Account, TheIdentityCardTellsWhoIsAMinor) {
  using enum ChildProtectLevel;
  ASSERT_TRUE(EnterLobby());
  MeManager::Instance()->Logout();
  ASSERT_TRUE(WaitForScene("Login"));
  Click("OrvellLoginBtn");
  ASSERT_TRUE(WaitForScene("NewLobby"));
  int32_t diamonds = Me().Diamond();
  Click("ProfileBtn");
  // Today is the 26th of December 2026, wherever this test runs.
  int64_t offset = TimeManager::ServerLocalTimeOffset.exchange(0);
  auto before = Me().CPLevel;
  // 20080230 is no date, the second number has 16 characters instead of 18, and 20261227 is
  // tomorrow, so these three fail. 20081227 makes 17 years, Senior; 20081226 makes 18 today,
  // Adult; 20101227 makes 15, Young; 20181227 makes 7, Child. The failing cards stand first
  // because `before` is read once, ahead of the loop, and would be out of date after a success.
  for (auto [card, level] : {std::pair("110101200802300012", Uncertified),
                             {"1101012008122600", Uncertified},
                             {"110101202612270012", Uncertified},
                             {"110101200812270012", Senior},
                             {"11010120081226001X", Adult},
                             {"110101201012270012", Young},
                             {"110101201812270012", Child}}) {
    Click("OrvellUserCenterBtn");
    Fill("AccountCenterPanel/InputField", card);
    Wait(0.3);
    SavePicture("account_center");
    Click("AccountCenterPanel/ConfirmBtn");
    bool failed = level == Uncertified;
    auto told = LanguageManager::GetText(failed ? "PLAYER_ID_VERIFY_FAILED" : "id_verified");
    auto* where = failed ? "MessageDialog/Content" : "SystemMsgPanel/MsgText";
    auto expected = failed ? before : level;
    // The text alone would not do, as the line of the preceding success may still be shown. The
    // level tells them apart: no two successes in a row share one.
    ASSERT_TRUE(WaitUntil([&] { return TextOf(where) == told && Me().CPLevel == expected; }, 10)) << card;
    EXPECT_EQ(IsOpen("AccountCenterPanel"), level == Uncertified) << "he may correct it";
    EXPECT_EQ(MeOnServer().CPLevel, expected) << card;
    if (!failed) continue;
    // First the message, then the account center, which a failure leaves open.
    CloseWindow();
    CloseWindow();
  }
  // Four cards are accepted, but the 50 diamonds may be given for one of them alone.
  EXPECT_EQ(Me().Diamond(), diamonds + 50) << "once";
  // The offset is static and outlives the test, so the old value is put back.
  TimeManager::ServerLocalTimeOffset = offset;
}

TEST_F(Account, ABirthdayBeginsAtTheServersMidnight) {
  ASSERT_TRUE(EnterLobby());
  int64_t offset = TimeManager::ServerLocalTimeOffset;
  // It is the 27th of December 2026 there, and by UTC still the 26th, on which this player is 15 years old.
  TimeManager::ServerLocalTimeOffset = 10 * int64_t{3'600'000};
  // The card number goes in as the token. Its birthday 20101227 makes the player 16 on the
  // server's day, thus Senior; counted by UTC he would be Young, as in the test above.
  OperPlayerIDVerify::DoOperation("", "", "", /*token=*/"110101201012270012", "", "", {});
  EXPECT_TRUE(WaitUntil([] { return Me().CPLevel == ChildProtectLevel::Senior; }, 5));
  TimeManager::ServerLocalTimeOffset = offset;
}

TEST_F(Account, AMinorPlaysNinetyMinutesADay) {
  ASSERT_TRUE(EnterLobby());
  MeOnServer().CPLevel = Me().CPLevel = ChildProtectLevel::Young;
  auto& protection = server.Get<ChildProtectionService>();
  // Sets the time played today directly, given in seconds and stored in milliseconds. The id is
  // copied, so the lambda doesn't depend on Me() after the restart.
  auto hasPlayed = [&, id = Me().Id](int64_t seconds) { protection.saved.Days[id].Played = seconds * 1000; };
  Wait(2.2);
  // About 5'398'000 of 5'400'000 ms are left. The tolerance of 1500 ms still excludes the full
  // time, so the clock must have run.
  EXPECT_NEAR(protection.TimeLeft(MeOnServer()), 90 * 60'000 - 2000, 1500);
  // Five seconds short of 85 minutes, where the warning is due. The ten seconds that follow would
  // pass that mark if they counted while the game is out of focus.
  hasPlayed(85 * 60 - 5);
  App::OnFocus(false);
  Wait(10);
  EXPECT_EQ(Me().GetCPErrCode(), 0) << "he was elsewhere";
  server.DropPlayerConnections();
  // The new connection must still know that the player is away, or the five seconds that are left
  // would be used up here.
  Wait(15);
  EXPECT_EQ(Me().GetCPErrCode(), 0) << "and still is, after a broken link";
  App::OnFocus(true);
  Wait(10);
  EXPECT_EQ(Me().GetCPErrCode(), ErrCode::PLAYER_CHILD_PROTECT_FORBID_GAME);
  // The mark is passed about five seconds into the wait of ten, so some 295 of the 300 seconds
  // remain.
  EXPECT_NEAR(TimeManager::CalTimeRemain(Me().CPWarningEndTime), 5 * 60, 10);
  EXPECT_TRUE(FindVisible("CountDownUI") && !IsOpen("ChildProtectDialog"));
  OtherClient bob(*this, "bob");
  EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_CHALLENGE, List<int32_t>{13, Me().Id, 1}).errCode,
            ErrCode::PLAYER_BE_CHALLENGE_CHILD_PROTECT);

  // The whole allowance is used up, so the dialog has to meet him after the next login.
  hasPlayed(90 * 60);
  Restart();
  ASSERT_TRUE(EnterLobby());
  EXPECT_TRUE(WaitFor("ChildProtectDialog"));
  // A day later the old day's time no longer counts, and the dialog has to go without a click.
  clock.Advance(24 * 60 * 60'000);
  EXPECT_TRUE(WaitUntil([] { return Me().GetCPErrCode() == 0 && !IsOpen("ChildProtectDialog"); }, 30));
}

TEST_F(Account, ALostLinkCoversTheLobbyUntilItIsBack) {
  ASSERT_TRUE(EnterLobby());
  WindowManager::Instance()->Popup(WindowName::CONNECT_PANEL);
  EXPECT_FALSE(IsOpen("ConnectPanel")) << "no login is under way";
  server.DropConnections();
  ASSERT_TRUE(WaitUntil([] { return IsOpen("ReconnectPanel"); }, 5));
  Step();
  SavePicture("reconnect");
  // Nobody presses anything here: the client has to connect by itself, and the panel goes once it
  // has.
  EXPECT_TRUE(WaitUntil([] { return !IsOpen("ReconnectPanel"); }, 30));
  EXPECT_EQ(ConnectManager::Instance()->Status, ConnectStatus::Success);
}

TEST_F(Account, APhotoFromAFileBecomesTheHead) {
  // The storage runs in real time, so the test has to wait for it.
  auto stored = [&](auto done) {
    return WaitUntil([&] {
      usleep(2000);
      return done();
    });
  };
  ASSERT_TRUE(EnterLobby());
  Click("ProfileBtn");
  Click("ProfilePage/Head");
  Click("AddBtn");
  // Nothing has been written to AlbumFile yet, so this try ends in a dialog; the second one, after
  // Files::Write, goes through.
  Click("ConfirmBtn");
  ASSERT_TRUE(WaitFor("MessageDialogEx")) << "which tells where the file belongs";
  Wait(0.5);
  SavePicture("photo_file");
  CloseWindow();
  Files::Write(DeviceManager::Instance().AlbumFile(), Bitmap(300, 100, {200, 40, 90}).Png());
  Click("AddBtn");
  Wait(0.5);
  SavePicture("photo_rules");
  Click("ConfirmBtn");
  ASSERT_TRUE(stored([] { return Me().GetImageCount(ImageType::Photo) == 1; }));
  Click("Photo");
  ASSERT_TRUE(WaitFor("MessageDialog")) << "it isn't reviewed yet";
  CloseWindow();
  ASSERT_TRUE(WaitUntil([] { return !FindVisible("Photo/WaitObj"); }, 5));
  Click("Photo");
  // A reference to the field, not a copy: the texture may arrive later, and the lambda below has
  // to see it.
  auto& shown = FindVisible("Photo/RemoteImage")->Get<RawImage>()->texture;
  ASSERT_TRUE(stored([&] { return shown && Me().Icon.starts_with("remote_"); }));
  // The file is 300 wide; what is shown here is a smaller image of it.
  EXPECT_EQ(shown->Width(), 128);
  Wait(0.5);
  SavePicture("photo");
  Click("AddBtn");
  EXPECT_TRUE(IsOpen("MessageDialogEx")) << "one a week";

  // Both wait for the photo in its full size, but one is given another head meanwhile.
  auto head = [&] {
    auto& node = *new Node("Head", FindVisible("SelectIconPanel"));
    node.Add<RawImage>();
    node.Add<RemoteIcon>()->Init(Me().Icon);
    return &node;
  };
  auto *reused = head(), *waiting = head();
  reused->Get<RemoteIcon>()->Init("PlayerIcon/pi1");
  auto builtIn = reused->Get<RawImage>()->texture;
  // When the waiting head has its picture, the photo has been delivered. Only then does the
  // comparison below show that a late photo doesn't replace the built-in picture.
  ASSERT_TRUE(stored([&] { return waiting->Get<RawImage>()->texture != nullptr; }));
  EXPECT_EQ(reused->Get<RawImage>()->texture, builtIn);

  // The photo is in use already when it is blocked, so the head has to fall back to a built-in one
  // on both sides.
  server.Get<SprayService>().Decide(*MeOnServer().GetImageInfo(Me().Icon), ImageState::Block);
  EXPECT_TRUE(WaitUntil([] { return Me().Icon == "PlayerIcon/pi5"; }, 1)) << "nobody wears what the staff has rejected";
  EXPECT_EQ(MeOnServer().Icon, Me().Icon);
}

TEST_F(Account, AHeadThatIsStillAnAddressBecomesAPhoto) {
  WebServer site([](auto&) { return WebServer::Answer{.body = Bitmap(64, 64, {200, 40, 90}).Png()}; });
  ASSERT_TRUE(EnterLobby());
  MeOnServer().Icon = Me().Icon = site.Address() + "/https.png";  // that word keeps it from being made a secure one
  // Entering the lobby anew has the client deal with its head again: the picture behind the
  // address ends up among the player's photos.
  MySceneManager::Instance()->EnterLobbyScene();
  ASSERT_TRUE(WaitUntil(
      [] {
        usleep(2000);
        return Me().GetImageCount(ImageType::Photo) == 1;
      },
      60));
  EXPECT_TRUE(WaitUntil([&] { return Me().Icon == "PlayerIcon/pi0" && MeOnServer().Icon == Me().Icon; }, 2))
      << "until the photo is reviewed";
}

TEST_F(Account, TheLastThreeImagesStayOnTheDevice) {
  ASSERT_TRUE(EnterLobby());
  // Only `first` is given the images, so whatever `later` finds must have come from the storage
  // they share.
  ImageCache first, later;
  first.Init();
  later.Init();
  // The last three are c, d and ../e. So `later` can't find b any more, while `first`, which was
  // given the images itself, still returns a.
  for (auto* key : {"a", "b", "c", "d", "../e"}) first.SetImage(key, Bitmap(2, 2).Png(), ImageType::Spray);
  EXPECT_TRUE(first.GetImage("a", ImageType::Spray) && later.GetImage("c", ImageType::Spray));
  EXPECT_FALSE(later.GetImage("b", ImageType::Spray));
  // The dots in the key must not turn into a step up, out of the storage folder.
  EXPECT_FALSE(std::filesystem::exists(ImageCache::StoragePath() + "/../e"));
}

// A store that agrees to everything and calls back before the request returns, so there is no
// answer to wait for. Tabs part the fields of its answers.
struct WillingStore : AppStore {
  bool CanMakePayment() override { return true; }
  void RequstProductInfo(const Text& name) override {
    iOSIAPManager::Instance()->RequstProductInfoCallBack(name + "\t6.00");
  }
  void BuyProduct(const Text& s) override {
    size_t tab = s.find('\t');
    // What follows the tab is handed back as it came: from `p\tq` the fields t1, p, 7000 times r,
    // and q are made. The tab must be there, as substr(tab) would throw without it.
    iOSIAPManager::Instance()->OnPaySuccess("t1\t" + s.substr(0, tab) + "\t" + std::string(7000, 'r') + s.substr(tab));
  }
};

TEST_F(Account, AReceiptIsKeptUntilTheServerAcceptsIt) {
  List<int32_t> sizes;
  int32_t answer = ErrCode::VERIFY_REQUST_SEQUENCE_ERROR;
  // Runs for each part of a receipt. It sees `answer` by reference, so setting that to 0 further
  // down makes the server accept.
  server.answers[ReqType::PLAYER_CHECK_IOS_IAP] = [&](Call& call) {
    auto& req = call.msg.data.To<PlayerCheckiOSIAPRequest>();
    EXPECT_EQ(Format("{0} {1} {2} {3}", req.ProductId, req.OrderId, req.TransactionId, req.RequstCount), "7 o1 t1 3");
    sizes.push_back(req.Receipt.size());
    // Parts count from 1: of three, parts 1 and 2 pass, and 3 < 3 fails, so the error comes with
    // the last one.
    Require(answer == 0 || req.RequstIndex < req.RequstCount, answer);
    return New<ResponseData>();
  };
  ASSERT_TRUE(EnterLobby());
  const Text order = R"({"OrderId": "o1", "ProdectId": 7})";
  iOSIAPManager::Instance()->Pay(order);
  ASSERT_TRUE(IsOpen("MessageDialog")) << "this device has no store";
  CloseWindow();

  iOSIAPManager::Instance()->Store = std::make_unique<WillingStore>();
  iOSIAPManager::Instance()->Pay(order);
  Wait(2);
  // 7000 characters go out as 3072 + 3072 + 856. After the error the whole receipt follows again,
  // not its last part alone, and then the client stops trying for now.
  EXPECT_EQ(sizes, (List{3072, 3072, 856, 3072, 3072, 856})) << "a sequence error has it sent once more";
  EXPECT_FALSE(IsOpen("MessageBlock"));
  answer = 0;
  // After the restart the receipt has to come from KeyValueStore. Once accepted, it must leave
  // nothing there, neither the list of waiting ones nor the entry of transaction t1.
  Restart();
  ASSERT_TRUE(EnterLobby());
  EXPECT_TRUE(WaitUntil([] { return !KeyValueStore::Has(iOSIAPManager::iOSIAPWaitSendReceiptsKey); }, 5));
  EXPECT_FALSE(KeyValueStore::Has("t1"));
}

TEST_F(Account, TheDeviceTellsWhenThePoolWillBeFull) {
  // Static, as the member functions of a local class can't use ordinary variables of the function
  // around it.
  static std::optional<DateTime> due;
  struct Device : DeviceManagerLinux {
    void NotificationMessage(std::string_view, DateTime time) override { due = time; }
    void CleanNotification() override { due.reset(); }
  };
  ASSERT_TRUE(EnterLobby());
  DeviceManager::Replace(std::make_unique<Device>());
  // Two hours of growth are missing, and the last update lies one hour back, so the pool is full
  // in one hour, which is 3'600'000 ms.
  Me().SetEssencesPool(Me().CalcEssencesPoolMaxValue() - 2.f * Me().CalcEssencesPoolSpeed());
  Me().EssencesPoolUpdateTime = TimeManager::GetTime() - 3'600'000;
  App::OnFocus(false);
  ASSERT_TRUE(due);
  // `due` is in local time and thus ahead of Now() by the local offset, which is taken off before
  // comparing. A minute either way is allowed.
  EXPECT_NEAR(due->TotalMilliseconds() - DateTime::Now().TotalMilliseconds() - DateTime::Now().LocalOffset(), 3'600'000,
              60'000);
  App::OnFocus(true);
  EXPECT_FALSE(due);
  // The manager outlives the test, so the device made for it is taken away again.
  DeviceManager::Replace(nullptr);
}

TEST_F(Account, APingThatCanNotBeSentEndsWithAnError) {
  auto* ping = (new Node("Ping"))->Add<TestPing>();
  bool failed = false;
  ping->OnPingError.Add(ping, [&] { failed = true; });
  ping->Init("nowhere");
  // The name can't be reached, and the error has to come within the next frame, not after a long
  // wait.
  ping->StartPing();
  Step();
  EXPECT_TRUE(failed);
}

TEST_F(Account, OtherAppsAndThePublisherAreBound) {
  struct Device : DeviceManagerLinux {
    bool WXAppInstalled() override { return true; }
    bool QQAppInstalled() override { return true; }
    // Answers within the call, so the test needs no wait between the click and the message.
    void Login(std::string_view type, ResultCallback callback) override { callback(Text(type), 0, "open:token"); }
  };
  ASSERT_TRUE(EnterLobby());
  DeviceManager::Replace(std::make_unique<Device>());
  for (auto [button, type] : {std::pair("BindQQBtn", "qq"), {"BindWxBtn", "weixin"}}) {
    Click("MoreBtn");
    Click("BindBtn");
    Click(button);
    Click("MessageDialog/CloseBtn");
    EXPECT_EQ(KeyValueStore::GetText(Cookie::LAST_LOGIN_TYPE), type);
  }
  DeviceManager::Replace(nullptr);
  MeManager::Instance()->Logout();
  ASSERT_TRUE(WaitForScene("Login"));
  server.newPlayersAreBeginners = true;  // who are told of their account
  ASSERT_TRUE(EnterLobby());
  int32_t id = Me().Id;
  Click("ProfileBtn");
  Click("BindOrvellBtn");
  Click("ConfirmBtn");
  // The two bindings of the loop count as well, so this is the third request.
  ASSERT_TRUE(WaitUntil([&] { return Count(ReqType::PLAYER_BIND) == 3; }, 5));
  Click("ConfirmBtn");
  ASSERT_TRUE(WaitForScene("Login"));

  Click("OrvellLoginBtn");
  Click("ProfileBtn");
  // The publisher's account must lead back to the same player, not to a new one.
  EXPECT_EQ(Me().Id, id);
  EXPECT_TRUE(WaitFor("OrvellUserCenterBtn") && !FindVisible("BindOrvellBtn"));
  Click("LogoutBtn");
  Click("ConfirmBtn");
  EXPECT_TRUE(WaitForScene("Login"));
}

// Checks when the publisher's account may pass from one player to another: not from Ann at level
// 12, but at level 10 after a question, and then not a second time. Bea is the one who wants it.
TEST_F(Account, ThePublishersAccountLeavesNobodyWhoIsAdvancedOrHasLinkedIt) {
  auto logOut = [&] {
    MeManager::Instance()->Logout();
    return WaitForScene("Login");
  };
  ASSERT_TRUE(EnterLobby());
  // The reference is used across logouts, as is `first` below: the server keeps its players while
  // they are away.
  Player& second = MeOnServer();
  second.Name = "Bea";
  ASSERT_TRUE(logOut());
  Click("OrvellLoginBtn");
  ASSERT_TRUE(WaitForScene("NewLobby"));
  Player& first = MeOnServer();  // Ann, of level 12
  ASSERT_TRUE(first.Id != second.Id && logOut());
  server.newPlayersAreBeginners = true;  // who are told of their account
  ASSERT_TRUE(EnterLobby());
  // Ends before the outcome is settled: callers find either a refusal or a question with a
  // ConfirmBtn of its own.
  auto link = [&] {
    Click("ProfileBtn");
    Click("BindOrvellBtn");
    Click("ConfirmBtn");
    Wait(0.5);
  };
  link();
  ASSERT_TRUE(IsOpen("MessageDialog"));
  EXPECT_EQ(TextOf("MessageDialog/Content"),
            LanguageManager::GetErrTextParam(ErrCode::PLAYER_BIND_LEVEL_LIMIT, {"Ann", "12"}));
  WindowManager::Instance()->CloseAll();

  first.Level = 10;
  link();
  EXPECT_NE(TextOf("ConfirmDialog/Content").find("Ann"), std::string::npos);
  // No bind request may go out before the player has answered the question.
  EXPECT_EQ(Count(ReqType::PLAYER_BIND), 0);
  Click("ConfirmDialog/ConfirmBtn");
  Wait(0.5);
  PressBack();
  ASSERT_TRUE(WaitForScene("Login"));
  Click("OrvellLoginBtn");
  ASSERT_TRUE(WaitForScene("NewLobby"));
  // The account opens Bea now; Ann has lost it.
  EXPECT_EQ(Me().Id, second.Id);

  OtherClient third(*this, "third");
  Ref<OrvellAuthInfo> account;
  // Login has to call back at once here, since `account` is read right after it.
  OrvellSdk::Instance().Login([&](const Text& data) { account = SDKUtils::AuthInfo(data); });
  auto query = New<StringArrayRequest>();
  query->List = {Text(SDKUtils::APPSTORE), account->UserId};
  // Level and name are those of the present holder, Bea. The account has passed on once already,
  // so the bind below is refused.
  EXPECT_EQ(third.SendRequest(ReqType::PLAYER_QUERY_BIND_DATA, query).data.To<StringArrayResponse>().List,
            (List<Text>{"12", "Bea", "True"}));
  auto bind = New<PlayerBindThirdpartyRequest>();
  bind->ThirdpartyType = Text(SDKUtils::APPSTORE);
  bind->BindData = account;
  EXPECT_EQ(third.SendRequest(ReqType::PLAYER_BIND, bind).errCode, ErrCode::PLAYER_ALREADY_TWICE);

  auto phone = New<PhoneBindData>();
  phone->PhoneNo = "13800000001";
  bind->ThirdpartyType = "phone";
  bind->BindData = phone;
  EXPECT_EQ(third.SendRequest(ReqType::PLAYER_BIND, bind).errCode, 0);
  OtherClient fourth(*this, "fourth");
  // The same request from another player: a phone number belongs to one player only, and the
  // refusal carries the holder's id.
  auto refusal = fourth.SendRequest(ReqType::PLAYER_BIND, bind);
  EXPECT_EQ(refusal.errCode, ErrCode::PLAYER_ID_BIND_OTHERS);
  EXPECT_EQ(refusal.data.To<IntResponse>().Val, third.id);
}

}  // namespace
