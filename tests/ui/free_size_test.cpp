#include "ui/layout/free_size.h"

#include "lists.h"
#include "ui/layout/size_fitters.h"

namespace {

// A parent with children of these sizes; the third is hidden.
std::string Parent(const std::string& component, Vector2 size = {100, 100}) {
  return fmt::format(R"({{"rect": {{"size": [{}, {}]}}, {}, "children": [
    {{"rect": {{"size": [30, 20], "position": [3, 7]}}}}, {{"rect": {{"size": [50, 40]}}}},
    {{"rect": {{"size": [999, 999], "position": [5, 5]}}, "active": false}}, {{"rect": {{"size": [20, 10]}}}}]}})",
                     size.x, size.y, component);
}

TEST_F(ListTest, RowsColumnsAndGridsFitTheirChildren) {
  struct Case {
    const char* component;
    Vector2 size, first, last;
  } cases[] = {
      {R"("FreeSizeRow": {"mySpacing": 5})", {110, 40}, {-40, 10}, {45, 15}},
      {R"("FreeSizeRow": {"mySpacing": 5, "myMinWidth": 200, "myItemAlignment": "Buttom"})",
       {200, 40},
       {-85, -10},
       {0, -15}},
      {R"("FreeSizeRow": {"myItemAlignment": "Free"})", {100, 100}, {-35, 7}, {40, 0}},
      {R"("FreeSizeCol": {"mySpacing": 5, "myPaddingTop": 8, "myPaddingBottom": 2})", {50, 90}, {-10, 27}, {-15, -38}},
      {R"("FreeSizeCol": {"myItemAlignment": "Right", "myMinHeight": 100})", {50, 100}, {10, 40}, {15, -15}},
      {R"("FreeSizeCol": {"myItemAlignment": "Center", "myMinParentHeight": true})", {50, 720}, {0, 350}, {0, 295}},
  };
  for (auto& [component, size, first, last] : cases) {
    auto* node = Make(Parent(component));
    node->Get<FreeSizeBase>()->ResizeTree();
    auto placeOf = [&](size_t child) {
      Vector3 place = node->Children()[child]->LocalPosition();
      return Vector2{place.x, place.y};
    };
    EXPECT_EQ(node->rect->Size(), size) << component;
    EXPECT_EQ(placeOf(0), first) << component;
    EXPECT_EQ(placeOf(3), last) << component;
    EXPECT_EQ(placeOf(2), Vector2(5, 5)) << component;
  }
  // Three cells, two a line; with room for none there is one a line.
  constexpr auto kGrid =
      R"("GridGroup": {"cellSize": [40, 30], "spacing": [10, 10], "padding": {"top": 4, "bottom": 6}},
                            "FreeSizeGrid": {"myGrid": "."})";
  for (auto [width, height] : {std::pair{100.f, 80.f}, {20.f, 120.f}}) {
    auto* node = Make(Parent(kGrid, {width, 1}));
    node->Get<FreeSizeBase>()->Resize();
    EXPECT_EQ(node->rect->Size(), Vector2(width, height));
  }
}

TEST_F(ListTest, TheEdgeThatIsNamedStays) {
  auto* node = Make(Parent(R"("FreeSizeRow": {"myAlign": "TopLeft"})"));
  auto corner = node->rect->WorldCorners()[1];
  node->Get<FreeSizeBase>()->Resize();
  EXPECT_EQ(node->rect->WorldCorners()[1], corner);
  EXPECT_EQ(node->rect->Size(), Vector2(100, 40));
}

TEST_F(ListTest, ATreeIsLaidOutFromItsLeaves) {
  auto* root = Make(R"({"name": "frame", "rect": {"size": [1, 1]},
    "FreeSizeWrap": {"myChild": "rows", "myPaddingLeft": 10, "myPaddingTop": 6, "myMinY": 100, "myMaxX": 90}, "children": [
    {"name": "rows", "rect": {}, "FreeSizeCol": {}, "children": [
      {"name": "a", "rect": {}, "FreeSizeRow": {}, "children": [{"rect": {"size": [60, 20]}}, {"rect": {"size": [40, 30]}}]},
      {"name": "gap", "rect": {"size": [10, 10]}, "children": [{"name": "other", "rect": {}, "FreeSizeRow": {}}]},
      {"name": "hidden", "active": false, "rect": {}, "FreeSizeRow": {}},
      {"name": "b", "rect": {}, "FreeSizeRow": {}, "children": [{"rect": {"size": [20, 10]}}]}]}]})");
  std::string order;
  for (auto* layout : root->GetAll<FreeSizeBase>(/*includeInactive=*/true))
    layout->OnResize.Add(layout, [&](FreeSizeBase& resized) { order += resized.node->name + " "; });
  root->Find("b")->Get<FreeSizeBase>()->ResizeTree();
  EXPECT_EQ(order, "a b rows frame ");
  EXPECT_EQ(root->Find("rows")->rect->Size(), Vector2(100, 50));
  EXPECT_EQ(root->rect->Size(), Vector2(90, 100));
  EXPECT_EQ(root->Find("rows")->LocalPosition(), Vector3(15, -25, 0));
  order.clear();
  root->Find("other")->Get<FreeSizeBase>()->ResizeTree();
  EXPECT_EQ(order, "other ");
}

