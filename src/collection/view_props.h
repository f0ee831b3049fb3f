#pragma once
// The values that screens show of weapons. Matches never read them.

#include "core/table.h"

ENUM(ViewPropType, Attack, Damage, DamageCharge, ChargeTime, Cure, Shield, AttackInterval, DamageInterval, Range,
     ChargeRange, ActionTime, MoveDist, BulletSpd, BulletDist, BulletCount, Clip, CD, Duration, Delay, StunDuration,
     BigEffect, MaxHp, EnegyRecoverTime, FlatDuration, IceDuartion, IceEffect, SmallEffect, BubbleDuration, ItemHpScale,
     AdditionBullet, FreezeRate, SelfCure, AttackBack, RandomCountdown, StunRate, WeaponMoveSpd, PenCount, ThrowDist,
     ThrowSpd, ThrowDamage, FireResistance, AttackSpeed, RangeWidth, BulletSize, ComboBullet, RangeLength, PartFlySpeed,
     ThrowRebound)
using ViewPropMap = Map<ViewPropType, int32_t>;

struct ViewPropCfgInfo {
  ViewPropType PropType{};
  Text Name;
  bool Float = false, Percent = false;  // of both, 10000 is 1
  bool IsScale = false;
  Text Unit;
  bool Inverse = false;   // less is better
  bool IsAttack = false;  // one of those that a kit's Attack stands for
  DESCRIBE(ViewPropCfgInfo, PropType, Name, Float, Percent, IsScale, Unit, Inverse, IsAttack)
  OPTIONAL_COLUMNS(Unit)
};

struct ViewPropCfgManager {
  static void Init();
  static Ptr<const ViewPropCfgInfo> GetInfo(ViewPropType propType);
  static Text GetText(ViewPropType propType, int32_t val);  // of a type without a row, the plain number
  static Text GetPercentText(int32_t val);
  static inline List<ViewPropType> PropTypeList, AttackPropTypes;  // in the order in which they are shown
};

struct ViewPropsInfo {
  int32_t ClassId = 0;  // of a weapon, or of a set that a kit puts in its place
  ViewPropMap PropDict = Empty;
  DESCRIBE(ViewPropsInfo, ClassId)
  COLUMN_NAMES(ClassId = id)
};

struct ViewPropsManager {
  static void Init();
  static Ptr<const ViewPropsInfo> GetInfo(int32_t classId);
};
