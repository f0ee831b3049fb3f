#include "collection/screens/bag.h"

#include "account/me.h"
#include "battle/match/utils.h"
#include "collection/collection_requests.h"
#include "collection/new_marks.h"
#include "collection/screens/item_parts.h"
#include "collection/screens/item_views.h"
#include "engine/ui/scroll_view.h"
#include "protocol/source_operate.h"
#include "ui/controls/toggles.h"
#include "ui/dialogs/prompts.h"
#include "ui/lists/scroll_grid.h"
#include "ui/parts.h"

REGISTER_COMPONENT(PlayerBagItem)
REGISTER_COMPONENT(PlayerBagDetailItem)
REGISTER_COMPONENT(PlayerBagPanel)

// ---- a tab

// An item that no table knows counts as the first type of the tab.
CollectionType PlayerBagGroup::GetCollectionType(int index) const {
  auto info = CollectionManager::GetCollectionInfo(InfoList[index].Id());
  return info ? info->CollectionType : collectionTypes[0];
}

void PlayerBagGroup::RefreshIdList() {
  InfoList.clear();
  for (auto type : collectionTypes)
    for (auto& entry : OwnedEntry::ListOf(Me(), type)) InfoList.push_back(std::move(entry));
  std::ranges::stable_partition(InfoList, &OwnedEntry::IsNew);
}

void PlayerBagGroup::NotifyClickCollection() const { NewMarks().RemoveNewCollectionTypes(collectionTypes); }

// ---- a cell

void PlayerBagItem::Created() { myBtn->OnClick.Add(this, &PlayerBagItem::Click); }

void PlayerBagItem::Init(int index, const OwnedEntry& info) {
  myIndex = index;
  myInfo = info;
  auto row = CollectionManager::GetCollectionInfo(Id());
  Parts::Show(myItemUI, bool(row));
  if (!row) return LogUtils::Error("CollectionInfo is null,id:{}", Id());
  constexpr bool kMarkBetterKits = true;  // by a point of the view's own; myRedPoint tells that an entry is new
  if (myItemUI)
    myItemUI->Init(*row, info.Data->Count, kMarkBetterKits);
  else
    myItemUI = CollectionItemManager::Instance()->Instantiate(*row, *mySlot, info.Data->Count, kMarkBetterKits).get();
  Parts::Show(mySelected, info.IsMark);
  Parts::Show(myRedPoint, info.IsNew);
  ShowLock(info.IsLock);
}

void PlayerBagItem::ShowLock(bool locked) {
  myInfo.IsLock = locked;
  Parts::Show(myLock, locked);
}
void PlayerBagItem::Active() { myActive->SetActive(true); }
void PlayerBagItem::DeActive() { myActive->SetActive(false); }
void PlayerBagItem::Enable() {
  myDisable->SetActive(false);
  myBtn->interactable = true;
}
void PlayerBagItem::Disable() {
  myDisable->SetActive(true);
  myBtn->interactable = false;
}

void PlayerBagItem::Click() {
  Active();
  Parts::Show(myRedPoint, false);
  OnClick(*this);  // The window calls DeActive for the item that was chosen before.
}

// ---- the window

void PlayerBagPanel::Created() {
  currentBagGroup = &myBagGroups[0];
  myToggleGroup->myToggleChangedEvent.Add(this, &PlayerBagPanel::OnToggleChanged);
  myScrollGrid->OnGetItem = {this, &PlayerBagPanel::OnGetItem};
  myScrollGrid->OnCacheItem.Add(this, &PlayerBagPanel::OnCacheItem);
  MeManager::Instance()->OnPlayerUpdate.Add(this, &PlayerBagPanel::FollowPlayer);
  if (MeManager::MainPlayer()) FollowPlayer();
}

// Called with each new record of the player, whose events must be listened to anew.
void PlayerBagPanel::FollowPlayer() {
  // An item can run out while the bag is open. If a stack has only shrunk, the pane that has used it raises OnRefresh.
  Me().OnCollectionRemove.Add(this, [this](Player& player, int32_t index, const CollectionInfo&, int32_t) {
    if (IsActive() && !player.HasCollectionData(index)) RefrashList();
  });
  // A gift can come. It may bring many things, so the list is drawn only once, in the next frame.
  Me().OnCollectionActive.Add(this, [this](auto&&...) { Run(myRefresh, RefreshInNextFrame()); });
  if (IsActive()) RefrashList();
}

