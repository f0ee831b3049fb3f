// The numbers of a fight: how much blows hurt and heal, and how fast, large and far all is (formula.h).
//
// Most properties are fixed point, with 10,000 for 1. GetProp gives them so, and GetFloatProp as a fraction. Where a
// map lacks a property, both give its default. `source` has the properties of who strikes, and `target` of who is
// struck.
//
// GetScaleByString gives the property that is named after a type and a suffix, as GunDamageScale for Gun and
// DamageScale. It is 1 where there is no such property.

#include <cmath>

#include "core/numbers.h"
#include "core/vector.h"
#include "model/aim_range_table.h"
#include "model/formula.h"

// ---- damage and healing

namespace {
// A fight's numbers grow with how much faster than normal the skill runs.
float DamageScaleBySpeed(const PropMap& source, SkillType type) {
  return (Formula::SKILL_SPEED(source, type) - 1) * Formula::GetFloatProp(source, PropType::DamageScaleBySpeed) + 1;
}
float SumOfAttack(int32_t attack, const PropMap& source) {
  return static_cast<float>(attack + Formula::GetProp(source, PropType::Attack));
}
}  // namespace

// The order of the factors matters: the server must get the same result to the last bit.
// `distDamp` is 1 in the middle of the area that is hit, and 0 at its rim.
int32_t Formula::ATTACK(int32_t attack, float distDamp, const PropMap& source, const PropMap& target, SkillType type) {
  float base = GetFloatProp(source, PropType::BaseAttackScale) +
               GetFloatProp(source, PropType::CenterRangeAttackScale) * distDamp;
  float raw = SumOfAttack(attack, source) * base;
  raw = raw * GetFloatProp(source, PropType::AttackScale) * GetFloatProp(source, PropType::AttackScaleScale);
  raw = raw * DamageScaleBySpeed(source, type);
  raw = raw * GetSkillDamageScale(source, type) - static_cast<float>(GetProp(target, PropType::Defence));
  raw = raw * ProtectPercent(GetFloatProp(target, PropType::Protection));
  return F2A(raw * GetFloatProp(target, PropType::TargetDamageScale));
}
// `attack` is what ATTACK gives. That has taken the target's properties into account already.
int32_t Formula::DAMAGE(int32_t attack, const PropMap&) { return std::max(0, attack); }
// The share of the damage that is left: each point of protection takes about 63 % of it.
float Formula::ProtectPercent(float protect) { return static_cast<float>(std::pow(0.3677, double{protect})); }
int32_t Formula::TO_DAMAGE_PERCENT(int32_t attack, const PropMap& target) {
  int32_t maxHp = GetProp(target, PropType::MaxHp);
  return maxHp == 0 ? 0 : Float2Int(static_cast<float>(std::max(0, attack)) / static_cast<float>(maxHp));
}
// Raises a value by the same factors as the damage that its `source` does.
int32_t Formula::CALC_VALUE_BASE_ON_ATTACK(int32_t value, const PropMap& source) {
  return ClampTo<int32_t>(static_cast<float>(value) * GetFloatProp(source, PropType::BaseAttackScale) *
                          GetFloatProp(source, PropType::AttackScale) *
                          GetFloatProp(source, PropType::AttackScaleScale));
}
// How much health a blow that heals gives back. `attack` is the skill's own strength, as in ATTACK.
int32_t Formula::CURE(int32_t attack, const PropMap& source, SkillType type) {
  float raw = SumOfAttack(attack, source) * GetFloatProp(source, PropType::BaseAttackScale) *
              GetFloatProp(source, PropType::AttackScale) * GetFloatProp(source, PropType::AttackScaleScale);
  return ClampTo<int32_t>(raw * DamageScaleBySpeed(source, type) * GetSkillDamageScale(source, type) *
                          GetFloatProp(source, PropType::CureScale));
}
int32_t Formula::SHIELD_DAMAGE(int32_t damage, const PropMap& source, DamageType type) {
  // The property tells by how much a shield is hurt less than others; 10,000 spares it all damage.
  int32_t lacks = GetDamageTypePropByString(source, type, PropExt::ShieldDamageScale);
  float scale = std::max(0.f, Int2Float(FLOAT_SCALE - lacks));
  return ClampTo<int32_t>(std::max(0.f, static_cast<float>(damage) * scale));
}
int32_t Formula::DAMAGE_SCALE_BY_SYRINGE_CAPACITY(int32_t capacityScale) { return capacityScale; }

// ---- speeds, times, sizes and distances

