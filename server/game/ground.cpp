#include "server/game/ground.h"

#include "engine/navigation.h"
#include "model/game.h"

namespace sim {

bool Touches(const PhyInfo& shape, Vector3 origin, Quaternion rot, Vector3 point, float radius, Vector3 size) {
  if (size.x <= 0 || size.z <= 0) return false;
  // The point as seen from the shape. Its middle may lie beside its origin, by its Center and its Offset together.
  Vector3 local = rot.Inverse() * Flat(point - origin);
  auto fromMiddle = [&](Vector2 middle) { return Vector2{local.x - middle.x * size.x, local.z - middle.y * size.z}; };

  if (auto* circle = dynamic_cast<const PhyCircleInfo*>(&shape)) {
    Vector2 offset = fromMiddle(circle->Center + circle->Offset);
    float distance = offset.Length();
    if (distance <= radius) return true;  // The middle of the shape lies within the circle around the point.
    // With two sizes the shape is an ellipse. It is this many times as large as authored in the point's direction.
    float growth = distance / Vector2{offset.x / size.x, offset.y / size.z}.Length();
    return distance - radius <= circle->Radius * growth;
  }

  auto& rect = dynamic_cast<const PhyRectInfo&>(shape);
  Vector2 offset = fromMiddle(rect.Center + rect.Offset);
  Vector2 gap{std::max(0.f, std::abs(offset.x) - rect.Hx * size.x),
              std::max(0.f, std::abs(offset.y) - rect.Hy * size.z)};
  return gap.Length() <= radius;
}

Ground::Ground(const GameInfo& info) : myInfo(info), myMesh(NavMesh::Load(info.SceneName)) {
  LimitToCamp(false);  // sets myMask
}
Ground::~Ground() = default;

// kPrepareArea is the camp. On kNeverWalkedArea nobody can ever walk.
void Ground::LimitToCamp(bool only) {
  myMask = only ? kPrepareArea : ~(kNeverWalkedArea | kPrepareArea | myClosedAreas);
}

void Ground::SetAreaClosed(int32_t area, bool closed) {
  uint32_t bit = 1u << area;
  myClosedAreas = closed ? myClosedAreas | bit : myClosedAreas & ~bit;
  // This works out myMask anew. It can't let players out of their camp too early: what closes an area is placed before
  // the camp is, and nobody can break it until they have left.
  LimitToCamp(false);
}

Vector3 Ground::Nearest(Vector3 to) const {
  to = {std::clamp(to.x, myInfo.SceneMin.x, myInfo.SceneMax.x), myInfo.GroundHeight,
        std::clamp(to.z, myInfo.SceneMin.z, myInfo.SceneMax.z)};
  return myMesh ? myMesh->Nearest(to, myMask).value_or(to) : to;
}

Vector3 Ground::Move(Vector3 from, Vector3 step) const {
  return myMesh ? myMesh->Move(from, Flat(step), myMask) : Nearest(from + step);
}

Vector3 Ground::Reach(Vector3 from, Vector3 to) const {
  from.y = to.y = myInfo.GroundHeight;
  return myMesh ? myMesh->Raycast(from, to, myMask).position : Nearest(to);
}

List<Vector3> Ground::Path(Vector3 from, Vector3 to) const {
  if (!myMesh) return {from, Nearest(to)};
  auto corners = myMesh->Path(from, to, myMask);
  return {corners.begin(), corners.end()};
}

float Ground::PathLength(Vector3 from, Vector3 to) const {
  constexpr float kMostMissing = 0.4f;  // The path may end a little before `to`.
  auto path = Path(from, to);
  if (path.empty() || Distance(path.back(), to) > kMostMissing) return std::numeric_limits<float>::infinity();
  float length = 0;
  for (size_t i = 1; i < path.size(); ++i) length += Distance(path[i - 1], path[i]);
  return length;
}

}  // namespace sim
