#include "startup/preload_manager.h"

#include "engine/register_component.h"
#include "startup/art_cache.h"
#include "startup/lua_hot_fixer.h"

REGISTER_COMPONENT(PreloadManager)

void PreloadManager::NeededTemplates::Add(const DependenceInfo* info) {
  if (!info) return;
  for (int32_t id : info->EntityList) entities.Add(id);
  for (int32_t id : info->TriggerList) triggers.Add(id);
}

void PreloadManager::NeededTemplates::Load() const {
  for (int32_t id : entities) Objects.load(id);
  for (int32_t id : triggers) Triggers.load(id);
}

void PreloadManager::NeededTemplates::UnloadExcept(const NeededTemplates& kept) const {
  for (int32_t id : entities)
    if (!kept.entities.contains(id)) Objects.remove(id);
  for (int32_t id : triggers)
    if (!kept.triggers.contains(id)) Triggers.remove(id);
}

void PreloadManager::Created() { SetInstance(); }

void PreloadManager::Started() {
  // With each of these pictures its whole atlas is loaded.
  for (auto* sprite : {"item/560", "weaponGame/311"}) ResourceManager::LoadSprite(sprite);
}

void PreloadManager::AddWeaponTemplates(const PlayerWeapons& player, NeededTemplates& needs) const {
  for (int32_t weapon : DependWeaponList) {
    for (int32_t kit : player.kits.Get(weapon)) needs.Add(DependenceConfig::WeaponKitDependenceDict.Find(kit));
    if (auto* skin = player.skins.Find(weapon)) needs.Add(DependenceConfig::WeaponSkinDependenceDict.Find(*skin));
  }
}

// The templates that this kind of match and the weapons in it need, whoever plays.
PreloadManager::NeededTemplates PreloadManager::TemplatesOfMatch() const {
  NeededTemplates needs;
  needs.Add(&myDependenceInfo);
  for (int32_t weapon : myWeaponLimitList) needs.Add(DependenceConfig::WeaponDependenceDict.Find(weapon));
  return needs;
}

// `weaponLimitList` holds the class ids of the weapons that lie about or are offered in this match.
void PreloadManager::StartMatch(int32_t gameClassId, const List<int32_t>& weaponLimitList,
                                const std::vector<PlayerWeapons>& players) {
  myDependenceInfo = DependenceConfig::GameDependenceDict.Get(gameClassId);
  myWeaponLimitList = weaponLimitList;
  // The weapons of this match. The players' kits and skins for them are needed, too.
  for (int32_t id : myDependenceInfo.EntityList)
    if (IsWeapon(id)) DependWeaponList.Add(id);
  for (int32_t id : weaponLimitList) DependWeaponList.Add(id);

  NeededTemplates needs = TemplatesOfMatch();
  for (auto& weapon : DependenceConfig::Instance()->WeaponDependenceList)
    if (weapon.AlwaysInlude) needs.Add(&weapon);  // needed in every match
  for (auto& player : players) AddWeaponTemplates(player, needs);
  needs.Load();
  for (int32_t id : myDependenceInfo.GridTerrainList) Terrains.load(id);
}

void PreloadManager::OnGamePlayerAdd(const PlayerWeapons& player) {
  NeededTemplates needs;
  AddWeaponTemplates(player, needs);
  needs.Load();
}

void PreloadManager::OnGamePlayerRemove(const PlayerWeapons& player, const std::vector<PlayerWeapons>& others) {
  NeededTemplates dropped, kept = TemplatesOfMatch();
  AddWeaponTemplates(player, dropped);
  for (auto& other : others) AddWeaponTemplates(other, kept);
  dropped.UnloadExcept(kept);
}

void PreloadManager::LoadCharacter(int32_t classId) {
  ToUnloadCharacters.Remove(classId);
  if (LoadedCharacters.contains(classId)) return;
  LoadedCharacters.push_back(classId);
  NeededTemplates needs;
  needs.Add(DependenceConfig::CharacterDependenceDict.Find(classId));
  needs.Load();
}

// Characters are unloaded five at a time, as the collection after it takes long. Until then LoadCharacter can take one
// back.
void PreloadManager::UnloadCharacter(int32_t classId) {
  constexpr int kMostWaiting = 4;
  if (!LoadedCharacters.contains(classId) || ToUnloadCharacters.contains(classId)) return;
  ToUnloadCharacters.push_back(classId);
  if (ToUnloadCharacters.Count() <= kMostWaiting) return;
  DoUnloadCharacters();
  Run(CollectScriptGarbage());
}

// Keeps what other characters need. What the match or a weapon shares with these ones may go: the registries load it
// again when it is used.
void PreloadManager::DoUnloadCharacters() {
  NeededTemplates dropped, kept;
  for (int32_t id : ToUnloadCharacters) {
    LoadedCharacters.Remove(id);
    dropped.Add(DependenceConfig::CharacterDependenceDict.Find(id));
  }
  for (int32_t id : LoadedCharacters) kept.Add(DependenceConfig::CharacterDependenceDict.Find(id));
  dropped.UnloadExcept(kept);
  ToUnloadCharacters.clear();
}

void PreloadManager::UnloadUnusedCharacterAndUIModels() {
  OnFreeMemory();
  ResourceManager::UnloadAtlas("character");  // the heroes' pictures
  DoUnloadCharacters();
  Run(CollectScriptGarbage());
}

// Assets go with the last one who holds them; scripts only let go of theirs in a collection.
Routine PreloadManager::CollectScriptGarbage() {
  // By then the unloaded objects are gone, and only scripts can still hold their assets.
  co_await Seconds(0.5);
  LuaHotFixer::Instance().GC();
}
