/*
 * Turns the described members of a component class into template JSON, so that the class can be
 * shown without a template of its own. Maker::Fill makes cells from the members that link into the
 * scene, judging by their type and their name, then flows the cells into lines for a body and a
 * footer. A member that is itself a component with things to show goes through One and Panel back
 * into Fill, and a stack of the classes in work ends that recursion. PlainLayout wraps the result
 * as a bare panel or a framed window, and Make hands it to ReadTemplate to get nodes. Nodes are
 * named after their members, and renaming one without the paths to it breaks the link.
 */
#include "engine/ui/plain_layout.h"

#include <algorithm>
#include <map>

#include "engine/register.h"
#include "engine/template.h"
#include "engine/ui/widgets.h"

namespace {

constexpr float kGap = Theme::kSpacing;
constexpr size_t kDepth = 3;  // of panels within panels
constexpr int kListed = 3;    // widgets made for a list of them

// Keeps the order given and doesn't look for a name given twice.
Json Members(std::initializer_list<std::pair<std::string_view, Json>> members) {
  Json::Object object;
  for (auto& [name, value] : members) object.emplace_back(name, value);
  return object;
}
Json Pair(float x, float y) { return Json::Array{x, y}; }
Json Sized(float width, float height) { return Members({{"size", Pair(width, height)}}); }

// Changes only the key, so the value and its place in the object stay. Without such a key nothing
// happens.
void Rename(Json& object, std::string_view from, std::string_view to) {
  for (auto& [name, value] : object.AsObject())
    if (name == from) name = to;
}

bool EndsWith(std::string_view name, std::initializer_list<std::string_view> words) {
  return std::any_of(words.begin(), words.end(), [&](auto word) { return name.ends_with(word); });
}
bool Holds(std::string_view name, std::initializer_list<std::string_view> words) {
  return std::any_of(words.begin(), words.end(), [&](auto word) { return name.find(word) != name.npos; });
}
// Add asks this before One asks IsContainer. The endings are exact: myItem is the shape of a row,
// myItems a container for rows.
bool IsRow(std::string_view name) { return EndsWith(name, {"Prefab", "Template", "Temp", "Item", "Cell"}); }
bool IsContainer(std::string_view name) {
  return EndsWith(name, {"Slot", "Content", "Parent", "Container", "Grid", "List", "Root", "Items", "Slots", "Layout"});
}

// The name of the node that a member finds.
std::string NodeName(std::string_view member) {
  // myOkBtn gives OkBtn; a name without the prefix stays whole.
  return std::string(member.starts_with("my") ? member.substr(2) : member);
}

// Flow cells fill the lines of the body and Footer cells the lines below it. Behind cells add no
// height and come before the lines among the children.
enum class Place { Flow, Footer, Behind };
// The width and height are what Flow reckons with, so they have to agree with the rect in the
// node. A null node means that there is nothing to show. With isList set, the node's first child
// must have the content as its own first child, since Add puts rows there.
struct Cell {
  Json node;
  float width = 0, height = 0;
  Place place = Place::Flow;
  bool isList = false;
};

// Rows of nodes, as high as they are together.
struct Rows {
  Json::Array nodes;
  float height = 0;
  void Add(Json node, float tall) {
    nodes.push_back(std::move(node));
    // The gap counts only between rows: two rows of 50 give 100 and one gap.
    height += tall + (height > 0 ? kGap : 0);
  }
  void Append(Rows&& other) {
    // Nodes without height, such as backgrounds, still move over below, but bring no gap with
    // them.
    if (other.height > 0) height += other.height + (height > 0 ? kGap : 0);
    for (auto& node : other.nodes) nodes.push_back(std::move(node));
  }
};

// Finds a place for every member of a class that needs one.
class Maker {
 public:
  struct Parts {
    Rows body, footer;  // buttons stand below the rest
  };

