#pragma once
// The scene objects of the grid's cells, from "Bundles/Prefabs/GridTerrain/<class id>", and who hands them out.

#include <deque>

#include "battle/triggers/effect_handle.h"
#include "battle_ui/hud/game_ui_base.h"
#include "model/grid_terrain_info.h"

class BaseAction;
class MyGameObject;
class Renderer;
class Template;
class TransparentObject;

class MyGridTerrain : public Component {
 public:
  bool CanDestroy = true;  // false: the object stays when its cell is cleared, for the terrain that comes next
  int32_t myClassId = 0;   // class id of the terrain; objects that stand in a scene name it in the template

  Ptr<const GridTerrainInfo> GetInfo() const;
  virtual void LoadObject(int32_t /*grid*/) {}  // called when the object, new or not, has been given to this cell
  virtual void Reset() {}                       // called before the object goes into the pool
  virtual void Reuse() {}
  virtual void CloseShadow() {}
  virtual void OpenShadow() {}
  COMPONENT(MyGridTerrain, Component, CanDestroy, myClassId)
};

// Turns transparent while the player's side sees into it; burns, lies as ash, and grows again. `fastForward` are the
// seconds of a step that have passed already.
class GridTerrainGrass : public MyGridTerrain {
 public:
  enum class GridGrassState { Grass, Fire, Ash };
  GridGrassState myState = GridGrassState::Grass;
  float FireTime = 2, VisibleDelay = 1.5f, GrowDelay = 0;

  void Fade();
  void Show();
  void Fire(float fastForward);
  void Grow(float fastForward);
  void ResetState();
  void Visible();
  void Invisible();

  GridTerrainGrass();
  ~GridTerrainGrass() override;
  void Created() override;
  void LoadObject(int32_t grid) override;
  void Reset() override;
  void CloseShadow() override;
  void OpenShadow() override;
  COMPONENT(GridTerrainGrass, MyGridTerrain, FireTriggerPrefab, AshTriggerPrefab, myCanFade, minAlpha, FireTime,
            VisibleDelay, GrowDelay, myColor, myFadeSpeed, Optional, GrowTriggerPrefab)

 protected:
  List<Weak<Renderer>> myRenderers;

 private:
  void SetFade(bool fade);
  Routine DoFade();
  void DeleteFadeObject();
  void DoGrow();
  void Later(float seconds, void (GridTerrainGrass::*step)());

  Weak<Node> FireTriggerPrefab, AshTriggerPrefab, GrowTriggerPrefab;
  bool myCanFade = true, myFade = false;
  float minAlpha = 0, myFadeSpeed = 2, myPreAlpha = 1;
  Color myColor;
  std::vector<Ref<TransparentObject>> myTransparentList;
  RoutineSlot myFading;
  EffectHandle myFireTrigger, myAshTrigger;
};

// The meshes of one cell, placed in the scene.
class MyGridTerrainObject : public Component {
 public:
  List<Weak<Renderer>> myRenderers;
  void GenerateRenderers();
  COMPONENT(MyGridTerrainObject, Component, myRenderers)
};

// Grass that has no meshes of its own, but drives those.
class GridTerrainGrassArena : public GridTerrainGrass {
 public:
  const List<Weak<Renderer>>& GetRenderers() const { return myRenderers; }
  void Created() override {}
  void LoadObject(int32_t grid) override;
  COMPONENT(GridTerrainGrassArena, GridTerrainGrass)
};

class GameGridTerrainObjectManager : public SceneInstance<GameGridTerrainObjectManager> {
 public:
  static constexpr std::string_view GRID_TERRAIN_PATH = "Bundles/Prefabs/GridTerrain/{0}";
  static constexpr size_t MAX_POOL_COUNT = 100;  // pooled objects of each class

  // These return null if the cell has no such object.
  Weak<MyGridTerrain> GetGridTerrain(int32_t grid) const;
  Weak<MyGridTerrainObject> GetGridTerrainObject(int32_t grid) const;
  Weak<MyGridTerrain> InstantiateGridTerrainObject(int32_t grid, int32_t classId);
  Node* GetRawObject(int32_t classID);
  void DestroyGridTerrainObject(int32_t grid);  // objects that stand in the scene from the start stay
  void CheckPreloadGridList() const;

  GameGridTerrainObjectManager();
  ~GameGridTerrainObjectManager() override;
  void Created() override;
  COMPONENT(GameGridTerrainObjectManager, Component, GridList, PreloadGridList, Optional, GridTerrainObjectList,
            PreloadGridTerrainObjectList)

 private:
  Weak<MyGridTerrain> PoolGetGridTerrain(int32_t classId);
  void PoolReturnGridTerrain(MyGridTerrain& mgt);

  // What was placed in the scene, in pairs of lists.
  List<int32_t> GridList, PreloadGridList;
  List<Weak<MyGridTerrain>> GridTerrainObjectList;
  List<Weak<MyGridTerrainObject>> PreloadGridTerrainObjectList;

  Map<int32_t, Ref<Template>> myObjectPrefabMap;
  Map<int32_t, Weak<MyGridTerrain>> myGridTerrainDict;
  Map<int32_t, std::deque<Weak<MyGridTerrain>>> myGridTerrainPoolDict;
};

// Lets things that lie on cells of grass show their idle effect, once the player's character has appeared.
class GridTerrainGrassManager : public SceneInstance<GridTerrainGrassManager, GameUIBase> {
 public:
  void RegisterGrassIdle(const Weak<MyGameObject>& mgo);
  void UnregisterGrassIdle(const Weak<MyGameObject>& mgo);

  void Created() override;
  void Init() override;
  void MeUpdate(MyCharacter* preChar, MyCharacter* postChar) override;
  COMPONENT(GridTerrainGrassManager, GameUIBase)

 private:
  struct Idle {
    Weak<MyGameObject> object;
    int32_t grid;
  };
  void MainCharacter_OnActionEnd(Node*, BaseAction& action, bool isBreak);
  Routine DelayCheckAppear();
  void UpdateCell(int32_t grid);
  void UpdateIdle(const Idle& idle) const;

  std::vector<Idle> myGrassIdleObject;  // walked as a copy, as an effect that starts or ends may change it
  bool myShowGrassIdle = false;
  RoutineSlot myCheck;
};
