#include "ui/lists/free_size_scroll_rect.h"

#include <random>

#include "lists.h"

namespace {

// A list of lines that are known by their number and as high as it says.
struct Lines : ListTest {
  void Open(bool alignBottom = true) {
    auto* node = Make(fmt::format(R"({{"rect": {{"size": [300, 400]}}, "Graphic": {{}}, "children": [
        {{"name": "Content", "rect": {{"anchor": "FillTop", "size": [0, 50]}}, "VerticalGroup": {{}}}},
        {{"name": "ItemPrefab", "active": false, "rect": {{"size": [200, 10]}}}}],
      "FreeSizeScrollRect": {{"mySpacing": 6, "myAlignBottom": {}, "myItemAlignment": "Left"}}}})",
                                  alignBottom));
    list = node->Get<FreeSizeScrollRect>().get();
    list->OnFillData = [this](Node& item, int index) {
      item.name = std::to_string(data.at(static_cast<size_t>(index)));
      item.rect->SetHeight(HeightOf(data[static_cast<size_t>(index)]));
    };
  }
  static float HeightOf(int line) { return 20 + static_cast<float>(line * 37 % 90); }
  void Init(int count) {
    data.clear();
    for (int i = 0; i < count; ++i) data.push_back(next++);
    list->Init(count);
  }
  // What is shown, from top to bottom. Lines follow each other without gaps.
  std::vector<int> Shown() const {
    std::vector<Node*> items;
    for (auto* item : list->Content()->Children())
      if (item->IsActive()) items.push_back(item);
    auto top = [](Node* item) { return item->Position().y + item->rect->Height() / 2; };
    std::sort(items.begin(), items.end(), [&](auto* a, auto* b) { return top(a) > top(b); });
    std::vector<int> lines;
    for (size_t i = 0; i < items.size(); ++i) {
      lines.push_back(std::stoi(items[i]->name));
      EXPECT_EQ(items[i]->rect->Height(), HeightOf(lines.back()));
      EXPECT_NEAR(items[i]->LocalPosition().x, -50, 0.01);
      if (i > 0) {
        EXPECT_NEAR(top(items[i - 1]) - items[i - 1]->rect->Height() - 6, top(items[i]), 0.05);
      }
    }
    return lines;
  }
  // A part of the data in its order, that covers the view as far as there is data.
  void Check() const {
    auto shown = Shown();
    ASSERT_EQ(shown.empty(), data.empty());
    if (shown.empty()) return;
    auto found = std::search(data.begin(), data.end(), shown.begin(), shown.end());
    ASSERT_NE(found, data.end()) << testing::PrintToString(shown);
    EXPECT_EQ(list->IsLastVisible(), found + static_cast<std::ptrdiff_t>(shown.size()) == data.end());
    float height = 0;
    for (int line : shown) height += HeightOf(line) + 6;
    if (shown.size() < data.size()) {
      EXPECT_GE(height, 400) << testing::PrintToString(shown) << " of " << testing::PrintToString(data);
    }
    EXPECT_LT(shown.size(), 45u);
  }
  float PlaceOf(int line) const {
    for (auto* item : list->Content()->Children())
      if (item->IsActive() && item->name == std::to_string(line)) return item->Position().y;
    throw std::runtime_error("not shown");
  }

  FreeSizeScrollRect* list;
  std::vector<int> data;
  int next = 0;
};

TEST_F(Lines, BeginAtTheirEndOrAtTheirStart) {
  for (bool bottom : {true, false}) {
    Open(bottom);
    Init(1000);
    Check();
    EXPECT_EQ(Shown().back() == data.back(), bottom);
    EXPECT_EQ(Shown().front() == data.front(), !bottom);
    Frames(50);  // It stays there.
    Check();
    float edge =
        bottom ? PlaceOf(data.back()) - HeightOf(data.back()) / 2 : PlaceOf(data.front()) + HeightOf(data.front()) / 2;
    EXPECT_NEAR(edge, bottom ? -194 : 194, 0.2);
    Init(2);  // a short one stands at the top
    Frames(50);
    EXPECT_EQ(Shown(), data);
    EXPECT_NEAR(PlaceOf(data[0]) + HeightOf(data[0]) / 2, 194, 0.2);
    Init(0);
    Frames(2);
    EXPECT_TRUE(Shown().empty());
    EXPECT_TRUE(list->IsLastVisible());
    EXPECT_EQ(list->Content()->rect->Height(), 400);
    list->node->Destroy();
    World::RunFrame(0.02);
  }
}

