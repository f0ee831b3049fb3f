#include "presentation/visual_field.h"

#include "engine/camera.h"
#include "engine/register_component.h"

REGISTER_COMPONENT(VisualFieldManager)

namespace {

constexpr int32_t kNegative = 16384;  // added to the amount of a negative coordinate, in its half of a cell's key

int32_t KeyOf(VisualFieldManager::Coordinate cell) {
  auto half = [](int32_t value) { return static_cast<uint32_t>(value >= 0 ? value : kNegative - value); };
  return static_cast<int32_t>(half(cell.x) << 16 | half(cell.z));
}

// How much a camera sees from bottom to top at that distance. `fieldOfView` is in degrees.
float ViewHeight(float distance, float fieldOfView) {
  constexpr float kRadians = 0.017453292f;  // in a degree
  return distance * 2 * std::tan(fieldOfView / 2 * kRadians);
}

}  // namespace

void VisualFieldManager::Created() { SetInstance(); }
Weak<Camera> VisualFieldManager::myVisualCamera() const { return myCamera ? myCamera : Camera::Main(); }

// ---- cells

VisualFieldManager::Coordinate VisualFieldManager::Vector2Coordinate(Vector3 pos) const {
  auto cell = [this](float coordinate) {
    // With half a cell added, the cast to a whole number finds the nearest cell.
    float number = (coordinate + std::copysign(myVisualGridSize / 2, coordinate)) / myVisualGridSize;
    // KeyOf has no room for cells farther out.
    return std::isnan(number) ? 0 : static_cast<int32_t>(std::clamp<float>(number, 1 - kNegative, kNegative));
  };
  return {cell(pos.x), cell(pos.z)};
}

int32_t VisualFieldManager::Vector2Grid(Vector3 pos) const { return KeyOf(Vector2Coordinate(pos)); }
Vector3 VisualFieldManager::Vector2GridPos(Vector3 pos) const { return Grid2Vector(Vector2Grid(pos)); }

Vector3 VisualFieldManager::Grid2Vector(int32_t key) const {
  auto number = [](int32_t half) { return static_cast<float>(half <= kNegative ? half : kNegative - half); };
  return Vector3{number(key >> 16), 0, number(key & 0xFFFF)} * myVisualGridSize;
}

bool VisualFieldManager::Block::Contains(Coordinate cell) const {
  return std::abs(cell.x - middle.x) <= reach.x && std::abs(cell.z - middle.z) <= reach.z;
}

// ---- systems

int32_t VisualFieldManager::RegisterVisualSystem(VisualCallback visualInCallback, VisualCallback visualOutCallback,
                                                 std::initializer_list<VisualFieldOption> options) {
  VisualSystem system{{}, std::move(visualInCallback), std::move(visualOutCallback)};
  // The remainder keeps the shift within the 32 bits, whatever number comes as an option.
  for (auto option : options) system.VisualOption |= 1u << (static_cast<uint32_t>(option) % 32);
  ++myVisualIndex;
  myVisualSystemDict.Add(myVisualIndex, std::move(system));
  return myVisualIndex;
}

void VisualFieldManager::UnregisterVisualSystem(int32_t visualIndex) {
  if (!myVisualSystemDict.erase(visualIndex))
    LogUtils::Error("NO visual system found with index {} while unregistering", visualIndex);
}

bool VisualFieldManager::AddVisualObj(int32_t visualIndex, Vector3 pos, int32_t id) {
  auto* system = myVisualSystemDict.Find(visualIndex);
  if (!system) {
    LogUtils::Error("NO visual system found with index {} while adding visual object", visualIndex);
    return false;
  }
  system->VisualObjDict[Vector2Grid(pos)].Add(id);
  return myBlock.Contains(Vector2Coordinate(pos));
}

void VisualFieldManager::RemoveVisualObj(int32_t visualIndex, Vector3 pos, int32_t id) {
  auto* system = myVisualSystemDict.Find(visualIndex);
  if (!system) return LogUtils::Error("NO visual system found with index {} while removing visual object", visualIndex);
  auto cell = system->VisualObjDict.find(Vector2Grid(pos));
  if (cell != system->VisualObjDict.end() && !cell->second.erase(id))
    LogUtils::Error("NO object({}) found while removing", id);
}

