#pragma once
// What buttons show beside their icon: how long until a weapon or skill is ready, its bullets, its energy.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"
#include "core/vector.h"

class Label;
class Picture;
class Slider;
class Weapon;
class WeaponCharge;
class WeaponWithBullet;

// The base of what shows a cool-down.
class CDBarBase : public Component {
 public:
  void Init(float cd) { myCd = cd; }          // the whole cool-down, in seconds
  virtual void SetValue(float /*amount*/) {}  // the part of it that has passed, 0..1
  COMPONENT(CDBarBase, Component)

 protected:
  float myCd = 0;
};

// A dial: a cover that shrinks, a hand at its edge, and the seconds that are left.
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

// Follows the cool-down of a weapon, or of a character's skill. Cool-downs below a second aren't shown.
class CDImage : public Component {
 public:
  void Init(Weapon* weapon);                         // null: nothing to show
  void Init(MyCharacter* character, int32_t index);  // the index of the skill within the character's
  void HandleOnCd(float cd);                         // a cool-down of that many seconds is running; 0: none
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
  int64_t myLastSkillTime = 0;  // when the cool-down began, in server time
  Subscriptions mySubscriptions;
};

// The bullets of a gun. It is hidden for other weapons.
class BulletUIMsg : public Component {
 public:
  void Init(Weapon* weapon);
  void UpdateBullet();
  void SetBulletNum(int32_t num, int32_t maxNum);
  COMPONENT(BulletUIMsg, Component, myBulletText, myBulletObj, myFullColor, myEmptyColor)

 private:
  Routine PollBullets();
  Weak<Label> myBulletText;
  List<Weak<Picture>> myBulletObj;
  Color myFullColor, myEmptyColor;
  Weak<WeaponWithBullet> myWeapon;
  RoutineSlot myBulletPoll;  // counts while the gun fires, as no event tells of each bullet then
  Subscriptions mySubscriptions;
};

// The energy of a weapon that has some, with a mark at each use that it is enough for. Hidden for other weapons.
class EnegyUIMsg : public Component {
 public:
  void Init(Weapon* weapon);
  void InitTag();                 // makes the marks
  void UpdateTag(int32_t count);  // lights the first ones
  bool UpdateEnegy();             // true once the energy is full
  void Enabled() override;
  COMPONENT(EnegyUIMsg, Component, myEnegyText, mySlider, myTagObj, myTagEnableObj)

 private:
  void MyWeapon_OnEnegyUpdate();
  Routine PollEnegy();
  Weak<Label> myEnegyText;
  Weak<Slider> mySlider;
  Weak<Node> myTagObj, myTagEnableObj;
  Weak<WeaponCharge> myWeapon;
  List<Weak<Node>> myTagList, myTagEnableList;
  RoutineSlot myEnegyPoll;
  Subscriptions mySubscriptions;
};
