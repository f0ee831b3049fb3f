#include "collection/screens/weapon_detail.h"

#include "account/me.h"
#include "collection/collection_requests.h"
#include "collection/new_marks.h"
#include "collection/screens/kit_points.h"
#include "collection/screens/model_panels.h"
#include "collection/screens/weapon_cards.h"
#include "collection/screens/weapon_props.h"
#include "collection/weapon_kit_manager.h"
#include "collection/weapon_skins.h"
#include "engine/ui/scroll_view.h"
#include "model/formula.h"
#include "model/game_entity_manager.h"
#include "ui/dialogs/prompts.h"
#include "ui/effects/gray_ui.h"
#include "ui/lists/scroll_grid.h"
#include "ui/parts.h"
#include "ui/windows/second_tap_cover.h"

REGISTER_COMPONENT(WeaponDetailPanel)

constexpr int32_t kNone = -1;  // in place of a row or a slot

void WeaponDetailPanel::OpenAtKit(int32_t kitId) {
  int32_t weapon = WeaponKitManager::GetInfo(kitId)->FitWeapon;
  WindowManager::Open<WeaponDetailPanel>()->Init(weapon, /*idList=*/Absent, /*showAll=*/false, kitId);
}

void WeaponDetailPanel::Created() {
  myLeftArrawBtn->OnClick.Add(this, [this] { ShowNeighbour(-1); });
  myRightArrawBtn->OnClick.Add(this, [this] { ShowNeighbour(1); });
  myWearBtn->OnClick.Add(this, &WeaponDetailPanel::HandleWearClicked);
  myTakeOffBtn->OnClick.Add(this, &WeaponDetailPanel::HandleTakeOffClicked);
  // This button fills the page behind all others. A press beside the kits selects none.
  myEmptyBtn->OnClick.Add(this, [this] { Select(/*freeRow=*/kNone, /*wornSlot=*/kNone); });
  myLockBtn->OnClick.Add(this, [this] { SetLock(/*locked=*/true); });
  myUnlockBtn->OnClick.Add(this, [this] { SetLock(/*locked=*/false); });
  mySkinBtn->OnClick.Add(this, [this] {
    Parts::Show(mySkinList, true);
    mySkinList->Init(myClassId);
  });
  mySkinList->OnItemClick.Add(this, &WeaponDetailPanel::OnSkinItemClick);
  myFreeKitGrid->OnFillItem.Add(this, &WeaponDetailPanel::MyFreeKitGrid_OnFillItem);
  myShowAllToggle->OnValueChanged.Add(this, [this](bool) { InitFreeKits(); });
  myWearedKitItems.resize(Formula::MAX_KIT_SLOT);
  MeManager::Instance()->OnPlayerUpdate.Add(this, &WeaponDetailPanel::FollowPlayer);
  if (MeManager::MainPlayer()) FollowPlayer();
}

// Called with each new record of the player.
void WeaponDetailPanel::FollowPlayer() {
  Me().OnCollectionActive.Add(this, [this](Player&, int32_t, const CollectionInfo& info, int32_t) {
    bool isShownHere =
        info.CollectionType == CollectionType::WeaponKit || info.CollectionType == CollectionType::WeaponSkin;
    if (isShownHere && !myInit) Run(myRefresh, ShowWhatHasComeInNextFrame());
  });
  // A lent skin of this weapon has run out, and the weapon may have worn it.
  Me().OnCollectionRemove.Add(this, [this](Player&, int32_t, const CollectionInfo& info, int32_t) {
    bool isOfThisWeapon =
        info.CollectionType == CollectionType::WeaponSkin && WeaponSkinManager::GetWeaponId(info.Id) == myClassId;
    if (isOfThisWeapon) BeginAnew();
  });
  BeginAnew();
}

// What the page shows is out of date.
void WeaponDetailPanel::BeginAnew() {
  if (myClassId == 0) return;  // No weapon has been shown yet.
  if (IsActive())
    Init(myClassId, myIdList);
  else
    myInit = true;  // Enabled fills it anew.
}

