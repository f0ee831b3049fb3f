#include "model/weapon_entities.h"

#include <cmath>

#include "core/enum_names.h"
#include "core/numbers.h"
#include "core/time_manager.h"
#include "model/formula.h"
#include "model/game_entity_manager.h"
#include "model/match_hooks.h"
#include "model/scene.h"
#include "model/weapon_actions.h"

// The weapon has come into the match. GameObject is the object that shows it, or null without a scene; PlayActions lets
// it go on with the actions that the record lists.
void WeaponEntity::Apply() {
  GameEntity::Apply();
  if (GameObject) GameObject->SetScale(Scale);
  PlayActions(*this);
  Formula::CALC_WEAPON_PROP(*this);
}

void WeaponEntity::SetScale(float scale) {
  if (std::abs(scale - Scale) < 0.00001f) return;
  Scale = scale;
  OnScaleUpdate();
}

// ---- kits

// Adds to the kit properties and parameters that are there, so UnloadKits comes first, and then CALC_WEAPON_PROP: this
// function calls that only for a weapon that has kit properties.
void WeaponEntity::LoadKits(const List<int32_t>& kits) {
  AddKitProp(WeaponInfo()->BaseKitPropDict);
  Kits.clear();
  KitSkillParamDict.clear();
  bool hasUnique = false;
  for (int32_t id : kits) {
    auto kit = MatchHooks::FindWeaponKit(id);
    if (!kit) continue;
    if (kit->FitWeapon != _ClassID) {
      LogUtils::Error("Unsupport Kit, Kit ID:{}, WeaponID:{}", id, _ClassID);
      continue;
    }
    if (kit->Unique && hasUnique) {
      LogUtils::Error("Unsupport Another Unique Kit, Kit ID:{}, WeaponID:{}", id, _ClassID);
      continue;
    }
    hasUnique |= kit->Unique;
    Kits.push_back(id);
    AddKitProp(kit->Props);
    SetKitParam(kit->Params);
    SetKitSkillParam(kit->SkillParams);
  }
  if (!KitPropDict.empty()) Formula::CALC_WEAPON_PROP(*this);
  OnKitLoaded();
}

void WeaponEntity::UnloadKits() {
  KitParamDict.clear();
  KitPropDict.clear();
  KitSkillParamDict.clear();
}

void WeaponEntity::AddKitProp(const PropMap& props) {
  for (auto& [type, value] : props) KitPropDict[type] += value;
}

void WeaponEntity::SetKitParam(const Map<WeaponKitParamType, WeaponKitParam>& params) {
  for (auto& [type, value] : params) KitParamDict[type] = value;
}

// A later kit replaces what an earlier one has set. Only the chances of statuses are put together.
void WeaponEntity::SetKitSkillParam(const Map<SkillParamType, SkillParam>& params) {
  for (auto& [type, value] : params) {
    if (type != SkillParamType::StatusRate) {
      KitSkillParamDict[type] = value;
      continue;
    }
    using Rates = Map<int32_t, int32_t>;  // the chance of each status
    auto& merged = KitSkillParamDict[type];
    if (!std::holds_alternative<Rates>(merged)) merged = Rates{Empty};
    auto& mergedRates = std::get<Rates>(merged);
    for (auto& [status, rate] : std::get<Rates>(value)) {
      if (auto* old = mergedRates.Find(status); old && *old != rate)
        LogUtils::Error("Merge SkillParam Conflict, key:{},{}", status, rate);
      mergedRates[status] = rate;  // Of two chances for one status the later one counts.
    }
  }
}

// ---- skills

// The skill that a kit gives, else that of the weapon's skin, else the weapon's own.
int32_t WeaponEntity::ChooseSkillId(WeaponKitParamType type, int32_t WeaponSkinInfo::* ofSkin,
                                    int32_t OwnInfo::* own) const {
  if (KitParamDict.contains(type)) return KitParam(type, 0);
  if (WeaponSkinId > 0 && WeaponSkinId != _ClassID) {
    auto* skin = GameEntityManager::GetInfo<WeaponSkinInfo>(WeaponSkinId).get();
    if (skin && skin->*ofSkin > 0) return skin->*ofSkin;
  }
  return (*WeaponInfo()).*own;
}

