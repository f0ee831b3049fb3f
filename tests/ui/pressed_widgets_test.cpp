// Everything here is moved by fingers.

#include "lists.h"
#include "ui/controls/choice_fields.h"
#include "ui/controls/drag_panels.h"
#include "ui/controls/press_buttons.h"
#include "ui/controls/toggles.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/ui_hooks.h"

namespace {

// Listeners append words to heard, and reading it empties it, so a check covers what came since
// the last one.
struct Pressed : ListTest {
  std::string Heard() { return std::exchange(heard, {}); }
  // No frame runs in here, so what a test checks right after a tap has happened within the input
  // calls.
  static void Tap(const Node& node) {
    Input::Press(Middle(node));
    Input::Release();
  }
  std::string heard;
};

TEST_F(Pressed, AClickIsAReleaseNearThePress) {
  auto* pad = Make(R"({"rect": {"size": [200, 200]}, "Graphic": {}})");
  auto& listener = UGUIEventListener::Get(*pad);
  EXPECT_EQ(&UGUIEventListener::Get(*pad), &listener);
  listener.onDown.Add(this, [this](Node&) { heard += "down "; });
  listener.onPress.Add(this, [this](Node&, bool on, PointerEvent&) { heard += on ? "pressed " : "released "; });
  listener.onUp.Add(this, [this](Node&) { heard += "up "; });
  listener.onClick.Add(this, [this](Node&) { heard += "click "; });
  listener.onClickExt.Add(this, [this](Node&, PointerEvent&) { heard += "ext "; });
  Frames(1);

  struct Case {
    std::vector<float> moves;
    bool clicks;
  };
  // The pad is 200 wide, so 30 is still on it and 150 is past its edge at 100. What counts is
  // where the finger is let go: back at 0 it is a click even after leaving the pad. The last case
  // repeats the first to show that nothing is left over.
  for (auto& [moves, clicks] :
       {Case{{}, true}, {{30}, false}, {{30, 0}, true}, {{150}, false}, {{150, 0}, true}, {{}, true}}) {
    Input::Press(Middle(*pad));
    for (float x : moves) Input::Move(Middle(*pad) + Vector2{x, 0});
    Input::Release();
    EXPECT_EQ(Heard(), std::string("down pressed up released ") + (clicks ? "click ext " : "")) << moves.size();
  }
}

TEST_F(Pressed, WhatBecomesSomethingElseIsNoClick) {
  auto* pad = Make(R"({"rect": {"size": [200, 200]}, "Graphic": {}, "children": [
    {"name": "Knob", "rect": {"size": [50, 50]}, "Graphic": {}, "DragElementUI": {}}]})");
  auto& listener = UGUIEventListener::Get(*pad);
  listener.onUp.Add(this, [this](Node&) { heard += "up "; });
  listener.onClick.Add(this, [this](Node&) { heard += "click "; });
  Frames(1);
  Input::Press(Middle(*pad));  // on the knob, which takes the drag
  Input::Move(Middle(*pad) + Vector2{30, 0});
  Input::Release();
  // The pad hears the release although the press landed on its child, but the drag has used up the
  // click.
  EXPECT_EQ(Heard(), "up ");
  Input::Press(Middle(*pad));
  Input::Cancel(0);  // the system takes the finger
  // A cancelled finger ends the press like a release does, only without the click.
  EXPECT_EQ(Heard(), "up ");
}

TEST_F(Pressed, AHeldButtonIsReleasedWhenItIsHidden) {
  auto* node = Make(R"({"rect": {}, "Picture": {}, "DownUpButton": {}})");
  auto button = node->Get<DownUpButton>();
  button->OnDown.Add(this, [this](PointerEvent&) { heard += "down "; });
  button->OnUp.Add(this, [this](PointerEvent&) { heard += "up "; });
  Frames(1);
  Input::Press(Middle(*node));
  EXPECT_TRUE(button->IsDown());
  // Hiding ends the press at once. Showing the node again must not bring the press back, so the
  // real release adds no second up.
  node->SetActive(false);
  node->SetActive(true);
  Input::Release();
  EXPECT_EQ(Heard(), "down up ");
}

