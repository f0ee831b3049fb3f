#pragma once
// Where kits and skins of weapons want attention: red for what is new, else blue for better kits that wait.

#include "collection/new_marks.h"

class Label;
struct WeaponKitInfo;

class KitAndSkinPoints : public RedPoint, public ICollectionNewMark {
 public:
  void BeforeNewCollectionUpdate() override { myFitKitCount = 0; }
  void OnNewCollectionUpdate(int32_t, const CollectionInfo& info) override { myFitKitCount += IsCounted(info); }
  void AfterNewCollectionUpdate() override { Refresh(); }
  void Started() override;
  COMPONENT(KitAndSkinPoints, RedPoint, myRedPoint, myRedCount, myBluePoint, myBlueCount, myMaxText)

 protected:
  virtual bool IsCounted(const CollectionInfo&) const { return false; }  // when it is new
  virtual int32_t RedCount() const { return myFitKitCount; }
  virtual int32_t BlueCount() const { return 0; }
  void Refresh();
  int32_t myFitKitCount = 0;

 private:
  Weak<Node> myRedPoint, myBluePoint, myMaxText;
  Weak<Label> myRedCount, myBlueCount;
};

class WeaponSkinRedPoint : public KitAndSkinPoints {
 public:
  void Init(int32_t weaponId);
  COMPONENT(WeaponSkinRedPoint, KitAndSkinPoints)

 protected:
  using KitAndSkinPoints::Init;
  bool IsCounted(const CollectionInfo& info) const override;
  int32_t myWeaponId = 0;
};

class WeaponKitAndSkinRedPoint : public WeaponSkinRedPoint {
 public:
  COMPONENT(WeaponKitAndSkinRedPoint, WeaponSkinRedPoint)

 private:
  bool IsCounted(const CollectionInfo& info) const override;
  int32_t BlueCount() const override;
};

// An arrow: how a kit compares with those that its weapon wears.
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
