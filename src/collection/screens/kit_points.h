#pragma once
// Points on weapons that have something for the player. Red: he has got new kits or skins for the weapon. Blue: there
// are no new ones, but he has better kits than the weapon wears.

#include "collection/new_marks.h"

class Label;
struct WeaponKitInfo;

class KitAndSkinPoints : public RedPoint, public ICollectionNewMark {
 public:
  void BeforeNewCollectionUpdate() override { myFitKitCount = 0; }
  void OnNewCollectionUpdate(int32_t, const CollectionInfo& info) override {
    if (IsCounted(info)) ++myFitKitCount;
  }
  void AfterNewCollectionUpdate() override { Refresh(); }
  void Started() override;
  COMPONENT(KitAndSkinPoints, RedPoint, myRedPoint, myRedCount, myBluePoint, myBlueCount, myMaxText)

 protected:
  virtual bool IsCounted(const CollectionInfo&) const { return false; }  // whether a new item makes the point red
  virtual int32_t RedCount() const { return myFitKitCount; }             // the number on the red point
  virtual int32_t BlueCount() const { return 0; }                        // how many better kits there are
  void Refresh();
  int32_t myFitKitCount = 0;  // the new items for which IsCounted is true

 private:
  Weak<Node> myRedPoint, myBluePoint, myMaxText;
  Weak<Label> myRedCount, myBlueCount;
};

// For the skins of one weapon.
class WeaponSkinRedPoint : public KitAndSkinPoints {
 public:
  void Init(int32_t weaponId);
  COMPONENT(WeaponSkinRedPoint, KitAndSkinPoints)

 protected:
  using KitAndSkinPoints::Init;
  bool IsCounted(const CollectionInfo& info) const override;
  int32_t myWeaponId = 0;
};

// For the skins and the kits of one weapon.
class WeaponKitAndSkinRedPoint : public WeaponSkinRedPoint {
 public:
  COMPONENT(WeaponKitAndSkinRedPoint, WeaponSkinRedPoint)

 private:
  bool IsCounted(const CollectionInfo& info) const override;
  int32_t BlueCount() const override;
};

// An arrow that tells how a kit compares with those that its weapon wears; see RateKit.
class FreeWeaponKitRedPoint : public Component {
 public:
  void Init(Ptr<const WeaponKitInfo> info);
  void Enabled() override;
  COMPONENT(FreeWeaponKitRedPoint, Component, myUpObj, myEqualObj, myDownObj)

 private:
  void FollowPlayer();
  void UpdateObj();
  Weak<Node> myUpObj, myEqualObj, myDownObj;
  Ptr<const WeaponKitInfo> myInfo;
};
