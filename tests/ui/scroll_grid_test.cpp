/*
 * Checks lists that reuse their rows: a scrolling grid with items just for the cells in view, item
 * pools, and lists that grow from their first child. Open builds a view around a grid and records
 * each index that is filled; PooledRow records in sHeard what a pool tells it. A grid test calls
 * Open first and then Init, which gives the grid its template and count. The last test holds a
 * finger on a row while three kinds of list are refilled under it.
 */
#include "ui/lists/scroll_grid.h"

#include "engine/ui/clicks.h"
#include "lists.h"
#include "ui/lists/child_list_ui.h"
#include "ui/lists/free_size_scroll_rect.h"
#include "ui/ui_utils.h"

namespace {

std::string sHeard;

class PooledRow : public Component {
 public:
  // Tells whether the row is already active at this moment. The tests expect plain create, so a
  // pool has to activate a row before it sends the message.
  void OnItemCreate() { sHeard += node->IsActive() ? "create " : "created hidden "; }
  void OnItemReuse() { sHeard += "reuse "; }
  void OnItemCache() { sHeard += "cache "; }
  MESSAGES(OnItemCreate, OnItemReuse, OnItemCache)
  COMPONENT(PooledRow, Component)
};
REGISTER_COMPONENT(PooledRow)

class PoolOwner : public Component {
 public:
  ItemPool<PooledRow> myPool;
  COMPONENT(PoolOwner, Component, myPool)
};
REGISTER_COMPONENT(PoolOwner)

class WindowThatFillsItsGrid : public Component {
 public:
  Callback<void()> OnOpening;
  void Enabled() override { OnOpening(); }  // before the grid below it is enabled
  COMPONENT(WindowThatFillsItsGrid, Component)
};
REGISTER_COMPONENT(WindowThatFillsItsGrid)

struct Grid : ListTest {
  ~Grid() override { World::ShutDown(); }  // before what the grids write to
  // A view of that size around a grid with these settings.
  void Open(Vector2 view, const std::string& settings, bool horizontal = false) {
    list = Make(fmt::format(
        R"({{"rect": {{"size": [{}, {}]}}, "Graphic": {{}}, "ScrollView": {{"horizontal": {}, "vertical": {}}}, "children": [
          {{"name": "Content", "rect": {{"anchor": "TopLeft", "size": [{}, {}]}}, "ScrollGrid": {}}}]}})",
        view.x, view.y, horizontal, !horizontal, view.x, view.y, settings));
    scroll = list->Get<ScrollView>().get();
    grid = list->GetBelow<ScrollGrid>().get();
    grid->OnFillItem.Add(grid, [this](int index, Node& item) {
      item.name = std::to_string(index);
      filled += item.name + " ";
    });
    grid->OnVisibleItemUpdate.Add(grid, [this] { ++updates; });
    World::RunFrame(0.02);
  }
  std::string Filled() { return std::exchange(filled, {}); }
  std::vector<int> Visible() const {
    std::vector<int> indices;
    for (auto& [index, item] : grid->GetVisibleItems()) indices.push_back(index);
    // Sorted, so that a comparison doesn't depend on the order in which the grid keeps its items.
    std::sort(indices.begin(), indices.end());
    return indices;
  }

  // The base class has made the canvas before this initializer runs. The template stays inactive
  // and serves just for copying.
  Node *list, *shape = Make(R"({"active": false, "rect": {"size": [10, 10]}, "PooledRow": {}})");
  ScrollView* scroll;
  ScrollGrid* grid;
  std::string filled;
  int updates = 0;
};

constexpr auto kRows =
    R"({"constraint": "FixedColumnCount", "constraintCount": 1, "cellSize": [300, 92], "spacing": [0, 8]})";

TEST_F(Grid, StretchedCellsShareTheWidth) {
  Open({1000, 300}, R"({"stretch": true, "cellSize": [290, 100], "spacing": [20, 0]})");
  grid->Init(*shape, 4);
  // (1000 + 20) / (290 + 20) = 3.3, so three cells fit. They share 1000 - 2 * 20 = 960, which is
  // 320 each, and four items need two lines of 100.
  EXPECT_FLOAT_EQ(grid->cellSize.x, 320);  // three in a line
  EXPECT_EQ(grid->node->rect->Height(), 200);
  // Each width starts again from the 290 of the settings, not from the last result: (1220 + 20) /
  // 310 = 4 cells of (1220 - 60) / 4 = 290. At 250 not even one fits, so a single cell shrinks to
  // the whole width.
  for (auto [width, cell] : {std::pair{1220.f, 290.f}, {1000.f, 320.f}, {250.f, 250.f}}) {
    grid->node->rect->SetWidth(width);
    World::RunFrame(0.02);
    EXPECT_FLOAT_EQ(grid->cellSize.x, cell) << width;
  }
}

