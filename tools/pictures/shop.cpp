// The shop, its confirmations, and chests.

#include "collection/screens/item_parts.h"
#include "model/records.h"
#include "pictures.h"
#include "shop/screens/buy_confirm.h"
#include "shop/screens/chest_dialog.h"
#include "shop/screens/pay_pages.h"
#include "shop/screens/shop_panel.h"
#include "ui/windows/window_manager.h"
#include "ui/windows/window_name.h"

// Logs in and brings the shop, a confirmation or a chest's result straight to the state to be
// shown, mostly through the windows' own static calls rather than by clicks. OpenShop picks a page
// and OpenRow a row of the daily recommendations. Confirmations reached from another window call
// that picture's Show function first and click on from there. OpenChests makes up the rewards
// itself, so no chest has to be bought or drawn.
static void OpenShop(const char* page) {
  EnterLobbyOnline();
  ShopPanel::SwitchToPanel(page);
  RunFor(0.5);
}
static void OpenRow(const char* row) {
  EnterLobbyOnline();
  ShopPanel::SwitchToDailyRecommendation(row);
  RunFor(0.5);
}

PICTURE(ShopPanel) { OpenShop(ShopPanel::ACTIVITY); }
PICTURE(ShopPanelHeroes) { OpenShop(ShopPanel::HERO); }
PICTURE(ShopPanelChests) { OpenShop(ShopPanel::CHEST); }
PICTURE(ShopPanelGacha) { OpenShop(ShopPanel::NIUDAN); }
PICTURE(ShopPanelDiamonds) { OpenShop(ShopPanel::DIAMOND); }
PICTURE(ShopPanelGold) { OpenShop(ShopPanel::MONEY); }
PICTURE(ShopPanelDaily) { OpenRow("Daily"); }
PICTURE(ShopPanelBlackMarket) { OpenRow("BlackMarket"); }
PICTURE(ShopPanelItems) { OpenRow("Item"); }
PICTURE(ShopPanelShowcase) { OpenRow("Toy"); }

PICTURE(BuyConfirmPanel) {
  EnterLobbyOnline();
  BuyConfirmPanel::AskToBuy(2020);
}
PICTURE(BuyConfirmWeaponKitPanel) {
  EnterLobbyOnline();
  BuyConfirmPanel::AskToBuy(4002);
}
PICTURE(SelectCouponPanel) {
  ShowBuyConfirmPanel();
  Click("CouponObj");
}
PICTURE(BuyPackageConfirmPanel) {
  EnterLobbyOnline();
  BuyPackageConfirmPanel::Popup(34001);
}
PICTURE(BuyChestConfirmPanel) {
  ShowShopPanelChests();
  Click("ChestPage/BuyBtn");
}
PICTURE(BuyChestConfirmPanel2) {
  // Third step of one login: the chest page, the confirmation, then the chest's details.
  ShowBuyChestConfirmPanel();
  Click("BuyChestConfirmPanel/ChestInfoBtn");
}
PICTURE(BuyChestVoucherConfirmPanel) {
  EnterLobbyOnline();
  BuyChestVoucherConfirmPanel::Popup(5100, 20, {});
}
PICTURE(SelectPayPanel) {
  EnterLobbyOnline();
  SelectPayPanel::Popup(1);
}
PICTURE(IAPStorePanel) {
  EnterLobbyOnline();
  WindowManager::Open<IAPStorePanel>()->Init();
}
PICTURE(KeyPoolInfoPanel) {
  EnterLobbyOnline();
  Click("KeyPoolBtn");
}
PICTURE(UnlockBlackMarketPanel) {
  EnterLobbyOnline();
  WindowManager::Instance()->Popup(WindowName::UNLOCK_BLACK_MARKET_PANEL);
}

PICTURE(ChestRewardRatePanel) {
  ShowShopPanelChests();
  Click("TipBtn");
}
PICTURE(NiuDanRewardRatePanel) {
  ShowShopPanelGacha();
  Click("Questionmark");
}
PICTURE(ChestRewardDialog) {
  EnterLobbyOnline();
  WindowManager::Open<ChestRewardDialog>()->Init(5001, /*count=*/2);
}

// Chests with one of each of these; he had the first, and is paid for it.
static void OpenChests(int32_t chest, int32_t count, const List<int32_t>& items) {
  EnterLobbyOnline();
  ChestRewardDialog::Rewards rewards;
  // Ids below 100 come as 120 pieces and others as one: {2020, 1} gives one of 2020 and 120 of 1.
  // Only the first entry of what SingleReward returns is used.
  for (int32_t id : items) rewards.push_back(ItemParts::SingleReward(id, id < 100 ? 120 : 1)[0]);
  // The payment goes to the first reward, so the list of items must not be empty.
  rewards[0]->Agiotage = 300;
  rewards[0]->ItemType = PlayerItemType::Money;
  // The count is passed on as given and need not match the number of rewards: one picture shows
  // these ten items with a count of 3.
  ChestRewardDialog::DoShowChestOpenResult(chest, rewards, count);
  RunFor(1.5);
}
// The order matters: 2020 in front is the one that is paid for. The ids 1, 9 and 5 come as 120
// pieces each.
static const List<int32_t> kTen = {2020, 1, 4002, 9, 4006, 1100, 5, 1300, 5600, 102};

// Nothing is clicked after the result opens, so the chest is still closed. The next picture clicks
// it open.
PICTURE(ChestRewardPanelClosed) { OpenChests(2, 1, {2020, 1}); }
PICTURE(ChestRewardPanel) {
  ShowChestRewardPanelClosed();
  Click("ChestRewardPanel/Btn");
  RunFor(2);
}
PICTURE(ChestMultiRewardPanel) {
  OpenChests(1, 3, kTen);
  Click("ChestMultiRewardPanel/Btn");
  RunFor(6);
}
PICTURE(NiuDanRewardPanel) {
  OpenChests(5003, 10, kTen);
  // No click is needed here, just time: with the 1.5 seconds of OpenChests it makes 8.5.
  RunFor(7);
}
// The single item is also the first, so it carries the payment.
PICTURE(NiuDanRewardPanelSingle) { OpenChests(5003, 1, {4006}); }
