#include "engine/ui/layout_groups.h"

#include <algorithm>
#include <climits>
#include <cmath>

#include "engine/register_component.h"
#include "engine/ui/node_rect.h"

REGISTER_COMPONENT(LayoutGroup)
REGISTER_COMPONENT(LinearGroup)
REGISTER_COMPONENT(HorizontalGroup)
REGISTER_COMPONENT(VerticalGroup)
REGISTER_COMPONENT(GridGroup)
REGISTER_COMPONENT(LayoutElement)
REGISTER_COMPONENT(SizeFitter)

// ---- what groups share

void LayoutGroup::Resized() { Layout::RebuildLater(node); }
void LayoutGroup::ChildrenChanged() { Layout::RebuildLater(node); }

std::vector<Node*> LayoutGroup::PlacedChildren() const {
  std::vector<Node*> items;
  items.reserve(node->Children().size());
  for (auto* child : node->Children()) {
    if (!child->IsActiveSelf() || !child->rect) continue;
    bool ignored = false;
    EachElement(*child, [&](UIElement& element) { ignored |= element.IgnoresLayout(); });
    if (!ignored) items.push_back(child);
  }
  return items;
}

void LayoutGroup::PlaceChild(Node& child, int axis, float from) {
  PlaceChild(child, axis, from, child.rect->Size()[axis]);
}
void LayoutGroup::PlaceChild(Node& child, int axis, float from, float size) {
  float edge = axis == 0 ? 0.f : 1.f;  // the left or the upper one, as y points up in a rectangle
  child.rect->Inset(axis, edge, from, size);
}

float LayoutGroup::Aligned(int axis) const {
  int index = static_cast<int>(alignment);  // three in a row, from the upper left corner
  int cell = axis == 0 ? index % 3 : index / 3;
  return static_cast<float>(cell) * 0.5f;
}

float LayoutGroup::ContentStart(int axis, float size) const {
  // The room beside the content, which the alignment divides among both sides.
  float spare = node->rect->Size()[axis] - static_cast<float>(padding.Total(axis)) - size;
  return static_cast<float>(padding.Start(axis)) + spare * Aligned(axis);
}

// ---- rows and columns

namespace {
struct ChildRoom {
  LayoutRoom room;  // without values below 0
  bool keepsSize;   // It asks for nothing, so that its present size counts.
};
ChildRoom RoomOf(const Node& child, int axis) {
  ChildRoom result{Layout::RequestedRoom(child, axis), /*keepsSize=*/false};
  LayoutRoom& room = result.room;
  if (room.preferred < 0) {  // It asks for nothing.
    result.keepsSize = true;
    room.min = room.preferred = child.rect->Size()[axis];
  }
  room.min = std::max(0.f, room.min);
  room.flexible = std::max(0.f, room.flexible);
  return result;
}

// How large a child becomes across the axis of a row or column that has `inner` units there.
float SizeAcross(const ChildRoom& child, float inner, bool stretch) {
  auto& room = child.room;
  if (child.keepsSize) {
    // RoomOf gives its present size as its minimum. With `stretch` that must not count: the size may come from a time
    // when the group was wider, and the child could never shrink again.
    if (stretch) return inner;
    return room.flexible > 0 ? std::max(inner, room.min) : room.min;
  }
  // A child that asks for a minimum gets it even where that is too wide.
  float wanted = stretch || room.flexible > 0 ? inner : std::min(inner, room.preferred);
  return std::max(wanted, room.min);
}
}  // namespace

