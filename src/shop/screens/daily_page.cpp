#include "shop/screens/daily_page.h"

#include "account/me.h"
#include "collection/item_state.h"
#include "collection/screens/item_parts.h"
#include "collection/screens/item_views.h"
#include "collection/screens/reward_model.h"
#include "lobby/lobby_ui_root.h"
#include "net/my_event_manager.h"
#include "progression/records.h"
#include "shop/activity_manager.h"
#include "shop/daily_products.h"
#include "shop/screens/buy_confirm.h"
#include "shop/screens/product_units.h"
#include "shop/shop_requests.h"
#include "ui/controls/toggles.h"
#include "ui/dialogs/prompts.h"
#include "ui/widgets/countdown_ui.h"
#include "ui/widgets/quality_color.h"

namespace {
// What a slot sells.
struct SlotProduct {
  int32_t id = 0;  // 0 when the slot is empty, or when the client doesn't know the item
  int32_t count = 0;
};
}  // namespace

static SlotProduct ProductIn(const Text& type, int32_t slot) {
  SlotProduct product;
  DailyProductManager::GetProductIdAndCount(Me(), type, slot, TimeManager::GetDateTime(), product.id, product.count);
  if (!CollectionManager::GetCollectionInfo(product.id)) product.id = 0;
  return product;
}

// ---- the cells

// The button of a product. It asks for the price, and buys.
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
  auto confirmed = [type = myDailyProductType, slot = mySlot](PlayerItemType currency, int32_t couponIndex,
                                                              Callback<void()> close) {
    OperPlayerBuyDailyProduct::DoOperation(type, slot, currency, couponIndex, [=](const PlayerRewardResponse& rep) {
      LobbyUIRoot::PopupRewardInQueue(rep.CollectionList);
      close();
    });
  };
  auto [id, count] = ProductIn(myDailyProductType, mySlot);
  BuyConfirmPanel::Show(id, count, confirmed, {myCurrency});
}

// A slot that the player gets at a higher level.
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

// A product that is sold out, or that the player has already.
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

// A product of the showcase: larger than the others, and as a model if there is one.
class DisplayProductUnit : public ProductUnit {
 public:
  void Init(int32_t id, PlayerItemType currency, const Text& timeStr, bool recommend, int32_t count);  // no time: empty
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
  // Each call of ProductUnit::Init shows the price anew. Whoever owns the product needs none.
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
  bool isShownAsModel = myModel && myModel->Init(info);
  mySlot->SetActive(!isShownAsModel);
  if (isShownAsModel) myModel->Play();
}

// ---- the page

REGISTER_COMPONENT(DailyProductPanel)

void DailyProductPanel::Created() {
  myRefreshBtn->OnClick.Add(this, &DailyProductPanel::AskToRefresh);
  myGroup->myToggleChangedEvent.Add(this, &DailyProductPanel::TabChanged);
  for (auto& type : DailyProductManager::ProductTypeList) {
    auto& tab = *myTabList.emplace_back(ItemParts::ShowCopy(myTabPrefab, myTabGroup));
    tab.name = type;
    for (auto* label : tab.GetAll<Label>(/*includeInactive=*/true)) label->text = LanguageManager::GetText(type);
  }
}

void DailyProductPanel::Enabled() {
  if (auto market = myTabGroup->Child(BLACK_MARKET)) market->SetActive(Me().UnlockBlackMarket);
  myGroup->SetCurrentSelect(ItemParts::ValueAt(myTabList, 0).get());  // calls TabChanged, which draws the page
  Me().OnDailyProductRebuild.Add(this, &DailyProductPanel::Rebuild);
  MeManager::Instance()->OnPlayerUpdate.Add(this, &DailyProductPanel::FollowPlayer);
}

void DailyProductPanel::Disabled() {
  myGroup->SetCurrentSelect(nullptr);
  MyEventManager::OnBlackMarketOpen(false);
}

// Called with each new record of the player while the page is open.
void DailyProductPanel::FollowPlayer() {
  if (!MeManager::MainPlayer()) return;
  Me().OnDailyProductRebuild.Add(this, &DailyProductPanel::Rebuild);
  Rebuild();  // After a lost link the new record tells what the player has bought.
}

