#pragma once
// The values that screens show of weapons, such as damage and range. They have tables of their own, and matches never
// read them.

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
  bool Float = false;    // The value has decimals: 10000 is shown as 1.
  bool Percent = false;  // 10000 is shown as 100%.
  // What a kit adds to this value is added as it is, and isn't a share of the weapon's own value.
  bool IsScale = false;
  Text Unit;              // stands behind the number
  bool Inverse = false;   // less is better
  bool IsAttack = false;  // A kit that raises "Attack" raises all values which have this.
  DESCRIBE(ViewPropCfgInfo, PropType, Name, Float, Percent, IsScale, Unit, Inverse, IsAttack)
  OPTIONAL_COLUMNS(Unit)
};

struct ViewPropCfgManager {
  static void Init();
  static Ptr<const ViewPropCfgInfo> GetInfo(ViewPropType propType);
  static Text GetText(ViewPropType propType, int32_t val);  // the plain number when the type has no row
  static Text GetPercentText(int32_t val);
  static inline List<ViewPropType> PropTypeList;     // all, in the order in which they are shown
  static inline List<ViewPropType> AttackPropTypes;  // those with IsAttack
};

// The values of one weapon.
struct ViewPropsInfo {
  int32_t ClassId = 0;  // the weapon; or a number by which a kit names values that replace the weapon's own
  ViewPropMap PropDict = Empty;
  DESCRIBE(ViewPropsInfo, ClassId)
  COLUMN_NAMES(ClassId = id)
};

struct ViewPropsManager {
  static void Init();
  static Ptr<const ViewPropsInfo> GetInfo(int32_t classId);  // null for an unknown id
};