TEST_F(Lines, FollowTheFingerHoweverFarItGoes) {
  Open();
  Init(1000);
  int line = data[data.size() - 3];
  float start = PlaceOf(line);
  Drag(*list->node, {0, -340}, 17);
  EXPECT_NEAR(PlaceOf(line), start - 340, 0.1);
  Check();
  size_t items = Shown().size();
  Input::Release();
  EXPECT_LT(Shown().size(), items);  // those out of view are only dropped now
  Frames(100);
  Check();
  EXPECT_FALSE(list->IsLastVisible());
}

TEST_F(Lines, NewOnesAppearOnceTheyAreScrolledTo) {
  Open();
  Init(20);
  data.push_back(next++);
  list->AddContentEnd(1);
  EXPECT_FALSE(list->IsLastVisible());
  Drag(*list->node, {0, 150});
  Input::Release();
  Frames(100);
  EXPECT_EQ(Shown().back(), data.back());
  Init(0);
  data = {next++};
  list->AddContentEnd(1);
  EXPECT_EQ(Shown(), data);
}

TEST_F(Lines, OthersComeWhenOneThatFilledTheViewGoes) {
  Open();
  auto fill = list->OnFillData;
  list->OnFillData = [fill](Node& item, int index) {
    fill(item, index);
    if (index == 9) item.rect->SetHeight(900);
  };
  Init(10);
  data.pop_back();
  list->OnFillData = fill;
  list->RemoveContent(9);
  ASSERT_FALSE(Shown().empty());
  EXPECT_EQ(Shown().back(), data.back());
  list->Clear();
  data = {next++};
  list->InsertConent(0);
  EXPECT_EQ(Shown(), data);
}

TEST_F(Lines, KeepTheirLastLineInViewWhenTheKeyboardOpens) {
  Open();
  Init(100);
  auto fromEdge = [&] { return PlaceOf(data.back()) - list->node->rect->WorldCorners()[0].y; };
  float before = fromEdge();
  for (float height : {250.f, 500.f}) {
    list->SetVisibleLength(height);
    EXPECT_EQ(list->node->rect->Height(), height);
    EXPECT_NEAR(fromEdge(), before, 0.1);
    Frames(50);
    EXPECT_NEAR(fromEdge(), before, 0.1);
    Check();
  }
  EXPECT_GT(PlaceOf(Shown()[0]), 200);
}

TEST_F(Lines, TakeAnyChangeOfTheData) {
  std::mt19937 random(7);
  auto pick = [&](int below) { return below > 0 ? static_cast<int>(random() % static_cast<unsigned>(below)) : 0; };
  for (bool bottom : {true, false}) {
    Open(bottom);
    Init(30);
    for (int step = 0; step < 1500 && !HasFailure(); ++step) {
      int count = static_cast<int>(data.size());
      int change = pick(8);  // 0 to 4 change the data
      int index = pick(count + 1);
      SCOPED_TRACE(fmt::format("step {}: change {} at {} of {}", step, change, index, count));
      auto shown = Shown();
      float firstPlace = shown.empty() ? 0 : PlaceOf(shown[0]);
      if (change == 0) {
        data.push_back(next++);
        list->AddContentEnd(1);
      } else if (change == 1 && pick(4) == 0) {
        data.erase(data.begin(), data.begin() + index);
        list->RemoveContentBegin(index);
      } else if (change <= 3) {
        data.insert(data.begin() + index, next++);
        list->InsertConent(index);
      } else if (change == 4) {
        if (index < count)
          data.erase(data.begin() + index);
        else if (count > 0)
          data.pop_back();
        list->RemoveContent(index);
      } else if (change == 5) {
        list->SetVelocity({0, static_cast<float>(pick(8000) - 4000)});
      } else if (change == 6 && pick(40) == 0) {
        Init(pick(60));
      }
      if (change < 5 && !shown.empty() && !data.empty() && Shown()[0] == shown[0]) {
        EXPECT_NEAR(PlaceOf(shown[0]), firstPlace, 0.05);  // Nothing jumps.
      }
      Frames(1 + pick(10));
      EXPECT_EQ(list->Count(), static_cast<int>(data.size()));
      if (change == 7) {
        list->SetVelocity({0, 300});  // What was added at the end comes once it is scrolled to.
        Frames(100);
        Check();
      }
    }
    EXPECT_TRUE(log.Errors().empty()) << log.Errors().front();
    list->node->Destroy();
    World::RunFrame(0.02);
  }
}

}  // namespace