// One gift can bring many things.
Routine WeaponDetailPanel::ShowWhatHasComeInNextFrame() {
  co_await NextFrame();
  ShowWhatHasCome();
}

// The page is back from below another window. If that covered it before all was shown (myInit), it begins anew.
// If the page is just being opened, Init is called in the same frame and cancels this step.
void WeaponDetailPanel::Enabled() {
  if (myClassId == 0) return;
  After(0, [this] {
    if (myInit)
      Init(myClassId, myIdList);
    else
      ShowWhatHasCome();
  });
}

// The player can buy kits and skins in the shop above this page, or be given some. The chosen kit stays chosen.
void WeaponDetailPanel::ShowWhatHasCome() {
  int32_t chosenFreeKit = SelectedFreeIndex();
  InitFreeKits();
  if (int row = RowOfEntry(chosenFreeKit); row >= 0) {
    myFreeKitGrid->CenterItem(row);
    Select(row, kNone);
  }
  ShowSkinButton();
  if (mySkinList->node->IsActiveSelf()) mySkinList->Init(myClassId);
}

void WeaponDetailPanel::ShowSkinButton() {
  Parts::Show(mySkinBtn, !WeaponSkinManager::GetOwnSkins(Me(), myClassId).empty());
}

// ---- the weapon

void WeaponDetailPanel::Init(int32_t classId, const List<int32_t>& idList, std::optional<bool> showAll, int32_t kitId) {
  StopRoutines();
  myIdList = idList.IsAbsent() ? WeaponListPanel::GenerateWeaponIdList() : idList;
  Run(DoInit(classId, showAll, kitId));
}

Routine WeaponDetailPanel::DoInit(int32_t classId, std::optional<bool> showAll, int32_t kitId) {
  myInit = true;
  Parts::Play(myAnimator, myInitAnim);
  Select(kNone, kNone);
  myKitInfoList.clear();
  myFreeKitGrid->Init(*myKitPrefab, /*count=*/0);
  Parts::Show(mySkinList, false);
  Parts::Show(myNoKitsObj, false);
  co_await DoInitWeapon(classId);

  if (showAll && *showAll != myShowAllToggle->IsOn())
    myShowAllToggle->SetOn(*showAll);  // It calls InitFreeKits.
  else
    InitFreeKits();

  if (auto wanted = std::ranges::find(myKitInfoList, kitId, &KitInfo::Id); wanted != myKitInfoList.end()) {
    auto row = static_cast<int>(wanted - myKitInfoList.begin());
    myFreeKitGrid->CenterItem(row);
    if (auto* cell = CellOfFreeKit(row)) FreeKit_OnClick(*cell);
  }
  myInit = false;
}

Routine WeaponDetailPanel::DoInitWeapon(int32_t classId) {
  myClassId = classId;
  for (int32_t slot = 0; slot < Formula::MAX_KIT_SLOT; ++slot) SetKitBySlot(/*index=*/0, slot);  // empties all slots
  co_await NextFrame();  // Each frame does a part, so that none takes too long.

  ShowSkinButton();
  mySkinRedPoint->Init(classId);
  ShowWeapon();
  co_await NextFrame();

  myProps->InitProps(classId);
  myProps->UpdatePropChange(SelectedWornIndex(), SelectedFreeIndex());

  // The worn kits appear one after the other.
  for (int32_t slot = 0; slot < Formula::MAX_KIT_SLOT; ++slot) {
    if (Me().GetWearedKitByWeapon(classId, slot) < 1) continue;
    co_await NextFrame();
    // By now the slot may hold another kit, or none.
    if (auto* cell = SetKitBySlot(Me().GetWearedKitByWeapon(classId, slot), slot)) cell->PlayFadeinAnim();
  }
}

void WeaponDetailPanel::ShowWeapon() {
  auto skin = CollectionManager::GetCollectionInfo(Me().WeaponSkins.Get(myClassId));
  myWeaponName->text = LanguageManager::GetText(skin ? skin->Name : GameEntityManager::GetEntityInfo(myClassId)->Name);
  myWeaponDes->text = skin ? skin->GetDesc() : LanguageManager::GetText(Format("weapon_manual_des1_{0}", myClassId));
  myModelPanel->Show(skin ? skin->Id : myClassId);
}

