/*
 * Fills the cards for weapons, for the kits that they wear and for their skins. The weapon list
 * picks and sorts the weapons, fills a card for each and opens the detail window on a click. Worn
 * kits are read from the player's record by weapon and slot, and a weapon card that listens to the
 * player reads them again when they change. The ways to fill a kit card all end in InitByInfo, and
 * its clicks are passed on as events for its owner to handle. The skin list takes its rows from a
 * pool and puts the weapon's plain look before the skins.
 */
#include "collection/screens/weapon_cards.h"

#include "account/me.h"
#include "collection/item_state.h"
#include "collection/new_marks.h"
#include "collection/screens/item_parts.h"
#include "collection/screens/kit_points.h"
#include "collection/screens/weapon_detail.h"
#include "collection/weapon_kit_manager.h"
#include "collection/weapon_skins.h"
#include "engine/ui/canvas.h"
#include "engine/ui/scroll_view.h"
#include "model/entity_limits.h"
#include "model/game_entity_manager.h"
#include "ui/controls/press_buttons.h"
#include "ui/lists/scroll_grid.h"
#include "ui/parts.h"
#include "ui/widgets/quality_color.h"

REGISTER_COMPONENT(WeaponKitColorIcon)
REGISTER_COMPONENT(WeaponItem)
REGISTER_COMPONENT(WeaponListPanel)
REGISTER_COMPONENT(WeaponKitItem)
REGISTER_COMPONENT(WeaponSnapshotPanel)
REGISTER_COMPONENT(WeaponSkinItem)
REGISTER_COMPONENT(WeaponSkinList)

// The weapon's own description; its id must exist.
static const WeaponInfo& WeaponOf(int32_t classId) { return *GameEntityManager::GetInfo<WeaponInfo>(classId); }

// The icon for the game wins, and the general one stands in when that is empty.
Text WeaponIconOf(int32_t classId) {
  auto& weapon = WeaponOf(classId);
  return weapon.GameIcon.empty() ? weapon.Icon : weapon.GameIcon;
}

// ---- weapons

void WeaponKitColorIcon::Init(int32_t colIndex) {
  // A slot without a kit counts as quality None. The lists are parallel: the place of the quality
  // in myQualitys picks the object and the colour. A quality that isn't listed leaves the image's
  // colour as it was.
  auto kit = WeaponKitManager::KitAt(Me(), colIndex);
  int qualityIndex = myQualitys.IndexOf(kit ? kit->Quality() : CollectionQuality::None);
  Parts::ShowOnly(myColorObjs, qualityIndex);
  if (myImage && qualityIndex >= 0) myImage->color = myColors[qualityIndex];
}

void WeaponItem::Created() {
  if (myButton) myButton->OnClick.Add(this, [this] { OnClick(*this); });
}

void WeaponItem::Disabled() {
  if (myCanvas) myCanvas->alpha = 1;  // The card may have been hidden while it was fading in.
}

void WeaponItem::Init(int32_t classId) {
  // This comes first, because RefreshWeaponKitList reads it.
  myClassId = classId;
  Parts::SetSprite(myIcon, WeaponIconOf(classId));
  Parts::SetSprite(myIconShadow, WeaponIconOf(classId));
  RefreshWeaponKitList();
  // For class 12 the key is "12_name". If there is no such text, the weapon's usual name is used.
  Text key = Format("{0}_name", classId);  // A weapon can have a name for its card only.
  myName->text = LanguageManager::GetText(LanguageManager::HasText(key) ? key : WeaponOf(classId).Name);
  if (myRedPoint) myRedPoint->Init(classId);
  // Set before OnInit, so that whoever reacts to that finds the card marked as ready.
  myInit = true;
  OnInit();
}

void WeaponItem::HandlePlayerUpdate() {
  // The event comes for every weapon of the player, so a card picks out its own.
  Me().OnWeaponKitWearChanged.Add(this, [this](Player&, int32_t weaponId) {
    if (weaponId == myClassId) RefreshWeaponKitList();
  });
  // Changes from before the listener was added weren't heard, so the icons are read once now.
  RefreshWeaponKitList();
}

// The template decides by the number of its icons how many slots are shown. An icon's place in the
// list is the slot's number.
void WeaponItem::RefreshWeaponKitList() {
  for (int slot = 0; slot < myKitIconList.Count(); ++slot)
    myKitIconList[slot]->Init(Me().GetWearedKitByWeapon(myClassId, slot));
}

