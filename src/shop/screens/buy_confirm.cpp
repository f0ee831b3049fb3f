#include "shop/screens/buy_confirm.h"

#include "account/me.h"
#include "collection/collection_requests.h"
#include "collection/item_state.h"
#include "collection/item_tables.h"
#include "collection/screens/item_parts.h"
#include "collection/screens/item_views.h"
#include "collection/screens/reward_dialogs.h"
#include "collection/weapon_kit_manager.h"
#include "lobby/lobby_ui_root.h"
#include "progression/records.h"
#include "protocol/source_operate.h"
#include "shop/activity_manager.h"
#include "shop/coupon_manager.h"
#include "shop/screens/product_units.h"
#include "shop/shop_manager.h"
#include "shop/shop_requests.h"
#include "ui/dialogs/prompts.h"
#include "ui/layout/free_size.h"
#include "ui/windows/window_name.h"

REGISTER_COMPONENT(BuyConfirmPanel)
REGISTER_COMPONENT(BuyChestConfirmPanel)
REGISTER_COMPONENT(BuyChestVoucherConfirmPanel)
REGISTER_COMPONENT(BuyPackageConfirmPanel)

using Prices = BuyConfirmPanel::Prices;

static const List<PlayerItemType> kUsualCurrencies{PlayerItemType::Money, PlayerItemType::Diamond};

// ---- coupons

// The coupon that the player has under this index; null when there is none, or when it has expired.
static Ptr<const CouponInfo> CouponAt(int32_t index) {
  auto entry = Me().GetCollectionData(index);
  return entry && !entry->IsExpired() ? CouponManager::GetInfo(entry->Id) : nullptr;
}

// The indexes of the player's coupons that he can use to buy the product at one of these prices.
static List<int32_t> FittingCoupons(const CollectionInfo& product, const Prices& prices) {
  auto fits = [&](int32_t index) {
    auto coupon = CouponAt(index);
    if (!coupon || !prices.contains(coupon->PlayerItemType)) return false;
    constexpr int32_t kUsable = 0;  // else an error code
    return coupon->CanUse(product, coupon->PlayerItemType, prices.at(coupon->PlayerItemType)) == kUsable;
  };
  List<int32_t> fitting;
  for (auto& [id, indexes] : Me().FindCollectionsByType(CollectionType::Coupon))
    std::ranges::copy_if(indexes, std::back_inserter(fitting), fits);
  return fitting;
}

// A coupon in the list of the window below.
class CouponItem : public Component {
 public:
  Event<CouponItem*> OnClick;
  int32_t Index = 0;  // the player's entry
  Ptr<const ::CouponInfo> CouponInfo;

  void Init(int32_t index);
  void Select(bool selected) { mySelectObj->SetActive(selected); }
  void HandleOnClick() { OnClick(this); }
  void Created() override { myBtn->OnClick.Add(this, &CouponItem::HandleOnClick); }
  COMPONENT(CouponItem, Component, myImage, myDiscountText, myMinPriceText, myTimeText, mySelectObj, myBtn)

 private:
  Weak<Picture> myImage;
  Weak<Label> myDiscountText, myMinPriceText, myTimeText;
  Weak<Node> mySelectObj;
  Weak<Button> myBtn;
};
REGISTER_COMPONENT(CouponItem)

void CouponItem::Init(int32_t index) {
  Index = index;
  auto entry = Me().GetCollectionData(index);
  CouponInfo = CouponManager::GetInfo(entry->Id);
  ItemParts::ShowIcon(myImage, entry->Id);
  myDiscountText->text = ItemParts::Name(entry->Id);
  myMinPriceText->text = LanguageManager::GetText("CouponItem.MinPrice", CouponInfo->MinPrice,
                                                  ItemParts::NameInSentence(CouponInfo->PlayerItemType));
  myTimeText->text = "";
  if (auto expiry = entry->GetParam<CollectionParamExpireTime>(CollectionParamType::ExpireTime)) {
    DateTime local = expiry->ExpireTime.AddMilliseconds(expiry->ExpireTime.LocalOffset());
    myTimeText->text = local.ToString(LanguageManager::GetText("CouponItem.Time"));
  }
  Select(false);
}