TEST_F(Grid, OnlyCellsInTheViewHaveItems) {
  Open({300, 380}, kRows);
  grid->Init(*shape, 100000);
  // Rows are 92 + 8 = 100 apart, with no gap after the last. Rows 0 to 3 start within the view of
  // 380, row 4 starts at 400.
  EXPECT_EQ(grid->node->rect->Height(), 100000 * 100.f - 8);
  EXPECT_EQ(Filled(), "0 1 2 3 ");
  Drag(*list, {0, 110});
  // The view now covers about 110 to 490. Row 0 ended at 92 and row 4 begins at 400, so one row
  // has gone and one is new.
  EXPECT_EQ(Filled(), "4 ");
  EXPECT_EQ(Visible(), (std::vector{1, 2, 3, 4}));
  // x is the middle of the 300 wide row, y the middle of row 4: -(400 + 92 / 2) = -446.
  EXPECT_EQ(grid->GetVisibleItem(4)->LocalPosition(), Vector3(150, -446, 0));
  EXPECT_FALSE(grid->IsItemVisible(0));
  // Between 20 and 92 of travel rows 0 and 4 both touch the view, so a fifth item was needed. It
  // stays as a spare.
  EXPECT_EQ(grid->node->Children().size(), 5u);
  updates = 0;
  Input::Move(Middle(*list) + Vector2{0, 125});  // no cell comes or goes
  World::RunFrame(0.02);
  EXPECT_EQ(updates, 0);
  Input::Release();
  scroll->StopMovement();
  // A jump to the far end fills the four rows seen there and none of those passed over.
  scroll->SetNormalizedPosition({0, 0});
  World::RunFrame(0.02);
  EXPECT_EQ(Filled(), "99996 99997 99998 99999 ");
}

TEST_F(Grid, AllThatFitsIsSeenWhenAWindowOpens) {
  for (bool filledWhileHidden : {true, false}) {
    SCOPED_TRACE(filledWhileHidden);
    Open({300, 400}, R"({"cellSize": [100, 100]})");
    grid->Init(*shape, 1);
    EXPECT_EQ(grid->node->rect->Height(), 100);
    // Both ways change the count while the grid is not enabled. The window component is added to
    // an inactive list, so its Enabled runs within SetActive(true), when OnOpening is already set.
    list->SetActive(false);
    if (filledWhileHidden)
      grid->SetMyCount(8);
    else
      list->Add<WindowThatFillsItsGrid>()->OnOpening = [this] { grid->SetMyCount(8); };
    list->SetActive(true);
    for (int frame = 0; frame < 3; ++frame) World::RunFrame(0.02);
    // Three columns put 8 cells into three lines, 300 high in a view of 400, so all of them must
    // have items. Cell 7 is in the third line and second column, with its middle at (150, -250).
    EXPECT_EQ(Visible(), (std::vector{0, 1, 2, 3, 4, 5, 6, 7}));
    EXPECT_EQ(grid->GetVisibleItem(7)->LocalPosition(), Vector3(150, -250, 0));
    list->Destroy();
  }
}

