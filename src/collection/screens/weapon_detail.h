#pragma once
// The window of one weapon. It shows the kits that the weapon wears, here called worn, and a list of those that the
// player has besides, here called free. He puts kits on, takes them off and locks them, and chooses the weapon's skin.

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
  static void OpenAtKit(int32_t kitId);  // opens the window of the kit's weapon, with that kit chosen

  // Shows a weapon. The arrows lead through the weapons of `idList`; absent: through all. `showAll` sets the switch
  // that lists the kits of all weapons; without a value the switch stays as it is. `kitId` is the free kit that is
  // chosen; -1 for none.
  void Init(int32_t classId, const List<int32_t>& idList = Absent, std::optional<bool> showAll = {},
            int32_t kitId = -1);

  void Created() override;
  void Enabled() override;
  COMPONENT(WeaponDetailPanel, Component, myWeaponName, myWeaponDes, myModelPanel, myLeftArrawBtn, myRightArrawBtn,
            myProps, myKitPrefab, myWearedKitSlots, myWearedKitBgs, myFreeKitGrid, myNoKitsObj, myWearBtn, myTakeOffBtn,
            myEmptyBtn, myLockBtn, myUnlockBtn, myShowAllToggle, myAnimator, myInitAnim, mySkinBtn, mySkinRedPoint,
            mySkinList)

 private:
  // Here a row is a place in the list of free kits, a slot one of the four on the weapon, and an index that of an entry
  // in the player's record.

  Routine DoInit(int32_t classId, std::optional<bool> showAll, int32_t kitId);
  Routine DoInitWeapon(int32_t classId);  // shows all that belongs to the weapon itself, and no free kits
  void ShowWeapon();
  void FollowPlayer();
  void BeginAnew();
  void ShowWhatHasCome();
  Routine ShowWhatHasComeInNextFrame();
  void ShowSkinButton();       // if the player has a skin for the weapon
  void ShowNeighbour(int by);  // 1 for the next weapon of the list, -1 for the one before
  void OnSkinItemClick(int32_t skinId);

  void InitFreeKits();  // fills the list of free kits from the player's record
  void ShowFreeKits();  // draws the list as it is
  void MyFreeKitGrid_OnFillItem(int index, Node& item);
  WeaponKitItem* CellOfFreeKit(int row) const;  // null when the row isn't in sight
  int RowOfEntry(int32_t index) const;          // -1 when the kit isn't in the list
  void InsertFreeWeaponKit(int32_t index);      // a kit that has just been taken off
  // Shows a kit on the weapon, and gives back its card. An index of 0 empties the slot and gives null.
  WeaponKitItem* SetKitBySlot(int32_t index, int32_t slot);
  Routine HideBg(int32_t slot, float seconds);  // hides the picture of an empty slot after so long

  void FreeKit_OnClick(WeaponKitItem& cell);
  void Select(int freeRow, int32_t wornSlot);  // Only one kit can be chosen: the other argument is -1, or both are.
  int32_t SelectedWornIndex() const;           // the chosen kit if it is worn, else 0
  int32_t SelectedFreeIndex() const;           // the chosen kit if it is free, else 0
  void KeepChoice(int32_t freeKit);            // `freeKit`: what SelectedFreeIndex gave before the list has changed
  void UpdateBtnActive();

  void HandleWearClicked();
  void DoWear(int32_t weapon, int32_t slot, int32_t index);  // The server has accepted it.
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

  int32_t myClassId = 0;                       // the weapon
  List<int32_t> myIdList;                      // the weapons to which the arrows lead
  List<KitInfo> myKitInfoList;                 // the free kits, by row
  int myCurFreeKitIndex = -1;                  // the row of the chosen free kit; -1 for none
  int myCurWearedSlot = -1;                    // the slot of the chosen worn kit; -1 for none
  List<Weak<WeaponKitItem>> myWearedKitItems;  // by slot
  Map<int32_t, RoutineSlot> myHideBgCoroDict;
  RoutineSlot myWeaponRoutine, myRefresh;
  SingleRequest myRequest;
  // The window is being filled, and its cards fade in; or it is hidden, and must be filled anew when it is back.
  bool myInit = false;
};
