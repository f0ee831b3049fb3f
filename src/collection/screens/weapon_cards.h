#pragma once
// Weapons, their kits and their skins as cards. "Bundles/Prefabs/UI/Collection/WeaponCard" and "…/KitCard".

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

Text WeaponIconOf(int32_t classId);

// The quality of the kit in one slot.
class WeaponKitColorIcon : public Component {
 public:
  void Init(int32_t colIndex);  // 0 for an empty slot
  COMPONENT(WeaponKitColorIcon, Component, myQualitys, myImage, myColors, Optional, myColorObjs)

 private:
  List<CollectionQuality> myQualitys;
  List<Weak<Node>> myColorObjs;
  Weak<Picture> myImage;
  List<Color> myColors;
};

class WeaponItem : public PlayerUIBase {
 public:
  Event<WeaponItem&> OnClick;
  Event<> OnInit;
  int32_t myClassId = 0;  // both for reading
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

class WeaponListPanel : public Component {
 public:
  static List<int32_t> GenerateWeaponIdList();  // those that the lobby shows, in the order in which they open
  void Started() override;
  COMPONENT(WeaponListPanel, Component, myWeaponManualItemPrefab, myScrollGrid, Optional, mySlot)

 private:
  void OnFillItem(int index, Node& cell);
  void Item_OnClick(WeaponItem& item);
  Weak<Node> myWeaponManualItemPrefab, mySlot;  // a plain list where there is no grid
  Weak<ScrollGrid> myScrollGrid;
  List<int32_t> myWeaponIdList;
};

class WeaponKitItem : public Component {
 public:
  static constexpr float DOUBLE_CLICK_INTERVAL = 0.5f;
  Event<WeaponKitItem&> OnClick, OnDoubleClick, OnDown, OnUp;
  int myIndex = 0;  // its user's
  Ref<PlayerCollectionData> myData;
  Ptr<const WeaponKitInfo> myInfo;
  Weak<Node> myNewObj, mySelectObj, myLockObj;
  Weak<Button> myBtn;
  float myFadeinTime = 0.5f;

  void Init(int32_t index, bool freeRedPointEnable, bool locked);  // of an entry; an empty card for 0
  void Init(const Ref<PlayerCollectionData>& data, bool freeRedPointEnable, bool locked, bool hide = false);
  void InitByInfo(Ptr<const WeaponKitInfo> info, bool freeRedPointEnable, bool locked, bool hide);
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
  std::optional<double> myPreClickTime;
};

// A weapon with the kits that it wears.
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

// One look of a weapon: a skin, or for the plain one the weapon's own id.
class WeaponSkinItem : public Component {
 public:
  Event<int32_t> OnItemClick;
  void Init(int32_t skinId);
  COMPONENT(WeaponSkinItem, Component, myIcon, myName, myBtn, myNewObj, myQuality)

 private:
  Weak<Picture> myIcon;
  Weak<Label> myName;
  Weak<Button> myBtn;
  Weak<Node> myNewObj;
  Weak<QualityColor> myQuality;
};
using WeaponSkinItemPool = ItemPool<WeaponSkinItem>;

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
