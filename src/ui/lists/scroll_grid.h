#pragma once
// Long lists of cells of one size. Only the cells in the view have items:
//
//   myGrid->OnFillItem.Add(this, [this](int index, Node& item) { item.Get<MailItem>()->Show(myMails[index]); });
//   myGrid->Init(*myMailItem, myMails.Count());  // whenever the data changes
//
// The grid's node is the content of a scroll view. Screens that mix several kinds of items set OnGetItem
// and OnCacheItem, keep a ScrollItemPool a kind, and call SetMyCount.

#include <optional>

#include "engine/ui/layout_groups.h"
#include "ui/lists/item_pool.h"
#include "ui/lists/visible_items.h"

class ScrollView;

// A grid that sizes its own rectangle in the direction in which it grows.
class ContentSizeFitGrid : public GridGroup {
 public:
  bool stretch = false;  // its columns, or as many as fit, share the whole width; `cellSize` is the least
  void Measure(int axis) override;
  void Arrange(int axis) override;
  void SetPreferredWidth();
  void SetPrefferedHeight();
  COMPONENT(ContentSizeFitGrid, GridGroup, stretch)

 protected:
  virtual int CellCount() const { return static_cast<int>(PlacedChildren().size()); }
  void SetPreferredSize(int axis);
  void StretchCells();

 private:
  float myLeastWidth = 0;  // of a cell, as it is authored
};

class ScrollGrid : public ContentSizeFitGrid, public VisibleItems {
 public:
  MulAction<int, Node&> OnFillItem;        // shows the data of an index in an item of the grid's own pool
  MulAction<int, Node&> OnAfterCacheItem;  // an item went back there

  void Init(Node& itemPrefab, int count);
  int MyCount() const { return myCount; }
  void SetMyCount(int count);  // fills all visible cells again, also when it stays the same
  void RefreshGrid();
  void Clear();
  ScrollView* MyScrollRect();
  // Scrolls so that the cell is in the middle of the view, as far as the content allows.
  void CenterItem(int index);
  Vector2 CalcItemNormalizedPos(int index);  // the scroll position for that

  void Arrange(int axis) override;
  void ChildrenChanged() override {}
  COMPONENT(ScrollGrid, ContentSizeFitGrid, myVisiblePadding)

 protected:
  int CellCount() const override { return myCount; }
  Node* GetItem(int index) override;
  void CacheItem(int index, Node& item) override;
  void PlaceItems() override;

 private:
  void OnScroll(Vector2 normalizedPosition);
  void UpdateVisibleItems(Vector2 scrollPos, bool clear);
  std::vector<int> CellsWithin(Vector2 min, Vector2 max) const;

  Padding myVisiblePadding;  // around the view: cells in it have items, too
  Weak<ScrollView> myScrollRect;
  std::optional<ScrollItemPool> myItemPool;
  int32_t myCount = 0;
  GridCells myCellsPosition;
};
