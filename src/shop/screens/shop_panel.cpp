#include "shop/screens/shop_panel.h"

#include "account/me.h"
#include "battle/objects/stores.h"
#include "battle_ui/hud/store_menu.h"
#include "collection/item_state.h"
#include "collection/item_tables.h"
#include "collection/screens/character_detail.h"
#include "collection/screens/item_parts.h"
#include "events/celebration_manager.h"
#include "events/controllers.h"
#include "events/event_rules.h"
#include "model/game_entity_manager.h"
#include "net/my_event_manager.h"
#include "shop/activity_manager.h"
#include "shop/screens/buy_confirm.h"
#include "shop/screens/daily_page.h"
#include "shop/screens/gift_widgets.h"
#include "shop/screens/pay_pages.h"
#include "shop/screens/product_units.h"
#include "startup/template_asset.h"
#include "ui/controls/toggles.h"
#include "ui/refresh_time.h"
#include "ui/windows/popup_window.h"
#include "ui/windows/window_buttons.h"
#include "ui/windows/window_name.h"

// ---- the page of banners

// Its banners are those of activities (shop/activity_manager.h) and of promotion gifts (shop/promotion_gifts.h). The
// prefixes begin the names of their nodes.
class ShopRecommendPanel : public Component {
 public:
  static constexpr auto ACTIVITY_PREFIX = "Activity_";
  static constexpr auto PROMOTION_GIFT_PREFIX = PromotionGiftClientManager::BTN_PREFIX;
  static inline bool ShowMeTheCat = false;  // When the page is shown next, it scrolls to the monthly card.

  static bool IsAnyBannerVisible() { return IsAnyActivityActive() || IsAnyPromotionGiftActive(); }
  static bool IsAnyActivityActive() { return !ActivityBanners().empty(); }
  static bool IsAnyPromotionGiftActive();
  void RefreshList();

  void Enabled() override;
  COMPONENT(ShopRecommendPanel, Component, myScroll, myBannerSlot, myCatBtnEffect)

 private:
  static List<Text> ActivityBanners();  // the names of the banners' templates
  void Follow();
  // Shows the banner `goName`, which is made from the template `banner`. Null without that template.
  Node* ShowBanner(const Text& goName, const Text& banner);
  void AddPromotionGifts();
  // `kind` is a part of the node's name. Without `expireTime` (in ms) the offer has no end.
  Node* AddPromotionGiftBanner(std::string_view kind, const PromotionGiftInfoBase& info,
                               std::optional<int64_t> expireTime, const Text& title);
  Routine ScrollToStart();

  Weak<ScrollView> myScroll;
  Weak<Node> myBannerSlot;
  List<Weak<Node>> myCatBtnEffect;
  RefreshTime myNextChange;
  RefreshTime myNextDay;
};
REGISTER_COMPONENT(ShopRecommendPanel)

List<Text> ShopRecommendPanel::ActivityBanners() {
  List<Text> banners;
  for (auto& activity : ActivityManager::Instance()->myCurrentActivity) {
    // PayBanner is for those who haven't paid yet. Some activities have no banner.
    bool isShown = !activity->BannerName.empty() && (activity->BannerName != "PayBanner" || PayBanner::CanShow());
    if (isShown && ActivityUtil::IsOnOffer(*activity, Me(), TimeManager::GetDateTime()))
      banners.push_back(activity->BannerName);
  }
  return banners;
}

bool ShopRecommendPanel::IsAnyPromotionGiftActive() {
  bool isAnyActive = false;
  auto note = [&](auto&&...) -> Node* {
    isAnyActive = true;
    return nullptr;  // There is nothing to be ordered.
  };
  PromotionGiftClientManager::LoopActivePromotionGifts(
      {.newHero = note, .once = note, .daily = note, .normal = note, .limit = note}, /*firstSiblingIndex=*/0);
  return isAnyActive;
}

