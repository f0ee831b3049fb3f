#pragma once
// What buttons show of cool-downs, bullets and energy.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"
#include "core/vector.h"

class Label;
class Picture;
class Slider;
class Weapon;
class WeaponCharge;
class WeaponWithBullet;

class CDBarBase : public Component {
 public:
  void Init(float cd) { myCd = cd; }
  virtual void SetValue(float /*amount*/) {}  // that has passed, 0..1
  COMPONENT(CDBarBase, Component)

 protected:
  float myCd = 0;
};

// A dial with a hand and the seconds that are left.
class CDCircleImage : public CDBarBase {
 public:
  void SetValue(float amount) override;
  COMPONENT(CDCircleImage, CDBarBase, myCdImage, myCdBorder, myPointer, myCdLabel)

 private:
  Weak<Picture> myCdImage, myCdBorder;
  Weak<Node> myPointer;
  Weak<Label> myCdLabel;
};

class CDSlider : public CDBarBase {
 public:
  void SetValue(float amount) override;
  COMPONENT(CDSlider, CDBarBase, mySlider)

 private:
  Weak<Slider> mySlider;
};

// Follows the cool-down of a weapon, or of a character's skill. Those below a second aren't shown.
class CDImage : public Component {
 public:
  void Init(Weapon* weapon);
  void Init(MyCharacter* character, int32_t index);
  void HandleOnCd(float cd);
  void ShowCanPressEffect(bool shown);
  void EachFrame() override;
  COMPONENT(CDImage, Component, myCanPressEffect, myCDFullEffect, myCDBar, myEffectSlot)

 private:
  void HandleOnWeaponCd(Weapon* weapon, float cd);
  void HandleOnCharacterCd(MyCharacter* character, int32_t skillId, float cd);
  Weak<Node> myCanPressEffect, myCDFullEffect, myEffectSlot;
  Weak<CDBarBase> myCDBar;
  Weak<Component> myCooldownOwner;  // the weapon or the character
  float myCd = 0;
  int32_t mySkillId = -1;
  int64_t myLastSkillTime = 0;
  Subscriptions mySubscriptions;
};

// Shown for a gun only.
class BulletUIMsg : public Component {
 public:
  void Init(Weapon* weapon);
  void UpdateBullet();
  void SetBulletNum(int32_t num, int32_t maxNum);
  COMPONENT(BulletUIMsg, Component, myBulletText, myBulletObj, myFullColor, myEmptyColor)

 private:
  Routine Poll();
  Weak<Label> myBulletText;
  List<Weak<Picture>> myBulletObj;
  Color myFullColor, myEmptyColor;
  Weak<WeaponWithBullet> myWeapon;
  RoutineSlot myPoll;  // while it fires, its bullets go without events
  Subscriptions mySubscriptions;
};

// Shown for a weapon with energy only, with a mark at each use that it holds.
class EnegyUIMsg : public Component {
 public:
  void Init(Weapon* weapon);
  void InitTag();
  void UpdateTag(int32_t index);
  bool UpdateEnegy();  // whether it is full
  void Enabled() override;
  COMPONENT(EnegyUIMsg, Component, myEnegyText, mySlider, myTagObj, myTagEnableObj)

 private:
  void MyWeapon_OnEnegyUpdate();
  Routine Poll();
  Weak<Label> myEnegyText;
  Weak<Slider> mySlider;
  Weak<Node> myTagObj, myTagEnableObj;
  Weak<WeaponCharge> myWeapon;
  List<Weak<Node>> myTagList, myTagEnableList;
  RoutineSlot myPoll;
  Subscriptions mySubscriptions;
};
