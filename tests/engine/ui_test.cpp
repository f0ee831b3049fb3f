/*
 * Drives the user interface as a player would and compares what the components hear with the
 * expected order. Tests build boxes or widgets below one canvas, feed presses, moves, keys and
 * text through Input, and run world frames where layout, polling or motion needs time to pass.
 * Components of the tests append words to one shared string, which a test takes and empties with
 * Heard, so each expectation covers just what happened since the last one. Pointer positions are
 * in screen pixels, while rectangles are in canvas units with the origin in the middle; on the
 * 1280 by 720 screen of the fixture both have the same scale.
 */
#include <gtest/gtest.h>

#include "engine/draw/screen.h"
#include "engine/input.h"
#include "engine/register_component.h"
#include "engine/ui/widgets.h"
#include "engine/world.h"

namespace {

// Shared by all listeners, so the order of words across different nodes can be compared too. SetUp
// clears it, since it outlives a test.
std::string sHeard;

// Both say what they hear of the pointer.
class Presses : public Component, public IPressHandler, public IClickHandler, public IHoverHandler {
 public:
  void OnPointerDown(PointerEvent&) override { Say("down"); }
  void OnPointerUp(PointerEvent&) override { Say("up"); }
  void OnPointerClick(PointerEvent&) override { Say("click"); }
  void OnPointerEnter(PointerEvent&) override { Say("enter"); }
  void OnPointerExit(PointerEvent&) override { Say("exit"); }
  void Say(const char* what) { sHeard += node->name + ":" + what + " "; }
  COMPONENT(Presses, Component)
};
// Presses and Drags are separate so that a test can put them on one node or on parent and child,
// which changes who gets the click.
REGISTER_COMPONENT(Presses)
class Drags : public Component, public IDragHandler, public IDropHandler {
 public:
  void OnPotentialDrag(PointerEvent&) override { Say("potential"); }
  void OnBeginDrag(PointerEvent&) override { Say("begin"); }
  void OnDrag(PointerEvent&) override { Say("drag"); }
  void OnEndDrag(PointerEvent&) override { Say("end"); }
  void OnDrop(PointerEvent&) override { Say("drop"); }
  void Say(const char* what) { sHeard += node->name + ":" + what + " "; }
  COMPONENT(Drags, Component)
};
REGISTER_COMPONENT(Drags)

struct UI : testing::Test {
  void SetUp() override {
    Screen::Resize(1280, 720);
    sHeard.clear();
    canvas = new Node("Canvas");
    canvas->Add<Canvas>();
  }
  void TearDown() override {
    // Fingers and keys are let go of and a frame is run while the nodes still exist; input is
    // reached through static calls and would otherwise stay held into the next test.
    Input::ReleaseAll();
    World::RunFrame(0.1);
    World::ShutDown();
  }
  // A touchable box; the canvas has its origin in the middle.
  Node* Box(const char* name, Node* parent, Vector2 position, Vector2 size) {
    auto* node = new Node(name, parent);
    // The position is relative to the parent, and a later sibling lies above an earlier one, which
    // the tests of covering boxes rely on.
    NodeRect::Of(*node).Set({.position = position, .size = size});
    node->Add<Picture>();
    return node;
  }
  // The JSON may name a widget with "use" and override parts of it; the result is a copy below the
  // canvas, not the template itself.
  Node* Make(const char* text) { return ReadTemplate(Json::Parse(text), "test")->Copy(canvas); }
  // Takes the centre of the area rather than the node's own position, because these differ when
  // the pivot isn't in the middle, as with an edge that is attached to the top.
  static Vector2 Middle(const Node& node) {
    return Canvas::ToScreen(node.ToWorld({node.rect->Area().Center().x, node.rect->Area().Center().y, 0}));
  }
  // Press and release come without a frame between them: pointer events reach their handlers at
  // once. Where rows must first be laid out, the test has to run a frame before it taps.
  static void Tap(const Node& node) {
    Input::Press(Middle(node));
    Input::Release();
  }
  // Returns the words and leaves an empty string, so a bare call serves to forget what came
  // before.
  std::string Heard() { return std::exchange(sHeard, {}); }
  Node* canvas;
};

// ---- rectangles

TEST_F(UI, RectanglesFollowTheirParent) {
  auto* panel = Box("panel", canvas, {100, 50}, {400, 200});
  auto* edge = Box("edge", panel, {}, {});
  // Height 40 and a margin of 10 at the left, right and top: the width is 400 - 2 * 10 = 380. The
  // pivot sits on the upper edge, so the local y is 100 - 10 = 90.
  edge->rect->Attach(Anchor::FillTop, 40, 10);
  EXPECT_EQ(edge->rect->Size(), Vector2(380, 40));
  EXPECT_EQ(edge->LocalPosition(), Vector3(0, 90, 0));
  panel->rect->SetSize({600, 300});
  EXPECT_EQ(edge->rect->Size(), Vector2(580, 40));
  // The parent's top is now at 50 + 150 = 200, and the edge keeps its margin of 10 below that. Its
  // corners span x from 100 - 290 to 100 + 290.
  EXPECT_EQ(edge->Position(), Vector3(100, 190, 0));
  auto corners = edge->rect->WorldCorners();
  EXPECT_EQ(corners[0], Vector3(-190, 150, 0));
  EXPECT_EQ(corners[2], Vector3(390, 190, 0));
  // A place set from outside holds, wherever the anchors are.
  edge->SetLocalPosition({5, 6, 0});
  // Measured from the anchors at the parent's top: 6 - 150 = -144.
  EXPECT_EQ(edge->rect->Position(), Vector2(5, -144));
  edge->rect->SetWidth(100);
  // The anchors span the parent's 600, so a width of 100 is stored as 100 - 600 = -500. The
  // vertical anchors coincide, which leaves the height as it is.
  EXPECT_EQ(edge->rect->SizeBeyondAnchors(), Vector2(-500, 40));
  // Another parent keeps what is authored.
  edge->SetParent(canvas, false);
  // The stored -500 now counts from the canvas width: 1280 - 500 = 780.
  EXPECT_EQ(edge->rect->Size(), Vector2(780, 40));
}

TEST_F(UI, TheScreenIsMappedOntoTheCanvas) {
  struct Case {
    int width, height;
    // The smaller of width / 1280 and height / 720 is the scale, so the canvas has at least 1280
    // by 720 units. 2400 by 1080 gives min(1.875, 1.5) and 2400 / 1.5 = 1600 units of width; 1024
    // by 768 gives 0.8 and 768 / 0.8 = 960 units of height.
    Vector2 size;
  } cases[] = {{1280, 720, {1280, 720}}, {2400, 1080, {1600, 720}}, {1024, 768, {1280, 960}}};
  for (auto& [width, height, size] : cases) {
    Screen::Resize(width, height);
    World::RunFrame(0.1);
    EXPECT_EQ(canvas->rect->Size(), size) << width;
    Vector2 corner{static_cast<float>(width), static_cast<float>(height)};
    EXPECT_EQ(Canvas::FromScreen(corner), Vector3(size.x / 2, size.y / 2, 0));
    EXPECT_EQ(Canvas::ToScreen({0, 0, 0}), corner * 0.5f);
  }
}

// ---- pointers

TEST_F(UI, PressClickAndDragInTheirOrder) {
  auto* both = Box("both", canvas, {0, 0}, {200, 200});
  both->Add<Presses>();
  both->Add<Drags>();
  World::RunFrame(0.1);
  Tap(*both);
  EXPECT_EQ(Heard(), "both:enter both:down both:potential both:up both:click both:exit ");
  Vector2 middle = Middle(*both);
  Input::Press(middle);
  Input::Move(middle + Vector2{9, 0});
  EXPECT_EQ(Heard(), "both:enter both:down both:potential ");
  Input::Move(middle + Vector2{10, 0});
  Input::Move(middle + Vector2{150, 0});
  Input::Release();
  EXPECT_EQ(Heard(), "both:begin both:drag both:exit both:drag both:up both:end ");
}

// The button has no drag handler, so the drag goes to its parent. When it begins, the button gets
// its up early and loses the click, although the finger is still over it: 20 pixels lie within its
// half height of 25. The list gets a drop as well because the finger is released above it.
TEST_F(UI, ADragOfTheListEndsThePressOfItsButton) {
  auto* list = Box("list", canvas, {0, 0}, {400, 400});
  list->Add<Drags>();
  auto* button = Box("button", list, {0, 0}, {100, 50});
  button->Add<Presses>();
  auto* other = Box("other", canvas, {300, 0}, {50, 50});
  other->Add<Drags>();
  Vector2 middle = Middle(*button);
  Input::Press(middle);
  Input::Move(middle + Vector2{0, 20});
  Input::Release();
  EXPECT_EQ(Heard(),
            "button:enter button:down list:potential list:begin button:up list:drag list:drop list:end button:exit ");
  // Two fingers don't mind each other; what is dropped elsewhere is told there.
  Input::Press(middle, 1);
  // Finger 2 lands on the list outside the button, so each finger has its own pressed node. Finger
  // 1 still clicks after finger 2 has finished a drag.
  Input::Press(Middle(*list) + Vector2{0, 150}, 2);
  Heard();
  Input::Move(Middle(*other), 2);
  Input::Release(2);
  EXPECT_EQ(Heard(), "list:begin list:drag other:drop list:end ");
  Input::Release(1);
  EXPECT_EQ(Heard(), "button:up button:click button:exit ");
}

TEST_F(UI, OnALargeScreenATapInAListMaySlipFurther) {
  struct Case {
    int width, height;
    float tap, drag;  // pixels that the finger moves
  } cases[] = {{1280, 720, 9, 10}, {2560, 1440, 19, 20}, {800, 480, 9, 10}};
  // The distance that begins a drag grows with the screen: 10 pixels at a height of 720, 20 at
  // 1440. At 480 it stays 10 rather than shrinking, so taps on small screens don't become harder.
  auto* list = Box("list", canvas, {0, 0}, {400, 400});
  list->Add<Drags>();
  auto* button = Box("button", list, {0, 0}, {100, 50});
  button->Add<Presses>();
  for (auto& [width, height, tap, drag] : cases) {
    Screen::Resize(width, height);
    World::RunFrame(0.1);
    for (float distance : {tap, drag}) {
      Input::Press(Middle(*button));
      Input::Move(Middle(*button) + Vector2{0, distance});
      Input::Release();
      bool isClick = Heard().find("button:click") != std::string::npos;
      // The button is 100 by 50 canvas units, so the finger is over it in all cases; a missing
      // click comes from the list's drag and not from leaving the button.
      EXPECT_EQ(isClick, distance == tap) << distance << " pixels on a screen with a width of " << width;
    }
  }
}

TEST_F(UI, ASecondFingerOnTheSameNodeIsNotHeard) {
  auto* stick = Box("stick", canvas, {0, 0}, {200, 200});
  stick->Add<Presses>();
  stick->Add<Drags>();
  Vector2 middle = Middle(*stick);
  Input::Press(middle, 1);
  Input::Press(middle + Vector2{50, 0}, 2);
  Heard();
  Input::Move(middle + Vector2{50, 30}, 2);
  Input::Move(middle + Vector2{0, 30}, 1);
  Input::Release(2);
  // Finger 2 moves and lifts, but begin and drag come from finger 1, and the exit is all that
  // finger 2 adds.
  EXPECT_EQ(Heard(), "stick:begin stick:drag stick:exit ");
  Input::Release(1);
  // Here one node handles both press and drag, so its own drag doesn't take the click away as a
  // parent's drag does.
  EXPECT_EQ(Heard(), "stick:up stick:click stick:end stick:exit ");
  // A button of the mouse that is let go of elsewhere doesn't go on holding it.
  Input::Press(middle, 0, PointerEvent::Right);
  Input::ReleaseAll();
  Heard();
  Input::Press(middle);
  EXPECT_EQ(Heard(), "stick:enter stick:down stick:potential ");
}

TEST_F(UI, StretchedRowsFollowTheirList) {
  auto* list = Box("list", canvas, {0, 0}, {400, 400});
  list->Add<VerticalGroup>()->stretch = true;
  auto* row = Box("row", list, {0, 0}, {100, 50});
  // Goes wider and then narrower than the authored 100 to show that the row follows in both
  // directions instead of keeping its largest width.
  for (float width : {400.f, 700.f, 300.f}) {
    list->rect->SetSize({width, 400});
    World::RunFrame(0.1);
    EXPECT_EQ(row->rect->Width(), width);
  }
}

TEST_F(UI, ATapReachesWhatItPressedUnlessThatIsGone) {
  auto* button = Box("button", canvas, {0, 0}, {100, 50});
  button->Add<Presses>();
  auto* cover = Box("cover", canvas, {0, 0}, {1280, 720});
  // Each run starts with the button bare, forgets what was heard while setting up, and lets the
  // change take effect in a frame between press and release.
  auto isClicked = [&](const std::function<void()>& meanwhile) {
    cover->SetActive(false);
    button->SetActive(true);
    Heard();
    Input::Press(Middle(*button));
    meanwhile();
    World::RunFrame(0.1);
    Input::Release();
    return Heard().find("click") != std::string::npos;
  };
  // A cover that appears under a finger at rest doesn't steal the click. If the finger then moves,
  // the node below it is looked up anew and the click is lost, even though 20 pixels would still
  // be inside the button. A button that has gone inactive gets no click.
  EXPECT_TRUE(isClicked([&] { cover->SetActive(true); }));
  EXPECT_FALSE(isClicked([&] {
    cover->SetActive(true);
    Input::Move(Middle(*button) + Vector2{0, 20});
  }));
  EXPECT_FALSE(isClicked([&] { button->SetActive(false); }));
}

// Entering the row also enters the list above it. The list must hear its exit later, although the
// row through which the finger came in has been destroyed.
TEST_F(UI, WhatAFingerLeavesHearsOfItWhenTheNodeUnderTheFingerIsGone) {
  auto* list = Box("list", canvas, {0, 0}, {200, 200});
  list->Add<Presses>();
  auto* row = Box("row", list, {0, 0}, {100, 50});
  Vector2 middle = Middle(*row);
  Input::Press(middle);
  row->Destroy();
  World::RunFrame(0.1);
  EXPECT_EQ(Heard(), "list:enter list:down ");
  Input::Move(middle + Vector2{300, 0});
  EXPECT_EQ(Heard(), "list:exit ");
}

TEST_F(UI, TouchesFindTheTopmostThatCatchesThem) {
  auto* low = Box("low", canvas, {0, 0}, {200, 200});
  auto* high = Box("high", canvas, {0, 0}, {100, 100});
  Vector2 middle = Middle(*low);
  auto under = [&](Vector2 offset = {}) {
    auto* node = Pointers::NodeUnder(middle + offset);
    return node ? node->name : "";
  };
  EXPECT_EQ(under(), "high");
  EXPECT_EQ(under({80, 0}), "low");
  EXPECT_EQ(under({150, 0}), "");
  high->Get<Picture>()->touchable = false;
  EXPECT_EQ(under(), "low");
  high->Get<Picture>()->touchable = true;
  auto* group = high->Add<CanvasGroup>();
  group->alpha = 0;
  // A node that is faded out entirely still catches touches; letting them through is a matter of
  // the group's touchable flag.
  EXPECT_EQ(under(), "high");
  group->touchable = false;
  EXPECT_EQ(under(), "low");
  // Reaches from 40 to 140 while its parent ends at 100, so the point at 120 is over the child but
  // outside the parent. A mask on the parent therefore hides it from touches there.
  auto* inner = Box("inner", low, {90, 0}, {100, 50});
  EXPECT_EQ(under({120, 0}), "inner");
  low->Add<Mask>();
  EXPECT_EQ(under({120, 0}), "");
  inner->Add<Canvas>()->order = 5;  // rises above everything, out of the mask
  EXPECT_EQ(under({120, 0}), "inner");
}

// Handlers hear of input at once, but polled state is handed over at the start of a frame. A press
// and release between two frames is spread out: Began in the first frame, Ended in the second,
// gone in the third.
TEST_F(UI, WhatIsPolledBelongsToTheNextFrame) {
  Input::Press({10, 20});
  Input::Release();
  Input::SetKeyHeld(KeyCode::W, true);
  World::RunFrame(0.1);
  EXPECT_TRUE(Input::PointerWentDown());
  EXPECT_TRUE(Input::KeyWentDown(KeyCode::W));
  ASSERT_EQ(Input::Touches().size(), 1u);
  EXPECT_EQ(Input::Touches()[0].phase, Touch::Began);
  World::RunFrame(0.1);
  EXPECT_FALSE(Input::KeyWentDown(KeyCode::W));
  EXPECT_TRUE(Input::IsKeyHeld(KeyCode::W));
  EXPECT_EQ(Input::Touches()[0].phase, Touch::Ended);  // not lost, however short the tap
  World::RunFrame(0.1);
  EXPECT_TRUE(Input::Touches().empty());
}

// ---- widgets

class Owner : public Component {
 public:
  void OnClick() { sHeard += "click "; }
  void OnBool(bool value) { sHeard += node->name + (value ? "+ " : "- "); }
  void OnFloat(float value) { sHeard += fmt::format("{} ", value); }
  void OnInt(int value) { sHeard += fmt::format("{} ", value); }
  void OnText(const Text& value) { sHeard += "'" + value + "' "; }
  COMPONENT(Owner, Component)
};
REGISTER_COMPONENT(Owner)

TEST_F(UI, ButtonsClickWhileTheyMay) {
  auto* node = Make(R"({"use": "Widgets/Button"})");
  auto button = node->Get<Button>();
  auto* owner = node->Add<Owner>();
  button->OnClick.Add(owner, &Owner::OnClick);
  // Adding the same method of the same owner twice still gives one call per click.
  button->OnClick.Add(owner, &Owner::OnClick);
  Tap(*node);
  EXPECT_EQ(Heard(), "click ");
  button->interactable = false;
  Tap(*node);
  button->interactable = true;
  // A group above the button blocks it as well, even when the button itself is interactable.
  canvas->Add<CanvasGroup>()->interactable = false;
  Tap(*node);
  EXPECT_EQ(Heard(), "");
}

TEST_F(UI, OfAGroupOneToggleIsOn) {
  auto* group = canvas->Add<ToggleGroup>();
  std::vector<Toggle*> toggles;
  for (int i = 0; i < 3; ++i) {
    auto* node = Make(R"({"use": "Widgets/Toggle"})");
    node->name = std::to_string(i);
    node->rect->SetPosition({0, 100.f * static_cast<float>(i)});
    toggles.push_back(node->Get<Toggle>().get());
    // Joining the group comes before the listener is added, so whatever joining changes isn't part
    // of what is heard.
    toggles[i]->SetGroup(group);
    toggles[i]->OnValueChanged.Add(node->Add<Owner>(), &Owner::OnBool);
  }
  Tap(*toggles[1]->node);
  // The second tap on the chosen toggle changes nothing and tells nothing, since the group doesn't
  // allow switching off. With allowSwitchOff the same tap leaves none chosen.
  Tap(*toggles[1]->node);
  EXPECT_EQ(Heard(), "1+ ");
  Tap(*toggles[2]->node);
  // The old toggle tells that it is off before the new one tells that it is on.
  EXPECT_EQ(Heard(), "1- 2+ ");
  EXPECT_EQ(group->ChosenToggle(), toggles[2]);
  EXPECT_FALSE(toggles[1]->node->Find("Mark")->IsActive());
  group->allowSwitchOff = true;
  Tap(*toggles[2]->node);
  EXPECT_EQ(Heard(), "2- ");
}

TEST_F(UI, SlidersFollowTheFingerWithinTheirRange) {
  auto* node = Make(R"({"use": "Widgets/Slider", "Slider": {"min": 1, "max": 5, "wholeNumbers": true}})");
  auto slider = node->Get<Slider>();
  slider->OnValueChanged.Add(node->Add<Owner>(), &Owner::OnFloat);
  // The press alone sets the value: the middle of 1 to 5 is 3. Moving 40 pixels rounds to 4, and
  // far outside it is held at 5. SetValue(-3) is brought up to 1 and told, while the following
  // SetValue(1) changes nothing and is silent.
  Input::Press(Middle(*node));
  Input::Move(Middle(*node) + Vector2{40, 0});
  Input::Move(Middle(*node) + Vector2{900, 0});
  Input::Release();
  slider->SetValue(-3);
  slider->SetValue(1);
  EXPECT_EQ(Heard(), "3 4 5 1 ");
}

TEST_F(UI, DropDownsOfferTheirOptions) {
  auto* node = Make(R"({"use": "Widgets/DropDown"})");
  auto choice = node->Get<DropDown>();
  choice->SetOptions({"one", "two", "three"});
  choice->OnValueChanged.Add(node->Add<Owner>(), &Owner::OnInt);
  EXPECT_EQ(node->Get<Label>()->text, "one");
  World::RunFrame(0.1);
  Tap(*node);
  ASSERT_TRUE(choice->IsOpen());
  // The frame after opening lays out the rows; without their places a tap would miss them.
  World::RunFrame(0.1);
  auto rows = node->Child("Template")->GetAll<Toggle>();  // the copy bears the template's name
  // The open list is an active child beside the inactive template and shares its name, so it is
  // recognised by being active and having toggles.
  for (auto* child : node->Children()) {
    if (child->IsActive()) {
      auto open = child->GetAll<Toggle>();
      if (!open.empty()) rows = open;
    }
  }
  ASSERT_EQ(rows.size(), 3u);
  Tap(*rows[2]->node);
  EXPECT_EQ(Heard(), "2 ");
  EXPECT_FALSE(choice->IsOpen());
  EXPECT_EQ(node->Get<Label>()->text, "three");
  Tap(*node);
  World::RunFrame(0.1);
  // A press outside closes the list without choosing, so no value is told.
  Input::Press({5, 5});  // beside the list
  Input::Release();
  EXPECT_FALSE(choice->IsOpen());
  EXPECT_EQ(Heard(), "");
}

TEST_F(UI, TextIsTypedIntoTheSelectedField) {
  auto* node = Make(R"({"use": "Widgets/InputField", "InputField": {"limit": 6}})");
  auto field = node->Get<InputField>();
  auto* owner = node->Add<Owner>();
  field->OnEndEdit.Add(owner, &Owner::OnText);
  // No field is being edited yet, so this text goes nowhere and must not turn up later.
  Input::Type("lost");
  Tap(*node);
  Input::SetKeyHeld(KeyCode::W, true);
  World::RunFrame(0.1);
  EXPECT_FALSE(Input::IsKeyHeld(KeyCode::W));  // nobody walks while he writes
  // The line break is left out of this single-line field, and editing goes on.
  Input::Type("ab\n");
  Input::Type("中😀");
  Input::SetKeyHeld(KeyCode::LeftArrow, true);
  EXPECT_FALSE(Input::IsKeyHeld(KeyCode::LeftArrow));
  // The limit of 6 counts UTF-16 units: a, b and 中 take one each and the emoji two, which makes 5.
  // The arrow stepped over the emoji as a whole, so x lands before it and y and z are refused.
  Input::Type("xyz");  // one unit is left
  EXPECT_EQ(field->GetText(), "ab中x😀");
  Input::Compose("ni");
  // Text that is still being composed is shown at the caret but isn't part of the field's text, so
  // the full field doesn't stop it.
  EXPECT_EQ(node->Find("Typed")->Get<Label>()->text, "ab中xni😀");
  Input::Compose("");
  // Two backspaces take x and 中, and Delete takes the emoji in one step, leaving ab. Return and
  // the press outside together tell the end of the edit once.
  Input::SetKeyHeld(KeyCode::Backspace, true);
  Input::SetKeyHeld(KeyCode::Backspace, true);
  Input::SetKeyHeld(KeyCode::Delete, true);
  Input::SetKeyHeld(KeyCode::Return, true);
  Input::Press({5, 5});
  EXPECT_EQ(Heard(), "'ab' ");
  field->content = InputContent::Decimal;
  field->limit = 0;
  field->SetText("");
  field->StartEditing();
  // Decimal takes a minus at the beginning and one point. The letter, the second point and the
  // later minus are dropped one by one, and the rest goes on.
  Input::Type("-1a.5.-2");
  EXPECT_EQ(field->GetText(), "-1.52");
}

TEST_F(UI, WhoTouchesAFieldThatSelectsAllWritesItAnew) {
  auto* node = Make(R"({"use": "Widgets/InputField",
    "InputField": {"text": "138", "content": "Integer", "limit": 3, "selectsAll": true}})");
  auto field = node->Get<InputField>();
  Tap(*node);
  Input::Type("x");
  EXPECT_EQ(field->GetText(), "138") << "A wrong key deletes nothing.";
  // The refused x left everything selected, so the first accepted key replaces the old text. That
  // also makes room: 138 had already filled the limit of 3.
  Input::Type("13");
  EXPECT_EQ(field->GetText(), "13");
  field->StopEditing();
  Tap(*node);
  Tap(*node);
  Input::SetKeyHeld(KeyCode::End, true);
  Input::Type("9");
  EXPECT_EQ(field->GetText(), "139") << "The second touch only moves the caret.";
  field->StopEditing();
  Tap(*node);
  Input::SetKeyHeld(KeyCode::Backspace, true);
  EXPECT_EQ(field->GetText(), "");
}

