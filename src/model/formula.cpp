#include "model/formula.h"

#include <cmath>

#include "core/config_steps.h"
#include "core/enum_names.h"
#include "core/numbers.h"
#include "model/level_tables.h"

float Formula::Int2Float(int32_t i) { return static_cast<float>(i) / FLOAT_SCALE; }
int32_t Formula::Float2Int(float f) { return ClampTo<int32_t>(f * FLOAT_SCALE); }
int32_t Formula::F2A(float f) {
  int32_t n = ClampTo<int32_t>(f);
  return f - static_cast<float>(n) > 0.99f ? n + 1 : n;
}
bool Formula::Int2Bool(int32_t i) { return i > 0; }
int32_t Formula::Bool2Int(bool b) { return b ? 1 : -1; }

// What holds where no table gives the property. Shares and speeds are fixed point: 10,000 stands for 1.
int32_t Formula::GetDefaultProp(PropType type) {
  switch (type) {
    case PropType::MaxHp:
      return 3000;
    case PropType::TurnSpeed:
      return 1200;
    case PropType::Speed:
      return 20000;
    case PropType::CatchCd:
      return 10000;
    case PropType::KillAnger:
      return 1500;
    case PropType::DieAnger:
      return 1000;
    case PropType::AttackAnger:
      return 8333;
    case PropType::DamageAnger:
      return 3333;
    case PropType::MaxAnger:
      return 10000;
    case PropType::MinSpeed:
      return 2000;
    case PropType::MaxEnegy:
      return 10000;
    case PropType::EnegyRecoverSpd:
      return 1000;
    case PropType::RushSpeed:
      return 30000;
    case PropType::MinSkillSpeed:
      return 2000;
    case PropType::BagCapacity:
      return 8;
    case PropType::ThrowSpeedScale:
      return 7500;
    default:
      return IsScaleProp(type) ? FLOAT_SCALE : 0;
  }
}
// Factors have the numbers from 100 on, and are 1 where nobody gives them.
bool Formula::IsScaleProp(PropType type) { return static_cast<int32_t>(type) > 99; }

int32_t Formula::GetProp(const PropMap& props, PropType key) {
  auto* value = props.Find(key);
  return value ? *value : GetDefaultProp(key);
}
float Formula::GetFloatProp(const PropMap& props, PropType key) { return Int2Float(GetProp(props, key)); }
bool Formula::GetBoolProp(const PropMap& props, PropType key) { return Int2Bool(GetProp(props, key)); }
int32_t Formula::GetOriProp(const PropMap& props, PropType key) { return props.Get(key, 0); }
float Formula::GetOriFloatProp(const PropMap& props, PropType key) { return Int2Float(GetOriProp(props, key)); }

namespace {
// What `sum` doesn't have yet counts from its default.
void AddTo(PropMap& sum, const PropMap& props) {
  for (auto& [key, value] : props) sum[key] = Formula::GetProp(sum, key) + value;
}
}  // namespace

PropMap Formula::MergeProp(const PropMap& source, const PropMap& target) {
  PropMap sum = source.IsAbsent() ? PropMap(Empty) : source;
  AddTo(sum, target);
  return sum;
}
PropMap Formula::MergeKitProp(const PropMap& source, const PropMap& target) { return MergeProp(source, target); }
void Formula::AddProp(PropLayers& character, const PropMap& props) { AddTo(character.PropDict, props); }
void Formula::ReplaceProp(PropLayers& character, const PropMap& props) {
  for (auto& [key, value] : props) character.PropDict[key] = value;
}

// The size that stacked additions give in all. The first stretch of their sum counts in full, each further one of the
// same length by a constant factor less than the one before. `config` names the length and the factor.
static int32_t AttenuatedScale(int32_t total, const PropMap& config) {
  float stretch = static_cast<float>(Formula::GetProp(config, PropType::AttenuationScaleBase));
  float factor = Formula::GetFloatProp(config, PropType::Attenuation);
  float sign = total >= 0 ? 1.f : -1.f;
  float count = stretch == 0 ? 0 : sign * (static_cast<float>(total) / stretch);  // how many stretches there are
  int32_t scale = ClampTo<int32_t>(sign * stretch * std::min(count, 1.f));
  if (count <= 1) return scale;
  float power = static_cast<float>(std::pow(double{factor}, double{count - 1}));
  // the sum of a geometric series
  float more = factor == 1 ? count - 1 : factor * (1 - power) / (1 - factor);
  return scale + ClampTo<int32_t>(sign * stretch * more);
}

// `props` are the additions that running actions give: first by their type of level, then by the action's cookie. Those
// of one type are added up, and the size that they give together is attenuated.
void Formula::AddAdditionAttenuationProp(PropLayers& character, const Map<Text, Map<int32_t, PropMap>>& props) {
  for (auto& [levelType, group] : props) {
    PropMap sum = Empty;
    for (auto& [cookie, addition] : group)
      for (auto& [key, value] : addition) sum[key] += value;
    if (auto* total = sum.Find(PropType::AttenuationScale)) {
      // The table's lowest level names the length and the factor for all. Without a table the size doesn't change.
      auto config = NumericalManager::GetLevelProp(0, fmt::format("_{}", levelType));
      int32_t scale = AttenuatedScale(*total, config ? *config : PropMap());
      sum[PropType::Scale] += scale;
    }
    AddProp(character, sum);
  }
}

