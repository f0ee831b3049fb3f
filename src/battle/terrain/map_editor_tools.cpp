#include "battle/terrain/map_editor_tools.h"

#include "battle/objects/entity_holders.h"
#include "core/random_utils.h"
#include "engine/camera.h"
#include "engine/input.h"
#include "engine/physics.h"
#include "model/grid_terrain_info.h"

[[maybe_unused]] static const bool sRegistered =
    RegisterClasses<EditorMarker, EditorAiPos, EditorAiHidePos, EditorAiRiverPos, EditorNpcPos,
                    EditorFixtureBlockSpawnPos, EditorSpawnPos, EditorStartPos, EditorGridTerrain, AutoSpawnGroup,
                    AutoSpawnPos, MyGameGridTerrainInfo, GridTerrainConfig, GridTerrainCompute,
                    GridTerrainTouchPlane>();

// All components of a kind in the scene.
template <class T>
static List<Weak<T>> AllInScene() {
  List<Weak<T>> all;
  for (auto* root : World::Roots())
    for (auto* component : root->GetAll<T>()) all.push_back(component);
  return all;
}

// ---- markers

using Gizmo = EditorMarker::Gizmo;
static Gizmo Ball(float radius, Color color) { return {Vector3{2, 2, 2} * radius, true, color}; }
static Color ColorAt(const List<Color>& colors, int index, Color otherwise = {}) {
  return colors.HasIndex(index) ? colors[static_cast<size_t>(index)] : otherwise;
}

Gizmo EditorAiPos::GetGizmo() const { return Ball(0.1f, myColor); }
Gizmo EditorNpcPos::GetGizmo() const { return {{0.3f, 1, 0.3f}, false, myColor}; }
Gizmo EditorFixtureBlockSpawnPos::GetGizmo() const { return Ball(0.3f, myColor); }
Gizmo EditorSpawnPos::GetGizmo() const { return Ball(0.5f, ColorAt(myColors, myIndex)); }
Gizmo EditorStartPos::GetGizmo() const { return {{0.5f, 0.5f, 0.5f}, false, ColorAt(myColors, myFaction)}; }
Gizmo EditorGridTerrain::GetGizmo() const {
  return {{1, 1, 1}, false, ColorAt(myIdColorList, myIdList.IndexOf(myClassId), ColorAt(myColors, myIndex))};
}

// ---- scattering

using Cell = AutoSpawnGroup::Cell;
static std::array<Cell, 4> Beside(Cell c) { return {{{c.x, c.y + 1}, {c.x, c.y - 1}, {c.x - 1, c.y}, {c.x + 1, c.y}}}; }

// The cells at most `reach` away from the middle one, to each side and diagonally.
static std::vector<Cell> Square(Cell middle, int32_t reach) {
  std::vector<Cell> cells;
  for (int32_t x = middle.x - reach; x <= middle.x + reach; ++x)
    for (int32_t y = middle.y - reach; y <= middle.y + reach; ++y) cells.push_back({x, y});
  return cells;
}

bool AutoSpawnGroup::OutOfRange(Cell c) const { return c.x < 0 || c.x >= myWidth || c.y < 0 || c.y >= myHeight; }
size_t AutoSpawnGroup::IndexOf(Cell cell) const {
  return static_cast<size_t>(cell.x) * static_cast<size_t>(myHeight) + static_cast<size_t>(cell.y);
}

// The middle of a cell in the world, at the height of the group's node, even if that is tilted. Cells are one unit
// wide, and the node stands in the middle of them. If their number is odd, one more lies on its positive side.
Vector3 AutoSpawnGroup::Transform2WorldPos(Cell cell) const {
  int32_t x = cell.x - myWidth / 2;
  int32_t z = cell.y - myHeight / 2;
  auto place = node->ToWorld({static_cast<float>(x) + 0.5f, 0, static_cast<float>(z) + 0.5f});
  return {place.x, node->Position().y, place.z};
}

// The cell at a place, counted from a corner of the field in whose middle the node stands. It may lie outside of the
// field. This is the opposite of Transform2WorldPos.
Cell AutoSpawnGroup::Transform2GridPos(const Vector3& worldPos) const {
  auto local = node->ToLocal(worldPos);
  auto halfWidth = static_cast<float>(myWidth / 2);
  auto halfHeight = static_cast<float>(myHeight / 2);
  return {static_cast<int32_t>(local.x + halfWidth), static_cast<int32_t>(local.z + halfHeight)};
}

