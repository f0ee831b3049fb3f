// The scene and the toolkit at the sizes that a busy screen has.

#include <benchmark/benchmark.h>

#include <list>

#include "core/event.h"
#include "engine/register_component.h"
#include "engine/ui/widgets.h"
#include "engine/world.h"

namespace {

class Idle : public Component {
 public:
  int32_t number = 1;
  Weak<Node> friends;
  COMPONENT(Idle, Component, number, friends)
};
REGISTER_COMPONENT(Idle)

class Runs : public Component {
 public:
  float turned = 0;
  void EachFrame() override { turned += FrameTime::delta; }
  COMPONENT(Runs, Component, turned)
};
REGISTER_COMPONENT(Runs)

// 5,000 nodes with 10,000 idle components, and as many that run.
void Frame(benchmark::State& state) {
  auto* root = new Node("root");
  for (int i = 0; i < 50; ++i) {
    auto* group = new Node("group", root);
    for (int k = 0; k < 99; ++k) {
      auto* node = new Node("node", group);
      node->Add<Idle>();
      node->Add<Idle>();
    }
  }
  for (int i = 0; i < state.range(0); ++i)
    root->Children()[static_cast<size_t>(i % 50)]->Children()[static_cast<size_t>(i / 50)]->Add<Runs>();
  World::RunFrame(0.03);
  for (auto _ : state) World::RunFrame(0.03);
  World::ShutDown();
}
BENCHMARK(Frame)->Arg(0)->Arg(1000)->Unit(benchmark::kMicrosecond);

// A template of 20 nodes, as a list's row: copied, and destroyed with the frame.
void CopyTemplate(benchmark::State& state) {
  auto shape = Node::MakeTemplate("row");
  shape->Add<Idle>();
  for (int i = 1; i < 20; ++i) {
    auto* child = Node::MakeTemplate("child").release();
    child->SetParent((i - 1) % 4 ? shape->Children().back() : shape.get(), false);
    child->Add<Idle>()->friends = shape.get();
  }
  auto* root = new Node("root");
  for (auto _ : state) {
    for (int i = 0; i < 100; ++i) benchmark::DoNotOptimize(shape->Copy(root));
    state.PauseTiming();
    root->DestroyChildren();
    World::RunFrame(0.03);
    state.ResumeTiming();
  }
  state.SetItemsProcessed(state.iterations() * 100);
  World::ShutDown();
}
BENCHMARK(CopyTemplate)->Unit(benchmark::kMicrosecond);

// A window of 500 elements: rows with a picture, texts and a button, all sized by their content.
Node* Window() {
  auto* canvas = new Node("canvas");
  canvas->Add<Canvas>();
  auto* list = new Node("list", canvas);
  list->Add<VerticalGroup>()->stretch = true;
  list->Add<SizeFitter>()->vertical = FitMode::PreferredSize;
  for (int i = 0; i < 100; ++i) {
    auto* row = new Node("row", list);
    row->Add<HorizontalGroup>()->spacing = 4;
    (new Node("icon", row))->Add<Picture>();
    for (auto* text : {"Some player", "12,345"}) (new Node("text", row))->Add<Label>()->text = text;
    Theme::Widget("Button")->Copy(row);
  }
  World::RunFrame(0.03);
  return list;
}

void Relayout(benchmark::State& state) {
  auto* list = Window();
  float width = 1000;
  for (auto _ : state) {
    list->rect->SetWidth(width = 1999 - width);
    Layout::RebuildNow(list);
  }
  World::ShutDown();
}
BENCHMARK(Relayout)->Unit(benchmark::kMicrosecond);

// The same window left alone, and a touch on it.
void QuietWindow(benchmark::State& state) {
  Window();
  for (auto _ : state) World::RunFrame(0.03);
  World::ShutDown();
}
BENCHMARK(QuietWindow)->Unit(benchmark::kMicrosecond);

void FindTouched(benchmark::State& state) {
  Window();
  for (auto _ : state) benchmark::DoNotOptimize(Pointers::NodeUnder({640, 360}));
  World::ShutDown();
}
BENCHMARK(FindTouched)->Unit(benchmark::kMicrosecond);

// An event with 5,000 listeners: each time one leaves, another one comes, and all are told.
struct TestDelegate {
  struct TestListen : Object {
    void DelegateListen() {}
  };
  MulAction<> MyDelegate;
  std::list<TestListen> ListenList;
  void TestAdd() { MyDelegate.Add(&ListenList.emplace_back(), &TestListen::DelegateListen); }
  void TestRemove() {
    MyDelegate.Remove(&ListenList.front(), &TestListen::DelegateListen);
    ListenList.pop_front();
  }
};
void ManyListeners(benchmark::State& state) {
  TestDelegate test;
  for (int i = 0; i < 5000; ++i) test.TestAdd();
  for (auto _ : state) {
    test.TestRemove();
    test.TestAdd();
    test.MyDelegate();
  }
}
BENCHMARK(ManyListeners)->Unit(benchmark::kMicrosecond);

}  // namespace