List<int32_t> WeaponListPanel::GenerateWeaponIdList() {
  List<int32_t> ids = Empty;
  for (int32_t id : GameEntityManager::WeaponIdList) {
    auto info = GameEntityManager::GetInfo<WeaponInfo>(id);
    if (!info) LogUtils::Error("WeaponManualPanel --- weapon {} info is null", id);
    // Leaving out those without info also matters for the sort below, which uses WeaponOf without
    // a check.
    if (info && info->ShowInLobby) ids.push_back(id);
  }
  // First those that open to a player early, and of these the cheapest.
  constexpr int32_t kMoreThanAnyPrice = 1000;
  // Level 2 at price 900 gives 2900 and comes before level 3 at price 500, which gives 3500. This
  // holds as long as prices stay below 1000; a higher one would reach into the next level. Weapons
  // with equal keys keep their order from WeaponIdList.
  std::ranges::stable_sort(ids, {}, [](int32_t id) {
    return EntityLimitManager::GetUnLimitLevel(id) * kMoreThanAnyPrice + WeaponOf(id).Price;
  });
  return ids;
}

void WeaponListPanel::Started() {
  myWeaponIdList = GenerateWeaponIdList();
  if (myScrollGrid) {
    // The listener is added before Init, so that it misses no cell that the grid may fill there.
    myScrollGrid->OnFillItem.Add(this, &WeaponListPanel::OnFillItem);
    myScrollGrid->Init(*myWeaponManualItemPrefab, myWeaponIdList.Count());
    myScrollGrid->MyScrollRect()->SetNormalizedPosition(/*axis=*/1, /*position=*/1);  // to the begin
  }
  // A template can also name a plain slot, which holds all cards at once and doesn't scroll.
  if (!mySlot) return;
  for (int i = 0; i < myWeaponIdList.Count(); ++i)
    OnFillItem(i, *UIUtils::Instantiate(*myWeaponManualItemPrefab, *mySlot));
}

void WeaponListPanel::OnFillItem(int index, Node& cell) {
  cell.Get<WeaponItem>()->Init(myWeaponIdList[index]);
  // The handler takes the class from the card itself at the time of the click, so it stays right
  // when a cell is filled with another weapon.
  cell.Get<WeaponItem>()->OnClick.Add(this, &WeaponListPanel::Item_OnClick);
}

void WeaponListPanel::Item_OnClick(WeaponItem& item) {
  WindowManager::Open<WeaponDetailPanel>()->Init(item.myClassId, myWeaponIdList, /*showAll=*/false);
}

// ---- kits

void WeaponKitItem::Created() {
  myBtn->OnClick.Add(this, &WeaponKitItem::Click);
  // Only a button of this kind tells of press and release. With any other, the card sends clicks
  // alone.
  if (auto* held = dynamic_cast<DownUpButton*>(myBtn.get())) {
    held->OnDown.Add(this, [this](PointerEvent&) { OnDown(*this); });
    held->OnUp.Add(this, [this](PointerEvent&) { OnUp(*this); });
  }
  Parts::Show(mySelectObj, false);
}

// Of three quick clicks, the first sends OnClick, the second OnDoubleClick, and the third OnClick
// again, since the time was reset. So a double click always follows a single one, and owners must
// bear both. If nobody listens for double clicks, each click is a single one.
void WeaponKitItem::Click() {
  bool isSecondClick = myPreClickTime && FrameTime::realNow - *myPreClickTime < DOUBLE_CLICK_INTERVAL;
  if (isSecondClick && OnDoubleClick.Count() > 0) {
    myPreClickTime.reset();
    OnDoubleClick(*this);
  } else {
    myPreClickTime = FrameTime::realNow;
    OnClick(*this);
  }
}

void WeaponKitItem::Init(int32_t index, bool showComparison, bool locked) {
  Init(Me().GetCollectionData(index), showComparison, locked);
}

void WeaponKitItem::Init(const Ref<PlayerCollectionData>& data, bool showComparison, bool locked, bool asUnknown) {
  // Filling the card again with the same record keeps the time, so a refresh after the first click
  // doesn't spoil a double click.
  if (data != myData) myPreClickTime.reset();  // Two clicks on different kits are no double click.
  myData = data;
  InitByInfo(data ? WeaponKitManager::GetInfo(data->Id) : nullptr, showComparison, locked, asUnknown);
}

// Without info the card is empty. As unknown it hides name, description and icon, but still shows
// the quality and whether the kit is unique. Called directly, this leaves myData and the time of
// the last click untouched.
void WeaponKitItem::InitByInfo(Ptr<const WeaponKitInfo> info, bool showComparison, bool locked, bool asUnknown) {
  myInfo = info;
  Text name = "";
  if (info) name = asUnknown ? Text("???") : ItemParts::Name(info->ClassId);
  Parts::SetText(myKitName, name);
  Parts::SetText(myKitDes, info && !asUnknown ? info->GetDesc() : Text(""));
  myQuality->Init(static_cast<int32_t>(info ? info->Quality() : CollectionQuality::None));
  Parts::Show(myKitIcon, info && !asUnknown);
  Parts::Show(myUniqueObj, info && info->Unique);
  if (!info) return;  // Only new cards are ever empty, and the template hides their marks.

  if (!asUnknown) Parts::SetSprite(myKitIcon, info->CollectionInfo->Icon);
  for (auto& mask : {myHideMask, myHideMask2, myHideIcon}) Parts::Show(mask, asUnknown);
  Parts::Show(myLockObj, locked);
  Parts::Show(myFreeRedPoint, showComparison);
  if (myFreeRedPoint && showComparison) myFreeRedPoint->Init(info);
}

