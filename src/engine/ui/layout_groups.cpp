#include "engine/ui/layout_groups.h"

#include <algorithm>
#include <climits>
#include <cmath>

#include "engine/register.h"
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
  child.rect->Inset(axis, axis == 0 ? 0.f : 1.f, from, size);
}

float LayoutGroup::Aligned(int axis) const {
  int place = static_cast<int>(alignment);
  return static_cast<float>(axis == 0 ? place % 3 : place / 3) * 0.5f;
}

float LayoutGroup::ContentStart(int axis, float needed) const {
  float left = node->rect->Size()[axis] - static_cast<float>(padding.Total(axis)) - needed;
  return static_cast<float>(padding.Start(axis)) + left * Aligned(axis);
}

// ---- rows and columns

namespace {
struct Wish {
  LayoutRoom room;
  bool keeps;  // its own size
};
Wish WishOf(const Node& child, int axis) {
  Wish wish{Layout::RequestedRoom(child, axis), false};
  if (wish.room.preferred < 0) {
    wish.keeps = true;
    wish.room.min = wish.room.preferred = child.rect->Size()[axis];
  }
  wish.room.min = std::max(0.f, wish.room.min);
  wish.room.flexible = std::max(0.f, wish.room.flexible);
  return wish;
}
}  // namespace

void LinearGroup::Measure(int axis) {
  LayoutRoom total{0, 0, 0};
  bool along = axis == MainAxis();
  int count = 0;
  for (auto* child : PlacedChildren()) {
    LayoutRoom room = WishOf(*child, axis).room;
    if (along) {
      if (expand) room.flexible = std::max(1.f, room.flexible);
      total = {total.min + room.min, total.preferred + room.preferred, total.flexible + room.flexible};
    } else {
      total = {std::max(total.min, room.min), std::max(total.preferred, room.preferred),
               std::max(total.flexible, room.flexible)};
    }
    ++count;
  }
  float around =
      static_cast<float>(padding.Total(axis)) + (along && count > 1 ? spacing * static_cast<float>(count - 1) : 0);
  SetRoom(axis, {total.min + around, total.preferred + around, total.flexible});
}

void LinearGroup::Arrange(int axis) {
  auto items = PlacedChildren();
  float size = node->rect->Size()[axis];
  if (axis != MainAxis()) {
    float inner = size - static_cast<float>(padding.Total(axis));
    for (auto* child : items) {
      auto [room, keeps] = WishOf(*child, axis);
      float wanted = stretch || room.flexible > 0 ? inner : keeps ? room.preferred : std::min(inner, room.preferred);
      wanted = std::max(wanted, room.min);
      PlaceChild(*child, axis, ContentStart(axis, wanted), wanted);
    }
    return;
  }
  if (reverse) std::reverse(items.begin(), items.end());
  LayoutRoom total = RequestedRoom(axis);
  float left = size - total.preferred;
  // What is missing is taken from those that can do with less.
  float cut = left < 0 && total.preferred > total.min ? std::min(1.f, -left / (total.preferred - total.min)) : 0;
  float share = left > 0 && total.flexible > 0 ? left / total.flexible : 0;
  float childStart = left > 0 && share == 0
                         ? ContentStart(axis, total.preferred - static_cast<float>(padding.Total(axis)))
                         : static_cast<float>(padding.Start(axis));
  for (auto* child : items) {
    LayoutRoom room = WishOf(*child, axis).room;
    if (expand) room.flexible = std::max(1.f, room.flexible);
    float wanted = room.preferred - (room.preferred - room.min) * cut + room.flexible * share;
    PlaceChild(*child, axis, childStart, wanted);
    childStart += wanted + spacing;
  }
}

// ---- grids