TEST_F(UI, ATypedCharacterStaysInItsLine) {
  auto* node =
      Make(R"({"use": "Widgets/InputField", "rect": {"size": [200, 200]}, "InputField": {"multiline": true}})");
  auto shown = node->Find("Typed")->Get<Label>();
  Tap(*node);
  std::vector<int> lines;  // of the characters that have been typed
  for (size_t count = 1; count <= 20; ++count) {
    Input::Type("字");
    // Fetched again after each character, since typing changes the layout.
    auto& characters = shown->GetLayout()->Characters();
    lines.push_back(characters[count - 1].line);
    // Earlier characters must keep their line as well: a typed character may not pull its
    // neighbours to another line.
    for (size_t i = 0; i < count; ++i) EXPECT_EQ(characters[i].line, lines[i]) << i << " of " << count;
  }
  // Without a wrapped text the checks above would prove nothing.
  EXPECT_GT(lines.back(), 1);
}

TEST_F(UI, ALongTextMovesWithItsCaretAndIsStillDrawn) {
  for (const char* lines : {
           R"({"use": "Widgets/InputField", "rect": {"size": [200, 90]}, "InputField": {"multiline": false}})",
           R"({"use": "Widgets/InputField", "rect": {"size": [200, 90]}, "InputField": {"multiline": true}})",
       }) {
    auto* node = Make(lines);
    auto& area = *node->Find("Area")->rect;
    auto& typed = *node->Find("Typed")->rect;
    // Rectangles of different parents are compared in world coordinates, from the lower left
    // corner 0 and the upper right corner 2.
    auto shown = [&](const NodeRect& rect) {
      auto corners = rect.WorldCorners();
      return Rect{corners[0].x, corners[0].y, corners[2].x - corners[0].x, corners[2].y - corners[0].y};
    };
    auto expectSeen = [&](std::string_view when) {
      // The text's rectangle must cover the whole visible area, or part of it would be drawn
      // empty. The caret must lie entirely inside that area.
      EXPECT_EQ(shown(typed).Intersection(shown(area)), shown(area)) << when;
      EXPECT_EQ(shown(*node->Find("Caret")->rect).Intersection(shown(area)), shown(*node->Find("Caret")->rect)) << when;
    };
    Tap(*node);
    for (int count = 1; count <= 60; ++count) Input::Type("字");
    expectSeen("after typing");
    // A single line grows in width and a multiline text in height; the sum serves both.
    EXPECT_GT(typed.Width() + typed.Height(), area.Width() + area.Height() + 50) << "it has moved";
    Input::SetKeyHeld(KeyCode::Home, true);
    expectSeen("at the beginning");
    Input::SetKeyHeld(KeyCode::End, true);
    expectSeen("at the end again");
    Input::Press({5, 5});
    Input::Release();
    EXPECT_EQ(shown(typed), shown(area)) << "Who doesn't write sees the text from its beginning.";

    // A touch puts the caret where it was seen, although the text moves when it is edited.
    Tap(*node);
    Input::Type("!");
    // While the field rests, the text is seen from its beginning, so a touch in the middle means
    // one of its first characters. If the text jumped to its end before the caret was placed, the
    // mark would come far later.
    EXPECT_LT(node->Get<InputField>()->GetText().find('!'), 20 * std::string("字").size());
    // The next field is made at the same place and must not lie over this one.
    node->Destroy();
  }
}

