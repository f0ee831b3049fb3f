#include "server/local_server.h"

#include <signal.h>
#include <sys/wait.h>

#include "account/player_requests.h"
#include "core/codec.h"
#include "core/enctrypt_util.h"
#include "lobby/records.h"
#include "protocol/req_type.h"
#include "server/game/match.h"
#include "server/object_store.h"
#include "server/saved_files.h"
#include "spectating/records.h"
#include "sprays/records.h"
#include "support/client.h"

struct Server : ClientTest {};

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
  OtherClient bea(*this, "Bea"), cid(*this, "Cid");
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
  LocalServer(0, folder).GetPlayer(LocalServer::kFirstSampleId).Name = "Renamed";
  EXPECT_EQ(LocalServer(0, folder).GetPlayer(LocalServer::kFirstSampleId).Name, "Renamed");
}

// Each file in turn is damaged. The server says so, has what stood there a change before, and the rest.
TEST_F(Server, ADamagedFileCostsNoMoreThanItsLastChange) {
  ASSERT_TRUE(EnterLobby());
  ExpectError("");
  namespace fs = std::filesystem;
  auto whole = dataFolder / "whole", folder = dataFolder / "server";
  auto phone = Json::Parse(R"({"PhoneNo": "13800000002", "Password": "secret"})");
  Text cookie;
  {
    LocalServer kept(0, whole);
    kept.GetPlayer(101).Name = "Renamed";
    cookie = kept.logins.NewCookie(kept.logins.LogIn(phone));
    kept.Save();
    kept.GetPlayer(101).Icon = "PlayerIcon/pi3";
    kept.logins.NewCookie(1);
  }
  auto damages = std::to_array<std::function<void(std::string&)>>({
      [](auto& bytes) { bytes.clear(); },
      [](auto& bytes) { bytes.resize(bytes.size() / 2); },
      [](auto& bytes) { bytes = "something else"; },
      [](auto& bytes) { bytes.front() ^= 1; },
      [](auto& bytes) { bytes[bytes.size() / 2] ^= 1; },
      [](auto& bytes) { bytes.back() ^= 1; },
  });
  int files = 0;
  for (auto& entry : fs::directory_iterator(whole)) {
    if (entry.path().extension() == ".last" || ++files == 0) continue;
    bool every = entry.path().filename() == "logins" || entry.path().filename() == "players";
    for (size_t way = 0; way < damages.size(); ++way) {
      if (!every && way != static_cast<size_t>(files) % damages.size()) continue;  // the others share the ways
      fs::remove_all(folder);
      fs::copy(whole, folder);
      auto path = (folder / entry.path().filename()).string();
      std::string bytes = Files::Read(path);
      damages[way](bytes);
      Files::Write(path, bytes);
      size_t told = logged.Errors().size();
      LocalServer again(0, folder);
      EXPECT_EQ(again.GetPlayer(101).Name, "Renamed") << path;
      EXPECT_EQ(again.logins.LogInByCookie(cookie), 1) << path;
      EXPECT_EQ(again.logins.LogIn(phone), 1);
      EXPECT_EQ(again.logins.LogIn(Json::Parse(R"({"PhoneNo": "13800000003", "Password": "secret"})")), 2);
      ASSERT_GT(logged.Errors().size(), told) << path;
      EXPECT_NE(logged.Errors().back().find(path), std::string::npos);
      EXPECT_TRUE(fs::exists(path + ".broken"));
    }
  }
  EXPECT_GT(files, 5);
}

// What was kept before the files had checksums, and cookies that everybody could guess.
TEST_F(Server, TheEarlierFilesAreStillRead) {
  ASSERT_TRUE(EnterLobby());
  auto folder = dataFolder / "server";
  std::filesystem::create_directories(folder);
  auto phone = Json::Parse(R"({"PhoneNo": "13800000002", "Password": "secret"})");
  WireWriter out;
  Codec<Map<Text, int32_t>>::Write(out, {{EnctryptUtil::Md5("PhoneNo\"13800000002\""), 7},
                                         {EnctryptUtil::Md5("cookie of 7"), 7},
                                         {EnctryptUtil::Md5("7"), 7}});
  Files::Write(folder / "logins", {reinterpret_cast<const char*>(out.Written().data()), out.Size()});
  LocalServer again(0, folder);
  EXPECT_EQ(again.logins.LogIn(phone), 7);
  EXPECT_EQ(again.logins.Players.size(), 1u);
  EXPECT_EQ(again.logins.LogIn(Json::Parse(R"({"UserId": "new"})")), 8);
}

