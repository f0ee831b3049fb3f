#include "engine/navigation.h"

#include <recastnavigation/DetourNavMesh.h>
#include <recastnavigation/DetourNavMeshQuery.h>

#include <cstring>

#include "engine/register.h"
#include "engine/world.h"

REGISTER_COMPONENT(NavAgent)

namespace {

constexpr int kMostPolygons = 512;  // of one way

float FlatDistance(Vector3 a, Vector3 b) { return std::hypot(a.x - b.x, a.z - b.z); }

Ref<NavMesh>& CurrentMesh() {
  static auto& mesh = *new Ref<NavMesh>;
  return mesh;
}
std::string sCurrentScene;

}  // namespace

struct NavMesh::Data {
  struct Spot {
    dtPolyRef polygon = 0;
    Vector3 position;
  };
  std::string bytes;
  dtNavMesh mesh;
  dtNavMeshQuery query;
  dtQueryFilter filter;
  uint32_t mask = kAllAreas;

  // A filter knows only 16 flags, so the polygons of closed areas lose theirs.
  void Open(uint32_t areas) {
    if (std::exchange(mask, areas) == areas) return;
    auto& tile = *std::as_const(mesh).getTile(0);
    for (auto& polygon : std::span(tile.polys, static_cast<size_t>(tile.header->polyCount)))
      polygon.flags = areas >> polygon.getArea() & 1;
  }

  // The library's search ends in a crash where its squared distances overflow.
  static bool IsInRange(Vector3 to) { return to.IsFinite() && Vector3::Distance(to, {}) < kAnyDistance; }

  Spot InBox(Vector3 to, Vector3 extents) const {
    Spot spot;
    if (IsInRange(to)) query.findNearestPoly(&to.x, &extents.x, &filter, &spot.polygon, &spot.position.x);
    return spot;
  }
  Spot Below(Vector3 point, uint32_t areas) {
    constexpr float kSlack = 0.02f, kHeight = 3;
    Open(areas);
    Spot spot = InBox(point, {kSlack, kHeight, kSlack});
    return spot.polygon && FlatDistance(spot.position, point) <= kSlack ? spot : Spot();
  }
  Spot Anywhere(Vector3 to) const {
    Spot best;
    auto& tile = *mesh.getTile(0);
    for (int i = 0; i < tile.header->polyCount && IsInRange(to); ++i) {
      if (tile.polys[i].flags == 0) continue;
      Spot spot{mesh.getPolyRefBase(&tile) | static_cast<dtPolyRef>(i), {}};
      query.closestPointOnPoly(spot.polygon, &to.x, &spot.position.x, nullptr);
      if (!best.polygon || Vector3::Distance(spot.position, to) < Vector3::Distance(best.position, to)) best = spot;
    }
    return best;
  }
  Spot Nearest(Vector3 to, uint32_t areas, float within = kAnyDistance) {
    Spot spot = Below(to, areas);
    constexpr float kNear = 2;
    if (!spot.polygon) {
      spot = InBox(to, {kNear, kNear, kNear});
      // A nearer one may lie outside of the box.
      if (!spot.polygon || Vector3::Distance(spot.position, to) > kNear) spot = Anywhere(to);
    }
    return Vector3::Distance(spot.position, to) <= within ? spot : Spot();
  }
  Vector3 OnSurface(dtPolyRef polygon, Vector3 point) const {
    Vector3 closest = point;
    if (IsInRange(point)) query.closestPointOnPoly(polygon, &point.x, &closest.x, nullptr);
    return {point.x, closest.y, point.z};
  }
};

NavMesh::NavMesh() : myData(new Data) {}
NavMesh::~NavMesh() = default;

Ref<NavMesh> NavMesh::Read(std::string_view baked) {
  dtMeshHeader header{};
  if (baked.size() >= sizeof header) std::memcpy(&header, baked.data(), sizeof header);
  Ref<NavMesh> read(new NavMesh);
  auto& data = *read->myData;
  data.bytes = baked;
  // The baker has left the size in place of a user's number.
  if (baked.empty() || header.userId != baked.size() ||
      dtStatusFailed(data.mesh.init(reinterpret_cast<uint8_t*>(data.bytes.data()), int(baked.size()), 0)) ||
      dtStatusFailed(data.query.init(&data.mesh, 2048)))
    throw AccessError("this is no navigation mesh");
  return read;
}

Ref<NavMesh> NavMesh::Load(std::string_view scene) {
  std::string path = fmt::format("NavMeshes/{}", scene);
  Text baked = Assets::read ? Assets::read(path) : Text();
  try {
    return baked.IsAbsent() ? nullptr : Read(baked);
  } catch (const std::exception& error) {
    LogUtils::Error("load asset failed: {}, {}", path, error.what());
    return nullptr;
  }
}