// The window in which the player chooses a coupon. The window of the purchase below it hears of each choice at once.
class SelectCouponPanel : public Component {
 public:
  // `defIndex` is the coupon that is chosen at first. `callback` gets the index of each choice; 0 for no coupon.
  // `panel` is the window of the purchase, which buys when the player presses the button here.
  void Init(const CollectionInfo& productInfo, const Prices& prices, int32_t defIndex, BuyConfirmPanel& panel,
            Callback<void(int32_t index)> callback);
  void Item_OnClick(CouponItem* item);  // null: no coupon
  void HandleNotUseClicked() { Item_OnClick(nullptr); }
  void HandleBuyClicked();
  void UpdateBuyInfo();

  void Created() override;
  COMPONENT(SelectCouponPanel, Component, myItemPrefab, mySlot, myNotUseCouponBtn, myNotUseObj, myBuyInfoText,
            myBuyBtnText, myBuyBtn, Optional, myFreeSize)

 private:
  Weak<Node> myItemPrefab, mySlot, myNotUseObj;
  Weak<Button> myNotUseCouponBtn, myBuyBtn;
  Weak<Label> myBuyInfoText, myBuyBtnText;
  Weak<FreeSizeBase> myFreeSize;

  Callback<void(int32_t)> myCallback;
  List<Weak<CouponItem>> myItemList;
  Weak<CouponItem> mySelectedItem;
  Weak<BuyConfirmPanel> myParentPanel;
  Prices myPriceDict;
  PlayerItemType myCurItemType{};  // the currency in which the button below pays
};
REGISTER_COMPONENT(SelectCouponPanel)

void SelectCouponPanel::Created() {
  myNotUseCouponBtn->OnClick.Add(this, &SelectCouponPanel::HandleNotUseClicked);
  myBuyBtn->OnClick.Add(this, &SelectCouponPanel::HandleBuyClicked);
}

void SelectCouponPanel::Init(const CollectionInfo& productInfo, const Prices& prices, int32_t defIndex,
                             BuyConfirmPanel& panel, Callback<void(int32_t)> callback) {
  myParentPanel = &panel;
  myPriceDict = prices;
  myCallback = std::move(callback);
  for (auto& item : myItemList) ItemParts::Remove(item->node);
  myItemList.clear();
  CouponItem* chosen = nullptr;
  for (int32_t index : FittingCoupons(productInfo, prices)) {
    auto* item = &*ItemParts::ShowCopy(myItemPrefab, mySlot)->Get<CouponItem>();
    item->Init(index);
    item->OnClick.Add(this, &SelectCouponPanel::Item_OnClick);
    myItemList.push_back(item);
    if (index == defIndex) chosen = item;
  }
  Item_OnClick(chosen);  // null if he uses no coupon
  if (myFreeSize) myFreeSize->ResizeTree();
}

void SelectCouponPanel::Item_OnClick(CouponItem* item) {
  mySelectedItem = item;
  for (auto& listed : myItemList) listed->Select(listed == item);
  myNotUseObj->SetActive(!item);
  myCallback(item ? item->Index : 0);
  UpdateBuyInfo();
}

void SelectCouponPanel::UpdateBuyInfo() {
  // The price is shown in the currency of the chosen coupon, else of the first one.
  auto coupon = mySelectedItem ? mySelectedItem : ItemParts::ValueAt(myItemList, 0);
  myCurItemType = coupon ? coupon->CouponInfo->PlayerItemType : myPriceDict.begin()->first;
  int32_t full = myPriceDict.at(myCurItemType);
  // Discount gives the price with the coupon. It is below 0 when the coupon is worth more.
  int32_t price = mySelectedItem ? std::max(0, mySelectedItem->CouponInfo->Discount(full)) : full;
  myBuyInfoText->text = LanguageManager::GetText("SelectCouponPanel.BuyInfo", price, full - price,
                                                 ItemParts::NameInSentence(myCurItemType));
  myBuyBtnText->text = LanguageManager::GetText("SelectCouponPanel.BuyBtn", ItemParts::NameInSentence(myCurItemType));
}