// Cells lie where the toolkit's grid would put that many children, and exactly those that touch the view
// have items.
TEST_F(Grid, AgreesWithAGridOfRealChildren) {
  // 37 = 9 * 4 + 1, so with four to a line the last line holds a single cell, and its place
  // depends on corner and axis.
  constexpr int kCount = 37;
  for (bool horizontal : {false, true}) {
    for (auto* corner : {"UpperLeft", "UpperRight", "LowerLeft", "LowerRight"}) {
      for (auto* axis : {"Horizontal", "Vertical"}) {
        for (auto* constraint : {"FixedColumnCount", "FixedRowCount", "Flexible"}) {
          SCOPED_TRACE(fmt::format("{} {} {} {}", horizontal, corner, axis, constraint));
          std::string settings = fmt::format(
              R"({{"cellSize": [50, 40], "spacing": [5, 10], "padding": {{"left": 7, "top": 3}}, "alignment": "LowerRight",
                "startCorner": "{}", "startAxis": "{}", "constraint": "{}", "constraintCount": 4}})",
              corner, axis, constraint);
          Open({190, 170}, settings, horizontal);
          grid->Init(*shape, kCount);
          auto* real = Make(R"({"rect": {"anchor": "TopLeft"}, "GridGroup": )" + settings + "}");
          // Both need the same size before the rebuild, because it decides how many cells fit a
          // line and where the far corners are.
          real->rect->SetSize(grid->node->rect->Size());
          for (int i = 0; i < kCount; ++i) NodeRect::Of(*new Node("cell", real));
          Layout::RebuildNow(real);
          for (float scrolled : {0.f, 0.37f, 1.f}) {
            scroll->SetNormalizedPosition({scrolled, scrolled});
            World::RunFrame(0.02);
            std::vector<int> expected;
            // The real grid is outside the view and doesn't scroll. This offset carries its cells
            // to where the scrolled content is.
            Vector3 moved = grid->node->Position() - real->Position();
            // Grown a little, so that rounding doesn't decide whether a cell right at the edge is
            // seen.
            Rect view = scroll->Viewport()->rect->Area().Grown(0.01f);
            for (int i = 0; i < kCount; ++i) {
              auto* cell = real->Children()[static_cast<size_t>(i)];
              Vector3 place = scroll->Viewport()->ToLocal(cell->Position() + moved);
              // 25 and 20 are half of a cell of 50 by 40, as positions are cell centres.
              bool across = place.x + 25 >= view.x && place.x - 25 <= view.Right();
              bool down = place.y + 20 >= view.y && place.y - 20 <= view.Top();
              // Cells are dropped along the scroll axis alone. With FixedRowCount 4 the 37 cells
              // make 10 columns, 10 * 50 + 9 * 5 = 545 wide in a view of 190, and a vertical view
              // still has items for the columns outside it.
              if (!(horizontal ? across : down)) continue;
              expected.push_back(i);
              ASSERT_TRUE(grid->IsItemVisible(i)) << i;
              EXPECT_LT(Vector3::Distance(grid->GetVisibleItem(i)->Position(), cell->Position() + moved), 0.01f) << i;
            }
            EXPECT_EQ(Visible(), expected);
          }
          real->Destroy();
          list->Destroy();
        }
      }
    }
  }
}

TEST_F(Grid, AnotherCountKeepsWhatIsSeen) {
  // before and after are normalized positions, with 1 at the top. 19 items in two columns are 10
  // rows or 1000 high, 40 are 2000. The distance from the end where cell 0 lies shrinks by 1000 /
  // 2000, so 0.5 becomes 0.25: that is 0.75 for UpperLeft and 0.25 for LowerLeft. A view right at
  // that end stays there.
  struct Case {
    const char* corner;
    float before, after;
  } cases[] = {{"UpperLeft", 1, 1}, {"UpperLeft", 0.5f, 0.75f}, {"LowerLeft", 0, 0}, {"LowerLeft", 0.5f, 0.25f}};
  for (auto& [corner, before, after] : cases) {
    Open({300, 500}, fmt::format(R"({{"constraint": "FixedColumnCount", "constraintCount": 2, "cellSize": [100, 100],
                                     "spacing": [0, 0], "startCorner": "{}"}})",
                                 corner));
    grid->Init(*shape, 19);
    scroll->SetNormalizedPosition({0, before});
    grid->SetMyCount(40);
    EXPECT_EQ(grid->node->rect->Height(), 2000);
    EXPECT_NEAR(scroll->NormalizedPosition().y, after, 1e-4) << corner << before;
    grid->SetMyCount(0);
    EXPECT_TRUE(Visible().empty());
  }
}

TEST_F(Grid, CentresACellFromEveryCorner) {
  for (bool horizontal : {false, true}) {
    for (auto* corner : {"UpperLeft", "UpperRight", "LowerLeft", "LowerRight"}) {
      Open({300, 300},
           fmt::format(R"({{"constraint": "{}", "constraintCount": 1, "startCorner": "{}"}})",
                       horizontal ? "FixedRowCount" : "FixedColumnCount", corner),
           horizontal);
      grid->Init(*shape, 50);
      grid->CenterItem(20);  // whoever asks for its item at once gets it
      ASSERT_TRUE(grid->IsItemVisible(20)) << corner;
      Vector3 place = list->ToLocal(grid->GetVisibleItem(20)->Position());
      EXPECT_NEAR(horizontal ? place.x : place.y, 0, 0.1) << corner;
      grid->SetMyCount(2);
      grid->CenterItem(1);  // all fits: nothing moves
      EXPECT_NEAR(horizontal ? grid->node->rect->Position().x : grid->node->rect->Position().y, 0, 0.1) << corner;
    }
  }
}