void WeaponDetailPanel::ShowNeighbour(int by) {
  int count = myIdList.Count();
  int weaponIndex = myIdList.IndexOf(myClassId);
  int neighbour = (weaponIndex + by + count) % count;
  if (weaponIndex < 0 && by < 0) neighbour = count - 1;  // The shown weapon isn't in the list.
  Init(myIdList[neighbour], myIdList, /*showAll=*/false);
}

void WeaponDetailPanel::OnSkinItemClick(int32_t skinId) {
  OperPlayerEquipWeaponSkin::DoOperation(skinId, {this, &WeaponDetailPanel::ShowWeapon});
  Parts::Show(mySkinList, false);
}

// ---- its kits

void WeaponDetailPanel::InitFreeKits() {
  Select(kNone, myCurWearedSlot);  // A chosen kit of the weapon stays chosen.
  myKitInfoList.clear();
  for (auto& row : OwnedEntry::ListOf(Me(), CollectionType::WeaponKit)) {
    auto kit = WeaponKitManager::GetInfo(row.Id());
    if (!kit) LogUtils::Error("kit not exist:{}", row.Id());
    if (!kit || (kit->FitWeapon != myClassId && !myShowAllToggle->IsOn())) continue;
    if (row.IsNew) NewMarks().RemoveNewCollections(row.Data->Index);  // The list still shows it as new.
    myKitInfoList.push_back(std::move(row));
  }
  myFreeKitGrid->MyScrollRect()->SetNormalizedPosition(/*axis=*/1, /*position=*/1);  // to the begin
  ShowFreeKits();
}

void WeaponDetailPanel::ShowFreeKits() {
  myFreeKitGrid->Init(*myKitPrefab, myKitInfoList.Count());
  Parts::Show(myNoKitsObj, myKitInfoList.empty());
}

void WeaponDetailPanel::MyFreeKitGrid_OnFillItem(int index, Node& item) {
  auto& cell = *item.Get<WeaponKitItem>();
  auto& row = myKitInfoList[index];
  cell.Init(row.Data, /*showComparison=*/true, row.IsLock);
  cell.myIndex = index;
  cell.myNewObj->SetActive(row.IsNew);
  cell.mySelectObj->SetActive(index == myCurFreeKitIndex);
  cell.OnClick.Add(this, &WeaponDetailPanel::FreeKit_OnClick);
  cell.OnDoubleClick.Add(this, [this](WeaponKitItem&) { HandleWearClicked(); });
  if (myInit)  // The window has just been opened.
    cell.PlayFadeinAnim();
  else
    cell.PlayIdleAnim();
}

WeaponKitItem* WeaponDetailPanel::CellOfFreeKit(int row) const {
  auto* cell = myFreeKitGrid->GetVisibleItem(row);
  return cell ? cell->Get<WeaponKitItem>().get() : nullptr;
}

int WeaponDetailPanel::RowOfEntry(int32_t index) const {
  for (int row = 0; row < myKitInfoList.Count(); ++row)
    if (myKitInfoList[row].Data->Index == index) return row;
  return -1;
}

void WeaponDetailPanel::InsertFreeWeaponKit(int32_t index) {
  KitInfo kit{.Data = Me().GetCollectionData(index), .IsLock = Me().IsCollectionLocked(index)};
  // The list shows new kits first, then locked ones, then the others.
  auto insertBefore = std::ranges::find_if(myKitInfoList, [&](auto& other) {
    if (other.IsNew) return false;
    if (other.IsLock != kit.IsLock) return kit.IsLock;
    return WeaponKitManager::Compare(kit.Id(), other.Id()) <= 0;
  });
  myKitInfoList.insert(insertBefore, kit);
  ShowFreeKits();
  myFreeKitGrid->CenterItem(RowOfEntry(index));
  if (auto* cell = CellOfFreeKit(RowOfEntry(index))) cell->PlayFadeinAnim();
}

