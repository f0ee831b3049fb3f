#pragma once
// These decide which things of a match have a marker on the mini-map. The screen of each mode has the managers that it
// needs.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"

struct CharacterEntity;
struct GameEntity;
struct MiniMapEntity;

// The base: keeps one marker for each id, and removes them all when it is destroyed.
class MiniMapManagerBase : public GameUIBase {
 public:
  void Destroyed() override;
  COMPONENT(MiniMapManagerBase, GameUIBase)

 protected:
  // Adds a marker, in place of the one that the id may have. Gives the number by which MiniMapUI knows it.
  int32_t Add(int32_t id, const Node& prefab, const Callback<void(class MiniMapPoint&)>& init);
  void Remove(int32_t id);
  Map<int32_t, int32_t> myPtDict;  // those numbers by id
};

// Marks all characters that the present mode lists as such.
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

// Marks what effects ask for.
class GlobalMiniMapManager : public SceneInstance<GlobalMiniMapManager, MiniMapManagerBase> {
 public:
  void Created() override;
  void Init() override;
  // Both give the marker's number. What has a marker already keeps that one.
  int32_t AddPoint(const Node& prefab, GameEntity& entity);
  int32_t AddPoint(const Node& prefab, Node& object);
  void RemovePoint(const GameEntity& entity);
  void RemovePoint(const Node& object);
  void RemovePoint(int32_t index);
  COMPONENT(GlobalMiniMapManager, MiniMapManagerBase)

 private:
  std::vector<std::pair<Weak<Node>, int32_t>> myGoPointDict;
};

// Marks also the supply boxes that are there at the start.
class TeamNormalMiniMapManager : public GlobalMiniMapManager {
 public:
  void Init() override;
  COMPONENT(TeamNormalMiniMapManager, GlobalMiniMapManager, SupplyBoxMiniMapPointPrefab)

 private:
  Weak<Node> SupplyBoxMiniMapPointPrefab;
};

// Marks entities of some classes. In modes where the player knows only what is near his hero, the server tells where
// others of them are.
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
  List<Weak<Node>> myPointPrefabList;  // the marker for each of these classes
};

// Marks the bomb, and the pliers that defuse it.
class C4MiniMapManager : public MiniMapManagerBase {
 public:
  void Init() override;
  COMPONENT(C4MiniMapManager, MiniMapManagerBase, myC4MinimapPrefab, myToolMinimapPrefab)

 private:
  void AddEntityHandler(const Ref<GameEntity>& entity);
  Weak<Node> myC4MinimapPrefab, myToolMinimapPrefab;
};

// Marks the way out of the training ground.
class NoviceTrainingMiniMapManager : public MiniMapManagerBase {
 public:
  void Init() override;
  COMPONENT(NoviceTrainingMiniMapManager, MiniMapManagerBase, myOutGateMinimapPrefab)

 private:
  Weak<Node> myOutGateMinimapPrefab;
};