TEST_F(Pressed, ThingsOfTheWorldAreHeldByOneFinger) {
  auto* node = new Node("Robot");
  auto* button = node->Add<ModelButton>();
  button->OnTouchDown.Add(this, [this] { heard += "down "; });
  button->OnTouchUp.Add(this, [this] { heard += "up "; });
  button->OnClick.Add(this, [this] { heard += "click "; });
  // In turn: down, a second TouchDown that is ignored, up, click, a TouchUp that is ignored
  // because nothing is held, and down again.
  for (auto* message : {"TouchDown", "TouchDown", "TouchUp", "FireButtonClick", "TouchUp", "TouchDown"})
    node->Send(message);
  EXPECT_EQ(Heard(), "down up click down ");
  // The last TouchDown is still held, so disabling the button gives the missing up. The two
  // messages after it stay silent.
  button->SetEnableButton(false);
  node->Send("TouchDown");
  node->Send("FireButtonClick");
  EXPECT_EQ(Heard(), "up ");
}

TEST_F(Pressed, TabsChangeOnce) {
  auto* tabs = Make(R"({"rect": {"size": [600, 100]}, "ToggleGroup": {},
    "ToggleGroupDispatcher": {"myGroup": ".", "myDefaultObj": "A", "myAllowSwitchOff": true}, "children": [
      {"name": "A", "use": "Widgets/Tab", "rect": {"position": [-200, 0]},
        "ToggleScale": {"myToggle": ".", "myTarget": ".", "myActiveScale": 1.5}},
      {"name": "B", "use": "Widgets/Tab", "rect": {"position": [200, 0]},
        "ToggleScale": {"myToggle": ".", "myTarget": ".", "myActiveScale": 1.5},
        "ToggleObject": {"myToggle": ".", "myActiveObj": ["Sign"]}, "children": [{"name": "Sign", "rect": {}}]}]})");
  auto group = tabs->Get<ToggleGroupDispatcher>();
  auto a = tabs->Child("A"), b = tabs->Child("B");
  // The listener is there before the first frame, yet the default choice of A isn't reported: B is
  // the first word heard.
  group->myToggleChangedEvent.Add(this, [this](Node* chosen) { heard += chosen ? chosen->name + " " : "none "; });
  Frames(2);
  EXPECT_EQ(group->CurrentSelect(), a);
  Tap(*a);  // doesn't switch it off
  EXPECT_FLOAT_EQ(a->LocalScale().x, 1.5f);
  // A chosen tab isn't interactable, as the check on B below shows, and still it must not be
  // painted grey.
  EXPECT_EQ(Canvas::PaintStateOf(*a).grey, 0);
  EXPECT_FALSE(b->Child("Sign")->IsActive());
  Tap(*b);
  // B stopped being interactable when it was chosen, so this tap changes nothing and B is heard
  // once.
  Tap(*b);
  EXPECT_EQ(Heard(), "B ");
  EXPECT_FLOAT_EQ(a->LocalScale().x, 1);
  EXPECT_TRUE(b->Child("Sign")->IsActive());
  EXPECT_FALSE(b->Get<Toggle>()->interactable);
  group->SetCurrentSelect(a.get());
  // Choosing A again is silent, while nullptr clears the choice and is reported as none.
  group->SetCurrentSelect(a.get());
  group->SetCurrentSelect(nullptr);
  EXPECT_EQ(Heard(), "A none ");
  EXPECT_FALSE(a->Get<Toggle>()->IsOn());
  EXPECT_TRUE(b->Get<Toggle>()->interactable);
}

TEST_F(Pressed, ATabChosenBeforeTheFirstFrameStays) {
  auto* tabs = Make(R"({"rect": {}, "ToggleGroup": {}, "ToggleGroupDispatcher": {"myGroup": ".", "myDefaultObj": "A"},
    "children": [{"name": "A", "use": "Widgets/Tab", "ToggleObject": {"myToggle": "."}},
      {"name": "B", "use": "Widgets/Tab", "ToggleObject": {"myToggle": "."}}]})");
  auto group = tabs->Get<ToggleGroupDispatcher>();
  // No frame has run yet, so the default is still to be applied. The dispatcher has to see that a
  // tab is chosen and leave A alone.
  group->SetCurrentSelect(tabs->Child("B").get());
  Frames(2);
  EXPECT_EQ(group->CurrentSelect(), tabs->Child("B"));
  EXPECT_TRUE(tabs->Child("B")->Get<Toggle>()->IsOn());
}

