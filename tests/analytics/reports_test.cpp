/*
 * Checks that logins, log lines, shares and interval records reach the server from the place in
 * the game where they arise. The server's answers are wrapped to keep each request and then answer
 * as usual, so the client runs on undisturbed.
 */
#include "account/records.h"
#include "analytics/records.h"
#include "net/my_event_manager.h"
#include "protocol/req_type.h"
#include "server/game/match.h"
#include "sprays/records.h"
#include "support/client_match.h"

namespace {

struct Reports : ClientMatchTest {
  template <class T>
  auto Overhears(int32_t code) {
    // The list is shared: the handler stays in the server and goes on adding while the test reads
    // it. Wrapping must come before the action, as earlier requests aren't kept.
    auto heard = std::make_shared<std::vector<Ref<T>>>();
    server.answers[code] = [heard, answer = server.answers.at(code)](auto& call) {
      heard->push_back(call.msg.data.template As<T>());
      return answer(call);
    };
    return heard;
  }
};

TEST_F(Reports, EachIsSentFromItsPlace) {
  auto logins = Overhears<AAALoginRequest>(ReqType::AAA_LOGIN);
  auto lines = Overhears<LogRequest>(ReqType::CLIENT_LOG);
  auto shares = Overhears<PlayerDCOperateShareRequest>(ReqType::PLAYER_DC_OPERATE_SHARE);
  auto pings = Overhears<DCIntervalTimeReq>(ReqType::GAME_PING_RECORD);
  auto frames = Overhears<DCIntervalTimeReq>(ReqType::PLAYER_FRAME_RATE_RECORD);
  ASSERT_TRUE(EnterLobby());
  EXPECT_GT(logins->at(0)->DeviceData->ProcessorCount, 0);

  ExpectError("went wrong");
  LogUtils::Error("it went wrong {}", std::string(600, '!'));
  MyEventManager::OnShareSuccess("wechat", ShareType::Spray, "7");
  ASSERT_TRUE(WaitUntil([&] { return !lines->empty() && !shares->empty(); }, 2));
  // The message has more than 600 characters and is cut to 512.
  EXPECT_EQ(lines->back()->Msg.size(), 512u);
  EXPECT_EQ(lines->back()->Name, Me().Name);
  EXPECT_EQ(shares->at(0)->Data, "7");

  ASSERT_TRUE(EnterMatch());
  // Read while the match runs, to compare with the records that arrive after its end.
  const int32_t gameId = MainGame().Id;
  PressKey(KeyCode::K);
  MatchOnServer().EndIn(1);
  ASSERT_TRUE(WaitUntil([&] { return pings->size() == 2 && frames->size() == 2; }, 5));
  for (auto& totals : {pings->back(), frames->back()}) {
    EXPECT_EQ(totals->Index, 0);
    EXPECT_EQ(totals->GameId, gameId);
    EXPECT_GT(totals->Count1 + totals->Count2 + totals->Count3, 0);
  }
}

}  // namespace
