// Bakes the shapes of a scene into its navigation mesh (NavMesh::Bake).

#include <recastnavigation/DetourAlloc.h>
#include <recastnavigation/DetourNavMesh.h>
#include <recastnavigation/DetourNavMeshBuilder.h>
#include <recastnavigation/Recast.h>

#include <numbers>

#include "engine/navigation.h"
#include "engine/register_component.h"

REGISTER_COMPONENT(NavShape)
REGISTER_COMPONENT(NavGround)
REGISTER_COMPONENT(NavObstacle)
REGISTER_COMPONENT(NavArea)
REGISTER_COMPONENT(NavSettings)

namespace {

constexpr float kCellHeight = 0.05f;  // Heights are multiples of it.

void Require(bool done, const char* what) {
  if (!done) throw AccessError(std::string("the navigation mesh can't be baked: ") + what);
}

// While a mesh is baked, 0 means that there is no ground, so that all areas are counted from 1.
uint8_t AreaOf(const NavShape& shape) {
  Require(shape.area >= 0 && shape.area < 32, "areas go from 0 to 31");
  return static_cast<uint8_t>(shape.area + 1);
}

// The corners of a shape's top (level 0.5) or bottom (-0.5), in the world. Round shapes have many.
std::vector<Vector3> Rim(const NavShape& shape, float level) {
  std::vector<Vector3> corners;
  int cornerCount = shape.round ? 24 : 4;
  for (int i = 0; i < cornerCount; ++i) {
    // The first corner is turned away from the z axis by half the angle between two corners. So those of a box lie at
    // 45 degrees, 135 and so on, where the signs of sine and cosine tell them apart.
    float angle = (static_cast<float>(i) + 0.5f) * 2 * std::numbers::pi_v<float> / static_cast<float>(cornerCount);
    Vector3 corner{std::sin(angle) / 2, level, std::cos(angle) / 2};
    if (!shape.round) corner = {std::copysign(0.5f, corner.x), level, std::copysign(0.5f, corner.z)};
    corners.push_back(shape.node->ToWorld(shape.center + shape.size * corner));
  }
  return corners;
}

// The outline around points as seen from above: first along one side from the lowest x to the highest, then back along
// the other. A point is dropped when the outline would bend inwards there.
std::vector<Vector3> Hull(std::vector<Vector3> points) {
  std::ranges::sort(points, {}, [](Vector3 point) { return std::pair(point.x, point.z); });
  std::vector<Vector3> hull;
  for (int side = 0; side < 2; ++side) {
    size_t first = hull.size();
    for (Vector3 point : points) {
      while (hull.size() >= first + 2 && Vector3::Cross(hull.back() - hull.end()[-2], point - hull.back()).y <= 0)
        hull.pop_back();
      hull.push_back(point);
    }
    hull.pop_back();  // It is the first point of the other side.
    std::ranges::reverse(points);
  }
  return hull;
}

// Gives the area to all ground on which a walker would touch the shape, be it only with his head.
void Mark(rcContext& context, rcCompactHeightfield& field, const NavShape& shape, uint8_t area, float walkerHeight) {
  auto corners = Rim(shape, /*level=*/0.5f);
  for (Vector3 corner : Rim(shape, /*level=*/-0.5f)) corners.push_back(corner);
  auto [low, high] = std::ranges::minmax(corners, {}, &Vector3::y);
  auto hull = Hull(corners);
  // The cell more at the top is there because heights are rounded up.
  rcMarkConvexPolyArea(&context, &hull[0].x, static_cast<int>(hull.size()), low.y - walkerHeight, high.y + kCellHeight,
                       area, field);
}

template <class T>
auto Held(T* made, void (*free)(T*)) {
  return std::unique_ptr<T, void (*)(T*)>(made, free);
}

}  // namespace