// ---- lists

struct Lists : UI {
  void SetUp() override {
    UI::SetUp();
    list = Make(R"({"use": "Widgets/List", "rect": {"size": [300, 420]}})");
    for (int i = 0; i < 20; ++i) Box("row", list->Find("Content").get(), {}, {100, 92});
    World::RunFrame(0.02);
    view = list->Get<ScrollView>().get();
  }
  // The first move of 10 pixels goes sideways, which begins the drag without using up any of the
  // vertical way. The rest is spread over steps with a frame each, so that a speed can be
  // measured. The finger stays down; the caller releases it.
  void Drag(float by, int steps = 4) {
    Vector2 begin = Middle(*list) + Vector2{10, 0};  // where the drag begins
    Input::Press(Middle(*list));
    Input::Move(begin);
    for (int i = 1; i <= steps; ++i) {
      Input::Move(begin + Vector2{0, by * static_cast<float>(i) / static_cast<float>(steps)});
      World::RunFrame(0.02);
    }
  }
  Node* list;
  ScrollView* view;
};

TEST_F(Lists, ContentIsAsHighAsItsRows) {
  auto content = list->Find("Content");
  // Each row takes 92 and a gap of 8, with no gap after the last: 20 * 100 - 8 = 1992. The middle
  // of the second row is at 100 + 46 = 146 below the top.
  EXPECT_EQ(content->rect->Size(), Vector2(280, 20 * 100 - 8));
  EXPECT_EQ(content->Children()[1]->rect->Size(), Vector2(280, 92));
  EXPECT_EQ(content->Children()[1]->LocalPosition(), Vector3(0, -146, 0));
  EXPECT_EQ(view->NormalizedPosition(), Vector2(0, 1));
  content->Children()[0]->SetActive(false);
  content->Children()[1]->Destroy();
  World::RunFrame(0.02);
  // Neither the inactive row nor the destroyed one counts, and their gaps are gone too.
  EXPECT_EQ(content->rect->Height(), 18 * 100 - 8);
}