  // Lays out what `info` shows in that width; its component goes to `node`. In a list's row things are
  // smaller and have no captions.
  Parts Fill(Json& node, const ClassInfo& info, float width, bool inRow) {
    Cells cells;
    Json own = Members({});
    // A class that is already being laid out further out, or one deeper than kDepth, gets no
    // cells, which ends the recursion for classes that hold each other. Its component is still
    // written to the node below.
    if (std::find(myOuter.begin(), myOuter.end(), &info) == myOuter.end() && myOuter.size() < kDepth) {
      // Text and One read myInRow, so a nested Fill sets its own value and gives the outer one
      // back at the end.
      bool outer = std::exchange(myInRow, inRow);
      myOuter.push_back(&info);
      for (auto& member : info.Members())
        if (!IsCaption(info, member)) Add(cells, member, width, node, own);
      // A second pass, because a caption may be declared before its button, and Write needs the
      // button's cell to be there already.
      for (auto& member : info.Members())
        if (auto* button = IsCaption(info, member)) Write(cells, NodeName(member.name), NodeName(button->name));
      myOuter.pop_back();
      myInRow = outer;
    }
    // Written only now, since Add collects in `own` the links that point to the panel itself.
    node[info.name] = own;
    Parts parts;
    for (auto& cell : cells)
      if (cell.place == Place::Behind) parts.body.nodes.push_back(std::move(cell.node));
    parts.body.Append(Flow(cells, width, Place::Flow, inRow));
    // Has to come before the footer's Flow, which breaks the lines by these widths and moves the
    // nodes out of the cells.
    Narrow(cells, width);
    parts.footer = Flow(cells, width, Place::Footer, inRow);
    return parts;
  }

  // A component that shows something becomes a panel of its own; another one takes no room.
  Cell Panel(std::string_view member, const ClassInfo& info, float width, std::string_view box, bool inRow = false) {
    Json node = Members({{"name", NodeName(member)}});
    // The rows get what the padding on both sides leaves, and the height below adds the same
    // padding at top and bottom.
    auto parts = Fill(node, info, width - 2 * kGap, inRow);
    parts.body.Append(std::move(parts.footer));
    // No height means that no line came out. The component stays on a node of size 0 that the
    // layout ignores, together with any nodes that lie behind.
    if (parts.body.height == 0) {
      node["rect"] = Sized(0, 0);
      node["LayoutElement"] = Members({{"ignore", true}});
      if (!parts.body.nodes.empty()) node["children"] = parts.body.nodes;
      return {node, 0, 0, Place::Behind};
    }
    auto edge = static_cast<int>(kGap);
    float height = parts.body.height + 2 * kGap;
    node["rect"] = Sized(width, height);
    node["Picture"] = Members({{"box", box}});
    node["VerticalGroup"] =
        Members({{"spacing", kGap},
                 {"stretch", true},
                 {"padding", Members({{"left", edge}, {"right", edge}, {"top", edge}, {"bottom", edge}})}});
    node["children"] = parts.body.nodes;
    return {node, width, height};
  }

 private:
  using Cells = std::vector<Cell>;

  // Whether the member is the text on a button of the same class: myOkText on myOkBtn. Gives the button.
  static const Member* IsCaption(const ClassInfo& info, const Member& member) {
    if (member.type->kind != ValueKind::Scene || !member.type->info || !member.type->info->Is(ClassOf<Label>()))
      return nullptr;
    // Both names are cut down by Caption, so myOkText and myOkBtn meet at "Ok". The first button
    // or toggle that fits is taken.
    for (auto& other : info.Members())
      if (other.type->kind == ValueKind::Scene && other.type->info &&
          (other.type->info->Is(ClassOf<Button>()) || other.type->info->Is(ClassOf<Toggle>())) &&
          PlainLayout::Caption(other.name) == PlainLayout::Caption(member.name))
        return &other;
    return nullptr;
  }