std::string NavMesh::Bake(const Node& root) {
  auto grounds = root.GetAll<NavGround>();
  if (grounds.empty()) return {};
  const NavSettings defaults;
  auto given = root.GetBelow<NavSettings>();
  const NavSettings& settings = given ? *given : defaults;
  const float cell = settings.cellSize;
  const int height = static_cast<int>(std::ceil(settings.agentHeight / kCellHeight)),
            climb = static_cast<int>(settings.stepHeight / kCellHeight);

  std::vector<Vector3> corners;
  std::vector<uint8_t> areas;
  for (auto* ground : grounds) {
    auto top = Rim(*ground, /*level=*/0.5f);
    for (auto& corner : top) corner.y -= kCellHeight / 2;  // heights are rounded up
    for (size_t i = 2; i < top.size(); ++i) {              // triangles that all begin at the first corner
      corners.insert(corners.end(), {top[0], top[i - 1], top[i]});
      areas.push_back(AreaOf(*ground));
    }
  }
  Vector3 min, max;
  rcCalcBounds(&corners[0].x, static_cast<int>(corners.size()), &min.x, &max.x);
  min.y = std::floor(min.y) - 1;
  max.y += 1;
  Require(cell > 0 && (max.x - min.x) * (max.z - min.z) < 2e7f * cell * cell, "it has too many cells");
  int width = 0, depth = 0;
  rcCalcGridSize(&min.x, &max.x, cell, &width, &depth);

  rcContext context(/*state=*/false);  // without a log and times
  auto solid = Held(rcAllocHeightfield(), rcFreeHeightField);
  auto field = Held(rcAllocCompactHeightfield(), rcFreeCompactHeightfield);
  Require(
      rcCreateHeightfield(&context, *solid, width, depth, &min.x, &max.x, cell, kCellHeight) &&
          rcRasterizeTriangles(&context, &corners[0].x, areas.data(), static_cast<int>(areas.size()), *solid, climb),
      "ground");
  rcFilterWalkableLowHeightSpans(&context, height, *solid);
  Require(rcBuildCompactHeightfield(&context, height, climb, *solid, *field), "ground");

  for (auto* obstacle : root.GetAll<NavObstacle>())
    Mark(context, *field, *obstacle, RC_NULL_AREA, settings.agentHeight);
  Require(rcErodeWalkableArea(&context, static_cast<int>(std::lround(settings.agentRadius / cell)), *field), "edges");
  for (auto* area : root.GetAll<NavArea>()) Mark(context, *field, *area, AreaOf(*area), settings.agentHeight);

  auto contours = Held(rcAllocContourSet(), rcFreeContourSet);
  auto polygons = Held(rcAllocPolyMesh(), rcFreePolyMesh);
  Require(
      rcBuildDistanceField(&context, *field) &&
          rcBuildRegions(&context, *field, /*borderSize=*/0, /*minRegionArea=*/25, /*mergeRegionArea=*/400) &&
          rcBuildContours(&context, *field, /*maxError=*/1.1f, /*maxEdgeLen=*/static_cast<int>(8 / cell), *contours) &&
          rcBuildPolyMesh(&context, *contours, DT_VERTS_PER_POLYGON, *polygons),
      "polygons");
  for (int i = 0; i < polygons->npolys; ++i) {
    polygons->flags[i] = 1;
    --polygons->areas[i];  // counted from 0 again, see AreaOf
  }

  dtNavMeshCreateParams mesh{};
  mesh.verts = polygons->verts;
  mesh.vertCount = polygons->nverts;
  mesh.polys = polygons->polys;
  mesh.polyCount = polygons->npolys;
  mesh.nvp = polygons->nvp;
  mesh.polyAreas = polygons->areas;
  mesh.polyFlags = polygons->flags;
  rcVcopy(mesh.bmin, polygons->bmin);
  rcVcopy(mesh.bmax, polygons->bmax);
  mesh.walkableHeight = settings.agentHeight;
  mesh.walkableRadius = settings.agentRadius;
  mesh.walkableClimb = settings.stepHeight;
  mesh.cs = cell;
  mesh.ch = kCellHeight;
  mesh.buildBvTree = true;
  uint8_t* data = nullptr;
  int size = 0;
  Require(dtCreateNavMeshData(&mesh, &data, &size), "no ground is left");
  reinterpret_cast<dtMeshHeader*>(data)->userId = static_cast<uint32_t>(size);
  std::string baked(reinterpret_cast<char*>(data), static_cast<size_t>(size));
  dtFree(data);
  return baked;
}
