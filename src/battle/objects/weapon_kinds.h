#pragma once
// The kinds of weapons.

#include "battle/objects/weapon.h"

class MeshRenderer;
class MyWeaponAimInfo;
class MyWeaponBreakableInfo;
class MyWeaponCatchInfo;
class MyWeaponChargeInfo;
class MyWeaponComboInfo;
class MyWeaponCoverInfo;
class MyWeaponGunInfo;
class MyWeaponInfo;
class MyWeaponLinkInfo;
class MyWeaponShieldInfo;
class MyWeaponSyringeInfo;
class MyWeaponWithBulletInfo;

class WeaponNormal : public Weapon {
 public:
  Weak<MyWeaponInfo> myWeaponInfo;
  COMPONENT(WeaponNormal, Weapon, Optional, myWeaponInfo)
};

class WeaponCombo : public Weapon {
 public:
  Weak<MyWeaponComboInfo> myWeaponInfo;
  COMPONENT(WeaponCombo, Weapon, Optional, myWeaponInfo)
};

// A weapon whose skill costs energy, which comes back by itself.
class WeaponCharge : public Weapon {
 public:
  Event<WeaponCharge*> OnEnegyUpdate;
  Weak<MyWeaponChargeInfo> myChargeInfo;
  Ref<WeaponChargeEntity> myWeaponChargeEntity() const { return myEntity.As<WeaponChargeEntity>(); }
  void UpdateEnegy(int32_t enegy) override;
  bool IsInCd() const override;
  COMPONENT(WeaponCharge, Weapon, Optional, myChargeInfo)
};

class WeaponSyringe : public Weapon {
 public:
  Weak<MyWeaponSyringeInfo> mySyringeInfo;
  Ref<WeaponSyringeEntity> myWeaponSyringeEntity() const { return myEntity.As<WeaponSyringeEntity>(); }
  void Reset() override;
  COMPONENT(WeaponSyringe, Weapon, Optional, mySyringeInfo)
};

// A net that holds other weapons, or a character.
class WeaponCatch : public Weapon {
 public:
  Event<const List<Weak<Weapon>>&> OnCatchWeaponUpdate;
  Weak<MyWeaponCatchInfo> myWeaponInfo;
  List<Weak<Weapon>> myCatchWeaponList = Empty;
  Weak<MyCharacter> myCatchCharacter;
  void FireCatchWeaponUpdate() { OnCatchWeaponUpdate(myCatchWeaponList); }
  int32_t GetAttackSkill() const override;
  COMPONENT(WeaponCatch, Weapon, Optional, myWeaponInfo)

 private:
  void MyActionAgent_OnActionStart(Node* obj, BaseAction& action) override;
  void MyActionAgent_OnActionEnd(Node* obj, BaseAction& action, bool isBreak) override;
};

// ---- weapons with bullets. A full magazine counts as 10,000. The server counts the bullets. While a gun fires on,
// the client reckons by itself how many have left since it began, and returns to the server's count at the end.

class WeaponWithBullet : public Weapon {
 public:
  Event<> BulletChangedEvent;
  Weak<MyWeaponWithBulletInfo> myBulletInfo;
  Weak<Node> myHasBulletCharacterTriggerPrefab;
  Ref<WeaponWithBulletEntity> myWeaponWithBulletEntity() const { return myEntity.As<WeaponWithBulletEntity>(); }

  void SetBullet(int32_t clip, int32_t bullet) override;
  int32_t GetBullet() const;
  int32_t GetBulletCount() const;  // how many bullets are left in the magazine
  int32_t GetClip() const;
  virtual bool ShootOnSkillStart() const { return true; }
  virtual void StartShoot();
  virtual void EndShoot();
  void UpdateOwnerBulletParam();
  void UpdateBulletTrigger();
  void ShowOwnerLoaded();  // both

  void Created() override;
  void OnArmed(bool isPick) override;
  void OnArmEnd() override;
  void OnSkillStart(SkillAction& action) override;
  void OnSkillEnd(SkillAction& action, bool isBreak) override;
  bool HasSkillDown() const override;
  bool CanDoSkill() const override;
  int32_t GetAttackSkill() const override;
  Text GetAnimationPostfix() const override;
  void DoRemove(bool immediate) override;
  COMPONENT(WeaponWithBullet, Weapon, Optional, myBulletInfo, myHasBulletCharacterTriggerPrefab)