  // Gives a button its text as a node of that name.
  static void Write(Cells& cells, const std::string& label, const std::string& button) {
    for (auto& cell : cells) {
      if (cell.node.at("name").AsString() != button) continue;
      // Copies the button's label with its text before that text is emptied, so the caption shows
      // once, in a child that the label member finds by name.
      Json text = Members({{"name", label}, {"rect", Members({{"fill", 0}})}, {"Label", cell.node["Label"]}});
      text["Label"]["touchable"] = false;
      cell.node["Label"]["text"] = "";
      if (!cell.node.Find("children")) cell.node["children"] = Json::Array();
      cell.node["children"].AsArray().push_back(text);
    }
  }

  void Add(Cells& cells, const Member& member, float width, Json& root, Json& own) {
    // The members of such a struct are laid out as if they stood in the class itself. The struct
    // as a whole then drops out at the test for Scene below.
    if (member.type->kind == ValueKind::Struct && member.type->hasLinks)  // as of a pool of rows
      for (auto& inner : member.type->members()) Add(cells, inner, width, root, own);
    bool several = member.type->kind == ValueKind::List && member.type->item->kind == ValueKind::Scene;
    auto& type = several ? *member.type->item : *member.type;
    if (type.kind != ValueKind::Scene || !type.hasLinks) return;
    auto* info = type.info;
    if (several) return cells.push_back(Several(member.name, info, width));
    bool widget = info && (info->Is(ClassOf<Graphic>()) || info->Is(ClassOf<Selectable>()));
    bool list = info && (info->Is(ClassOf<ScrollView>()) || info->Is(ClassOf<LayoutGroup>()));
    // A component that is neither a widget nor a list but works on UI gets no cell. It joins the
    // panel's own node, and "." links the member to that node. Two members of one class share one
    // component.
    if (info && !widget && !list && (info->Is(ClassOf<UIElement>()) || info == &ClassOf<Animator>())) {
      if (!root.Find(info->name)) root[info->name] = Members({});  // works on the panel itself
      own[member.name] = ".";
    } else if (IsRow(member.name) && !widget && !list) {
      // The row goes into the list made last, so the order of members counts: myItemPrefab after
      // myContent lands in Content, but with no list before it a new one is made.
      auto into = std::find_if(cells.rbegin(), cells.rend(), [](auto& cell) { return cell.isList; });
      if (into == cells.rend()) {
        cells.push_back(List(NodeName(member.name) + "List", nullptr, width));
        // The push may have moved the cells, so the iterator is taken anew.
        into = cells.rbegin();
      }
      auto& content = into->node["children"].AsArray()[0]["children"].AsArray()[0];
      if (!content.Find("children")) content["children"] = Json::Array();
      content["children"].AsArray().push_back(Row(member.name, info, into->width - 20));
    } else if (auto cell = One(member.name, info, width); !cell.node.IsNull()) {
      cells.push_back(std::move(cell));
    }
  }

  // Buttons give way a little where that keeps them in one line.
  static void Narrow(Cells& cells, float width) {
    constexpr float kLeast = 164;
    auto buttons = static_cast<float>(
        std::count_if(cells.begin(), cells.end(), [](auto& cell) { return cell.place == Place::Footer; }));
    // With gaps of 16, three buttons in a width of 584 get (584 - 32) / 3 = 184 each instead of
    // 220. Four would get 134, less than kLeast, so they keep their width and break into two
    // lines. Without buttons this divides by zero, but then no cell uses the result.
    float room = (width - (buttons - 1) * kGap) / buttons;
    for (auto& cell : cells)
      if (cell.place == Place::Footer && room >= kLeast && room < cell.width)
        cell.width = room, cell.node["rect"] = Sized(room, cell.height);
  }

  // Cells side by side as far as they fit.
  static Rows Flow(Cells& cells, float width, Place place, bool inRow) {
    Rows rows;
    float used = 0, tallest = 0;
    Json::Array line;
    auto end = [&] {
      // Without cells no row comes out and the height stays 0, which is what Panel tests for.
      if (line.empty()) return;
      rows.Add(Members({{"name", "Line"},
                        {"rect", Sized(width, tallest)},
                        {"children", std::exchange(line, {})},
                        {"HorizontalGroup",
                         Members({{"spacing", kGap}, {"alignment", inRow ? "MiddleLeft" : "MiddleCenter"}})}}),
               tallest);
      used = tallest = 0;
    };
    for (auto& cell : cells) {
      if (cell.place != place) continue;
      // Only a line that has something in it is ended, so a cell wider than the whole width gets a
      // line of its own and no empty line before it.
      if (used > 0 && used + kGap + cell.width > width) end();
      used += cell.width + (used > 0 ? kGap : 0);
      tallest = std::max(tallest, cell.height);
      line.push_back(std::move(cell.node));
    }
    end();
    return rows;
  }