// This window closes first, since the purchase may open a question, which must then be the window on top. The window of
// the purchase may have been closed meanwhile, because the shop has got new products.
void SelectCouponPanel::HandleBuyClicked() {
  Prompts::CloseWindowOf(*this);
  if (myParentPanel && myParentPanel->IsActive()) myParentPanel->Buy(myCurItemType);
}

// ---- one item

void BuyConfirmPanel::Show(int32_t id, int32_t count, Confirm confirmCallback, const List<PlayerItemType>& currency) {
  auto window = WeaponKitManager::GetInfo(id) ? WindowName::BUY_CONFIRM_WEAPONKIT_PANEL : WindowName::BUY_CONFIRM_PANEL;
  WindowManager::Open<BuyConfirmPanel>(window)->Init(id, count, std::move(confirmCallback), currency);
}

void BuyConfirmPanel::Close() {
  for (auto window : {WindowName::BUY_CONFIRM_WEAPONKIT_PANEL, WindowName::BUY_CONFIRM_PANEL})
    WindowManager::Instance()->Close(window);
}

void BuyConfirmPanel::AskToBuy(int32_t id, Callback<void()> bought) {
  constexpr int32_t kCount = 1;
  Show(id, kCount, [=](PlayerItemType currency, int32_t couponIndex, Callback<void()> close) {
    auto showReward = [=](const PlayerRewardResponse& rep) {
      LobbyUIRoot::PopupRewardInQueue(rep.CollectionList);
      close();
      bought();
    };
    // In spite of its name, this request buys the item.
    OperPlayerCollectionActive::DoOperation(id, currency, kCount, couponIndex, showReward);
  });
}

void BuyConfirmPanel::Created() { myCouponBtn->OnClick.Add(this, &BuyConfirmPanel::HandleCouponClicked); }

void BuyConfirmPanel::Init(int32_t id, int32_t count, Confirm confirmCallback, const List<PlayerItemType>& currency) {
  myConfirmCallback = std::move(confirmCallback);
  myColInfo = &ItemParts::InfoOf(id);
  myCount = count;
  mySlot->DestroyChildren();
  CollectionItemManager::Instance()->Instantiate(*myColInfo, *mySlot, count, /*showRedPoint=*/true);
  Parts::SetText(myName, ItemParts::Name(id));

  myPriceDict.clear();
  myBtnGrid->DestroyChildren();
  auto& offered = currency.empty() ? kUsualCurrencies : currency;
  for (size_t i = 0; i < offered.size(); ++i) {
    int32_t price = FullPrice(offered[i]);
    if (price < 1) continue;  // It isn't sold for this currency.
    myPriceDict[offered[i]] = price;
    AddButton(*myBtnList[i % myBtnList.size()], offered[i]);  // The templates of buttons take turns.
  }
  myCouponIndex = BestCoupon();
  UpdateCouponUI();

  bool hasDesc = myShowDescTypes.contains(myColInfo->CollectionType) || myShowDescIds.contains(id);
  Parts::Show(myDesc, hasDesc);
  if (hasDesc) {
    myDesc->text = ItemParts::Description(*myColInfo);
    bool isKit = myColInfo->CollectionType == CollectionType::WeaponKit;
    if (isKit) Parts::SetText(myFitWeaponText, WeaponKitManager::GetFitWeapons(id));
  }
  if (myGrid) myGrid->Resize();
}

void BuyConfirmPanel::AddButton(const Node& shape, PlayerItemType currency) {
  auto& button = *UIUtils::Instantiate(shape, *myBtnGrid);
  button.name = NameOf(currency);
  button.SetActive(true);
  button.Get<Button>()->OnClick.Add(this, [this, currency] { Buy(currency); });
  ItemParts::ShowIcon(button.Child("icon")->Get<Picture>(), currency);
}

