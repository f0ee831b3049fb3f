#pragma once
// Kits that change the weapon which wears them; each is a collection item of the same id. With them, how they are
// composed, and the skins of weapons.

#include "collection/collection_manager.h"
#include "collection/view_props.h"
#include "model/weapon_kit.h"

struct Player;

// One shown value that follows a property of the kit.
struct ViewPropInfo {
  ::PropType PropType{};
  ViewPropType Type{};
  float Factor = 0;
  DESCRIBE(ViewPropInfo, PropType, Type, Factor)
};

struct WeaponKitInfo : CollectionPartInfo, WeaponKit {
  int32_t EffectTrigger = 0;
  Text Desc, ViewPropStr;         // keys: of a written description, and of a line among the weapon's values
  int32_t ViewPropReplaceId = 0;  // the shown values that take the place of the weapon's own
  List<ViewPropInfo> ViewProps;
  DESCRIBE(WeaponKitInfo, ClassId, FitWeapon, Unique, Props, EffectTrigger, Desc, ViewPropStr, ViewPropReplaceId,
           ViewProps)
  OPTIONAL_COLUMNS(Props, EffectTrigger, Desc, ViewPropStr, ViewPropReplaceId, ViewProps)
  COLUMN_NAMES(ClassId = id, FitWeapon = weapon, Props = prop, EffectTrigger = effect)

  Text PropDesc;  // the cells of its properties and parameters as they are written

  Text GetDesc() const override;
  CollectionQuality Quality() const { return CollectionInfo ? CollectionInfo->Quality : CollectionQuality::None; }
  Ptr<const ViewPropMap> GetReplaceViewProps() const;
  Map<ViewPropType, float> CalcAdditionViewProps(const ViewPropMap& baseProps) const;

 private:
  float CalcViewPropValue(const ViewPropMap& baseProps, PropType propType, ViewPropType viewType, float factor) const;
};

struct WeaponKitManager {
  static void Init();
  static Ptr<const WeaponKitInfo> GetInfo(int32_t id);
  static Ptr<const WeaponKitInfo> KitAt(const Player& player, int32_t index);  // of an entry; may be none
  static const List<Ptr<const WeaponKitInfo>>& GetKitsByWeapon(int32_t weaponId);
  static const Map<int32_t, List<Ptr<const WeaponKitInfo>>>& KitsByWeapon();
  static Text GetFitWeapons(int32_t kitId);  // the weapon's name
  static Text GetPropDesc(int32_t kitId) { return GetInfo(kitId)->PropDesc; }

  static int32_t CanWear2(const Player& player, int32_t weaponId, const WeaponKitInfo& kit);  // an error code or 0
  static int32_t CanWear2(const Player& player, int32_t weaponId, int32_t kitId);
  static bool CanWear(const Player& player, int32_t weaponId, int32_t kitId);

  // Below 0 when x comes first: the better kit, then the lower id. -1 is an empty place before all others. Of two
  // empty places or unknown ids each comes first, so sort by IsBefore.
  static int32_t Compare(int32_t x, int32_t y);
  static bool IsBefore(int32_t x, int32_t y) { return Compare(x, y) < 0 && Compare(y, x) >= 0; }
  static List<int32_t> BreakKits(const Map<int32_t, int32_t>& counts);  // each id as often as it counts, in order

  // What is shown of a weapon that wears these entries of the player; 0 is an empty slot.
  static ViewPropMap CalcWeaponFinalProps(int32_t weaponId, const List<int32_t>& kitList);
  static Text CalcViewPropStr(const List<int32_t>& kitList);  // may be absent

 private:
  static bool HasUniqueKitAlready(const Player& player, int32_t weaponId);
};

// Four kits that always give the same one.
struct KitComposeFormula {
  static constexpr int kMaterialCount = 4;
  int32_t Id = 0, ProductId = 0;
  List<int32_t> Materials;  // in ascending order
  DESCRIBE(KitComposeFormula, Id, ProductId)
  COLUMN_NAMES(ProductId = product)
};

struct WeaponKitComposeManager {
  static void Init();
  static Ptr<const KitComposeFormula> GetFormula(int32_t id);
  static Ptr<const KitComposeFormula> FindFormula(const List<int32_t>& mats);  // ids in ascending order
  static Ptr<const KitComposeFormula> FindFormula(const Player& player, const List<int32_t>& indexes);
};

struct WeaponSkinManager {
  static void Init();
  static int32_t GetWeaponId(int32_t skinId) { return SkinWeaponDict.Get(skinId); }  // 0 for what is no skin
  static List<int32_t> GetOwnSkins(const Player& player, int32_t weaponId);
  static inline Map<int32_t, int32_t> SkinWeaponDict;
  static inline Map<int32_t, List<int32_t>> WeaponSkinsDIct;
};

// Upgrades of a character. Their table is not among those that are loaded at the start.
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
  Set<CharacterKitParamType> Params;  // no kind of them has a value
  DESCRIBE(CharacterKitInfo, ClassId, CharacterId, Name, Memo, Type, ApplyType, ApplyWeapons, Props, SkillMask)
  OPTIONAL_COLUMNS(ApplyWeapons, Props)
  COLUMN_NAMES(ClassId = id, ApplyWeapons = weapons, Props = prop)
};

struct CharacterKitManager {
  static void Init();
  static Ptr<const CharacterKitInfo> GetInfo(int32_t id);
};
