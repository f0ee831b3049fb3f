// All widgets of the theme in their states.

#include "engine/ui/widgets.h"

#include "core/enum_names.h"
#include "engine/world.h"
#include "pictures.h"

// Fills one panel on the canvas with theme widgets, each put into a fixed state such as chosen,
// locked, empty or open. A local helper copies and places most of them, while list rows and text
// samples are built node by node. Groups and lists are filled before anything in them is chosen or
// opened.
PICTURE(Widgets) {
  auto canvas = World::Find("Canvas");
  auto* panel = new Node("Panel", canvas.get());
  panel->Add<Picture>()->box = BoxStyle::Panel;
  panel->rect->SetSize({1200, 660});
  // Takes y as a distance down from the panel's top and negates it for the rect. A size with x of
  // 0 keeps the template's own size, and null text leaves the label alone. Text may only be passed
  // for widgets with a Label on their root node.
  auto add = [&](const char* name, float x, float y, const char* text = nullptr, Vector2 size = {}) {
    auto* node = Theme::Widget(name)->Copy(panel);
    node->rect->Attach(Anchor::TopLeft);
    node->rect->SetPosition({x, -y});
    if (size.x > 0) node->rect->SetSize(size);
    if (text) node->Get<Label>()->text = text;
    return node;
  };

  // The window's frame.
  auto* header = Theme::Widget("Header")->Copy(panel);
  header->Get<Label>()->text = "Widgets 控件";
  // Header and button get no position here, so both stay where their templates put them.
  Theme::Widget("CloseButton")->Copy(panel);

  // Buttons of each colour, and one that can't be pressed.
  float x = 30;
  for (auto box : {BoxStyle::Button, BoxStyle::ButtonBlue, BoxStyle::ButtonRed, BoxStyle::ButtonQuiet}) {
    add("Button", x, 95, "Confirm")->Get<Picture>()->box = box;
    x += 236;
  }
  // Four steps of 236 have brought x from 30 to 974, so a width of 190 ends at 1164, inside the
  // 1200 panel.
  add("Button", x, 95, "Locked", {190, 72})->Get<Button>()->interactable = false;

  // Tabs and switches.
  auto* tabs = panel->Add<ToggleGroup>();
  x = 30;
  for (auto* text : {"Friends", "Guild", "Mail"}) {
    add("Tab", x, 185, text)->Get<Toggle>()->SetGroup(tabs);
    x += 190;
  }
  // Picked by index, so this has to follow the loop that puts the tabs into the group.
  tabs->Toggles()[1]->SetOn(true);
  add("Toggle", 640, 187, "Music")->Get<Toggle>()->SetOn(true);
  add("Toggle", 880, 187, "Vibration");

  // Bars and fields.
  add("Slider", 30, 265)->Get<Slider>()->SetValue(0.6f);
  add("Progress", 380, 276)->Get<Slider>()->SetValue(0.35f);
  add("InputField", 30, 330)->Get<InputField>()->SetText("Hello 世界");
  auto* empty = add("InputField", 410, 330);
  empty->Find("Placeholder")->Get<Label>()->text = "Enter a name";

  // A list to choose from, open.
  auto choice = add("DropDown", 30, 415)->Get<DropDown>();
  choice->SetOptions({"Rank", "Follow time", "Status"});
  // The options are in and a frame has run before the list opens.
  World::RunFrame(0.03);
  choice->Open();

  // A list with more rows than it shows. The second one is chosen.
  auto* list = add("List", 800, 265, nullptr, {370, 365});
  // Eight rows of 68 need at least 544 in a list 365 high, so some don't fit.
  for (int i = 0; i < 8; ++i) {
    auto* row = new Node("Row", list->Find("Content").get());
    row->Add<Picture>()->box = i == 1 ? BoxStyle::RowChosen : BoxStyle::Row;
    auto* label = row->Add<Label>();
    label->text = Text("Player " + std::to_string(i + 1));
    label->alignment = TextAnchor::MiddleLeft;
    label->padding.left = 84;
    row->rect->SetSize({200, 68});
    auto* icon = new Node("Icon", row);
    icon->Add<Picture>()->box = BoxStyle::Slot;
    icon->rect->Attach(Anchor::Left, 54, 8);
    auto* badge = new Node("Badge", row);
    badge->Add<Picture>()->box = BoxStyle::Badge;
    auto* number = badge->Add<Label>();
    // Gives 1, 8, 15 and so on up to 50, to show badges with one digit and with two.
    number->text = Text(std::to_string(i * 7 + 1));
    number->role = TextRole::Number;
    number->size = 20;
    badge->rect->Attach(Anchor::Right, 36, 12);
  }

  // Texts of each role.
  float y = 415;
  // The step of 44 equals the height of a text, so the lines touch without overlapping; the fifth
  // ends at 635, within the panel's 660.
  for (auto role : {TextRole::Title, TextRole::Heading, TextRole::Body, TextRole::Small, TextRole::Faint}) {
    auto* text = new Node("Text", panel);
    auto* label = text->Add<Label>();
    label->role = role;
    label->text = Text(std::string(NameOf(role)) + " 大获全胜");
    label->alignment = TextAnchor::MiddleLeft;
    text->rect->Attach(Anchor::TopLeft);
    text->rect->SetSize({420, 44});
    text->rect->SetPosition({340, -y});
    y += 44;
  }
}
