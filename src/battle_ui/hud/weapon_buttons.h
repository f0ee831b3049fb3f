#pragma once
// What buttons and other widgets show of the weapons that the player's character holds: the one in hand, and the spare.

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

// A net catches the weapons that are thrown at its owner. This shows what it holds, and is hidden for other weapons.
class WeaponCatchUI : public Component {
 public:
  void Init(Weapon* weapon);  // null: the hands are empty
  COMPONENT(WeaponCatchUI, Component, myContent, myImageList)

 private:
  virtual Ref<Sprite> IconOf(const Weapon& weapon) const;
  void Fill();
  Weak<Node> myContent;
  List<Weak<Picture>> myImageList;
  Weak<WeaponCatch> myWeapon;
  Subscriptions mySubscriptions;
};

// Shows what a net holds over the character who carries the net.
class AttachWeaponCatchUI : public WeaponCatchUI {
 public:
  void Init(MyCharacter& character);
  COMPONENT(AttachWeaponCatchUI, WeaponCatchUI)

 private:
  Ref<Sprite> IconOf(const Weapon& weapon) const override;
};

// The base of widgets that show the player's weapons. While it is shown, both handlers are called at once and at each
// change, with null for a hand that is empty.
class WeaponFollower : public GameUIBase {
 public:
  void MeUpdate(MyCharacter* preChar, MyCharacter* postChar) override;
  void Enabled() override;
  void Disabled() override;
  COMPONENT(WeaponFollower, GameUIBase)

 protected:
  void Follow();
  void FollowWhomThePlayerSteers();                   // called once by widgets whose GetWeaponHolder names that one
  virtual Weak<MyCharacter> GetWeaponHolder() const;  // whose weapons they are: the player's own character
  virtual void AddSubscriptions(MyCharacter&) {}      // for further events of the character
  virtual void HandleOnWeaponUpdated(Weapon*) {}
  virtual void HandleOnSpareWeaponUpdated(Weapon*) {}
  Subscriptions mySubscriptions;
};

// Shakes its button when the character takes a weapon, and when he uses the one that the button stands for.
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

// The attack button. It shows the weapon of the character whom the player steers, which may be his mount.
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

// The button that fires while the player aims at a far place.
class WeaponAimSkillBtn : public WeaponFollower {
 public:
  COMPONENT(WeaponAimSkillBtn, WeaponFollower, myBulletUI, Optional, myStatusImage, myCDImage)

 private:
  void HandleOnWeaponUpdated(Weapon* weapon) override;
  Weak<WeaponSkillStatusImage> myStatusImage;
  Weak<CDImage> myCDImage;
  Weak<BulletUIMsg> myBulletUI;
};

// The button that throws the weapon in hand, or picks one up with an empty hand.
class ThrowBtn : public WeaponFollower {
 public:
  COMPONENT(ThrowBtn, WeaponFollower, myThrowObj, myPickObj)

 private:
  void HandleOnWeaponUpdated(Weapon* weapon) override;
  Weak<Node> myThrowObj, myPickObj;
};

// The base of widgets that show the icon of a weapon in its skin. A weapon takes the skin that its owner has chosen
// only after he has taken it up, so the icon may change a little later.
class WeaponPicture : public WeaponFollower {
 public:
  COMPONENT(WeaponPicture, WeaponFollower, myImage)

 protected:
  void ShowIcon(Weapon* weapon);  // null: no icon

 private:
  Weak<Picture> myImage;
  Subscriptions myFollowingLook;
};

// The icon on the attack button. Like the button, it shows the weapon of the character whom the player steers.
class WeaponIcon : public WeaponPicture {
 public:
  void Init() override;
  COMPONENT(WeaponIcon, WeaponPicture)

 private:
  Weak<MyCharacter> GetWeaponHolder() const override;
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

// Shows both weapons as turning models.
class WeaponModelHandler : public WeaponFollower {
 public:
  COMPONENT(WeaponModelHandler, WeaponFollower, myWeaponCamera, mySpareWeaponCamera)

 private:
  void HandleOnWeaponUpdated(Weapon* weapon) override;
  void HandleOnSpareWeaponUpdated(Weapon* weapon) override;
  Weak<ModelView> myWeaponCamera, mySpareWeaponCamera;
};
