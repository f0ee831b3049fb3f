// What costs real money or an ad. The purchases are tests, for which nothing is charged. There are no ads here, so the
// tests speak for their provider.

#include "account/ios_iap_manager.h"
#include "account/orvell_sdk.h"
#include "collection/screens/reward_dialogs.h"
#include "core/json_utils.h"
#include "protocol/err_code.h"
#include "protocol/req_type.h"
#include "shop/ad_manager.h"
#include "shop/monthly_rewards.h"
#include "shop/promotion_gifts.h"
#include "shop/screens/pay_pages.h"
#include "shop/shop_requests.h"
#include "shop_fixture.h"

namespace {

// Buys products and watches ads through the client while a local server answers, then in many
// tests compares the player's state on both sides. Pays orders by product number, confirms the
// dialog and closes what opened above the shop panel, so the next step meets the page again. A
// test that needs the reward dialogs calls PayOrvell itself. EntersBeforeTheNextDraw moves the
// clock before it restarts, so the lobby is entered at the new time.
struct Paying : ShopTest {
  void Pays(int32_t productId) {
    PayUtils::PayOrvell(productId);
    Click("ConfirmDialog/ConfirmBtn");
    Wait(0.5);
    CloseWindowsAbove(FindVisible("ShopPanel"));
  }