TEST_F(Lists, DragsMoveTheContentWhichGlidesOn) {
  auto content = list->Find("Content");
  Drag(200);
  EXPECT_NEAR(content->rect->Position().y, 200, 0.01);
  EXPECT_GT(view->Velocity().y, 100);
  Input::Release();
  World::RunFrame(0.02);
  EXPECT_GT(content->rect->Position().y, 200);
  Input::Press(Middle(*list));  // catches it
  EXPECT_EQ(view->Velocity(), Vector2());
  Input::Release();
}

TEST_F(Lists, PulledBeyondItsEndItSpringsBack) {
  auto content = list->Find("Content");
  Drag(-100);
  // Beyond the end the content follows ever less: with a visible height of 400, a pull of 100
  // gives 400 * (1 - 1 / 1.1375), about 48.4. Two seconds of frames after the release bring it
  // back.
  EXPECT_NEAR(content->rect->Position().y, -400 * (1 - 1 / (100 * 0.55f / 400 + 1)), 0.01);
  Input::Release();
  for (int i = 0; i < 100; ++i) World::RunFrame(0.02);
  EXPECT_NEAR(content->rect->Position().y, 0, 0.1);
}

TEST_F(Lists, ThePositionIsSetAndTold) {
  int told = 0;
  view->OnValueChanged.Add(view, [&](Vector2 position) {
    ++told;
    EXPECT_NEAR(position.y, 0.25, 1e-4);
  });
  view->SetNormalizedPosition({0, 0.25f});
  EXPECT_NEAR(view->NormalizedPosition().y, 0.25, 1e-4);
  World::RunFrame(0.02);
  World::RunFrame(0.02);
  // One change is told once, not again in each frame in which the position stays.
  EXPECT_EQ(told, 1);
  // Iterates over a copy, since destroying rows may change the list of children.
  for (auto* row : std::vector(list->Find("Content")->Children())) row->Destroy();
  World::RunFrame(0.02);
  // The listener above expects 0.25 and would fail on what follows.
  view->OnValueChanged.Clear();
  view->SetNormalizedPosition({0, 0.5f});  // all fits: nothing moves
  EXPECT_EQ(view->NormalizedPosition(), Vector2(0, 1));
}

