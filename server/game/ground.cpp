#include "server/game/ground.h"

#include "engine/navigation.h"

namespace sim {

bool Touches(const PhyInfo& shape, Vector3 origin, Quaternion rot, Vector3 point, float radius, Vector3 size) {
  if (size.x <= 0 || size.z <= 0) return false;
  Vector3 local = rot.Inverse() * Flat(point - origin);
  auto from = [&](Vector2 center) { return Vector2{local.x - center.x * size.x, local.z - center.y * size.z}; };
  if (auto* circle = dynamic_cast<const PhyCircleInfo*>(&shape)) {
    Vector2 at = from(circle->Center + circle->Offset);
    float gap = at.Length() - radius, share = Vector2{at.x / size.x, at.y / size.z}.Length();
    return gap <= 0 || share * gap <= circle->Radius * at.Length();
  }
  auto& rect = dynamic_cast<const PhyRectInfo&>(shape);
  Vector2 at = from(rect.Center + rect.Offset);
  return Vector2{std::max(0.f, std::abs(at.x) - rect.Hx * size.x), std::max(0.f, std::abs(at.y) - rect.Hy * size.z)}
             .Length() <= radius;
}

Ground::Ground(const GameInfo& info) : myInfo(info), myMesh(NavMesh::Load(info.SceneName)) { LimitToCamp(false); }
Ground::~Ground() = default;

void Ground::LimitToCamp(bool only) {
  constexpr uint32_t kClosed = 1 << 3, kCamp = 1 << 4;
  myMask = only ? kCamp : ~(kClosed | kCamp | myClosed);
}

void Ground::SetAreaClosed(int32_t area, bool closed) {
  myClosed = closed ? myClosed | 1u << area : myClosed & ~(1u << area);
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
  auto path = Path(from, to);
  float length = path.empty() || Distance(path.back(), to) > 0.4f ? std::numeric_limits<float>::infinity() : 0;
  for (size_t i = 1; i < path.size(); ++i) length += Distance(path[i - 1], path[i]);
  return length;
}

}  // namespace sim