  // A widget of the theme, for a class that may be more than the theme's one.
  static Json Widget(std::string_view widget, const ClassInfo& info, std::string_view member,
                     std::string_view caption = {}) {
    Json node = Theme::WidgetText(widget);
    node["name"] = NodeName(member);
    // The theme's node has its component under the theme's class name. For a class derived from
    // Button the key "Button" becomes the derived name, so that class is made, with the theme's
    // values.
    for (auto* base = &info; base; base = base->base) Rename(node, base->name, info.name);
    // An empty caption leaves the theme's text as it is.
    if (!caption.empty()) node["Label"]["text"] = caption;
    return node;
  }

  Cell Text(std::string_view member, float width) const {
    std::string name = NodeName(member), caption = PlainLayout::Caption(member);
    auto label = [&](std::string_view name, std::string_view text, std::string_view role, Json rect) {
      return Members({{"name", name},
                      {"rect", std::move(rect)},
                      {"Label", Members({{"text", text},
                                         {"role", role},
                                         {"fitMin", 14},
                                         {"touchable", false},
                                         {"alignment", myInRow ? "MiddleLeft" : "MiddleCenter"}})}});
    };
    auto sized = [&](std::string_view role, float wide, float high) {
      Json node = label(name, caption, role, Sized(wide, high));
      node["LayoutElement"] = Members({{"preferred", Pair(wide, high)}});
      return Cell{node, wide, high};
    };
    // Comes before the tests by name: in a row even a title is plain body text.
    if (myInRow) {
      auto cell = sized("Body", 150, 56);
      cell.node["LayoutElement"]["flexible"] = Pair(1, -1);
      return cell;
    }
    if (Holds(member, {"Title"})) return sized("Heading", width, 48);
    if (member == "myText" || Holds(member, {"Content", "Memo", "Desc", "Msg", "Tip"}))
      return sized("Body", width, 100);
    // A value, with its name above it.
    constexpr float kNameHeight = 26, kHeight = 66;
    float wide = std::min(width, 200.f);
    // The margins are left, bottom, right and top, so the value keeps the lower 66 - 26 = 40 and
    // the caption the 26 above it. The value has the member's own name, and the node around both
    // gets "Value" added, so that the member finds the changing text.
    Json value = label(name, "-", "Number", Members({{"fill", Json::Array{0, 0, 0, kNameHeight}}}));
    Json above = label("Name", caption, "Small", Members({{"anchor", "FillTop"}, {"size", Pair(0, kNameHeight)}}));
    return {
        Members({{"name", name + "Value"}, {"rect", Sized(wide, kHeight)}, {"children", Json::Array{above, value}}}),
        wide, kHeight};
  }

  // The member is the scroll view, or what lies in it.
  static Cell List(std::string_view member, const ClassInfo* info, float width) {
    constexpr float kHeight = 260;
    std::string name = NodeName(member);
    Json node = Theme::WidgetText("List");
    // Relies on the theme's "List" being a scroll view whose first child holds the content as its
    // first child.
    auto& content = node["children"].AsArray()[0]["children"].AsArray()[0];
    node["rect"] = Sized(width, kHeight);
    if (info && info->Is(ClassOf<ScrollView>())) {
      node["name"] = name;
      Rename(node, "ScrollView", info->name);
    } else {
      node["name"] = name + "View";
      // The member means the content here, so the content takes its name, and the scroll view's
      // path has to follow that.
      node["ScrollView"]["myContent"] = "Viewport/" + name;
      content["name"] = name;
      if (info) {
        // The key is renamed first so that the class replaces the theme's vertical group instead
        // of standing beside it. The values after it are set anew.
        Rename(content, "VerticalGroup", info->name);
        content[info->name] = info->Is(ClassOf<GridGroup>())
                                  ? Members({{"cellSize", Pair(width - 20, 80)}, {"spacing", Pair(8, 8)}})
                                  : Members({});
      }
    }
    return {node, width, kHeight, Place::Flow, true};
  }

