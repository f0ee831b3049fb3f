#include "ui/lists/scroll_grid.h"

#include <algorithm>
#include <cmath>

#include "engine/register_component.h"
#include "engine/ui/node_rect.h"
#include "engine/ui/scroll_view.h"

REGISTER_COMPONENT(ContentSizeFitGrid)
REGISTER_COMPONENT(ScrollGrid)

// ---- a grid as large as its cells

void ContentSizeFitGrid::SetPreferredWidth() { SetPreferredSize(/*axis=*/0); }
void ContentSizeFitGrid::SetPrefferedHeight() { SetPreferredSize(/*axis=*/1); }

// Cells fill one line after the other: rows, or columns if startAxis is Vertical. Axis 0 is the width, 1 the height.
void ContentSizeFitGrid::Measure(int axis) {
  auto count = static_cast<float>(CellCount());
  bool isAlongLines = (startAxis == GridAxis::Horizontal) == (axis == 0);
  float cells;  // how many lie side by side on this axis
  if (constraint != GridConstraint::Flexible) {
    auto fixed = static_cast<float>(std::max(1, constraintCount));
    bool isFixedHere = (constraint == GridConstraint::FixedColumnCount) == (axis == 0);
    cells = isFixedHere ? fixed : std::ceil(count / fixed - 0.001f);  // A rounding error must not add a line.
  } else if (isAlongLines) {
    // As many as fit into the present size.
    cells = static_cast<float>(CellsThatFit(axis, node->rect->SizeBeyondAnchors()[axis]));
  } else {
    // As many as there are lines.
    cells = std::ceil(count / static_cast<float>(CellsThatFit(1 - axis)));
  }
  float spaces = std::max(0.f, cells - 1);
  float size = static_cast<float>(padding.Total(axis)) + cells * cellSize[axis] + spaces * spacing[axis];
  SetRoom(axis, {size, size, -1});  // -1: it asks for no share of the room that is left over
}

void ContentSizeFitGrid::SetPreferredSize(int axis) {
  // The grid grows on this axis with the number of its cells if the other axis can't take more: their number is fixed
  // there, or they fill the lines along it first.
  auto fixedOnOther = axis == 0 ? GridConstraint::FixedRowCount : GridConstraint::FixedColumnCount;
  auto linesOnOther = axis == 0 ? GridAxis::Vertical : GridAxis::Horizontal;
  bool fillsOtherFirst = constraint == GridConstraint::Flexible && startAxis == linesOnOther;
  if (constraint == fixedOnOther || fillsOtherFirst)
    node->rect->SetSize(axis, std::max(0.f, RequestedRoom(axis).preferred));  // Measure has reckoned it.
}

// The columns share the whole width. Each cell is at least as wide as in the template.
void ContentSizeFitGrid::StretchCells() {
  if (!stretch) return;
  if (myLeastWidth <= 0) myLeastWidth = cellSize.x;
  cellSize.x = myLeastWidth;  // CellsThatFit reckons with it. Until now it was the stretched width.
  int columns =
      constraint == GridConstraint::FixedColumnCount ? std::max(1, constraintCount) : CellsThatFit(/*axis=*/0);
  // Each column is reckoned with a gap behind it, so the width is given one for the last column, too.
  float width = node->rect->Width() - static_cast<float>(padding.Total(/*axis=*/0)) + spacing.x;
  cellSize.x = width / static_cast<float>(columns) - spacing.x;
}

void ContentSizeFitGrid::Arrange(int axis) {
  StretchCells();
  SetPreferredSize(axis);
  GridGroup::Arrange(axis);
}

// ---- a grid of which only the visible part exists

void ScrollGrid::OnScroll(Vector2 normalizedPosition) { UpdateVisibleItems(normalizedPosition, /*clear=*/false); }

void ScrollGrid::Arrange(int axis) {
  StretchCells();
  SetPreferredSize(axis);
  if (axis == 0) return;  // The cells need both sizes, and the height is arranged after the width.
  myCellsPosition = CellPositions(myCount);
  PlaceItems();
}

