#include "battle_ui/hud/store_menu.h"

#include "battle/actions/action_agent.h"
#include "battle/modes/mode_requests.h"
#include "battle/objects/my_character.h"
#include "battle_ui/hud_utils.h"
#include "model/spawn_entities.h"
#include "ui/controls/toggles.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/layout/free_size.h"
#include "ui/widgets/countdown_ui.h"

REGISTER_COMPONENT(StoreMenuManager)
REGISTER_COMPONENT(StoreMenu)
REGISTER_COMPONENT(ManualStoreProductUI)
REGISTER_COMPONENT(GoodsGrid)
REGISTER_COMPONENT(GoodsIcon)

void StoreMenuManager::Created() { SetInstance(); }

void StoreMenuManager::Show(const Ref<ManualStoreEntity>& store) {
  auto& menu = myCacheMenu[store->_ClassID];
  if (!menu) menu = AddCopy(*myMenuPrefab, *node).Get<StoreMenu>();
  menu->node->SetActive(true);                    // What Init adds begins its work only in a menu that is shown.
  if (menu->Store() != store) menu->Init(store);  // It is new, or was another store's of this class.
  menu->Show();
  menu->Refresh();
}

void StoreMenuManager::Hide(int32_t classID) {
  if (auto menu = myCacheMenu.Get(classID)) menu->Hide();
}

void StoreMenu::Created() {
  myCloseBtn->OnClick.Add(this, &StoreMenu::Hide);
  myToggleGroup->myToggleChangedEvent.Add(this, [this](Node* chosen) {
    for (auto& [tab, name] : myTabsDict)
      if (tab == chosen) return ChangeTab(name);
  });
}

void StoreMenu::Init(const Ref<ManualStoreEntity>& store) {
  myStore = store;
  myTabGrid->DestroyChildren();
  myTabsDict.clear();
  for (auto& [name, page] : myPageDict) page->node->Destroy();
  myPageDict.clear();
  myCurrPage = nullptr;
  for (auto& [name, groups] : store->ProductDict) {
    auto& tab = *myTabsDict.emplace_back(&AddCopy(*myTabPrefab, *myTabGrid), name).first;
    for (auto* label : tab.GetAll<Label>(/*includeInactive=*/true)) label->text = LanguageManager::TextOrItself(name);
  }
  // The group then raises its event, by which ChangeTab opens the page.
  if (!myTabsDict.empty()) myToggleGroup->SetCurrentSelect(myTabsDict.front().first.get());
}

void StoreMenu::ChangeTab(const Text& tab) {
  Parts::Show(myCurrPage, false);
  auto& page = myPageDict[tab];
  if (!page) {  // The tab is opened for the first time.
    page = AddCopy(*myProductUIPrefab, *myContentParent->node).Get<ManualStoreProductUI>();
    page->Init(myStore->Id, *myStore, tab);
  }
  myCurrPage = page;
  Parts::Show(myCurrPage, true);
  myContentParent->SetChild(myCurrPage->node);
  myContentParent->ResizeTree();
  Refresh();
}

void StoreMenu::Refresh() {
  if (myCurrPage) myCurrPage->Refresh();
}

void StoreMenu::Show() {
  node->SetActive(true);
  // While a player aims he can't walk, and the menu hides the button by which he would stop that.
  auto hero = MeManager::MainCharacter();
  if (hero && hero->myActionAgent->IsCurrentActionType(MyActionType::Aim)) MeManager::Instance()->DoAimExit();
  // How long the store stays open. One without an OpenTime doesn't close.
  float secondsOpen =
      static_cast<float>(myStore->ManualStoreInfo()->OpenTime) - TimeManager::CalcTimeElapsed(myStore->LastOpenTime());
  Parts::Show(myDisableCountdown, secondsOpen > 0);
  if (myDisableCountdown && secondsOpen > 0)
    myDisableCountdown->StartCountdown(static_cast<int32_t>(std::lround(secondsOpen)));
}

void StoreMenu::Hide() { node->SetActive(false); }

void ManualStoreProductUI::Init(int32_t storeId, const ManualStoreEntity& store, const Text& tab) {
  for (auto& group : store.ProductDict.at(tab))
    AddCopy(*myPrefab, *myParent).Get<GoodsGrid>()->Init(storeId, group->IdList, group->Name);
  myParent->Get<FreeSizeBase>()->ResizeTree();
}

void ManualStoreProductUI::Refresh() {
  for (auto* grid : myParent->GetAll<GoodsGrid>()) grid->Refresh();
}

void GoodsGrid::Init(int32_t storeID, const List<int32_t>& goodsList, const Text& name) {
  if (myName) myName->text = LanguageManager::TextOrItself(name);
  for (auto& icon : myObjs) icon->node->Destroy();
  myObjs.clear();
  for (int32_t id : goodsList)
    if (GameEntityManager::GetEntityInfo(id))
      myObjs.emplace_back(AddCopy(*myPrefab, *myGrid).Get<GoodsIcon>())->Init(storeID, id);
}

void GoodsGrid::Refresh() {
  for (auto& icon : myObjs) icon->Refresh();
}

void GoodsIcon::Created() {
  UGUIEventListener::Get(*myClickArea).onClick.Add(this, [this](Node&) {
    if (myTaps.IsSecond()) return;
    myRequest.Run([this] { OperBuyItem::DoOperation(myStoreID, myClassID, {this, &GoodsIcon::Refresh}); });
  });
}

void GoodsIcon::Enabled() {
  if (auto me = MeManager::MainCharacterEntity()) mySubscriptions.Add(me->OnMoneyUpdated, this, &GoodsIcon::Refresh);
}

void GoodsIcon::Disabled() { mySubscriptions.Clear(); }

void GoodsIcon::Init(int32_t storeID, int32_t classID) {
  myStoreID = storeID;
  myClassID = classID;
  myIcon->sprite = GameSprite(*GameEntityManager::GetEntityInfo(classID));
  Refresh();
}

void GoodsIcon::Refresh() {
  if (auto store = MeManager::MainGame()->GetEntity(myStoreID).As<StoreEntity>()) RefreshTextColor(*store);
}

// Writes price and name, in the colour that tells whether the player can buy it.
void GoodsIcon::RefreshTextColor(const StoreEntity& store) {
  auto me = MeManager::MainCharacterEntity();
  ShowNumber(myPrice, store.GetPrice(myClassID));
  // CanBuy gives an error code, 0 if the player can buy it.
  myPrice->color = me && store.CanBuy(*me, myClassID) == 0 ? myEnableColor : myDisableColor;
  if (!myName) return;  // Some templates show only the price.
  myName->color = myPrice->color;
  myName->text = LanguageManager::GetText(GameEntityManager::GetEntityInfo(myClassID)->Name);
}