Routine PlayerBagPanel::RefreshInNextFrame() {
  co_await NextFrame();
  RefrashList();
}

void PlayerBagPanel::Enabled() { RefrashList(); }

void PlayerBagPanel::OnOpen() {
  myScrollGrid->MyScrollRect()->SetNormalizedPosition({0, 1});  // to the top
  SelectFirstItem();
}

// The first tab shows all items, so that none stays new.
void PlayerBagPanel::OnClose() { myBagGroups[0].NotifyClickCollection(); }

void PlayerBagPanel::OnToggleChanged(Node* toggle) {
  myScrollGrid->Clear();  // while the old tab still tells into which pool each cell goes back (OnCacheItem)
  auto group = std::ranges::find(myBagGroups, toggle, [](auto& tab) { return tab.toggleObject.get(); });
  currentBagGroup = group == myBagGroups.end() ? nullptr : &*group;
  RefrashList();
  OnOpen();  // Each tab begins with its first item, as the bag does.
}

void PlayerBagPanel::RefrashList() {
  myScrollGrid->Clear();  // while the old list still tells into which pool each cell goes back (OnCacheItem)
  auto chosen = currentBagGroup ? currentBagGroup->GetInfo(currentItemIndex) : nullptr;
  int32_t chosenEntry = chosen ? chosen->Data->Index : 0;
  if (currentBagGroup) currentBagGroup->RefreshIdList();
  int count = currentBagGroup ? currentBagGroup->Count() : 0;

  // The chosen entry stays chosen, wherever it stands now. If it has gone, the one in its place is chosen.
  currentItemIndex = std::max(0, std::min(currentItemIndex, count - 1));
  for (int i = 0; i < count; ++i)
    if (currentBagGroup->InfoList[i].Data->Index == chosenEntry) currentItemIndex = i;
  myEmptyObj->SetActive(count == 0);
  myScrollGrid->SetMyCount(count);
  RefrashDetailItem();
}

const PlayerBagPanel::ItemConfig& PlayerBagPanel::ConfigOf(CollectionType type) const {
  auto config = std::ranges::find(myItemConfigs, type, &ItemConfig::collectionType);
  return config == myItemConfigs.end() ? myItemConfigs[0] : *config;
}

ScrollItemPool& PlayerBagPanel::PoolOf(int index) {
  auto type = currentBagGroup->GetCollectionType(index);
  auto& pool = myPools[type];
  if (!pool) {
    // A type may have a config only for its pane. Its cell is then that of the first config.
    auto& ownTemplate = ConfigOf(type).itemPrefab;
    auto& cellTemplate = ownTemplate ? *ownTemplate : *myItemConfigs[0].itemPrefab;
    pool = std::make_shared<ScrollItemPool>(cellTemplate, *myScrollGrid->node);
  }
  return *pool;
}

PlayerBagItem* PlayerBagPanel::CellAt(int index) const {
  auto* cell = myScrollGrid->GetVisibleItem(index);
  return cell ? cell->Get<PlayerBagItem>().get() : nullptr;
}

// The grid asks for the cell of a place that comes in sight.
Node* PlayerBagPanel::OnGetItem(int index) {
  auto& cell = *PoolOf(index).GetItem().Get<PlayerBagItem>();
  cell.Init(index, *currentBagGroup->GetInfo(index));
  cell.OnClick.Add(this, &PlayerBagPanel::OnItemClick);  // A cell that is used again keeps a single listener.
  if (index == currentItemIndex)
    cell.Active();
  else
    cell.DeActive();
  return cell.node;
}

void PlayerBagPanel::OnCacheItem(int index, Node& item) { PoolOf(index).CacheItem(item); }

void PlayerBagPanel::OnItemClick(PlayerBagItem& item) {
  auto& entry = *currentBagGroup->GetInfo(item.Index());
  if (entry.IsNew) NewMarks().RemoveNewCollections(entry.Data->Index);
  entry.IsNew = false;
  if (item.Index() != currentItemIndex) Select(item.Index());
}

void PlayerBagPanel::SelectFirstItem() { Select(0); }

void PlayerBagPanel::Select(int index) {
  if (auto* before = CellAt(currentItemIndex)) before->DeActive();
  currentItemIndex = index;
  if (auto* cell = CellAt(index)) cell->Active();
  RefrashDetailItem();
}

