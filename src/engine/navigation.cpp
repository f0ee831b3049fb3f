#include "engine/navigation.h"

#include <recastnavigation/DetourNavMesh.h>
#include <recastnavigation/DetourNavMeshQuery.h>

#include <cstring>

#include "engine/register_component.h"
#include "engine/world.h"

REGISTER_COMPONENT(NavAgent)

namespace {

constexpr int kMostPolygons = 512;  // that a path or ray may pass

float FlatDistance(Vector3 a, Vector3 b) { return std::hypot(a.x - b.x, a.z - b.z); }

Ref<NavMesh>& CurrentMesh() {
  static auto& mesh = *new Ref<NavMesh>;
  return mesh;
}
std::string sCurrentScene;  // to which CurrentMesh belongs

}  // namespace

struct NavMesh::Data {
  struct Spot {             // a point on the mesh
    dtPolyRef polygon = 0;  // 0 when there is none
    Vector3 position;
  };
  std::string bytes;
  dtNavMesh mesh;
  dtNavMeshQuery query;
  dtQueryFilter filter;
  uint32_t openAreas = kAllAreas;  // see Open

  // Sets which areas the next searches may use. The library's filter knows only 16 flags, where we have 32 areas. So
  // each polygon has one flag, and those of closed areas lose it.
  void Open(uint32_t areas) {
    if (areas == openAreas) return;
    openAreas = areas;
    auto& tile = *std::as_const(mesh).getTile(0);
    for (auto& polygon : std::span(tile.polys, static_cast<size_t>(tile.header->polyCount)))
      polygon.flags = areas >> polygon.getArea() & 1;
  }

  // The library's search crashes when its squared distances overflow.
  static bool IsInRange(Vector3 to) { return to.IsFinite() && Vector3::Distance(to, {}) < kAnyDistance; }

  // The nearest point to the middle of a box, with polygon 0 when the box holds none. `extents` are half its size.
  Spot NearestInBox(Vector3 middle, Vector3 extents) const {
    Spot spot;
    if (IsInRange(middle)) query.findNearestPoly(&middle.x, &extents.x, &filter, &spot.polygon, &spot.position.x);
    return spot;
  }
  // Where a vertical line through the point meets the mesh. Polygon 0 when it doesn't within kHeight.
  Spot StraightBelowOrAbove(Vector3 point, uint32_t areas) {
    constexpr float kSlack = 0.02f;  // units to each side
    constexpr float kHeight = 3;     // units up and down
    Open(areas);
    Spot spot = NearestInBox(point, {kSlack, kHeight, kSlack});
    // In a corner of the box the mesh may still be further away.
    return spot.polygon && FlatDistance(spot.position, point) <= kSlack ? spot : Spot();
  }
  // The nearest point of the whole mesh. This looks at all polygons, which takes long.
  Spot NearestAnywhere(Vector3 to) const {
    Spot nearest;
    auto& tile = *mesh.getTile(0);
    for (int i = 0; i < tile.header->polyCount && IsInRange(to); ++i) {
      bool isOpen = tile.polys[i].flags != 0;
      if (!isOpen) continue;
      // The library refers to a polygon by its tile and its index there, both in one number.
      Spot spot{mesh.getPolyRefBase(&tile) | static_cast<dtPolyRef>(i), {}};
      query.closestPointOnPoly(spot.polygon, &to.x, &spot.position.x, /*isAbove=*/nullptr);
      if (!nearest.polygon || Vector3::Distance(spot.position, to) < Vector3::Distance(nearest.position, to))
        nearest = spot;
    }
    return nearest;
  }
  // The nearest point in these areas, which then stay open for the caller's own searches. A point straight below or
  // above goes first, so that somebody on a slope isn't moved to the side.
  Spot Nearest(Vector3 to, uint32_t areas, float maxDistance = kAnyDistance) {
    constexpr float kNear = 2;  // units in which the quick search looks
    Spot spot = StraightBelowOrAbove(to, areas);
    if (!spot.polygon) {
      spot = NearestInBox(to, {kNear, kNear, kNear});
      // What was found in a corner of the box may be further away than a point beside the box.
      if (!spot.polygon || Vector3::Distance(spot.position, to) > kNear) spot = NearestAnywhere(to);
    }
    return Vector3::Distance(spot.position, to) <= maxDistance ? spot : Spot();
  }
  // The point moved up or down onto the polygon. One that is out of range stays where it is.
  Vector3 OnSurface(dtPolyRef polygon, Vector3 point) const {
    Vector3 closest = point;
    if (IsInRange(point)) query.closestPointOnPoly(polygon, &point.x, &closest.x, /*isAbove=*/nullptr);
    return {point.x, closest.y, point.z};
  }
};

NavMesh::NavMesh() : myData(new Data) {}
NavMesh::~NavMesh() = default;

Ref<NavMesh> NavMesh::Read(std::string_view baked) {
  dtMeshHeader header{};
  bool isWhole = false;
  if (baked.size() >= sizeof header) {
    std::memcpy(&header, baked.data(), sizeof header);
    // Bake has stored the size in the field that the library leaves to its users, so that a file cut short is noticed.
    isWhole = header.userId == baked.size();
  }

  Ref<NavMesh> read(new NavMesh);
  auto& data = *read->myData;
  data.bytes = baked;  // The library's mesh doesn't copy them.
  auto* bytes = reinterpret_cast<uint8_t*>(data.bytes.data());
  if (!isWhole || dtStatusFailed(data.mesh.init(bytes, static_cast<int>(baked.size()), /*flags=*/0)) ||
      dtStatusFailed(data.query.init(&data.mesh, /*maxNodes=*/2048)))
    throw AccessError("this is no navigation mesh");
  return read;
}