// Killed while it writes, again and again.
TEST_F(Server, AKilledWriterLeavesWholeFiles) {
  auto folder = dataFolder / "kept";
  int last = 0;
  for (int round = 0; round < 50; ++round) {
    int begun[2];
    ASSERT_EQ(pipe(begun), 0);
    pid_t writer = fork();
    if (writer == 0) {
      SavedFiles files(folder);
      for (int at = last + 1;; ++at) {
        files.Write("counter", std::to_string(at) + std::string(100'000, ' '));
        if (at == last + 2) write(begun[1], "", 1);
      }
    }
    char byte;
    ASSERT_EQ(::read(begun[0], &byte, 1), 1);
    close(begun[0]);
    close(begun[1]);
    usleep(round * 311 % 3000);
    kill(writer, SIGKILL);
    waitpid(writer, nullptr, 0);
    int read = 0;
    SavedFiles(folder).Read("counter", [&](std::string_view bytes) { read = std::stoi(std::string(bytes)); });
    ASSERT_GE(read, last);
    last = read;
  }
  EXPECT_GT(last, 50);
}

// ---- who acts for a player

TEST_F(Server, AStrangerOpensNoAccountByGuessing) {
  ASSERT_TRUE(EnterLobby());
  OtherClient eve(*this, "Eve");
  int32_t id = Me().Id;
  auto byCookie = [&](const Text& account, const Text& cookie) {
    auto req = New<AAALoginByCookieRequest>();
    req->ThirdpartyId = account;
    req->Cookie = cookie;
    return eve.SendRequest(ReqType::AAA_LOGIN_BY_COOKIE, req).errCode;
  };
  EXPECT_EQ(byCookie(ToText(id), Format("cookie of {0}", id)), ErrCode::AAA_ACCOUNT_NOT_EXIST);
  EXPECT_EQ(byCookie(ToText(id), "test"), ErrCode::AAA_ACCOUNT_NOT_EXIST);
  auto byId = [&](const Text& password) {
    auto req = New<AAALoginByPlayerIdRequest>();
    req->PlayerId = id;
    req->Password = password;
    return eve.SendRequest(ReqType::AAA_LOGIN_BY_PLAYER_ID, req).errCode;
  };
  EXPECT_EQ(byId(""), ErrCode::AAA_PASSWORD_ERROR);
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

// As after a link that broke before the answer came.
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
  for (int64_t money = 0, diamonds = 0, time = 0; time < 2; ++time) {
    EXPECT_EQ(ann.SendRequest(ReqType::PLAYER_UPLOAD_IMAGE, photo).errCode, 0);
    EXPECT_EQ(ann.SendRequest(ReqType::PLAYER_ANSWER_QUESTIONNAIRE, answers).errCode, 0);
    if (time == 1) EXPECT_TRUE(player.Money() == money && player.Diamond() == diamonds);
    money = player.Money();
    diamonds = player.Diamond();
  }
  OtherClient thief(*this, "thief");
  EXPECT_NE(thief.SendRequest(ReqType::PLAYER_UPLOAD_IMAGE, photo).errCode, 0) << "the name is taken";
}

TEST_F(Server, ABanOutlastsTheServer) {
  ASSERT_TRUE(EnterLobby());
  auto folder = dataFolder / "server";
  auto ban = New<StringArrayRequest>();
  ban->List = {"101", "3", "rude"};
  {
    LocalServer before(0, folder);
    NetCore::NetMessage msg{};
    msg.data = ban;
    ServerFront::Call call{nullptr, msg, 102};
    before.GetPlayer(102).IsGM = true;
    EXPECT_NE(before.answers.at(ReqType::PLAYER_GM_BAN)(call), nullptr);
  }
  EXPECT_EQ(LocalServer(0, folder).GetPlayer(101).BanReason, "rude");
}

TEST_F(Server, TheRecordOfAReportedMatchOutlastsIt) {
  ASSERT_TRUE(EnterLobby());
  auto folder = dataFolder / "server";
  int32_t reported = 0, other = 0;
  auto ask = [](LocalServer& server, int32_t code, const Payload& req) {
    NetCore::NetMessage msg{};
    msg.data = req.data;
    ServerFront::Call call{nullptr, msg, 101};
    return server.answers.at(code)(call);
  };
  {
    LocalServer before(0, folder);
    before.Players();
    for (auto* id : {&reported, &other}) {
      auto& match = before.Get<GameService>().CreateMatch({.gameClassId = 1});
      *id = match.game->Id;
      while (!match.game->Started) match.Step();
      if (id == &reported) ask(before, ReqType::GAME_RECORD_SAVE, List<int32_t>{reported, 0, 0});  // it still runs
      match.Finish(0);
    }
  }
  LocalServer after(0, folder);
  after.GetPlayer(101).IsGM = true;
  auto found = [&](int32_t id) { return ask(after, ReqType::VIDEO_SEARCH, id).To<VideoSearchResponse>().List; };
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
  EXPECT_TRUE(WaitUntil([&] { return client && (client->Update(), result != "none"); }));
  EXPECT_EQ(result, "");
}
