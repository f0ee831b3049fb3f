#pragma once
// Cards of weapons, of kits and of weapons' skins. Ready ones are "Bundles/Prefabs/UI/Collection/WeaponCard" and
// "…/KitCard".

#include "collection/collection_manager.h"
#include "core/event.h"
#include "ui/lists/item_pool.h"
#include "ui/player_ui_base.h"

class Animator;
class Button;
class CanvasGroup;
class FreeWeaponKitRedPoint;
class Label;
class Picture;
class QualityColor;
class ScrollGrid;
class WeaponKitAndSkinRedPoint;
struct PlayerCollectionData;
struct WeaponKitInfo;

Text WeaponIconOf(int32_t classId);  // the name of the weapon's picture

// A spot in the colour of the quality that the kit in one of a weapon's slots has.
class WeaponKitColorIcon : public Component {
 public:
  void Init(int32_t colIndex);  // the kit's index in the player's record; 0 for an empty slot
  COMPONENT(WeaponKitColorIcon, Component, myQualitys, myImage, myColors, Optional, myColorObjs)

 private:
  List<CollectionQuality> myQualitys;
  List<Weak<Node>> myColorObjs;
  Weak<Picture> myImage;
  List<Color> myColors;
};

// The card of a weapon, with a spot for each kit that it wears.
class WeaponItem : public PlayerUIBase {
 public:
  Event<WeaponItem&> OnClick;
  Event<> OnInit;
  // Others only read these two.
  int32_t myClassId = 0;  // the weapon
  bool myInit = false;
  void Init(int32_t classId);
  void Created() override;
  void Disabled() override;
  COMPONENT(WeaponItem, PlayerUIBase, myIcon, myName, Optional, myButton, myIconShadow, myCanvas, myKitIconList,
            myRedPoint)

 private:
  using PlayerUIBase::Init;
  void HandlePlayerUpdate() override;
  void RefreshWeaponKitList();
  Weak<Button> myButton;
  Weak<Picture> myIcon, myIconShadow;
  Weak<Label> myName;
  Weak<CanvasGroup> myCanvas;
  List<Weak<WeaponKitColorIcon>> myKitIconList;
  Weak<WeaponKitAndSkinRedPoint> myRedPoint;
};

// The list of all weapons. A press on one opens its window.
class WeaponListPanel : public Component {
 public:
  // The weapons that the lobby shows, in the order in which they open to a player as he rises.
  static List<int32_t> GenerateWeaponIdList();
  void Started() override;
  COMPONENT(WeaponListPanel, Component, myWeaponManualItemPrefab, myScrollGrid, Optional, mySlot)

 private:
  void OnFillItem(int index, Node& cell);
  void Item_OnClick(WeaponItem& item);
  Weak<Node> myWeaponManualItemPrefab;
  Weak<ScrollGrid> myScrollGrid;  // holds the list; or else mySlot, which doesn't scroll
  Weak<Node> mySlot;
  List<int32_t> myWeaponIdList;
};

// The card of a kit.
class WeaponKitItem : public Component {
 public:
  static constexpr float DOUBLE_CLICK_INTERVAL = 0.5f;  // seconds
  Event<WeaponKitItem&> OnClick, OnDoubleClick;
  Event<WeaponKitItem&> OnDown, OnUp;  // A press has begun or ended, if the card's button is a DownUpButton.
  int myIndex = 0;                     // free for whoever shows the card: the kit's place in his list
  Ref<PlayerCollectionData> myData;    // the player's entry; null for a kit that he hasn't got
  Ptr<const WeaponKitInfo> myInfo;     // null for an empty card
  Weak<Node> myNewObj, mySelectObj, myLockObj;
  Weak<Button> myBtn;
  float myFadeinTime = 0.5f;  // seconds

  // By one of these the card shows a kit: by its index in the player's record, by his entry, or by its kind. With
  // `showComparison` an arrow tells whether the kit is better than what its weapon wears. `locked` shows a lock.
  // `asUnknown` shows a question mark, for a kit that the player has never had. Index 0 or null give an empty card.
  void Init(int32_t index, bool showComparison, bool locked);
  void Init(const Ref<PlayerCollectionData>& data, bool showComparison, bool locked, bool asUnknown = false);
  void InitByInfo(Ptr<const WeaponKitInfo> info, bool showComparison, bool locked, bool asUnknown);
  // Makes the card of a kit that a weapon wears. `index` is that in the player's record.
  static WeaponKitItem& InstantiateWeared(const Node& shape, Node& slot, int32_t index);
  void PlayFadeinAnim();
  void PlayWearFadeinAnim();
  void PlayFadeoutAnim();
  void PlayIdleAnim();
  void Created() override;
  COMPONENT(WeaponKitItem, Component, myKitName, myKitDes, myKitIcon, myBtn, myQuality, myUniqueObj, myNewObj,
            mySelectObj, myLockObj, myHideMask, myHideIcon, myFreeRedPoint, myAnim, myFadeinAnim, myWearFadeinAnim,
            myFadeoutAnim, myIdleAnim, myFadeinTime, Optional, myHideMask2)

 private:
  void Click();
  void Animate(const Text& state);
  Weak<Label> myKitName, myKitDes;
  Weak<Picture> myKitIcon;
  Weak<QualityColor> myQuality;
  Weak<Node> myUniqueObj, myHideMask, myHideMask2, myHideIcon;
  Weak<FreeWeaponKitRedPoint> myFreeRedPoint;
  Weak<Animator> myAnim;
  Text myFadeinAnim = "kitFadein", myWearFadeinAnim = "kitWearFadein", myFadeoutAnim = "kitFadeout",
       myIdleAnim = "kitIdle";
  std::optional<double> myPreClickTime;  // when a click came that may be the first of a double click
};

// A small picture of a weapon with the kits that it wears.
class WeaponSnapshotPanel : public Component {
 public:
  void Init(int32_t classId);
  COMPONENT(WeaponSnapshotPanel, Component, myImage, myNameText, myKitPrefab, myWearedKitSlots)

 private:
  Weak<Picture> myImage;
  Weak<Label> myNameText;
  Weak<Node> myKitPrefab;
  List<Weak<Node>> myWearedKitSlots;
};

// One look of a weapon. The weapon's own id stands for its plain look.
class WeaponSkinItem : public Component {
 public:
  Event<int32_t> OnItemClick;  // with the skin's id
  Weak<Node> myWornObj;        // marks the look that the weapon wears
  void Init(int32_t skinId);
  COMPONENT(WeaponSkinItem, Component, myIcon, myName, myBtn, myNewObj, myWornObj, myQuality)

 private:
  Weak<Picture> myIcon;
  Weak<Label> myName;
  Weak<Button> myBtn;
  Weak<Node> myNewObj;
  Weak<QualityColor> myQuality;
};
using WeaponSkinItemPool = ItemPool<WeaponSkinItem>;

// The looks that the player has for a weapon.
class WeaponSkinList : public Component {
 public:
  Event<int32_t> OnItemClick;
  void Init(int32_t weaponId);
  void Created() override;
  COMPONENT(WeaponSkinList, Component, mySkinItemPool, myBgBtn)

 private:
  WeaponSkinItemPool mySkinItemPool;
  Weak<Button> myBgBtn;
};
