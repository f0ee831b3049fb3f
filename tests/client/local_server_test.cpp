#include "server/local_server.h"

#include "client/register_records.h"
#include "core/enum_names.h"
#include "protocol/req_type.h"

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