// The best coupon is the one with which the smallest part of the price is left.
int32_t BuyConfirmPanel::BestCoupon() const {
  constexpr int32_t kNone = -1;
  int32_t bestCoupon = kNone;
  float lowestShare = 1;
  for (auto& [currency, price] : myPriceDict) {
    for (int32_t index : FittingCoupons(*myColInfo, {{currency, price}})) {
      // Discount gives the price that is left.
      float share = static_cast<float>(CouponAt(index)->Discount(price)) / static_cast<float>(price);
      if (share >= lowestShare) continue;
      bestCoupon = index;
      lowestShare = share;
    }
  }
  return bestCoupon;
}

int32_t BuyConfirmPanel::FullPrice(PlayerItemType currency) const {
  return ClampTo<int32_t>(int64_t{ActivityManager::Instance()->GetPrice(myColInfo->Id, currency)} * myCount);
}

bool BuyConfirmPanel::UsesCoupon(PlayerItemType currency) const {
  auto coupon = myCouponIndex >= 1 ? CouponAt(myCouponIndex) : nullptr;
  return coupon && coupon->PlayerItemType == currency;
}

int32_t BuyConfirmPanel::PriceIn(PlayerItemType currency) const {
  int32_t price = myPriceDict.at(currency);
  return UsesCoupon(currency) ? std::max(0, CouponAt(myCouponIndex)->Discount(price)) : price;
}

void BuyConfirmPanel::UpdateCouponUI() {
  for (auto& [currency, price] : myPriceDict)
    myBtnGrid->Child(NameOf(currency))->GetBelow<Label>()->text = ToText(PriceIn(currency));
  myCouponObj->SetActive(myCouponIndex >= 0);  // -1: the player has no coupon that fits. 0: He uses none.
  auto coupon = myCouponIndex >= 1 ? CouponAt(myCouponIndex) : nullptr;
  if (!coupon) return Parts::SetText(myCouponText, LanguageManager::GetText("BuyConfirmPanel.not_use_coupon"));
  int32_t full = myPriceDict.at(coupon->PlayerItemType);
  int32_t price = PriceIn(coupon->PlayerItemType);
  myCouponText->text = LanguageManager::GetText("BuyConfirmPanel.coupon", full - price, price,
                                                ItemParts::NameInSentence(coupon->PlayerItemType));
}

void BuyConfirmPanel::HandleCouponClicked() {
  auto chosen = [this](int32_t index) {
    myCouponIndex = index;
    UpdateCouponUI();
  };
  WindowManager::Open<SelectCouponPanel>()->Init(*myColInfo, myPriceDict, myCouponIndex, *this, {this, chosen});
}

bool BuyConfirmPanel::Buy(PlayerItemType currency) {
  if (myRequest.IsBusy()) return false;

  // The coupon or a sale may have ended since the window was opened. The player must see the new price before he pays
  // it.
  bool hasChanged = myCouponIndex >= 1 && !CouponAt(myCouponIndex);
  for (auto& [type, price] : myPriceDict) {
    if (price != FullPrice(type)) hasChanged = true;
    price = FullPrice(type);
  }
  if (hasChanged) {
    bool wantsNoCoupon = myCouponIndex == 0;
    if (!wantsNoCoupon) myCouponIndex = BestCoupon();
    UpdateCouponUI();
    return false;
  }

  int32_t couponIndex = UsesCoupon(currency) ? myCouponIndex : 0;
  if (Me().GetPlayerItem(currency) < PriceIn(currency)) {
    Prompts::CloseWindowOf(*this);
    ShowShortage(currency);
    return false;
  }
  // A copy is called, since the callback may open this window for another item, which replaces the member.
  myRequest.Run([&] {
    // If the link breaks before the reply, the player's next record tells whether he has paid. Then the window closes.
    ItemParts::CloseWindowIfPaid(*this, static_cast<int32_t>(currency));
    Confirm{myConfirmCallback}(currency, couponIndex, Prompts::WindowCloser(*this));
  });
  return true;
}

