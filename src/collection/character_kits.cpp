#include "collection/character_kits.h"

#include "model/weapon_kit.h"

static Table<int32_t, CharacterKitInfo> sCharacterKits;

void CharacterKitManager::Init() {
  sCharacterKits.Load("AssetBundles/Config/character_upgrade.csv", "id", [](auto& kit, const CsvRow& cells) {
    if (!cells.Has("param")) return;
    auto params = Json::Parse(cells.template At<Text>("param"));
    for (auto& [name, value] : params.AsObject()) {
      // Heroes' kits use the names and numbers of the weapons' kits. Only the names count here, not the values.
      auto type = ValueOf<WeaponKitParamType>(name);
      if (!type) cells.Fail("param", "has an unknown name");
      kit.Params.Add(static_cast<CharacterKitParamType>(*type));
    }
  });
}

Ptr<const CharacterKitInfo> CharacterKitManager::GetInfo(int32_t id) { return sCharacterKits.Find(id); }
