// Tabs, a menu at the pointer, a reward and the grey look.

#include "engine/input.h"
#include "engine/template.h"
#include "engine/ui/widgets.h"
#include "engine/world.h"
#include "pictures.h"
#include "ui/controls/choice_fields.h"
#include "ui/controls/toggles.h"
#include "ui/effects/gray_ui.h"
#include "ui/widgets/item_widgets.h"

namespace {

// Strings such as "." and "List/Item" in the components are paths to nodes, counted from the node
// that has the component, so renaming a node means changing them too. The menu's list and its item
// start inactive: the item is the pattern from which the pool makes entries.
constexpr auto kChoices = R"({"rect": {"size": [1100, 600]}, "Picture": {"box": "Panel"}, "children": [
  {"name": "Tabs", "rect": {"size": [600, 60], "position": [-230, 240]}, "ToggleGroup": {},
    "ToggleGroupDispatcher": {"myGroup": ".", "myDefaultObj": "Shop", "myAllowSwitchOff": true}, "children": [
      {"name": "Shop", "use": "Widgets/Tab", "rect": {"position": [-190, 0]}, "Label": {"text": "Shop"},
        "ToggleObject": {"myToggle": "."}},
      {"name": "Skins", "use": "Widgets/Tab", "rect": {"position": [0, 0]}, "Label": {"text": "Skins"},
        "ToggleObject": {"myToggle": "."}},
      {"name": "Gifts", "use": "Widgets/Tab", "rect": {"position": [190, 0]}, "Label": {"text": "Gifts"},
        "ToggleObject": {"myToggle": "."}}]},
  {"name": "Menu", "rect": {"position": [300, 200]},
    "PopMenu": {"myMenuContent": "List", "myMenuItemPool": {"myParent": "List", "myItemPrefab": "List/Item"}},
    "children": [{"name": "List", "active": false, "rect": {"size": [240, 10]}, "Picture": {"box": "Panel"},
      "VerticalGroup": {"stretch": true, "spacing": 6, "padding": {"left": 10, "right": 10, "top": 10, "bottom": 10}},
      "SizeFitter": {"vertical": "PreferredSize"}, "children": [
        {"name": "Item", "use": "Widgets/Button", "active": false,
          "PopMenuItem": {"myBtn": ".", "myBtnText": "."}}]}]},
  {"name": "Reward", "rect": {"size": [110, 110], "position": [-420, 40]}, "Picture": {"box": "Slot"},
    "RewardItem": {"myIcon": "Icon", "myAmount": "Amount"}, "children": [
    {"name": "Icon", "rect": {"size": [80, 80]}, "Picture": {}},
    {"name": "Amount", "rect": {"size": [100, 30], "position": [0, -38]}, "Label": {"role": "Number", "size": 24}}]},
  {"name": "Grey", "rect": {"size": [300, 110], "position": [-160, 40]}, "Picture": {"box": "Row"},
    "GrayUI": {}, "children": [
    {"name": "Icon", "rect": {"size": [80, 80], "position": [-90, 0]},
      "Picture": {"sprite": "PlayerItemType/Diamond"}},
    {"name": "Button", "use": "Widgets/Button", "rect": {"position": [60, 0], "size": [160, 64]},
      "Label": {"text": "Buy"}}]}]})";

}  // namespace

// The components are found by type alone, which works because kChoices has just one of each type
// asked for here. A second one would make it unclear which is meant.
PICTURE(Choices) {
  auto* node = ReadTemplate(Json::Parse(kChoices), "choices")->Copy(World::Find("Canvas").get());
  // The new nodes live through two frames before their state is changed below.
  World::RunFrame(0.03);
  World::RunFrame(0.03);
  auto tabs = node->GetBelow<ToggleGroupDispatcher>();
  // Chooses another tab than the default, Shop, so the picture shows the result of a switch.
  tabs->SetCurrentSelect(tabs->node->Child("Skins").get());
  node->GetBelow<RewardItem>()->SetReward(1, 12000);
  // GrayUI sits on the row, which has both a picture and a button with a label below it, so the
  // look can be judged on each.
  node->GetBelow<GrayUI>()->SetGray(true);
  auto menu = node->GetBelow<PopMenu>();
  // The entries do nothing when chosen, as only their look matters. They are added before the menu
  // is shown.
  for (auto* name : {"Player info", "Set captain", "Kick out"}) menu->AddMenu(name, [] {});
  // The menu opens at the pointer, so the pointer must be moved there before Show.
  Input::Move({880, 480});
  menu->Show();
}
