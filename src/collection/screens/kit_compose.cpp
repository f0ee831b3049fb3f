// The page on which the player makes a new kit out of four others, with the formulas that he has found; and the window
// of all kits that there are.

#include "account/me.h"
#include "collection/collection_requests.h"
#include "collection/owned_entries.h"
#include "collection/screens/item_parts.h"
#include "collection/screens/reward_dialogs.h"
#include "collection/screens/weapon_cards.h"
#include "collection/weapon_kit_manager.h"
#include "engine/animator.h"
#include "engine/ui/scroll_view.h"
#include "lobby/lobby_ui_root.h"
#include "model/game_entity_manager.h"
#include "ui/controls/toggles.h"
#include "ui/dialogs/prompts.h"
#include "ui/lists/scroll_grid.h"
#include "ui/parts.h"
#include "ui/widgets/item_widgets.h"

// The player's luck. It grows each time that he gets no better kit than those he has put in, until it makes a better
// one sure.
class KitComposeLuckyUI : public Component {
 public:
  void Refresh();
  void Enabled() override;
  COMPONENT(KitComposeLuckyUI, Component, myLuckyProgress, myLuckyText, myAnimator, myShowAnim, myHideAnim)

 private:
  static constexpr float myMaxLuckyValue = 20;  // with which a better kit is sure
  Weak<ImageProgressUI> myLuckyProgress;
  Weak<Label> myLuckyText;
  Weak<Animator> myAnimator;
  Text myShowAnim, myHideAnim;
  bool myShow = false;  // It is shown only while the player has some luck.
};

// The formulas that the player has found.
class KitComposeInfoPanel : public Component {
 public:
  void Enabled() override;
  COMPONENT(KitComposeInfoPanel, Component, mySlot, myLinePrefab, myEmptyObj)

 private:
  static constexpr std::string_view myIdStr = "{0}.", myMatAddStr = " <color=#00D5FFFF>+</color> ",
                                    myEqualStr = " <color=#FF9F26FF>=</color> ";
  Weak<Node> mySlot, myLinePrefab, myEmptyObj;
};

// On the left stands the list of the player's kits, on the right the four places for materials. A press moves a kit
// from one to the other.
class KitComposePanel : public Component {
 public:
  void Created() override;
  void Enabled() override;
  void Disabled() override;
  COMPONENT(KitComposePanel, Component, myMatSlots, myProductSlot, myScrollGrid, myKitPrefab, myMatPrefab,
            myProductPrefab, myComposeBtn, myFastForwardBtn, myAnim, myIdleAnim, myFullAnim, myComposeAnim,
            myComposeEndAnim, myProductFadeoutAnim, myComposeAnimTime, myMatDisappearTime, myQualitys, myComposeEffects,
            myComposeBlocker, myLuckyUI, mySnapshotPanel, mySnapshotMinPosY, myNoKitsObj)

 private:
  void OnFillItem(int index, Node& item);
  void MakeMaterialCells();
  // Puts a kit that isn't locked into the list, by its quality alone. It can so come to stand among the locked kits at
  // the end, until the page is opened again.
  void Insert(const Ref<PlayerCollectionData>& entry, bool isNew);
  void Item_OnClick(WeaponKitItem& cell);
  void AddMaterial(int32_t index);          // moves the player's kit with this index from the list to the materials
  WeaponKitItem* FreeMaterialCell() const;  // null when there are four materials already
  void TellThatMaterialsAreFull();
  void Item_OnUp(WeaponKitItem& cell);
  Routine ShowSnapshot(Weak<WeaponKitItem> cell);  // A long press on a kit shows what its weapon wears.

  void HandleComposeClick();
  void HandleReply(int32_t errCode, const Ref<PlayerComposeKitResponse>& rep);
  Routine Merge();                // plays how the materials become the new kit
  void HandleFastforwardClick();  // skips that
  void ComposeEnd();
  void RewardDialog_OnClose(PopupWindow& window);