// ---- chests and their vouchers

void BuyChestConfirmPanel::Created() { myBuyBtn->OnClick.Add(this, &BuyChestConfirmPanel::Buy); }
void BuyChestConfirmPanel::Init(int32_t productId) {
  myProductId = productId;
  myUnit->Init(productId);
}

void BuyChestConfirmPanel::Buy() {
  auto& cost = ShopManager::GetChestProduct(myProductId)->Cost;
  for (auto& [id, amount] : cost)
    if (Me().GetCollectionAmount(id) < amount) return ShowShortage(id, Prompts::WindowCloser(*this));
  // With the chest the player gets an amount of a currency, or none.
  auto bought = [close = Prompts::WindowCloser(*this)](int32_t chestId, PlayerItemType itemType, int32_t amount) {
    close();
    LobbyUIRoot::PopupRewardInQueue(ItemParts::SingleReward(chestId, 1));
    if (amount > 0) LobbyUIRoot::PopupRewardInQueue(ItemParts::SingleReward(static_cast<int32_t>(itemType), amount));
  };
  myRequest.Run([&] {
    // If the link breaks before the reply, the player's next record tells whether he has paid. Then the window closes.
    if (!cost.empty()) ItemParts::CloseWindowIfPaid(*this, cost.begin()->first);
    OperBuyChest::DoOperation(myProductId, bought);
  });
}

// The currency in which an item is sold: gold before diamonds; none when it isn't for sale.
static std::optional<PlayerItemType> CurrencyFor(int32_t id) {
  for (auto currency : kUsualCurrencies)
    if (ActivityManager::Instance()->GetPrice(id, currency) > 0) return currency;
  return {};
}

void BuyChestVoucherConfirmPanel::Popup(int32_t voucherId, int32_t needCount, SuccessCallback successCallback) {
  if (!CurrencyFor(voucherId)) return ShowShortage(voucherId);
  WindowManager::Open<BuyChestVoucherConfirmPanel>()->Init(voucherId, needCount, std::move(successCallback));
}

void BuyChestVoucherConfirmPanel::Created() {
  myConfirmBtn->OnClick.Add(this, &BuyChestVoucherConfirmPanel::Confirm);
  // After a lost link the player may have other vouchers than the window says, and must ask anew.
  MeManager::Instance()->OnPlayerUpdate.Add(this, [this] {
    if (IsActive()) Prompts::CloseWindowOf(*this);
  });
}

void BuyChestVoucherConfirmPanel::Init(int32_t voucherId, int32_t needCount, SuccessCallback successCallback) {
  int32_t owned = Me().GetCollectionAmount(voucherId);
  myVoucherId = voucherId;
  myNeedCount = needCount;
  myBuyCount = needCount - owned;
  mySuccessCallback = std::move(successCallback);
  myUseCurrency = CurrencyFor(voucherId).value();
  // Some vouchers have texts of their own.
  auto keyOf = [&](int line) {
    Text own = Format("buy_chest_voucher_confirm_text_{0}_{1}", voucherId, line);
    return LanguageManager::HasText(own) ? own : Format("buy_chest_voucher_confirm_text_{0}", line);
  };
  myPrice = ActivityManager::Instance()->GetPrice(voucherId, myUseCurrency);
  myText1->text = LanguageManager::GetText(keyOf(1), ItemParts::Name(voucherId), int64_t{myPrice} * myBuyCount,
                                           ItemParts::NameInSentence(myUseCurrency), myBuyCount);
  myText2->text = LanguageManager::GetText(keyOf(2), ItemParts::Name(voucherId), owned);
  ItemParts::ShowIcon(myIcon, voucherId);
  if (myFreeSize) After(0, [this] { myFreeSize->ResizeTree(); });  // when the texts have their sizes
}