TEST_F(Grid, ItemsComeFromOneTemplateOrFromTheScreen) {
  Open({300, 180}, kRows);
  sHeard.clear();
  grid->Init(*shape, 9);
  // With the same template the two items go back to the pool and come out again as reuse. They are
  // filled anew all the same.
  grid->Init(*shape, 9);
  EXPECT_EQ(Filled(), "0 1 0 1 ");
  EXPECT_EQ(sHeard, "create create cache cache reuse reuse ");
  auto* first = grid->GetVisibleItem(0);
  auto* other = Make(R"({"active": false, "rect": {"size": [10, 10]}})");
  grid->Init(*other, 9);
  // Another template makes the old items useless, so they are destroyed, and the two children left
  // are new ones.
  EXPECT_TRUE(first->IsDoomed());
  EXPECT_EQ(grid->node->Children().size(), 2u);

  // One row that can't be filled costs only itself.
  grid->OnFillItem.Clear();
  grid->OnFillItem.Add(grid, [this](int index, Node&) {
    if (index == 0) throw std::runtime_error("no data");
    filled += std::to_string(index) + " ";
  });
  // Drops the indices that Init with the other template has written.
  Filled();
  grid->RefreshGrid();
  EXPECT_EQ(Filled(), "1 ");
  EXPECT_EQ(log.Errors().size(), 1u);

  std::string returned;
  auto* own = new Node("own", grid->node);
  NodeRect::Of(*own);
  grid->OnGetItem = [&](int) { return own; };
  grid->OnCacheItem.Add(grid, [&](int index, Node&) { returned += std::to_string(index) + " "; });
  grid->RefreshGrid();
  EXPECT_EQ(grid->GetVisibleItem(1), own);
  grid->Clear();
  // RefreshGrid gives back the two template items and Clear the two rows served by own, each time
  // with their indices.
  EXPECT_EQ(returned, "0 1 0 1 ");
  // Rows that come from OnGetItem are not handed to OnFillItem, or there would be a 1 here.
  EXPECT_EQ(Filled(), "");
}

// ---- pools

TEST_F(ListTest, PoolsHandOutWhatCameBackFirst) {
  auto* owner =
      Make(R"({"rect": {}, "PoolOwner": {"myPool": {"myParent": "List", "myItemPrefab": "Row", "mySendMessage": true}},
    "children": [{"name": "List", "rect": {}}, {"name": "Row", "active": false, "PooledRow": {}}]})");
  auto& pool = owner->Get<PoolOwner>()->myPool;
  sHeard.clear();
  auto *a = pool.GetItem(), *b = pool.GetItem(), *c = pool.GetItem();
  EXPECT_EQ(a->node->Parent(), owner->Child("List"));
  // b goes back before a, so b is also the first to come out again.
  pool.CacheItem(*b);
  pool.CacheItem(*b);  // once is enough
  pool.CacheItem(*a);
  EXPECT_EQ(sHeard, "create create create cache cache ");
  EXPECT_FALSE(a->node->IsActive());
  EXPECT_EQ(pool.GetItem(), b);
  EXPECT_EQ(pool.GetItem(), a);
  // c stayed out while b and a went back and returned, so the items in use are c, b, a, and the
  // pool hands them out in that order.
  pool.CacheItems(pool.AllGetItems());
  EXPECT_TRUE(pool.AllGetItems().empty());
  for (auto* item : {c, b, a}) EXPECT_EQ(pool.GetItem(), item);
  b->node->Destroy();
  // b is destroyed by now, and the pool has to pass over it: c comes first, then a.
  pool.CacheAllGetItems();
  World::RunFrame(0.02);
  EXPECT_EQ(pool.GetItem(), c);
  EXPECT_EQ(pool.GetItem(), a);
  // A copied pool has its own items and its own parent. Returning everything there leaves a
  // active, and its new item lands below the copy, the last child of the canvas.
  auto& other = owner->Copy(canvas)->Get<PoolOwner>()->myPool;
  other.CacheAllGetItems();
  EXPECT_TRUE(a->node->IsActive());
  EXPECT_TRUE(other.GetItem()->node->IsBelow(*canvas->Children().back()));
}

