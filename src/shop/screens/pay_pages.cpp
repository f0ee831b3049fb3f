#include "shop/screens/pay_pages.h"

#include "account/ios_iap_manager.h"
#include "account/me.h"
#include "account/orvell_sdk.h"
#include "account/saved_logins.h"
#include "account/sdk_utils.h"
#include "collection/screens/item_parts.h"
#include "device/device_manager.h"
#include "lobby/lobby_ui_root.h"
#include "progression/reward_tables.h"
#include "protocol/err_code.h"
#include "shop/screens/product_units.h"
#include "shop/screens/shop_panel.h"
#include "shop/shop_manager.h"
#include "shop/shop_requests.h"
#include "startup/channel_manager.h"
#include "ui/dialogs/prompts.h"
#include "ui/effects/gray_ui.h"
#include "ui/refresh_time.h"

// ---- pages with a cell for each offer

// A cell with one offer. If nothing else is said, the id is a row of pay.csv, and the button pays real money.
class OfferUnit : public Component {
 public:
  virtual void Init(int32_t id) { myId = id; }
  virtual void BuyBtnClickHandler();
  void Created() override { myBuyBtn->OnClick.Add(this, &OfferUnit::BuyBtnClickHandler); }
  COMPONENT(OfferUnit, Component, myIcon, myBuyBtn)

 protected:
  Weak<Picture> myIcon;
  Weak<Button> myBuyBtn;
  int32_t myId = 0;
  SingleRequest myRequest;
};
REGISTER_COMPONENT(OfferUnit)

void OfferUnit::BuyBtnClickHandler() {
  myRequest.Run([&] { PayUtils::PayOrvell(myId); }, myBuyBtn);
}

// A page of such cells.
class OfferPanel : public Component {
 public:
  COMPONENT(OfferPanel, Component, myGrid, myPrefab)

 protected:
  void Add(int32_t id) { ItemParts::ShowCopy(myPrefab, myGrid)->Get<OfferUnit>()->Init(id); }
  void AddProducts(PayRewardType type);  // all of this type that the player may buy

 private:
  Weak<Node> myGrid, myPrefab;
};
REGISTER_COMPONENT(OfferPanel)

void OfferPanel::AddProducts(PayRewardType type) {
  for (auto& [id, product] : ShopManager::ProductDict)
    if (product.RewardType == type && (!product.OnlyForGM || Me().IsGM)) Add(id);
}

class BuyDiamondPanel : public OfferPanel {
 public:
  void Started() override { AddProducts(PayRewardType::Diamond); }
  COMPONENT(BuyDiamondPanel, OfferPanel)
};
REGISTER_COMPONENT(BuyDiamondPanel)

class BuyVoucherPanel : public OfferPanel {
 public:
  void Started() override { AddProducts(PayRewardType::DiamondVoucher); }
  COMPONENT(BuyVoucherPanel, OfferPanel)
};
REGISTER_COMPONENT(BuyVoucherPanel)

class BuyMoneyPanel : public OfferPanel {
 public:
  void Started() override {
    for (auto& [id, offer] : ShopManager::MoneyProductDict) Add(id);
  }
  COMPONENT(BuyMoneyPanel, OfferPanel)
};
REGISTER_COMPONENT(BuyMoneyPanel)

class DiamondProductUnit : public OfferUnit {
 public:
  void Init(int32_t id) override;
  COMPONENT(DiamondProductUnit, OfferUnit, mySubjectText, myAmountText, myDiamondText)

 private:
  Weak<Label> mySubjectText, myAmountText, myDiamondText;
};
REGISTER_COMPONENT(DiamondProductUnit)

void DiamondProductUnit::Init(int32_t id) {
  myId = id;
  auto& product = *ShopManager::GetProduct(id);
  int32_t diamonds = product.Product.Get(PlayerItemType::Diamond);
  mySubjectText->text = LanguageManager::TextOrItself(product.Subject);
  myDiamondText->text = ToText(diamonds);
  if (SDKUtils::IsYYB()) {
    // This store demands ten diamonds for one unit of money. What one gets beyond that is shown as a present.
    constexpr int32_t kStoresRate = 10;
    auto paid = ClampTo<int32_t>(std::round(product.Amount.ToDouble() * kStoresRate));
    myDiamondText->text = LanguageManager::GetText("{0}（赠送{1}）", paid, diamonds - paid);
  }
  myAmountText->text = product.Amount.ToString();
  ItemParts::ShowIcon(myIcon, product.Icon);
}

