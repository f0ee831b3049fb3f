#pragma once
// Where a match is played: the scene's navigation mesh, and shapes in its plane.

#include "model/game_info.h"

class NavMesh;

namespace sim {

inline Vector3 Flat(Vector3 v) { return {v.x, 0, v.z}; }
inline float Distance(Vector3 a, Vector3 b) { return Flat(a - b).Length(); }
inline Vector3 Ahead(Quaternion rot) { return Flat(rot * Vector3{0, 0, 1}).Normalized(); }
inline Vector3 Towards(Vector3 from, Vector3 to) { return Flat(to - from).Normalized(); }
inline Quaternion Facing(Vector3 dir) { return Quaternion::LookRotation(Flat(dir)); }

// Whether a shape that stands at `origin`, so many times as large as authored, touches a circle.
bool Touches(const PhyInfo& shape, Vector3 origin, Quaternion rot, Vector3 point, float radius = 0,
             Vector3 size = {1, 1, 1});

// A scene without a mesh is an empty field within the game's bounds.
class Ground {
 public:
  explicit Ground(const GameInfo& info);
  ~Ground();
  void LimitToCamp(bool only);  // where the players wait for the start
  void SetAreaClosed(int32_t area, bool closed);

  Vector3 Nearest(Vector3 to) const;
  Vector3 Move(Vector3 from, Vector3 step) const;  // slides along what is in the way
  Vector3 Reach(Vector3 from, Vector3 to) const;   // stops at it
  bool IsClear(Vector3 from, Vector3 to) const { return Distance(Reach(from, to), to) < 0.4f; }
  List<Vector3> Path(Vector3 from, Vector3 to) const;
  float PathLength(Vector3 from, Vector3 to) const;  // its length; endless if it doesn't lead there

 private:
  const GameInfo& myInfo;
  Ref<NavMesh> myMesh;
  uint32_t myMask = 0, myClosed = 0;
};

}  // namespace sim
