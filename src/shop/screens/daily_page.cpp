#include "shop/screens/daily_page.h"

#include "account/me.h"
#include "collection/item_state.h"
#include "collection/screens/item_parts.h"
#include "collection/screens/item_views.h"
#include "lobby/lobby_ui_root.h"
#include "progression/records.h"
#include "shop/daily_products.h"
#include "shop/screens/buy_confirm.h"
#include "shop/screens/product_units.h"
#include "shop/shop_requests.h"
#include "ui/controls/toggles.h"
#include "ui/dialogs/prompts.h"
#include "ui/widgets/countdown_ui.h"
#include "ui/widgets/quality_color.h"

// Its id and count; 0 for a slot without a product that the client knows.
static std::pair<int32_t, int32_t> ProductIn(const Text& type, int32_t slot) {
  int32_t id = 0, count = 0;
  DailyProductManager::GetProductIdAndCount(Me(), type, slot, TimeManager::GetDateTime(), id, count);
  return {CollectionManager::GetCollectionInfo(id) ? id : 0, count};
}

// ---- the cells

class BuyDailyProductBtn : public Component {
 public:
  void Init(const Text& dailyProductType, int32_t slot, PlayerItemType currency);
  void Created() override { myButton->OnClick.Add(this, &BuyDailyProductBtn::Click); }
  COMPONENT(BuyDailyProductBtn, Component, myButton)

 private:
  void Click();

  Weak<Button> myButton;
  Text myDailyProductType;
  int32_t mySlot = 0;
  PlayerItemType myCurrency{};
};
REGISTER_COMPONENT(BuyDailyProductBtn)

void BuyDailyProductBtn::Init(const Text& dailyProductType, int32_t slot, PlayerItemType currency) {
  myDailyProductType = dailyProductType;
  mySlot = slot;
  myCurrency = currency;
}

void BuyDailyProductBtn::Click() {
  auto confirmed = [type = myDailyProductType, slot = mySlot](PlayerItemType currency, int32_t couponIndex) {
    OperPlayerBuyDailyProduct::DoOperation(type, slot, currency, couponIndex, [](const PlayerRewardResponse& rep) {
      LobbyUIRoot::PopupRewardInQueue(rep.CollectionList);
      BuyConfirmPanel::Close();
    });
  };
  auto [id, count] = ProductIn(myDailyProductType, mySlot);
  BuyConfirmPanel::Show(id, count, confirmed, {myCurrency});
}

class DailyProductLockUI : public Component {
 public:
  void Init(const Text& dailyProductType, int32_t slot);
  COMPONENT(DailyProductLockUI, Component, myText)

 private:
  Weak<Label> myText;
};
REGISTER_COMPONENT(DailyProductLockUI)

void DailyProductLockUI::Init(const Text& dailyProductType, int32_t slot) {
  myText->text =
      LanguageManager::GetText("daily_product_lock", DailyProductManager::GetUnlockLevel(dailyProductType, slot));
}

// Sold out, or his own already.
class DailyProductSelloutUI : public Component {
 public:
  void Init(int32_t id);
  COMPONENT(DailyProductSelloutUI, Component, myImage, myText)

 private:
  Weak<Picture> myImage;
  Weak<Label> myText;
};
REGISTER_COMPONENT(DailyProductSelloutUI)

void DailyProductSelloutUI::Init(int32_t id) {
  ItemParts::ShowIcon(myImage, id);
  myText->text = ItemParts::Name(id);
}

// A large one, with a model where there is one.
class DisplayProductUnit : public ProductUnit {
 public:
  void Init(int32_t id, PlayerItemType currency, const Text& timeStr, bool recommend, int32_t count);
  COMPONENT(DisplayProductUnit, ProductUnit, myModel, myTimeObj, myTimeText, myHaveObj, Optional, myNameColor,
            myCollectionTypeIcon)

 private:
  void InitItem(const CollectionInfo& info, int32_t count) override;

  Weak<RewardModel> myModel;
  Weak<Node> myTimeObj, myHaveObj;
  Weak<Label> myTimeText;
  Weak<QualityColor> myNameColor;
  Weak<CollectionTypeIcon> myCollectionTypeIcon;
};
REGISTER_COMPONENT(DisplayProductUnit)