// ---- groups

TEST_F(UI, RowsShareTheirRoom) {
  auto* row = Make(
      R"({"rect": {"size": [500, 100]}, "HorizontalGroup": {"spacing": 10, "padding": {"left": 20, "right": 20}}, "children": [
    {"rect": {"size": [100, 30]}, "LayoutElement": {"min": [40, -1], "preferred": [100, -1]}},
    {"rect": {"size": [1, 1]}, "LayoutElement": {"min": [0, 0], "preferred": [50, 60], "flexible": [1, -1]}},
    {"rect": {"size": [80, 30]}},
    {"rect": {"size": [999, 999]}, "LayoutElement": {"ignore": true}}]})");
  auto widths = [&] {
    std::vector<float> widths;
    for (auto* child : row->Children()) widths.push_back(child->rect->Width());
    return widths;
  };
  World::RunFrame(0.1);
  // Padding and two gaps leave 500 - 40 - 20 = 440. The preferred widths add up to 230, and the
  // spare 210 goes to the one flexible child: 50 + 210 = 260. The ignored child takes neither room
  // nor a gap.
  EXPECT_EQ(widths(), (std::vector<float>{100, 260, 80, 999}));
  EXPECT_EQ(row->Children()[2]->LocalPosition(), Vector3(190, 35, 0));
  EXPECT_EQ(row->Children()[1]->rect->Height(), 60);
  row->rect->SetWidth(190);  // 100 less than wanted, of which 110 can be spared
  World::RunFrame(0.1);
  // Now 130 are left for 230. Each child gives in proportion to what lies above its minimum: 60
  // and 50, while the third can't shrink. The first two lose 60 and 50 times 100 / 110.
  EXPECT_NEAR(widths()[0], 100 - 60 * 100 / 110.f, 0.01);
  EXPECT_NEAR(widths()[1], 50 - 50 * 100 / 110.f, 0.01);
}

