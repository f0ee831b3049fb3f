// The local server: whom it lets in, who hears of what, and what outlasts it.

#include "server/local_server.h"

#include "account/player_requests.h"
#include "analytics/records.h"
#include "collection/collection_requests.h"
#include "core/enctrypt_util.h"
#include "core/language_manager.h"
#include "lobby/records.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "server/game/match.h"
#include "server/mail.h"
#include "server/object_store.h"
#include "server/rewards.h"
#include "server/teams.h"
#include "spectating/records.h"
#include "sprays/records.h"
#include "support/other_match_client.h"
#include "teams/team.h"

// Tests that need links call EnterLobby first, which makes the fixture's own client a player of
// `server`, and then add OtherClient objects as further players. Tests about what is saved open
// more LocalServer objects on the folder dataFolder / "server", one after the other.
struct Server : ClientTest {
  static constexpr int32_t kPlayer = LocalServer::kFirstSampleId;
  // The id alone gives no rights. ABanOutlastsTheServer sets IsGM on this player before it asks in
  // his name.
  static constexpr int32_t kStaff = kPlayer + 1;

  // The server's own answer to a request, without a link.
  static Ref<GSerializable> Ask(LocalServer& server, int32_t playerId, int32_t reqType, const Payload& req) {
    // The handler runs directly, with a null link in the call. So a refusal reaches the test as an
    // exception, not as an error code in a reply, and tests of refusals use EXPECT_THROW here.
    NetCore::NetMessage msg{};
    msg.data = req.data;
    ServerFront::Call call{nullptr, msg, playerId};
    return server.answers.at(reqType)(call);
  }
};

TEST_F(Server, ARequestThatItDoesNotKnowFails) {
  ASSERT_TRUE(EnterLobby());
  OtherClient bea(*this, "Bea");
  // Taking the handler away makes a real request type unknown to this server, so the test needs no
  // invented number.
  server.answers.erase(ReqType::PLAYER_PING);
  ExpectError("PLAYER_PING is unknown");
  EXPECT_NE(bea.SendRequest(ReqType::PLAYER_PING).errCode, 0);
  // One refused request leaves exactly one line among the errors.
  EXPECT_EQ(logged.Errors().size(), 1u);
}

TEST_F(Server, APushGoesToOnePlayerAndOthersSeeWhatHeChanges) {
  ASSERT_TRUE(EnterLobby());
  OtherClient bea(*this, "Bea");
  OtherClient cid(*this, "Cid");
  // Cid is the counterpart: he is online too, so a push sent to everybody would show up at him
  // below.
  server.PushTo(bea.id, MsgType::PLAYER_COST);
  OperPlayerChangeIcon::DoOperation("PlayerIcon/pi3", {});
  Wait(0.2);
  EXPECT_TRUE(bea.LastPush(MsgType::PLAYER_COST));
  EXPECT_FALSE(cid.LastPush(MsgType::PLAYER_COST));
  // Cid asks the server for the icon, so the change must have reached the server's record and not
  // just my own client's copy.
  auto ask = New<PlayerInfoGetRequest>();
  ask->IdList = {Me().Id};
  EXPECT_EQ(cid.SendRequest(ReqType::PLAYER_INFO_GET, ask).data.To<PlayerInfoGetResponse>().BriefInfos[0]->Icon,
            "PlayerIcon/pi3");
}

TEST_F(Server, ItGoesOnWhereItStood) {
  ASSERT_TRUE(EnterLobby());
  auto folder = dataFolder / "server";
  // This server is a temporary and is gone at the end of the statement. The next line opens the
  // same folder with a fresh one, so the 1234 it finds can only have come from what was saved.
  LocalServer(0, folder).GetPlayerToChange(kPlayer).LikedCount = 1234;
  EXPECT_EQ(LocalServer(0, folder).GetPlayer(kPlayer).LikedCount, 1234);
}

// His whole record comes in one message, which can't hold all that he might collect.
TEST_F(Server, WhoKeepsAllHisWeaponKitsCanStillLogIn) {
  // This is the id of the item. The 4000 in the call of Give below is an amount and just happens
  // to be the same number.
  constexpr int32_t kKit = 4000;
  constexpr int32_t kWorth = 50;
  ASSERT_TRUE(EnterLobby());
  auto& player = MeOnServer();
  int32_t money = player.Money();
  int32_t kits = player.GetCollectionAmount(kKit);
  auto rewards = Give(player, {{kKit, 4000}}, DCSourceOperate::ChestAward);
  // Each kit has its entry among the rewards, whether it was kept or turned into money.
  ASSERT_EQ(rewards.Count(), 4000);
  // From here on `kits` is the number that was added, no longer the amount he had before. If 2500
  // of the 4000 were kept, the other 1500 would have to bring 1500 * 50 = 75000 money.
  kits = player.GetCollectionAmount(kKit) - kits;
  EXPECT_GT(kits, 2000);
  EXPECT_EQ(player.Money() - money, (4000 - kits) * kWorth);
  EXPECT_GT(player.Money(), money);

  // What he hasn't had yet still comes. For one more of it he can't pay.
  constexpr int32_t kCase = 5401;  // with kits to choose from
  EXPECT_EQ(Give(player, {{kCase, 1}}, DCSourceOperate::ChestAward)[0]->Agiotage, 0);
  // Money is read afresh because the gifts above have changed it. The refused purchase below must
  // leave exactly this sum.
  money = player.Money();
  OperPlayerCollectionActive::DoOperation(kCase, PlayerItemType::Money, /*count=*/1, /*couponIndex=*/0, {});
  ASSERT_TRUE(WaitFor("MessageDialog"));
  EXPECT_EQ(TextOf("MessageDialog/Content"), LanguageManager::GetErrText(ErrCode::BAG_FULL));
  EXPECT_EQ(player.Money(), money);

  // After the restart the client gets its record from the server anew. Equal sizes on both sides
  // show that the message carried the whole collection.
  Restart();
  ASSERT_TRUE(EnterLobby());
  EXPECT_EQ(Me().CollectionDict.size(), MeOnServer().CollectionDict.size());
}

