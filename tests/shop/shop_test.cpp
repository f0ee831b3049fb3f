// The shop and the chests, by clicks from the lobby.

#include "server/shop.h"

#include "collection/screens/item_parts.h"
#include "engine/input.h"
#include "engine/template.h"
#include "lobby/lobby_ui_root.h"
#include "lobby/ui_models.h"
#include "model/formula.h"
#include "shop/screens/buy_confirm.h"
#include "shop/screens/chest_dialog.h"
#include "shop_fixture.h"

namespace {

// Plays the shop and the chests as a player does: a test opens a page or panel, clicks through it
// and checks what was paid and received. Me() is the client's copy of the player and MeOnServer()
// the server's, so tests that set a balance or a level by hand change both. Where a chest opens,
// WatchesOpening taps until its window is gone, and the checks after it see the final state. Most
// tests end by comparing the two copies.
struct Shopping : ShopTest {};

constexpr int32_t kSkin = 2020;
constexpr int32_t kSkinOnSale = 2030;
// He has this one from the start, as the second test below finds it still there after declining
// it.
constexpr int32_t kCoupon = 6400;
constexpr int32_t kVoucher = 5100;

// Client and server share the table, so that the price of this test holds for both.
void SetPrice(int32_t id, int32_t diamonds) {
  const_cast<CollectionInfo&>(*CollectionManager::GetCollectionInfo(id)).Price[PlayerItemType::Diamond] = diamonds;
}

TEST_F(Shopping, TheBestCouponIsChosenAndUsedUp) {
  SetPrice(kSkin, 500);
  int32_t before = Me().Diamond();
  BuyConfirmPanel::AskToBuy(kSkin);
  Look("confirm");
  // The button has to show 400 of the 500 already, before the click, and the same amount is
  // charged below.
  EXPECT_EQ(FindVisible("BuyConfirmPanel/Diamond")->GetBelow<Label>()->text, "400");
  Click("BuyConfirmPanel/Diamond");
  ASSERT_TRUE(WaitFor("CollectionRewardDialog"));
  EXPECT_EQ(before - Me().Diamond(), 400);
  // A coupon serves for one purchase.
  EXPECT_FALSE(Me().ExistCollection(kCoupon));
  ExpectSameAsOnServer();
}

TEST_F(Shopping, WithoutTheCouponHePaysWhatTheSaleLeaves) {
  SetPrice(kSkinOnSale, 400);
  int32_t before = Me().Diamond();
  BuyConfirmPanel::AskToBuy(kSkinOnSale);
  Click("CouponObj");
  Look("coupons");
  // The choice is made in the coupon panel, but the price on the confirm panel beneath has to
  // follow: 300 is what the sale leaves of 400.
  Click("NotUseCouponBtn");
  EXPECT_EQ(FindVisible("BuyConfirmPanel/Diamond")->GetBelow<Label>()->text, "300");
  Click("SelectCouponPanel/BuyBtn");
  ASSERT_TRUE(WaitFor("CollectionRewardDialog"));
  EXPECT_EQ(before - Me().Diamond(), 300);
  // The declined coupon must not be used up by the purchase.
  EXPECT_TRUE(Me().ExistCollection(kCoupon));
  ExpectSameAsOnServer();
}

TEST_F(Shopping, TwoClicksBuyOnce) {
  BuyConfirmPanel::AskToBuy(kVoucher);
  auto& button = *FindVisible("BuyConfirmPanel/Diamond")->Get<Button>();
  // Both clicks go straight to the button with no frame between them, so the second comes before a
  // reply can close the panel.
  button.Click();
  button.Click();
  Wait(1);
  // A second purchase would raise the amount further.
  EXPECT_EQ(Me().GetCollectionAmount(kVoucher), 4);
  ExpectSameAsOnServer();
}

TEST_F(Shopping, WhoLacksGoldIsLedToIt) {
  // Both copies get the same 10 gold, or the client and the server would judge the purchase
  // differently.
  for (auto* player : {&Me(), &MeOnServer()}) player->ItemDict[PlayerItemType::Money] = 10;
  BuyConfirmPanel::AskToBuy(103);
  Click("BuyConfirmPanel/Money");
  Click("ConfirmDialog/ConfirmBtn");
  Click("MoneyPage/BuyBtn");
  Click("ConfirmDialog/ConfirmBtn");
  // The page for gold adds 1000 to his 10. The hero himself hasn't been bought, or the sum would
  // be lower.
  ASSERT_TRUE(WaitUntil([] { return Me().Money() == 1010; }, 2));
  ExpectSameAsOnServer();
}

TEST_F(Shopping, APriceIsTheSameOnItsCellOnItsButtonAndInThePurse) {
  for (auto* player : {&Me(), &MeOnServer()})
    player->ItemDict[PlayerItemType::Money] = player->ItemDict[PlayerItemType::Diamond] = 50'000;
  Opens("DailyRecommendation");
  Click("TabGroup/Item");
  Wait(0.3);
  // The cells may ask for gold or diamonds. The sum of both falls by the price in either case.
  auto purse = [] { return Me().Money() + Me().Diamond(); };
  constexpr size_t kInSight = 8;  // without scrolling
  for (size_t i = 0; i < kInSight; ++i) {
    // Looked up again on each turn, since a purchase may change the grid.
    auto& cells = FindVisible("DailyPage/Grid")->Children();
    ASSERT_GE(cells.size(), kInSight);
    // Taken before the click, while the cell still shows its price and not that it is sold out.
    auto labels = cells[i]->GetAll<Label>();
    Click(*cells[i]);
    ASSERT_TRUE(WaitFor("BuyConfirmPanel/BtnGrid"));
    auto& button = *FindVisible("BuyConfirmPanel/BtnGrid")->Children()[0];
    Text price = button.GetBelow<Label>()->text;
    // The price on the button has to appear exactly once among the labels of the cell.
    EXPECT_EQ(std::ranges::count(labels, price, &Label::text), 1) << i << " " << price;
    int32_t before = purse();
    Click(button);
    Click("CollectionRewardDialog/ConfirmBtn");
    EXPECT_EQ(ToText(before - purse()), price) << i;
    Wait(0.3);
  }
  ExpectSameAsOnServer();
}

TEST_F(Shopping, AHeroHasHisPriceInGold) {
  constexpr int32_t kHero = 103;
  Opens("Hero");
  // Asked from the running activities and not written as a number, so the test holds during a sale
  // as well.
  Text price = ToText(ActivityManager::Instance()->GetPrice(kHero, PlayerItemType::Money));
  EXPECT_EQ(std::ranges::count(FindVisible("HeroPage/Grid")->GetAll<Label>(), price, &Label::text), 1) << price;
}

TEST_F(Shopping, AroundNewYearGoldBuysMoreButNoCheaperTickets) {
  constexpr int32_t kTrumpet = 5900;
  auto priceOf = [](int32_t id, DateTime time) {
    // The activities are the server's own and the date is an argument, so the clock needn't be
    // moved.
    return ActivityUtil::GetPrice(id, PlayerItemType::Money, ShopService::Activities(), time);
  };
  EXPECT_EQ(priceOf(kTrumpet, DateTime::Of(2026, 12, 26)), 300);
  // A tenth off 300 gold.
  EXPECT_EQ(priceOf(kTrumpet, DateTime::Of(2026, 12, 30)), 270);
  for (auto [ticket, price] : {std::pair{6300, 600}, {35000, 2400}, {35001, 3000}})
    EXPECT_EQ(priceOf(ticket, DateTime::Of(2026, 12, 30)), price) << ticket;
}

TEST_F(Shopping, APackTellsHowManyOfEachItHas) {
  BuyPackageConfirmPanel::Popup(34001);
  ASSERT_TRUE(WaitFor("BuyPackageConfirmPanel/CountText"));
  EXPECT_EQ(TextOf("BuyPackageConfirmPanel/CountText"), "x3");
}

TEST_F(Shopping, VouchersThatComeTogetherAreCountedAndOnlyNoted) {
  constexpr int32_t kVoucherChest = 5002;
  LobbyUIRoot::PopupRewardInQueue(ItemParts::SingleReward(kVoucherChest, 3));
  ASSERT_TRUE(WaitFor("ChestRewardDialog/OpenBtn"));
  EXPECT_EQ(TextOf("ChestRewardDialog/CountText"), "x3");
  // With nothing but the button to open, the three can't be put aside for later.
  EXPECT_FALSE(FindVisible("ChestRewardDialog/ConfirmBtn"));
  Click("ChestRewardDialog/OpenBtn");
  EXPECT_TRUE(WaitUntil([] { return !FindVisible("ChestRewardDialog"); }, 2));
}

TEST_F(Shopping, TheBlackMarketHasACostumeForVouchers) {
  // The costume costs ten vouchers, which leaves two below.
  for (auto* player : {&Me(), &MeOnServer()}) player->ItemDict[PlayerItemType::CostumeVoucher] = 12;
  Opens("DailyRecommendation");
  Click("TabGroup/BlackMarket");
  Wait(0.3);
  // The fifth product of the market has to be a costume, and the test clicks the cell at the same
  // index.
  int32_t costume = Me().DailyProduct.at("BlackMarket").at(4)[0];
  EXPECT_EQ(CollectionManager::GetCollectionInfo(costume)->CollectionType, CollectionType::CharacterSkin);
  Click(*FindVisible("DailyPage/Grid")->Children()[4]);
  Click("BtnGrid/CostumeVoucher");
  Click("CollectionRewardDialog/ConfirmBtn");
  ASSERT_TRUE(WaitFor("Grid/SelloutPrefab"));
  EXPECT_TRUE(Me().ExistCollection(costume));
  EXPECT_EQ(Me().GetPlayerItem(PlayerItemType::CostumeVoucher), 2);
  ExpectSameAsOnServer();
}

// The winter's toy leaves the showcase at a time that isn't midnight for this player.
TEST_F(Shopping, TheShowcaseAndAnOpenPurchaseFollowTheSeason) {
  clock.Set(DateTime::Of(2027, 2, 28, 23, 58));
  Restart();
  ASSERT_TRUE(EnterLobby());
  // Shifts the server's local time by five hours, so that its midnight and the player's differ.
  TimeManager::ServerLocalTimeOffset = 5 * 3'600'000;
  Opens("DailyRecommendation");
  Click("TabGroup/Toy");
  Wait(0.5);
  EXPECT_EQ(TextOf("Unit/Name"), LanguageManager::GetText("skin_2030"));
  Click("Unit");
  ASSERT_TRUE(WaitFor("BuyConfirmPanel"));
  // Waiting from 23:58 would take two minutes. From five seconds before midnight, 15 seconds are
  // enough to see the change.
  clock.Set(DateTime::Of(2027, 2, 28, 23, 59, 55));
  // The panel was opened for a toy that has just left the shop, so it has to close by itself,
  // without a click.
  EXPECT_TRUE(WaitUntil([] { return !IsOpen("BuyConfirmPanel"); }, 15));
  EXPECT_EQ(TextOf("Unit/Name"), LanguageManager::GetText("skin_2020"));
}

TEST_F(Shopping, ADailyProductSellsOutUntilARefresh) {
  Opens("DailyRecommendation");
  Click("DailyPage/Grid/Prefab");
  Wait(0.4);
  Click("BtnGrid/Money");
  Click("CollectionRewardDialog/ConfirmBtn");
  ASSERT_TRUE(WaitFor("Grid/SelloutPrefab"));
  Click("DailyPage/RefreshBtn");
  Click("ConfirmDialog/ConfirmBtn");
  // The refresh replaces the product that was sold, so the mark has to go.
  EXPECT_TRUE(WaitUntil([] { return !FindVisible("Grid/SelloutPrefab"); }, 2));
  ExpectSameAsOnServer();
}

TEST_F(Shopping, ANewLevelFillsTheDailySlotThatItOpens) {
  Opens("DailyRecommendation");
  ASSERT_TRUE(WaitFor("Grid/LockPrefab"));
  // A copy and not a reference, as the client's products change while the test waits.
  auto before = Me().DailyProduct.at("Daily");
  Me().Level = MeOnServer().Level = 18;
  ASSERT_TRUE(WaitUntil([] { return !FindVisible("Grid/LockPrefab"); }, 2));
  auto& now = Me().DailyProduct.at("Daily");
  EXPECT_EQ(now.size(), before.size() + 1);
  // The new slot is filled alone. Products that he has already seen keep their places.
  for (auto& [slot, product] : before) EXPECT_EQ(now.at(slot), product);
}

TEST_F(Shopping, APackageCostsWhatHeLacks) {
  constexpr int32_t kPackage = 1;
  constexpr int32_t kSkinInPackage = 2010;
  constexpr int32_t kPriceOfSkin = 380;
  // Taken from both copies, so that this skin is missing from what the package would bring him.
  for (auto* player : {&Me(), &MeOnServer()}) player->RemoveCollection(kSkinInPackage, 1, {});
  int32_t before = Me().Diamond();
  BuyPackageConfirmPanel::Popup(kPackage);
  Look("package");
  Click("BuyPackageConfirmPanel/BuyBtn");
  ASSERT_TRUE(WaitUntil([] { return Me().ExistCollection(kSkinInPackage); }, 2));
  // He pays the price of the missing skin and nothing for the rest of the package.
  EXPECT_EQ(before - Me().Diamond(), kPriceOfSkin);
  ExpectSameAsOnServer();
}

TEST_F(Shopping, SeveralChestsAtOnceOpenInWaves) {
  Gets({{static_cast<int32_t>(PlayerItemType::Key), 700}});
  int32_t keys = Me().Key();
  Opens("Chest");
  Text openFive = LanguageManager::GetText("voucher_chest_open_count", 5);
  auto labels = FindVisible("ShopPanel")->GetAll<Label>();
  // The button has no fixed name here, so it is found by its text, and the click goes to the
  // parent of the label.
  auto found = std::ranges::find(labels, openFive, &Label::text);
  ASSERT_TRUE(found != labels.end());
  Click(*(*found)->node->Parent());
  WatchesOpening("ChestMultiRewardPanel", "five_chests");
  // Five chests at 150 keys make 750, taken for the whole opening.
  EXPECT_EQ(keys - Me().Key(), 5 * 150);
  ExpectSameAsOnServer();
}

TEST_F(Shopping, KeysAndMedalsOpenTheLobbysChests) {
  Click("KeyChestBtn");
  WatchesOpening("ChestRewardPanel", "chest");
  // What is left isn't enough for another chest, so the same button shows a memo further down.
  EXPECT_EQ(Me().Key(), 30);
  TapObject("MedalChestBtn");
  WatchesOpening("ChestRewardPanel", "medal_chest");
  EXPECT_EQ(Me().Medal(), 0);
  TapObject("Spent");
  Look("medal_memo");
  Click("KeyChestBtn");
  Look("chest_memo");
  PressBack();
  // Gives the closing memo and a wrongly opened dialog time to show.
  Wait(0.5);
  EXPECT_FALSE(FindVisible("NormalMemo/MemoObj") || IsOpen("ConfirmDialog")) << "the key was meant for the memo";
  EXPECT_FALSE(World::Find("MedalChest")->Find("Rays")->IsActive()) << "the medal chest is empty now";
  ExpectSameAsOnServer();
}

TEST_F(Shopping, OfSeveralMedalChestsOneIsOpened) {
  Gets({{static_cast<int32_t>(PlayerItemType::Chest), 1}, {static_cast<int32_t>(PlayerItemType::Medal), 10}});
  TapObject("MedalChestBtn");
  WatchesOpening("ChestRewardPanel", "first_medal_chest");
  // The ten added medals are still there: one opening must not go on to spend them too.
  EXPECT_EQ(Me().Medal(), 10);
  ExpectSameAsOnServer();
}

TEST_F(Shopping, TenChestsOpenInWaves) {
  Gets({{static_cast<int32_t>(PlayerItemType::Key), 870}});
  Click("KeyChestBtn");
  WatchesOpening("ChestMultiRewardPanel", "chests");
  // The 870 keys come on top of those he starts with, and the opening uses them to the last one.
  EXPECT_EQ(Me().Key(), 0);
  ExpectSameAsOnServer();
}

constexpr int32_t kGachaCoin = 31100;

TEST_F(Shopping, TheGachaSellsTheCoinsThatHeLacksAndCountsHisTurns) {
  Click("ShopBtn");
  Click("Tabs/NiuDan");
  EXPECT_TRUE(WaitFor("ShopPanel/GachaCoin"));
  Look("shop_NiuDan");
  Click("Questionmark");
  Look("gacha_odds");
  Click("NiuDanRewardRatePanel/CloseBtn");
  ASSERT_TRUE(WaitFor("OpenBtnParent"));
  // The last button asks for more coins than he has, which brings up the panel that sells the
  // missing ones.
  Click(*FindVisible("OpenBtnParent")->Children().back());
  Look("vouchers");
  Click("BuyChestVoucherConfirmPanel/ConfirmBtn");
  ASSERT_TRUE(WaitFor("ClickToCloseBtn"));
  Look("gacha");
  // Exactly the missing coins were sold, so none are left after the turn.
  EXPECT_EQ(Me().GetCollectionAmount(kGachaCoin), 0);
  // Both sides count the turns towards the golden reward, and a difference would show the player a
  // wrong number.
  EXPECT_EQ(Me().GetRewardAtTimes(31000).Get("Gacha_Gold"), MeOnServer().GetRewardAtTimes(31000).Get("Gacha_Gold"));
  ExpectSameAsOnServer();
}

TEST_F(Shopping, EachBallOfTheGachaBecomesACard) {
  Gets({{kGachaCoin, 7}});
  ChestRewardDialog::Open(5003, 10);
  ASSERT_TRUE(WaitFor("ClickToCloseBtn"));
  Look("balls");
  // Ten balls use the seven coins from above and those he had.
  EXPECT_EQ(Me().GetCollectionAmount(kGachaCoin), 0);
  ExpectSameAsOnServer();
}

TEST_F(Shopping, ABoughtChestCanBeOpenedAtOnce) {
  Opens("Chest");
  Click("TipBtn");
  Look("odds");
  Click("ChestRewardRatePanel/CloseBtn");
  Click("ChestPage/BuyBtn");
  Look("buy_chest");
  Click("BuyChestConfirmPanel/ChestInfoBtn");
  Click("BuyChestConfirmPanel2/Buy");
  Look("chest_dialog");
  // The purchase leads to this dialog directly, so the chest needn't be looked for in the
  // collection.
  Click("ChestRewardDialog/OpenBtn");
  Click("CollectionRewardDialog/ConfirmBtn");
  WatchesOpening("ChestRewardPanel", "bought_chest");
  ExpectSameAsOnServer();
}

TEST_F(Shopping, ADragTurnsTheHeroFromAChestAndATapLeadsOn) {
  constexpr int32_t kIronChest = 5001;
  constexpr int32_t kHero = 103;
  // Shows a result that is made up here, without a request, so the hero is certain and nothing is
  // drawn.
  ChestRewardDialog::DoShowChestOpenResult(kIronChest, ItemParts::SingleReward(kHero, 1), /*count=*/1);
  Wait(1.2);
  Click("ChestRewardPanel/Btn");
  Wait(2);
  auto& view = *FindVisible("ChestCard/Model")->Get<ModelView>();
  float before = view.Slot().Rotation().EulerAngles().y;
  Vector2 start = CenterOf(*FindVisible("ChestCard/Model"));
  Input::Press(start);
  // The finger moves 120 to the right in steps of 30, with a frame after each, so the view sees a
  // drag and not a single jump.
  for (int moved = 0; moved <= 120; moved += 30) {
    Input::Move(start + Vector2{static_cast<float>(moved), 0});
    Step();
  }
  Look("turned_hero");
  Input::Release();
  EXPECT_GT(std::abs(view.Slot().Rotation().EulerAngles().y - before), 20);
  // Letting go after a drag must not count as the tap that leads on.
  EXPECT_TRUE(FindVisible("ChestRewardPanel"));
  Click("ChestRewardPanel/Btn");
  EXPECT_TRUE(WaitUntil([] { return !FindVisible("ChestRewardPanel"); }, 2));
}

TEST_F(Shopping, AChestsCameraPlaysWhatAnAnimationAsksFor) {
  // The camera's two fields name animations of the Animator beside it. Each has a single key at
  // time 0, so its scale applies at once and can be compared exactly: 2 for near, 3 for far.
  auto rig = Json::Parse(R"({"ChestRewardCamera": {"myCloseAnim": "near", "myFarAnim": "far"}, "Animator": {"table":
    {"states": {"rest": {}, "near": {"tracks": {"scale": [[0, 2]]}}, "far": {"tracks": {"scale": [[0, 3]]}}}}}})");
  auto& camera = *ReadTemplate(rig, "test")->Copy(FindVisible("LobbyUIRoot"));
  for (auto [message, scale] : {std::pair{"CloseUp", 2.f}, {"FarFrom", 3.f}}) {
    camera.Send(message);
    Wait(0.2);
    EXPECT_EQ(camera.LocalScale().x, scale);
  }
}