TEST_F(UI, GridsFillTheirCellsFromACorner) {
  auto* grid = Make(R"({"rect": {"size": [330, 400]}, "GridGroup": {"cellSize": [100, 50], "spacing": [10, 10]},
    "SizeFitter": {"vertical": "PreferredSize"}})");
  for (int i = 0; i < 5; ++i) Box("cell", grid, {}, {1, 1});
  auto group = grid->Get<GridGroup>();
  World::RunFrame(0.1);
  // Three columns need 320 of the 330, so five cells take two rows: 50 + 10 + 50 = 110. The fifth
  // is in the second column: x = -165 + 110 + 50 = -5.
  EXPECT_EQ(grid->rect->Height(), 110);
  EXPECT_EQ(grid->Children()[4]->LocalPosition(), Vector3(-5, -30, 0));
  group->startCorner = GridCorner::LowerRight;
  group->constraint = GridConstraint::FixedRowCount;
  group->constraintCount = 5;
  group->alignment = TextAnchor::UpperRight;
  grid->rect->SetHeight(290);
  Layout::RebuildNow(grid);
  // Five rows of one cell need 5 * 50 + 4 * 10 = 290. Filling starts at the lower right, so the
  // first cell is at the bottom, -145 + 25 = -120, and the last at the top.
  EXPECT_EQ(grid->Children()[0]->LocalPosition(), Vector3(115, -120, 0));
  EXPECT_EQ(grid->Children()[4]->LocalPosition(), Vector3(115, 120, 0));
}