  List<Weak<Node>> myMatSlots, myComposeEffects;
  Weak<Node> myProductSlot, myKitPrefab, myMatPrefab, myProductPrefab, myComposeBlocker, myNoKitsObj;
  Weak<ScrollGrid> myScrollGrid;
  Weak<Button> myComposeBtn, myFastForwardBtn;
  Weak<Animator> myAnim;
  Text myIdleAnim, myFullAnim, myComposeAnim, myComposeEndAnim, myProductFadeoutAnim;
  float myComposeAnimTime = 0, myMatDisappearTime = 0, mySnapshotMinPosY = 0;
  List<CollectionQuality> myQualitys;  // the qualities of myComposeEffects
  Weak<KitComposeLuckyUI> myLuckyUI;
  Weak<WeaponSnapshotPanel> mySnapshotPanel;

  List<OwnedEntry> myKitInfoList;
  List<Weak<WeaponKitItem>> myMatItems;  // the four places for materials; a hidden one is free
  Weak<WeaponKitItem> myProductItem;
  Weak<WeaponKitItem> myDownItem;        // the kit on which the player's finger lies
  List<Ref<ChestRewardData>> myRewards;  // what the last composing has given
  RoutineSlot myMerge, mySnapshotCoro;
  bool myCancelItemClick = false;  // The press was a long one, so its end doesn't count as a click.
  bool myAwaitsReply = false;
  bool myHasUnseenKit = false;  // The new kit still comes together.
};

// The window of all kits. It has a tab for each weapon. Kits that the player has never had are hidden.
class WeaponKitBookPanel : public Component {
 public:
  void OnClose();
  MESSAGES(OnClose)
  void Created() override;
  void Enabled() override;
  void Started() override;
  COMPONENT(WeaponKitBookPanel, Component, myScrollGrid, myKitPrefab, myTabPrefab, myTabParent, myToggleGroup)

 private:
  // `key` is that of the tab's text. The tab of all kits has no icon.
  Node& AddTab(const Text& name, const Text& key, const Text& icon);
  void ToggleChangedHandler(Node* tab);
  void OnFillItem(int index, Node& item);

  Weak<ScrollGrid> myScrollGrid;
  Weak<Node> myKitPrefab, myTabPrefab, myTabParent, myDefaultTab;
  Weak<ToggleGroupDispatcher> myToggleGroup;
  Map<Text, List<Ptr<const WeaponKitInfo>>> myKitDict;  // by the tab's name
  Text myCurrentTab;
};

REGISTER_COMPONENT(KitComposeLuckyUI)
REGISTER_COMPONENT(KitComposeInfoPanel)
REGISTER_COMPONENT(KitComposePanel)
REGISTER_COMPONENT(WeaponKitBookPanel)

void KitComposeLuckyUI::Enabled() {
  // While the page was hidden, the animator went back to its first state, which hides the bar.
  myShow = false;
  Refresh();
}

void KitComposeLuckyUI::Refresh() {
  int32_t value = MeManager::MainPlayer() ? Me().ComposeKitLuckyValue : 0;
  bool hasLuck = value >= 1;
  if (hasLuck != myShow) Parts::Play(myAnimator, hasLuck ? myShowAnim : myHideAnim);
  myShow = hasLuck;
  myLuckyProgress->SetValue(static_cast<float>(value) / myMaxLuckyValue);
  myLuckyText->text = ToText(value);
}

// Lists the formulas that the player has found, each as "1. kit + kit + kit + kit = kit".
void KitComposeInfoPanel::Enabled() {
  mySlot->DestroyChildren();
  List<int32_t> ids(Me().ActiveComposeFormulaSet.begin(), Me().ActiveComposeFormulaSet.end());
  Sort(ids);
  for (int32_t id : ids) {
    auto formula = WeaponKitComposeManager::GetFormula(id);
    if (!formula) continue;
    auto* line = UIUtils::Instantiate(*myLinePrefab, *mySlot);
    line->SetActive(true);
    auto& text = line->GetBelow<Label>()->text;
    text = Format(myIdStr, id);
    for (size_t i = 0; i < formula->Materials.size(); ++i)
      text.append(i > 0 ? myMatAddStr : "").append(ItemParts::Name(formula->Materials[i]));
    text.append(myEqualStr).append(ItemParts::Name(formula->ProductId));
  }
  Parts::Show(myEmptyObj, mySlot->Children().empty());
}

