// Long lists: rows of one size, and lines as high as their text.

#include "engine/ui/widgets.h"
#include "engine/world.h"
#include "pictures.h"
#include "ui/lists/free_size_scroll_rect.h"
#include "ui/lists/scroll_grid.h"

namespace {

// Fills a window with two long lists: a ranking with rows of one size, and a chat whose lines grow
// with their text. The JSON gives the layout and an inactive Row and Line to copy; the lists then
// call back with a node and an index, and the node is filled from the sample texts. The callbacks
// find parts by name, so a name changed here must change there too. Widths are worked out by hand:
// 1220 - 26 - 560 leaves 634 for the ranking, and 10 off each side gives the 614 of a cell.
constexpr auto kWindow = R"({"rect": {"size": [1220, 664]}, "Picture": {"box": "Panel"}, "children": [
  {"use": "Widgets/Header", "name": "Header", "Label": {"text": "排行榜  Ranking"}}, {"use": "Widgets/CloseButton"},
  {"name": "Ranking", "rect": {"fill": [26, 26, 560, 92]}, "Picture": {"box": "Group"},
    "ScrollView": {}, "children": [
    {"name": "Viewport", "rect": {"fill": 10}, "Mask": {}, "children": [
      {"name": "Content", "rect": {"anchor": "FillTop", "size": [0, 100]}, "ScrollGrid": {"cellSize": [614, 72],
        "spacing": [0, 8], "constraint": "FixedColumnCount", "constraintCount": 1}}]},
    {"name": "Row", "active": false, "rect": {"size": [614, 72]}, "Picture": {"box": "Row"}, "children": [
      {"name": "Place", "rect": {"anchor": "Left", "size": [70, 48], "position": [10, 0]},
        "Label": {"role": "Number", "fitMin": 14, "wrap": false}},
      {"name": "Face", "rect": {"anchor": "Left", "size": [54, 54], "position": [84, 0]}, "Picture": {"box": "Knob"}},
      {"name": "Name", "rect": {"anchor": "Left", "size": [260, 34], "position": [152, 11]},
        "Label": {"alignment": "MiddleLeft"}},
      {"name": "Guild", "rect": {"anchor": "Left", "size": [260, 24], "position": [152, -17]},
        "Label": {"alignment": "MiddleLeft", "role": "Small"}},
      {"name": "Score", "rect": {"anchor": "Right", "size": [160, 48], "position": [-18, 0]},
        "Label": {"alignment": "MiddleRight", "role": "Number"}}]}]},
  {"name": "Chat", "rect": {"fill": [676, 26, 26, 92]}, "Picture": {"box": "Group"}, "children": [
    {"name": "Viewport", "rect": {"fill": 10}, "Mask": {}, "Graphic": {},
      "FreeSizeScrollRect": {"mySpacing": 12, "myItemPrefab": "Content/Line"}, "children": [
      {"name": "Content", "rect": {"size": [498, 100]}, "children": [
        {"name": "Line", "active": false, "rect": {}, "FreeSizeRow": {"mySpacing": 10}, "children": [
          {"name": "Face", "rect": {"size": [54, 54]}, "Picture": {"box": "Knob"}},
          {"name": "Body", "rect": {}, "FreeSizeCol": {"mySpacing": 4}, "children": [
            {"name": "Name", "rect": {"size": [300, 22]}, "Label": {"alignment": "MiddleLeft", "role": "Small"}},
            {"name": "Bubble", "rect": {}, "Picture": {"box": "Bubble"}, "FreeSizeWrap": {"myChild": "Text",
              "myPaddingLeft": 16, "myPaddingRight": 16, "myPaddingTop": 10, "myPaddingButtom": 10}, "children": [
              {"name": "Text", "rect": {}, "Label": {"alignment": "MiddleLeft", "size": 20, "color": "#1C2F57"},
                "SizeFitter": {"horizontal": "PreferredSize", "vertical": "PreferredSize"},
                "FreeSizeText": {"myText": ".", "myFilter": ".", "myMaxWidth": 370}}]}]}]}]}]}]}]})";

constexpr const char* kPlayers[] = {"星火燎原", "Blaze", "小熊软糖", "NightOwl", "风之翼", "Captain Pepper", "Mika"};
constexpr const char* kLines[] = {"有人一起打团队赛吗？",
                                  "On my way",
                                  "Good game everyone! That last round was so close, I can't believe we still won it.",
                                  "再来一局！",
                                  "公会今晚八点集合，参加首领挑战的请提前准备好道具和队伍，迟到的自己打。",
                                  "gg"};
// Goes round the texts, so an index may exceed their number: 8 among six lines gives 8 % 6 = 2,
// the third. The index must not be negative, as it is cast to an unsigned type first.
template <size_t N>
Text Pick(const char* const (&texts)[N], int index) {
  return texts[static_cast<size_t>(index) % N];
}

}  // namespace

PICTURE(LongLists) {
  auto* window = ReadTemplate(Json::Parse(kWindow), "lists")->Copy(World::Find("Canvas").get());
  auto write = [](Node& row, const char* name, Text text) { row.Find(name)->Get<Label>()->text = std::move(text); };
  // The colour follows from the player and not from the row: % 7 matches the seven names, so 5 and
  // 12 are both Captain Pepper with colour 5 % 4 = 1. A plain % 4 would give them different
  // colours. Change the 7 along with kPlayers.
  auto showPlayer = [write](Node& row, int index) {
    constexpr Color kFaces[] = {{1, 0.8f, 0.5f}, {0.6f, 1, 0.7f}, {1, 0.6f, 0.7f}, {0.7f, 0.8f, 1}};
    write(row, "Name", Pick(kPlayers, index));
    row.Find("Face")->Get<Picture>()->color = kFaces[index % 7 % 4];
  };

  auto grid = window->GetBelow<ScrollGrid>();
  // Captures by value, because the list still calls this after the sample has returned. Everything
  // is written on each call, the ordinary box too, so nothing depends on what the node showed
  // before.
  grid->OnFillItem.Add(grid.get(), [=](int index, Node& row) {
    row.Get<Picture>()->box = index == 4711 ? BoxStyle::RowChosen : BoxStyle::Row;
    write(row, "Place", Text(std::to_string(index + 1)));
    showPlayer(row, index);
    // Dividing by 3 puts three neighbours in one guild: 0 to 2 in the first, 3 to 5 in the second.
    write(row, "Guild", Pick({"Night Watch", "星辰公会", "-"}, index / 3));
    write(row, "Score", Text(std::to_string(250000 - index * 7)));
  });
  // The callback is in place before Init() and the count before CenterItem(). Index 4711 is the
  // highlighted row, with place 4712 and score 250000 - 32977 = 217023.
  grid->Init(*window->Find("Row"), 100000);
  grid->CenterItem(4711);

  auto chat = window->GetBelow<FreeSizeScrollRect>();
  chat->OnFillData = [=](Node& line, int index) {
    // Steps of 5 among seven players give 0, 5, 3, 1, 6, 4, 2, so neighbouring lines have
    // different speakers.
    showPlayer(line, index * 5);
    write(line, "Text", Pick(kLines, index));
    // Comes after the text is written, since the size of the bubble, and with it the line, depends
    // on the text.
    line.Get<FreeSizeBase>()->ResizeTree();
  };
  chat->Init(500);
}