TEST_F(Shopping, AMedalChestComesEachDay) {
  int32_t before = Me().GetPlayerItem(PlayerItemType::Chest);
  // Due in 500 milliseconds and set on the server alone, so the client has to be told when the
  // chest comes.
  server.Get<ShopService>().saved.NextChest[Me().Id] = LocalServer::Now() + 500;
  Wait(2);
  EXPECT_EQ(Me().GetPlayerItem(PlayerItemType::Chest), before + 1);
  ExpectSameAsOnServer();
}

TEST_F(Shopping, TheBlackMarketOpensAtItsLevelAndToWhomIsThereToSeeIt) {
  auto& me = MeOnServer();
  me.UnlockBlackMarket = false;
  Restart();
  ASSERT_TRUE(EnterLobby());
  // From here he is offline. The loop moves the clock and the server by hand, as no client runs to
  // do it.
  App::Close();
  for (int step = 0; step < 200; ++step) {
    clock.Advance(kFrameMs);
    LetMessagesArrive();
    server.Update();
  }
  // His level would allow the market, but the unlocking waits until he is there to see it.
  EXPECT_FALSE(me.UnlockBlackMarket);
  Start();
  ASSERT_TRUE(EnterLobby());
  Click("UnlockBlackMarketPanel/GoBtn");
  Look("black_market");
  ASSERT_TRUE(FindVisible("TabGroup/BlackMarket"));
  EXPECT_TRUE(FindVisible("TabGroup/BlackMarket")->Get<Toggle>()->IsOn());
}

