#pragma once
// Where one can walk in a match: the navigation mesh of its scene. A scene without a mesh is an empty field within the
// game's bounds.

#include "model/game_info.h"
#include "server/game/plane.h"

class NavMesh;

namespace sim {

// Whether a shape that stands at `origin` touches a circle around `point`. `size` is how many times as large as
// authored the shape is along each of its axes.
bool Touches(const PhyInfo& shape, Vector3 origin, Quaternion rot, Vector3 point, float radius = 0,
             Vector3 size = {1, 1, 1});

class Ground {
 public:
  explicit Ground(const GameInfo& info);
  ~Ground();

  // With `only`, nobody can leave the camp, in which the players wait for the start. Without it, the camp is closed.
  void LimitToCamp(bool only);
  void SetAreaClosed(int32_t area, bool closed);  // `area` is a number that the map gives to a part of its mesh.

  Vector3 Nearest(Vector3 to) const;               // the nearest position on which one can stand
  Vector3 Move(Vector3 from, Vector3 step) const;  // Slides along what is in the way.
  Vector3 Reach(Vector3 from, Vector3 to) const;   // Goes straight, and stops at what is in the way.
  bool IsClear(Vector3 from, Vector3 to) const { return Distance(Reach(from, to), to) < 0.4f; }
  // The corners of the shortest way, both ends included. It ends as near to `to` as one can get. Empty when nothing may
  // be walked.
  List<Vector3> Path(Vector3 from, Vector3 to) const;
  float PathLength(Vector3 from, Vector3 to) const;  // infinite if no way leads there

 private:
  const GameInfo& myInfo;
  Ref<NavMesh> myMesh;  // null in a scene without one
  // Each bit stands for an area of the mesh: where one can walk now, and what SetAreaClosed has closed.
  uint32_t myMask = 0;
  uint32_t myClosedAreas = 0;
};

}  // namespace sim