// ---- the materials

// The order in which kits are offered as materials: the worst quality comes first, and within it the higher id. The
// result is below 0 when x comes first.
static int32_t CompareForCompose(const OwnedEntry& x, const OwnedEntry& y) {
  constexpr int32_t kMoreThanAnyId = 100'000;
  auto quality = [](auto& row) { return static_cast<int32_t>(ItemParts::InfoOf(row.Id()).Quality); };
  return (quality(x) - quality(y)) * kMoreThanAnyId + (y.Id() - x.Id());
}

void KitComposePanel::Created() {
  myComposeBtn->OnClick.Add(this, &KitComposePanel::HandleComposeClick);
  myFastForwardBtn->OnClick.Add(this, &KitComposePanel::HandleFastforwardClick);
  myScrollGrid->OnFillItem.Add(this, &KitComposePanel::OnFillItem);
  // A cell that scrolls out of sight can no longer be held by a finger.
  myScrollGrid->OnAfterCacheItem.Add(this, [this](int, Node& item) { Item_OnUp(*item.Get<WeaponKitItem>()); });
  MakeMaterialCells();
  myProductItem = UIUtils::Instantiate(*myProductPrefab, *myProductSlot)->Get<WeaponKitItem>();
  myProductItem->myBtn->SetEnabled(false);
  // A new record of the player has come, as after a lost link. It must not disturb the animation of a new kit.
  MeManager::Instance()->OnPlayerUpdate.Add(this, [this] {
    if (IsActive() && !myMerge.IsRunning()) {
      Enabled();
      myLuckyUI->Refresh();
    }
  });
}

void KitComposePanel::MakeMaterialCells() {
  auto backToList = [this](WeaponKitItem& cell) {
    cell.node->SetActive(false);
    Insert(cell.myData, /*isNew=*/false);
  };
  for (auto& slot : myMatSlots) {
    auto cell = UIUtils::Instantiate(*myMatPrefab, *slot)->Get<WeaponKitItem>();
    cell->OnClick.Add(this, backToList);
    myMatItems.push_back(cell);
  }
}

void KitComposePanel::Enabled() {
  Parts::Play(myAnim, myIdleAnim);
  myKitInfoList = OwnedEntry::ListOf(Me(), CollectionType::WeaponKit);
  for (auto& row : myKitInfoList) row.IsNew = false;  // Here only a kit that was just composed counts as new.
  Sort(myKitInfoList, [](auto& x, auto& y) {
    if (x.IsLock != y.IsLock) return y.IsLock;  // Locked kits come last.
    return CompareForCompose(x, y) < 0;
  });
  myScrollGrid->MyScrollRect()->SetNormalizedPosition(/*axis=*/1, /*position=*/1);  // to the begin
  myScrollGrid->Init(*myKitPrefab, myKitInfoList.Count());
  Parts::Show(myNoKitsObj, myKitInfoList.empty());
  Parts::Show(myMatItems, false);
  Parts::Show(myProductItem, false);
  Parts::Show(myComposeEffects, false);
  Parts::Show(myComposeBlocker, myAwaitsReply);
  Parts::Show(mySnapshotPanel, false);
}

// The page may be hidden while the new kit still comes together. The player sees the kit all the same, but only in the
// next frame, as no window can be opened in the middle of the closing of this one.
void KitComposePanel::Disabled() {
  auto lobby = LobbyUIRoot::Instance();
  if (!myHasUnseenKit || !lobby || !lobby->IsActive()) return;
  myHasUnseenKit = false;
  lobby->After(0, [rewards = myRewards] { LobbyUIRoot::PopupRewardInQueue(rewards); });
}