  // Enters the lobby half a minute before the server draws the next daily deal, and returns the time of that.
  DateTime EntersBeforeTheNextDraw() {
    // Twenty hours after today's midnight is 20:00, and the clock is then set to 19:59:30. The
    // date has to be read before the clock moves.
    DateTime nextDraw = DateTime::Now().Date().AddMilliseconds(20 * int64_t{3'600'000});
    clock.Set(nextDraw.AddMilliseconds(-30'000));
    Restart();
    EXPECT_TRUE(EnterLobby());
    return nextDraw;
  }
};

TEST_F(Paying, AnOrderIsDeliveredOnceWhenThePlayerAgreesThoughTheReplyIsLost) {
  int32_t before = Me().Diamond();
  Opens("Diamond");
  ExpectOneRequest(ReqType::PLAYER_CREATE_PAY_ORDER, "Diamonds/BuyBtn");
  // The order exists by now, but cancelling its payment must leave the diamonds on the server as
  // they were.
  Click("ConfirmDialog/CancelBtn");
  Wait(0.5);
  EXPECT_EQ(MeOnServer().Diamond(), before);

  // The server handles this one check, but its reply is cut off, so the client has to keep the
  // receipt and send it again.
  server.MisbehaveOnce(ReqType::PLAYER_CHECK_IOS_IAP, ServerFront::CutOff);
  Pays(1);
  // The stored receipt goes away once it is settled. Counting the requests earlier could miss the
  // second one.
  ASSERT_TRUE(WaitUntil([] { return !KeyValueStore::Has(iOSIAPManager::iOSIAPWaitSendReceiptsKey); }, 20));
  EXPECT_EQ(std::ranges::count(server.receivedRequests, ReqType::PLAYER_CHECK_IOS_IAP), 2);
  // Two checks reached the server for one order. A delivery for both would add 120 instead of 60.
  EXPECT_EQ(Me().Diamond(), before + 60);
  EXPECT_TRUE(Me().HasPay);
  ExpectSameAsOnServer();
}

TEST_F(Paying, TheGiftForTheFirstPaymentIsShownWithWhatWasBought) {
  PayUtils::PayOrvell(1);
  Click("ConfirmDialog/ConfirmBtn");
  ASSERT_TRUE(WaitFor("MultipleCollectionRewardDialog"));
  Look("first_payment");
  EXPECT_EQ(FindVisible("MultipleCollectionRewardDialog")->GetAll<CollectionRewardItemUI>().size(), 3);
  CloseWindow();
  Wait(0.5);
  // The half second gives a queued second dialog time to appear. Purchase and gift must have
  // shared the one just closed.
  EXPECT_FALSE(IsOpen("MultipleCollectionRewardDialog") || IsOpen("CollectionRewardDialog"));
  ExpectSameAsOnServer();
}

TEST_F(Paying, NobodyCanPayTheOrderOfAnotherPlayerOrServer) {
  Ref<PayOrder> order;
  OperPlayerCreatePayOrder::DoOperation(1, PayType::orvell, {},
                                        [&](const Text& text) { order = JsonUtils::FromJson<Ref<PayOrder>>(text); });
  // The callback writes to a local variable, so the test waits here until the reply has filled it.
  ASSERT_TRUE(WaitUntil([&] { return order != nullptr; }, 2));
  OtherClient ben(*this, "ben");
  auto receipt = New<PlayerCheckiOSIAPEndRequest>();
  receipt->OrderId = order->OrderId;
  // The order is real but belongs to the first player, and ben is told that it doesn't exist.
  EXPECT_EQ(ben.SendRequest(ReqType::PLAYER_CHECK_IOS_IAP, receipt).errCode, ErrCode::ORDER_NOT_EXIST);

  order->PayType = PayType::orvell;
  OrvellSdk::Instance().Pay(JsonUtils::ToJson(order), {});
  EXPECT_TRUE(IsOpen("MessageDialog") && !IsOpen("ConfirmDialog"));
}

TEST_F(Paying, SomeDiamondsAreForTheStaffOnly) {
  auto isOffered = [&] {
    Opens("Diamond");
    auto labels = FindVisible("ShopPanel")->GetAll<Label>();
    return std::ranges::count(labels, LanguageManager::GetText("100钻石"), &Label::text) == 1;
  };
  EXPECT_FALSE(isOffered());
  // The flag is set on the server's player, and the client learns of it by entering again.
  MeOnServer().IsGM = true;
  Restart();
  ASSERT_TRUE(EnterLobby());
  EXPECT_TRUE(isOffered());
}

TEST_F(Paying, GiftsGoWhenTheyAreBoughtAndBringTheNext) {
  Opens("Activity");
  auto banner = [](const std::string& gift) { return FindVisible("BannerSlot/PG_" + gift); };
  ASSERT_TRUE(banner("normal_1") && banner("newHero_1") && !banner("once_1"));
  Pays(31);
  EXPECT_TRUE(!banner("normal_1") && banner("once_1"));
  Look("gifts");
  for (int32_t product : {33, 34, 35}) Pays(product);
  // Product 35 may be bought twice: after the first purchase its banner isn't dark yet, after the
  // second it is.
  EXPECT_FALSE(banner("newHero_1") || banner("once_1") || FindVisible("PG_limit_1/Dark"));
  Pays(35);
  Pays(10);
  EXPECT_TRUE(FindVisible("PG_limit_1/Dark") && FindVisible("DailyDeal/SellOffObj"));
  Look("gifts_sold");

  OtherClient ben(*this, "ben");
  // The limit that this player reached on 35 doesn't bind ben. Product 34 is refused to him
  // although this player could buy it after 31, and so is the number 999.
  for (auto [product, errCode] : {std::pair{35, 0}, {34, ErrCode::REQUEST_ERROR}, {999, ErrCode::REQUEST_ERROR}}) {
    auto order = New<PlayerCreateOrderRequest>();
    order->ProductId = product;
    EXPECT_EQ(ben.SendRequest(ReqType::PLAYER_CREATE_PAY_ORDER, order).errCode, errCode) << product;
  }
  ExpectSameAsOnServer();
}

TEST_F(Paying, TheNextDailyDealComesWhileHeIsInTheLobby) {
  constexpr int32_t kDailyDeal = 32;
  DateTime nextDraw = EntersBeforeTheNextDraw();
  ASSERT_TRUE(WaitFor("PG_daily_1"));
  Pays(kDailyDeal);
  ASSERT_TRUE(WaitUntil([] { return !FindVisible("PG_daily_1"); }, 2));
  // Proves that the purchase removed the banner and not the draw, which is still to come.
  ASSERT_LT(DateTime::Now(), nextDraw);
  // At most 30 seconds remain until the draw, so 40 are enough.
  EXPECT_TRUE(WaitUntil([] { return FindVisible("PG_daily_1"); }, 40));
}

TEST_F(Paying, TheOffersStayInTheirPlacesWhileADailyDealFollowsAnother) {
  EntersBeforeTheNextDraw();
  Opens("Activity");
  auto& below = *FindVisible("BannerSlot/PG_normal_1");
  float height = below.Position().y;
  for (bool isOnOffer : {true, false, true}) {
    auto isNext = [&] {
      // Checked at each poll and not just at the end, so even a brief jump of the banner below
      // fails the test.
      EXPECT_EQ(below.Position().y, height);
      auto* buyButton = FindVisible("BannerSlot/PG_daily_1/BuyButton");
      // A missing button and one that can't be touched both count as no offer.
      return isOnOffer == (buyButton && IsTouchable(*buyButton));
    };
    EXPECT_TRUE(WaitUntil(isNext, 40)) << isOnOffer;
  }
}

TEST_F(Paying, AMonthlyCardFeedsTheCat) {
  Opens("Activity");
  Pays(1000);
  EXPECT_EQ(TextOf("MonthlyCard/Note"), LanguageManager::GetText("cat_food_left_time", 30));
  CloseWindow();
  // Read after the card is paid for, so that the difference of 60 is the cat's alone.
  int32_t before = Me().Diamond();
  Wait(5.1);
  EXPECT_TRUE(World::FindActive("Fish"));
  EXPECT_FALSE(World::FindActive("Food"));
  TapObject("CatBtn");
  EXPECT_TRUE(WaitUntil([&] { return Me().Diamond() == before + 60; }, 5));
  Pays(1001);
  Wait(5.1);
  EXPECT_TRUE(World::FindActive("Food"));
  ExpectSameAsOnServer();
}

TEST_F(Paying, EachWayToPayMakesOneOrder) {
  SelectPayPanel::Popup(1);
  for (auto* button : {"WxBtn", "AlipayBtn", "OrvellBtn"}) {
    Click(button);
    // Leaves the choice of payment open for the next button.
    CloseWindowsAbove(FindVisible("SelectPayPanel"));
  }
  // The third button makes none, as the player has no Orvell account.
  EXPECT_EQ(std::ranges::count(server.receivedRequests, ReqType::PLAYER_CREATE_PAY_ORDER), 2);
  CloseWindow();
  for (int opening = 0; opening < 2; ++opening) {
    WindowManager::Open<IAPStorePanel>()->Init();
    Click("IAPStorePanel/Btn");
    Click("MessageDialog/CloseBtn");
    Click("IAPStorePanel/CloseBtn");
  }
  ExpectSameAsOnServer();
}

TEST_F(Paying, AnAdRewardsOnceItIsAcceptedAndClosed) {
  auto& ads = *AdManager::Instance();
  ads.ShowRewardAd(AdPlacement::LobbyFlyer);
  Click("MessageDialog/CloseBtn");

  int32_t before = Me().Money();
  // The callbacks name an ad and not a placement, so the test enters the link between them by
  // hand.
  ads.PlacementAdDict["flyer"] = AdPlacement::LobbyFlyer;
  for (int watched = 1; watched <= 3; ++watched) {
    AdRewardManager::Instance()->DoShowAd(AdPlacement::LobbyFlyer);
    ads.RewardAdDidOpenCallback("flyer", {});
    ads.RewardAdDidGivenCallback("flyer", {});
    Wait(0.3);
    // The reward has been granted, but its dialog must wait until the ad is closed.
    EXPECT_FALSE(FindVisible("WatchAdRewardDialog"));
    ads.RewardAdDidCloseCallback("flyer", {});
    Click("WatchAdRewardDialog/CloseBtn");
    EXPECT_EQ(Me().Money(), before + 100 * watched);
  }
  // Three ads use up the placement for now, so a fourth is refused.
  EXPECT_EQ(AdRewardManager::Instance()->IsAdRewardEnable(AdPlacement::LobbyFlyer), AdErrCode::RewardItemNotReady);
  ExpectSameAsOnServer();
}

}  // namespace