  Cell One(std::string_view member, const ClassInfo* info, float width) {
    std::string name = NodeName(member), caption = PlainLayout::Caption(member);
    // The first test that fits decides, so their order counts for a class that is more than one of
    // these.
    if (!info) {  // any node
      if (IsContainer(member)) return List(member, nullptr, width);
      return {Members({{"name", name},
                       {"rect", Sized(myInRow ? 90 : 150, 34)},
                       {"Picture", Members({{"box", "Group"}})},
                       {"Label", Members({{"text", caption}, {"role", "Small"}, {"fitMin", 10}})}}),
              myInRow ? 90.f : 150.f, 34};
    }
    if (info->Is(ClassOf<Label>())) return Text(member, width);
    if (info->Is(ClassOf<Button>())) {
      bool main = Holds(member, {"Confirm", "Ok", "OK", "Yes", "Buy", "Get", "Start", "Login", "Enter", "Send"});
      bool quiet = Holds(member, {"Cancel", "No", "Close", "Back", "Quit"});
      Json node = Widget("Button", *info, member, caption);
      // The main look wins where both kinds of word occur: myGetBackBtn is a main button.
      node["Picture"]["box"] = main ? "Button" : quiet ? "ButtonQuiet" : "ButtonBlue";
      float wide = myInRow ? 140 : 220, high = myInRow ? 56 : 72;
      node["rect"] = Sized(wide, high);
      // In a row buttons stay in line with the rest; elsewhere they go to the footer, where Narrow
      // may shrink them.
      return {node, wide, high, myInRow ? Place::Flow : Place::Footer};
    }
    if (info->Is(ClassOf<Toggle>())) return {Widget("Toggle", *info, member, caption), 220, 56};
    if (info->Is(ClassOf<Slider>())) {
      bool shows = Holds(member, {"Progress", "Bar", "Exp", "Hp", "HP"});
      return {Widget(shows ? "Progress" : "Slider", *info, member), 320, shows ? 26.f : 48.f};
    }
    if (info->Is(ClassOf<InputField>())) {
      Json node = Widget("InputField", *info, member);
      // Widget has renamed the component by now, so it is reached by the class's own name and not
      // as "InputField".
      node[info->name]["placeholder"] = caption;
      return {node, 360, 64};
    }
    if (info->Is(ClassOf<DropDown>())) return {Widget("DropDown", *info, member), 280, 60};
    if (info->Is(ClassOf<ScrollView>()) || info->Is(ClassOf<LayoutGroup>())) return List(member, info, width);
    if (info->Is(ClassOf<Graphic>())) {
      // A background fills its parent and is left out of the layout, so it takes no place in a
      // line.
      if (Holds(member, {"Bg", "BG", "Background"}))
        return {Members({{"name", name},
                         {"rect", Members({{"fill", 0}})},
                         {"LayoutElement", Members({{"ignore", true}})},
                         {info->name, Members({{"touchable", false}})}}),
                0, 0, Place::Behind};
      float side = myInRow ? 56 : info->Is(ClassOf<RawImage>()) ? 180 : 84;
      Json look = info->Is(ClassOf<Picture>()) ? Members({{"box", "Slot"}, {"keepAspect", true}}) : Members({});
      return {Members({{"name", name}, {"rect", Sized(side, side)}, {info->name, look}}), side, side};
    }
    // A class that can't be created gives a cell with a null node, which Add and Several leave
    // out.
    return info->create ? Panel(member, *info, std::min(width, myInRow ? 240.f : 420.f), "Group", myInRow) : Cell();
  }