// Whether the rectangle, of which Hx and Hy are half the sides, contains the point as seen from above.
bool AutoSpawnGroup::RectContains(const Vector3& point, const Vector3& rectPos, const Quaternion& rectRot,
                                  const PhyRectInfo& rect) {
  auto local = rectRot.Inverse() * Vector3{point.x - rectPos.x, 0, point.z - rectPos.z};
  return std::abs(local.x - rect.Center.x) < rect.Hx && std::abs(local.z - rect.Center.y) < rect.Hy;
}

// Whether the middle of the cell lies in an obstacle. Only rectangles count as such.
bool AutoSpawnGroup::IsInWall(Cell cell) const {
  return !OutOfRange(cell) && std::ranges::any_of(myPhyList, [&](const Weak<MyPhyInfo>& shape) {
    auto rect = shape->GetInfo().As<PhyRectInfo>();
    return rect && RectContains(Transform2WorldPos(cell), shape->node->Position(), shape->node->Rotation(), *rect);
  });
}

// Finds out which cells lie in or beside the scene's obstacles.
void AutoSpawnGroup::Init() {
  LogUtils::Debug("Init Grids");
  myPhyList = AllInScene<MyPhyInfo>();
  myPosList.clear();
  auto groundAt = [this](Cell cell) {
    auto inWall = [this](Cell tested) { return IsInWall(tested); };
    if (inWall(cell)) return Ground::Wall;
    return std::ranges::any_of(Beside(cell), inWall) ? Ground::NextToWall : Ground::Free;
  };
  for (int32_t x = 0; x < myWidth; ++x)
    for (int32_t y = 0; y < myHeight; ++y) myPosList.push_back(groundAt({x, y}));
  LogUtils::Debug("Init Grids Complete");
}

void AutoSpawnGroup::Generate() {
  Init();
  for (auto* rectangle : node->GetAll<AutoSpawnPos>()) rectangle->Generate();
}

// Scatters places over an area, with free space around each. Absent if the density is 0, or if the area doesn't lie
// within the group, whose last row and column always stay free.
List<Vector3> AutoSpawnGroup::Random(const Area& area) {
  auto [x, y] = area.first;
  if (x < 0 || y < 0 || x + area.width >= myWidth || y + area.height >= myHeight || area.density == 0) return Absent;
  if (myPosList.empty()) Init();
  myUsedArea[area.index].clear();

  // There are as many attempts as places with their spacing fit into the area. On average one of `oneIn` is made.
  int32_t side = 2 * std::max(0, area.spacing) + 1;
  int32_t oneIn = std::max(1, static_cast<int32_t>(1 / area.density));

  List<Vector3> places = Empty;
  for (int32_t attempts = (area.width / side) * (area.height / side); attempts > 0; --attempts) {
    if (RandomUtils::Range(0, oneIn) != 0) continue;
    auto cell = FindPos({RandomUtils::Range(x, x + area.width), RandomUtils::Range(y, y + area.height)}, area);
    if (!cell) break;
    SetUsed(*cell, area);
    places.push_back(Transform2WorldPos(*cell));
  }
  return places;
}

// Finds a free place by a depth-first search within the area; empty if there is none.
std::optional<Cell> AutoSpawnGroup::FindPos(Cell start, const Area& area) const {
  Set<size_t> visited;
  for (std::vector<Cell> open{start}; !open.empty();) {
    Cell cell = open.back();
    open.pop_back();
    int32_t x = cell.x - area.first.x;
    int32_t y = cell.y - area.first.y;
    if (x < 0 || x >= area.width || y < 0 || y >= area.height || !visited.Add(IndexOf(cell))) continue;
    if (CanPutPos(cell, area)) return cell;
    auto beside = Beside(cell);
    open.insert(open.end(), beside.rbegin(), beside.rend());
  }
  return std::nullopt;
}

// Whether the cell and its surroundings are free for another place, and near a wall if the area wants that.
bool AutoSpawnGroup::CanPutPos(Cell cell, const Area& area) const {
  bool nearWall = false;
  for (Cell neighbour : Square(cell, area.spacing)) {
    if (OutOfRange(neighbour) || myUsedArea.at(area.index).contains(IndexOf(neighbour))) return false;
    Ground ground = myPosList[IndexOf(neighbour)];
    if (ground == Ground::Wall) return false;
    nearWall |= ground == Ground::NextToWall;
  }
  return nearWall || !area.closeWall;
}

void AutoSpawnGroup::SetUsed(Cell cell, const Area& area) {
  for (Cell used : Square(cell, area.spacing)) myUsedArea[area.index].Add(IndexOf(used));
}