WeaponKitItem& WeaponKitItem::InstantiateWeared(const Node& shape, Node& slot, int32_t index) {
  auto& card = *UIUtils::Instantiate(shape, slot)->Get<WeaponKitItem>();
  card.Init(index, /*showComparison=*/false, Me().IsCollectionLocked(index));
  // Init doesn't touch this mark, so it is hidden here: a kit that is worn isn't presented as new.
  Parts::Show(card.myNewObj, false);
  return card;
}

void WeaponKitItem::Animate(const Text& state) {
  Parts::Play(myAnim, state);
  if (myAnim) myAnim->Step(0);  // The card must look right in this very frame.
}

void WeaponKitItem::PlayFadeinAnim() { Animate(myFadeinAnim); }
void WeaponKitItem::PlayWearFadeinAnim() { Animate(myWearFadeinAnim); }
void WeaponKitItem::PlayFadeoutAnim() { Animate(myFadeoutAnim); }
void WeaponKitItem::PlayIdleAnim() { Animate(myIdleAnim); }

void WeaponSnapshotPanel::Init(int32_t classId) {
  Parts::SetSprite(myImage, WeaponIconOf(classId));
  myNameText->text = LanguageManager::GetText(WeaponOf(classId).Name);
  for (int slot = 0; slot < myWearedKitSlots.Count(); ++slot) {
    // Clears the cards of the weapon before, also for slots that stay empty now. An index of 0 or
    // less means that no kit is worn there.
    myWearedKitSlots[slot]->DestroyChildren();
    if (int32_t index = Me().GetWearedKitByWeapon(classId, slot); index > 0)
      WeaponKitItem::InstantiateWeared(*myKitPrefab, *myWearedKitSlots[slot], index);
  }
}

// ---- skins

// `skinId` can also be the weapon's own id. That stands for its plain look, which is no item.
void WeaponSkinItem::Init(int32_t skinId) {
  // The plain look has no entry here, so null selects the weapon's own icon, name and quality
  // below. It is never marked as new.
  auto skin = CollectionManager::GetCollectionInfo(skinId);
  Parts::SetSprite(myIcon, skin ? skin->Icon : WeaponIconOf(skinId));
  myName->text = LanguageManager::GetText(skin ? skin->Name : WeaponOf(skinId).Name);
  myNewObj->SetActive(skin && ItemState::IsNew(Me(), skinId, skin->CollectionType));
  constexpr auto kQualityOfPlainLook = CollectionQuality::Blue;
  myQuality->Init(static_cast<int32_t>(skin ? skin->Quality : kQualityOfPlainLook));
  // The listener holds the id of this call, so it must be set each time the row is filled. The new
  // mark is removed before the owner hears of the click.
  myBtn->OnClick.Add(this, [this, skinId] {
    NewMarks().RemoveNewCollectionsById(skinId);
    OnItemClick(skinId);
  });
}

void WeaponSkinList::Created() {
  // Only hides the list. Its rows stay until the next Init takes them back.
  myBgBtn->OnClick.Add(this, [this] { node->SetActive(false); });
}

void WeaponSkinList::Init(int32_t weaponId) {
  mySkinItemPool.CacheAllGetItems();  // takes back the rows of the weapon before
  auto ids = WeaponSkinManager::GetOwnSkins(Me(), weaponId);
  ids.insert(ids.begin(), weaponId);  // the plain look
  // For weapon 7 with skins 71 and 72 the rows are 7, 71, 72. If no skin is worn, the fallback
  // gives 7, and so the plain look gets the mark.
  int32_t wornLook = Me().WeaponSkins.Get(weaponId, /*fallback=*/weaponId);
  for (int32_t id : ids) {
    auto& item = *mySkinItemPool.GetItem();
    item.Init(id);
    Parts::Show(item.myWornObj, id == wornLook);
    // A row that was used before has this listener already. Add only replaces it.
    item.OnItemClick.Add(this, [this](int32_t skinId) { OnItemClick(skinId); });
    // The pool may hand out rows in any order. Moving each to the end in turn makes their order on
    // screen that of the ids.
    item.node->SetAsLastSibling();
  }
}