void KitComposePanel::OnFillItem(int index, Node& item) {
  auto& cell = *item.Get<WeaponKitItem>();
  cell.myIndex = index;
  cell.Init(myKitInfoList[index].Data, /*showComparison=*/true, myKitInfoList[index].IsLock);
  cell.myNewObj->SetActive(myKitInfoList[index].IsNew);
  cell.PlayIdleAnim();
  cell.OnClick.Add(this, &KitComposePanel::Item_OnClick);
  cell.OnDown.Add(this, [this](WeaponKitItem& pressed) { Run(mySnapshotCoro, ShowSnapshot(&pressed)); });
  cell.OnUp.Add(this, &KitComposePanel::Item_OnUp);
}

void KitComposePanel::Insert(const Ref<PlayerCollectionData>& entry, bool isNew) {
  OwnedEntry row{entry, isNew};
  auto insertBefore =
      std::ranges::find_if(myKitInfoList, [&](auto& other) { return CompareForCompose(row, other) <= 0; });
  auto newRow = static_cast<int>(insertBefore - myKitInfoList.begin());
  Parts::Show(myNoKitsObj, false);
  myKitInfoList.insert(insertBefore, row);
  myScrollGrid->SetMyCount(myKitInfoList.Count());
  if (auto* cell = myScrollGrid->GetVisibleItem(newRow)) cell->Get<WeaponKitItem>()->PlayFadeinAnim();
}

WeaponKitItem* KitComposePanel::FreeMaterialCell() const {
  for (auto& cell : myMatItems)
    if (!cell->node->IsActiveSelf()) return cell.get();
  return nullptr;
}

void KitComposePanel::TellThatMaterialsAreFull() { Parts::Play(myAnim, myFullAnim); }

void KitComposePanel::Item_OnClick(WeaponKitItem& cell) {
  bool wasLongPress = myCancelItemClick;
  myCancelItemClick = false;
  if (wasLongPress) return;
  if (!FreeMaterialCell()) return TellThatMaterialsAreFull();
  int32_t index = cell.myData->Index;
  if (!Me().IsCollectionLocked(index)) return AddMaterial(index);

  // A locked kit must be unlocked before.
  OnErrCode unlocked{this, [this, index](int32_t errCode) {
                       if (!Prompts::ToastError(errCode)) AddMaterial(index);
                     }};
  Prompts::Ask([=] { OperPlayerCollectionUnlock::DoOperation(index, unlocked); }, "配件已锁定，是否解锁？");
}

void KitComposePanel::AddMaterial(int32_t index) {
  auto row = std::ranges::find(myKitInfoList, index, [](auto& row) { return row.Data->Index; });
  if (row == myKitInfoList.end()) return;
  row->IsLock = false;

  // The kit may have been unlocked only now. If the player has filled all places or pressed the button meanwhile, it
  // stays in the list.
  auto* freeCell = FreeMaterialCell();
  if (!myAwaitsReply && freeCell) {
    freeCell->node->SetActive(true);
    freeCell->Init(row->Data, /*showComparison=*/false, /*locked=*/false);
    freeCell->PlayFadeinAnim();
    myKitInfoList.erase(row);
  } else if (!myAwaitsReply) {
    TellThatMaterialsAreFull();
  }
  myScrollGrid->SetMyCount(myKitInfoList.Count());
}

Routine KitComposePanel::ShowSnapshot(Weak<WeaponKitItem> cell) {
  constexpr float kLongPress = 0.5f;  // seconds
  myDownItem = cell;
  myCancelItemClick = false;
  co_await Seconds(kLongPress);
  auto& snapshot = *mySnapshotPanel->node;
  snapshot.SetActive(true);
  mySnapshotPanel->Init(cell->myInfo->FitWeapon);

  // It stands beside the kit, but not below the edge of the screen.
  snapshot.SetPosition(cell->node->Position());
  Vector3 position = snapshot.LocalPosition();
  snapshot.SetLocalPosition({position.x, std::max(position.y, mySnapshotMinPosY), position.z});
  myCancelItemClick = true;
}