// Fills this rectangle of its group, around its own node, with copies of a marker at random places.
void AutoSpawnPos::Generate() {
  if (myWidth < myMinSpace || myHeight < myMinSpace) return;
  node->DestroyChildren();
  auto& group = *node->GetAbove<AutoSpawnGroup>();
  auto halfWidth = static_cast<float>(myWidth / 2);
  auto halfHeight = static_cast<float>(myHeight / 2);
  auto first = group.Transform2GridPos(node->Position() - Vector3{halfWidth, 0, halfHeight});
  auto places = group.Random({.first = first,
                              .width = myWidth,
                              .height = myHeight,
                              .density = myDensity,
                              .spacing = myMinSpace,
                              .closeWall = myCloseWall,
                              .index = myIndex});
  for (auto& place : places) {
    auto* marker = myPosPrefab->Copy(node);
    marker->name = myPosPrefab->name + "_" + std::to_string(marker->SiblingIndex());
    marker->SetActive(true);
    marker->SetPosition(place);
  }
}

// ---- painting

void GridTerrainTouchPlane::Started() {
  myConfig = World::FindComponent<GridTerrainConfig>();
  Refresh();
}

void GridTerrainTouchPlane::Place(Node& marker, const Vector3& position) const {
  marker.SetPosition({position.x, myConfig->gridHeight, position.z});
}

// Finds the markers that stand in the scene already, one for each cell.
void GridTerrainTouchPlane::Refresh() {
  if (!myInfo) myInfo = World::FindComponent<MyGameGridTerrainInfo>();
  if (!myInfo) return;

  myDict.clear();
  auto markers = AllInScene<EditorGridTerrain>();
  for (auto& marker : markers) {
    int32_t grid = myInfo->Grid().Vector2Grid(marker->node->Position());
    if (!myDict.contains(grid)) {
      myDict[grid] = marker;
      continue;
    }
    // A second marker in the same cell gets the colour of no terrain, so that it stands out.
    marker->myIndex = 0;
    Place(*marker->node, marker->node->Position());
    auto middle = myInfo->Grid().Grid2Vector(grid);
    LogUtils::Debug("grid duplicate {}, ({}, {}, {})", grid, middle.x, middle.y, middle.z);
  }
  LogUtils::Debug("grid duplicate {} in total {}", markers.size() - myDict.size(), markers.size());
}

void GridTerrainTouchPlane::ClearTerrain(const Vector3& point) {
  int32_t grid = myInfo->Grid().Vector2Grid(point);
  if (auto marker = myDict.Get(grid)) marker->node->Destroy();
  myDict.erase(grid);
}

// Marks the cell at a point as of the terrain that is chosen in the GridTerrainConfig. No terrain erases it.
void GridTerrainTouchPlane::DrawTerrain(const Vector3& point) {
  ClearTerrain(point);
  auto info = GridTerrainManager::GetGridTerrainInfo(myConfig->gridClassId);
  if (!info || info->Type == GridTerrainType::None) return;
  Weak<EditorGridTerrain> marker = myConfig->myGridPrefab->Copy(myConfig->mySlot.get())->Get<EditorGridTerrain>();
  marker->node->SetActive(true);
  marker->myIndex = static_cast<int32_t>(info->Type);
  marker->myClassId = info->ClassId;
  Place(*marker->node, myInfo->Grid().Vector2GridPos(point));
  myDict[myInfo->Grid().Vector2Grid(point)] = marker;
}

// For who builds a map: the mouse paints cells, its right button erases them, and W, A, S and D move the camera.
void GridTerrainTouchPlane::EachFrame() {
  if (!myInfo) return;
  if (auto camera = Camera::Main()) {
    bool erases = Input::IsRightButtonHeld();
    if (erases || Input::IsPointerHeld()) {
      if (auto hit = Physics::Raycast(camera->View().ScreenRay(Input::PointerPosition()), /*maxDistance=*/1000,
                                      Layers::Mask({"GridTerrain"}))) {
        if (erases)
          ClearTerrain(hit->point);
        else
          DrawTerrain(hit->point);
      }
    }

    auto held = [](KeyCode key) { return Input::IsKeyHeld(key) ? 1.f : 0.f; };
    Vector3 direction{held(KeyCode::D) - held(KeyCode::A), 0, held(KeyCode::W) - held(KeyCode::S)};
    camera->node->SetPosition(camera->node->Position() + direction * (myConfig->myCameraMoveSpeed * FrameTime::delta));
  }

  auto offset = myInfo->myInfo->GridPositionOffset;
  Vector3 pos{offset.x, myConfig->gridHeight, offset.y};
  // The grid has been moved, and its markers follow.
  if (prePos == pos) return;
  prePos = pos;
  for (auto& [grid, marker] : myDict)
    if (marker) Place(*marker->node, myInfo->Grid().Grid2Vector(grid));
}
