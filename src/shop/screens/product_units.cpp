#include "shop/screens/product_units.h"

#include "account/me.h"
#include "collection/item_state.h"
#include "collection/screens/item_parts.h"
#include "collection/screens/item_views.h"
#include "progression/reward_tables.h"
#include "shop/activity_manager.h"
#include "shop/chest_manager.h"
#include "shop/screens/buy_confirm.h"
#include "shop/screens/chest_dialog.h"
#include "shop/screens/chest_rates.h"
#include "shop/shop_manager.h"
#include "ui/lists/child_list_ui.h"

REGISTER_COMPONENT(ProductUnit)
REGISTER_COMPONENT(PriceText)
REGISTER_COMPONENT(ProductQuality)
REGISTER_COMPONENT(ProductChestUnit)
REGISTER_COMPONENT(ProductChestBtn)

// ---- items

// A price stands on its currency's colour: gold on orange, diamonds on blue.
static void ShowCurrency(const Weak<Node>& price, PlayerItemType currency) {
  auto box = price ? price->Get<Picture>() : nullptr;
  if (box && box->box != BoxStyle::Slot) {
    if (currency == PlayerItemType::Money)
      box->box = BoxStyle::Button;
    else if (currency == PlayerItemType::Diamond)
      box->box = BoxStyle::ButtonBlue;
    else
      box->box = BoxStyle::ButtonQuiet;
  }
}

void ProductUnit::Init(int32_t id, PlayerItemType currency, bool recommend, int32_t count) {
  auto& info = ItemParts::InfoOf(id);
  InitItem(info, count);
  int64_t full = int64_t{info.GetPrice(currency)} * count;
  int64_t price = int64_t{std::max(0, ActivityManager::Instance()->GetPrice(id, currency))} * count;
  auto show = [&](auto& group, bool shown, auto& label, auto& icon, int64_t amount) {
    Parts::Show(group, shown);
    ShowCurrency(group, currency);
    Parts::SetText(label, ToText(amount));
    Parts::SetColor(label, amount > Me().GetPlayerItem(currency) ? myDisableColor : myEnableColor);
    ItemParts::ShowIcon(icon, currency);
  };
  auto& cut = myDiscountInfo;
  show(myPriceGo, full <= price, myPriceText, myPriceIcon, price);
  show(cut.myPriceGo1, full > price, cut.myPriceText1, cut.myPriceIcon1, full);
  show(cut.myPriceGo2, full > price, cut.myPriceText2, cut.myPriceIcon2, price);
  Parts::SetText(myName, ItemParts::Name(id));
  Parts::Show(myRecommendIcon, recommend);
}

void ProductUnit::InitItem(const CollectionInfo& info, int32_t count) {
  mySlot->DestroyChildren();
  CollectionItemManager::Instance()->Instantiate(info, *mySlot, count, true);
  if (auto frame = node->Get<ProductQuality>()) frame->Init(info);
}

void PriceText::Created() {
  if (!Icon) Icon = node->GetBelow<Picture>(true);
  if (!ContentText) ContentText = node->GetBelow<Label>(true);
}

void PriceText::Init(int32_t id) {
  for (auto currency : {PlayerItemType::Money, PlayerItemType::Diamond}) {
    if (int32_t price = ActivityManager::Instance()->GetPrice(id, currency); price >= 1) {
      ItemParts::ShowIcon(Icon, currency);
      return Parts::SetText(ContentText, ToText(price));
    }
  }
}

void ProductQuality::Init(int32_t id) { Init(ItemParts::InfoOf(id)); }

void ProductQuality::Init(CollectionQuality q) {
  auto qualityIndex = static_cast<int>(q);
  auto paint = [&](const Weak<Graphic>& part, const List<Color>& colors) {
    if (colors.HasIndex(qualityIndex)) Parts::SetColor(part, colors[qualityIndex]);
  };
  paint(myFrame, myColorBG);
  paint(myBG, myColorBottom);
  paint(myShadow, myColorShadow);
  paint(myPrice, myColorPrice);
  for (auto& label : myText) paint(label, myColorText);
  for (auto& label : myOutline) label->outline = myColorOutline[qualityIndex];
  for (int i = 0; i < myEffects.Count(); ++i) Parts::Show(myEffects[i], i == qualityIndex);
}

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