TEST_F(UI, AnEmptiedGridLeavesItsRoomToOthers) {
  auto* column = Make(R"({"rect": {"size": [330, 400]}, "VerticalGroup": {}, "children": [
    {"name": "Grid", "rect": {"size": [330, 50]}, "GridGroup": {"cellSize": [100, 50], "spacing": [10, 10]},
      "children": [{"name": "Cell", "rect": {}}]}]})");
  auto grid = column->Child("Grid");
  World::RunFrame(0.1);
  EXPECT_EQ(grid->rect->Height(), 50);
  grid->Child("Cell")->SetActive(false);
  World::RunFrame(0.1);
  // The authored height of 50 must not come back when no cell is active.
  EXPECT_EQ(grid->rect->Height(), 0);
}

TEST_F(UI, TextsSizeTheirSurroundings) {
  auto* bubble = Make(R"({"rect": {"size": [300, 10]}, "VerticalGroup": {"padding": {"top": 5, "bottom": 5}},
    "SizeFitter": {"vertical": "PreferredSize"}, "children": [{"name": "Text", "Label": {"text": "short", "size": 20}}]})");
  World::RunFrame(0.1);
  // One line of 24 and a padding of 5 above and below. Two lines make 58, which the longer text
  // must reach by wrapping at the width of 300 instead of growing sideways.
  EXPECT_EQ(bubble->rect->Height(), 34);
  bubble->Child("Text")->Get<Label>()->text = "a text that is much too long for one line of three hundred units";
  World::RunFrame(0.1);
  EXPECT_GE(bubble->rect->Height(), 58);
  EXPECT_LE(bubble->Child("Text")->rect->Width(), 300);
}

}  // namespace