void ShopRecommendPanel::Enabled() {
  MeManager::Instance()->OnPlayerUpdate.Add(this, &ShopRecommendPanel::Follow);
  MyEventManager::OnPromotionGiftUpdate.Add(this, &ShopRecommendPanel::RefreshList);
  Follow();
  Run(ScrollToStart());
}

void ShopRecommendPanel::Follow() {
  Me().OnCollectionActive.Add(this, [this](auto&&...) { RefreshList(); });
  RefreshList();
}

// The button of the monthly card, a lucky cat, sets ShowMeTheCat before it opens this page.
Routine ShopRecommendPanel::ScrollToStart() {
  constexpr float kTop = 1;
  constexpr float kBottom = 0;  // where the monthly cards stand
  co_await NextFrame();
  Parts::Show(myCatBtnEffect, ShowMeTheCat);
  Layout::RebuildNow(myScroll->Content().get());  // The bottom is where the last banner ends.
  myScroll->SetNormalizedPosition({0, ShowMeTheCat ? kBottom : kTop});
  ShowMeTheCat = false;
}

void ShopRecommendPanel::RefreshList() {
  if (!IsActive()) return;
  for (auto prefix : {ACTIVITY_PREFIX, PROMOTION_GIFT_PREFIX})
    PromotionGiftClientManager::HideAll(*myBannerSlot, prefix);
  for (auto& name : ActivityBanners()) {
    auto* banner = ShowBanner(ACTIVITY_PREFIX + name, name);
    if (banner) banner->SetSiblingIndex(0);  // above those before it
  }
  AddPromotionGifts();  // above all of these
  myNextChange.Set(*this, ActivityManager::Instance()->NextChange(), [this] { RefreshList(); });
  // Some gifts can be bought again each day, week or month.
  myNextDay.Set(*this, RefreshTime::NextDay(), [this] { RefreshList(); });
}

Node* ShopRecommendPanel::ShowBanner(const Text& goName, const Text& banner) {
  auto shown = myBannerSlot->Child(goName);
  if (!shown) {
    bool isPath = banner.find_first_of("./\\") != Text::npos;  // The name comes from the servers.
    auto shape = isPath ? nullptr : ResourceManager::LoadPrefab("Banner/" + banner);
    if (!shape) return nullptr;
    shown = UIUtils::Instantiate(*shape->Root(), *myBannerSlot);
    shown->name = goName;
  }
  shown->SetActive(true);
  return shown.get();
}

void ShopRecommendPanel::AddPromotionGifts() {
  // Each of these shows the banner of one kind of gift, and returns it to be put in order with the others. They return
  // null if the gift has no product or the banner no template. The last two values that `newHero` gets are for the
  // lobby's button, which all new heroes share.
  auto newHero = [this](const NewHeroPromotionGiftInfo& info, int64_t expireTime, int32_t, int32_t) {
    auto* banner = AddPromotionGiftBanner("newHero", info, expireTime, ItemParts::Name(info.HeroId));
    if (banner) {
      ItemParts::ShowIcon(banner->Get<PromotionGiftBannerNewHero>()->myCharacterIcon,
                          GameEntityManager::GetEntityInfo(info.HeroId)->Icon);
    }
    return banner;
  };
  auto once = [this](auto& info, int64_t expireTime) {
    return AddPromotionGiftBanner("once", info, expireTime, /*title=*/{});
  };
  auto daily = [this](auto& info, int64_t expireTime) {
    return AddPromotionGiftBanner("daily", info, expireTime, /*title=*/{});
  };
  auto normal = [this](auto& info) {
    return AddPromotionGiftBanner("normal", info, /*expireTime=*/{}, LanguageManager::GetText(info.Name));
  };
  auto limit = [this](const LimitTimePromotionGiftInfo& info, int32_t canBuyCount) {
    auto* banner = AddPromotionGiftBanner("limit", info, /*expireTime=*/{}, LanguageManager::GetText(info.Name));
    if (banner) banner->Get<PromotionGiftBannerBase>()->SetBuyCount(canBuyCount, info.MaxCount);
    return banner;
  };
  PromotionGiftClientManager::LoopActivePromotionGifts(
      {.newHero = newHero, .once = once, .daily = daily, .normal = normal, .limit = limit}, /*firstSiblingIndex=*/0);
}