// The page of heroes and their skins: all that are for sale, those that he has at the end.
class BuyHeroPanel : public PlayerUIBase {
 public:
  void Enabled() override;
  COMPONENT(BuyHeroPanel, PlayerUIBase, myTypes, myGrid, myPrefab)

 private:
  void HandlePlayerUpdate() override;
  void Refresh();

  List<CollectionType> myTypes;
  Weak<Node> myGrid, myPrefab;
};
REGISTER_COMPONENT(BuyHeroPanel)

void BuyHeroPanel::Enabled() {
  if (MeManager::MainPlayer()) HandlePlayerUpdate();
}

void BuyHeroPanel::HandlePlayerUpdate() {
  auto refresh = [this](auto&&...) { Refresh(); };
  Me().OnPlayerItemUpdate.Add(this, refresh);
  Me().OnCollectionActive.Add(this, refresh);
  Refresh();
}

void BuyHeroPanel::Refresh() {
  if (!IsActive()) return;
  auto isOwned = [](auto& info) { return ItemState::IsOwned(Me(), *info); };
  Collections offers;
  for (auto type : myTypes)
    for (auto& info : CollectionManager::GetCollectionsByType(type))
      if (!info->Price.empty() && ItemState::CanBuyNow(*info)) offers.push_back(info);
  Sort(offers, [&](auto& a, auto& b) { return isOwned(a) < isOwned(b); });
  UIUtils::InitListItems(offers, *myGrid, *myPrefab, false, [&](Node& cell, int, auto& info) {
    auto currency = info->HasPrice(PlayerItemType::Diamond) ? PlayerItemType::Diamond : info->PreferBuyItemType();
    cell.Get<ProductUnit>()->Init(info->Id, currency, ActivityManager::Instance()->GetDiscount(info->Id, currency) < 1,
                                  1);
    cell.Get<BuyProductBtn>()->Init(info->Id);
    cell.Get<Button>()->interactable = !isOwned(info);
    cell.Child("Prices")->SetActive(!isOwned(info));
    cell.Child("HaveObj")->SetActive(isOwned(info));
  });
}

// ---- chests

void ProductChestUnit::Created() {
  if (myBuyBtn) myBuyBtn->OnClick.Add(this, &ProductChestUnit::BuyHandler);
  if (myChestInfoBtn) myChestInfoBtn->OnClick.Add(this, &ProductChestUnit::ChestInfoBtnClickHandler);
  if (myProductId > 0) Init(myProductId);
}

void ProductChestUnit::Init(int32_t productId) {
  myProductId = productId;
  auto& offer = *ShopManager::GetChestProduct(productId);
  if (auto bonus = offer.Bonus(); !bonus.empty()) {
    Parts::SetText(myItemText, Format("X{0}", bonus.begin()->second));
    ItemParts::ShowIcon(myItemIcon, offer.Money >= 1 ? "productIcon/money1" : "productIcon/essences1");
  }
  if (!offer.Cost.empty()) {
    Parts::SetText(myCostText, ToText(offer.Cost.begin()->second));
    ItemParts::ShowIcon(myCostIcon, offer.Cost.begin()->first);
  }
  Parts::SetText(myChestName, ItemParts::Name(offer.ChestId));
  if (myEffectSlot) myEffectSlot->DestroyChildren();
  ItemParts::ShowCopy(ItemParts::ValueAt(myEffect, static_cast<int>(ItemParts::InfoOf(offer.ChestId).Quality)),
                      myEffectSlot);
  ItemParts::ShowIcon(myChestIcon, offer.ChestId);
  if (myChestIcon && myResizeChestIcon) myChestIcon->SetNativeSize();
  auto& chest = *ChestManager::GetChestInfo(offer.ChestId);
  Parts::SetText(myAllRewardCount, Format("x{0}", chest.RewardRules.size()));
  if (myRewardPrefab) ShowFixedRewards(chest);
}