// The view whose content this grid is; null if there is none. Once it is found, the grid follows its scrolling.
ScrollView* ScrollGrid::MyScrollRect() {
  for (auto* above = node; !myScrollRect && above; above = above->Parent()) {
    if (auto view = above->Get<ScrollView>(); view && view->Content() == node) {
      myScrollRect = view;
      view->OnValueChanged.Add(this, &ScrollGrid::OnScroll);
    }
  }
  return myScrollRect.get();
}

void ScrollGrid::Init(Node& itemPrefab, int count) {
  if (!myItemPool) myItemPool.emplace(itemPrefab, *node);
  if (myItemPool->MyItemPrefab() != &itemPrefab) {
    Clear();
    myItemPool->SetMyItemPrefab(itemPrefab);
  }
  SetMyCount(count);
}

void ScrollGrid::SetMyCount(int count) {
  if (count != myCount) {
    MyScrollRect();  // This finds the view and keeps it in myScrollRect.
    auto& view = *myScrollRect;
    // SizeBeyondAnchors is the grid's whole size on each axis on which its anchors don't stretch it with the view.
    Vector2 oldSize = node->rect->SizeBeyondAnchors(), oldPosition = view.NormalizedPosition();
    myCount = std::max(0, count);
    Layout::RebuildNow(node);
    // That leaves out a grid whose window is hidden or is only just opening. Such a grid takes its size here. With its
    // old size, rows would be missing, and if all fit into the view, no scrolling would bring them later.
    if (!IsActive()) {
      for (int axis : {0, 1}) {
        Measure(axis);
        Arrange(axis);
      }
    }
    // What is seen stays about as far from the corner in which the cells begin. A scroll position is a share of the
    // grid's size, so it must change when the size does. If the grid has become so short that the position lies beyond
    // its end, the view glides back by itself.
    Vector2 newSize = node->rect->SizeBeyondAnchors();
    bool beginsRight = startCorner == GridCorner::UpperRight || startCorner == GridCorner::LowerRight;
    bool beginsAbove = startCorner == GridCorner::UpperLeft || startCorner == GridCorner::UpperRight;
    for (int axis : {0, 1}) {
      if (!(axis == 0 ? view.horizontal : view.vertical) || newSize[axis] <= 0) continue;
      // Positions run from 0 at the left or lower end to 1 at the right or upper one.
      bool beginsAtOne = axis == 0 ? beginsRight : beginsAbove;
      float share = beginsAtOne ? 1 - oldPosition[axis] : oldPosition[axis];  // from the corner
      share *= oldSize[axis] / newSize[axis];
      view.SetNormalizedPosition(axis, beginsAtOne ? 1 - share : share);
    }
  }
  RefreshGrid();
}

void ScrollGrid::RefreshGrid() {
  if (auto* view = MyScrollRect()) UpdateVisibleItems(view->NormalizedPosition(), /*clear=*/true);
}

void ScrollGrid::Clear() {
  CacheAllItems();
  myCount = 0;
  myCellsPosition = {};
}

// ---- scrolling

Vector2 ScrollGrid::CalcItemNormalizedPos(int index) {
  MyScrollRect();  // This finds the view and keeps it in myScrollRect.
  auto& view = *myScrollRect;
  int32_t cell = std::clamp(index, 0, std::max(0, myCellsPosition.count - 1));
  Vector2 cellMiddle = myCellsPosition[cell] + cellSize * 0.5f;  // from the grid's upper left corner
  Vector2 seen = view.Viewport()->rect->Size();
  Vector2 range = node->rect->SizeBeyondAnchors() - seen;  // how far the grid can be scrolled
  auto part = [&](int axis) {                              // from the left or upper end; 0 when everything fits
    return range[axis] > 0 ? std::clamp((cellMiddle[axis] - seen[axis] * 0.5f) / range[axis], 0.f, 1.f) : 0;
  };
  return {view.horizontal ? part(0) : 0, view.vertical ? 1 - part(1) : 0};  // The view counts from the lower end.
}

void ScrollGrid::CenterItem(int index) {
  if (myCellsPosition.count == 0) return;
  MyScrollRect()->SetNormalizedPosition(CalcItemNormalizedPos(index));
  // The view tells of its new position only at the end of the frame, but the caller may ask for the cell's item at
  // once.
  OnScroll(MyScrollRect()->NormalizedPosition());
}

