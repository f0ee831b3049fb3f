// At the middle level of shadows only characters and the weapons in their hands cast any.

#include "battle/objects/game_object_manager.h"
#include "battle/objects/my_character.h"
#include "battle/objects/weapon.h"
#include "device/setting_manager.h"
#include "engine/register_component.h"
#include "engine/renderer.h"

class GameObjectShaodwManager : public Component {
 public:
  void Started() override;
  COMPONENT(GameObjectShaodwManager, Component)

 private:
  using Renderers = List<Weak<Renderer>>;
  void HandleObjectCreated(MyGameObject* object);
  void HandleObjectRemoved(MyGameObject* object);
  void HandleRendererUpdated(Weapon* weapon, const Renderers& previous);
  void HandleShadowLevelChanged();
  void AddDefShadowMode(MyGameObject& object);
  void ResetShadow(MyGameObject& object);
  void CloseShadow(MyGameObject& object);
  void ApplyLevel(MyGameObject& object);

  // Which renderers cast shadows by their template: by class id of the object, or of a weapon's skin. No skin has the
  // same class id as an object.
  Map<int32_t, List<bool>> myDefShadowMode;
  ShadowLevelEnum myShadowLevel = ShadowLevelEnum::High;
};
REGISTER_COMPONENT(GameObjectShaodwManager)

// The key of an object in myDefShadowMode. Once a weapon has started, its record always names what it looks like: a
// skin, or the weapon's own class.
static int32_t LookOf(MyGameObject& object) {
  auto* weapon = dynamic_cast<Weapon*>(&object);
  return weapon && weapon->HasStart() ? weapon->CurrentSkinId() : object.myClassId();
}

void GameObjectShaodwManager::Started() {
  // Only the middle level changes who casts shadows. At the lowest one, none are drawn at all.
  if (SettingManager::ShadowLevel() == ShadowLevelEnum::Mid) myShadowLevel = ShadowLevelEnum::Mid;
  SettingManager::OnShadowLevelChanged.Add(this, &GameObjectShaodwManager::HandleShadowLevelChanged);
  auto registry = GameObjectManager::Instance();
  for (auto& object : registry->ObjectList()) HandleObjectCreated(object.get());
  registry->OnObjectCreated.Add(this, &GameObjectShaodwManager::HandleObjectCreated);
  registry->OnObjectRemoved.Add(this, &GameObjectShaodwManager::HandleObjectRemoved);
}

void GameObjectShaodwManager::HandleObjectCreated(MyGameObject* object) {
  AddDefShadowMode(*object);
  // At the other levels the object keeps the shadows that its template gives it.
  if (myShadowLevel == ShadowLevelEnum::Mid) ApplyLevel(*object);
  auto* weapon = dynamic_cast<Weapon*>(object);
  if (!weapon) return;
  weapon->OnOwnerUpdated.Add(this, [this](Weapon* weapon, MyCharacter*, MyCharacter*) { ApplyLevel(*weapon); });
  weapon->OnRendererUpdated.Add(this, &GameObjectShaodwManager::HandleRendererUpdated);
}

// Ends what HandleObjectCreated has begun to listen to.
void GameObjectShaodwManager::HandleObjectRemoved(MyGameObject* object) {
  if (auto* weapon = dynamic_cast<Weapon*>(object)) {
    weapon->OnOwnerUpdated.RemoveAll(this);
    weapon->OnRendererUpdated.RemoveAll(this);
  }
}

// Applies the level to a weapon's new look. The look before is switched off, and gets its turn when it comes back.
void GameObjectShaodwManager::HandleRendererUpdated(Weapon* weapon, const Renderers& previous) {
  AddDefShadowMode(*weapon);
  ApplyLevel(*weapon);
}

void GameObjectShaodwManager::HandleShadowLevelChanged() {
  auto level = SettingManager::ShadowLevel();
  // At the level Low no shadows are drawn at all, so it doesn't matter who casts any.
  if (level == ShadowLevelEnum::Low || myShadowLevel == level) return;
  myShadowLevel = level;
  for (auto& object : GameObjectManager::Instance()->ObjectList()) ApplyLevel(*object);
}

// Notes which renderers of the object cast shadows by its template, before anything is changed there.
void GameObjectShaodwManager::AddDefShadowMode(MyGameObject& object) {
  auto& modes = myDefShadowMode[LookOf(object)];
  if (modes.empty())
    for (auto& renderer : object.myRenderers) modes.push_back(!renderer || renderer->castShadows);
}

// Lets the object cast its shadows, or none, as the present level wants it: at High all objects do, and at Mid only
// characters and the weapons in their hands.
void GameObjectShaodwManager::ApplyLevel(MyGameObject& object) {
  auto* weapon = dynamic_cast<Weapon*>(&object);
  bool casts =
      myShadowLevel == ShadowLevelEnum::High || dynamic_cast<MyCharacter*>(&object) || (weapon && weapon->myOwner);
  if (casts)
    ResetShadow(object);
  else
    CloseShadow(object);
}

// Lets those renderers cast a shadow that do so by their template.
void GameObjectShaodwManager::ResetShadow(MyGameObject& object) {
  auto& modes = myDefShadowMode[LookOf(object)];
  auto& renderers = object.myRenderers;
  for (size_t i = 0; i < renderers.size() && i < modes.size(); ++i)
    if (renderers[i]) renderers[i]->castShadows = modes[i];
}

void GameObjectShaodwManager::CloseShadow(MyGameObject& object) {
  for (auto& renderer : object.myRenderers)
    if (renderer) renderer->castShadows = false;
}