Ref<NavMesh> NavMesh::Current() {
  if (sCurrentScene != World::SceneName()) SetCurrent(Load(World::SceneName()));
  return CurrentMesh();
}

void NavMesh::SetCurrent(Ref<NavMesh> mesh) {
  sCurrentScene = World::SceneName();
  CurrentMesh() = std::move(mesh);
}

std::optional<Vector3> NavMesh::Nearest(Vector3 to, uint32_t mask, float within) const {
  auto spot = myData->Nearest(to, mask, within);
  return spot.polygon ? std::optional(spot.position) : std::nullopt;
}

bool NavMesh::Contains(Vector3 point, uint32_t mask) const { return myData->Below(point, mask).polygon; }

int32_t NavMesh::AreaAt(Vector3 point) const {
  uint8_t area = 0;
  return dtStatusSucceed(myData->mesh.getPolyArea(myData->Below(point, kAllAreas).polygon, &area)) ? area : -1;
}

NavMesh::Hit NavMesh::Raycast(Vector3 from, Vector3 to, uint32_t mask) const {
  auto start = myData->Nearest(from, mask);
  if (!start.polygon || !Data::IsInRange(to)) return {true, from};
  dtPolyRef passed[kMostPolygons];
  int count = 0;
  float part = 0;
  Hit hit;
  myData->query.raycast(start.polygon, &start.position.x, &to.x, &myData->filter, &part, &hit.normal.x, passed, &count,
                        kMostPolygons);
  hit.blocked = part < 1;
  hit.position =
      myData->OnSurface(count > 0 ? passed[count - 1] : start.polygon, Vector3::Lerp(start.position, to, part));
  hit.distance = Vector3::Distance(start.position, hit.position);
  return hit;
}

Vector3 NavMesh::Move(Vector3 from, Vector3 step, uint32_t mask) const {
  constexpr float kLongest = 0.5f, kMostPieces = 400;  // in one long piece he would find his way around obstacles
  auto at = myData->Nearest(from, mask);
  if (!at.polygon || !step.IsFinite()) return from;
  float pieces = std::clamp(std::ceil(FlatDistance(step, {}) / kLongest), 1.f, kMostPieces);
  for (float i = 0; i < pieces; ++i) {
    Vector3 to = at.position + Vector3{step.x, 0, step.z} * (1 / pieces), reached = at.position;
    dtPolyRef passed[32];
    int count = 0;
    myData->query.moveAlongSurface(at.polygon, &at.position.x, &to.x, &myData->filter, &reached.x, passed, &count,
                                   std::size(passed));
    if (count > 0) at.polygon = passed[count - 1];
    at.position = myData->OnSurface(at.polygon, reached);
  }
  return at.position;
}

std::vector<Vector3> NavMesh::Path(Vector3 from, Vector3 to, uint32_t mask) const {
  auto start = myData->Nearest(from, mask), end = myData->Nearest(to, mask);
  if (!start.polygon || !end.polygon) return {};
  auto& query = myData->query;
  dtPolyRef polygons[kMostPolygons];
  int count = 0;
  query.findPath(start.polygon, end.polygon, &start.position.x, &end.position.x, &myData->filter, polygons, &count,
                 kMostPolygons);
  if (count == 0) return {};
  if (polygons[count - 1] != end.polygon)
    query.closestPointOnPoly(polygons[count - 1], &to.x, &end.position.x, nullptr);
  std::vector<Vector3> corners(static_cast<size_t>(count) + 2);
  query.findStraightPath(&start.position.x, &end.position.x, polygons, count, &corners[0].x, nullptr, nullptr, &count,
                         int(corners.size()));
  corners.resize(static_cast<size_t>(count));
  return corners;
}

// ---- agents

void NavAgent::Enabled() {
  constexpr float kReach = 2;  // further away it stays beside the mesh
  auto mesh = NavMesh::Current();
  if (auto place = mesh ? mesh->Nearest(node->Position(), areaMask, kReach) : std::nullopt) node->SetPosition(*place);
}

void NavAgent::Move(Vector3 step) {
  if (!IsActive() || !step.IsFinite()) return;
  auto mesh = NavMesh::Current();
  node->SetPosition(mesh ? mesh->Move(node->Position(), step, areaMask) : node->Position() + step);
}

bool NavAgent::IsOnNavMesh() const {
  auto mesh = NavMesh::Current();
  return IsActive() && (!mesh || mesh->Contains(node->Position(), areaMask));
}
