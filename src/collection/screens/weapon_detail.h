#pragma once
// The window of one weapon, in which the player puts its kits on and takes them off.

#include "collection/owned_entries.h"
#include "ui/controls/single_request.h"

class Animator;
class Button;
class CollectionModelPanel;
class Label;
class ScrollGrid;
class Toggle;
class WeaponKitItem;
class WeaponPropList;
class WeaponSkinList;
class WeaponSkinRedPoint;

class WeaponDetailPanel : public Component {
 public:
  using KitInfo = OwnedEntry;
  static void OpenAtKit(int32_t kitId);  // at its weapon, with that kit chosen
  // The arrows go through `idList`, without one through all weapons.
  void Init(int32_t classId, const List<int32_t>& idList = Absent, std::optional<bool> showAll = {},
            int32_t kitId = -1);

  void Created() override;
  COMPONENT(WeaponDetailPanel, Component, myWeaponName, myWeaponDes, myModelPanel, myLeftArrawBtn, myRightArrawBtn,
            myProps, myKitPrefab, myWearedKitSlots, myWearedKitBgs, myFreeKitGrid, myNoKitsObj, myWearBtn, myTakeOffBtn,
            myEmptyBtn, myLockBtn, myUnlockBtn, myShowAllToggle, myAnimator, myInitAnim, mySkinBtn, mySkinRedPoint,
            mySkinList)

 private:
  Routine DoInit(int32_t classId, std::optional<bool> showAll, int32_t kitId);
  Routine DoInitWeapon(int32_t classId);
  void ShowWeapon();
  void ShowNeighbour(int by);
  void OnSkinItemClick(int32_t skinId);

  void InitFreeKits();
  void ShowFreeKits();
  void MyFreeKitGrid_OnFillItem(int index, Node& item);
  WeaponKitItem* CellOfFreeKit(int row) const;
  int RowOfEntry(int32_t index) const;
  void InsertFreeWeaponKit(int32_t index);
  WeaponKitItem* SetKitBySlot(int32_t index, int32_t slot);
  Routine HideBg(int32_t slot, float seconds);

  void FreeKit_OnClick(WeaponKitItem& cell);
  void Select(int freeRow, int32_t wornSlot);  // -1 for none; at most one of them
  int32_t SelectedWornIndex() const;           // each the entry's index, or 0
  int32_t SelectedFreeIndex() const;
  void UpdateBtnActive();

  void HandleWearClicked();
  void DoWear(int32_t weapon, int32_t slot, int32_t index);
  void HandleTakeOffClicked();
  void DoTakeOff(int32_t weapon, int32_t slot, int32_t index);
  void SetLock(bool locked);
  void ShowLock(int32_t index, bool locked);

  Weak<Label> myWeaponName, myWeaponDes;
  Weak<CollectionModelPanel> myModelPanel;
  Weak<Button> myLeftArrawBtn, myRightArrawBtn, myWearBtn, myTakeOffBtn, myEmptyBtn, myLockBtn, myUnlockBtn, mySkinBtn;
  Weak<WeaponPropList> myProps;
  Weak<Node> myKitPrefab, myNoKitsObj;
  List<Weak<Node>> myWearedKitSlots, myWearedKitBgs;
  Weak<ScrollGrid> myFreeKitGrid;
  Weak<Toggle> myShowAllToggle;
  Weak<Animator> myAnimator;
  Text myInitAnim;
  Weak<WeaponSkinRedPoint> mySkinRedPoint;
  Weak<WeaponSkinList> mySkinList;

  int32_t myClassId = 0;
  List<int32_t> myIdList;
  List<KitInfo> myKitInfoList;
  int myCurFreeKitIndex = -1, myCurWearedSlot = -1;
  List<Weak<WeaponKitItem>> myWearedKitItems;  // by slot
  Map<int32_t, RoutineSlot> myHideBgCoroDict;
  RoutineSlot myWeaponRoutine;
  SingleRequest myRequest;
  bool myInit = false;
};