void ProductChestUnit::ShowFixedRewards(const ChestInfo& chest) {
  auto rewards = RewardConfigManager::GetReward(chest.RewardConfig);
  UIUtils::InitListItems(
      rewards ? *rewards : Reward(), *myRewardGrid, *myRewardPrefab, true, [&](Node& line, int, auto& entry) {
        auto& name = *line.Child("Name")->Get<Label>();
        name.text = ItemParts::Name(entry.first);
        name.color = ItemParts::ValueAt(myColors, static_cast<int>(ItemParts::InfoOf(entry.first).Quality));
        line.Child("Name/Count")->Get<Label>()->text = Format("x{0}", entry.second);
        ItemParts::ShowIcon(line.Get<Picture>(), entry.first);
      });
}

void ProductChestUnit::BuyHandler() { WindowManager::Open<BuyChestConfirmPanel>()->Init(myProductId); }

void ProductChestUnit::ChestInfoBtnClickHandler() {
  WindowManager::Instance()->Close(WindowName::BUY_CHEST_CONFIRM_PANEL);
  WindowManager::Open<BuyChestConfirmPanel>(WindowName::BUY_CHEST_CONFIRM_PANEL2)->Init(myProductId);
}

void ProductChestBtn::Created() { myBtn->OnClick.Add(this, &ProductChestBtn::HandleOnButtonClick); }

void ProductChestBtn::Init(const ChestInfo& info, int32_t count) {
  myInfo = &info;
  myCount = count;
  myOpenCountText->text = LanguageManager::GetText(myOpenCountTextKey, count);
  if (info.Cost.empty()) return;
  myCostText->text = LanguageManager::GetText(myCostTextKey, count * info.Cost.begin()->second);
  ItemParts::ShowIcon(myCostIcon, info.Cost.begin()->first);
}

void ProductChestBtn::HandleOnButtonClick() {
  if (myRequest.IsBusy()) return;
  for (auto& [voucherId, amount] : myInfo->Cost)
    if (amount * myCount > Me().GetCollectionAmount(voucherId))
      return BuyChestVoucherConfirmPanel::Popup(voucherId, amount * myCount, {this, &ProductChestBtn::OpenChest});
  OpenChest();
}

void ProductChestBtn::OpenChest() {
  myRequest.Run([&] { ChestRewardDialog::Open(myInfo->Id, myCount); });
}

// A chest with a button for each number of it that can be opened.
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
  myItemUI->Init(myChestId, 1, true);
  auto& chest = *ChestManager::GetChestInfo(myChestId);
  UIUtils::FillList(*myListUI, chest.OpenCounts.empty() ? List<int32_t>{1} : chest.OpenCounts,
                    [&](Node& button, int32_t count) { button.Get<ProductChestBtn>()->Init(chest, count); });
  if (auto offer = node->Get<ProductChestUnit>()) offer->Init(productId);
  if (auto frame = node->Get<ProductQuality>()) frame->Init(myChestId);
}

void ProductVoucherChestUnit::HandleOnTipClick() { WindowManager::Open<ChestRewardRatePanel>()->Init(myChestId); }

class BuyChestPanel : public Component {
 public:
  void Started() override;
  COMPONENT(BuyChestPanel, Component, myGrid, myPrefab, Optional, myChildListUI)

 private:
  Weak<Node> myGrid, myPrefab;
  Weak<ChildListUI> myChildListUI;  // in place of those two
};
REGISTER_COMPONENT(BuyChestPanel)

void BuyChestPanel::Started() {
  if (myChildListUI) myChildListUI->Clear();
  for (auto& [id, offer] : ShopManager::ChestDict) {
    (myPrefab ? ItemParts::ShowCopy(myPrefab, myGrid) : myChildListUI->Instantiate())
        ->Get<ProductVoucherChestUnit>()
        ->Init(id);
  }
}
