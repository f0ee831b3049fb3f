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
#include "shop/shop_manager.h"
#include "ui/windows/window_name.h"

REGISTER_COMPONENT(ProductUnit)
REGISTER_COMPONENT(PriceText)
REGISTER_COMPONENT(ProductQuality)
REGISTER_COMPONENT(ProductChestUnit)
REGISTER_COMPONENT(ProductChestBtn)

// ---- items

// A price stands on its currency's colour: gold on orange, diamonds on blue.
static void PaintPriceBox(const Weak<Node>& price, PlayerItemType currency) {
  auto box = price ? price->Get<Picture>() : nullptr;
  if (!box || box->box == BoxStyle::Slot) return;  // The crossed-out price beside a discount stands in a dark box.
  if (currency == PlayerItemType::Money)
    box->box = BoxStyle::Button;
  else if (currency == PlayerItemType::Diamond)
    box->box = BoxStyle::ButtonBlue;
  else
    box->box = BoxStyle::ButtonQuiet;
}

void ProductUnit::Init(int32_t id, PlayerItemType currency, bool recommend, int32_t count) {
  auto& info = ItemParts::InfoOf(id);
  InitItem(info, count);
  int64_t full = int64_t{info.GetPrice(currency)} * count;
  // An item that isn't sold for this currency has a price of -1, and is shown with 0.
  int64_t price = int64_t{std::max(0, ActivityManager::Instance()->GetPrice(id, currency))} * count;

  // A template has three places for a price: one without a discount, and two that stand side by side with one.
  bool hasDiscount = full > price;
  auto show = [&](auto& group, bool shown, auto& label, auto& icon, int64_t amount) {
    Parts::Show(group, shown);
    PaintPriceBox(group, currency);
    Parts::SetText(label, ToText(amount));
    Parts::SetColor(label, amount > Me().GetPlayerItem(currency) ? myDisableColor : myEnableColor);
    ItemParts::ShowIcon(icon, currency);
  };
  auto& cut = myDiscountInfo;
  show(myPriceGo, !hasDiscount, myPriceText, myPriceIcon, price);
  show(cut.myPriceGo1, hasDiscount, cut.myPriceText1, cut.myPriceIcon1, full);
  show(cut.myPriceGo2, hasDiscount, cut.myPriceText2, cut.myPriceIcon2, price);
  Parts::SetText(myName, ItemParts::Name(id));
  Parts::Show(myRecommendIcon, recommend);
}

void ProductUnit::InitItem(const CollectionInfo& info, int32_t count) {
  mySlot->DestroyChildren();
  CollectionItemManager::Instance()->Instantiate(info, *mySlot, count, /*showRedPoint=*/true);
  if (auto frame = node->Get<ProductQuality>()) frame->Init(info);
}

void PriceText::Created() {
  if (!Icon) Icon = node->GetBelow<Picture>(/*includeInactive=*/true);
  if (!ContentText) ContentText = node->GetBelow<Label>(/*includeInactive=*/true);
}

// An item that is sold for neither currency leaves the text as it was.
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
  for (auto& label : myOutline) label->outline = ItemParts::ValueAt(myColorOutline, qualityIndex, label->outline);
  for (int i = 0; i < myEffects.Count(); ++i) Parts::Show(myEffects[i], i == qualityIndex);
}

// ---- chests

void ProductChestUnit::Created() {
  if (myBuyBtn) myBuyBtn->OnClick.Add(this, &ProductChestUnit::BuyHandler);
  if (myChestInfoBtn) myChestInfoBtn->OnClick.Add(this, &ProductChestUnit::ChestInfoBtnClickHandler);
  if (myProductId > 0) Init(myProductId);  // The template itself can name the product.
}

void ProductChestUnit::Init(int32_t productId) {
  myProductId = productId;
  auto& offer = *ShopManager::GetChestProduct(productId);
  auto& chest = *ChestManager::GetChestInfo(offer.ChestId);

  // What one gets besides. There is room for one kind only: gold, or else essences.
  if (offer.Money >= 1) {
    Parts::SetText(myItemText, Format("X{0}", offer.Money));
    ItemParts::ShowIcon(myItemIcon, "productIcon/money1");
  } else if (offer.Essences >= 1) {
    Parts::SetText(myItemText, Format("X{0}", offer.Essences));
    ItemParts::ShowIcon(myItemIcon, "productIcon/essences1");
  }
  if (!offer.Cost.empty()) {
    Parts::SetText(myCostText, ToText(offer.Cost.begin()->second));
    ItemParts::ShowIcon(myCostIcon, offer.Cost.begin()->first);
  }

  Parts::SetText(myChestName, ItemParts::Name(offer.ChestId));
  if (myEffectSlot) myEffectSlot->DestroyChildren();
  auto quality = static_cast<int>(ItemParts::InfoOf(offer.ChestId).Quality);
  ItemParts::ShowCopy(ItemParts::ValueAt(myEffect, quality), myEffectSlot);
  ItemParts::ShowIcon(myChestIcon, offer.ChestId);
  if (myChestIcon && myResizeChestIcon) myChestIcon->SetNativeSize();
  Parts::SetText(myAllRewardCount, Format("x{0}", chest.RewardRules.size()));
  if (myRewardPrefab) ShowFixedRewards(chest);
}

// Lists what is in the chest for certain.
void ProductChestUnit::ShowFixedRewards(const ChestInfo& chest) {
  auto fillLine = [&](Node& line, int, auto& entry) {
    auto& [id, count] = entry;
    auto& name = *line.Child("Name")->Get<Label>();
    name.text = ItemParts::Name(id);
    name.color = ItemParts::ValueAt(myColors, static_cast<int>(ItemParts::InfoOf(id).Quality));
    line.Child("Name/Count")->Get<Label>()->text = Format("x{0}", count);
    ItemParts::ShowIcon(line.Get<Picture>(), id);
  };
  auto rewards = RewardConfigManager::GetReward(chest.RewardConfig);
  UIUtils::InitListItems(rewards ? *rewards : Reward(), *myRewardGrid, *myRewardPrefab,
                         /*deleteRedundantChildren=*/true, fillLine);
}

void ProductChestUnit::BuyHandler() { WindowManager::Open<BuyChestConfirmPanel>()->Init(myProductId); }

// Opens the same window in a larger form, which lists what is in the chest.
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

// A chest costs one kind of voucher. When the player has bought what he lacks of it, the chests open at once.
void ProductChestBtn::HandleOnButtonClick() {
  if (myRequest.IsBusy()) return;
  for (auto& [voucherId, amount] : myInfo->Cost) {
    int32_t needed = amount * myCount;
    if (needed > Me().GetCollectionAmount(voucherId))
      return BuyChestVoucherConfirmPanel::Popup(voucherId, needed, {this, &ProductChestBtn::OpenChest});
  }
  OpenChest();
}

void ProductChestBtn::OpenChest() {
  myRequest.Run([&] { ChestRewardDialog::Open(myInfo->Id, myCount); });
}