void DisplayProductUnit::Init(int32_t id, PlayerItemType currency, const Text& timeStr, bool recommend, int32_t count) {
  ProductUnit::Init(id, currency, recommend, count);
  bool owned = ItemState::IsOwned(Me(), ItemParts::InfoOf(id));
  if (owned) Parts::Show(List{myPriceGo, myDiscountInfo.myPriceGo1, myDiscountInfo.myPriceGo2}, false);
  myHaveObj->SetActive(owned);
  node->Get<Button>()->interactable = !owned;
  myTimeObj->SetActive(!timeStr.empty());
  myTimeText->text = timeStr;
}

void DisplayProductUnit::InitItem(const CollectionInfo& info, int32_t count) {
  if (myNameColor) myNameColor->Init(static_cast<int32_t>(info.Quality));
  if (myCollectionTypeIcon) myCollectionTypeIcon->Init(info);
  ProductUnit::InitItem(info, count);
  bool asModel = myModel && myModel->Init(info);
  mySlot->SetActive(!asModel);
  if (asModel) myModel->Play();
}

// ---- the page

REGISTER_COMPONENT(DailyProductPanel)

void DailyProductPanel::Created() {
  myRefreshBtn->OnClick.Add(this, &DailyProductPanel::AskToRefresh);
  myGroup->myToggleChangedEvent.Add(this, &DailyProductPanel::TabChanged);
  for (auto& type : DailyProductManager::ProductTypeList) {
    auto& tab = *myTabList.emplace_back(ItemParts::ShowCopy(myTabPrefab, myTabGroup));
    tab.name = type;
    for (auto* label : tab.GetAll<Label>(true)) label->text = LanguageManager::GetText(type);
  }
}

void DailyProductPanel::Enabled() {
  if (auto market = myTabGroup->Child(BLACK_MARKET)) market->SetActive(Me().UnlockBlackMarket);
  myGroup->SetCurrentSelect(ItemParts::ValueAt(myTabList, 0).get());
  MeManager::Instance()->OnPlayerUpdate.Add(this, &DailyProductPanel::FollowPlayer);
  FollowPlayer();
}

void DailyProductPanel::Disabled() {
  myGroup->SetCurrentSelect(nullptr);
  MyEventManager::OnBlackMarketOpen(false);
}

void DailyProductPanel::FollowPlayer() {
  if (!MeManager::MainPlayer()) return;
  Me().OnDailyProductRebuild.Add(this, &DailyProductPanel::Rebuild);
  Rebuild();  // After a broken link the new record tells what has been bought.
}

void DailyProductPanel::SwitchToTab(const Text& tab) {
  auto found = myTabGroup->Child(tab);
  if (!found) return;
  found->SetActive(true);
  myGroup->SetCurrentSelect(found.get());
}

Text DailyProductPanel::GetCurSelect() { return myGroup->CurrentSelect() ? myGroup->CurrentSelect()->name : ""; }

void DailyProductPanel::TabChanged(Node* tab) {
  if (tab) TimeManager::GetTime() > Me().DailyProductRefreshTime ? Fetch() : Rebuild();
}

void DailyProductPanel::Fetch() { OperPlayerGetDailyProduct::DoOperation({this, &DailyProductPanel::Rebuild}); }

void DailyProductPanel::Rebuild() {
  if (IsActive()) RefreshProduct(GetCurSelect());
}

Routine DailyProductPanel::FetchWhenDue() {
  constexpr float kLeastWait = 5;  // for a server that names a time which is past
  co_await Seconds(std::max(kLeastWait, TimeManager::CalTimeRemain(Me().DailyProductRefreshTime)));
  Fetch();
}