  Cell Several(std::string_view member, const ClassInfo* info, float width) {
    bool shapes = EndsWith(member, {"Prefabs", "Templates"});
    Json::Array children;
    float used = 0, height = 0;
    for (int i = 1; i <= kListed; ++i) {
      // myIcons gives Icons1, Icons2 and Icons3. The number also keeps tests on the name's ending
      // from matching, so a node from mySlots is a box and not a list. The 2 counts the gaps
      // between kListed cells and has to change with it.
      auto cell = One(std::string(member) + std::to_string(i), info, (width - 2 * kGap) / kListed);
      used += cell.width + (i > 1 ? kGap : 0), height = std::max(height, cell.height);
      if (!cell.node.IsNull()) children.push_back(std::move(cell.node));
    }
    // Shapes to copy from are made inactive and lie behind, so their size adds nothing to the
    // body.
    return {Members({{"name", NodeName(member)},
                     {"active", !shapes},
                     {"rect", Sized(used, height)},
                     {"children", children},
                     {"HorizontalGroup", Members({{"spacing", kGap}, {"alignment", "MiddleCenter"}})}}),
            used, height, shapes ? Place::Behind : Place::Flow};
  }

  // The hidden shape of a list's rows. One that is only known as a node is guessed by its name.
  Json Row(std::string_view member, const ClassInfo* info, float width) {
    std::string name = NodeName(member);
    // The whole name is tried first, then the name without an ending: ItemCellPrefab looks for
    // that class and then for ItemCell. The first class found stays.
    for (std::string_view end : {"", "Prefab", "Template", "Temp"})
      if (!info && name.ends_with(end))
        info = ClassInfo::Find(std::string_view(name).substr(0, name.size() - end.size()), ClassOf<Component>());
    Json row = info ? Panel(member, *info, width, "Row", true).node : Members({{"name", name}});
    // Panel sets a picture only when it had something to lay out. Otherwise the row gets a fixed
    // height and its caption as text.
    if (!row.Find("Picture")) {
      row["rect"] = Sized(width, Theme::kRowHeight);
      row["Picture"] = Members({{"box", "Row"}});
      row["Label"] = Members({{"text", PlainLayout::Caption(member)}});
    }
    row["active"] = false;
    return row;
  }

  // The classes that Fill is working on, outermost first. Each push has its pop in the same call.
  std::vector<const ClassInfo*> myOuter;
  bool myInRow = false;
};

}  // namespace

std::string PlainLayout::Caption(std::string_view name) {
  // A name never becomes empty here or in the loop below: myText gives "Text", since an ending is
  // cut only from a longer name.
  if (name.starts_with("my") && name.size() > 2) name.remove_prefix(2);
  // Goes round again because cutting one ending may bare another: myOkBtnText becomes OkBtn and
  // then Ok.
  for (bool again = true; again;) {
    again = false;
    for (std::string_view end :
         {"Btn",   "Button", "Text", "Txt",    "Label",  "Img",   "Image", "Icon",   "Obj",      "Object", "Go",
          "Panel", "Dialog", "UI",   "Toggle", "Slider", "Field", "Input", "Prefab", "Template", "Slot"})
      if (name.size() > end.size() && name.ends_with(end)) {
        name.remove_suffix(end.size());
        again = true;
      }
  }
  std::string caption;
  auto is = [&](size_t at, char first, char last) { return at < name.size() && name[at] >= first && name[at] <= last; };
  for (size_t i = 0; i < name.size(); ++i) {  // a word begins at a capital after a small letter or before one
    // BuyItem becomes "Buy Item" and HPBar becomes "HP Bar": the P has no small letter beside it,
    // while the B has one after it.
    if (i > 0 && is(i, 'A', 'Z') && (is(i - 1, 'a', 'z') || is(i + 1, 'a', 'z'))) caption += ' ';
    caption += name[i] == '_' ? ' ' : name[i];
  }
  return caption;
}