TEST_F(Pressed, PlainButtonsMakeAGroup) {
  auto* group = Make(R"({"rect": {"size": [600, 100]}, "MyToggleGroup": {"myDefToggle": "A"}, "children": [
    {"name": "A", "use": "Widgets/Button", "rect": {"position": [-200, 0]}, "MyToggle": {"myBtn": "."}},
    {"name": "B", "use": "Widgets/Button", "rect": {"position": [200, 0]}, "MyToggle": {"myBtn": ".", "mySelectedObjs": ["Sign"]},
      "children": [{"name": "Sign", "active": false, "rect": {}}]}]})");
  // Added before the first frames, so that the default choice is heard too, as A+.
  for (auto* child : group->Children())
    child->Get<MyToggle>()->OnSelectionUpdated.Add(
        this, [this](MyToggle& toggle) { heard += toggle.node->name + (toggle.Selected() ? "+ " : "- "); });
  Frames(2);
  Tap(*group->Child("B"));
  Tap(*group->Child("B"));
  // A gives up its selection before B reports its own, and the second tap on B adds nothing.
  EXPECT_EQ(Heard(), "A+ A- B+ ");
  EXPECT_TRUE(group->Find("Sign")->IsActive());
}

TEST_F(Pressed, PanelsGlideToTheEndOfTheirTravel) {
  auto* node = Make(R"({"rect": {"size": [400, 200]}, "Graphic": {}, "DragPanelUI": {"myContent": "Content",
    "myViewport": ".", "myDragThreshold": 50}, "children": [{"name": "Content", "rect": {"size": [400, 600]}}]})");
  // Content is 600 high in a view of 200, so it can travel (600 - 200) / 2 = 200 either way from
  // the middle.
  auto panel = node->Get<DragPanelUI>();
  panel->MoveEndEvent.Add(this, [this] { heard += "end "; });
  Frames(2);
  // Without a direction there is nowhere to go, and the end is reported within the call.
  panel->MovePanel({});
  EXPECT_EQ(Heard(), "end ");
  panel->MovePanel({0, -1});
  // This move replaces the one before: the panel arrives at 200, and one end is heard instead of
  // two.
  panel->MovePanel({0, 1});
  Frames(200);
  EXPECT_NEAR(panel->Content()->LocalPosition().y, 200, 1);
  EXPECT_EQ(Heard(), "end ");
  // 80 is past the threshold of 50, so after the release the panel glides on to the end that the
  // drag pointed to.
  Drag(*node, {0, -80}, 4);
  Input::Release();
  Frames(200);
  EXPECT_NEAR(panel->Content()->LocalPosition().y, -200, 1);
  EXPECT_EQ(Heard(), "end ");

  // A finger that grabs it on its way holds it. After so short a drag it glides on.
  panel->MovePanel({0, 1});
  // Three frames are too few to arrive, so the finger catches the panel on its way.
  Frames(3);
  Drag(*node, {0, 20}, 2);
  float held = panel->Content()->LocalPosition().y;
  Frames(20);
  EXPECT_EQ(panel->Content()->LocalPosition().y, held);
  // Being held is no arrival, so the end is reported only after the release.
  EXPECT_EQ(Heard(), "");
  Input::Release();
  Frames(200);
  EXPECT_NEAR(panel->Content()->LocalPosition().y, 200, 1);
  EXPECT_EQ(Heard(), "end ");
}

TEST_F(Pressed, DragsAreReportedFromThePressOn) {
  auto* node = Make(R"({"rect": {"size": [400, 200]}, "Graphic": {}, "DragUI": {}})");
  node->Get<DragUI>()->OnDragEvent.Add(
      this, [this](Vector3, Vector3 moved) { heard += std::to_string(static_cast<int>(moved.x)) + " "; });
  Frames(1);
  Input::Press(Middle(*node));
  // 6 is too short for a drag, so nothing is reported. At 20 the whole way from the press counts,
  // 20 and not 14, and then 25 - 20 = 5.
  for (float x : {6.f, 20.f, 25.f}) Input::Move(Middle(*node) + Vector2{x, 0});
  Vector2 second = Middle(*node) + Vector2{100, 0};  // Another finger changes nothing.
  Input::Press(second, 1);
  Input::Move(second + Vector2{40, 0}, 1);
  // The step is measured from the first finger's own last place: 30 - 25 = 5.
  Input::Move(Middle(*node) + Vector2{30, 0});
  EXPECT_EQ(Heard(), "20 5 5 ");
}