// The finger has left the kit. What a long press on it shows goes away.
void KitComposePanel::Item_OnUp(WeaponKitItem& cell) {
  if (myDownItem.get() != &cell) return;
  myDownItem = nullptr;
  mySnapshotCoro.Stop();
  Parts::Show(mySnapshotPanel, false);
}

// ---- composing

void KitComposePanel::HandleComposeClick() {
  if (myAwaitsReply || myMerge.IsRunning()) return;
  List<int32_t> mats;
  for (auto& cell : myMatItems) {
    // A hidden cell is a free place.
    if (!cell->node->IsActiveSelf()) return Prompts::Toast("KitComposePanel.mat_count");
    if (cell->myInfo->Quality() != myMatItems[0]->myInfo->Quality())
      return Prompts::Toast("KitComposePanel.mat_quality");
    mats.push_back(cell->myData->Index);
  }
  Sort(mats);  // The servers expect the lowest index first.
  myAwaitsReply = true;
  myComposeBlocker->SetActive(true);
  OperPlayerKitCompose::DoOperation(mats, {this, &KitComposePanel::HandleReply});
}

void KitComposePanel::HandleReply(int32_t errCode, const Ref<PlayerComposeKitResponse>& rep) {
  myAwaitsReply = false;
  myComposeBlocker->SetActive(false);
  if (Prompts::ToastError(errCode)) return;
  bool hasNewKit = rep && !rep->CollectionList.empty();
  if (!IsActive()) {  // The player has left the page meanwhile.
    if (hasNewKit) LobbyUIRoot::PopupRewardInQueue(rep->CollectionList);
    return;
  }
  // The reply is faulty, but the materials are used up. The page begins anew without them.
  if (!hasNewKit) return Enabled();
  myRewards = rep->CollectionList;
  myHasUnseenKit = true;
  auto& product = *myRewards[0];
  Parts::Show(myProductItem, true);
  // If the player got money in place of the kit, he has no entry for it. The card shows the kit all the same.
  myProductItem->myData = Me().GetCollectionData(product.Index);
  myProductItem->InitByInfo(WeaponKitManager::GetInfo(product.Id), /*showComparison=*/true, /*locked=*/false,
                            /*asUnknown=*/false);
  Parts::ShowOnly(myComposeEffects, myQualitys.IndexOf(ItemParts::InfoOf(product.Id).Quality));
  Run(myMerge, Merge());
}

Routine KitComposePanel::Merge() {
  Parts::Play(myAnim, myComposeAnim);
  myComposeBlocker->SetActive(true);
  co_await Seconds(myMatDisappearTime);  // when the animation makes the materials vanish
  Parts::Show(myMatItems, false);
  co_await Seconds(myComposeAnimTime - myMatDisappearTime);
  ComposeEnd();
}

void KitComposePanel::HandleFastforwardClick() {
  if (!myMerge.IsRunning()) return;
  StopRoutines();  // Merge, and ShowSnapshot if the player has just begun to press a kit
  Parts::Play(myAnim, myComposeEndAnim);
  ComposeEnd();
}

void KitComposePanel::ComposeEnd() {
  Parts::Show(myMatItems, false);
  Parts::Show(myComposeBlocker, false);
  myHasUnseenKit = false;
  auto& dialog = *WindowManager::Open<CollectionRewardDialog>();
  dialog.Init(myRewards);
  dialog.node->Get<PopupWindow>()->OnCloseEvent.Add(this, &KitComposePanel::RewardDialog_OnClose);
  myLuckyUI->Refresh();
}