int32_t Formula::SPEED(const PropMap& props) {
  float speed = static_cast<float>(GetProp(props, PropType::Speed)) * GetFloatProp(props, PropType::SpeedScale);
  return std::max(GetProp(props, PropType::MinSpeed), ClampTo<int32_t>(speed));
}
float Formula::SKILL_SPEED(const PropMap& props, SkillType type) {
  if (type == SkillType::Status) return 1;  // Nothing makes the effect of a status faster or slower.
  float speed = 1 / GetFloatProp(props, PropType::SkillActionTimeScale) *
                GetFloatProp(props, PropType::SkillSpeedScale) * GetSkillSpeedScale(props, type);
  return std::max(GetFloatProp(props, PropType::MinSkillSpeed), speed);
}
float Formula::GetSkillSpeedScale(const PropMap& props, SkillType type) {
  return GetScaleByString(props, type, PropExt::SpeedScale);
}
float Formula::GetSkillDamageScale(const PropMap& props, SkillType type) {
  return GetScaleByString(props, type, PropExt::DamageScale);
}
float Formula::GetSkillScale(const PropMap& props, SkillType type) {
  return GetScaleByString(props, type, PropExt::SkillScale);
}
float Formula::SKILL_SCALE(const PropMap& props, SkillType type) { return GetSkillScale(props, type); }
float Formula::GetSkillRangeScale(const PropMap& props, SkillType type) {
  return GetScaleByString(props, type, PropExt::RangeScale);
}
float Formula::GetChangeHpScale(const PropMap& props, ChangeHpType type) {
  return GetChangeHpTypePropByString(props, type, PropExt::Scale);
}
float Formula::CD(const PropMap& props, float cd) { return GetFloatProp(props, PropType::CdScale) * cd; }
float Formula::CATCH_CD(const PropMap& props) { return GetFloatProp(props, PropType::CatchCd); }
float Formula::CATCH_RANGE_SCALE(const PropMap& props) { return GetFloatProp(props, PropType::CatchRangeScale); }
float Formula::PICK_RANGE_SCALE(const PropMap& props) { return GetFloatProp(props, PropType::PickRangeScale); }
float Formula::GUN_DISTANCE_SCALE(const PropMap& props) { return GetFloatProp(props, PropType::GunDistanceScale); }
// Bullets fly at three quarters of the speed that the tables name.
float Formula::GUN_FLY_SPEED_SCALE(const PropMap& props) {
  return GetFloatProp(props, PropType::GunFlySpeedScale) * 0.75f;
}
float Formula::GUN_BULLET_SIZE_SCALE(const PropMap& props) { return GetFloatProp(props, PropType::GunBulletSizeScale); }
float Formula::COUNT_DOWN_SCALE(const PropMap& props) { return GetFloatProp(props, PropType::CountDownScale); }
float Formula::COUNT_DOWN_CRAZY_SCALE(const PropMap& props) {
  return GetFloatProp(props, PropType::CountdownCrazyScale) - 1;
}
float Formula::WEAPON_SCALE(const PropMap& props, SkillType type) {
  return GetFloatProp(props, PropType::WeaponScale) * GetScaleByString(props, type, PropExt::Scale);
}
float Formula::THROW_DIST(const PropMap& props, float dist) {
  return GetFloatProp(props, PropType::ThrowDistScale) * dist;
}
float Formula::MAX_AIM_DIST(const PropMap& props, float maxAimDist) {
  return GetFloatProp(props, PropType::AimMaxDistScale) * maxAimDist;
}
float Formula::THROW_SPEED(const PropMap& props, float speed) {
  return GetFloatProp(props, PropType::ThrowSpeedScale) * speed;
}
float Formula::THROW_WEAPON_SCALE(const PropMap& props, float scale) {
  return GetFloatProp(props, PropType::ThrowWeaponSizeScale) * scale;
}
int32_t Formula::THROW_REBOUND_COUNT(const PropMap& props) { return GetProp(props, PropType::ThrowReboundCount); }
int32_t Formula::ADDITION_COUNT_DOWN(const PropMap& props) {
  return ClampTo<int32_t>(GetFloatProp(props, PropType::AddictionCountDown));
}
bool Formula::PENETRATE(const PropMap& props, bool penetrate) {
  return penetrate || GetProp(props, PropType::Penetrate) > 0;
}
Vector3 Formula::SKILL_ATTACK_RANGE_SCALE(const PropMap& props) {
  return {GetFloatProp(props, PropType::AttackRangeScaleX), 1, GetFloatProp(props, PropType::AttackRangeScaleZ)};
}

// ---- magazines and charged skills

