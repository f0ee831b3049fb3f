#include "server/local_server.h"

#include "account/records.h"
#include "client/register_records.h"
#include "core/enum_names.h"
#include "net/game_net_utils.h"
#include "protocol/req_type.h"
#include "support/client.h"

TEST(LocalServer, EveryPlainReplyIsARecordOfTheClient) {
  RegisterAllRecords();
  LocalServer server;
  EXPECT_NO_THROW(LocalServer::Make("Player", server.Replies().at("Player")));
  for (auto& [name, reply] : server.Replies().AsObject()) {
    if (name == "Player") continue;
    auto code = EnumNames::Of(ReqType::List()).Value(name);
    ASSERT_TRUE(code) << name;
    EXPECT_NO_THROW(server.FromFile(static_cast<int32_t>(*code))) << name;
  }
}

struct LocalStorage : ClientTest {};

TEST_F(LocalStorage, TakesWhatIsSignedWithTheCredentialsOfAPlayer) {
  ASSERT_TRUE(EntersLobby());
  std::optional<MyOSSClient> client;
  std::string result = "none";
  GameNetUtils::PlayerRPC(
      ReqType::PLAYER_GET_OSS_TOKEN, New<RequestData>(), [&](const Ref<OSSTokenResponse>& rep, int32_t) {
        client.emplace(server.StoreAddress(), rep->Bucket, rep->AccessKeyId, rep->AccessSecretKey, rep->SecretToken);
        client->PutObjectAsync("1.png", "1", [&](auto& error, auto&) { result = error; });
      });
  EXPECT_TRUE(Until([&] { return client && (client->Update(), result != "none"); }));
  EXPECT_EQ(result, "");
}
