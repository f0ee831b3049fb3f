/*
 * Turns the lists of the dependence asset into maps by class id, and gathers object and trigger
 * ids of weapons from separate files. The first is a config step; the second fills DependenceDict,
 * which GetDependence searches.
 */
#include "startup/dependence_config.h"

#include "core/config_steps.h"
#include "core/json_utils.h"

CONFIG_STEP(DependenceConfig)

Ptr<DependenceConfig> DependenceConfig::Instance() { return ConfigSingleton::Instance(); }

void DependenceConfig::Init() {
  MakeKnownToScripts(ValueTypeOf<DependenceConfig>::value);
  auto index = [](auto& list, auto& dict) {
    // Without this a second run would keep the old entries, as contains would find them.
    dict = Empty;
    for (auto& info : list)
      if (!dict.contains(info.ClassId)) dict.Add(info.ClassId, info);  // Of several entries the first counts.
  };
  auto config = Instance();
  index(config->GameDependenceList, GameDependenceDict);
  index(config->WeaponDependenceList, WeaponDependenceDict);
  index(config->WeaponKitDependenceList, WeaponKitDependenceDict);
  index(config->WeaponSkinDependenceList, WeaponSkinDependenceDict);
  index(config->CharacterDependenceList, CharacterDependenceDict);
}

Ptr<const WeaponLoadInfo> WeaponDependenceManager::GetDependence(int32_t weaponId) {
  return DependenceDict.Find(weaponId);
}

void WeaponDependenceManager::Init() {
  MakeKnownToScripts(ValueTypeOf<WeaponLoadInfo>::value);
  const std::string folder = "AssetBundles/Config/Entity/";
  for (auto& file : ResouceUtils::LoadLines(folder + "entity_list.txt")) {
    // Guarded file by file, so one that throws is left out and the rest still load.
    Guard([&] {
      // A "WeaponSpawn" is a place at which weapons appear.
      if (!file.starts_with("Weapon") || file.starts_with("WeaponSpawn")) return;
      // For "Weapon_7.json" this ends in "Entity/Weapon_7/", a folder beside that file.
      std::string weaponFolder = folder + file.substr(0, file.rfind('.')) + "/";
      WeaponLoadInfo info{JsonUtils::FromJson<List<int32_t>>(ResouceUtils::LoadText(weaponFolder + "obj.json")),
                          JsonUtils::FromJson<List<int32_t>>(ResouceUtils::LoadText(weaponFolder + "trigger.json"))};
      auto entity = Json::Parse(ResouceUtils::LoadText(folder + file), file);
      // Of two files with the same ClassId the later one counts, unlike in the lists above.
      DependenceDict[static_cast<int32_t>(entity.at("ClassId").AsInteger())] = std::move(info);
    });
  }
}