 private:
  EffectHandle myHasBulletCharacterTrigger;
  Weak<SkillAction> mySkillAction;
  bool myIsShooting = false;
  int64_t myStartShootingTime = 0;
  int32_t myStartBullet = 0;
};

class WeaponGun : public WeaponWithBullet {
 public:
  Weak<MyWeaponGunInfo> myGunInfo;
  Ref<WeaponGunEntity> myWeaponGunEntity() const { return myEntity.As<WeaponGunEntity>(); }
  COMPONENT(WeaponGun, WeaponWithBullet, Optional, myGunInfo)
};

// A gun that fires while its flying part stays out.
class WeaponLink : public WeaponWithBullet {
 public:
  Weak<MyWeaponLinkInfo> myLinkInfo;
  Ref<WeaponLinkEntity> myWeaponLinkEntity() const { return myEntity.As<WeaponLinkEntity>(); }
  bool ShootOnSkillStart() const override { return false; }
  COMPONENT(WeaponLink, WeaponWithBullet, Optional, myLinkInfo)

 private:
  void MyActionAgent_OnActionStart(Node* obj, BaseAction& action) override;
  void MyActionAgent_OnActionEnd(Node* obj, BaseAction& action, bool isBreak) override;
};

// A gun whose owner aims with a marker of its own.
class WeaponAim : public WeaponGun {
 public:
  Weak<MyWeaponAimInfo> myAimInfo;
  float myAimSpeed = 0, myAimAcceleration = 0, myAimMaxSpeed = 0, myCameraDistScale = 1.2f;
  Text myAnimStateName, myAnimParameter;  // state and parameter of its owner's animator while he aims
  Vector3 myWeaponPos, myWeaponRot, myWeaponScale{1, 1, 1};  // pose of the weapon while he aims
  Vector3 myStartPos, myAimPos;                              // from where and at which point he aims
  Ref<WeaponAimEntity> myWeaponAimEntity() const { return myEntity.As<WeaponAimEntity>(); }
  bool HasSkillDown() const override { return false; }
  virtual bool HasAimSkillDown() const;
  virtual bool HasAimSkillUp() const { return true; }
  float GetCD() const override;
  COMPONENT(WeaponAim, WeaponGun, myAimSpeed, myAimAcceleration, myAimMaxSpeed, myCameraDistScale, myAnimStateName,
            myAnimParameter, myWeaponPos, myWeaponRot, myWeaponScale, Optional, myAimInfo)
};

// Shows on a weapon's model the bullets that are left.
class WeaponBulletObject : public Component {
 public:
  void UpdateBullet();
  void Created() override;
  void Started() override;
  COMPONENT(WeaponBulletObject, Component, myBulletStartIndex, myBulletEndIndex, myBulletUpdateInterval,
            myShootBulletTrigger, Optional, myWeapon)

 private:
  void OnShoot();
  void OnShootEnd();
  Routine UpdateDurability();
  Weak<WeaponWithBullet> myWeapon;
  int32_t myBulletStartIndex = 0, myBulletEndIndex = 0;
  float myBulletUpdateInterval = 0.1f;
  Weak<Node> myShootBulletTrigger;
  List<Weak<Node>> myBulletList;
  RoutineSlot myRefresh;
};

// ---- weapons that take hits

class WeaponBreakable : public Weapon {
 public:
  Weak<MyWeaponBreakableInfo> myWeaponInfo;
  Weak<Node> myHpSliderPrefab, DamageTrigger;
  // When the quality falls below one of these values, the effect of the same index plays.
  List<int32_t> myQualityRange;
  List<Weak<Node>> myHPStatusTriggers;
  Ref<WeaponBreakableEntity> myWeaponBreakableEntity() const { return myEntity.As<WeaponBreakableEntity>(); }
  int32_t GetHp() const override;
  void SetHp(int32_t hp, ChangeHpType changeType) override;
  const PropMap& GetBattlePropDict() const override;
  Weak<Node> HpSliderPrefab() const override { return myHpSliderPrefab; }
  Weak<Node> GetDamageTrigger() const override { return DamageTrigger; }
  int32_t GetSourceFaction() const override;
  void DoRemove(bool immediate) override;
  COMPONENT(WeaponBreakable, Weapon, myHpSliderPrefab, DamageTrigger, myQualityRange, Optional, myWeaponInfo,
            myHPStatusTriggers)

