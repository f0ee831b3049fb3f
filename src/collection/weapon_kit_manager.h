#pragma once
// Kits: parts that change a weapon, which wears up to four. Each is also an item of the same id. With them stands how
// players compose four kits into a new one.

#include "collection/collection_manager.h"
#include "collection/view_props.h"
#include "model/weapon_kit.h"

struct Player;

// A value on the screen that follows a property of the kit: the shown value is `Factor` times the property.
struct ViewPropInfo {
  ::PropType PropType{};
  ViewPropType Type{};
  float Factor = 0;
  DESCRIBE(ViewPropInfo, PropType, Type, Factor)
};

struct WeaponKitInfo : CollectionPartInfo, WeaponKit {
  int32_t EffectTrigger = 0;
  Text Desc;                      // the key of a written description; without one, the values are listed
  Text ViewPropStr;               // the key of a sentence among the weapon's values; may be absent
  int32_t ViewPropReplaceId = 0;  // the row of view_props.csv that replaces the weapon's own values; 0 for none
  List<ViewPropInfo> ViewProps;
  DESCRIBE(WeaponKitInfo, ClassId, FitWeapon, Unique, Props, EffectTrigger, Desc, ViewPropStr, ViewPropReplaceId,
           ViewProps)
  OPTIONAL_COLUMNS(Props, EffectTrigger, Desc, ViewPropStr, ViewPropReplaceId, ViewProps)
  COLUMN_NAMES(ClassId = id, FitWeapon = weapon, Props = prop, EffectTrigger = effect)

  Text PropDesc;  // its properties and parameters as the table has them, for the staff

  Text GetDesc() const override;
  CollectionQuality Quality() const { return CollectionInfo ? CollectionInfo->Quality : CollectionQuality::None; }
  Ptr<const ViewPropMap> GetReplaceViewProps() const;  // values that replace the weapon's own; null for none
  // What the kit adds to the shown values `baseProps` of its weapon.
  Map<ViewPropType, float> CalcAdditionViewProps(const ViewPropMap& baseProps) const;

 private:
  float CalcViewPropValue(const ViewPropMap& baseProps, PropType propType, ViewPropType viewType, float factor) const;
};

struct WeaponKitManager {
  static void Init();
  static Ptr<const WeaponKitInfo> GetInfo(int32_t id);  // null when the item is no kit
  // The kit that the player has under this index; null when there is none.
  static Ptr<const WeaponKitInfo> KitAt(const Player& player, int32_t index);
  static const List<Ptr<const WeaponKitInfo>>& GetKitsByWeapon(int32_t weaponId);
  static const Map<int32_t, List<Ptr<const WeaponKitInfo>>>& KitsByWeapon();
  static Text GetFitWeapons(int32_t kitId);  // the name of the weapon that can wear it
  static Text GetPropDesc(int32_t kitId) { return GetInfo(kitId)->PropDesc; }

  // 0 when the player's weapon can wear the kit, else the code of the reason: it is made for another weapon, or there
  // can be only one of its sort.
  static int32_t CanWear2(const Player& player, int32_t weaponId, const WeaponKitInfo& kit);
  static int32_t CanWear2(const Player& player, int32_t weaponId, int32_t kitId);
  static bool CanWear(const Player& player, int32_t weaponId, int32_t kitId);

  // The order in which lists show kits, given their ids: the better quality comes first, then the lower id. The result
  // is below 0 when x comes first. The id -1 stands for an empty place, which comes before all kits. Of two empty
  // places, or of two unknown ids, each claims to come first, so sort by IsBefore.
  static int32_t Compare(int32_t x, int32_t y);
  static bool IsBefore(int32_t x, int32_t y) { return Compare(x, y) < 0 && Compare(y, x) >= 0; }
  // From counts by id, a list that has each id so many times, in that order.
  static List<int32_t> BreakKits(const Map<int32_t, int32_t>& counts);

  // The shown values of a weapon with kits. `kitList` has the indexes of the player's kits, and 0 for an empty slot.
  static ViewPropMap CalcWeaponFinalProps(int32_t weaponId, const List<int32_t>& kitList);
  // The sentence that stands among these values, from the first kit that has one; absent for none.
  static Text CalcViewPropStr(const List<int32_t>& kitList);

 private:
  static bool HasUniqueKitAlready(const Player& player, int32_t weaponId);
};

// Four kits that always give the same new one. What other four give is drawn by chance.
struct KitComposeFormula {
  static constexpr int kMaterialCount = 4;
  int32_t Id = 0, ProductId = 0;
  List<int32_t> Materials;  // ids of the four, lowest first
  DESCRIBE(KitComposeFormula, Id, ProductId)
  COLUMN_NAMES(ProductId = product)
};

struct WeaponKitComposeManager {
  static void Init();
  static Ptr<const KitComposeFormula> GetFormula(int32_t id);  // All three give null when there is none.
  static Ptr<const KitComposeFormula> FindFormula(const List<int32_t>& mats);  // ids of kits, lowest first
  // By the player's entries, in any order.
  static Ptr<const KitComposeFormula> FindFormula(const Player& player, const List<int32_t>& indexes);
};
