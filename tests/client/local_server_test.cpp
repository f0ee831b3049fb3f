// The local server: whom it lets in, who hears of what, and what outlasts it.

#include "server/local_server.h"

#include "account/player_requests.h"
#include "collection/collection_requests.h"
#include "core/enctrypt_util.h"
#include "core/language_manager.h"
#include "lobby/records.h"
#include "protocol/req_type.h"
#include "server/game/match.h"
#include "server/mail.h"
#include "server/object_store.h"
#include "server/rewards.h"
#include "spectating/records.h"
#include "sprays/records.h"
#include "support/client.h"

struct Server : ClientTest {
  static constexpr int32_t kPlayer = LocalServer::kFirstSampleId;
  static constexpr int32_t kStaff = kPlayer + 1;

  // The server's own answer to a request, without a link.
  static Ref<GSerializable> Ask(LocalServer& server, int32_t playerId, int32_t reqType, const Payload& req) {
    NetCore::NetMessage msg{};
    msg.data = req.data;
    ServerFront::Call call{nullptr, msg, playerId};
    return server.answers.at(reqType)(call);
  }
};

TEST_F(Server, ARequestThatItDoesNotKnowFails) {
  ASSERT_TRUE(EnterLobby());
  OtherClient bea(*this, "Bea");
  server.answers.erase(ReqType::PLAYER_PING);
  ExpectError("PLAYER_PING is unknown");
  EXPECT_NE(bea.SendRequest(ReqType::PLAYER_PING).errCode, 0);
  EXPECT_EQ(logged.Errors().size(), 1u);
}

TEST_F(Server, APushGoesToOnePlayerAndOthersSeeWhatHeChanges) {
  ASSERT_TRUE(EnterLobby());
  OtherClient bea(*this, "Bea");
  OtherClient cid(*this, "Cid");
  server.PushTo(bea.id, MsgType::PLAYER_COST);
  OperPlayerChangeIcon::DoOperation("PlayerIcon/pi3", {});
  Wait(0.2);
  EXPECT_TRUE(bea.LastPush(MsgType::PLAYER_COST));
  EXPECT_FALSE(cid.LastPush(MsgType::PLAYER_COST));
  auto ask = New<PlayerInfoGetRequest>();
  ask->IdList = {Me().Id};
  EXPECT_EQ(cid.SendRequest(ReqType::PLAYER_INFO_GET, ask).data.To<PlayerInfoGetResponse>().BriefInfos[0]->Icon,
            "PlayerIcon/pi3");
}

TEST_F(Server, ItGoesOnWhereItStood) {
  ASSERT_TRUE(EnterLobby());
  auto folder = dataFolder / "server";
  LocalServer(0, folder).GetPlayer(kPlayer).Name = "Renamed";
  EXPECT_EQ(LocalServer(0, folder).GetPlayer(kPlayer).Name, "Renamed");
}

// His whole record comes in one message, which can't hold all that he might collect.
TEST_F(Server, WhoKeepsAllHisWeaponKitsCanStillLogIn) {
  constexpr int32_t kKit = 4000;
  constexpr int32_t kWorth = 50;
  ASSERT_TRUE(EnterLobby());
  auto& player = MeOnServer();
  int32_t money = player.Money();
  int32_t kits = player.GetCollectionAmount(kKit);
  auto rewards = Give(player, {{kKit, 4000}}, DCSourceOperate::ChestAward);
  ASSERT_EQ(rewards.Count(), 4000);
  kits = player.GetCollectionAmount(kKit) - kits;
  EXPECT_GT(kits, 2000);
  EXPECT_EQ(player.Money() - money, (4000 - kits) * kWorth);
  EXPECT_GT(player.Money(), money);

  // What he hasn't had yet still comes. For one more of it he can't pay.
  constexpr int32_t kCase = 5401;  // with kits to choose from
  EXPECT_EQ(Give(player, {{kCase, 1}}, DCSourceOperate::ChestAward)[0]->Agiotage, 0);
  money = player.Money();
  OperPlayerCollectionActive::DoOperation(kCase, PlayerItemType::Money, /*count=*/1, /*couponIndex=*/0, {});
  ASSERT_TRUE(WaitFor("MessageDialog"));
  EXPECT_EQ(TextOf("MessageDialog/Content"), LanguageManager::GetErrText(ErrCode::BAG_FULL));
  EXPECT_EQ(player.Money(), money);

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
    auto req = New<PMConnectRequest>();
    req->PlayerId = id;
    req->Cookie = guess;
    EXPECT_EQ(eve.SendRequest(ReqType::PM_CONNECT, req).errCode, ErrCode::PLAYER_COOKIE_ERROR);
  }
  server.Get<GameService>().CreateMatch({.gameClassId = 1, .seats = {{id}}});
  for (int32_t guess = 0; guess < 5; ++guess)
    EXPECT_EQ(eve.SendRequest(ReqType::GAMA_CONNECT, List<int32_t>{id, guess}).errCode, ErrCode::GAME_COOKIE_ERROR);

  EXPECT_TRUE(server.IsOnline(id));
  EXPECT_EQ(byId("staff"), 0);
  EXPECT_EQ(eve.SendRequest(ReqType::AAA_LOGIN, New<AAALoginRequest>()).errCode, ErrCode::AAA_NAME_REQUIRED);
}

