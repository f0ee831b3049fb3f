/*
 * Names the kinds of health change, damage and skill, the endings that turn such a name into a
 * property's name, and the properties themselves. PropType keys the PropMap of prop_dict.h, so its
 * values index every layer of a character's properties, and maps with the same key travel in
 * messages such as PassiveBuffMsg and DamageRequest. Since names are looked up as text, a renamed
 * value breaks its tables and formulas without any compile error here.
 */
#pragma once
// The properties that rule a fight. Tables name the values as they stand here, and formulas put names
// together from their parts.

#include "core/describe.h"

// None comes first and so is 0, which is what a field declared with {} starts with, as in HitMsg;
// PropType has no None, and its 0 is MaxHp. A property name is a kind plus a PropExt: Gun and
// DamageScale give GunDamageScale, which is 702, two after MeleeDamageScale = 700. Not each pair
// exists: there is a ThrowRangeScale but no ThrowScale. A value inserted in the middle shifts
// those behind it up to the next explicit number, here 100, 500, 600, 650 or 700.
ENUM(ChangeHpType, None, HPItem, HpTransfer)
ENUM(DamageType, None, Fire, Ice, Poison, Electric, TenFire)
ENUM(SkillType, None, Melee, Explosion, Gun, Throw, Fist, Status, Character, WeaponPart, KongJuBox, CountDown, SubSkill,
     WeaponHook)
// What is put behind the name of a skill, damage or health change to name its property.
ENUM(PropExt, Scale, SpeedScale, DamageScale, SkillScale, ShieldDamageScale, RangeScale)
ENUM(PropType, MaxHp, Attack, Protection, Defence, TurnSpeed, Speed, CatchCd, KillAnger, DieAnger, AttackAnger,
     DamageAnger, MaxAnger, Penetrate, Acceleration, Deceleration, AutoAimAngle, AutoThrowAimAngle, MinSpeed, MaxEnegy,
     EnegyRecoverSpd, RushSpeed, RushAcc, RushDec, HPAdditionScale, WeaponChargeAdditionSpeed, SyringeCureRate,
     DunDefence, AttackBuffStatusRate, AddtionBullet, AddictionCountDown, DunAttackBack, DunBrokenDamageRate,
     SubSkillRotRangeScale, SubSkillCastCountScale, DamageScaleBySpeed, PenetrateCount, GunBulletCount, BuffMaxHP,
     AttenuationScale, AttenuationScaleBase, Attenuation, BowBullet, FlatDuration, DetonateExplosionScale,
     CoverAdditionMoveSpeed, DeadlyHpPercent, DamageAttackRate, ArmedBrokenSkillRate, DamageScaleByBulletSpeedScale,
     FireShieldDamageScale, MinSkillSpeed, CenterRangeAttackScale, GunLastBulletAttackScale, OnceAdditionBullet,
     BowAdditionBullet, BagCapacity, ThrowReboundCount, Scale = 100, AttackScale, SpeedScale, HeadScale,
     SkillSpeedScale, CdScale, ThrowDistScale, CatchRangeScale, PickRangeScale, GunBulletCountScale, GunDistanceScale,
     GunFlySpeedScale, GunBulletSizeScale, GunBulletColScale, ThrowWeaponSizeScale, WeaponScale, WeaponPartScale,
     AutoAimScale, DistanceScale, BuffSpeedScale, BuffMaxHPScale, BuffDamageScale, BuffStunTimeScale, HPItemScale,
     SwimSpeedScale, CountdownCrazyScale, JumpDistanceScale, KongJuBoxDurationScale, WeaponChargeTimeScale,
     BuffFreezeSpeedTimeScale, BuffBubbleCoverTimeScale, CureScale, DurationScale, BuffPoisonTimeScale,
     BuffBloodlustTimeScale, SkillChargeTimeScale, AngerScale, AttackScaleScale, CountDownScale, AimDistScale,
     DunDefenceScale, CoverDefenceScale, HpToProtectScale, SkillActionTimeScale, BaseAttackScale, ExplosionSkillScale,
     BowChargeSpeedScale, WeaponEnegyRecoverTimeScale, BuffSkillSpeedScale, SourceAngerScale, TargetDamageScale,
     BuffSourceAngerScale, BuffTargetDamageScale, AttackRangeScaleX, AttackRangeScaleZ, AimMaxDistScale,
     BuffStatusTimeScale, EntityDestroyTimeScale, KongJuBoxSkillScale, WeaponCatchTimeScale, WeaponHookScale,
     MeleeSpeedScale = 500, ExplosionSpeedScale, GunSpeedScale, ThrowSpeedScale, FistSpeedScale, WeaponPartSpeedScale,
     WeaponHookSpeedScale, MeleeScale = 600, ExplosionScale, GunScale, ThrowRangeScale = 650, FistRangeScale,
     WeaponPartRangeScale, WeaponHookRangeScale, MeleeDamageScale = 700, ExplosionDamageScale, GunDamageScale,
     ThrowDamageScale, FistDamageScale, ExplodeDamageScale, CharacterDamageScale, WeaponPartDamageScale,
     WeaponHookDamageScale)