WeaponKitItem* WeaponDetailPanel::SetKitBySlot(int32_t index, int32_t slot) {
  if (auto& cardBefore = myWearedKitItems[slot]) cardBefore->node->Destroy();
  myWearedKitItems[slot] = nullptr;
  myHideBgCoroDict[slot].Stop();
  myWearedKitBgs[slot]->SetActive(true);
  if (index < 1) return nullptr;
  auto& cell = WeaponKitItem::InstantiateWeared(*myKitPrefab, *myWearedKitSlots[slot], index);
  myWearedKitItems[slot] = &cell;
  cell.OnClick.Add(this, [this, slot](WeaponKitItem&) { Select(kNone, slot); });
  cell.OnDoubleClick.Add(this, [this](WeaponKitItem&) { HandleTakeOffClicked(); });
  // The card fades in over the picture of the empty slot, which then goes away. On a hidden page no routine runs, and
  // the picture stays, but the card covers it.
  if (IsActive()) Run(myHideBgCoroDict[slot], HideBg(slot, cell.myFadeinTime));
  return &cell;
}

Routine WeaponDetailPanel::HideBg(int32_t slot, float seconds) {
  co_await Seconds(seconds);
  myWearedKitBgs[slot]->SetActive(false);
}

// ---- the choice

// A free kit is one that no weapon wears. A look at it ends its "new" mark.
void WeaponDetailPanel::FreeKit_OnClick(WeaponKitItem& cell) {
  myKitInfoList[cell.myIndex].IsNew = false;
  cell.myNewObj->SetActive(false);
  Select(cell.myIndex, kNone);

  // If the list shows the kits of all weapons, a press on one also leads to its weapon.
  if (cell.myInfo->FitWeapon != myClassId) Run(myWeaponRoutine, DoInitWeapon(cell.myInfo->FitWeapon));
}

void WeaponDetailPanel::Select(int freeRow, int32_t wornSlot) {
  if (auto* cellBefore = CellOfFreeKit(myCurFreeKitIndex)) cellBefore->mySelectObj->SetActive(false);
  myCurFreeKitIndex = freeRow;
  if (auto* cell = CellOfFreeKit(freeRow)) cell->mySelectObj->SetActive(true);
  myCurWearedSlot = wornSlot;
  for (int32_t slot = 0; slot < myWearedKitItems.Count(); ++slot)
    if (myWearedKitItems[slot]) myWearedKitItems[slot]->mySelectObj->SetActive(slot == wornSlot);
  UpdateBtnActive();
  myProps->UpdatePropChange(SelectedWornIndex(), SelectedFreeIndex());
}

int32_t WeaponDetailPanel::SelectedWornIndex() const { return Me().GetWearedKitByWeapon(myClassId, myCurWearedSlot); }

int32_t WeaponDetailPanel::SelectedFreeIndex() const {
  return myKitInfoList.HasIndex(myCurFreeKitIndex) ? myKitInfoList[myCurFreeKitIndex].Data->Index : 0;
}

// A free kit can be put on, and a worn one taken off. Both can be locked, so that they aren't sold or used up.
void WeaponDetailPanel::UpdateBtnActive() {
  int32_t chosen = std::max(SelectedFreeIndex(), SelectedWornIndex());  // One of the two is 0.
  bool isLocked = chosen > 0 && Me().IsCollectionLocked(chosen);
  SecondTapCover::ShowInSamePlace(*myWearBtn->node, SelectedFreeIndex() > 0, *myTakeOffBtn->node,
                                  SelectedWornIndex() > 0);
  // If the weapon already wears a unique kit, it can't take another. The button is grey then, and a press tells why.
  auto freeKit = WeaponKitManager::KitAt(Me(), SelectedFreeIndex());
  bool canBeWorn = !freeKit || WeaponKitManager::CanWear2(Me(), freeKit->FitWeapon, *freeKit) == 0;
  myWearBtn->node->GetOrAdd<GrayUI>()->SetGray(!canBeWorn);
  SecondTapCover::ShowInSamePlace(*myLockBtn->node, chosen > 0 && !isLocked, *myUnlockBtn->node, isLocked);
}