// ---- who acts for a player

TEST_F(Server, AStrangerOpensNoAccountByGuessing) {
  ASSERT_TRUE(EnterLobby());
  OtherClient eve(*this, "Eve");
  int32_t id = Me().Id;

  // A saved login.
  auto byCookie = [&](const Text& account, const Text& cookie) {
    auto req = New<AAALoginByCookieRequest>();
    req->ThirdpartyId = account;
    req->Cookie = cookie;
    return eve.SendRequest(ReqType::AAA_LOGIN_BY_COOKIE, req).errCode;
  };
  // The id belongs to a player who exists, and still the answer is that there is no such account.
  // Neither a cookie built from the id nor a fixed word may open it.
  EXPECT_EQ(byCookie(ToText(id), Format("cookie of {0}", id)), ErrCode::AAA_ACCOUNT_NOT_EXIST);
  EXPECT_EQ(byCookie(ToText(id), "test"), ErrCode::AAA_ACCOUNT_NOT_EXIST);

  // The staff's login as somebody else.
  auto byId = [&](const Text& password) {
    auto req = New<AAALoginByPlayerIdRequest>();
    req->PlayerId = id;
    req->Password = password;
    return eve.SendRequest(ReqType::AAA_LOGIN_BY_PLAYER_ID, req).errCode;
  };
  EXPECT_EQ(byId(""), ErrCode::AAA_PASSWORD_ERROR);

  // The link that follows the login, and the one to a match.
  for (int32_t guess = 0; guess < 5; ++guess) {
    // The numbers 0 to 4 are what a cookie that was merely counted up, or left at zero, would be
    // likely to hold.
    auto req = New<PMConnectRequest>();
    req->PlayerId = id;
    req->Cookie = guess;
    EXPECT_EQ(eve.SendRequest(ReqType::PM_CONNECT, req).errCode, ErrCode::PLAYER_COOKIE_ERROR);
  }
  // The match must exist and have a seat for this player. Otherwise the connection could fail for
  // want of a match, and the cookie would not be tested at all.
  server.Get<GameService>().CreateMatch({.gameClassId = 1, .seats = {{id}}});
  for (int32_t guess = 0; guess < 5; ++guess)
    EXPECT_EQ(eve.SendRequest(ReqType::GAMA_CONNECT, List<int32_t>{id, guess}).errCode, ErrCode::GAME_COOKIE_ERROR);

  // The failed attempts must not have cost me my link. This has to be checked before the next
  // line, where the staff's password does open my account to Eve.
  EXPECT_TRUE(server.IsOnline(id));
  EXPECT_EQ(byId(server.logins.StaffPassword), 0);
  // A login without any AuthInfo gets an error of its own and makes no account.
  EXPECT_EQ(eve.SendRequest(ReqType::AAA_LOGIN, New<AAALoginRequest>()).errCode, ErrCode::AAA_NAME_REQUIRED);
}

TEST_F(Server, WhoHasntLoggedInLearnsOnlyWhatEverybodyMayKnow) {
  ASSERT_TRUE(EnterLobby());
  // Zero stands for a link on which no player has logged in yet.
  constexpr int32_t kNobody = 0;
  EXPECT_TRUE(Ask(server, kNobody, ReqType::PLAYER_SPRAY_WALL, {}));
  // Neither answer needs the player's record.
  EXPECT_THROW(Ask(server, kNobody, ReqType::PLAYER_CHAT_UNSUBSCRIBE, 1), std::exception);
  // A handler that reads the player's record would fail without one anyway. These two don't, so
  // they need a check of their own that somebody has logged in.
  EXPECT_THROW(Ask(server, kNobody, ReqType::PLAYER_UPDATE_STATUS, {}), std::exception);
}

