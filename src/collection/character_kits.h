#pragma once
// Upgrades of a hero, as kits are for weapons. No screen offers them, so their table isn't loaded at the start; whoever
// needs it calls CharacterKitManager::Init().

#include "core/table.h"
#include "model/prop_dict.h"

ENUM(CharacterKitType, Prop, Basic, Weapon, Skill)
ENUM(CharacterKitApplyType, None, Basic, WeaponProp, Weapon, DefSkill, Skill)
enum class CharacterKitParamType : int32_t {};

struct CharacterKitInfo {
  int32_t ClassId = 0, CharacterId = 0;
  Text Name, Memo;
  CharacterKitType Type{};
  CharacterKitApplyType ApplyType{};
  List<int32_t> ApplyWeapons;
  PropMap Props;
  int32_t SkillMask = 0;
  Set<CharacterKitParamType> Params;  // those that the upgrade has; none of them has a value
  DESCRIBE(CharacterKitInfo, ClassId, CharacterId, Name, Memo, Type, ApplyType, ApplyWeapons, Props, SkillMask)
  OPTIONAL_COLUMNS(ApplyWeapons, Props)
  COLUMN_NAMES(ClassId = id, ApplyWeapons = weapons, Props = prop)
};

struct CharacterKitManager {
  static void Init();
  static Ptr<const CharacterKitInfo> GetInfo(int32_t id);  // null for an unknown id
};
