#include "server/local_server.h"

#include "account/player_requests.h"
#include "server/object_store.h"
#include "sprays/records.h"
#include "support/client.h"

struct Server : ClientTest {};

TEST_F(Server, ARequestThatItDoesNotKnowFails) {
  ASSERT_TRUE(EntersLobby());
  Visitor bea(*this, "Bea");
  server.answers.erase(ReqType::PLAYER_PING);
  ExpectError("PLAYER_PING is unknown");
  EXPECT_NE(bea.Ask(ReqType::PLAYER_PING).errCode, 0);
  EXPECT_EQ(logged.Errors().size(), 1u);
}

TEST_F(Server, APushGoesToOnePlayerAndOthersSeeWhatHeChanges) {
  ASSERT_TRUE(EntersLobby());
  Visitor bea(*this, "Bea"), cid(*this, "Cid");
  server.PushTo(bea.id, MsgType::PLAYER_COST);
  OperPlayerChangeIcon::DoOperation("PlayerIcon/pi3", {});
  Wait(0.2);
  EXPECT_TRUE(bea.LastPush(MsgType::PLAYER_COST));
  EXPECT_FALSE(cid.LastPush(MsgType::PLAYER_COST));
  auto ask = New<PlayerInfoGetRequest>();
  ask->IdList = {Me().Id};
  EXPECT_EQ(cid.Ask(ReqType::PLAYER_INFO_GET, ask).data.To<PlayerInfoGetResponse>().BriefInfos[0]->Icon,
            "PlayerIcon/pi3");
}

TEST_F(Server, ItGoesOnWhereItStood) {
  ASSERT_TRUE(EntersLobby());
  auto folder = data / "server";
  LocalServer(0, folder).GetPlayer(LocalServer::kFirstSampleId).Name = "Renamed";
  EXPECT_EQ(LocalServer(0, folder).GetPlayer(LocalServer::kFirstSampleId).Name, "Renamed");

  Files::Write(folder / "players", "broken");
  ExpectError("");
  EXPECT_EQ(LocalServer(0, folder).GetPlayer(LocalServer::kFirstSampleId).Name, "Ben");
}

struct LocalStorage : ClientTest {};

TEST_F(LocalStorage, TakesWhatIsSignedWithTheCredentialsOfAPlayer) {
  ASSERT_TRUE(EntersLobby());
  std::optional<MyOSSClient> client;
  std::string result = "none";
  GameNetUtils::PlayerRPC(
      ReqType::PLAYER_GET_OSS_TOKEN, New<RequestData>(), [&](const Ref<OSSTokenResponse>& rep, int32_t) {
        client.emplace(server.Store().Address(), rep->Bucket, rep->AccessKeyId, rep->AccessSecretKey, rep->SecretToken);
        client->PutObjectAsync("1.png", "1", [&](auto& error, auto&) { result = error; });
      });
  EXPECT_TRUE(Until([&] { return client && (client->Update(), result != "none"); }));
  EXPECT_EQ(result, "");
}