Vector2 GridCells::operator[](int index) const {
  int line = index / length, indexInLine = index % length;
  int at[2] = {byRows ? indexInLine : line, byRows ? line : indexInLine};
  for (int axis : {0, 1})
    if (mirrored[axis]) at[axis] = used[axis] - 1 - at[axis];
  return first + Vector2{static_cast<float>(at[0]), static_cast<float>(at[1])} * step;
}

int GridGroup::CellsThatFit(int axis) const { return CellsThatFit(axis, node->rect->Size()[axis]); }
int GridGroup::CellsThatFit(int axis, float size) const {
  float step = cellSize[axis] + spacing[axis];
  if (step <= 0) return INT_MAX;
  float room = size - static_cast<float>(padding.Total(axis)) + spacing[axis] + 0.001f;
  return std::max(1, static_cast<int>(std::floor(room / step)));
}

void GridGroup::Measure(int axis) {
  auto count = static_cast<float>(PlacedChildren().size());
  auto fixed = static_cast<float>(std::max(1, constraintCount));
  float least, wanted;  // cells on this axis
  if (constraint == GridConstraint::Flexible) {
    if (axis == 0) {
      least = 1;
      wanted = std::ceil(std::sqrt(count));
    } else {
      least = wanted = std::ceil(count / static_cast<float>(CellsThatFit(0)));
    }
  } else {
    bool across = (constraint == GridConstraint::FixedColumnCount) == (axis == 0);
    least = wanted = across ? fixed : std::ceil(count / fixed - 0.001f);
  }
  auto room = [&](float cells) {
    return static_cast<float>(padding.Total(axis)) + cells * (cellSize[axis] + spacing[axis]) - spacing[axis];
  };
  SetRoom(axis, {room(least), room(wanted), -1});
}

GridCells GridGroup::CellPositions(int count) const {
  if (count <= 0) return {};
  auto lines = [&](int length) {
    return static_cast<int>(std::ceil(static_cast<float>(count) / static_cast<float>(length) - 0.001f));
  };
  int fixed = std::max(1, constraintCount);
  int columns = constraint == GridConstraint::Flexible           ? CellsThatFit(0)
                : constraint == GridConstraint::FixedColumnCount ? fixed
                                                                 : lines(fixed);
  int rows = constraint == GridConstraint::Flexible        ? CellsThatFit(1)
             : constraint == GridConstraint::FixedRowCount ? fixed
                                                           : lines(fixed);
  bool byRows = startAxis == GridAxis::Horizontal;
  int length = byRows ? columns : rows;  // of a line
  if (byRows) {
    columns = std::clamp(columns, 1, count);
    rows = std::clamp(rows, 1, lines(length));
  } else {
    rows = std::clamp(rows, 1, count);
    columns = std::clamp(columns, 1, lines(length));
  }
  Vector2 step = cellSize + spacing;
  Vector2 needed = Vector2{static_cast<float>(columns), static_cast<float>(rows)} * step - spacing;
  int corner = static_cast<int>(startCorner);
  return {.count = count,
          .length = length,
          .byRows = byRows,
          .used = {columns, rows},
          .mirrored = {corner % 2 != 0, corner / 2 != 0},
          .first = {ContentStart(0, needed.x), ContentStart(1, needed.y)},
          .step = step};
}

void GridGroup::Arrange(int axis) {
  auto items = PlacedChildren();
  if (axis == 0) {  // places need the height, too
    for (auto* child : items) child->rect->SetSize(cellSize);
    return;
  }
  auto places = CellPositions(static_cast<int>(items.size()));
  for (int i = 0; i < places.count; ++i)
    for (int both : {0, 1}) PlaceChild(*items[static_cast<size_t>(i)], both, places[i][both], cellSize[both]);
}

// ---- fitters

void SizeFitter::Arrange(int axis) {
  auto mode = axis == 0 ? horizontal : vertical;
  if (mode == FitMode::Unconstrained) return;
  node->rect->SetSize(axis,
                      mode == FitMode::MinSize ? Layout::MinSize(*node, axis) : Layout::PreferredSize(*node, axis));
}