void PlayerBagPanel::RefrashDetailItem() {
  auto entry = currentBagGroup ? currentBagGroup->GetInfo(currentItemIndex) : nullptr;
  auto info = entry ? CollectionManager::GetCollectionInfo(entry->Id()) : nullptr;
  auto pane = info ? ConfigOf(info->CollectionType).detailItem : nullptr;
  if (pane != currentDetailItem) Parts::Show(currentDetailItem, false);
  currentDetailItem = pane;
  if (!pane) return;
  Parts::Show(pane, true);
  pane->Init(*this, *entry);
  pane->OnRefresh.Add(this, &PlayerBagPanel::RefrashList);
}

// The list isn't sorted anew, so that the entry keeps its place under the player's finger.
void PlayerBagPanel::ShowLock(int32_t entryIndex, bool locked) {
  for (int i = 0; currentBagGroup && i < currentBagGroup->Count(); ++i) {
    auto& entry = currentBagGroup->InfoList[i];
    if (entry.Data->Index != entryIndex) continue;
    entry.IsLock = locked;
    if (auto* cell = CellAt(i)) cell->ShowLock(locked);
  }
  RefrashDetailItem();
}

// ---- a pane

void PlayerBagDetailItem::Created() { mySellBtn->OnClick.Add(this, &PlayerBagDetailItem::SellBtnClickHandler); }

int32_t PlayerBagDetailItem::EntryIndex() const { return myInfo.Data->Index; }

Callback<void()> PlayerBagDetailItem::RefreshCallback() {
  return {this, [this] { OnRefresh(); }};
}

void PlayerBagDetailItem::Init(PlayerBagPanel& panel, const OwnedEntry& info) {
  myPanel = &panel;
  myInfo = info;
  collectionInfo = &ItemParts::InfoOf(info.Id());
  // The view is made for the first entry that the pane shows, and then filled anew for each other one.
  if (myItemUI)
    myItemUI->Init(*collectionInfo, /*count=*/1);
  else
    myItemUI = CollectionItemManager::Instance()->Instantiate(*collectionInfo, *mySlot).get();
  myItemName->text = LanguageManager::GetText(collectionInfo->Name);
  myDesc->text = collectionInfo->GetDesc();
  InitExpireTime();
  Parts::SetText(myKitSellMoney, ToText(collectionInfo->SellPrice));
  Parts::Show(mySellBtn, collectionInfo->CanSell);
  Parts::Show(mySellMoneyObj, collectionInfo->CanSell);
}

// The entry's own end counts before the one that all items of its kind have.
void PlayerBagDetailItem::InitExpireTime() {
  auto& entry = *myInfo.Data;
  Parts::Show(myExpireObjs, collectionInfo->CanExpire() || entry.CanExpire());
  if (entry.IsExpired()) {
    Parts::SetText(myExpireDesc, LanguageManager::GetText("Item.Expired"));
  } else if (entry.CanExpire()) {
    auto end = entry.GetParam<CollectionParamExpireTime>(CollectionParamType::ExpireTime)->ExpireTime;
    Parts::SetText(myExpireDesc, LanguageManager::GetText("Item.ExpireDate", TimeManager::ToServerLocalDateTime(end)));
  } else if (collectionInfo->CanExpire()) {
    Parts::SetText(myExpireDesc, Utils::ExpireTimeToString(collectionInfo->ExpireTime, TimeManager::GetDateTime()));
  }
}

void PlayerBagDetailItem::SellBtnClickHandler() {
  if (!CanSell()) return;
  // The pane may show another entry by the time the player has agreed. Run sends the request, and keeps mySellBtn
  // switched off until the reply comes.
  auto agreed = [this, index = EntryIndex()] { myRequest.Run([=, this] { Sell(index); }, mySellBtn); };
  Prompts::Ask({this, agreed}, "msg_sell_kit", collectionInfo->SellPrice);
}

void PlayerBagDetailItem::Sell(int32_t index) {
  auto req = New<PlayerCollectionSellRequest>();
  req->Index = index;
  req->Count = 1;  // one of the stack
  // The servers book all that is sold here under these two names, whatever type of item it is.
  req->SourceOperate = DCSourceOperate::AffectPropItemSell;
  req->RewardSourceOperate = DCSourceOperate::SellAffectPropItemAward;
  OperPlayerCollectionSell::DoOperation(req, RefreshCallback());
}