 private:
  EffectHandle myPreStatusTrigger;
};

// A weapon under which its owner hides, such as a box.
class WeaponCover : public WeaponBreakable {
 public:
  Weak<MyWeaponCoverInfo> myWeaponCoverInfo;
  Ref<WeaponCoverEntity> myWeaponCoverEntity() const { return myEntity.As<WeaponCoverEntity>(); }
  int32_t GetAttackSkill() const override { return 0; }
  COMPONENT(WeaponCover, WeaponBreakable, Optional, myWeaponCoverInfo)
};

// A shield, which its skill raises. The server lowers its quality with each blow; how it grows back is reckoned here.
class WeaponShield : public Weapon {
 public:
  Weak<MyWeaponShieldInfo> myShieldInfo;
  Weak<Node> DamageEffect, BrokenEffect, ShieldEffect, ShieldFadeinTrigger, ShieldFadeoutTrigger;
  Weak<MeshRenderer> ShieldQualityStateRenderer;
  Color ShieldBrokenColor, ShieldStartColor, ShieldNextColor;
  Ref<WeaponShieldEntity> myShieldEntity() const { return myEntity.As<WeaponShieldEntity>(); }

  void OnBreakShield(int32_t quality, float cd);
  int32_t GetMaxShieldQuality() const;
  int32_t GetShieldQuality() const;
  void SetShieldQuality(int32_t quality);
  void SwitchShield();
  void UpdateShieldState();

  bool HasSkillDown() const override { return true; }
  bool ContinueAfterBreak() const override { return true; }
  void OnArmEnd() override;
  void OnSkillStart(SkillAction& action) override;
  void OnSkillEnd(SkillAction& action, bool isBreak) override;
  void DoStart() override;
  void EachFrame() override;
  COMPONENT(WeaponShield, Weapon, DamageEffect, BrokenEffect, ShieldEffect, ShieldFadeinTrigger, ShieldFadeoutTrigger,
            ShieldQualityStateRenderer, ShieldBrokenColor, Optional, myShieldInfo)

 private:
  double LastDamageTime = 0;
  int32_t myPreQuality = 0;
  EffectHandle myFadeinTrigger, myFadeoutTrigger;
};

// The ball of the ball mode. An arrow marks where it lies or will land, and the camera goes back while the player aims
// a kick.
class WeaponBall : public WeaponNormal {
 public:
  void ShowBallArrow(const Vector3& pos);
  void HideBallArrow();
  void StopAimCamera();
  void OnArmed(bool isPick) override;
  void OnSkillStart(SkillAction& action) override;
  void OnSkillEnd(SkillAction& action, bool isBreak) override;
  void DoStart() override;
  void DoRemove(bool immediate) override;
  void Destroyed() override;
  COMPONENT(WeaponBall, WeaponNormal, myBallArrowPrefab, myBallLandTrigger, myManualPickTrigger, myAutoPickTrigger)

 private:
  void BallActionStartHandler(Node* obj, BaseAction& action);
  void BallActionEndHandler(Node* obj, BaseAction& action, bool isBreak);
  void OnLandHandler(BaseAction& action);
  bool IsKick(SkillAction& action) const;
  void StopPulls();
  Routine DelayShowArrow(Vector3 pos);
  Routine DelayPullCamera();
  Routine TryRecoverCamera(float time);
  Weak<Node> myBallArrowPrefab, myBallArrow, myBallLandTrigger, myManualPickTrigger, myAutoPickTrigger;
  RoutineSlot myShowArrow;
  // A DelayPullCamera for each kick that is aimed, as the next one may begin while the last still waits.
  std::vector<RoutineSlot> myPulls;
};