void BuyChestVoucherConfirmPanel::Confirm() {
  int32_t owned = Me().GetCollectionAmount(myVoucherId);
  if (owned >= myNeedCount) return Prompts::CloseWindowOf(*this);  // He has got them since the window was opened.
  // A sale may have ended meanwhile, or he has used vouchers. The player must see what he pays now before he pays it.
  if (owned + myBuyCount != myNeedCount || myPrice != ActivityManager::Instance()->GetPrice(myVoucherId, myUseCurrency))
    return Init(myVoucherId, myNeedCount, mySuccessCallback);

  Prompts::CloseWindowOf(*this);
  auto bought = [goOn = mySuccessCallback](auto&) { goOn(); };
  // Until the reply the player still lacks the vouchers. If he presses the chest's button again meanwhile, the window
  // asks him once more, but buys nothing.
  myRequest.Run([&] {
    constexpr int32_t kNoCoupon = 0;
    // In spite of its name, this request buys the vouchers.
    OperPlayerCollectionActive::DoOperation(myVoucherId, myUseCurrency, myBuyCount, kNoCoupon, bought,
                                            /*popupFail=*/false, ShowBuyError);
  });
}

// ---- packages

void BuyPackageConfirmPanel::Popup(int32_t packageId) {
  WindowManager::Open<BuyPackageConfirmPanel>()->Init(packageId);
}
void BuyPackageConfirmPanel::Created() {
  myBuyBtn->OnClick.Add(this, &BuyPackageConfirmPanel::Buy);
  MeManager::Instance()->OnPlayerUpdate.Add(this, &BuyPackageConfirmPanel::FollowPlayer);
  if (MeManager::MainPlayer()) FollowPlayer();
}

// The player may get a part of the package while he looks at it, and then pays only for the rest. After a lost link his
// new record tells whether the server has sold him the package.
void BuyPackageConfirmPanel::FollowPlayer() {
  auto refresh = [this](auto&&...) {
    if (IsActive() && myPackage) Init(myPackage->Id);
  };
  Me().OnCollectionActive.Add(this, refresh);
  refresh();
}

void BuyPackageConfirmPanel::Init(int32_t packageId) {
  for (auto& shownBefore : objs) ItemParts::Remove(shownBefore);
  objs.clear();
  myPackage = CollectionPackageManager::GetInfo(packageId);
  myPrice = 0;
  bool hasAll = true;
  for (auto& [id, count] : myPackage->Collections) {
    bool isOwned = !ItemState::CanReceive(Me(), ItemParts::InfoOf(id));
    AddCollectionItem(ItemParts::InfoOf(id), count, isOwned);
    if (isOwned) continue;
    myPrice += myPackage->Price.Get(id);
    hasAll = false;
  }
  myAllHaveObj->SetActive(hasAll);
  Parts::Show(myBuyBtn, !hasAll);
  myPriceText->text = ToText(myPrice);
  ItemParts::ShowIcon(myPriceIcon, myPackage->PriceType);
}

void BuyPackageConfirmPanel::AddCollectionItem(const CollectionInfo& collection, int32_t count, bool have) {
  if (!objs.empty()) objs.push_back(ItemParts::ShowCopy(myPlusPrefab, myPlusPrefab->Parent()));
  objs.push_back(ItemParts::ShowCopy(myItemPrefab, myItemPrefab->Parent()));
  objs.back()->Get<CollectionPackageItem>()->Init(collection, count, have);
}

void BuyPackageConfirmPanel::Buy() {
  if (Me().GetPlayerItem(myPackage->PriceType) < myPrice)
    return ShowShortage(myPackage->PriceType, Prompts::WindowCloser(*this));
  // For packages the server sends no push with the cost, so the client takes the price off the player's record itself.
  // The callback doesn't end with this window, so that this happens in any case.
  auto bought = [currency = myPackage->PriceType, price = myPrice,
                 close = Prompts::WindowCloser(*this)](auto& rewards) {
    if (price > 0) Me().CostPlayerItem({{currency, price}}, DCSourceOperate::BuyCollectionPackage);
    LobbyUIRoot::PopupRewardInQueue(rewards);
    close();
  };
  myRequest.Run([&] { OperBuyCollectionPackage::DoOperation(myPackage->Id, bought); });
}