// Null if the scene has no mesh, or a broken one.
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

std::optional<Vector3> NavMesh::Nearest(Vector3 to, uint32_t mask, float maxDistance) const {
  auto spot = myData->Nearest(to, mask, maxDistance);
  return spot.polygon ? std::optional(spot.position) : std::nullopt;
}

bool NavMesh::Contains(Vector3 point, uint32_t mask) const {
  return myData->StraightBelowOrAbove(point, mask).polygon != 0;
}

NavMesh::Hit NavMesh::Raycast(Vector3 from, Vector3 to, uint32_t mask) const {
  auto start = myData->Nearest(from, mask);
  // Where nothing may be walked, the ray ends at its start.
  if (!start.polygon || !Data::IsInRange(to)) return {.blocked = true, .position = from};
  dtPolyRef passed[kMostPolygons];
  int count = 0;
  float part = 0;  // of the ray, before an edge stops it; 1 and more when none does
  Hit hit;
  myData->query.raycast(start.polygon, &start.position.x, &to.x, &myData->filter, &part, &hit.normal.x, passed, &count,
                        kMostPolygons);
  hit.blocked = part < 1;
  dtPolyRef last = count > 0 ? passed[count - 1] : start.polygon;
  // If no edge stops the ray, `part` may be far above 1, but Lerp never goes beyond `to`.
  hit.position = myData->OnSurface(last, Vector3::Lerp(start.position, to, part));
  hit.distance = Vector3::Distance(start.position, hit.position);
  return hit;
}

Vector3 NavMesh::Move(Vector3 from, Vector3 step, uint32_t mask) const {
  // In one long piece the library would find a way around obstacles, so the step is taken in short ones.
  constexpr float kLongestPiece = 0.5f;  // units
  constexpr float kMostPieces = 400;     // A very long step has longer ones.
  auto spot = myData->Nearest(from, mask);
  if (!spot.polygon || !step.IsFinite()) return from;
  float pieces = std::clamp(std::ceil(FlatDistance(step, {}) / kLongestPiece), 1.f, kMostPieces);
  Vector3 piece = Vector3{step.x, 0, step.z} * (1 / pieces);  // The height follows from the mesh.
  for (float i = 0; i < pieces; ++i) {
    Vector3 wanted = spot.position + piece, reached = spot.position;
    dtPolyRef passed[32];  // by this one piece
    int count = 0;
    myData->query.moveAlongSurface(spot.polygon, &spot.position.x, &wanted.x, &myData->filter, &reached.x, passed,
                                   &count, std::size(passed));
    // As numbers are rounded, a point exactly between two polygons can count as outside of both. The library then moves
    // the agent to the nearest wall, which may be far away. We know this case by its result: the agent would end up
    // further from the point than it stood before. It is put on the point instead.
    constexpr float kRounding = 0.001f;  // units
    if (FlatDistance(reached, wanted) > FlatDistance(spot.position, wanted) + kRounding) {
      if (auto there = myData->StraightBelowOrAbove(wanted, mask); there.polygon) spot = there;
      continue;
    }
    if (count > 0) spot.polygon = passed[count - 1];
    spot.position = myData->OnSurface(spot.polygon, reached);
  }
  return spot.position;
}

std::vector<Vector3> NavMesh::Path(Vector3 from, Vector3 to, uint32_t mask) const {
  auto start = myData->Nearest(from, mask), end = myData->Nearest(to, mask);
  if (!start.polygon || !end.polygon) return {};
  auto& query = myData->query;
  dtPolyRef polygons[kMostPolygons];
  int polygonCount = 0;
  query.findPath(start.polygon, end.polygon, &start.position.x, &end.position.x, &myData->filter, polygons,
                 &polygonCount, kMostPolygons);
  if (polygonCount == 0) return {};
  dtPolyRef last = polygons[polygonCount - 1];
  // Without a way to the end, the path leads to the nearest point that can be reached.
  if (last != end.polygon) query.closestPointOnPoly(last, &to.x, &end.position.x, /*isAbove=*/nullptr);

  std::vector<Vector3> corners(static_cast<size_t>(polygonCount) + 2);  // one for each polygon at most, and both ends
  int cornerCount = 0;
  query.findStraightPath(&start.position.x, &end.position.x, polygons, polygonCount, &corners[0].x, /*flags=*/nullptr,
                         /*polygonsOfCorners=*/nullptr, &cornerCount, static_cast<int>(corners.size()));
  corners.resize(static_cast<size_t>(cornerCount));
  return corners;
}

// ---- agents

void NavAgent::Enabled() {
  constexpr float kReach = 2;  // An agent that is further away stays beside the mesh.
  auto mesh = NavMesh::Current();
  auto position = mesh ? mesh->Nearest(node->Position(), areaMask, kReach) : std::nullopt;
  if (position) node->SetPosition(*position);
}

// Moves along the mesh, which stops the agent at its edges. A scene without a mesh stops nobody.
void NavAgent::Move(Vector3 step) {
  if (!IsActive() || !step.IsFinite()) return;
  auto mesh = NavMesh::Current();
  node->SetPosition(mesh ? mesh->Move(node->Position(), step, areaMask) : node->Position() + step);
}

bool NavAgent::IsOnNavMesh() const {
  auto mesh = NavMesh::Current();
  return IsActive() && (!mesh || mesh->Contains(node->Position(), areaMask));
}