int32_t Formula::MAX_BULLET(int32_t maxBullet, const PropMap& props) {
  float bullets = static_cast<float>(maxBullet + GetProp(props, PropType::GunBulletCount));
  return ClampTo<int32_t>(bullets * GetFloatProp(props, PropType::GunBulletCountScale));
}
// Returns how full the magazine is after `bullet` shots, in fixed point, not what they cost.
int32_t Formula::BULLET_COST(int32_t bullet, int32_t curBullet, int32_t maxBullet, const PropMap& props) {
  return CLIP_COST(bullet, curBullet, MAX_BULLET(maxBullet, props));
}
// Returns what is left of `curClip` when `clip` pieces are gone. 10,000 are a full stock of `maxClip` pieces.
int32_t Formula::CLIP_COST(int32_t clip, int32_t curClip, int32_t maxClip) {
  if (maxClip < 1) return 0;
  int32_t cost = Float2Int(static_cast<float>(clip) / static_cast<float>(maxClip));
  int32_t left = std::max(0, curClip - cost);
  return left < FLOAT_SCALE / maxClip ? 0 : left;  // what is less than a bullet counts as nothing
}
// With the property DamageScaleByBulletSpeedScale, bullets that are faster than usual also hurt more.
void Formula::GUN_ATTACK_SCALE_BY_BULLET_SPEED_SCALE(PropMap& props) {
  int32_t faster = std::max(0, GetProp(props, PropType::GunFlySpeedScale) - FLOAT_SCALE);
  float more = static_cast<float>(faster) * GetFloatProp(props, PropType::DamageScaleByBulletSpeedScale);
  props[PropType::AttackScaleScale] = ClampTo<int32_t>(more) + GetProp(props, PropType::AttackScaleScale);
}
// The properties of a skill that was charged: it gets as large a part of `add` as it was charged, from 0 to 1.
PropMap Formula::CHARGE_SKILL_PROP(const PropMap& source, const PropMap& add, float chargePercent) {
  PropMap result = source;
  for (auto& [key, value] : add)
    result[key] = GetProp(result, key) + ClampTo<int32_t>(static_cast<float>(value) * chargePercent);
  return result;
}

// ---- anger. The SourceAngerScale of whoever is struck tells how much of it others gain by him.

int32_t Formula::GetDamageAnger(int32_t damage, const PropMap& props) {
  return std::max(0, ClampTo<int32_t>(static_cast<float>(damage) * GetFloatProp(props, PropType::DamageAnger)));
}
// The attacker's own factors, which `props` has, are taken out of the damage, so that strong attackers don't gain more
// anger.
int32_t Formula::GetAttackAnger(int32_t damage, const PropMap& target, const PropMap& props) {
  float scale = GetFloatProp(props, PropType::AttackScale) * GetFloatProp(props, PropType::BaseAttackScale);
  if (scale == 0) return 0;
  float anger = static_cast<float>(damage) / scale * GetFloatProp(props, PropType::AttackAnger) *
                GetFloatProp(props, PropType::AngerScale) * GetFloatProp(target, PropType::SourceAngerScale);
  return std::max(0, ClampTo<int32_t>(anger));
}
int32_t Formula::GetKillAnger(const PropMap& props, const PropMap& target) {
  return ClampTo<int32_t>(static_cast<float>(GetProp(props, PropType::KillAnger)) *
                          GetFloatProp(props, PropType::AngerScale) * GetFloatProp(target, PropType::SourceAngerScale));
}
int32_t Formula::GetDieAnger(const PropMap& props) {
  return ClampTo<int32_t>(static_cast<float>(GetProp(props, PropType::DieAnger)) *
                          GetFloatProp(props, PropType::AngerScale));
}

// ---- the reach of aimed skills

namespace {
float ScaledBy(float value, const PropMap& props, const List<PropType>& scales) {
  for (auto scale : scales) value *= Formula::GetFloatProp(props, scale);
  return value;
}
// Kits tell what they add to a factor, not the factor itself.
float RaisedBy(float value, const PropMap& kitProps, const List<PropType>& scales) {
  for (auto scale : scales) value += Formula::GetOriFloatProp(kitProps, scale);
  return value;
}
}  // namespace

Formula::AttackRange Formula::GetControlAttackRange(int32_t skillId, const PropMap& props) {
  auto info = ControlPropManager::GetControlProp(skillId);
  if (!info) return {};
  return {ScaledBy(Int2Float(info->Radius), props, info->RadiusScale),
          ScaledBy(Int2Float(info->MinRange), props, info->MinRangeScale),
          ScaledBy(Int2Float(info->MaxRange), props, info->MaxRangeScale)};
}
// By what factors all properties together change the nearest and the farthest distance at which the skill can be aimed.
// Both are 1 if the table has no row for the skill.
Formula::DistScale Formula::GetControlDistScale(int32_t skillId, const PropMap& props) {
  auto info = ControlPropManager::GetControlProp(skillId);
  if (!info) return {};
  return {ScaledBy(1, props, info->MinRangeScale), ScaledBy(1, props, info->MaxRangeScale)};
}
// The same for the kits of a weapon alone.
Formula::DistScale Formula::GetControlWeaponKitDistScale(int32_t skillId, const PropMap& kitProps) {
  auto info = ControlPropManager::GetControlProp(skillId);
  if (!info) return {};
  return {RaisedBy(1, kitProps, info->MinRangeScale), RaisedBy(1, kitProps, info->MaxRangeScale)};
}
