#pragma once
// Which things of a match have a marker on the mini-map. A mode's screen carries the managers that it needs.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"

struct CharacterEntity;
struct GameEntity;
struct MiniMapEntity;

// Keeps one marker for each id, and ends them with itself.
class MiniMapManagerBase : public GameUIBase {
 public:
  void Destroyed() override;
  COMPONENT(MiniMapManagerBase, GameUIBase)

 protected:
  // In place of the one that the id has.
  int32_t Add(int32_t id, const Node& prefab, const Callback<void(class MiniMapPoint&)>& init);
  void Remove(int32_t id);
  Map<int32_t, int32_t> myPtDict;  // the markers' numbers
};

class CharacterMiniMapManager : public SceneInstance<CharacterMiniMapManager, MiniMapManagerBase> {
 public:
  void Created() override;
  void Init() override;
  void MeUpdate(MyCharacter* preChar, MyCharacter* postChar) override;
  COMPONENT(CharacterMiniMapManager, MiniMapManagerBase, myPointPrefab)

 private:
  void AddCharacter(const Ref<CharacterEntity>& entity);
  Weak<Node> myPointPrefab;
};

// For what effects mark.
class GlobalMiniMapManager : public SceneInstance<GlobalMiniMapManager, MiniMapManagerBase> {
 public:
  void Created() override;
  void Init() override;
  // What has a marker keeps it. They give its number.
  int32_t AddPoint(const Node& prefab, GameEntity& entity);
  int32_t AddPoint(const Node& prefab, Node& object);
  void RemovePoint(const GameEntity& entity);
  void RemovePoint(const Node& object);
  void RemovePoint(int32_t index);
  COMPONENT(GlobalMiniMapManager, MiniMapManagerBase)

 private:
  std::vector<std::pair<Weak<Node>, int32_t>> myGoPointDict;
};

// Also the supply boxes that are there at the start.
class TeamNormalMiniMapManager : public GlobalMiniMapManager {
 public:
  void Init() override;
  COMPONENT(TeamNormalMiniMapManager, GlobalMiniMapManager, SupplyBoxMiniMapPointPrefab)

 private:
  Weak<Node> SupplyBoxMiniMapPointPrefab;
};

// Entities of some classes, and what the server tells of those beyond the player's sight.
class ChijiMiniMapManager : public SceneInstance<ChijiMiniMapManager, MiniMapManagerBase> {
 public:
  void Created() override;
  void Init() override;
  COMPONENT(ChijiMiniMapManager, MiniMapManagerBase, myClassIdList, myPointPrefabList)

 private:
  bool IsMarked(const GameEntity& entity) const;
  void MeManager_MainGame_OnAddEntity(const Ref<GameEntity>& entity);
  void MainGame_OnMiniMapEntAdd(const Ref<MiniMapEntity>& record);
  List<int32_t> myClassIdList;
  List<Weak<Node>> myPointPrefabList;
};

class C4MiniMapManager : public MiniMapManagerBase {
 public:
  void Init() override;
  COMPONENT(C4MiniMapManager, MiniMapManagerBase, myC4MinimapPrefab, myToolMinimapPrefab)

 private:
  void AddEntityHandler(const Ref<GameEntity>& entity);
  Weak<Node> myC4MinimapPrefab, myToolMinimapPrefab;
};

class NoviceTrainingMiniMapManager : public MiniMapManagerBase {
 public:
  void Init() override;
  COMPONENT(NoviceTrainingMiniMapManager, MiniMapManagerBase, myOutGateMinimapPrefab)

 private:
  Weak<Node> myOutGateMinimapPrefab;
};