// ---- the view

// Where the camera looks at the ground, or the ground below the camera if it doesn't look down. Notes how far away that
// is, for VisualScale.
Vector3 VisualFieldManager::VisualPos() {
  Node& eye = *myVisualCamera()->node;
  Vector3 from = eye.Position(), ahead = eye.Forward();
  float distance = (mySceneGroundHeight - from.y) / ahead.y;
  if (!std::isfinite(distance) || distance < 0) return {from.x, mySceneGroundHeight, from.z};
  myCameraDist = std::max(distance, myCameraStandardDist);
  return from + ahead * distance;
}

// By what factor the block of cells grows, as the camera sees more than at its usual distance. 1 is its usual size.
float VisualFieldManager::VisualScale() {
  if (myStandardFrustumHeight == 0) myStandardFrustumHeight = ViewHeight(myCameraStandardDist, myCameraStandardFov);
  float ratio = ViewHeight(myCameraDist, myVisualCamera()->fieldOfView) / myStandardFrustumHeight;
  // The larger the cells are, the fewer of them are added. A difference that comes from rounding must not widen the
  // block.
  float scale = ratio > 1.0001f ? (ratio - 1) / myVisualGridSize + 1 : 1;
  return myMaxVisualScale > 0 ? std::min(scale, myMaxVisualScale) : scale;
}

// Finds the block of cells that the camera sees, and tells all systems which cells have come or gone.
void VisualFieldManager::LateFrame() {
  constexpr float kMostCells = 256;  // cells to each side at most, for a camera that looks almost level
  if (!myVisualCamera() || myCameraStandardDist == 0 || myCameraStandardFov == 0) return;  // not set up yet
  Coordinate middle = Vector2Coordinate(VisualPos());
  auto widened = [scale = VisualScale(), kMostCells](int32_t cells) {
    return static_cast<int32_t>(std::min(kMostCells, std::ceil(scale * static_cast<float>(cells))));
  };
  Coordinate reach{widened(myVisualFieldWidth), widened(myVisualFieldHeight)};
  if (middle == myBlock.middle && reach == myBlock.reach) return;
  // One block grows with what the camera sees, the other one never exceeds the standard size. `wide` and `plain` are
  // the two as they were until now.
  Block wide = std::exchange(myBlock, {middle, reach});
  Block plain = std::exchange(
      myNoScaleBlock, {middle, {std::min(reach.x, myVisualFieldWidth), std::min(reach.z, myVisualFieldHeight)}});
  for (int32_t index = 1; index <= myVisualIndex; ++index) {
    auto* system = myVisualSystemDict.Find(index);
    if (!system) continue;  // It has unregistered.
    auto [before, now] =
        IsNoVisualScale(system->VisualOption) ? std::pair(plain, myNoScaleBlock) : std::pair(wide, myBlock);
    // Cells that lie in the first block but not in the second one.
    ReportCells(index, before, now, &VisualSystem::VisualOutCallback);
    ReportCells(index, now, before, &VisualSystem::VisualInCallback);
  }
}

// Calls a callback of the system for each of the cells in which it has objects, `except` those of another block. The
// callback gets a copy of their ids, as it may add and remove objects.
void VisualFieldManager::ReportCells(int32_t visualIndex, const Block& cells, const Block& except,
                                     VisualCallback VisualSystem::* callback) {
  for (int32_t z = cells.middle.z - cells.reach.z; z <= cells.middle.z + cells.reach.z; ++z) {
    for (int32_t x = cells.middle.x - cells.reach.x; x <= cells.middle.x + cells.reach.x; ++x) {
      // Asked for anew at each cell, as the callback for the last one may have unregistered the system.
      auto* system = except.Contains({x, z}) ? nullptr : myVisualSystemDict.Find(visualIndex);
      if (!system) continue;
      auto ids = system->VisualObjDict.find(KeyOf({x, z}));
      if (ids != system->VisualObjDict.end() && !ids->second.empty())
        Guard([call = system->*callback, copy = ids->second] { call(copy); });
    }
  }
}
