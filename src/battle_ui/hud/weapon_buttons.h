#pragma once
// What the buttons show of the weapons that the player's character holds.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"

class Animator;
class BulletUIMsg;
class CDImage;
class EnegyUIMsg;
class ModelView;
class Picture;
class Weapon;
class WeaponCatch;
struct Sprite;

// The weapons that a catching weapon holds; hidden for any other.
class WeaponCatchUI : public Component {
 public:
  void Init(Weapon* weapon);
  COMPONENT(WeaponCatchUI, Component, myContent, myImageList)

 private:
  virtual Ref<Sprite> IconOf(const Weapon& weapon) const;
  void Fill();
  Weak<Node> myContent;
  List<Weak<Picture>> myImageList;
  Weak<WeaponCatch> myWeapon;
  Subscriptions mySubscriptions;
};

// The same over a character.
class AttachWeaponCatchUI : public WeaponCatchUI {
 public:
  void Init(MyCharacter& character);
  COMPONENT(AttachWeaponCatchUI, WeaponCatchUI)

 private:
  Ref<Sprite> IconOf(const Weapon& weapon) const override;
};

// While it is shown it hears of both weapons of the player's character: at once, and at each change. They may be none.
class WeaponFollower : public GameUIBase {
 public:
  void MeUpdate(MyCharacter* preChar, MyCharacter* postChar) override;
  void Enabled() override;
  void Disabled() override;
  COMPONENT(WeaponFollower, GameUIBase)

 protected:
  void Follow();
  virtual Weak<MyCharacter> GetWeaponHolder() const;
  virtual void AddSubscriptions(MyCharacter&) {}
  virtual void HandleOnWeaponUpdated(Weapon*) {}
  virtual void HandleOnSpareWeaponUpdated(Weapon*) {}
  Subscriptions mySubscriptions;
};

// Shakes its button when a weapon is taken, and when its own is used.
class WeaponSkillStatusImage : public WeaponFollower {
 public:
  using WeaponFollower::Init;
  void Init(Weapon* weapon);
  COMPONENT(WeaponSkillStatusImage, WeaponFollower, myBtnShakeAnim)

 private:
  void AddSubscriptions(MyCharacter& character) override;
  void Shake();
  Weak<Animator> myBtnShakeAnim;
  Weak<Weapon> myWeapon;
};

// The attack button; it follows the character that is controlled.
class WeaponSkillBtn : public WeaponFollower {
 public:
  void Init() override;
  COMPONENT(WeaponSkillBtn, WeaponFollower, myStatusImage, myCDImage, myBulletUI, myAttackImage, myEnegyUI, myCatchUI)

 private:
  Weak<MyCharacter> GetWeaponHolder() const override;
  void HandleOnWeaponUpdated(Weapon* weapon) override;
  Weak<WeaponSkillStatusImage> myStatusImage;
  Weak<CDImage> myCDImage;
  Weak<BulletUIMsg> myBulletUI;
  Weak<Node> myAttackImage;
  Weak<EnegyUIMsg> myEnegyUI;
  Weak<WeaponCatchUI> myCatchUI;
};

class WeaponAimSkillBtn : public WeaponFollower {
 public:
  COMPONENT(WeaponAimSkillBtn, WeaponFollower, myBulletUI, Optional, myStatusImage, myCDImage)

 private:
  void HandleOnWeaponUpdated(Weapon* weapon) override;
  Weak<WeaponSkillStatusImage> myStatusImage;
  Weak<CDImage> myCDImage;
  Weak<BulletUIMsg> myBulletUI;
};

class ThrowBtn : public WeaponFollower {
 public:
  COMPONENT(ThrowBtn, WeaponFollower, myThrowObj, myPickObj)

 private:
  void HandleOnWeaponUpdated(Weapon* weapon) override;
  Weak<Node> myThrowObj, myPickObj;
};

// The base of those that show a weapon's icon, in the skin that it wears; a weapon puts it on once it has its owner.
class WeaponPicture : public WeaponFollower {
 public:
  COMPONENT(WeaponPicture, WeaponFollower, myImage)

 protected:
  void ShowIcon(Weapon* weapon);  // or none

 private:
  Weak<Picture> myImage;
  Subscriptions myFollowingLook;
};

class WeaponIcon : public WeaponPicture {
 public:
  COMPONENT(WeaponIcon, WeaponPicture)

 private:
  void HandleOnWeaponUpdated(Weapon* weapon) override { ShowIcon(weapon); }
};

class SpareWeaponIcon : public WeaponPicture {
 public:
  COMPONENT(SpareWeaponIcon, WeaponPicture)

 private:
  void HandleOnSpareWeaponUpdated(Weapon* weapon) override { ShowIcon(weapon); }
};

class SpareWeaponSkillBtn : public WeaponFollower {
 public:
  COMPONENT(SpareWeaponSkillBtn, WeaponFollower, myCDImage, myBulletUI)

 private:
  void HandleOnSpareWeaponUpdated(Weapon* weapon) override;
  Weak<CDImage> myCDImage;
  Weak<BulletUIMsg> myBulletUI;
};

// Both as models.
class WeaponModelHandler : public WeaponFollower {
 public:
  COMPONENT(WeaponModelHandler, WeaponFollower, myWeaponCamera, mySpareWeaponCamera)

 private:
  void HandleOnWeaponUpdated(Weapon* weapon) override;
  void HandleOnSpareWeaponUpdated(Weapon* weapon) override;
  Weak<ModelView> myWeaponCamera, mySpareWeaponCamera;
};