TEST_F(Pressed, ItemsThatListenStillMoveTheirList) {
  auto* node = Make(R"({"rect": {"size": [400, 200]}, "Graphic": {}, "ScrollView": {"myContent": "Content",
    "myViewport": "."}, "children": [{"name": "Content", "rect": {"size": [400, 600]}, "children": [
      {"name": "Item", "rect": {"size": [400, 600]}, "Graphic": {}, "UGUIEventListener": {}, "DragElementUI": {}}]}]})");
  Frames(2);
  float before = node->Child("Content")->LocalPosition().y;
  // The item fills the content and has a listener and a drag element of its own, so the press
  // lands on it and the drag has to get through to the list.
  Drag(*node, {0, 60});
  // Drag goes in 5 steps of 60 / 5 = 12, so the list may be off by one step.
  EXPECT_NEAR(node->Child("Content")->LocalPosition().y - before, 60, 12);
}

TEST_F(Pressed, DropDownsTellThatTheyOpenAndClose) {
  auto* node =
      Make(R"({"rect": {"size": [280, 60]}, "Picture": {}, "Label": {}, "IDropDown": {"options": ["a", "b"]}})");
  auto choice = node->Get<IDropDown>();
  // OnClick comes before the list opens. In the other order a question mark would be heard.
  choice->OnClick.Add(this, [=, this] { heard += choice->IsOpen() ? "? " : "opens "; });
  choice->OnSelected.Add(this, [this] { heard += "closes "; });
  Frames(2);
  Tap(*node);
  EXPECT_TRUE(choice->IsOpen());
  // Nothing was picked, but closing alone calls OnSelected.
  choice->Close();
  EXPECT_EQ(Heard(), "opens closes ");
}

TEST_F(Pressed, MenusStayOnTheScreen) {
  auto* node = Make(R"({"rect": {}, "PopMenu": {"myMenuContent": "Menu",
    "myMenuItemPool": {"myParent": "Menu", "myItemPrefab": "Menu/Item"}}, "children": [
      {"name": "Menu", "active": false, "rect": {"size": [200, 150]}, "children": [
        {"name": "Item", "use": "Widgets/Button", "active": false, "PopMenuItem": {"myBtn": ".", "myBtnText": "."}}]}]})");
  auto menu = node->Get<PopMenu>();
  auto content = node->Child("Menu");
  auto tap = [] {
    Input::Press({5, 5});
    Input::Release();
  };
  menu->AddMenu("old", [this] { heard += "old "; });
  // The old entry has to be gone from the menu, so it appears in neither of the two strings below.
  menu->Clear();
  for (auto* name : {"kick", "praise"}) menu->AddMenu(name, [this, name] { heard += name + std::string(" "); });
  // The menu is 200 by 150 and opens with its upper left corner at the pointer. At (1260, 10) it
  // would leave the screen, so it is pushed back to x = 1280 - 200 = 1080 and y = 0 + 150 = 150.
  // At (400, 400) it fits and stays there.
  for (auto [pointer, upperLeft] : {std::pair{Vector2{1260, 10}, Vector2{1080, 150}}, {{400, 400}, {400, 400}}}) {
    Input::Move(pointer);
    menu->Cookie = 7;
    menu->Show();
    Vector2 corner = Canvas::ToScreen(content->rect->WorldCorners()[1]);
    EXPECT_NEAR(corner.x, upperLeft.x, 0.1);
    EXPECT_NEAR(corner.y, upperLeft.y, 0.1);
  }
  tap();  // counts as the tap that has opened the menu
  EXPECT_TRUE(content->IsActive());
  EXPECT_EQ(menu->Cookie, 7);
  std::string shown;
  for (auto* child : content->Children()) {
    if (child->IsActive()) {
      shown += child->Get<Label>()->text + " ";
      // Click runs the entry but leaves the menu open, or praise would be hidden by the time the
      // loop reaches it.
      child->Get<Button>()->Click();
    }
  }
  EXPECT_EQ(shown, "kick praise ");
  EXPECT_EQ(Heard(), "kick praise ");
  tap();
  EXPECT_FALSE(content->IsActive());
  // Cookie lasts as long as the menu is open: it was 7 until this tap and is cleared by closing.
  EXPECT_EQ(menu->Cookie, 0);
}

}  // namespace