int32_t WeaponEntity::GetSkillId() const {
  return ChooseSkillId(WeaponKitParamType::NormalSkill, &WeaponSkinInfo::NormalSkillId, &OwnInfo::SkillId);
}
int32_t WeaponEntity::GetBrokenSkillId() const {
  return ChooseSkillId(WeaponKitParamType::BrokenSkill, &WeaponSkinInfo::BrokenSkillId, &OwnInfo::BrokenSkillId);
}
int32_t WeaponEntity::GetThrowSkillId() const {
  return KitParam(WeaponKitParamType::ThrowSkill, WeaponInfo()->ThrowInfo.SkillId);
}
int32_t WeaponEntity::ThrowReturnSkill() const {
  return KitParam(WeaponKitParamType::ThrowReturnSkill, WeaponInfo()->ThrowInfo.SkillId);
}

// ---- the kinds

// A kit can replace the type of bullets that the weapon's own settings name.
BulletCostType WeaponWithBulletEntity::BulletType() const {
  auto name = KitParam(WeaponKitParamType::BulletType, Text());
  if (name.IsAbsent()) return BulletInfo()->BulletType;
  auto type = ValueOf<BulletCostType>(name);
  if (!type) throw AccessError("no BulletCostType is called " + name);
  return *type;
}

// With somebody in its grip, it throws him and not itself.
int32_t WeaponCatchEntity::GetThrowSkillId() const {
  bool holds = ActionHandler && ActionHandler->IsCurrentActionType(MyActionType::WeaponCatchCharacter);
  return holds ? CatchInfo()->ThrowSkillId : WeaponEntity::GetThrowSkillId();
}

int32_t WeaponChargeEntity::CalcEnegy() const { return CalcEnegy(TimeManager::CalcTimeElapsed(EnegyUpdateTime())); }

// The weapon's energy so many seconds after it was `Enegy`. From empty to full it takes `recover` seconds.
int32_t WeaponChargeEntity::CalcEnegy(float seconds) const {
  auto info = ChargeInfo();
  float scale =
      Formula::GetFloatProp(Formula::MergeKitProp(PropDict, KitPropDict), PropType::WeaponEnegyRecoverTimeScale);
  float recover = std::max(0.1f, scale * info->EnegyRecoverTime), max = static_cast<float>(info->MaxEnegy);
  return static_cast<int32_t>(std::min(max, static_cast<float>(Enegy) + seconds * max / recover));
}

// DunDefence (盾, shield) is what kits and heroes add.
int32_t WeaponShieldEntity::CalcMaxQuality(const PropMap& props) const {
  return ShieldInfo()->ShieldQuality + Formula::GetProp(props, PropType::DunDefence);
}

// What the shield endures so many seconds after it was ShieldQuality. It mends by itself.
int32_t WeaponShieldEntity::CalcQuality(double seconds, const PropMap& props) const {
  double mended = seconds * ShieldInfo()->RepairSpeedPerSecond;
  return ClampTo<int32_t>(std::min<double>(ShieldQuality + mended, CalcMaxQuality(props)));
}

List<WeaponComboSkillInfo> WeaponComboEntity::GetComboInfoList() const {
  return KitParam(WeaponKitParamType::ComboSkill, ComboInfo()->ComboSkill);
}

// A full syringe has another skill than an empty one.
int32_t WeaponSyringeEntity::GetSkillId() const {
  auto full = ActionHandler ? ActionHandler->GetActionByType(MyActionType::WeaponSyringeFull) : nullptr;
  return full ? full.To<WeaponSyringeFullActionEntity>().SkillId : WeaponEntity::GetSkillId();
}