class VoucherProductUnit : public OfferUnit {
 public:
  void Init(int32_t id) override;
  COMPONENT(VoucherProductUnit, OfferUnit, myTitle, myCount, myRMBText)

 private:
  Weak<Label> myTitle, myCount, myRMBText;
};
REGISTER_COMPONENT(VoucherProductUnit)

void VoucherProductUnit::Init(int32_t id) {
  myId = id;
  auto& product = *ShopManager::GetProduct(id);
  myRMBText->text = product.Amount.ToString();
  auto reward = RewardConfigManager::GetReward(product.RewardId);
  if (!reward || reward->size() != 1) LogUtils::Error("VoucherProductUnit.Init reward.Count != 1");
  if (!reward || reward->empty()) return;
  auto& [voucherId, count] = *reward->begin();
  myTitle->text = ItemParts::Name(voucherId);
  Parts::SetText(myCount, ToText(count));
  ItemParts::ShowIcon(myIcon, voucherId);
}

// Gold for diamonds. The id is a row of buy_money.csv.
class MoneyProductUnit : public OfferUnit {
 public:
  void Init(int32_t id) override;
  void BuyBtnClickHandler() override;
  COMPONENT(MoneyProductUnit, OfferUnit, mySubjectText, myAmountText, myMoneyText)

 private:
  Weak<Label> mySubjectText, myAmountText, myMoneyText;
};
REGISTER_COMPONENT(MoneyProductUnit)

void MoneyProductUnit::Init(int32_t id) {
  myId = id;
  auto& offer = *ShopManager::GetMoneyProduct(id);
  mySubjectText->text = LanguageManager::TextOrItself(offer.Subject);
  myMoneyText->text = ToText(offer.Product.Get(PlayerItemType::Money));
  myAmountText->text = ToText(offer.DiamondCost);
  ItemParts::ShowIcon(myIcon, offer.Icon);
}

void MoneyProductUnit::BuyBtnClickHandler() {
  auto& offer = *ShopManager::GetMoneyProduct(myId);
  if (Me().Diamond() < offer.DiamondCost) return ShowShortage(PlayerItemType::Diamond);
  auto agreed = [this] { myRequest.Run([id = myId] { OperPlayerBuyMoney::DoOperation(id); }, myBuyBtn); };
  Prompts::Ask({this, agreed}, "buy_money_confim", offer.DiamondCost, offer.Product.Get(PlayerItemType::Money));
}

// ---- offers that follow the player's record

static void ShowPriceOn(Button& button, int32_t productId) {
  button.node->Get<Label>()->text = "¥ " + ShopManager::GetProduct(productId)->Amount.ToString();
}

// An offer that a player can buy once on each of the servers' days.
class DailyPromotionUnit : public PlayerUIBase {
 public:
  void Created() override;
  void Enabled() override { UpdateState(); }
  COMPONENT(DailyPromotionUnit, PlayerUIBase, myBuyBtn, myProductId, myBuyTime, myGrayUI, mySellOffObj)

 private:
  void HandlePlayerUpdate() override;
  static bool CanBuy();
  void UpdateState();
  void Buy();

  Weak<Button> myBuyBtn;
  int32_t myProductId = 10;
  Weak<Label> myBuyTime;  // "0/1", or "1/1" when it is bought
  Weak<GrayUI> myGrayUI;
  Weak<Node> mySellOffObj;
  SingleRequest myRequest;
  RefreshTime myNextDay;
};
REGISTER_COMPONENT(DailyPromotionUnit)

void DailyPromotionUnit::Created() {
  myBuyBtn->OnClick.Add(this, &DailyPromotionUnit::Buy);
  ShowPriceOn(*myBuyBtn, myProductId);
}

bool DailyPromotionUnit::CanBuy() {
  DateTime lastPurchase = TimeManager::ToDateTime(Me().DailyPromotionLastBuyTime);
  bool boughtToday = TimeManager::CalcDaysUtc(lastPurchase, TimeManager::GetDateTime()) == 0;
  return !boughtToday;
}

void DailyPromotionUnit::HandlePlayerUpdate() {
  Me().OnDailyPromotionBuyTimeUpdate.Add(this, &DailyPromotionUnit::UpdateState);
  UpdateState();
}

void DailyPromotionUnit::UpdateState() {
  myBuyTime->text = CanBuy() ? "0/1" : "1/1";  // bought today, and how many one can buy a day
  myGrayUI->SetGray(!CanBuy());
  mySellOffObj->SetActive(!CanBuy());
  myNextDay.Set(*this, RefreshTime::NextDay(), [this] { UpdateState(); });
}

