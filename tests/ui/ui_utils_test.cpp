/*
 * Checks the UI helpers on small trees of nodes built by hand, and those for text, colour, icons
 * and time on plain values. The fixture gives each of its tests a fresh canvas; Box hangs sized
 * nodes under it, and the tests then compare labels, corners and sizes after a helper has run.
 * Children turns a list into one string, so order, visibility and content are checked together.
 * Where a result changes at a bound, tables of cases hold inputs from both sides of it. The time
 * checks empty the language dictionary before they read format names.
 */
#include "ui/ui_utils.h"

#include "core/language_manager.h"
#include "protocol/enums.h"
#include "ui/effects/gray_ui.h"
#include "ui/texts/time_format_util.h"
#include "ui/texts/ugui_text.h"
#include "ui/windows.h"

namespace {

struct Utils : testing::Test {
  // The canvas is declared last but already exists here, since members are initialised before the
  // constructor's body runs.
  Utils() { canvas->Add<Canvas>(); }
  ~Utils() override { World::ShutDown(); }
  Node* Box(const char* name, Node* parent, Vector2 size) {
    auto* node = new Node(name, parent);
    NodeRect::Of(*node).SetSize(size);
    return node;
  }
  // "a:1 b:2 (template)": the children with their labels; hidden ones in brackets.
  static std::string Children(const Node& node) {
    std::string all;
    for (auto* child : node.Children()) {
      auto label = child->Get<Label>();
      // A label without text falls back to the node's name, which is why the untouched template
      // reads "(row)".
      std::string text = label && !label->text.empty() ? label->text : child->name;
      all += (all.empty() ? "" : " ") + (child->IsActiveSelf() ? text : "(" + text + ")");
    }
    return all;
  }
  Node* canvas = new Node("Canvas");
};

TEST_F(Utils, ListsReuseTheirRows) {
  auto* list = Box("list", canvas, {100, 100});
  // This child is neither the template nor a row made from it, and it is gone from the first
  // expected string on, even though nothing was to be destroyed.
  Box("other", list, {10, 10});
  auto* row = Box("row", list, {10, 10});
  row->Add<Label>();
  auto show = [&](const List<int32_t>& items, bool destroy) {
    UIUtils::InitListItems(items, *list, *row, destroy, [](Node& child, int index, int item) {
      child.GetOrAdd<Label>()->text = Format("{0}:{1}", index, item);
    });
    return Children(*list);
  };
  EXPECT_EQ(show({7, 8, 9}, false), "(row) 0:7 1:8 2:9");
  // Surplus rows are only hidden and keep their old text, ready to be used again.
  EXPECT_EQ(show({5}, false), "(row) 0:5 (1:8) (2:9)");
  // With destroying asked for, the second row is shown again and the third leaves the list at
  // once.
  EXPECT_EQ(show({5, 6}, true), "(row) 0:5 1:6");
  EXPECT_EQ(show({1, 2, 3}, false), "(row) 0:1 1:2 2:3");  // never what is about to go
  World::RunFrame(0.1);
  // An empty list is a special case: the rows are hidden, not destroyed, even though destroying
  // was asked for.
  EXPECT_EQ(show({}, true), "(row) (0:1) (1:2) (2:3)");

  // Entries come in the order in which they were inserted, not by key, so "b" stays before "a"
  // until the children are sorted.
  UIUtils::InitListItems(Map<Text, int32_t>{{"b", 1}, {"a", 2}}, *list, *row, /*deleteRedundantChildren=*/true,
                         [](Node& child, int, auto& entry) { child.Get<Label>()->text = entry.first; });
  EXPECT_EQ(Children(*list), "(row) b a");
  // The template takes part in the sorting. Its empty text is less than any other, so it remains
  // first. Both this comparison and the condition below need a label on every child.
  UIUtils::SortChildren(*list, [](Node& a, Node& b) { return a.Get<Label>()->text < b.Get<Label>()->text; });
  EXPECT_EQ(Children(*list), "(row) a b");
  UIUtils::DestroyChildren(*list, [](Node& child) { return child.Get<Label>()->text == "a"; });
  EXPECT_EQ(Children(*list), "(row) b");
}

TEST_F(Utils, CopiesLieInTheMiddleOfTheirParent) {
  auto* parent = Box("parent", canvas, {100, 60});
  auto* shape = Box("shape", canvas, {10, 10});
  // Position, rotation and scale all differ from the defaults, so the copy fails the checks if it
  // inherits any of them. With resize it also fills the parent: a leftover turn of 90 degrees
  // would show in the corners.
  shape->SetLocalPosition({30, 40, 0});
  shape->SetLocalRotation(Quaternion::Euler(0, 0, 90));
  shape->SetLocalScale(3);
  auto* copy = UIUtils::Instantiate(*shape, *parent, /*resize=*/true);
  EXPECT_EQ(copy->LocalPosition(), Vector3());
  EXPECT_EQ(copy->LocalScale(), Vector3(1, 1, 1));
  EXPECT_EQ(copy->rect->WorldCorners(), parent->rect->WorldCorners());
}

TEST_F(Utils, SizesKeepAPoint) {
  // For TopLeft the left edge at -50 and the top at 25 stay, so the right edge moves to -50 + 200
  // = 150 and the bottom to 25 - 80 = -55. Custom acts like Center.
  struct Case {
    SizeAnchor align;
    Vector2 min, max;  // the corners afterwards, from 100 x 50 around the middle to 200 x 80
  } cases[] = {{SizeAnchor::Center, {-100, -40}, {100, 40}},
               {SizeAnchor::TopLeft, {-50, -55}, {150, 25}},
               {SizeAnchor::BottomRight, {-150, -25}, {50, 55}},
               {SizeAnchor::LeftCenter, {-50, -40}, {150, 40}},
               {SizeAnchor::Custom, {-100, -40}, {100, 40}}};
  for (auto& [align, min, max] : cases) {
    auto* box = Box("box", canvas, {100, 50});
    UIUtils::SetSize(*box, {200, 80}, align);
    EXPECT_EQ(box->rect->OffsetMin(), min) << static_cast<int>(align);
    EXPECT_EQ(box->rect->OffsetMax(), max) << static_cast<int>(align);
  }
}

TEST_F(Utils, FramesAndGridsFollowTheirContent) {
  auto* frame = Box("frame", canvas, {10, 10});
  auto* inner = Box("inner", frame, {100, 20});
  // The width is 100 + 10 + 10 = 120. The height would be 20 + 5 + 5 = 30 but is raised to the
  // minimum of 50. The inner box sits 5 above the bottom edge: -25 + 5 + 10 = -10.
  UIUtils::SetOutterSizeByInner(*frame, *inner, {}, {10, 10, 5, 5, {50, 50}, {}});
  EXPECT_EQ(frame->rect->Size(), Vector2(120, 50));
  EXPECT_EQ(inner->LocalPosition(), Vector3(0, -10, 0));
  // Only the width changes: the inner 100 is cut to the maximum of 80, and the height stays at 50.
  UIUtils::SetOutterWidthByInner(*frame, *inner, {}, {0, 0, 0, 0, {}, {80, 0}});
  EXPECT_EQ(frame->rect->Size(), Vector2(80, 50));

  auto* node = Box("grid", canvas, {50, 300});
  auto* grid = node->Add<GridGroup>();
  grid->startAxis = GridAxis::Vertical;
  grid->padding = {3, 4, 10, 10};
  for (int count = 0; count < 5; ++count) Box("cell", node, {1, 1});
  // Of the height of 300, padding leaves 280, enough for two cells of 100 in a column. Five cells
  // need three columns, so the width is 3 * 100 + 3 + 4 = 307.
  UIUtils::UpdateGridSize(*grid, SizeAnchor::TopLeft);
  EXPECT_EQ(node->rect->Size(), Vector2(307, 300));
  grid->cellSize.y = 1000;  // not one fits: one a line
  UIUtils::UpdateGridSize(*grid, SizeAnchor::TopLeft);
  // One cell to a column makes five columns: 5 * 100 + 7 = 507.
  EXPECT_EQ(node->rect->Size(), Vector2(507, 300));
  node->DestroyChildren();
  // Without cells the given minimum decides: 20, which is more than the padding alone.
  UIUtils::UpdateGridSize(*grid, SizeAnchor::TopLeft, {20, 0});
  EXPECT_EQ(node->rect->Size(), Vector2(20, 300));

  auto* tip = Box("tip", canvas, {40, 20});
  UIUtils::Align(*tip, *frame, UIUtils::PosType::Right, 5);
  // The distance between the centres is half of each width plus the gap: 40 + 20 + 5 = 65.
  EXPECT_EQ(tip->Position(), frame->Position() + Vector3(65, 0, 0));
}

TEST_F(Utils, TextsAreMeasuredInTheirPlace) {
  auto* fixed = Box("fixed", canvas, {100, 10})->Add<Label>();
  auto* stretched = Box("stretched", fixed->node, {})->Add<Label>();
  // This label has no size of its own and fills the fixed one. Equal results at the end mean that
  // the real width of 100 was used for wrapping, not the zero it was made with.
  stretched->node->rect->Attach(Anchor::Fill);
  Vector2 one = UGUIText::GetSize(*fixed, "one", /*spaceWidth=*/10);
  Vector2 many = UGUIText::GetSize(*fixed, "one two three four  ", /*spaceWidth=*/10);
  // The width may exceed the box although the height shows that the text was wrapped.
  EXPECT_GT(many.x, 100);
  EXPECT_GE(many.y, 2 * one.y);
  EXPECT_GT(UGUIText::GetSize(*stretched, "<b>one two</b> three four  ", 10).x, many.x) << "these tags are shown";
  stretched->markup = true;
  EXPECT_EQ(UGUIText::GetSize(*stretched, "<b>one two</b> three four  ", 10), many);
}

TEST_F(Utils, ButtonsSwitchWithTheirLook) {
  auto* button = Box("button", canvas, {10, 10})->Add<Button>();
  auto* gray = button->node->Add<GrayUI>();
  UIUtils::EnableButton(*button, false);
  EXPECT_TRUE(gray->Gray() && !button->IsEnabled());
  UIUtils::EnableButton(*button, true);
  EXPECT_TRUE(!gray->Gray() && button->IsEnabled());
}

TEST(UIUtils, IconsOfAmounts) {
  // The rows stand on both sides of a step, such as 59 and 60 diamonds. Keys have a single icon
  // without a number, while a negative amount or a type without icons gives an empty name.
  struct Case {
    PlayerItemType type;
    int count;
    const char* name;
  } cases[] = {{PlayerItemType::Diamond, 59, "productIcon/diamond1"},
               {PlayerItemType::Diamond, 60, "productIcon/diamond2"},
               {PlayerItemType::Diamond, 4999, "productIcon/diamond5"},
               {PlayerItemType::Diamond, 5000, "productIcon/diamond6"},
               {PlayerItemType::Money, 199, "productIcon/money1"},
               {PlayerItemType::Key, 3, "productIcon/key"},
               {PlayerItemType::Key, -1, ""},
               {PlayerItemType::Score, 10, ""}};
  for (auto& [type, count, name] : cases) EXPECT_EQ(UIUtils::GetPlayerItemSpriteName(type, count), name);
  EXPECT_EQ(UIUtils::GetPlayerItemSpriteName(PlayerItemType::Money), "PlayerItemType/Money");
}

TEST(UIUtils, TagsAndColours) {
  // A tag runs from the last "<" before a ">" to that ">". In "a<b<c>d" only "<c>" is cut out, and
  // brackets without a partner stay as text.
  for (auto [text, stripped] : std::initializer_list<std::pair<const char*, const char*>>{
           {"a<b>c</b>d", "acd"}, {"a<b<c>d", "a<bd"}, {"a>b", "a>b"}, {"a<b", "a<b"}, {"<b></b>", ""}})
    EXPECT_EQ(UIUtils::StripSymbols(text), stripped);
  // Half of 255 is 127.5 and is rounded up to 128, hex 80. The alpha is left out, here and in the
  // coloured text below.
  EXPECT_EQ(UIUtils::EncodeColor({1, 0.5f, 0, 1}), "FF8000");
  EXPECT_EQ(UIUtils::ColorText({1, 0, 0, 0.3f}, "x"), "<color=#FF0000>x</color>");
}

TEST(UIUtils, Measures) {
  TextStyle style;
  float a = UIUtils::GetGlyphWidth('a', style), b = UIUtils::GetGlyphWidth('b', style);
  // Were the glyphs without width, the sums below would hold without proving anything.
  ASSERT_GT(a, 0);
  EXPECT_EQ(UIUtils::CalculatePrintedSize("a\n<i>ab</i>", 30, 1, style), Vector2(a + b + 1, 60));
  // A line that ends in a break also counts the spacing after its last glyph, hence 2 here but 1
  // above, where the wider line is the last.
  EXPECT_EQ(UIUtils::CalculatePrintedSize("ab\na", 30, 1, style), Vector2(a + b + 2, 60));
  EXPECT_EQ(UIUtils::CalculatePrintedSize("", 30, 1, style), Vector2());
  // Text made of tags alone is still one line high, unlike the empty string.
  EXPECT_EQ(UIUtils::CalculatePrintedSize("<b></b>", 30, 1, style), Vector2(0, 30));
}

TEST(UIUtils, Times) {
  // Hours appear only when there are any, and a zero between hours and seconds is kept. Days are
  // not split off: 90000 s are 25 hours.
  struct Case {
    int32_t seconds;
    const char *full, *brief;
  } cases[] = {{3725, "01:02:05", "1:2:5"},
               {65, "01:05", "1:5"},
               {3605, "01:00:05", "1:0:5"},
               {0, "00", "0"},
               {90000, "25:00:00", "25:0:0"}};
  for (auto& [seconds, full, brief] : cases) {
    EXPECT_EQ(TimeFormatUtil::Second2String(seconds, /*autoZero=*/true), full);
    EXPECT_EQ(TimeFormatUtil::Second2String(seconds, /*autoZero=*/false), brief);
  }
  // "hh" and "h" in one format must be told apart: the hour of 3725 s is written as 01 and as 1.
  EXPECT_EQ(TimeFormatUtil::Second2String2(3725, "hh:mm:ss, h"), "01:02:05, 1");
  EXPECT_EQ(TimeFormatUtil::Second2String2(65, "m:ss"), "1:05");

  // With no entries in the dictionary, a lookup gives back the key, so the test sees which format
  // was chosen.
  LanguageManager::Dict.clear();
  EXPECT_EQ(TimeFormatUtil::GetTimeSpanFormat(UIUtils::SecondToSpan(86400)), "time_format_day_hour");
  EXPECT_EQ(TimeFormatUtil::GetTimeSpanFormat(UIUtils::SecondToSpan(59)), "time_format_second");
  // The whole day is dropped, and the remaining 7500 s are 2 hours and 5 minutes. Exactly one day
  // leaves neither, so the text for less than a minute appears.
  EXPECT_EQ(UIUtils::SpanToString(UIUtils::SecondToSpan(86400 + 7500), "h", "m"), "2h5m");
  EXPECT_EQ(UIUtils::SpanToString(UIUtils::SecondToSpan(86400), "h", "m"), "不足1分钟");
  EXPECT_EQ(UIUtils::DayListToString({1, 3, 5, 7}, "、"), "一、三、五、7");
  EXPECT_EQ(UIUtils::ListToString(List<Text>{"a", "b"}, ","), "a,b");
}

}  // namespace