TEST_F(ListTest, ChildListsGrowFromTheirFirstChild) {
  auto* list =
      Make(R"({"rect": {}, "ChildListUI": {"myObjList": ["Row"]}, "children": [{"name": "Row"}, {"name": "End"}]})");
  auto rows = list->Get<ChildListUI>();
  auto first = list->Child("Row");
  // The row that is already there becomes the first item itself, instead of being a mere pattern
  // for copies.
  EXPECT_EQ(rows->Instantiate(), first);
  auto* second = rows->Instantiate();
  // A new row goes right behind the one before it, and so in front of End.
  EXPECT_EQ(second->SiblingIndex(), 1);
  rows->Instantiate();
  rows->Clear();
  EXPECT_FALSE(first->IsActive());
  rows->Instantiate();
  EXPECT_EQ(rows->Instantiate(), second);
  // Clear hid the three rows without deleting them. Two are in use again, the third waits hidden,
  // and End makes 3 + 1 = 4 children.
  EXPECT_FALSE(list->Children()[2]->IsActive());
  EXPECT_EQ(list->Children().size(), 4u);
}

// ---- a finger on them

// Between press and release somebody is gone from the list, and then it is only filled again.
TEST_F(ListTest, ATapReachesTheRowThatWasPressed) {
  using Names = List<Text>;
  constexpr auto kRow = R"({"name": "Row", "rect": {"size": [200, 40]}, "Label": {}, "Button": {}})";
  auto name = [](Node& row) -> Text& { return row.Get<Label>()->text; };
  std::string tapped;
  // The name is read when the click arrives, so a row already refilled for somebody else would
  // give that other name.
  Clicks::OnAnyClick.Add(canvas, [&](Node& row) { tapped += name(row) + " "; });

  auto* rows = Make(fmt::format(R"({{"rect": {{}}, "VerticalGroup": {{}}, "children": [{}]}})", kRow));
  auto* shape = rows->Children()[0];
  auto* few = Make(fmt::format(
      R"({{"rect": {{}}, "VerticalGroup": {{}}, "ChildListUI": {{"myObjList": ["Row"]}}, "children": [{}]}})", kRow));
  auto* many = Make(R"({"rect": {"size": [200, 200]}, "Graphic": {}, "ScrollView": {"vertical": true}, "children": [
    {"name": "Content", "rect": {"anchor": "TopLeft", "size": [200, 200]},
     "ScrollGrid": {"constraint": "FixedColumnCount", "constraintCount": 1, "cellSize": [200, 40]}}]})");
  auto grid = many->GetBelow<ScrollGrid>();
  auto* cell = Make(kRow);
  cell->SetActive(false);
  Names shown;
  grid->OnFillItem.Add(canvas, [&](int index, Node& row) { name(row) = shown[index]; });

  std::pair<Node*, std::function<void(const Names&)>> lists[] = {
      {rows,
       [&](auto& names) {
         UIUtils::InitListItems(names, *rows, *shape, /*deleteRedundantChildren=*/false,
                                [&](Node& row, int, auto& shownName) { name(row) = shownName; });
       }},
      {few,
       [&](auto& names) {
         few->Get<ChildListUI>()->Clear();
         for (auto& shownName : names) name(*few->Get<ChildListUI>()->Instantiate()) = shownName;
       }},
      {grid->node, [&](auto& names) {
         // shown has to be set first, because Init fills the visible rows through the listener
         // above before it returns.
         shown = names;
         grid->Init(*cell, names.Count());
       }}};
  auto seen = [&](Node& list) {
    std::string all;
    for (auto* row : list.Children())
      if (row->IsActiveSelf()) all += name(*row) + " ";
    return all;
  };
  for (auto& [list, fill] : lists) {
    // The three share one canvas and could cover each other, so just the one under test is shown.
    // IsBelow has to be true for a node and itself, since rows and few are lists themselves.
    for (auto* other : {rows, few, many}) other->SetActive(list->IsBelow(*other));
    // In turn: Bob is gone, Bob stays, and Bob's place goes to Dan in a longer list.
    for (const Names& then : {Names{"Ann", "Cid"}, Names{"Ann", "Bob", "Cid"}, Names{"Cid", "Dan", "Eve", "Ann"}}) {
      fill(Names{"Ann", "Bob", "Cid"});
      World::RunFrame(0.02);
      auto bob = std::ranges::find_if(list->Children(), [&](Node* row) { return name(*row) == "Bob"; });
      Input::Press(Middle(**bob));
      // Neither refill may give Bob's row another name while the finger is on it.
      fill(then);
      fill(then);
      World::RunFrame(0.02);
      Input::Release();
      World::RunFrame(0.02);
      EXPECT_EQ(std::exchange(tapped, {}), "Bob ");
      std::string all;
      for (auto& shownName : then) all += shownName + " ";
      // Though the click still said Bob, the list shows exactly the new names in their order, with
      // no leftover of the pressed row.
      EXPECT_EQ(seen(*list), all);
    }
  }
}

}  // namespace