void DailyPromotionUnit::Buy() {
  if (!CanBuy()) return MessageDialog::Popup(ErrCode::CAN_ONLY_BUY_ONCE_A_DAY);
  myRequest.Run([&] { PayUtils::PayOrvell(myProductId); }, myBuyBtn);
}

// The monthly card, with the days for which the player still has it.
class MonthlyProductUnit : public PlayerUIBase {
 public:
  static constexpr int64_t MillisecondPerDay = 86'400'000;

  void Started() override;
  void Enabled() override { Run(AutoUpdate()); }
  COMPONENT(MonthlyProductUnit, PlayerUIBase, myProductId, myBuyBtn, myRemainingTime, myDiamondText, myDiamondTextKey,
            myReviewDiamondTextKey, Optional, image)

 private:
  void HandlePlayerUpdate() override;
  void BuyBtnClickHandler();
  void UpdateState();
  Routine AutoUpdate();

  int32_t myProductId = 0;
  Weak<Button> myBuyBtn;
  Weak<Label> myRemainingTime, myDiamondText;
  Text myDiamondTextKey, myReviewDiamondTextKey;
  Weak<Node> image;
  SingleRequest myRequest;
};
REGISTER_COMPONENT(MonthlyProductUnit)

void MonthlyProductUnit::Started() {
  // The servers on which stores review the client don't have the daily rewards, so these aren't mentioned there.
  bool review = ChannelManager::CurrentServer().forReview;
  myBuyBtn->OnClick.Add(this, &MonthlyProductUnit::BuyBtnClickHandler);
  ShowPriceOn(*myBuyBtn, myProductId);
  myDiamondText->text = LanguageManager::GetText(review ? myReviewDiamondTextKey : myDiamondTextKey);
  Parts::Show(image, !review);
  PlayerUIBase::Started();
}

void MonthlyProductUnit::BuyBtnClickHandler() {
  myRequest.Run([&] { PayUtils::PayOrvell(myProductId); }, myBuyBtn);
}

void MonthlyProductUnit::HandlePlayerUpdate() {
  Me().OnMonthlyRewardInfoUpdate.Add(this, &MonthlyProductUnit::UpdateState);
  UpdateState();
}

// The card's rewards come at 22:00 UTC. The text tells how many whole days are left until the first such time at or
// after the card's end.
void MonthlyProductUnit::UpdateState() {
  constexpr int64_t kRewardTime = 22 * 3'600'000;  // ms since midnight
  auto card = Me().MonthlyRewardInfos.Get(myProductId);
  int64_t now = TimeManager::GetTime();
  myRemainingTime->text = "";
  // Servers on which a store reviews the client have no daily rewards.
  if (!card || now >= card->ExpireTime || ChannelManager::CurrentServer().forReview) return;
  int64_t lastDayBeforeEnd = (card->ExpireTime - kRewardTime - 1) / MillisecondPerDay;
  int64_t end = (lastDayBeforeEnd + 1) * MillisecondPerDay + kRewardTime;
  myRemainingTime->text = LanguageManager::GetText("cat_food_left_time", (end - now) / MillisecondPerDay);
}

// The days that are left get fewer by themselves, which no event tells.
Routine MonthlyProductUnit::AutoUpdate() {
  for (;;) {
    co_await Seconds(5);
    if (MeManager::MainPlayer()) UpdateState();
  }
}

// ---- the banner for the first payment

REGISTER_COMPONENT(PayBanner)

static constexpr int32_t kFirstPayment = 6;  // yuan; whoever has paid that much gets the gift

bool PayBanner::CanShow() { return !Me().HasPay && Me().PayAmount.ToDouble() < kFirstPayment; }

void PayBanner::Created() {
  myBtn->OnClick.Add(this, [] { ShopPanel::SwitchToPanel(ShopPanel::DIAMOND); });
}

// Refresh may hide the banner. That can't be done inside of the call that shows it.
void PayBanner::Enabled() {
  After(0, [this] { Refresh(); });
}

void PayBanner::HandlePlayerUpdate() { Me().OnPayAmountUpdate.Add(this, &PayBanner::Refresh); }

void PayBanner::Refresh() {
  myPayAmount->text = Format("{0:F0}/{1}", Me().PayAmount.ToDouble(), kFirstPayment);
  if (!CanShow()) node->SetActive(false);
}

