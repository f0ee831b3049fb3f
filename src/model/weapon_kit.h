#pragma once
// What a kit does to the weapon that wears it.

#include <variant>

#include "model/weapon_info.h"

ENUM(WeaponKitParamType, ComboSkill, NormalSkill, SyringePoison, AimSkill, ShieldBrokenSkill, AutoAimType, BrokenSkill,
     ThrowCount, ArmedBrokenSkill, TakeoverBullet, AutoThrowByBullet, BulletType, EnemyCatchedAction, LastBulletSkillId,
     SyringeFullSkill, SyringeFullSpurtSkill, SyringeFullAction, SyringeSprayAttack, ThrowSkill, ThrowAngle,
     ThrowReturnBack, ThrowReturnSkill, ThrowInterval, ThrowOneAction)
ENUM(SkillParamType, StatusRate, TriggerStartTime, ChargeSkill)

using WeaponKitParam =
    std::variant<std::monostate, int32_t, bool, float, Text, ::AutoAimType, List<WeaponComboSkillInfo>>;
using SkillParam =
    std::variant<std::monostate, Map<int32_t, int32_t>, Map<int32_t, Map<int32_t, float>>, List<StepSkill>>;

struct WeaponKit {
  int32_t ClassId = 0, FitWeapon = 0;  // the class ids of the kit and of its weapon
  bool Unique = false;                 // a weapon takes one such kit
  PropMap Props;
  Map<WeaponKitParamType, WeaponKitParam> Params;
  Map<SkillParamType, SkillParam> SkillParams;
};