void KitComposePanel::RewardDialog_OnClose(PopupWindow& window) {
  window.OnCloseEvent.Remove(this, &KitComposePanel::RewardDialog_OnClose);
  Parts::Play(myAnim, myProductFadeoutAnim);
  Parts::Show(myComposeEffects, false);

  auto& product = myProductItem->myData;
  bool gotMoneyInstead = myRewards[0]->Agiotage != 0;
  if (gotMoneyInstead || !product) return;
  // If the link was lost meanwhile, the list has been filled anew, and has the new kit already.
  bool isListed = std::ranges::any_of(myKitInfoList, [&](auto& row) { return row.Data->Index == product->Index; });
  if (!isListed) Insert(product, /*isNew=*/true);
}

// ---- the book

void WeaponKitBookPanel::Created() {
  myScrollGrid->OnFillItem.Add(this, &WeaponKitBookPanel::OnFillItem);
  List<Ptr<const WeaponKitInfo>> kits;
  for (auto& info : CollectionManager::GetCollectionsByType(CollectionType::WeaponKit)) {
    if (auto kit = WeaponKitManager::GetInfo(info->Id))
      kits.push_back(kit);
    else
      LogUtils::Error("WeaponKit in Collection but not in WeaponKit:{}", info->Id);
  }

  // The tabs stand in the order of the best kits.
  Sort(kits, [](auto& a, auto& b) { return WeaponKitManager::IsBefore(a->ClassId, b->ClassId); });
  myDefaultTab = &AddTab("all", "all", /*icon=*/{});
  myKitDict["all"] = kits;
  for (auto& kit : kits) {
    Text name = ToText(kit->FitWeapon);
    if (!myKitDict.contains(name))
      AddTab(name, GameEntityManager::GetEntityInfo(kit->FitWeapon)->Name, WeaponIconOf(kit->FitWeapon));
    myKitDict[name].push_back(kit);
  }
  myToggleGroup->myToggleChangedEvent.Add(this, &WeaponKitBookPanel::ToggleChangedHandler);
}

void WeaponKitBookPanel::Started() { myToggleGroup->SetCurrentSelect(myDefaultTab.get()); }

// The player may have got new kits since the book was last open.
void WeaponKitBookPanel::Enabled() {
  if (!myCurrentTab.empty()) myScrollGrid->RefreshGrid();
}

void WeaponKitBookPanel::OnClose() { Me().NewWeaponKit.clear(); }

Node& WeaponKitBookPanel::AddTab(const Text& name, const Text& key, const Text& icon) {
  auto& tab = *UIUtils::Instantiate(*myTabPrefab, *myTabParent);
  tab.name = name;
  tab.GetBelow<Label>()->text = LanguageManager::GetText(key);
  // The template has a picture for the tab of all kits. Other tabs bring their own.
  tab.Child("AllIcon")->SetActive(icon.empty());
  tab.Child("icon")->SetActive(!icon.empty());
  if (!icon.empty()) Parts::SetSprite(tab.Child("icon")->Get<Picture>(), icon);
  return tab;
}

void WeaponKitBookPanel::ToggleChangedHandler(Node* tab) {
  if (!tab || !myKitDict.contains(tab->name)) return;
  myCurrentTab = tab->name;
  myScrollGrid->MyScrollRect()->SetNormalizedPosition(/*axis=*/1, /*position=*/1);  // to the begin
  myScrollGrid->Init(*myKitPrefab, myKitDict.at(myCurrentTab).Count());
}

void WeaponKitBookPanel::OnFillItem(int index, Node& item) {
  auto& kit = myKitDict.at(myCurrentTab)[index];
  auto& cell = *item.Get<WeaponKitItem>();
  cell.myIndex = index;
  bool hasEverHad = Me().WeaponKitBook.contains(kit->ClassId);
  cell.InitByInfo(kit, /*showComparison=*/false, /*locked=*/false, /*asUnknown=*/!hasEverHad);
  cell.myBtn->SetEnabled(false);  // The book is only looked at.
}