// ---- other ways to pay

REGISTER_COMPONENT(SelectPayPanel)

void SelectPayPanel::Popup(int32_t productId) { WindowManager::Open<SelectPayPanel>()->Init(productId); }

void SelectPayPanel::Created() {
  Parts::Show(myIAPBtn, false);  // The phone's own store is closed, as in IAPStorePanel.
  Parts::Show(List{myOrvellBtn, myWxBtn, myAlipayBtn}, true);
  myIAPBtn->OnClick.Add(this, &SelectPayPanel::IAPClickHandler);
  myWxBtn->OnClick.Add(this, &SelectPayPanel::WxClickHandler);
  myAlipayBtn->OnClick.Add(this, &SelectPayPanel::AlipayClickHandler);
  myOrvellBtn->OnClick.Add(this, &SelectPayPanel::OrvellClickHandler);
  if (myTestBtn) myTestBtn->OnClick.Add(this, &SelectPayPanel::TestClickHandler);
}

void SelectPayPanel::Order(PayType payType, DeviceManager::ResultCallback onResult) {
  auto pay = [=](const Text& order) { DeviceManager::Instance().Pay(NameOf(payType), order, onResult); };
  myRequest.Run([&] { OperPlayerCreatePayOrder::DoOperation(myProductId, payType, /*extData=*/{}, pay); });
}

void SelectPayPanel::IAPClickHandler() {
  // The device gives back an order for the phone's store. Only with that the purchase begins.
  Order(PayType::iosiap, [](const Text&, int32_t code, const Text& storeOrder) {
    if (code == 0) iOSIAPManager::Instance()->Pay(storeOrder);  // 0: no error
  });
}

// Pays through the publisher, Orvell, which takes money only from accounts of its own. Others are asked to log in
// there.
void SelectPayPanel::OrvellClickHandler() {
  auto& account = MeManager::Instance()->AccountData;
  bool isPublishersAccount = account && LoginType::IsNewLoginType(account->ThirdpartyType);
  if (isPublishersAccount) return myRequest.Run([&] { PayUtils::PayOrvell(myProductId); });
  Prompts::Tell("请先登录账号");
}

// A product of the phone's own store.
class IAPStoreItem : public Component {
 public:
  Event<const Text&> OnPurchase;  // with the name that the store has for the product

  void Init(const Text& identifier, int32_t quantity);
  void HandleOnClick() { OnPurchase(myProductIdentifier); }
  COMPONENT(IAPStoreItem, Component, myBtn, myImage, myName, myPriceText)

 private:
  Weak<Button> myBtn;
  Weak<Picture> myImage;
  Weak<Label> myName, myPriceText;
  Text myProductIdentifier;
};
REGISTER_COMPONENT(IAPStoreItem)
REGISTER_COMPONENT(IAPStorePanel)

void IAPStoreItem::Init(const Text& identifier, int32_t quantity) {
  myProductIdentifier = identifier;
  myName->text = LanguageManager::GetText(identifier + "_name", quantity);
  myPriceText->text = LanguageManager::GetText(identifier + "_price");
  myBtn->OnClick.Add(this, &IAPStoreItem::HandleOnClick);
}

void IAPStorePanel::Init() {
  size_t cellIndex = 0;  // The template has a cell for each product.
  for (auto& [identifier, quantity] : Const::IAP_PRODUCT_INFO()) {
    auto& cell = *mySlot->Children().at(cellIndex)->Get<IAPStoreItem>();
    cell.Init(identifier, quantity);
    cell.OnPurchase.Add(this, &IAPStorePanel::HandleOnPurchase);
    ++cellIndex;
  }
}

void IAPStorePanel::HandleOnPurchase(const Text&) { Prompts::Tell("msg_iap_store_deactive"); }

// A player can redeem a code in his phone's store. When the lobby is ready, this orders the product that he has got by
// it.
class iOSRedeemPanel : public LobbyUIBase {
 public:
  COMPONENT(iOSRedeemPanel, LobbyUIBase)

 private:
  void OnRootUIReady() override;
};
REGISTER_COMPONENT(iOSRedeemPanel)

void iOSRedeemPanel::OnRootUIReady() {
  OrvellSDKManager::CheckiOSRedeem([](int32_t productId, auto onOrderMade) {
    OperPlayerCreatePayOrder::DoOperation(productId, PayType::orvell, PayUtils::DeviceData(), onOrderMade);
  });
}