// Gives items to the cells that are in view. With `clear` those that have one are filled anew.
void ScrollGrid::UpdateVisibleItems(Vector2 scrollPos, bool clear) {
  auto& view = *myScrollRect;
  auto* viewport = view.Viewport();
  Vector2 content = node->rect->Size(), seen = viewport->rect->Size();
  Vector3 scale = node->LocalScale();
  // The view's size in the units of the grid, which may be scaled.
  if (node->Parent() == viewport && scale.x > 0 && scale.y > 0) seen = seen * Vector2{1 / scale.x, 1 / scale.y};
  // How far the grid can be scrolled, and then where that begins which is seen, from the grid's upper left corner.
  // `scrollPos` goes from 0 at the left or lower end to 1.
  Vector2 range{std::max(0.f, content.x - seen.x), std::max(0.f, content.y - seen.y)};
  Vector2 min = Vector2{scrollPos.x, 1 - scrollPos.y} * range;
  Vector2 max = min + seen;
  auto& margin = myVisiblePadding;
  min -= {static_cast<float>(margin.left), static_cast<float>(margin.top)};
  max += {static_cast<float>(margin.right), static_cast<float>(margin.bottom)};
  // On an axis on which the view doesn't scroll, all cells count as seen.
  if (!view.horizontal) {
    min.x = -INFINITY;
    max.x = INFINITY;
  }
  if (!view.vertical) {
    min.y = -INFINITY;
    max.y = INFINITY;
  }
  ShowItems(CellsWithin(min, max), clear);
}

// The indices of the cells that touch the rectangle from `min` to `max`, counted from the grid's upper left corner.
// They are reckoned, not searched, so that a longer list costs no more.
std::vector<int> ScrollGrid::CellsWithin(Vector2 min, Vector2 max) const {
  auto& cells = myCellsPosition;
  int from[2], to[2];  // the first and the last column, then the first and the last row
  for (int axis : {0, 1}) {
    int last = cells.used[axis] - 1;  // the index of the last column or row
    from[axis] = 0;
    to[axis] = last;
    // From the first column that ends at `min` or behind it, to the last one that begins at `max` or before it. Cells
    // without a step lie on top of each other, so all of them count.
    if (float step = cells.step[axis]; step > 0) {
      float firstEdge = cells.first[axis];  // the left edge of the first column, or the upper one of the first row
      auto count = static_cast<float>(cells.used[axis]);
      from[axis] = static_cast<int>(std::clamp(std::ceil((min[axis] - cellSize[axis] - firstEdge) / step), 0.f, count));
      to[axis] = static_cast<int>(std::clamp(std::floor((max[axis] - firstEdge) / step), -1.f, count - 1));
    }
    // A mirrored grid is filled from the right or from below, and its indices count from there.
    if (cells.mirrored[axis]) std::tie(from[axis], to[axis]) = std::pair(last - to[axis], last - from[axis]);
  }
  std::vector<int> found;
  int alongLine = cells.byRows ? 0 : 1;  // Lines are rows or columns.
  int acrossLines = 1 - alongLine;
  for (int line = from[acrossLines]; line <= to[acrossLines]; ++line) {
    int firstOfLine = line * cells.length;  // Each line has `length` cells; the last one may have fewer.
    for (int i = from[alongLine]; i <= to[alongLine] && firstOfLine + i < cells.count; ++i)
      found.push_back(firstOfLine + i);
  }
  return found;
}

// ---- items

Node* ScrollGrid::GetItem(int index) {
  if (OnGetItem) return OnGetItem(index);  // The screen makes its items itself.
  if (!myItemPool) return nullptr;         // nothing gives items yet
  Node& item = myItemPool->GetItem();
  OnFillItem(index, item);
  return &item;
}

void ScrollGrid::CacheItem(int index, Node& item) {
  if (OnCacheItem.Count() > 0) return OnCacheItem(index, item);  // Who has made the item takes it back.
  if (!myItemPool) return item.Destroy();
  myItemPool->CacheItem(item);
  OnAfterCacheItem(index, item);
}

void ScrollGrid::PlaceItems() {
  for (auto& [index, item] : GetVisibleItems()) {
    if (!item) continue;
    Vector2 corner = myCellsPosition[index];  // the upper left one, from that of the grid
    for (int axis : {0, 1}) PlaceChild(*item, axis, corner[axis], cellSize[axis]);
  }
}
