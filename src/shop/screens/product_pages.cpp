// The shop's pages of heroes and of chests.

#include "account/me.h"
#include "collection/item_state.h"
#include "collection/screens/item_parts.h"
#include "collection/screens/item_views.h"
#include "shop/activity_manager.h"
#include "shop/chest_manager.h"
#include "shop/screens/buy_confirm.h"
#include "shop/screens/chest_rates.h"
#include "shop/screens/product_units.h"
#include "shop/shop_manager.h"
#include "ui/lists/child_list_ui.h"
#include "ui/refresh_time.h"

// ---- heroes and skins

// Buys an item, once the player has agreed to the price.
class BuyProductBtn : public Component {
 public:
  void Init(int32_t id) { myProductId = id; }
  void ButtonClickHandler();
  void Created() override { myButton->OnClick.Add(this, &BuyProductBtn::ButtonClickHandler); }
  COMPONENT(BuyProductBtn, Component, myButton, myProductId)

 private:
  Weak<Button> myButton;
  int32_t myProductId = 0;
};
REGISTER_COMPONENT(BuyProductBtn)

void BuyProductBtn::ButtonClickHandler() { BuyConfirmPanel::AskToBuy(myProductId); }

// The page of heroes and skins that are for sale. Those that the player has stand at the end.
class BuyHeroPanel : public PlayerUIBase {
 public:
  void Enabled() override;
  COMPONENT(BuyHeroPanel, PlayerUIBase, myTypes, myGrid, myPrefab)

 private:
  void HandlePlayerUpdate() override;
  void Refresh();

  List<CollectionType> myTypes;
  Weak<Node> myGrid, myPrefab;
  RefreshTime myNextPrices;
};
REGISTER_COMPONENT(BuyHeroPanel)

void BuyHeroPanel::Enabled() {
  if (MeManager::MainPlayer()) Refresh();  // A hidden page isn't kept up to date.
}

void BuyHeroPanel::HandlePlayerUpdate() {
  auto refresh = [this](auto&&...) { Refresh(); };
  Me().OnPlayerItemUpdate.Add(this, refresh);
  Me().OnCollectionActive.Add(this, refresh);
  Me().OnCollectionRemove.Add(this, refresh);  // A lent skin has run out.
  Refresh();
}

void BuyHeroPanel::Refresh() {
  if (!IsActive()) return;
  auto isOwned = [](auto& info) { return ItemState::IsOwned(Me(), *info); };
  Collections offers;
  for (auto type : myTypes) {
    // CanBuyNow only asks whether the item is for sale, so those that the player has are in the list, too.
    for (auto& info : CollectionManager::GetCollectionsByType(type))
      if (!info->Price.empty() && ItemState::CanBuyNow(*info)) offers.push_back(info);
  }
  Sort(offers, [&](auto& a, auto& b) { return isOwned(a) < isOwned(b); });
  // Cells that are left over are hidden and not destroyed, so that a longer list can use them again.
  UIUtils::InitListItems(
      offers, *myGrid, *myPrefab, /*deleteRedundantChildren=*/false, [&](Node& cell, int, auto& info) {
        // A cell has room for one price, which is in gold for heroes. The player chooses the currency later, when he
        // buys.
        auto currency = info->PreferBuyItemType();
        bool isCheaper = !isOwned(info) && ActivityManager::Instance()->GetDiscount(info->Id, currency) < 1;
        cell.Get<ProductUnit>()->Init(info->Id, currency, /*recommend=*/isCheaper, /*count=*/1);
        cell.Get<BuyProductBtn>()->Init(info->Id);
        cell.Get<Button>()->interactable = !isOwned(info);
        cell.Child("Prices")->SetActive(!isOwned(info));
        cell.Child("HaveObj")->SetActive(isOwned(info));
      });
  myNextPrices.Set(*this, ActivityManager::Instance()->NextChange(), [this] { Refresh(); });
}

// ---- chests

// A chest, with a button for each number of them that can be opened at once.
class ProductVoucherChestUnit : public Component {
 public:
  void Init(int32_t productId);
  void HandleOnTipClick();
  void Created() override { myTipBtn->OnClick.Add(this, &ProductVoucherChestUnit::HandleOnTipClick); }
  COMPONENT(ProductVoucherChestUnit, Component, myItemUI, myListUI, myDescText, myTipBtn)

 private:
  Weak<CollectionItemUI> myItemUI;
  Weak<ChildListUI> myListUI;
  Weak<Label> myDescText;
  Weak<Button> myTipBtn;
  int32_t myChestId = 0;
};
REGISTER_COMPONENT(ProductVoucherChestUnit)

void ProductVoucherChestUnit::Init(int32_t productId) {
  myChestId = ShopManager::GetChestProduct(productId)->ChestId;
  Parts::SetText(myDescText, LanguageManager::GetText(ItemParts::InfoOf(myChestId).Desc));
  myItemUI->Init(myChestId, /*count=*/1, /*showRedPoint=*/true);
  auto& chest = *ChestManager::GetChestInfo(myChestId);
  UIUtils::FillList(*myListUI, chest.OpenCounts.empty() ? List<int32_t>{1} : chest.OpenCounts,
                    [&](Node& button, int32_t count) { button.Get<ProductChestBtn>()->Init(chest, count); });
  if (auto offer = node->Get<ProductChestUnit>()) offer->Init(productId);
  if (auto frame = node->Get<ProductQuality>()) frame->Init(myChestId);
}

void ProductVoucherChestUnit::HandleOnTipClick() { WindowManager::Open<ChestRewardRatePanel>()->Init(myChestId); }

// The page of chests.
class BuyChestPanel : public Component {
 public:
  void Started() override;
  COMPONENT(BuyChestPanel, Component, myGrid, myPrefab, Optional, myChildListUI)

 private:
  Weak<Node> myGrid, myPrefab;
  Weak<ChildListUI> myChildListUI;  // holds the cells in a template without the two above
};
REGISTER_COMPONENT(BuyChestPanel)

void BuyChestPanel::Started() {
  if (myChildListUI) myChildListUI->Clear();
  for (auto& [id, offer] : ShopManager::ChestDict) {
    auto* cell = myPrefab ? ItemParts::ShowCopy(myPrefab, myGrid) : myChildListUI->Instantiate();
    cell->Get<ProductVoucherChestUnit>()->Init(id);
  }
}