TEST_F(ListTest, ANodeMayFollowItsChildrenByItself) {
  auto* node = Make(Parent(R"("FreeSizeRow": {"myAutoResize": true})"));
  Frames(2);
  EXPECT_EQ(node->rect->Width(), 100);
  int resized = 0;
  node->Get<FreeSizeBase>()->OnResize.Add(node, [&](FreeSizeBase&) { ++resized; });
  Frames(3);
  EXPECT_EQ(resized, 0);
  node->Children()[0]->SetActive(false);
  Frames(3);
  EXPECT_EQ(node->rect->Width(), 70);
}

TEST_F(ListTest, TextsGrowUpToTheirLimit) {
  auto* node = Make(R"({"rect": {"size": [10, 10]}, "Label": {"size": 20},
    "SizeFitter": {"horizontal": "PreferredSize", "vertical": "PreferredSize"},
    "FreeSizeText": {"myText": ".", "myFilter": ".", "myMinWidth": 100, "myMaxWidth": 200}})");
  struct Case {
    const char* text;
    float from, to;
    bool wraps;
  } cases[] = {{"Hi", 100, 100, false},
               {"Hello, hello", 101, 199, false},
               {"Hello, hello, hello, hello, hello, hello", 200, 200, true}};
  for (auto& [text, from, to, wraps] : cases) {
    node->Get<Label>()->text = text;
    node->Get<FreeSizeBase>()->Resize();
    EXPECT_GE(node->rect->Width(), from) << text;
    EXPECT_LE(node->rect->Width(), to) << text;
    EXPECT_EQ(node->rect->Height() > 40, wraps) << text;
  }
}

TEST_F(ListTest, AWrappedTextIsAsHighAsItsLines) {
  auto* node = Make(R"({"rect": {"size": [30, 10]}, "Label": {"size": 20},
    "FreeSizeTextWrap": {"myText": ".", "myMaxWidth": 200}})");
  for (auto [text, lines] : {std::pair{"Hello, hello", 1}, {"Hello, hello, hello, hello, hello", 2}, {"Hi", 1}}) {
    node->Get<Label>()->text = text;
    node->Get<FreeSizeBase>()->Resize();
    EXPECT_NEAR(node->rect->Height(), 24 * lines, 1) << text;
    EXPECT_EQ(node->Get<Label>()->GetLayout()->Lines().size(), static_cast<size_t>(lines)) << text;
  }
}

// ---- fitters

TEST_F(ListTest, FittersFollowWhatTheyAreGiven) {
  auto* bubble = Make(R"({"rect": {"size": [1, 1]}, "ChildPreferredSizeFitter":
    {"myChild": "Text", "myHorizontalFit": true, "myVerticalFit": true, "mySizePadding": [20, 10], "myMaxClamp": [150, 0]},
    "children": [{"name": "Text", "rect": {}, "LayoutElement": {"preferred": [100, 40]}}]})");
  World::RunFrame(0.02);
  EXPECT_EQ(bubble->rect->Size(), Vector2(120, 50));
  bubble->Child("Text")->Get<LayoutElement>()->preferred.x = 500;
  Layout::RebuildNow(bubble);
  EXPECT_EQ(bubble->rect->Size(), Vector2(150, 50));

  auto* clamp = Make(R"({"rect": {"size": [1, 1]}, "LayoutElement": {"preferred": [100, 40]},
    "PreferredSizeClamp": {"myHorizontalClamp": [0, 80], "myVerticalClamp": [60, 90]},
    "SizeFitter": {"horizontal": "PreferredSize", "vertical": "PreferredSize"}, "ContentSizeImmediate": {}})");
  EXPECT_EQ(clamp->Get<ContentSizeImmediate>()->GetPreferredSize(), Vector2(80, 60));
  clamp->Get<LayoutElement>()->SetEnabled(false);
  EXPECT_EQ(Layout::PreferredSize(*clamp, 0), 0);
  EXPECT_FALSE(log.Errors().empty());

  auto* box =
      Make(R"({"rect": {"size": [7, 8]}, "ChildSizeFitter": {"myChilds": ["A", "B", "C"], "myHorizontalFit": true,
      "mySizePadding": [10, 0]}, "children": [{"name": "A", "rect": {"size": [20, 20], "position": [-50, 0]}},
    {"name": "B", "rect": {"size": [20, 20], "position": [50, 0]}},
    {"name": "C", "active": false, "rect": {"size": [20, 20], "position": [500, 0]}}]})");
  box->Get<ChildSizeFitter>()->FitChildSize();
  EXPECT_EQ(box->rect->Size(), Vector2(130, 8));

  auto* follower = Make(R"({"rect": {"size": [40, 30]}, "FixedSize": {"mySize": [0, 120]},
    "FollowSize": {"myFollow": "Other", "FollowObjectName": "Inner", "myShouldFollow": [1, 0], "mySizeExtend": [5, 7]},
    "children": [{"name": "Other", "children": [{"name": "Inner", "rect": {"size": [200, 200]}}]}]})");
  EXPECT_EQ(follower->rect->Size(), Vector2(40, 120));
  World::RunFrame(0.02);
  EXPECT_EQ(follower->rect->Size(), Vector2(205, 120));
  follower->Find("Inner")->name = "Gone";
  World::RunFrame(0.02);
  EXPECT_EQ(follower->rect->Size(), Vector2(40, 30));
}

}  // namespace