Node* ShopRecommendPanel::AddPromotionGiftBanner(std::string_view kind, const PromotionGiftInfoBase& info,
                                                 std::optional<int64_t> expireTime, const Text& title) {
  auto product = ShopManager::GetProduct(info.ProductId);
  auto* shown = product ? ShowBanner(Format("{0}{1}_{2}", PROMOTION_GIFT_PREFIX, kind, info.Id), info.Banner) : nullptr;
  if (!shown) return nullptr;
  auto& banner = *shown->Get<PromotionGiftBannerBase>();
  banner.SetProductId(info.ProductId);
  banner.SetReward(product->RewardId);
  banner.SetLeftSeconds(expireTime.has_value(),
                        ClampTo<int32_t>((expireTime.value_or(0) - TimeManager::GetTime()) / 1000));
  banner.SetPrice(info.OriginalPrice, ClampTo<int32_t>(product->Amount.ToDouble()));
  if (!title.empty()) banner.SetTitle(title);
  return shown;
}

// While an event for the monthly card (a lucky cat) runs, shows the decoration that belongs to it.
class ShopPanel_Cat : public Component {
 public:
  void Enabled() override { Run(Follow()); }
  COMPONENT(ShopPanel_Cat, Component, CelebrationKeys, CelebrationGos)

 private:
  Routine Follow();

  List<Text> CelebrationKeys;  // the names that events have for the decorations
  List<Weak<Node>> CelebrationGos;
};
REGISTER_COMPONENT(ShopPanel_Cat)

Routine ShopPanel_Cat::Follow() {
  for (;;) {
    auto config = Celebration_MonthlyCard::GetActiveConfig(TimeManager::GetDateTime());
    for (size_t i = 0; i < CelebrationKeys.size(); ++i)
      CelebrationGos[i]->SetActive(config && config->ShopPanelCat_Go == CelebrationKeys[i]);
    co_await Seconds(5);
  }
}

// A banner with skins that are cheaper as long as an event runs. It goes when that ends.
class ShopPanel_SkinDiscount : public Component {
 public:
  void Created() override;
  void Enabled() override { Run(CheckDestroySelf()); }
  COMPONENT(ShopPanel_SkinDiscount, Component, myButtons, mySkinIDs)

 private:
  Routine CheckDestroySelf();

  List<Weak<Button>> myButtons;
  List<int32_t> mySkinIDs;
};
REGISTER_COMPONENT(ShopPanel_SkinDiscount)

void ShopPanel_SkinDiscount::Created() {
  for (size_t i = 0; i < myButtons.size(); ++i)
    myButtons[i]->OnClick.Add(this, [id = mySkinIDs[i]] { CharacterDetailPanel::Open(id); });
}

Routine ShopPanel_SkinDiscount::CheckDestroySelf() {
  while (CelebrationManager::FindActiveCelebration(TimeManager::GetDateTime(), CelebrationType::SkinDiscount))
    co_await Seconds(2);
  node->Destroy();
}

// A banner with items that are sold together. Who has them all can't buy them any more.
class CollectionPackageUnit : public PlayerUIBase {
 public:
  void BuyBtnClickHandler() { BuyPackageConfirmPanel::Popup(myPackageId); }
  void Created() override { myBuyBtn->OnClick.Add(this, &CollectionPackageUnit::BuyBtnClickHandler); }
  void Enabled() override;
  COMPONENT(CollectionPackageUnit, PlayerUIBase, myCelId, myPackageId, myBuyBtn, myPrice, Optional, myTime, myHaveObj)

 private:
  void HandlePlayerUpdate() override;
  void RefreshOwned();