// What a status changes, when the one who gives it has properties that amplify his statuses.
PropMap Formula::GetStatusProp(const PropMap& props, const PropMap& sourceProps) {
  static constexpr std::pair<PropType, PropType> kAmplified[] = {
      // each factor, with what it amplifies
      {PropType::BuffSkillSpeedScale, PropType::SkillSpeedScale},
      {PropType::BuffSpeedScale, PropType::SpeedScale},
      {PropType::BuffSourceAngerScale, PropType::SourceAngerScale},
      {PropType::BuffTargetDamageScale, PropType::TargetDamageScale},
      {PropType::BuffMaxHP, PropType::MaxHp},
  };
  PropMap result = props.IsAbsent() ? PropMap(Empty) : props;
  for (auto [buff, prop] : kAmplified) {
    if (!sourceProps.contains(buff)) continue;
    float value = static_cast<float>(GetOriProp(result, prop)) * GetFloatProp(sourceProps, buff);
    // Health is counted in whole points, and a point shouldn't be lost by a rounding error. The others are fixed point.
    result[prop] = prop == PropType::MaxHp ? F2A(value) : ClampTo<int32_t>(value);
  }
  return result;
}

// How many seconds a status lasts on a target with these properties, if `time` is its plain duration. `stunWeakFactor`
// only counts for stuns and knock-downs.
float Formula::GetTime(const PropMap& props, MyActionType actionType, float time, float stunWeakFactor) {
  if (CanEffectByStunWeakFactor(actionType)) time *= stunWeakFactor;
  switch (actionType) {
    case MyActionType::Stun:
      return time * GetFloatProp(props, PropType::BuffStunTimeScale);
    case MyActionType::Poison:
      return time * GetFloatProp(props, PropType::BuffPoisonTimeScale);
    case MyActionType::CoveredByBubble:
      return time * GetFloatProp(props, PropType::BuffBubbleCoverTimeScale);
    case MyActionType::Flat:
      return time + GetFloatProp(props, PropType::FlatDuration);
    case MyActionType::FreezeSpeed:
      return time * GetFloatProp(props, PropType::BuffFreezeSpeedTimeScale);
    case MyActionType::Bloodlust:
      return time * GetFloatProp(props, PropType::BuffBloodlustTimeScale);
    case MyActionType::BuffStatus:
      return time * GetFloatProp(props, PropType::BuffStatusTimeScale);
    case MyActionType::WeaponCatchCharacter:
    case MyActionType::WeaponCatchOther:
      return time * GetFloatProp(props, PropType::WeaponCatchTimeScale);
    case MyActionType::WeaponTimeBoom:
      return time * GetFloatProp(props, PropType::CountDownScale);
    default:
      return time;
  }
}
bool Formula::CanEffectByStunWeakFactor(MyActionType actionType) {
  return actionType == MyActionType::Stun || actionType == MyActionType::Knockdown ||
         actionType == MyActionType::KnockFloat;
}
bool Formula::CanChangeStunWeakFactor(MyActionType actionType) {
  return actionType == MyActionType::Stun || actionType == MyActionType::Catched;
}

// ---- properties by the names of types

namespace {
// The type and the suffix in one number, as there are fewer than 1024 suffixes.
template <class E>
int32_t TypeKey(E type, PropExt ext) {
  return static_cast<int32_t>(type) * 1024 + static_cast<int32_t>(ext);
}
template <class E>
Map<int32_t, PropType>& PropsOf() {
  static Map<int32_t, PropType> props;
  return props;
}
// For each type and suffix, such as Gun and DamageScale, the property that is called GunDamageScale.
template <class E>
void FindPropsOf() {
  auto& props = PropsOf<E>();
  for (auto& [name, type] : EnumNames::Of(EnumList(E())).Entries()) {
    for (auto& [suffix, ext] : EnumNames::Of(EnumList(PropExt())).Entries())
      if (auto prop = Formula::TryParsePropType(std::string(name).append(suffix)))
        props[TypeKey(static_cast<E>(type), static_cast<PropExt>(ext))] = *prop;
  }
}
template <class E>
std::optional<PropType> PropOf(E type, PropExt ext) {
  auto* prop = PropsOf<E>().Find(TypeKey(type, ext));
  return prop ? std::optional(*prop) : std::nullopt;
}
}  // namespace

CONFIG_STEP(Formula)  // lets the start of the program call its Init
void Formula::Init() {
  FindPropsOf<SkillType>();
  FindPropsOf<DamageType>();
  FindPropsOf<ChangeHpType>();
}
std::optional<PropType> Formula::TryParsePropType(std::string_view name) { return ValueOf<PropType>(name); }
std::optional<PropType> Formula::SkillType2PropType(SkillType type, PropExt ext) { return PropOf(type, ext); }
std::optional<PropType> Formula::DamageType2PropType(DamageType type, PropExt ext) { return PropOf(type, ext); }
std::optional<PropType> Formula::ChangeHpType2PropType(ChangeHpType type, PropExt ext) { return PropOf(type, ext); }
float Formula::GetScaleByString(const PropMap& props, SkillType type, PropExt ext) {
  auto prop = SkillType2PropType(type, ext);
  return prop ? GetFloatProp(props, *prop) : 1;
}
int32_t Formula::GetDamageTypePropByString(const PropMap& props, DamageType type, PropExt ext) {
  auto prop = DamageType2PropType(type, ext);
  return prop ? GetProp(props, *prop) : 0;
}
float Formula::GetChangeHpTypePropByString(const PropMap& props, ChangeHpType type, PropExt ext) {
  auto prop = ChangeHpType2PropType(type, ext);
  return prop ? GetFloatProp(props, *prop) : 1;
}