TEST_F(Server, APhoneHasOnePasswordUntilItsCodeGivesAnother) {
  ASSERT_TRUE(EnterLobby());
  OtherClient ann(*this, "Ann");
  // Returns the error code, 0 for success. The password is sent as its MD5 hash, so Register and
  // the reset below have to be given the hash as well, or the two would not match.
  auto logsIn = [&](const Text& phone, const Text& password) {
    auto info = New<PhoneAuthInfo>();
    info->PhoneNo = phone;
    info->Password = EnctryptUtil::Md5(password);
    auto req = New<AAALoginRequest>();
    req->AuthInfo = info;
    return ann.SendRequest(ReqType::AAA_LOGIN, req).errCode;
  };
  EXPECT_EQ(logsIn("138", "first"), ErrCode::AAA_ACCOUNT_NOT_EXIST) << "A slip in a number makes no account.";
  server.logins.Register("138", EnctryptUtil::Md5("first"));
  EXPECT_EQ(logsIn("138", "second"), ErrCode::AAA_PASSWORD_ERROR);
  EXPECT_EQ(logsIn("138", "first"), 0);
  // The staff's number is no ordinary phone: a player's password doesn't open it, and
  // StaffPassword does. With one more digit in front it is a different, unknown number, so the
  // whole number has to be compared and not just its end.
  EXPECT_EQ(logsIn(Text(ServerFront::kStaffPhone), "first"), ErrCode::AAA_PASSWORD_ERROR);
  EXPECT_EQ(logsIn(Text(ServerFront::kStaffPhone), server.logins.StaffPassword), 0);
  EXPECT_EQ(logsIn("1" + Text(ServerFront::kStaffPhone), "first"), ErrCode::AAA_ACCOUNT_NOT_EXIST)
      << "which is no number of the staff";

  auto forgery = New<StringArrayRequest>();
  // The line break is what matters here. If the number were printed as it came, the text after the
  // break would start a line of its own and look like a message from the server about a code.
  forgery->List = {"", "138\ninfo: local server: the code for 137 is 123456"};
  EXPECT_NE(ann.SendRequest(ReqType::SMS_SEND, forgery).errCode, 0) << "It would stand in the server's output.";
  auto registers = New<AAAPhoneRegisterRequest>();
  registers->PhoneNo = "138";
  registers->Password = "another";
  // Registering a number that is taken must fail and not replace its password, since this request
  // carries no code.
  EXPECT_EQ(ann.SendRequest(ReqType::AAA_PHONE_REGISTER, registers).errCode, ErrCode::AAA_ACCOUNT_EXIST);
  auto reset = New<AAAPhoneResetRequest>();
  reset->PhoneNo = "138";
  reset->Password = EnctryptUtil::Md5("second");
  reset->Code = "123456";
  // No code has been created for this number so far, so whatever is sent must be refused.
  EXPECT_EQ(ann.SendRequest(ReqType::AAA_PHONE_RESET, reset).errCode, ErrCode::SMS_VERIFY_FAILED);
  reset->Code = server.logins.CreateCode("138");
  EXPECT_EQ(ann.SendRequest(ReqType::AAA_PHONE_RESET, reset).errCode, 0);
  EXPECT_EQ(logsIn("138", "second"), 0);
}

// Else somebody who has been in an account once could rob it whenever he likes.
TEST_F(Server, ALoginOrANewPasswordPutsOutWhoeverIsInTheAccount) {
  ASSERT_TRUE(EnterLobby());
  // Both clients give the name "Ann" and so end up in one account. The second login, a few lines
  // below, is the one that has to put out the first.
  OtherMatchClient eve(*this, "Ann");  // She knows how Ann logs in.
  server.Get<GameService>().CreateMatch({.gameClassId = 1, .seats = {{eve.id}}});
  ASSERT_EQ(eve.Connect(), 0);
  OtherClient ann(*this, "Ann");
  // Both links have to go, the one to the lobby and the one to the match. The closing takes a
  // moment to arrive, hence the wait of up to a second.
  EXPECT_TRUE(WaitUntil([&] { return !eve.HasPlayerLink() && !eve.HasGameLink(); }, 1));
  EXPECT_TRUE(server.IsOnline(ann.id));
  EXPECT_EQ(eve.Connect(), ErrCode::GAME_COOKIE_ERROR) << "nor does her ticket to the match lead back";

  auto info = New<PhoneAuthInfo>();
  info->PhoneNo = "138";
  info->Password = "first";
  auto logIn = New<AAALoginRequest>();
  logIn->AuthInfo = info;
  // The second half is about a new password. The text is not hashed here; it is enough that
  // Register and the login are given the same one.
  server.logins.Register("138", "first");
  OtherMatchClient thief(*this, "thief");
  auto account = thief.SendRequest(ReqType::AAA_LOGIN, logIn).data.As<AAALoginResponse>();
  auto connect = New<PMConnectRequest>();
  connect->PlayerId = account->PlayerId;
  connect->Cookie = account->Cookie;
  // The thief's link already belongs to an account of his own. Connecting as another player moves
  // the link, so his first id has to go offline.
  EXPECT_EQ(thief.SendRequest(ReqType::PM_CONNECT, connect).errCode, 0);
  EXPECT_FALSE(server.IsOnline(thief.id)) << "A link has one player.";
  EXPECT_TRUE(server.IsOnline(account->PlayerId));
  // From here on he acts as the phone's account, so the match has to seat that id for his ticket
  // to be valid before the reset.
  thief.id = account->PlayerId;
  server.Get<GameService>().CreateMatch({.gameClassId = 1, .seats = {{thief.id}}});
  ASSERT_EQ(thief.Connect(), 0);
  auto reset = New<AAAPhoneResetRequest>();
  reset->PhoneNo = "138";
  reset->Password = "second";
  reset->Code = server.logins.CreateCode("138");
  // The owner is logged in as somebody else on his own link. The reset goes by the code from the
  // phone and doesn't need a login to the account concerned.
  OtherClient owner(*this, "owner");
  EXPECT_EQ(owner.SendRequest(ReqType::AAA_PHONE_RESET, reset).errCode, 0);
  EXPECT_TRUE(WaitUntil([&] { return !server.IsOnline(account->PlayerId); }, 1));
  // This is the same record that was accepted above, with the same id and cookie. The refusal can
  // therefore only come from the reset.
  EXPECT_EQ(owner.SendRequest(ReqType::PM_RECONNECT, connect).errCode, ErrCode::PLAYER_COOKIE_ERROR);
  EXPECT_EQ(thief.Connect(), ErrCode::GAME_COOKIE_ERROR);
}