  int32_t myCelId = 0, myPackageId = 800;
  Weak<Button> myBuyBtn;
  Weak<Label> myPrice, myTime;
  Weak<Node> myHaveObj;
};
REGISTER_COMPONENT(CollectionPackageUnit)

void CollectionPackageUnit::Enabled() {
  // The banner names the price of the whole package, which has one currency. The window that sells it then leaves out
  // what the player has already.
  int64_t fullPrice = 0;
  for (auto& [item, price] : CollectionPackageManager::GetInfo(myPackageId)->Price) fullPrice += price;
  myPrice->text = ToText(fullPrice);
  if (myTime) myTime->text = LanguageManager::TextOrItself(CelebrationManager::GetInfo(myCelId)->TimeDesc);
  RefreshOwned();
}

void CollectionPackageUnit::HandlePlayerUpdate() {
  auto refresh = [this](auto&&...) { RefreshOwned(); };
  Me().OnCollectionActive.Add(this, refresh);
  Me().OnCollectionRemove.Add(this, refresh);  // A lent item has run out.
  RefreshOwned();
}

void CollectionPackageUnit::RefreshOwned() {
  if (!MeManager::MainPlayer()) return;
  auto canReceive = [](auto& item) { return ItemState::CanReceive(Me(), ItemParts::InfoOf(item.first)); };
  bool hasAll = std::ranges::none_of(CollectionPackageManager::GetInfo(myPackageId)->Collections, canReceive);
  Parts::Show(myBuyBtn, !hasAll);
  Parts::Show(myHaveObj, hasAll);
}

// ---- the window

REGISTER_COMPONENT(ShopPanel)

// The shop, if it is the window on top; else null.
static ShopPanel* ShopOnTop() {
  auto* top = WindowManager::Instance()->GetTopPage();
  return top ? top->node->Get<ShopPanel>().get() : nullptr;
}

void ShopPanel::SwitchToPanel(Text panelName) {
  auto* open = ShopOnTop();
  auto& shop = open ? *open : *WindowManager::Open<ShopPanel>();
  // Another page takes the place of one that has nothing to show.
  bool hasBanners = shop.UpdateActivityTabButtonVisible();
  if (!shop.UpdateNiuDanTabButtonVisible() && panelName == NIUDAN) panelName = ACTIVITY;
  if (!hasBanners && panelName == ACTIVITY) panelName = DAILY_RECOMMENDATION;
  shop.myToggleGroup->SetCurrentSelect(shop.myToggleGroup->node->Child(panelName).get());
}

void ShopPanel::SwitchToDailyRecommendation(const Text& tab) {
  SwitchToPanel(DAILY_RECOMMENDATION);
  if (!tab.empty()) Ptr(ShopOnTop())->node->GetBelow<DailyProductPanel>(/*includeInactive=*/true)->SwitchToTab(tab);
}

bool ShopPanel::UpdateActivityTabButtonVisible() { return ShowTab(ACTIVITY, ShopRecommendPanel::IsAnyBannerVisible()); }

bool ShopPanel::UpdateNiuDanTabButtonVisible() {
  auto events = CelebrationTotalController::Instance();
  return ShowTab(NIUDAN, events && !events->FindAllNiuDanCeles().empty());
}

// A change leaves no tab chosen. SwitchToPanel, for which this is done, then chooses one.
bool ShopPanel::ShowTab(std::string_view name, bool shown) {
  auto& tab = *myToggleGroup->node->Child(name);
  if (tab.IsActiveSelf() != shown) {
    tab.SetActive(shown);
    myToggleGroup->SetCurrentSelect(nullptr);
  }
  return shown;
}

// Tabs have the names of their pages.
void ShopPanel::ToggleChangedHandler(Node* obj) {
  if (!obj) return;
  // The bar above shows the vouchers with which one pays on the page. This comes before the page opens, as that of the
  // daily products then decides it by its own tab.
  MyEventManager::OnChestVoucherShow(obj->name == CHEST);
  MyEventManager::OnChestVoucherShow_Coin(obj->name == NIUDAN);
  auto page = myAllPanel[myAllPanelKeys.IndexOf(obj->name)];
  for (auto& other : myAllPanel)
    if (other != page) other->SetActive(false);
  page->SetActive(true);
}