void DailyProductPanel::SwitchToTab(const Text& tab) {
  auto found = myTabGroup->Child(tab);
  if (!found) return;
  found->SetActive(true);  // The tab of the black market was hidden before the player could buy there.
  myGroup->SetCurrentSelect(found.get());
}

Text DailyProductPanel::GetCurSelect() { return myGroup->CurrentSelect() ? myGroup->CurrentSelect()->name : ""; }

void DailyProductPanel::TabChanged(Node* tab) {
  if (tab) RebuildOrFetch();
}

void DailyProductPanel::RebuildOrFetch() {
  bool hasOldProducts = TimeManager::GetTime() > Me().DailyProductRefreshTime;
  if (!hasOldProducts) return Rebuild();
  Fetch();
  Run(myRefreshCorotine, FetchWhenDue());  // asks once more if there is no answer
}

void DailyProductPanel::Fetch() { OperPlayerGetDailyProduct::DoOperation({this, &DailyProductPanel::Rebuild}); }

void DailyProductPanel::Rebuild() {
  if (IsActive()) RefreshProduct(GetCurSelect());
}

Routine DailyProductPanel::FetchWhenDue() {
  constexpr float kLeastWait = 5;  // seconds, so that a server which names a past time isn't asked without end
  co_await Seconds(std::max(kLeastWait, TimeManager::CalTimeRemain(Me().DailyProductRefreshTime)));
  Fetch();
}

void DailyProductPanel::RebuildWhenOffersChange() {
  DateTime now = TimeManager::GetDateTime();
  DateTime next = RefreshTime::NextDay();
  for (DateTime change : {ActivityManager::Instance()->NextChange(), DailyProductManager::NextRuleChange(now)})
    if (change > now && change < next) next = change;
  myNextOffers.Set(*this, next, [this] { RebuildOrFetch(); });
}

void DailyProductPanel::RefreshProduct(const Text& dailyProductType) {
  // The bar above shows the currencies and vouchers that this page takes.
  MyEventManager::OnBlackMarketOpen(dailyProductType == BLACK_MARKET);
  MyEventManager::OnChestVoucherShow(dailyProductType == ITEM);
  MyEventManager::OnChestVoucherShow_Coin(dailyProductType == ITEM);
  Run(myRefreshCorotine, FetchWhenDue());
  RebuildWhenOffersChange();
  CloseOutdatedOffer(dailyProductType);

  bool isShowcase = dailyProductType == TOY;
  myProductObj->SetActive(!isShowcase);
  myDisplayObj->SetActive(isShowcase);
  myGrid->DestroyChildren();
  bool hasCountdown = true;
  if (isShowcase)
    FillShowcase();
  else
    hasCountdown = FillGrid(dailyProductType);
  myRefreshObj->SetActive(hasCountdown);
  // The player can pay for other products only where the server draws them.
  Parts::Show(myRefreshBtn, !DailyProductManager::IsAlwaysSell(dailyProductType));
  if (hasCountdown)
    myCountdownUI->StartCountdown(ClampTo<int32_t>(TimeManager::CalTimeRemain(Me().DailyProductRefreshTime)));
}

// The window that asks for a price may be open for a product that this page doesn't have any more.
void DailyProductPanel::CloseOutdatedOffer(const Text& type) {
  List<std::pair<int32_t, int32_t>> products;
  for (int32_t slot = 0; slot < DailyProductManager::GetMaxSlot(type); ++slot) {
    auto [id, count] = ProductIn(type, slot);
    products.emplace_back(id, count);
  }
  if (products != myShownProducts) BuyConfirmPanel::Close();
  myShownProducts = products;
}

