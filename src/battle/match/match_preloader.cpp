// Tells the preload manager beside it what the match needs, and when it needs it no more.

#include "battle/match/my_game.h"
#include "battle/objects/game_object_manager.h"
#include "battle/terrain/grid_terrain_objects.h"
#include "battle/triggers/trigger_manager.h"
#include "lobby/ui_models.h"
#include "model/game_entity_manager.h"
#include "model/weapon_info.h"
#include "net/my_event_manager.h"
#include "presentation/shader_effect.h"
#include "startup/preload_manager.h"
#include "ui/windows/window_name.h"

class MatchPreloader : public Component {
 public:
  void Created() override;
  COMPONENT(MatchPreloader, Component)

 private:
  void StartMatch();
  void MainGame_OnBeforeAddEntity(const Ref<GameEntity>& entity);
  void OnGamePlayerRemove(const Ref<GamePlayerInfo>& player);
  void Instance_OnCharacterAppear(const Ref<CharacterEntity>& character);
  void FreeScreens();
};

// The preload manager belongs to a lower layer, and asks the match by these.
[[maybe_unused]] static const bool sHooks = [] {
  PreloadManager::Terrains.load = [](int32_t id) {
    if (auto terrains = GameGridTerrainObjectManager::Instance()) terrains->GetRawObject(id);  // loads and keeps it
  };
  PreloadManager::IsWeapon = [](int32_t id) { return GameEntityManager::GetInfo<WeaponInfo>(id) != nullptr; };
  return true;
}();

static PreloadManager& Preload() { return *PreloadManager::Instance(); }

// Runs `load`, which returns only when all that it asks for has been loaded. Scripts that run meanwhile, as with the
// creation of a template's components, can see by myPreloadEnd that something is still missing.
static void Load(auto&& load) {
  auto triggers = TriggerManager::Instance();
  if (triggers) triggers->myPreloadEnd = false;
  load();
  if (triggers) triggers->myPreloadEnd = true;
}

static PreloadManager::PlayerWeapons WeaponsOf(const Ref<GamePlayerInfo>& player) {
  return {player->WeaponKits, player->WeaponSkins};
}

static std::vector<PreloadManager::PlayerWeapons> AllWeapons() {
  std::vector<PreloadManager::PlayerWeapons> all;
  for (auto& player : MeManager::Instance()->GamePlayerList) all.push_back(WeaponsOf(player));
  return all;
}

void MatchPreloader::Created() {
  MyEventManager::BeforeGameApply.Add(this, &MatchPreloader::StartMatch);
  PreloadManager::OnFreeMemory.Add(this, &MatchPreloader::FreeScreens);
}

void MatchPreloader::StartMatch() {
  auto& me = *MeManager::Instance();
  auto& game = *me.Game();
  Load([&] { Preload().StartMatch(game._ClassID, game.WeaponLimitList, AllWeapons()); });
  for (auto& [id, entity] : game.EntityDict()) MainGame_OnBeforeAddEntity(entity);

  game.OnBeforeAddEntity.Add(this, &MatchPreloader::MainGame_OnBeforeAddEntity);
  me.OnGamePlayerAdd.Add(
      this, [](const Ref<GamePlayerInfo>& player) { Load([&] { Preload().OnGamePlayerAdd(WeaponsOf(player)); }); });
  me.OnGamePlayerRemove.Add(this, &MatchPreloader::OnGamePlayerRemove);
  MyGame::Instance()->OnCharacterAppear.Add(this, &MatchPreloader::Instance_OnCharacterAppear);
  // Once all have chosen their heroes, the others aren't needed any more. Who comes into a match that runs already may
  // still have to choose, so it is then the moment when he gets his character.
  auto free = [](auto&...) { Preload().UnloadUnusedCharacterAndUIModels(); };
  if (game.Started)
    me.OnCharacterUpdated.Add(this, free);
  else
    game.OnAfterGameStart.Add(this, free);
}

void MatchPreloader::MainGame_OnBeforeAddEntity(const Ref<GameEntity>& entity) {
  if (entity.As<CharacterEntity>()) Load([&] { Preload().LoadCharacter(entity->_ClassID); });
}

// A player who leaves before the start takes his weapons with him. Later they may lie about in the match.
void MatchPreloader::OnGamePlayerRemove(const Ref<GamePlayerInfo>& player) {
  auto& game = MeManager::MainGame();
  if (game && !game->Started) Preload().OnGamePlayerRemove(WeaponsOf(player), AllWeapons());
}

// Once the last character of a class is gone, what was loaded for that class can go, too.
void MatchPreloader::Instance_OnCharacterAppear(const Ref<CharacterEntity>& character) {
  auto object = character->ObjectAs<MyGameObject>();
  if (!object) return;
  object->OnDestroyEvent.Add(this, [this, classId = character->_ClassID](MyGameObject*) {
    // While the whole match closes this component isn't active, and MyGame may be gone already.
    if (IsActive() && MyGame::Instance()->ShouldCharacterUnload(classId)) Preload().UnloadCharacter(classId);
  });
}

// Memory is being freed. What the match doesn't show goes, and is loaded again when somebody needs it.
void MatchPreloader::FreeScreens() {
  if (auto windows = WindowManager::Instance()) {
    windows->DestroyWindow(WindowName::CHANGE_CHARACTER_PANEL);
    windows->DestroyWindow(WindowName::SELECT_MULTI_CHARACTER_PANEL);
  }
  if (auto models = UIModelManager::Instance()) models->ClearPrefab();
  if (auto effects = ShaderEffectHelper::Instance()) effects->CleanCache();
}

REGISTER_COMPONENT(MatchPreloader)
