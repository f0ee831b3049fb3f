// Long lists of which only the visible rows exist.

#include <benchmark/benchmark.h>

#include "engine/draw/screen.h"
#include "engine/ui/widgets.h"
#include "engine/world.h"
#include "ui/lists/free_size_scroll_rect.h"
#include "ui/lists/scroll_grid.h"

namespace {

// A row as of a ranking: a picture, a name and a number.
Node* MakeRow(Node* parent) {
  auto* row = new Node("row", parent);
  // Inactive, as it is only the pattern handed to the grid's Init and not a row of the list.
  row->SetActive(false);
  row->Add<Picture>();
  row->rect->SetSize({460, 22});
  // Fill takes the two labels by their place among the children, 0 for the name and 1 for the
  // number, so this order must stay and the icon must come after them.
  for (auto* name : {"name", "number"}) (new Node(name, row))->Add<Label>();
  (new Node("icon", row))->Add<Picture>();
  return row;
}
// Shared by both benchmarks. Each sets it back to 0 after its list is set up, so that only rows
// filled by scrolling count.
int64_t sFilled = 0;
// Row 5, for example, shows "Player 5" and 35, so a row that comes into view gets new texts.
void Fill(Node& row, int index) {
  ++sFilled;
  row.Children()[0]->Get<Label>()->text = Text("Player " + std::to_string(index));
  row.Children()[1]->Get<Label>()->text = Text(std::to_string(index * 7));
}

// A whole frame of a list that moves by a row and a half each time, with 30 rows in the view.
void Scroll(benchmark::State& state) {
  Screen::Resize(1280, 720);
  auto* canvas = new Node("canvas");
  canvas->Add<Canvas>();
  auto* list = new Node("list", canvas);
  auto* view = list->Add<ScrollView>();
  // 30 rows of 24 each: a cell of 22 and the spacing of 2 set below.
  list->rect->SetSize({480, 30 * 24});
  auto* content = new Node("content", list);
  auto* grid = content->Add<ScrollGrid>();
  content->rect->Attach(Anchor::FillTop, 100);
  view->SetContent(content);
  grid->cellSize = {480, 22};
  grid->spacing = {0, 2};
  grid->constraint = GridConstraint::FixedColumnCount;
  grid->constraintCount = 1;
  grid->OnFillItem.Add(grid, [](int index, Node& row) { Fill(row, index); });
  // The cells, the spacing and the fill callback are set before this. The count is 100 or 100000,
  // and comparing the two shows whether a frame depends on the length of the list.
  grid->Init(*MakeRow(canvas), static_cast<int>(state.range(0)));
  World::RunFrame(0.03);
  sFilled = 0;
  // The furthest the content can move before its end passes the lower edge of the view.
  float place = 0, last = content->rect->Height() - list->rect->Height();
  for (auto _ : state) {
    // Goes 0, 36, 72 and so on, and back to 0 when the next step would reach the end. That jump is
    // timed as well and may change all visible rows at once.
    place = place + 36 < last ? place + 36 : 0;
    content->rect->SetPosition({0, place});
    World::RunFrame(0.03);
  }
  // The counter is divided by the iterations, and each iteration is one frame.
  state.counters["rows a frame"] = benchmark::Counter(static_cast<double>(sFilled), benchmark::Counter::kAvgIterations);
  World::ShutDown();
}
BENCHMARK(Scroll)->Arg(100)->Arg(100000)->Unit(benchmark::kMicrosecond);

// The same for rows of different heights.
void ScrollFreeSizes(benchmark::State& state) {
  Screen::Resize(1280, 720);
  auto* canvas = new Node("canvas");
  canvas->Add<Canvas>();
  auto shape = ReadTemplate(
      Json::Parse(R"({"rect": {"size": [480, 720]}, "children": [{"name": "Content", "rect": {"size": [480, 10]}},
      {"name": "ItemPrefab", "active": false, "rect": {"size": [460, 22]}, "Label": {}}],
    "FreeSizeScrollRect": {"mySpacing": 2, "myAlignBottom": false}})"),
      "bench");
  auto view = shape->Copy(canvas)->Get<FreeSizeScrollRect>();
  view->OnFillData = [](Node& row, int index) {
    ++sFilled;
    // Heights run from 14 to 29 and then repeat: row 15 is 29 high, row 16 is 14 again.
    row.rect->SetHeight(static_cast<float>(14 + index % 16));
    row.Get<Label>()->text = Text(std::to_string(index));
  };
  view->Init(static_cast<int>(state.range(0)));
  sFilled = 0;
  for (auto _ : state) {
    // At the end the list starts anew with the same count. This happens inside the timing, so the
    // rows it fills are counted too, more often for the short list than for the long one.
    if (view->IsLastVisible()) view->Init(view->Count());
    auto& content = *view->Content()->rect;
    // Moves on from the present position instead of keeping a sum of its own as Scroll does, so it
    // follows wherever Init has put the content.
    content.SetPosition(content.Position() + Vector2{0, 36});
    World::RunFrame(0.03);
  }
  state.counters["rows a frame"] = benchmark::Counter(static_cast<double>(sFilled), benchmark::Counter::kAvgIterations);
  World::ShutDown();
}
BENCHMARK(ScrollFreeSizes)->Arg(100)->Arg(100000)->Unit(benchmark::kMicrosecond);

}  // namespace
