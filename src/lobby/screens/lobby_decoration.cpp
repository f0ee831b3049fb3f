#include "collection/item_tables.h"
#include "engine/world.h"
#include "net/my_event_manager.h"
#include "ui/parts.h"

// Shows the decorations that the player has put up, each at its place.
class LobbyDecoration : public SceneInstance<LobbyDecoration> {
 public:
  struct Config {
    int32_t decorationId = 0;
    Weak<Node> parent;
    DESCRIBE(Config, decorationId, parent)
  };
  void RefreshVisibility();
  void Created() override;
  void Started() override;
  COMPONENT(LobbyDecoration, Component, myConfigs)

 private:
  void CollectionActiveHandler(Player& player, int32_t index, const CollectionInfo& info, int32_t count);
  List<Config> myConfigs;
  Map<int32_t, Weak<Node>> infos;  // what has been made, by decoration
};
REGISTER_COMPONENT(LobbyDecoration)

void LobbyDecoration::Created() { SetInstance(); }

void LobbyDecoration::Started() {
  MyEventManager::OnDecorationChanged.Add(this, &LobbyDecoration::RefreshVisibility);
  MeManager::Instance()->OnPlayerUpdate.Add(this, &LobbyDecoration::RefreshVisibility);
  RefreshVisibility();
}

void LobbyDecoration::CollectionActiveHandler(Player&, int32_t /*index*/, const CollectionInfo& info,
                                              int32_t /*count*/) {
  if (info.CollectionType == CollectionType::Decoration) RefreshVisibility();
}

void LobbyDecoration::RefreshVisibility() {
  auto& player = MeManager::MainPlayer();
  if (!player) return;
  // A decoration that is up may run out. If this listens to the player's record already, Add changes nothing.
  player->OnCollectionRemove.Add(this, &LobbyDecoration::CollectionActiveHandler);
  // The player's record names decorations by their items, and the lobby's scene by ids of their own.
  Set<int32_t> inUse;
  for (int32_t id : player->DecorationsInUse) {
    if (!CollectionManager::GetCollectionInfo(id))
      LogUtils::Error("DecorationsInUse cid {} cinfo == null", id);
    else if (auto decoration = DecorationManager::GetByCollectionId(id))
      inUse.Add(decoration->decorationId);
    else
      LogUtils::Error("DecorationsInUse cid {} dinfo == null", id);
  }
  for (auto& [id, parent] : myConfigs) {
    auto& made = infos[id];
    if (!made && inUse.contains(id))
      made = ResourceManager::LoadPrefab(Format("Decoration/{0}", id))->Copy(parent.get());
    Parts::Show(made, inUse.contains(id));
  }
}