TEST_F(Server, APhoneHasOnePasswordUntilItsCodeGivesAnother) {
  ASSERT_TRUE(EnterLobby());
  OtherClient ann(*this, "Ann");
  auto logsIn = [&](const Text& phone, const Text& password) {
    auto info = New<PhoneAuthInfo>();
    info->PhoneNo = phone;
    info->Password = EnctryptUtil::Md5(password);
    auto req = New<AAALoginRequest>();
    req->AuthInfo = info;
    return ann.SendRequest(ReqType::AAA_LOGIN, req).errCode;
  };
  EXPECT_EQ(logsIn("138", "first"), 0);
  EXPECT_EQ(logsIn("138", "second"), ErrCode::AAA_PASSWORD_ERROR);
  EXPECT_EQ(logsIn("138", "first"), 0);
  EXPECT_EQ(logsIn(Text(ServerFront::kStaffPhone), "first"), ErrCode::AAA_PASSWORD_ERROR);
  EXPECT_EQ(logsIn(Text(ServerFront::kStaffPhone), "staff"), 0);
  EXPECT_EQ(logsIn("1" + Text(ServerFront::kStaffPhone), "first"), 0) << "which is no number of the staff";

  auto registers = New<AAAPhoneRegisterRequest>();
  registers->PhoneNo = "138";
  registers->Password = "another";
  EXPECT_EQ(ann.SendRequest(ReqType::AAA_PHONE_REGISTER, registers).errCode, ErrCode::AAA_ACCOUNT_EXIST);
  auto reset = New<AAAPhoneResetRequest>();
  reset->PhoneNo = "138";
  reset->Password = EnctryptUtil::Md5("second");
  reset->Code = "123456";
  EXPECT_EQ(ann.SendRequest(ReqType::AAA_PHONE_RESET, reset).errCode, ErrCode::SMS_VERIFY_FAILED);
  reset->Code = server.logins.CreateCode("138");
  EXPECT_EQ(ann.SendRequest(ReqType::AAA_PHONE_RESET, reset).errCode, 0);
  EXPECT_EQ(logsIn("138", "second"), 0);
}

TEST_F(Server, NewCodesGiveNoNewGuesses) {
  auto& logins = server.logins;
  logins.Register("138", "first");
  Text code = logins.CreateCode("138");
  EXPECT_EQ(logins.CreateCode("138"), "") << "within 30 seconds";
  for (int guess = 0; guess < 5; ++guess) EXPECT_ANY_THROW(logins.ResetPassword("138", "stolen", "wrong"));
  clock.Advance(30'000);
  code = logins.CreateCode("138");
  EXPECT_ANY_THROW(logins.ResetPassword("138", "second", code));
  clock.Advance(570'000);
  logins.ResetPassword("138", "second", code);

  clock.Advance(30'000);
  code = logins.CreateCode("138");
  clock.Advance(600'000);
  EXPECT_ANY_THROW(logins.ResetPassword("138", "third", code)) << "the code is too old";
}

// A client asks again when the link has broken before the answer came.
TEST_F(Server, ARequestThatComesTwiceCountsOnce) {
  ASSERT_TRUE(EnterLobby());
  OtherClient ann(*this, "Ann");
  auto& player = server.GetPlayer(ann.id);
  auto photo = New<PlayerUploadImageRequest>();
  photo->FileName = "spray.png";
  photo->ImageType = ImageType::Spray;
  auto answers = New<PlayerAnswerQuestionnaireRequest>();
  answers->QuestionnaireId = 1;
  answers->Answers = {New<Answer>()};
  auto sendBoth = [&] {
    EXPECT_EQ(ann.SendRequest(ReqType::PLAYER_UPLOAD_IMAGE, photo).errCode, 0);
    EXPECT_EQ(ann.SendRequest(ReqType::PLAYER_ANSWER_QUESTIONNAIRE, answers).errCode, 0);
  };
  sendBoth();
  int64_t money = player.Money();
  int64_t diamonds = player.Diamond();
  sendBoth();
  EXPECT_EQ(player.Money(), money);
  EXPECT_EQ(player.Diamond(), diamonds);

  OtherClient thief(*this, "thief");
  EXPECT_NE(thief.SendRequest(ReqType::PLAYER_UPLOAD_IMAGE, photo).errCode, 0) << "the name is taken";
}

TEST_F(Server, ABanOutlastsTheServer) {
  ASSERT_TRUE(EnterLobby());
  auto folder = dataFolder / "server";
  auto ban = New<StringArrayRequest>();
  ban->List = {ToText(kPlayer), "3", "rude"};
  {
    LocalServer before(0, folder);
    before.GetPlayer(kStaff).IsGM = true;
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
  for (bool isOver : {true, false}) {
    LocalServer before(0, folder);
    auto player = before.FindPlayer(kNewcomer);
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
    reported = play(/*isReported=*/true);
    other = play(/*isReported=*/false);
  }
  LocalServer after(0, folder);
  after.GetPlayer(kPlayer).IsGM = true;
  auto found = [&](int32_t id) {
    return Ask(after, kPlayer, ReqType::VIDEO_SEARCH, id).To<VideoSearchResponse>().List;
  };
  EXPECT_TRUE(found(other).empty());
  ASSERT_EQ(found(reported).Count(), 1);
  EXPECT_FALSE(after.Storage().Get(found(reported)[0]->FileName).IsAbsent());
}

struct LocalStorage : ClientTest {};

TEST_F(LocalStorage, TakesWhatIsSignedWithTheCredentialsOfAPlayer) {
  ASSERT_TRUE(EnterLobby());
  std::optional<MyOSSClient> client;
  std::string result = "none";
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GET_OSS_TOKEN, New<RequestData>(),
                          [&](const Ref<OSSTokenResponse>& rep, int32_t) {
                            client.emplace(server.Storage().Address(), rep->Bucket, rep->AccessKeyId,
                                           rep->AccessSecretKey, rep->SecretToken);
                            client->PutObjectAsync("1.png", "1", [&](auto& error, auto&) { result = error; });
                          });
  EXPECT_TRUE(WaitUntil([&] {
    if (client) client->Update();
    return result != "none";
  }));
  EXPECT_EQ(result, "");
}