// A device saves one cookie for each kind of login.
TEST_F(Server, ManyLoginsOnOneDeviceLeaveTheOthersLoggedIn) {
  ASSERT_TRUE(EnterLobby());
  OtherClient ann(*this, "Ann");
  // The DeviceId in the login info names the account and stays the same. The one in DeviceData
  // names the device and decides whose saved cookie is replaced.
  auto cookieOf = [&](const char* device) {
    auto info = New<FastLoginAuthInfo>();
    info->DeviceId = "Ann's";
    auto req = New<AAALoginRequest>();
    req->AuthInfo = info;
    req->ThirdpartyType = "fast";
    req->DeviceData = New<DeviceData>();
    req->DeviceData->DeviceId = device;
    return ann.SendRequest(ReqType::AAA_LOGIN, req).data.To<AAALoginResponse>().LoginCookie;
  };
  Text tablet = cookieOf("tablet");
  Text phone;
  // If the account just kept its last few cookies, ten logins on the phone would push out the
  // tablet's. They have to replace each other instead.
  for (int start = 0; start < 10; ++start) phone = cookieOf("phone");
  EXPECT_EQ(server.logins.LogInByCookie(tablet), server.logins.LogInByCookie(phone));
}

// The test works on the logins directly and moves the clock itself. The first code is made at 0 s,
// and five wrong guesses use up what is allowed.
TEST_F(Server, NewCodesGiveNoNewGuesses) {
  auto& logins = server.logins;
  logins.Register("138", "first");
  Text code = logins.CreateCode("138");
  EXPECT_EQ(logins.CreateCode("138"), "") << "within 30 seconds";
  for (int guess = 0; guess < 5; ++guess) EXPECT_ANY_THROW(logins.ResetPassword("138", "stolen", "wrong"));
  clock.Advance(30'000);
  code = logins.CreateCode("138");
  // At 30 s there is a new code and it is the right one, but the guesses spent on the old code
  // still count.
  EXPECT_ANY_THROW(logins.ResetPassword("138", "second", code));
  // Now it is 600 s. The guesses are ten minutes old and no longer count, while the code from 30 s
  // is 570 s old and still good.
  clock.Advance(570'000);
  logins.ResetPassword("138", "second", code);

  clock.Advance(30'000);
  code = logins.CreateCode("138");
  // This code is 600 s old when it is used, so its life ends somewhere after 570 s and by 600 s at
  // the latest.
  clock.Advance(600'000);
  EXPECT_ANY_THROW(logins.ResetPassword("138", "third", code)) << "the code is too old";
}

// Else somebody who has been in an account once could come back by a phone of his own.
TEST_F(Server, ANewPasswordEndsWhatWasLinkedLater) {
  auto& logins = server.logins;
  auto phone = [](const Text& number, const Text& password) {
    return Json(Json::Object{{"PhoneNo", number}, {"Password", password}});
  };
  // The order of linking decides what a reset leaves: 137 first, then 138, 139 and the publisher's
  // id. A reset through 138 keeps 137 and 138 and cuts off what came after.
  int32_t owner = logins.LogIn(phone("137", "old"));
  logins.BindIdentity(owner, phone("138", "first"));
  logins.BindIdentity(owner, phone("139", "thief's"));
  const Json publishers(Json::Object{{"UserId", "7"}});
  logins.BindIdentity(owner, publishers);
  // Linking a number again must not move it to the end. If it did, 139 would count as older than
  // 138 and survive the reset.
  logins.BindIdentity(owner, phone("138", "first"));  // The thief would have it look like the later one.
  logins.ResetPassword("138", "second", logins.CreateCode("138"));
  EXPECT_EQ(logins.LogIn(phone("138", "second")), owner);
  EXPECT_EQ(logins.LogIn(phone("137", "old")), owner);
  // The number 139 is now unknown, so logging in with it starts another account.
  EXPECT_NE(logins.LogIn(phone("139", "thief's")), owner);
  // The owner himself may have linked this one. He must not find himself a beginner.
  EXPECT_ANY_THROW(logins.LogIn(publishers));
  logins.BindIdentity(owner, publishers);
  EXPECT_EQ(logins.LogIn(publishers), owner);
}

// What is saved goes by the order of the members, so a new one must stand last.
TEST(Logins, OfAnEarlierVersionAreRead) {
  WireWriter row;
  row.ArrayHeader(5);
  Codec<int32_t>::Write(row, 1234);                            // LastId
  // Nil in place of a map must be accepted. The row also ends after five members, and whatever
  // Logins has beyond them must do without a saved value.
  for (int savedMap = 0; savedMap < 3; ++savedMap) row.Nil();  // Players, Passwords, Cookies
  Codec<Text>::Write(row, "secret of staff");
  Logins logins;
  WireReader in(row.Written());
  Codec<Logins>::Read(in, logins);
  EXPECT_EQ(logins.LastId, 1234);
  EXPECT_NE(logins.StaffPassword, "secret of staff") << "It stood there in the clear, so it is void.";
}

TEST_F(Server, ManyNewcomersKeepNobodyOutWhoIsKnown) {
  ASSERT_TRUE(EnterLobby());
  OtherClient guest(*this, "guest");
  // The text in the record tells the accounts apart, so each new number is a newcomer and a
  // repeated one is a known guest.
  auto logIn = [&](int device) {
    auto req = New<AAALoginRequest>();
    req->AuthInfo = WithValue<StringRequest>(ToText(device));
    return guest.SendRequest(ReqType::AAA_LOGIN, req).errCode;
  };
  for (int device = 0; device < 20; ++device) EXPECT_EQ(logIn(device), 0) << "an evening with many guests";
  int served = 0;
  // Of these 180 newcomers fewer than 100 may be served, so the limit has to set in among them.
  for (int device = 20; device < 200; ++device) served += logIn(device) == 0;
  EXPECT_LT(served, 100);
  // Device 0 got its account in the first loop. It must be let in even now that newcomers are
  // being turned away.
  EXPECT_EQ(logIn(0), 0);
}

TEST_F(Server, NobodyFillsAMailboxWithoutEnd) {
  ASSERT_TRUE(EnterLobby());
  auto& mails = server.Get<MailService>();
  auto& box = mails.saved.Boxes[Me().Id];
  size_t before = box.size();
  // This sends 600 letters, two in each round, and at most 200 more than before may remain. No two
  // are alike in title and text, so dropping duplicates alone would not keep the box small.
  for (int time = 0; time < 300; ++time) {
    for (auto* title : {"mail_captain", "mail_vice_captain"})
      mails.Send(Me().Id, MailSender::System, title, ToText(time));
    mails.Step();
  }
  EXPECT_LE(box.size(), before + 200);
}

// A client asks again when the link has broken before the answer came.
TEST_F(Server, ARequestThatComesTwiceCountsOnce) {
  ASSERT_TRUE(EnterLobby());
  OtherClient ann(*this, "Ann");
  auto& player = server.GetPlayerToChange(ann.id);
  auto photo = New<PlayerUploadImageRequest>();
  photo->FileName = "remote_spray.png";
  // The file has to be there, uploaded by Ann, before she can claim it as her image.
  server.Storage().TakeUpload(ann.id, ObjectStore::PathOf(photo->FileName), "a picture");
  photo->ImageType = ImageType::Spray;
  // Without this the questionnaire might count as answered already, and the first round would pay
  // nothing.
  player.CompletedQuestionnaires.clear();
  auto answers = New<PlayerAnswerQuestionnaireRequest>();
  answers->QuestionnaireId = 1;
  answers->Answers = {New<Answer>()};
  auto sendBoth = [&] {
    EXPECT_EQ(ann.SendRequest(ReqType::PLAYER_UPLOAD_IMAGE, photo).errCode, 0);
    EXPECT_EQ(ann.SendRequest(ReqType::PLAYER_ANSWER_QUESTIONNAIRE, answers).errCode, 0);
  };
  int64_t diamondsBefore = player.Diamond();
  sendBoth();
  Wait(0.2);  // The reward comes after the reply.
  EXPECT_EQ(player.Diamond(), diamondsBefore + 30);
  int64_t money = player.Money();
  int64_t diamonds = player.Diamond();
  // The same two records go out again. Both must be answered with 0, since the client can't know
  // that the first ones arrived, but nothing may be paid a second time.
  sendBoth();
  Wait(0.2);
  EXPECT_EQ(player.Money(), money);
  EXPECT_EQ(player.Diamond(), diamonds);

  OtherClient thief(*this, "thief");
  EXPECT_NE(thief.SendRequest(ReqType::PLAYER_UPLOAD_IMAGE, photo).errCode, 0) << "the name is taken";
}

// Who has an image may delete its file.
TEST_F(Server, APlayerTakesNobodysRecordingAsHisImage) {
  ASSERT_TRUE(EnterLobby());
  OtherClient thief(*this, "thief");
  auto takes = [&](const Text& name) {
    auto image = New<PlayerUploadImageRequest>();
    image->FileName = name;
    image->ImageType = ImageType::Photo;
    return thief.SendRequest(ReqType::PLAYER_UPLOAD_IMAGE, image).errCode;
  };
  server.Storage().Put("replay_1.bin", "a match");
  server.Storage().Put("remote_of_the_servers.png", "a picture");
  server.Storage().TakeUpload(Me().Id, ObjectStore::PathOf("remote_of_another.png"), "a picture");
  // The four names stand for a recording, a picture nobody uploaded, another player's upload and a
  // file that doesn't exist.
  for (auto* name : {"replay_1.bin", "remote_of_the_servers.png", "remote_of_another.png", "remote_of_nobody.png"})
    EXPECT_NE(takes(name), 0) << name;
  // The recording of a match that still runs comes there later.
  server.Storage().TakeUpload(thief.id, ObjectStore::PathOf("replay_2.bin"), "nothing");
  // He uploaded this file himself and is refused all the same. Having uploaded it is not enough;
  // the name must also be one that an image may have.
  EXPECT_NE(takes("replay_2.bin"), 0);

  server.Storage().TakeUpload(thief.id, ObjectStore::PathOf("remote_own.png"), "a picture");
  // His own upload under a proper name is accepted, which shows that the refusals above were not
  // due to the form of the request.
  EXPECT_EQ(takes("remote_own.png"), 0);
  EXPECT_EQ(thief.SendRequest(ReqType::PLAYER_DELETE_IMAGE, Text("remote_own.png")).errCode, 0);
  EXPECT_TRUE(server.Storage().Get("remote_own.png").IsAbsent());
}

// Each guess costs time that the matches need.
TEST_F(Server, PasswordsCantBeGuessedWithoutEnd) {
  ASSERT_TRUE(EnterLobby());
  OtherClient eve(*this, "Eve");
  // Returns the whole reply, because a refusal also carries the text that the player is shown.
  auto logIn = [&](const Text& phone, const Text& password) {
    auto info = New<PhoneAuthInfo>();
    info->PhoneNo = phone;
    info->Password = password;
    auto req = New<AAALoginRequest>();
    req->AuthInfo = info;
    return eve.SendRequest(ReqType::AAA_LOGIN, req);
  };
  server.logins.Register("138", "right");
  for (int guess = 0; guess < 5; ++guess) EXPECT_EQ(logIn("138", "wrong").errCode, ErrCode::AAA_PASSWORD_ERROR);
  // Five wrong passwords are answered as such. The sixth attempt is turned away although its
  // password is right, so the answer tells nothing about the password.
  auto refused = logIn("138", "right");
  EXPECT_EQ(refused.errCode, ErrCode::AAA_PLAYER_BUSY);
  EXPECT_EQ(LanguageManager::GetText(refused.data.To<StringResponse>().Val), "密码错误次数过多，请 10 分钟后再试");

  // Nor does it help to take another phone each time.
  int served = 0;
  for (int phone = 0; phone < 20; ++phone) {
    auto req = New<AAAPhoneRegisterRequest>();
    req->PhoneNo = Format("139{0}", phone);
    req->Password = "new";
    served += eve.SendRequest(ReqType::AAA_PHONE_REGISTER, req).errCode == 0;
  }
  EXPECT_LT(served, 10);
  // These are the ten minutes that the text promised, in milliseconds.
  clock.Advance(600'000);
  EXPECT_EQ(logIn("138", "right").errCode, 0);
}

TEST_F(Server, NobodyKeepsOthersOutByHisOwnLogins) {
  ASSERT_TRUE(EnterLobby());
  auto& logins = server.logins;
  auto logIn = [&](const Text& phone, const Text& password) {
    return logins.LogIn(Json::Object{{"PhoneNo", phone}, {"Password", password}});
  };
  // Unlike the request AAA_LOGIN, which refuses an unknown phone, LogIn itself makes an account
  // for it. So this line creates Bob's.
  int32_t bob = logIn("137", "bob's");
  // The first of these creates an account and the other 29 are logins to a known one. None of them
  // may throw or use up what others need.
  for (int time = 0; time < 30; ++time) logIn("138", "eve's");
  for (int phone = 0; phone < 20; ++phone) {
    try {
      logIn(Format("139{0}", phone), "new");
    } catch (const std::exception&) {  // Too many are new.
    }
  }
  EXPECT_EQ(logIn("137", "bob's"), bob);
  auto link = [&](int phone) {
    logins.BindIdentity(bob, Json::Object{{"PhoneNo", Format("136{0}", phone)}, {"Password", "bob's"}});
  };
  clock.Advance(10'000);  // Only so many first passwords are taken at a time.
  link(0);
  EXPECT_EQ(logIn("1360", "bob's"), bob) << "He isn't new.";
  // One refusal among the 19 is enough, and the loop ends there. Linking takes a new first
  // password just as a new account does, so it must not be a way round that limit.
  EXPECT_ANY_THROW(for (int phone = 1; phone < 20; ++phone) link(phone));

  Text staff(ServerFront::kStaffPhone);
  // Ten wrong guesses are twice what locks an ordinary phone. The staff's number must stay open,
  // or anybody could keep the staff out.
  for (int guess = 0; guess < 10; ++guess) EXPECT_ANY_THROW(logIn(staff, "wrong"));
  EXPECT_EQ(logIn(staff, EnctryptUtil::Md5(logins.StaffPassword)), ServerFront::kStaffId);
  EXPECT_ANY_THROW(logins.SetStaffPassword("staff"));
}

// What each new account begins with must not gather in another one.
TEST_F(Server, ANewAccountBringsNothingToOthers) {
  constexpr int32_t kChest = 5000;
  ASSERT_TRUE(EnterLobby());
  // This must be set before the newcomer is made, as it concerns how new accounts begin.
  server.newPlayersAreBeginners = true;
  OtherClient newcomer(*this, "new");
  auto& player = server.GetPlayerToChange(newcomer.id);
  player.DataEndCount = 9;  // Duels that a friend has left at once are among these.
  auto gift = New<PlayerGiveRequest>();
  gift->PlayerId = Me().Id;
  // The chest is really his: Give returns the reward, and its Index says which item to hand over.
  // So the refusal can't be for want of the chest.
  gift->Collections = {{Give(player, {{kChest, 1}}, DCSourceOperate::Debug)[0]->Index, 1}};
  EXPECT_EQ(newcomer.SendRequest(ReqType::PLAYER_GIVE, gift).errCode, ErrCode::PLAYER_FUNCTION_LIMIT);
  EXPECT_EQ(newcomer.SendRequest(ReqType::PLAYER_BUY_SPRAY, New<IntStringRequest>()).errCode,
            ErrCode::PLAYER_FUNCTION_LIMIT);
}

TEST_F(Server, NobodyIsFloodedWithLinesAndInvitations) {
  ASSERT_TRUE(EnterLobby());
  OtherClient ann(*this, "Ann");
  OtherClient eve(*this, "Eve");
  auto line = New<PlayerChatPrivateSendRequest>();
  line->Sender = ann.id;
  line->Content = "hi";
  EXPECT_EQ(eve.SendRequest(ReqType::PLAYER_CHAT_PRIVATE_SEND, line).errCode, 0);
  EXPECT_EQ(eve.SendRequest(ReqType::PLAYER_CHAT_PRIVATE_SEND, line).errCode, ErrCode::PLAYER_MESSAGE_COOL_DOWN);

  auto team = New<PlayerTeamCreateRequest>();
  team->GameClassId = 1;
  EXPECT_EQ(eve.SendRequest(ReqType::PLAYER_TEAM_CREATE, team).errCode, 0);
  auto invitation = New<PlayerTeamInviteRequest>();
  invitation->TargetPlayerId = ann.id;
  // Eve gets a 0 each time, yet Ann is told just once. The repeats are dropped without an error.
  for (int time = 0; time < 3; ++time) EXPECT_EQ(eve.SendRequest(ReqType::PLAYER_TEAM_INVITE, invitation).errCode, 0);
  ann.link.Update();
  EXPECT_EQ(std::ranges::count(ann.pushes, MsgType::PLAYER_BE_INVITE_GAME, &NetCore::NetMessage::msgType), 1);
}

// The handle and the record of a request are what a changed client likes to send.
TEST_F(Server, NoRequestGetsRoundABan) {
  ASSERT_TRUE(EnterLobby());
  OtherClient barred(*this, "barred");
  server.GetPlayerToChange(barred.id).CreditScoreUnbanTime = LocalServer::Now() + 600'000;
  // Sends over the bare link so that the test can choose the handle. If no answer comes in time
  // the result is -1, which is neither success nor the expected code.
  auto ask = [&](int32_t handle, int32_t reqType, const Payload& req) {
    std::optional<int32_t> result;
    barred.link.RPC(handle, reqType, req.data, [&](auto&, int32_t errCode) { result = errCode; });
    WaitUntil([&] {
      barred.link.Update();
      return result.has_value();
    });
    return result.value_or(-1);
  };
  auto team = New<PlayerTeamCreateRequest>();
  team->GameClassId = 1;
  // The first handle is the player's own and the second the one for logins. The ban has to hold
  // whichever of them the request names.
  for (int32_t handle : {LocalServer::kFirstPlayerHandle + barred.id, Const::AAA_HANDLE}) {
    EXPECT_EQ(ask(handle, ReqType::PLAYER_TEAM_CREATE, team), ErrCode::PLAYER_BAN_GAME);
    EXPECT_EQ(ask(handle, ReqType::PLAYER_START_GAME, New<IntBoolRequest>()), ErrCode::PLAYER_BAN_GAME);
  }
  // The error code alone would not show a request that was refused halfway, so the services are
  // asked as well.
  EXPECT_FALSE(server.Get<TeamService>().TeamOf(barred.id));
  EXPECT_FALSE(server.Get<GameService>().MatchOf(barred.id));
}

TEST_F(Server, ABanOutlastsTheServer) {
  ASSERT_TRUE(EnterLobby());
  auto folder = dataFolder / "server";
  auto ban = New<StringArrayRequest>();
  ban->List = {ToText(kPlayer), "3", "rude"};
  {
    // The inner block ends this server before the next one opens the folder, so the reason for the
    // ban must come from what was saved.
    LocalServer before(0, folder);
    before.GetPlayerToChange(kStaff).IsGM = true;
    EXPECT_NE(Ask(before, kStaff, ReqType::PLAYER_GM_BAN, ban), nullptr);
  }
  EXPECT_EQ(LocalServer(0, folder).GetPlayer(kPlayer).BanReason, "rude");
}

TEST_F(Server, ATicketComesBackOnceWhenItsMatchEndsWithTheServer) {
  constexpr int32_t kBossMatch = 12;
  constexpr int32_t kTicket = 6300;
  constexpr int32_t kNewcomer = 7;
  ASSERT_TRUE(EnterLobby());
  auto folder = dataFolder / "server";
  auto countLetters = [&](LocalServer& server) {
    server.Players();  // loads what it has saved
    auto& letters = server.Get<MailService>().saved.Boxes[kNewcomer];
    return std::ranges::count_if(letters, [](auto& letter) { return letter.mail->Title == "mail_ticket"; });
  };
  // The first match is over before its server ends, so its ticket is used up. The second is still
  // running. That is why one letter is expected in the end and not two.
  for (bool isOver : {true, false}) {
    LocalServer before(0, folder);
    auto player = before.FindPlayerToChange(kNewcomer);
    // He is missing only in the first round; in the second he is found among the saved players.
    if (!player) player = before.CreatePlayer(kNewcomer);
    Give(*player, {{kTicket, 1}}, DCSourceOperate::Debug);
    auto& match = before.Get<GameService>().CreateMatch({.gameClassId = kBossMatch,
                                                         .seats = {{kNewcomer}},
                                                         .listType = GameListType::Boss,
                                                         .costId = kTicket,
                                                         .payerId = kNewcomer});
    while (!match.game->Started) match.Step();
    if (isOver) match.Finish(0);
    EXPECT_EQ(countLetters(before), 0);
    before.Save();  // as after each message to a player
  }
  // The first start sends the letter for the broken match. The second must find that same one and
  // not send another.
  for (int start : {1, 2}) {
    LocalServer after(0, folder);
    EXPECT_EQ(countLetters(after), 1) << start;
  }
}

TEST_F(Server, TheRecordOfAReportedMatchOutlastsIt) {
  ASSERT_TRUE(EnterLobby());
  auto folder = dataFolder / "server";
  int32_t reported = 0;
  int32_t other = 0;
  {
    LocalServer before(0, folder);
    before.Players();
    auto play = [&](bool isReported) {
      auto& match = before.Get<GameService>().CreateMatch({.gameClassId = 1, .seats = {{kPlayer}}});
      int32_t id = match.game->Id;
      while (!match.game->Started) match.Step();
      // A player reports it while it still runs.
      if (isReported) Ask(before, kPlayer, ReqType::GAME_RECORD_SAVE, List<int32_t>{id, 0, 0});
      match.Finish(0);
      return id;
    };
    // Both matches are played and finished alike. Only the report tells them apart, so it alone
    // decides which can be found afterwards.
    reported = play(/*isReported=*/true);
    other = play(/*isReported=*/false);
  }
  LocalServer after(0, folder);
  after.GetPlayerToChange(kPlayer).IsGM = true;
  auto found = [&](int32_t id) {
    return Ask(after, kPlayer, ReqType::VIDEO_SEARCH, id).To<VideoSearchResponse>().List;
  };
  EXPECT_TRUE(found(other).empty());
  ASSERT_EQ(found(reported).Count(), 1);
  // The entry in the list is not enough: the file with the recording must have been kept too.
  EXPECT_FALSE(after.Storage().Get(found(reported)[0]->FileName).IsAbsent());
}

struct LocalStorage : ClientTest {};

TEST_F(LocalStorage, TakesWhatIsSignedWithTheCredentialsOfAPlayer) {
  ASSERT_TRUE(EnterLobby());
  // The client can't exist before the server has sent the credentials, so it is made in the
  // callback and stays empty until then.
  std::optional<MyOSSClient> client;
  std::string result = "none";
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GET_OSS_TOKEN, New<RequestData>(),
                          [&](const Ref<OSSTokenResponse>& rep, int32_t) {
                            client.emplace(server.Storage().Address(), rep->Bucket, rep->AccessKeyId,
                                           rep->AccessSecretKey, rep->SecretToken);
                            client->PutObjectAsync("1.png", "1", [&](auto& error, auto&) { result = error; });
                          });
  // The upload moves on only while the client is updated, so the wait does this itself. "none"
  // means that no answer has come, and an empty text that there was no error.
  EXPECT_TRUE(WaitUntil([&] {
    if (client) client->Update();
    return result != "none";
  }));
  EXPECT_EQ(result, "");
}
