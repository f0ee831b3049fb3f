// What a push would have told on a link that was already dead is true again once the link is back. What comes while the
// scene changes is told in the next one.

#include "collection/collection_requests.h"
#include "core/codec.h"
#include "net/net_clock.h"
#include "net/push.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "server/news.h"
#include "server/rewards.h"
#include "social/records.h"
#include "startup/my_scene_manager.h"
#include "support/client.h"

namespace {

constexpr int32_t kMoney = 1;
constexpr int32_t kTicket = 6300;

struct Relink : ClientTest {
  // Changes something on the server while all its pushes are lost, then breaks the link.
  void CutOffUnheard(const std::function<void()>& change) {
    for (auto& push : Push::All()) server.MisbehaveOnce(push.code, ServerFront::Missing);
    change();
    Wait(0.5);
    EXPECT_NE(Known(Me()), Known(MeOnServer())) << "nothing was held back";
    for (auto& push : Push::All()) server.MisbehaveOnce(push.code, ServerFront::None);
    BreakLink();
    Wait(1);
  }
  // Until the client has linked again.
  void BreakLink() {
    server.DropPlayerConnections();
    ASSERT_TRUE(WaitUntil([] { return ConnectManager::Instance()->Status != ConnectStatus::Success; }));
    ASSERT_TRUE(WaitUntil([] { return ConnectManager::Instance()->Status == ConnectStatus::Success; }));
  }
  static Text Known(const Player& player) { return RecordToJson(&player).ToString(); }
};

TEST_F(Relink, TellsWhatWasNotHeard) {
  ASSERT_TRUE(EnterLobby());
  Wait(2);
  CloseWindowsAbove();
  const std::pair<const char*, std::function<void()>> changes[] = {
      {"things and money",
       [&] { GiveByPush(server, MeOnServer(), {{kMoney, 100}, {kTicket, 1}}, DCSourceOperate::Debug); }},
      {"a fan",
       [&] {
         auto follow = New<PlayerFollowRequest>();
         follow->PlayerId = Me().Id;
         EXPECT_EQ(OtherClient(*this, "bob").SendRequest(ReqType::PLAYER_ADD_FOLLOW, follow).errCode, 0);
       }},
      {"a renamed account", [&] { MeOnServer().Name = "Anna"; }},
  };
  for (auto& [what, change] : changes) {
    SCOPED_TRACE(what);
    CutOffUnheard(change);
    EXPECT_EQ(Known(Me()), Known(MeOnServer()));
  }
}

// Whatever becomes of the link while a prize is on its way, the player reads of it, and has it once.
TEST_F(Relink, APrizeIsToldUntilItIsHeard) {
  enum Link { Stands, IsSilent, LosesThePush, BreaksBehindIt };
  ASSERT_TRUE(EnterLobby());
  Wait(2);
  CloseWindowsAbove();
  for (auto link : {Stands, IsSilent, LosesThePush, BreaksBehindIt}) {
    SCOPED_TRACE(link);
    int32_t money = Me().Money();
    int32_t tickets = Me().GetCollectionAmount(kTicket);
    if (link == IsSilent) NetClock::Advance(3);
    if (link == LosesThePush) server.MisbehaveOnce(MsgType::PLAYER_REWARD, ServerFront::Missing);
    server.Get<NewsService>().TellReward(Me().Id, {{kMoney, 100}, {kTicket, 1}}, DCSourceOperate::Gift);
    server.Update();
    EXPECT_EQ(MeOnServer().Money(), link == IsSilent ? money : money + 100);
    if (link == BreaksBehindIt) Step();
    if (link != Stands) BreakLink();
    EXPECT_TRUE(WaitFor("MultipleCollectionRewardDialog"));
    Wait(3);
    CloseWindowsAbove();
    EXPECT_EQ(Me().Money(), money + 100);
    EXPECT_EQ(Me().GetCollectionAmount(kTicket), tickets + 1);
    EXPECT_TRUE(server.Get<NewsService>().saved.Unheard.empty());
  }
}

// Else he could break his link until he likes what they offer.
TEST_F(Relink, ACaseKeepsTheKitsThatWereDrawnForIt) {
  constexpr int32_t kCase = 5401;
  ASSERT_TRUE(EnterLobby());
  auto& player = MeOnServer();
  auto options = [&] {
    auto& entry = *player.GetCollectionData(player.FindCollectionsById(kCase)[0]);
    return RecordToJson(entry.GetParam<SelectableItemParam>(CollectionParamType::SelectableItem).get()).ToString();
  };
  server.MisbehaveOnce(ReqType::PLAYER_COLLECTION_ACTIVE, ServerFront::Missing);
  OperPlayerCollectionActive::DoOperation(kCase, PlayerItemType::Money, /*count=*/1, /*couponIndex=*/0, {});
  ASSERT_TRUE(WaitUntil([&] { return player.ExistCollection(kCase); }, 1));
  auto drawn = options();
  for (int time = 0; time < 3; ++time) {
    BreakLink();
    Wait(0.2);
    EXPECT_EQ(options(), drawn);
  }
  EXPECT_EQ(player.GetCollectionAmount(kCase), 1);
}

TEST_F(Relink, WhatIsLentStaysLent) {
  constexpr int32_t kCoupon = 6600;
  constexpr int32_t kCostume = 2000;
  ASSERT_TRUE(EnterLobby());
  auto& player = MeOnServer();
  auto coupon = Give(player, {{kCoupon, 1}}, DCSourceOperate::Debug);
  Me().Award(coupon, DCSourceOperate::Debug);
  server.MisbehaveOnce(ReqType::PLAYER_USE_USABLE_ITEM, ServerFront::Missing);
  OperPlayerUseUsableItem::DoOperation(coupon[0]->Index, {});
  ASSERT_TRUE(WaitUntil([&] { return player.ExistCollection(kCostume); }, 1));
  BreakLink();
  Wait(0.2);
  EXPECT_TRUE(player.GetCollectionData(player.FindCollectionsById(kCostume)[0])->CanExpire());
}

// The scene between two others has no windows in which he could read it.
TEST_F(Relink, ALoginElsewhereIsToldAlsoBetweenTwoScenes) {
  ASSERT_TRUE(EnterLobby());
  MySceneManager::Instance()->EnterLobbyScene();
  ASSERT_TRUE(WaitForScene("Splash"));
  server.PushTo(Me().Id, MsgType::PLAYER_LOGIN_REPLACE);
  ASSERT_TRUE(WaitForScene("Login"));
  ASSERT_TRUE(WaitFor("MessageDialog"));
  CloseWindow();
  EXPECT_TRUE(WaitFor("OrvellLoginBtn"));
}

}  // namespace
