// Refusals, lost links and odd data: nothing is taken, and no window is stuck.

#include "collection/item_tables.h"
#include "collection/screens/item_parts.h"
#include "lobby/lobby_ui_root.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "shop/chest_manager.h"
#include "shop/screens/buy_confirm.h"
#include "shop/screens/chest_dialog.h"
#include "shop/screens/chest_panels.h"
#include "shop/shop_requests.h"
#include "shop_fixture.h"
#include "ui/windows/window_name.h"

namespace {

constexpr int32_t kPackage = 1;  // a hero and a skin of his
constexpr int32_t kSkinInPackage = 2010;
constexpr int32_t kSkin = 2020;
constexpr int32_t kHero = 103;
constexpr int32_t kCoupon = 6400;  // The player has one, which fits the skin.
constexpr int32_t kVoucher = 5100;
constexpr int32_t kKeyChest = 1;

struct ShopMishaps : ShopTest {
  void LacksPartOfThePackage() {
    for (auto* player : {&Me(), &MeOnServer()}) player->RemoveCollection(kSkinInPackage, 1, {});
  }
  void Refuses(int32_t reqType, int32_t errCode) {
    server.answers[reqType] = [=](auto& call) { return call.Fail(errCode); };
  }
  auto Asked(int32_t reqType) const { return std::ranges::count(server.receivedRequests, reqType); }
  static ChestInfo& Chest(int32_t id) { return const_cast<ChestInfo&>(*ChestManager::GetChestInfo(id)); }
  static RewardRows Gold(int cards) {  // 10 gold on each card
    RewardRows rewards = Empty;
    for (int i = 0; i < cards; ++i)
      rewards.push_back(ItemParts::SingleReward(static_cast<int32_t>(PlayerItemType::Money), 10)[0]);
    return rewards;
  }
};

struct Purchase {
  const char* name;
  int32_t reqType;
  void (*open)();
  const char* button;
};

const Purchase kPurchases[] = {
    {"Item", ReqType::PLAYER_COLLECTION_ACTIVE, [] { BuyConfirmPanel::AskToBuy(kSkin); }, "BuyConfirmPanel/Diamond"},
    {"Package", ReqType::PLAYER_BUY_COLLECTION_PACKAGE, [] { BuyPackageConfirmPanel::Popup(kPackage); },
     "BuyPackageConfirmPanel/BuyBtn"},
    {"Chest", ReqType::PLAYER_BUY_CHEST, [] { WindowManager::Open<BuyChestConfirmPanel>()->Init(1); },
     "BuyChestConfirmPanel/Buy"},
    {"Opening", ReqType::PLAYER_OPEN_CHEST, [] {}, "KeyChestBtn"}};

struct FailedPurchase : ShopMishaps, testing::WithParamInterface<Purchase> {};

TEST_P(FailedPurchase, TakesNothingAndCanBeTriedAgain) {
  auto& [name, reqType, open, button] = GetParam();
  auto sell = server.answers.at(reqType);
  auto before = Me().ItemDict;
  LacksPartOfThePackage();
  open();

  Refuses(reqType, ErrCode::REQUEST_ERROR);
  Click(button);
  Click("MessageDialog/CloseBtn");

  server.MisbehaveOnce(reqType, ServerFront::CutOff);
  Click(button);
  ASSERT_TRUE(WaitFor("MessageDialog"));
  ASSERT_TRUE(WaitUntil([] { return ConnectManager::Instance()->Status == ConnectStatus::Success; }));
  ASSERT_TRUE(WaitUntil([] { return !IsOpen("MessageDialog"); }, 5));  // It goes by itself.
  EXPECT_EQ(Me().ItemDict, before);

  server.answers[reqType] = sell;
  Click(button);
  EXPECT_TRUE(WaitUntil([&] { return Me().ItemDict != before; }, 2));
  EXPECT_EQ(Asked(reqType), 3);
  ExpectSameAsOnServer();
}

INSTANTIATE_TEST_SUITE_P(ShopMishaps, FailedPurchase, testing::ValuesIn(kPurchases),
                         [](auto& info) { return info.param.name; });

// The link breaks after the server has sold it.
TEST_F(ShopMishaps, WhatHeHasPaidForIsntOfferedAgain) {
  const Purchase voucher{"Voucher", ReqType::PLAYER_COLLECTION_ACTIVE, [] { BuyConfirmPanel::AskToBuy(kVoucher); },
                         "BuyConfirmPanel/Diamond"};
  const Purchase& chest = kPurchases[2];
  for (auto& [name, reqType, open, button] : {voucher, chest}) {
    SCOPED_TRACE(name);
    if (FindVisible("CollectionRewardDialog")) Click("CollectionRewardDialog/ConfirmBtn");  // the first thing is his
    Wait(0.5);
    auto before = Me().ItemDict;
    open();
    server.MisbehaveOnce(reqType, ServerFront::CutOff);
    Click(button);
    ASSERT_TRUE(WaitUntil([&] { return Me().ItemDict != before; }, 20));
    Wait(0.5);
    EXPECT_FALSE(IsOpen("BuyConfirmPanel") || IsOpen("BuyChestConfirmPanel"));
    ExpectSameAsOnServer();
  }
}

TEST_F(ShopMishaps, AShortageThatTheServerFindsIsToldOnce) {
  Opens("DailyRecommendation");
  Click("DailyPage/Grid/Prefab");
  for (int32_t errCode : {ErrCode::MONEY_NOT_ENOUPH, ErrCode::PLAYER_DIAMOND_NOT_ENOUGH}) {
    Refuses(ReqType::PLAYER_BUY_DAILY_PRODUCT, errCode);
    Click("BtnGrid/Money");
    ASSERT_TRUE(WaitFor("ConfirmDialog"));
    EXPECT_FALSE(FindVisible("MessageDialog"));
    Click("ConfirmDialog/CancelBtn");
  }
  Refuses(ReqType::PLAYER_BUY_DAILY_PRODUCT, ErrCode::PLAYER_BLACKCOIN_NOT_ENOUGH);
  Click("BtnGrid/Money");
  ASSERT_TRUE(WaitFor("MessageDialog"));
  EXPECT_FALSE(FindVisible("ConfirmDialog"));
}

TEST_F(ShopMishaps, ProductsThatAreAlwaysOverdueAreFetchedWithPauses) {
  server.answers[ReqType::PLAYER_GET_DAILY_PRODUCT] =
      [answer = server.answers.at(ReqType::PLAYER_GET_DAILY_PRODUCT)](auto& call) {
        auto rep = answer(call);
        static_cast<PlayerDailyProductResponse&>(*rep).DailyProductRefreshTime = 0;
        return rep;
      };
  Opens("DailyRecommendation");
  Wait(6);
  EXPECT_LE(Asked(ReqType::PLAYER_GET_DAILY_PRODUCT), 4);
}

TEST_F(ShopMishaps, APackageAsksForItsOwnCurrency) {
  const_cast<CollectionPackageInfo&>(*CollectionPackageManager::GetInfo(kPackage)).PriceType = PlayerItemType::Money;
  for (auto* player : {&Me(), &MeOnServer()}) player->ItemDict[PlayerItemType::Diamond] = 0;
  LacksPartOfThePackage();
  BuyPackageConfirmPanel::Popup(kPackage);
  Click("BuyPackageConfirmPanel/BuyBtn");
  EXPECT_TRUE(WaitUntil([] { return Me().Money() < 20'000; }, 2));
  ExpectSameAsOnServer();
}

TEST_F(ShopMishaps, WithoutACouponLeftTheFullPriceStands) {
  int32_t before = Me().Diamond();
  BuyConfirmPanel::AskToBuy(kSkin);
  Me().RemoveCollection(kCoupon, 1, {});
  Click("CouponObj");
  Click("SelectCouponPanel/BuyBtn");
  ASSERT_TRUE(WaitFor("CollectionRewardDialog"));
  EXPECT_EQ(before - Me().Diamond(), 480);
}

TEST_F(ShopMishaps, WhoseCouponIsOverSeesTheFullPriceBeforeHePaysIt) {
  int32_t before = Me().Diamond();
  BuyConfirmPanel::AskToBuy(kSkin);
  Me().RemoveCollection(kCoupon, 1, {});
  for (int32_t paid : {0, 480}) {
    Click("BuyConfirmPanel/Diamond");
    Wait(0.2);
    EXPECT_EQ(before - Me().Diamond(), paid);
    if (paid == 0) EXPECT_EQ(FindVisible("BuyConfirmPanel/Diamond")->GetBelow<Label>()->text, "480");
  }
}

TEST_F(ShopMishaps, ANewPriceIsSeenBeforeItIsPaid) {
  int32_t before = Me().Diamond();
  BuyConfirmPanel::AskToBuy(kHero);
  const_cast<CollectionInfo&>(ItemParts::InfoOf(kHero)).Price[PlayerItemType::Diamond] = 600;
  for (int32_t paid : {0, 600}) {
    Click("BuyConfirmPanel/Diamond");
    Wait(0.2);
    EXPECT_EQ(before - Me().Diamond(), paid);
    if (paid == 0) EXPECT_EQ(FindVisible("BuyConfirmPanel/Diamond")->GetBelow<Label>()->text, "600");
  }
}

TEST_F(ShopMishaps, WhoWantsToKeepHisCouponKeepsItAtANewPrice) {
  BuyConfirmPanel::AskToBuy(kSkin);
  Click("CouponObj");
  Click("NotUseCouponBtn");
  const_cast<CollectionInfo&>(ItemParts::InfoOf(kSkin)).Price[PlayerItemType::Diamond] = 600;
  Click("SelectCouponPanel/BuyBtn");
  Click("BuyConfirmPanel/Diamond");
  ASSERT_TRUE(WaitFor("CollectionRewardDialog"));
  EXPECT_TRUE(Me().ExistCollection(kCoupon));
}

TEST_F(ShopMishaps, VouchersAreBoughtAtThePriceThatThePlayerHasRead) {
  BuyChestVoucherConfirmPanel::Popup(kVoucher, Me().GetCollectionAmount(kVoucher) + 1, {});
  const_cast<CollectionInfo&>(ItemParts::InfoOf(kVoucher)).Price[PlayerItemType::Diamond] = 70;
  for (int purchases : {0, 1}) {
    Click("BuyChestVoucherConfirmPanel/ConfirmBtn");
    Wait(0.2);
    EXPECT_EQ(Asked(ReqType::PLAYER_COLLECTION_ACTIVE), purchases);
  }
}

TEST_F(ShopMishaps, VouchersThatComeWhileThePlayerReadsAreNotBoughtAgain) {
  BuyChestVoucherConfirmPanel::Popup(kVoucher, Me().GetCollectionAmount(kVoucher) + 2, {});
  Gets({{kVoucher, 2}});
  Click("BuyChestVoucherConfirmPanel/ConfirmBtn");
  Wait(0.2);
  EXPECT_EQ(Asked(ReqType::PLAYER_COLLECTION_ACTIVE), 0);
}

TEST_F(ShopMishaps, AChestThatOpenedUnheardIsNotPaidForWithKeys) {
  constexpr int32_t kIronChest = 5001;
  Gets({{kIronChest, 1}});
  int32_t keys = Me().Key();
  WindowManager::Open<ChestRewardDialog>()->Init(kIronChest);
  Wait(0.1);
  server.MisbehaveOnce(ReqType::PLAYER_OPEN_CHEST, ServerFront::CutOff);
  Click("ChestRewardDialog/OpenBtn");
  ASSERT_TRUE(WaitUntil([] { return !Me().ExistCollection(kIronChest); }));
  EXPECT_TRUE(WaitUntil([&] { return !FindVisible("ChestRewardDialog"); }));
  Click("MultipleCollectionRewardDialog/ConfirmBtn");  // what was in it
  ExpectSameAsOnServer();
  server.MisbehaveOnce(ReqType::PLAYER_OPEN_CHEST, ServerFront::None);
  int32_t refusal = 0;
  OperPlayerOpenChest::DoOperation(kIronChest, 0, {}, [&](auto&, int32_t errCode) { refusal = errCode; });
  EXPECT_TRUE(WaitUntil([&] { return refusal == ErrCode::PLAYER_COLLECTION_NOT_ENOUGH; }));
  EXPECT_GE(Me().Key(), keys);
}

TEST_F(ShopMishaps, WhatALostReplyHasBroughtIsToldOnceAndGivenOnce) {
  constexpr int32_t kSnowman = 1700;
  EXPECT_EQ(Me().GetCollectionAmount(kSnowman), 0);
  int32_t money = Me().Money();
  BuyConfirmPanel::AskToBuy(kSnowman);
  server.MisbehaveOnce(ReqType::PLAYER_COLLECTION_ACTIVE, ServerFront::CutOff);
  Click("BuyConfirmPanel/Money");
  Click("CollectionRewardDialog/ConfirmBtn");
  EXPECT_EQ(Me().GetCollectionAmount(kSnowman), 1);
  EXPECT_LT(Me().Money(), money);
  ExpectSameAsOnServer();
  Wait(3);
  server.DropPlayerConnections();
  ASSERT_TRUE(WaitUntil([] { return ConnectManager::Instance()->Status != ConnectStatus::Success; }));
  ASSERT_TRUE(WaitUntil([] { return ConnectManager::Instance()->Status == ConnectStatus::Success; }));
  Wait(1);
  EXPECT_FALSE(FindVisible("CollectionRewardDialog"));
  ExpectSameAsOnServer();
}

// Gold usually flies into its counter, without a window.
TEST_F(ShopMishaps, GoldWhoseReplyIsLostIsTold) {
  constexpr int32_t kBagOfGold = 1;
  int32_t money = Me().Money();
  OperPlayerBuyMoney::DoOperation(kBagOfGold);
  Wait(1);
  EXPECT_EQ(Me().Money(), money + 1000);
  EXPECT_FALSE(FindVisible("CollectionRewardDialog"));
  server.MisbehaveOnce(ReqType::PLAYER_BUY_MONEY, ServerFront::CutOff);
  OperPlayerBuyMoney::DoOperation(kBagOfGold);
  Click("CollectionRewardDialog/ConfirmBtn");
  EXPECT_EQ(Me().Money(), money + 2000);
  ExpectSameAsOnServer();
}

TEST_F(ShopMishaps, VouchersWithoutAPriceAreNotOffered) {
  const_cast<CollectionInfo&>(ItemParts::InfoOf(kVoucher)).Price.clear();
  BuyChestVoucherConfirmPanel::Popup(kVoucher, 10, {});
  EXPECT_TRUE(WaitFor("MessageDialog"));
  EXPECT_FALSE(FindVisible("BuyChestVoucherConfirmPanel"));
}

TEST_F(ShopMishaps, AChestOpensWithoutItsModelAndWhateverIsInIt) {
  ExpectError("Chest/Lost");
  ExpectError("999999");
  Chest(kKeyChest).Model = "Chest/Lost";
  auto withUnknownItem = Gold(8);
  withUnknownItem.push_back(ItemParts::SingleReward(999'999, 1)[0]);
  for (auto [count, window] : {std::pair{1, "ChestRewardPanel"}, {2, "ChestMultiRewardPanel"}}) {
    ChestRewardDialog::DoShowChestOpenResult(kKeyChest, Gold(0), count);
    Wait(0.5);
    EXPECT_FALSE(FindVisible(window));
    ChestRewardDialog::DoShowChestOpenResult(kKeyChest, withUnknownItem, count);
    WatchesOpening(window, "no_model");
  }
}

TEST_F(ShopMishaps, TheEscapeKeyOpensAChestLikeATap) {
  ChestRewardDialog::DoShowChestOpenResult(kKeyChest, Gold(1), /*count=*/1);
  PressBack();  // As a tap, it does nothing before the chest stands there.
  Wait(1.2);
  PressBack();
  Wait(2);
  EXPECT_EQ(TextOf("ChestRewardPanel/NameText"), ItemParts::Name(static_cast<int32_t>(PlayerItemType::Money)));
  PressBack();
  EXPECT_TRUE(WaitUntil([] { return !FindVisible("ChestRewardPanel"); }, 1));
}

TEST_F(ShopMishaps, ARewardThatAPageHasCoveredIsShownAgain) {
  auto rewards = Gold(1);
  rewards.push_back(ItemParts::SingleReward(kVoucher, 1)[0]);
  ChestRewardDialog::DoShowChestOpenResult(kKeyChest, rewards, /*count=*/1);
  auto coverIt = [this] {
    WindowManager::Instance()->Popup(WindowName::SHOP_PANEL);
    Wait(0.5);
    CloseWindow();
    Wait(1.2);
  };
  Wait(1.2);
  coverIt();
  EXPECT_TRUE(World::Find("ModelStage")->Find("Body")) << "the chest is closed and stands there again";
  SavePicture("chest_again");
  Click("ChestRewardPanel/Btn");
  Wait(0.9);
  coverIt();

  std::set<std::string> seen;
  while (WaitUntil([] { return FindVisible("ChestRewardPanel"); }, 0.1)) {
    Click("ChestRewardPanel/Btn");
    Wait(2);
    if (FindVisible("ChestRewardPanel")) seen.insert(TextOf("ChestRewardPanel/NameText"));
  }
  EXPECT_EQ(seen, (std::set<std::string>{ItemParts::Name(static_cast<int32_t>(PlayerItemType::Money)),
                                         ItemParts::Name(kVoucher)}));
}

TEST_F(ShopMishaps, ARewardThatWaitsTakesNoWindowFromOneThatAPageHasCovered) {
  for (int cards : {1, 1}) LobbyUIRoot::PopupRewardInQueue(Gold(cards));
  Wait(0.5);
  WindowManager::Instance()->Popup(WindowName::SHOP_PANEL);
  Wait(0.5);
  CloseWindow();
  for (int reward : {1, 2}) {
    ASSERT_TRUE(WaitUntil([] { return FindVisible("CollectionRewardDialog"); }, 1)) << reward;
    Click("CollectionRewardDialog/ConfirmBtn");
  }
  Wait(0.5);
  EXPECT_FALSE(FindVisible("CollectionRewardDialog"));
}

TEST_F(ShopMishaps, AChestThatCostsNothingCountsAsOne) {
  Chest(kKeyChest).Cost = {{static_cast<int32_t>(PlayerItemType::Key), 0}};
  server.answers[ReqType::PLAYER_OPEN_CHEST] = [](auto&) {
    auto rep = New<PlayerOpenChestResponse>();
    rep->CostDict = {{static_cast<int32_t>(PlayerItemType::Key), 100}};
    rep->RewardList = Gold(2);
    return rep;
  };
  Click("KeyChestBtn");
  EXPECT_TRUE(WaitFor("ChestRewardPanel"));
}

TEST_F(ShopMishaps, PushesCountDespiteAnUnknownGiftOrACardNamedTwice) {
  int32_t before = Me().Money();
  auto gift = New<PlayerGiftMsg>();
  gift->GiftId = 999;
  gift->CollectionList = Gold(1);
  server.Announce(MsgType::PLAYER_RECIEVE_GIFT, gift);
  auto cards = New<PlayerMonthlyRewardInfoMsg>();
  for (int32_t waiting : {1, 2}) {
    auto& card = *cards->MonthlyRewardInfo.emplace_back(New<MonthlyRewardInfo>());
    card.ProductId = 20;
    card.FirstRewardNum = waiting;
  }
  server.Announce(MsgType::PLAYER_MONTHLY_REWARD_INFO, cards);
  auto offers = New<PlayerPromotionGiftOnceMsg>();
  offers->Data = New<PromotionGiftOnceData>();
  offers->Data->Actives[999] = INT64_MAX;
  server.Announce(MsgType::PLAYER_PROMOTION_GIFT_ONCE, offers);
  ASSERT_TRUE(WaitFor("CollectionRewardDialog"));
  Wait(0.2);
  EXPECT_EQ(Me().Money(), before + 10);
  EXPECT_EQ(Me().MonthlyRewardInfos.at(20)->FirstRewardNum, 2);
}

}  // namespace
