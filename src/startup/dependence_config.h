#pragma once
// Which templates belong to a match, a weapon, a kit, a skin and a character, so that they can be loaded
// before they are needed.

#include "core/config_singleton.h"
#include "core/describe.h"

struct DependenceInfo {
  Text Name;            // for the authors
  int32_t ClassId = 0;  // of what the list is about
  List<int32_t> EntityList = Empty, TriggerList = Empty;
  bool AlwaysInlude = false;  // of a weapon: needed in every match
  DESCRIBE(DependenceInfo, Name, ClassId, EntityList, TriggerList, AlwaysInlude)
};
struct GameDependenceInfo : DependenceInfo {
  List<int32_t> GridTerrainList = Empty;
  DESCRIBE_DERIVED(GameDependenceInfo, DependenceInfo, GridTerrainList)
};

struct DependenceConfigPath {
  static constexpr auto GetPath = "AssetBundles/Config/ScriptableConfig/DependenceConfig.asset";
};
struct DependenceConfig : ConfigSingleton<DependenceConfig, DependenceConfigPath> {
  List<GameDependenceInfo> GameDependenceList;
  List<DependenceInfo> WeaponDependenceList, WeaponKitDependenceList, WeaponSkinDependenceList, CharacterDependenceList;
  DESCRIBE(DependenceConfig, GameDependenceList, WeaponDependenceList, WeaponKitDependenceList,
           WeaponSkinDependenceList, CharacterDependenceList)

  static Ptr<DependenceConfig> Instance();  // for scripts, too, which can't call the base's
  static void Init();

  // The lists by class id; of several entries for one id the first counts.
  static inline Map<int32_t, GameDependenceInfo> GameDependenceDict;
  static inline Map<int32_t, DependenceInfo> WeaponDependenceDict, WeaponKitDependenceDict, WeaponSkinDependenceDict,
      CharacterDependenceDict;
};

// The same of weapons as files beside the entity tables, for scripts.
struct WeaponLoadInfo {
  List<int32_t> myObjList, myTriggerList;
  DESCRIBE(WeaponLoadInfo, myObjList, myTriggerList)
};
struct WeaponDependenceManager {
  static void Init();
  static Ptr<const WeaponLoadInfo> GetDependence(int32_t weaponId);
  static inline Map<int32_t, WeaponLoadInfo> DependenceDict;
};
