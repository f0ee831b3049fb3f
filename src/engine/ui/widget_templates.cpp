// The ready-made widgets that templates begin with: {"use": "Widgets/Button"}.

#include <map>

#include "core/json.h"
#include "engine/template.h"
#include "engine/ui/theme.h"

namespace {

// Their sizes fit a thumb on a phone.
constexpr std::string_view kWidgets = R"({
  "Button": {"rect": {"size": [220, 72]}, "Picture": {"box": "Button"}, "Button": {},
    "Label": {"role": "Button", "fitMin": 16, "padding": {"left": 14, "right": 14, "top": 4, "bottom": 10}}},
  "Toggle": {"rect": {"size": [220, 56]}, "Picture": {}, "Toggle": {},
    "Label": {"alignment": "MiddleLeft", "fitMin": 14, "padding": {"left": 56}}, "children": [
    {"name": "Box", "rect": {"anchor": "Left", "size": [44, 44]}, "Picture": {"box": "Field", "touchable": false}, "children": [
      {"name": "Mark", "rect": {"fill": 4}, "Picture": {"box": "Check", "touchable": false}}]}]},
  "Tab": {"rect": {"size": [180, 60]}, "Picture": {"box": "Tab"}, "Toggle": {"boxOn": "TabOn"},
    "Label": {"role": "Button", "fitMin": 14, "padding": {"left": 10, "right": 10}}},
  "Slider": {"rect": {"size": [320, 48]}, "Graphic": {}, "Slider": {}, "children": [
    {"name": "Track", "rect": {"anchor": "FillWidth", "size": [0, 18]}, "Picture": {"box": "Track", "touchable": false}, "children": [
      {"name": "Fill", "rect": {"fill": 2}, "Picture": {"box": "Bar", "color": "#FFB238", "touchable": false}}]},
    {"name": "Handles", "rect": {"fill": [20, 0, 20, 0]}, "children": [
      {"name": "Handle", "rect": {"size": [40, 40]}, "Picture": {"box": "Knob", "touchable": false}}]}]},
  "Progress": {"rect": {"size": [320, 26]}, "Picture": {"box": "Track", "touchable": false}, "Slider": {}, "children": [
    {"name": "Fill", "rect": {"fill": 3}, "Picture": {"box": "Bar", "color": "#59D35F", "touchable": false}}]},
  "InputField": {"rect": {"size": [360, 64]}, "Picture": {"box": "Field"}, "InputField": {}, "children": [
    {"name": "Area", "rect": {"fill": [18, 6, 18, 6]}, "Mask": {}, "children": [
      {"name": "Placeholder", "rect": {"fill": 0}, "Label": {"role": "Faint", "alignment": "MiddleLeft", "wrap": false, "touchable": false}},
      {"name": "Typed", "rect": {"fill": 0}, "Label": {"alignment": "MiddleLeft", "wrap": false, "touchable": false}}]}]},
  "DropDown": {"rect": {"size": [280, 60]}, "Picture": {"box": "Field"}, "DropDown": {},
    "Label": {"alignment": "MiddleLeft", "fitMin": 14, "padding": {"left": 18, "right": 52}}, "children": [
    {"name": "Arrow", "rect": {"anchor": "Right", "size": [24, 16], "position": [-18, 0]}, "Picture": {"box": "Arrow", "touchable": false}},
    {"name": "Template", "active": false, "rect": {"anchor": "FillBottom", "size": [0, 240], "pivot": [0.5, 1], "position": [0, -4]},
      "Picture": {"box": "Panel"}, "ScrollView": {}, "children": [
      {"name": "Viewport", "rect": {"fill": 8}, "Mask": {}, "children": [
        {"name": "Content", "rect": {"anchor": "FillTop", "size": [0, 100]}, "VerticalGroup": {"spacing": 4, "stretch": true},
          "SizeFitter": {"vertical": "PreferredSize"}, "children": [
          {"name": "Option", "rect": {"size": [200, 54]}, "Picture": {"box": "Row"}, "Toggle": {"boxOn": "RowChosen"},
            "Label": {"alignment": "MiddleLeft", "fitMin": 14, "padding": {"left": 14, "right": 14}}}]}]}]}]},
  "List": {"rect": {"size": [480, 320]}, "Picture": {"box": "Group"}, "ScrollView": {}, "children": [
    {"name": "Viewport", "rect": {"fill": 10}, "Mask": {}, "children": [
      {"name": "Content", "rect": {"anchor": "FillTop", "size": [0, 100]}, "VerticalGroup": {"spacing": 8, "stretch": true},
        "SizeFitter": {"vertical": "PreferredSize"}}]}]},
  "Header": {"rect": {"anchor": "FillTop", "size": [-20, 64], "position": [0, -10]}, "Picture": {"box": "Header"},
    "Label": {"role": "Title", "fitMin": 20, "padding": {"left": 70, "right": 70, "bottom": 4}}},
  "CloseButton": {"rect": {"anchor": "TopRight", "size": [56, 56], "position": [-14, -13]}, "Picture": {"box": "ButtonRed"}, "Button": {},
    "children": [{"name": "Cross", "rect": {"fill": [16, 19, 16, 13]}, "Picture": {"box": "Cross", "touchable": false}}]}
})";

}  // namespace

// Gives the part of the table above that describes one widget. The name is a bare key of the
// outermost object, such as "Tab": with "Widgets/" before it, it would not be found, and neither
// would names further inside, such as "Handle". The result is a reference into the parsed table,
// not a copy.
const Json& Theme::WidgetJson(std::string_view name) {
  // The text is parsed on the first call only; later calls just look up. If parsing throws, the
  // static stays unset and the next call parses again. The table is never deleted, so the
  // references given out hold until the program ends, even while other statics are being
  // destroyed.
  static const auto* widgets = new Json(Json::Parse(kWidgets, "widgets"));
  auto* widget = widgets->Find(name);
  // Widget relies on this throw: it comes before anything is stored, so an unknown name leaves no
  // empty entry behind.
  if (!widget) throw JsonError(fmt::format("there is no widget {}", name));  // The reader adds the line that names it.
  return *widget;
}

// Gives the node tree of a widget, built from WidgetJson when its name is first asked for. The
// first Widget("Tab") reads the template and keeps it; the second returns the same pointer. So
// callers share one tree: they mustn't delete it, and a change made to it is seen by whoever asks
// for that name later.
Node* Theme::Widget(std::string_view name) {
  // std::less<> lets `find` compare a string_view with the keys directly, so that looking up a
  // known widget makes no std::string. No lock guards the map, so calls mustn't overlap on several
  // threads.
  static auto* widgets = new std::map<std::string, std::unique_ptr<Node>, std::less<>>;  // those used so far
  auto found = widgets->find(name);
  // The template is read before `emplace` runs. `first` is the place of the new entry, so that
  // `found` is valid below in both cases.
  if (found == widgets->end()) found = widgets->emplace(name, ReadTemplate(WidgetJson(name), "widgets")).first;
  // The map goes on owning the node. As no entry is ever erased, the pointer stays good when other
  // widgets are added.
  return found->second.get();
}
