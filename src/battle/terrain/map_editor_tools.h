#pragma once
// For those who lay out a map: markers, a tool that scatters them over free ground, and one that paints the grid's
// cells. None of it takes part in a match.

#include "engine/world.h"
#include "model/grid_math.h"

class MyPhyInfo;

// A marker tells how an editor is to draw it.
class EditorMarker : public Component {
 public:
  struct Gizmo {
    Vector3 size;  // size of a box; a round marker is the sphere within it
    bool round = false;
    Color color;
  };
  virtual Gizmo GetGizmo() const { return {}; }
  COMPONENT(EditorMarker, Component)
};

class EditorAiPos : public EditorMarker {
 public:
  Color myColor{0, 1, 0, 1};
  Gizmo GetGizmo() const override;
  COMPONENT(EditorAiPos, EditorMarker, myColor)
};

class EditorAiHidePos : public EditorAiPos {
 public:
  EditorAiHidePos() { myColor = {0.3f, 1, 0.3f, 1}; }
  COMPONENT(EditorAiHidePos, EditorAiPos)
};

class EditorAiRiverPos : public EditorAiPos {
 public:
  int32_t mySide = 0;
  COMPONENT(EditorAiRiverPos, EditorAiPos, mySide)
};

class EditorNpcPos : public EditorMarker {
 public:
  Color myColor{0, 1, 0, 1};
  Gizmo GetGizmo() const override;
  COMPONENT(EditorNpcPos, EditorMarker, myColor)
};

class EditorFixtureBlockSpawnPos : public EditorMarker {
 public:
  int32_t ClassId = 0, NavMask = 0;
  float Percent = 0;
  Color myColor;
  Gizmo GetGizmo() const override;
  COMPONENT(EditorFixtureBlockSpawnPos, EditorMarker, ClassId, NavMask, Percent, myColor)
};

class EditorSpawnPos : public EditorMarker {
 public:
  List<Color> myColors;
  int32_t myIndex = 0;
  Gizmo GetGizmo() const override;
  COMPONENT(EditorSpawnPos, EditorMarker, myColors, myIndex)
};

class EditorStartPos : public EditorMarker {
 public:
  List<Color> myColors;
  int32_t myFaction = 0, myIndex = 0;
  Gizmo GetGizmo() const override;
  COMPONENT(EditorStartPos, EditorMarker, myColors, myFaction, myIndex)
};

class EditorGridTerrain : public EditorMarker {
 public:
  List<Color> myColors;                // colour of each type of terrain
  int32_t myIndex = 0, myClassId = 0;  // the cell's type and class
  List<int32_t> myIdList;              // classes with a colour of their own
  List<Color> myIdColorList;
  Gizmo GetGizmo() const override;
  COMPONENT(EditorGridTerrain, EditorMarker, myColors, myIndex, myClassId, myIdList, myIdColorList)
};

// ---- scattering

// A grid of cells of one unit around its node.
class AutoSpawnGroup : public Component {
 public:
  struct Cell {
    int32_t x = 0, y = 0;
  };
  struct Area {
    Cell first;
    int32_t width = 0, height = 0;
    float density = 0;
    int32_t spacing = 0;     // each place keeps so many cells to every side for itself
    bool closeWall = false;  // each place must touch an obstacle
    int32_t index = 0;       // Each area has its own. Places of different areas take no heed of each other.
  };
  int32_t myWidth = 0, myHeight = 0;
  Color myColor;

  void Generate();                         // fills all rectangles below it
  void Init();                             // finds the scene's obstacles
  List<Vector3> Random(const Area& area);  // an absent list if the places don't fit
  Vector3 Transform2WorldPos(Cell cell) const;
  Cell Transform2GridPos(const Vector3& worldPos) const;
  static bool RectContains(const Vector3& point, const Vector3& rectPos, const Quaternion& rectRot,
                           const PhyRectInfo& rect);
  COMPONENT(AutoSpawnGroup, Component, myWidth, myHeight, myColor)

 private:
  enum class Ground { Wall, NextToWall, Free };
  bool OutOfRange(Cell cell) const;
  size_t IndexOf(Cell cell) const;
  bool IsInWall(Cell cell) const;
  std::optional<Cell> FindPos(Cell start, const Area& area) const;
  bool CanPutPos(Cell cell, const Area& area) const;
  void SetUsed(Cell cell, const Area& area);

  std::vector<Ground> myPosList;
  Map<int32_t, Set<size_t>> myUsedArea;
  List<Weak<MyPhyInfo>> myPhyList;
};

// A rectangle of its group's grid, to be filled with copies of a marker.
class AutoSpawnPos : public Component {
 public:
  int32_t myWidth = 0, myHeight = 0, myMinSpace = 0, myIndex = 0;
  bool myCloseWall = false;
  Weak<Node> myPosPrefab;
  float myDensity = 0;
  Color myColor;
  void Generate();
  COMPONENT(AutoSpawnPos, Component, myWidth, myHeight, myMinSpace, myCloseWall, myPosPrefab, myDensity, myColor,
            myIndex)
};

// ---- painting

// A scene's grid outside of a match.
class MyGameGridTerrainInfo : public Component {
 public:
  Ref<GameGridTerrainInfo> myInfo;
  GridMath Grid() const { return {myInfo.get()}; }
  COMPONENT(MyGameGridTerrainInfo, Component, myInfo)
};

class GridTerrainConfig : public Component {
 public:
  Weak<Node> mySlot, myGridPrefab;  // the parent of new markers, and their template
  float gridHeight = 4;
  int32_t gridClassId = 0;  // class id of the terrain that is painted
  float myCameraMoveSpeed = 5;
  COMPONENT(GridTerrainConfig, Component, mySlot, myGridPrefab, gridHeight, gridClassId, myCameraMoveSpeed)
};

class GridTerrainCompute : public Component {
 public:
  Vector3 Coordinate;
  int32_t Grid = 0;
  COMPONENT(GridTerrainCompute, Component, Coordinate, Grid)
};

// A tool for those who build a map. It stands on the plane under the field, on the layer "GridTerrain": the mouse
// paints cells, its right button erases them, and WASD move the camera.
class GridTerrainTouchPlane : public Component {
 public:
  void Refresh();                          // finds the markers that stand in the scene already
  void DrawTerrain(const Vector3& point);  // with a class that has no terrain it only erases
  void ClearTerrain(const Vector3& point);

  void Started() override;
  void EachFrame() override;
  COMPONENT(GridTerrainTouchPlane, Component)

 private:
  void Place(Node& marker, const Vector3& position) const;
  Weak<GridTerrainConfig> myConfig;
  Weak<MyGameGridTerrainInfo> myInfo;
  Map<int32_t, Weak<EditorGridTerrain>> myDict;
  Vector3 prePos;  // the grid's offset and the height when the markers were placed last
};
