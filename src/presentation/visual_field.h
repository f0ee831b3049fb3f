#pragma once
// Which cells of the ground are near enough to the camera's view to be worth having objects in.

#include <unordered_map>

#include "core/callback.h"
#include "core/containers.h"
#include "engine/world.h"

class Camera;

ENUM(VisualFieldOption, IgnoreVisualScale)  // the block doesn't grow when the camera sees more

class VisualFieldManager : public SceneInstance<VisualFieldManager> {
 public:
  float myVisualGridSize = 1;
  int32_t myVisualFieldWidth = 5, myVisualFieldHeight = 4;  // cells to each side
  float myMaxVisualScale = -1;                              // 0 or less: no bound
  float mySceneGroundHeight = 1;
  float myCameraStandardDist = 0, myCameraStandardFov = 0;  // it is idle until it has both
  Weak<Camera> myCamera;                                    // none is the main one
  Weak<Camera> myVisualCamera() const;

  // Each is called with the ids of one cell that has come into view or left it. Gives the system's index.
  using VisualCallback = Callback<void(const Set<int32_t>&)>;
  int32_t RegisterVisualSystem(VisualCallback visualInCallback, VisualCallback visualOutCallback,
                               std::initializer_list<VisualFieldOption> options = {});
  void UnregisterVisualSystem(int32_t visualIndex);
  // Returns whether the object's cell is in view already; that is the grown block, also for a system with
  // IgnoreVisualScale. The callbacks only tell of cells that come into view later.
  bool AddVisualObj(int32_t visualIndex, Vector3 pos, int32_t id);
  void RemoveVisualObj(int32_t visualIndex, Vector3 pos, int32_t id);

  struct Coordinate {
    int32_t x = 0, z = 0;
    bool operator==(const Coordinate&) const = default;
  };
  Coordinate Vector2Coordinate(Vector3 pos) const;
  int32_t Vector2Grid(Vector3 pos) const;     // the key of its cell
  Vector3 Vector2GridPos(Vector3 pos) const;  // the middle of its cell
  Vector3 Grid2Vector(int32_t key) const;
  Vector3 VisualPos();  // where the camera looks at the ground
  float VisualScale();  // by how much the block has grown
  static bool IsNoVisualScale(uint32_t option) { return option & 1; }

  void Created() override;
  void LateFrame() override;
  COMPONENT(VisualFieldManager, Component, myVisualGridSize, myVisualFieldWidth, myVisualFieldHeight, myMaxVisualScale,
            mySceneGroundHeight, myCameraStandardDist, myCameraStandardFov, Optional, myCamera)

 private:
  struct VisualSystem {
    std::unordered_map<int32_t, Set<int32_t>> VisualObjDict;  // by cell
    VisualCallback VisualInCallback, VisualOutCallback;
    uint32_t VisualOption = 0;  // a bit for each VisualFieldOption
  };
  struct Block {  // the cells around a middle one; none at first
    Coordinate middle, reach{-1, -1};
    bool Contains(Coordinate cell) const;
  };
  void ReportCells(int32_t visualIndex, const Block& cells, const Block& except,
                   VisualCallback VisualSystem::* callback);

  Map<int32_t, VisualSystem> myVisualSystemDict;
  int32_t myVisualIndex = 0;
  float myCameraDist = 0, myStandardFrustumHeight = 0;
  Block myBlock, myNoScaleBlock;
};