// ---- requests
// By the time of a reply, another kit or another weapon may be chosen. The callbacks therefore remember for which ones
// the player has asked.

// Puts the chosen kit into the first free slot of the weapon.
void WeaponDetailPanel::HandleWearClicked() {
  int32_t index = SelectedFreeIndex();
  if (index < 1) return;
  int32_t weapon = myClassId;
  int32_t slot = 0;
  while (Me().GetWearedKitByWeapon(weapon, slot) > 0) ++slot;  // Behind the last slot this gives 0, too.
  if (slot >= Formula::MAX_KIT_SLOT) return Prompts::Toast("WeaponDetailPanel.full");
  auto answered = [=, this](int32_t errCode) {
    if (!Prompts::ToastError(errCode)) DoWear(weapon, slot, index);
  };
  myRequest.Run([&] { OperPlayerWearWeaponKit::DoOperation(slot, weapon, index, {this, answered}); });
}

// The server has put the kit on `weapon`. By now the window may show another one.
void WeaponDetailPanel::DoWear(int32_t weapon, int32_t slot, int32_t index) {
  if (weapon == myClassId) {
    SetKitBySlot(index, slot)->PlayWearFadeinAnim();
    myProps->UpdateProps();
  }
  int32_t chosenFreeKit = SelectedFreeIndex();
  if (int row = RowOfEntry(index); row >= 0) {
    myKitInfoList.RemoveAt(row);
    ShowFreeKits();
  }
  KeepChoice(chosenFreeKit);
}

void WeaponDetailPanel::HandleTakeOffClicked() {
  int32_t index = SelectedWornIndex();
  int32_t weapon = myClassId;
  int32_t slot = myCurWearedSlot;
  if (index < 1) return;
  auto takenOff = [=, this] { DoTakeOff(weapon, slot, index); };
  myRequest.Run([&] { OperPlayerTakeoffWeaponKit::DoOperation(slot, weapon, {this, takenOff}); });
}

// The server has freed the slot of `weapon`, which needn't be the shown one any more. The kit returns to the list.
void WeaponDetailPanel::DoTakeOff(int32_t weapon, int32_t slot, int32_t index) {
  if (weapon == myClassId) {
    SetKitBySlot(/*index=*/0, slot);
    myProps->UpdateProps();
  }
  int32_t chosenFreeKit = SelectedFreeIndex();
  bool belongsInList = weapon == myClassId || myShowAllToggle->IsOn();
  if (belongsInList && RowOfEntry(index) < 0) InsertFreeWeaponKit(index);
  KeepChoice(chosenFreeKit);
}

// The kit that was put on or taken off is no longer chosen. But by the time of the reply the player may have chosen
// another one, whose row can have moved.
void WeaponDetailPanel::KeepChoice(int32_t freeKit) {
  Select(RowOfEntry(freeKit), SelectedWornIndex() > 0 ? myCurWearedSlot : kNone);
}

// This needs no myRequest: if the player taps twice, the second request changes nothing.
void WeaponDetailPanel::SetLock(bool locked) {
  int32_t index = std::max(SelectedFreeIndex(), SelectedWornIndex());  // One of the two is 0, or both.
  if (index < 1 || Me().IsCollectionLocked(index) == locked) return;
  auto answered = [=, this](int32_t errCode) {
    if (!Prompts::ToastError(errCode)) ShowLock(index, locked);
  };
  if (locked)
    OperPlayerCollectionLock::DoOperation(index, {this, answered});
  else
    OperPlayerCollectionUnlock::DoOperation(index, {this, answered});
}

// `index` is that of the player's entry. The kit may lie in the list or be on the weapon.
void WeaponDetailPanel::ShowLock(int32_t index, bool locked) {
  if (int row = RowOfEntry(index); row >= 0) myKitInfoList[row].IsLock = locked;
  if (auto* cell = CellOfFreeKit(RowOfEntry(index))) Parts::Show(cell->myLockObj, locked);
  for (auto& cell : myWearedKitItems)
    if (cell && cell->myData->Index == index) Parts::Show(cell->myLockObj, locked);
  UpdateBtnActive();
}