void LinearGroup::Measure(int axis) {
  bool isMainAxis = axis == MainAxis();
  LayoutRoom total{0, 0, 0};
  int count = 0;
  for (auto* child : PlacedChildren()) {
    auto [room, keepsSize] = RoomOf(*child, axis);
    bool getsNewSize = isMainAxis ? expand : stretch;  // from Arrange
    if (getsNewSize && keepsSize) room.min = 0;        // Else it could never shrink again.
    if (isMainAxis) {                                  // They stand one behind the other.
      // Each child gets at least one share of the room that is left.
      if (expand) room.flexible = std::max(1.f, room.flexible);
      total = {total.min + room.min, total.preferred + room.preferred, total.flexible + room.flexible};
    } else {
      total = {std::max(total.min, room.min), std::max(total.preferred, room.preferred),
               std::max(total.flexible, room.flexible)};
    }
    ++count;
  }
  float spaces = isMainAxis && count > 1 ? spacing * static_cast<float>(count - 1) : 0;
  float around = static_cast<float>(padding.Total(axis)) + spaces;
  SetRoom(axis, {total.min + around, total.preferred + around, total.flexible});
}

void LinearGroup::Arrange(int axis) {
  auto children = PlacedChildren();
  float size = node->rect->Size()[axis];
  auto paddingSize = static_cast<float>(padding.Total(axis));
  if (axis != MainAxis()) {  // Each child is placed by itself.
    float inner = size - paddingSize;
    for (auto* child : children) {
      float childSize = SizeAcross(RoomOf(*child, axis), inner, stretch);
      PlaceChild(*child, axis, ContentStart(axis, childSize), childSize);
    }
    return;
  }

  // Along the main axis the children share the room.
  if (reverse) std::reverse(children.begin(), children.end());
  LayoutRoom total = RequestedRoom(axis);
  std::vector<LayoutRoom> rooms;
  for (auto* child : children) {
    auto [room, keepsSize] = RoomOf(*child, axis);
    if (expand) room.flexible = std::max(1.f, room.flexible);
    if (expand && keepsSize) {
      // Its present size may be the share that it got when fewer children were shown. It begins anew with nothing.
      // Measure has counted that size in total.preferred, but not in total.min.
      total.preferred -= room.preferred;
      room.min = room.preferred = 0;
    }
    rooms.push_back(room);
  }

  // Where there is too little room, each child gives up the same part of what it could do without. Where some is left,
  // each gets its share of that. If no child wants a share, all lie together where the alignment says.
  float left = size - total.preferred;  // below 0 when there is too little room
  float missingPart = 0;
  if (left < 0 && total.preferred > total.min) missingPart = std::min(1.f, -left / (total.preferred - total.min));
  float share = left > 0 && total.flexible > 0 ? left / total.flexible : 0;
  bool isAligned = left > 0 && share == 0;
  float start = isAligned ? ContentStart(axis, total.preferred - paddingSize) : static_cast<float>(padding.Start(axis));
  for (size_t i = 0; i < children.size(); ++i) {
    auto& room = rooms[i];
    float childSize = room.preferred - (room.preferred - room.min) * missingPart + room.flexible * share;
    PlaceChild(*children[i], axis, start, childSize);
    start += childSize + spacing;
  }
}

// ---- grids

// The upper left corner of a cell. Cells are filled line after line, which are rows or columns.
Vector2 GridCells::operator[](int index) const {
  int line = index / length, indexInLine = index % length;
  int column = byRows ? indexInLine : line;
  int row = byRows ? line : indexInLine;
  int cell[2] = {column, row};
  for (int axis : {0, 1})
    if (mirrored[axis]) cell[axis] = used[axis] - 1 - cell[axis];
  return first + Vector2{static_cast<float>(cell[0]), static_cast<float>(cell[1])} * step;
}

// Rooms and counts that are rounded may be off by so much.
constexpr float kRoundingError = 0.001f;

int GridGroup::CellsThatFit(int axis) const { return CellsThatFit(axis, node->rect->Size()[axis]); }
int GridGroup::CellsThatFit(int axis, float size) const {
  float step = cellSize[axis] + spacing[axis];
  if (step <= 0) return INT_MAX;
  // The last cell has no space behind it.
  float room = size - static_cast<float>(padding.Total(axis)) + spacing[axis] + kRoundingError;
  return std::max(1, static_cast<int>(std::floor(room / step)));
}