TEST_F(Shopping, TheKeyPoolAddsToAMatchsKeysAndIsRefilledForDiamonds) {
  auto& shop = server.Get<ShopService>();
  EXPECT_EQ(shop.TakeFromKeyPool(MeOnServer(), 10), 10 * Const::KEY_POOL_AWARD_TIMES);
  // The pool holds 180 in all, so a request for 999 gets what the first one left.
  EXPECT_EQ(shop.TakeFromKeyPool(MeOnServer(), 999), 180 - 10 * Const::KEY_POOL_AWARD_TIMES);
  EXPECT_TRUE(WaitUntil([] { return Me().PlayerItemGet(PlayerItemType::KeyPool) == 0; }, 1));
  Wait(3);  // the camera comes to rest
  TapObject("TankBtn");
  ASSERT_TRUE(WaitFor("BuyKeyPoolBtn"));
  // The tank and the button in the lobby lead to the same window, so it is closed before the
  // second way is tried.
  CloseWindow();
  Click("KeyPoolBtn");
  Look("key_pool");
  Click("BuyKeyPoolBtn");
  Click("ConfirmDialog/ConfirmBtn");
  ASSERT_TRUE(WaitUntil([] { return Me().KeyPoolBuyTimesToday() == 1; }, 2));
  // The pool was empty before, so it now holds exactly the amount that was bought.
  EXPECT_EQ(Me().PlayerItemGet(PlayerItemType::KeyPool), Formula::BUY_KEY_POOL_AMOUNT);
  ExpectSameAsOnServer();
}

}  // namespace