Json PlainLayout::Panel(const ClassInfo& info) { return Maker().Panel(info.name, info, 640, "Panel").node; }

Json PlainLayout::Window(const ClassInfo& info) {
  constexpr float kHighest = 640, kHeader = 84, kEdge = 28;
  auto parts =
      std::count_if(info.Members().begin(), info.Members().end(), [](auto& member) { return member.type->hasLinks; });
  // Counts the class's direct members only: up to 5 give 640, 6 to 12 give 860, more give 1100.
  float width = parts > 12 ? 1100 : parts > 5 ? 860 : 640;
  Json root = Members({{"name", info.name}, {"rect", Members({{"fill", 0}})}});
  // The component goes to the root, which fills its parent, while the lines go into the frame. At
  // 640 they get 640 - 56 = 584.
  auto [body, footer] = Maker().Fill(root, info, width - 2 * kEdge, false);
  float below = kEdge + (footer.height > 0 ? footer.height + kGap : 0);
  // Keeps the frame within kHighest. Without a footer `below` is 28: a body of 300 gives a frame
  // of 300 + 84 + 28 = 412, and a body over 528 is cut to 528 and scrolls.
  float shown = std::min(std::max(body.height, 60.f), kHighest - kHeader - below);

  auto column = [&](const char* name, Rows& rows, Json rect) {
    return Members({{"name", name},
                    {"rect", std::move(rect)},
                    {"children", rows.nodes},
                    {"VerticalGroup", Members({{"spacing", kGap}, {"stretch", true}, {"alignment", "UpperCenter"}})}});
  };
  Json lines = column("Lines", body, Members({{"anchor", "FillTop"}, {"size", Pair(0, body.height)}}));
  // The margins take the header and the footer's room off the frame, which leaves exactly `shown`
  // for the height.
  Json view = Members({{"name", "Body"},
                       {"rect", Members({{"fill", Json::Array{kEdge, below, kEdge, kHeader}}})},
                       {"children", Json::Array{lines}}});
  if (body.height > shown) {
    view["Mask"] = Members({});
    view["Graphic"] = Members({});
    // The view is its own viewport, and "Lines", which keeps the full height of the body, moves
    // within it.
    view["ScrollView"] = Members({{"myContent", "Lines"}, {"myViewport", "."}});
  }
  Json frame = Members(
      {{"name", "Frame"}, {"rect", Sized(width, shown + kHeader + below)}, {"Picture", Members({{"box", "Panel"}})}});
  Json header =
      Members({{"use", "Widgets/Header"}, {"name", "Header"}, {"Label", Members({{"text", Caption(info.name)}})}});
  // Starts 22 above the frame's lower edge, so its top lies 6 and a gap below the body.
  Json buttons = column(
      "Buttons", footer,
      Members({{"anchor", "FillBottom"}, {"size", Pair(-2 * kEdge, footer.height)}, {"position", Pair(0, kEdge - 6)}}));
  Json close = Members({{"use", "Widgets/CloseButton"}, {"name", "CloseButton"}});
  for (auto& component : ofCloseButtons) close[component] = Members({});
  for (auto& component : ofWindows) root[component] = Members({});
  frame["children"] = Json::Array{header, view, buttons, close};
  root["children"] = Json::Array{frame};
  return root;
}

std::unique_ptr<Node> PlainLayout::Make(const ClassInfo& info, bool window) {
  return ReadTemplate(window ? Window(info) : Panel(info), std::string("plain ") + std::string(info.name));
}

Node* PlainLayout::WindowOf(std::string_view name) {
  // Never deleted, so the windows last until the program ends and aren't destroyed among other
  // statics at exit.
  static auto* made = new std::map<const ClassInfo*, std::unique_ptr<Node>>;
  auto* info = ClassInfo::Find(name, ClassOf<Component>());
  if (!info || !info->create) return nullptr;
  auto& window = (*made)[info];
  if (!window) window = Make(*info, true);
  // The map keeps the window, so a caller must not delete it, and asking again for the same class
  // gives the same node.
  return window.get();
}