void GridGroup::Measure(int axis) {
  auto count = static_cast<float>(PlacedChildren().size());
  auto fixedCount = static_cast<float>(std::max(1, constraintCount));
  float least, wanted;  // how many cells lie side by side on this axis
  if (constraint != GridConstraint::Flexible) {
    int fixedAxis = constraint == GridConstraint::FixedColumnCount ? 0 : 1;
    least = wanted = axis == fixedAxis ? fixedCount : std::ceil(count / fixedCount - kRoundingError);
  } else if (axis == 0) {
    least = 1;
    wanted = std::ceil(std::sqrt(count));  // about as many columns as rows
  } else {
    // The width is known by now, as layouts set it before they measure heights.
    least = wanted = std::ceil(count / static_cast<float>(CellsThatFit(/*axis=*/0)));
  }
  auto sizeOf = [&](float cells) {
    // An empty grid has no spaces. With a size below 0 it would ask for nothing, and so keep its present one.
    float spaces = std::max(0.f, cells - 1);
    return static_cast<float>(padding.Total(axis)) + cells * cellSize[axis] + spaces * spacing[axis];
  };
  SetRoom(axis, {.min = sizeOf(least), .preferred = sizeOf(wanted)});
}

GridCells GridGroup::CellPositions(int count) const {
  if (count <= 0) return {};
  auto linesOf = [&](int length) {  // how many lines of that length all cells need
    return static_cast<int>(std::ceil(static_cast<float>(count) / static_cast<float>(length) - kRoundingError));
  };
  // How many columns and rows there is room for.
  int fixedCount = std::max(1, constraintCount);
  int columns, rows;
  if (constraint == GridConstraint::Flexible) {
    columns = CellsThatFit(/*axis=*/0);
    rows = CellsThatFit(/*axis=*/1);
  } else if (constraint == GridConstraint::FixedColumnCount) {
    columns = fixedCount;
    rows = linesOf(fixedCount);
  } else {
    columns = linesOf(fixedCount);
    rows = fixedCount;
  }

  // How many of them are used. Those that stay empty don't count when the cells are aligned as a whole.
  bool byRows = startAxis == GridAxis::Horizontal;
  int length = byRows ? columns : rows;  // of a line that is full
  if (byRows) {
    columns = std::clamp(columns, 1, count);
    rows = std::clamp(rows, 1, linesOf(length));
  } else {
    rows = std::clamp(rows, 1, count);
    columns = std::clamp(columns, 1, linesOf(length));
  }

  Vector2 step = cellSize + spacing;
  Vector2 size = Vector2{static_cast<float>(columns), static_cast<float>(rows)} * step - spacing;
  bool startsRight = startCorner == GridCorner::UpperRight || startCorner == GridCorner::LowerRight;
  bool startsBelow = startCorner == GridCorner::LowerLeft || startCorner == GridCorner::LowerRight;
  return {.count = count,
          .length = length,
          .byRows = byRows,
          .used = {columns, rows},
          .mirrored = {startsRight, startsBelow},
          .first = {ContentStart(/*axis=*/0, size.x), ContentStart(/*axis=*/1, size.y)},
          .step = step};
}

void GridGroup::Arrange(int axis) {
  auto children = PlacedChildren();
  if (axis == 0) {  // Where the cells lie also depends on the height, which is known only when the other axis comes.
    for (auto* child : children) child->rect->SetSize(cellSize);
    return;
  }
  auto cells = CellPositions(static_cast<int>(children.size()));
  for (int i = 0; i < cells.count; ++i)
    for (int side : {0, 1})  // the child's left and upper edge
      PlaceChild(*children[static_cast<size_t>(i)], /*axis=*/side, cells[i][side], cellSize[side]);
}

// ---- fitters

void SizeFitter::Arrange(int axis) {
  auto mode = axis == 0 ? horizontal : vertical;
  if (mode == FitMode::Unconstrained) return;
  node->rect->SetSize(axis,
                      mode == FitMode::MinSize ? Layout::MinSize(*node, axis) : Layout::PreferredSize(*node, axis));
}