void ShopPanel::Created() { myToggleGroup->myToggleChangedEvent.Add(this, &ShopPanel::ToggleChangedHandler); }

void ShopPanel::Enabled() {
  // As in ToggleChangedHandler: Disabled has hidden the vouchers when another window covered the shop.
  auto* tab = myToggleGroup->CurrentSelect();
  if (tab && tab->name == CHEST) MyEventManager::OnChestVoucherShow(true);
  if (tab && tab->name == NIUDAN) MyEventManager::OnChestVoucherShow_Coin(true);
}

void ShopPanel::Disabled() {
  MyEventManager::OnChestVoucherShow(false);
  MyEventManager::OnChestVoucherShow_Coin(false);
}

// ---- the ways into a shop

class ShopBtn : public WindowBtn {
 public:
  COMPONENT(ShopBtn, WindowBtn)

 private:
  void Click() override { ShopPanel::SwitchToPanel(ShopPanel::ACTIVITY); }
};
REGISTER_COMPONENT(ShopBtn)

// Leads to the monthly card, which in the lobby is a lucky cat.
class MonthlyCardBtn : public WindowBtn {
 public:
  COMPONENT(MonthlyCardBtn, WindowBtn)

 private:
  void Click() override {
    ShopRecommendPanel::ShowMeTheCat = true;
    ShopPanel::SwitchToPanel(ShopPanel::ACTIVITY);
  }
};
REGISTER_COMPONENT(MonthlyCardBtn)

class BuyDiamondBtn : public WindowBtn {
 public:
  COMPONENT(BuyDiamondBtn, WindowBtn)

 private:
  void Click() override { ShopPanel::SwitchToPanel(ShopPanel::DIAMOND); }
};
REGISTER_COMPONENT(BuyDiamondBtn)

// This and the next one stand in the bar that shows the player's currencies.
class QuickBuyDiamondBtn : public WindowBtn {
 public:
  COMPONENT(QuickBuyDiamondBtn, WindowBtn)

 private:
  void Click() override { ShopPanel::SwitchToPanel(ShopPanel::DIAMOND); }
};
REGISTER_COMPONENT(QuickBuyDiamondBtn)

class QuickBuyMoneyBtn : public WindowBtn {
 public:
  COMPONENT(QuickBuyMoneyBtn, WindowBtn)

 private:
  void Click() override { ShopPanel::SwitchToPanel(ShopPanel::MONEY); }
};
REGISTER_COMPONENT(QuickBuyMoneyBtn)

// Opens the products of the phone's own store, which only says that it is closed.
class PlayerDiamondBtn : public WindowBtn {
 public:
  COMPONENT(PlayerDiamondBtn, WindowBtn)

 private:
  void Click() override { WindowManager::Open<IAPStorePanel>()->Init(); }
};
REGISTER_COMPONENT(PlayerDiamondBtn)

class GoBlackMarketBtn : public WindowBtn {
 public:
  COMPONENT(GoBlackMarketBtn, WindowBtn)

 private:
  void Click() override {
    WindowManager::Instance()->Close(WindowName::UNLOCK_BLACK_MARKET_PANEL);
    ShopPanel::SwitchToDailyRecommendation(DailyProductPanel::BLACK_MARKET);
  }
};
REGISTER_COMPONENT(GoBlackMarketBtn)

// Opens the store of a match, in which the player stands.
class ManualShopBtn : public WindowBtn {
 public:
  COMPONENT(ManualShopBtn, WindowBtn)

 private:
  void Click() override {
    if (auto store = MeManager::MainStore()) StoreMenuManager::Instance()->Show(store->myStoreEntity());
  }
};
REGISTER_COMPONENT(ManualShopBtn)