bool DailyProductPanel::FillGrid(const Text& type) {
  DateTime now = TimeManager::GetDateTime();
  // Behind the player's own slots one sees the next one that a higher level will open.
  int32_t ownSlots = DailyProductManager::GetMaxSlotsByLevel(type, Me().Level, now);
  int32_t shownSlots = std::min(DailyProductManager::GetMaxSlot(type), ownSlots + 1);
  bool hasCountdown = true;
  for (int32_t slot = 0; slot < shownSlots; ++slot) {
    auto rule = DailyProductManager::GetSlotConfig(type, slot, now);
    if (!rule) continue;
    // With a SellLimit the slot sells once until the server draws anew. The page's last slot stands for all.
    hasCountdown = rule->SellLimit;
    if (slot < ownSlots)
      AddCell(type, *rule);
    else
      ItemParts::ShowCopy(myLockPrefab, myGrid)->Get<DailyProductLockUI>()->Init(type, slot);
  }
  return hasCountdown;
}

void DailyProductPanel::AddCell(const Text& type, const SlotRule& rule) {
  auto [id, count] = ProductIn(type, rule.SlotId);
  if (id == 0) return;
  auto& info = ItemParts::InfoOf(id);
  bool isSold = rule.SellLimit && Me().DailyProductSellState.Get(type).contains(rule.SlotId);
  // A product that is sold out, or that the player has already, gets a cell without a price.
  if (isSold || !DailyProductManager::IsOnSaleTo(Me(), info)) {
    auto& shape = isSold ? mySelloutPrefab : myExistPrefab;
    return ItemParts::ShowCopy(shape, myGrid)->Get<DailyProductSelloutUI>()->Init(id);
  }
  auto& cell = *ItemParts::ShowCopy(myPrefab, myGrid);
  cell.Get<ProductUnit>()->Init(id, rule.CurrencyOf(id), /*recommend=*/false, count);
  cell.Get<BuyDailyProductBtn>()->Init(type, rule.SlotId, rule.CurrencyOf(id));
}

void DailyProductPanel::FillShowcase() {
  // The time is shown as "05.01-05.14 only" (常驻).
  auto day = [](DateTime time) { return time.AddMilliseconds(time.LocalOffset()).ToString("MM.dd"); };
  for (int32_t slot = 0; slot < myDisplayUnits.Count(); ++slot) {
    auto& unit = *myDisplayUnits[slot];
    auto rule = DailyProductManager::GetSlotConfig(TOY, slot, TimeManager::GetDateTime());
    int32_t id = ProductIn(TOY, slot).id;
    unit.node->SetActive(rule && id != 0);
    if (!unit.node->IsActiveSelf()) continue;
    Text time = "";
    if (rule->HasTime) time = day(rule->StartTime) + "-" + day(rule->EndTime) + LanguageManager::GetText("常驻");
    unit.Init(id, rule->CurrencyOf(id), time, /*recommend=*/false, /*count=*/1);  // Toys are sold one by one.
    unit.node->Get<BuyDailyProductBtn>()->Init(TOY, slot, rule->CurrencyOf(id));
  }
}

void DailyProductPanel::AskToRefresh() {
  constexpr int32_t kCost = Const::REFRESH_DAILY_PRODUCT_COST;
  constexpr int32_t kTimes = Const::REFRESH_DAILY_PRODUCT_TIMES;
  Text type = GetCurSelect();
  // The question also tells how many times are left today. It is therefore asked even when none is.
  int32_t left = kTimes - Me().GetDailyProductManualRefreshCountToday(type);
  auto confirmed = [=, this, shown = myShownProducts] {
    if (shown != myShownProducts) return;  // The page has got other products by itself, which he hasn't seen yet.
    if (left < 1) return Prompts::Tell("刷新次数已达今日上限，请明天再来吧");
    if (Me().Diamond() < kCost) return ShowShortage(PlayerItemType::Diamond);
    myRefreshRequest.Run(
        [&] { OperPlayerRefreshDailyProduct::DoOperation(type, {this, &DailyProductPanel::Rebuild}); });
  };
  ConfirmDialog::Popup(LanguageManager::GetText("是否消耗{0}钻石刷新商店?", kCost) + "\n" +
                           LanguageManager::GetText("剩余次数({0}/{1})", left, kTimes),
                       {this, confirmed});
}