void DailyProductPanel::RefreshProduct(const Text& dailyProductType) {
  MyEventManager::OnBlackMarketOpen(dailyProductType == BLACK_MARKET);
  MyEventManager::OnChestVoucherShow(dailyProductType == ITEM);
  MyEventManager::OnChestVoucherShow_Coin(dailyProductType == ITEM);
  Run(myRefreshCorotine, FetchWhenDue());
  BuyConfirmPanel::Close();

  bool showcase = dailyProductType == TOY;
  myProductObj->SetActive(!showcase);
  myDisplayObj->SetActive(showcase);
  myGrid->DestroyChildren();
  if (showcase) FillShowcase();
  myRefreshObj->SetActive(showcase || FillGrid(dailyProductType));
  Parts::Show(myRefreshBtn, !DailyProductManager::IsAlwaysSell(dailyProductType));
  if (myRefreshObj->IsActiveSelf())
    myCountdownUI->StartCountdown(ClampTo<int32_t>(TimeManager::CalTimeRemain(Me().DailyProductRefreshTime)));
}

bool DailyProductPanel::FillGrid(const Text& type) {
  DateTime now = TimeManager::GetDateTime();
  int32_t unlocked = DailyProductManager::GetMaxSlotsByLevel(type, Me().Level, now);
  bool changes = true;
  for (int32_t slot = 0; slot < std::min(DailyProductManager::GetMaxSlot(type), unlocked + 1); ++slot) {
    auto rule = DailyProductManager::GetSlotConfig(type, slot, now);
    if (!rule) continue;
    changes = rule->SellLimit;
    if (slot < unlocked)
      AddCell(type, *rule);
    else
      ItemParts::ShowCopy(myLockPrefab, myGrid)->Get<DailyProductLockUI>()->Init(type, slot);
  }
  return changes;
}

void DailyProductPanel::AddCell(const Text& type, const SlotRule& rule) {
  auto [id, count] = ProductIn(type, rule.SlotId);
  if (id == 0) return;
  auto& info = ItemParts::InfoOf(id);
  bool isSold = rule.SellLimit && Me().DailyProductSellState.Get(type).contains(rule.SlotId);
  if (isSold || !DailyProductManager::IsOnSaleTo(Me(), info)) {
    return ItemParts::ShowCopy(isSold ? mySelloutPrefab : myExistPrefab, myGrid)
        ->Get<DailyProductSelloutUI>()
        ->Init(id);
  }
  auto& cell = *ItemParts::ShowCopy(myPrefab, myGrid);
  cell.Get<ProductUnit>()->Init(id, rule.CurrencyOf(id), false, count);
  cell.Get<BuyDailyProductBtn>()->Init(type, rule.SlotId, rule.CurrencyOf(id));
}

void DailyProductPanel::FillShowcase() {
  auto day = [](DateTime time) { return time.AddMilliseconds(time.LocalOffset()).ToString("MM.dd"); };
  for (int32_t slot = 0; slot < myDisplayUnits.Count(); ++slot) {
    auto& unit = *myDisplayUnits[slot];
    auto rule = DailyProductManager::GetSlotConfig(TOY, slot, TimeManager::GetDateTime());
    int32_t id = ProductIn(TOY, slot).first;
    unit.node->SetActive(rule && id != 0);
    if (!unit.node->IsActiveSelf()) continue;
    Text time = rule->HasTime ? day(rule->StartTime) + "-" + day(rule->EndTime) + LanguageManager::GetText("常驻") : "";
    unit.Init(id, rule->CurrencyOf(id), time, false, 1);
    unit.node->Get<BuyDailyProductBtn>()->Init(TOY, slot, rule->CurrencyOf(id));
  }
}

void DailyProductPanel::AskToRefresh() {
  constexpr int32_t kCost = Const::REFRESH_DAILY_PRODUCT_COST, kTimes = Const::REFRESH_DAILY_PRODUCT_TIMES;
  Text type = GetCurSelect();
  int32_t left = kTimes - Me().GetDailyProductManualRefreshCountToday(type);
  auto confirmed = [=, this] {
    if (left < 1) return Prompts::Tell("刷新次数已达今日上限，请明天再来吧");
    if (Me().Diamond() < kCost) return ShowShortage(PlayerItemType::Diamond);
    OperPlayerRefreshDailyProduct::DoOperation(type, {this, &DailyProductPanel::Rebuild});
  };
  ConfirmDialog::Popup(LanguageManager::GetText("是否消耗{0}钻石刷新商店?", kCost) + "\n" +
                           LanguageManager::GetText("剩余次数({0}/{1})", left, kTimes),
                       {this, confirmed});
}
