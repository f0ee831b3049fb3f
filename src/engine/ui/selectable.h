#pragma once
// What can be pressed and chosen. Each finds its parts by name below its node ("Text", "Fill", "Handle"),
// and works without them. Their events are raised for real changes only.

#include "core/event.h"
#include "engine/ui/graphic.h"
#include "engine/ui/pointer.h"

class Selectable : public UIElement, public IPressHandler, public IHoverHandler {
 public:
  bool interactable = true;
  // Also asks the canvas groups above.
  bool IsInteractable() const;
  bool IsPressed() const { return myPressed; }

  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;
  void OnPointerEnter(PointerEvent&) override {}
  void OnPointerExit(PointerEvent&) override {}
  void Disabled() override;
  static constexpr LateStep kLateStep = LateStep::Widgets;
  void LateFrame() override;  // shows the state
  COMPONENT(Selectable, UIElement, interactable)

 private:
  bool myPressed = false;
  int8_t myShown = 0;
};

class Button : public Selectable, public IClickHandler {
 public:
  Text caption;            // for the label "Text" of the template
  MulAction<> OnClick;     // to replace all listeners: OnClick.Clear()
  void Click() { OnClick(); }

  void Created() override;
  void OnPointerClick(PointerEvent& event) override;
  COMPONENT(Button, Selectable, caption, myText)

 private:
  Weak<Label> myText;
};

class ToggleGroup;

class Toggle : public Selectable, public IClickHandler {
 public:
  MulAction<bool> OnValueChanged;
  bool IsOn() const { return isOn; }
  void SetOn(bool on);
  ToggleGroup* Group() const { return myGroup.get(); }
  void SetGroup(ToggleGroup* group);

  void Created() override;
  void OnPointerClick(PointerEvent& event) override;
  void Enabled() override;
  COMPONENT(Toggle, Selectable, isOn, caption, myMark, myText, myGroup)

 private:
  friend class ToggleGroup;
  void Show();
  bool isOn = false;
  Text caption;
  Weak<Node> myMark;  // shown while it is on
  Weak<Label> myText;
  Weak<ToggleGroup> myGroup;
};

// Of its toggles at most one is on.
class ToggleGroup : public UIElement {
 public:
  bool allowSwitchOff = false;
  const std::vector<Weak<Toggle>>& Toggles();
  Toggle* Active();  // the first one that is on
  void AllOff();
  COMPONENT(ToggleGroup, UIElement, allowSwitchOff)

 private:
  friend class Toggle;
  std::vector<Weak<Toggle>> myToggles;
};

ENUM(Direction, LeftToRight, RightToLeft, BottomToTop, TopToBottom)

class Slider : public Selectable, public IDragHandler {
 public:
  MulAction<float> OnValueChanged;
  float Min() const { return min; }
  float Max() const { return max; }
  float Value() const { return value; }
  float Ratio() const;
  void SetValue(float value);  // is brought into the range
  void SetRange(float min, float max);

  void Created() override;
  void OnPointerDown(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  COMPONENT(Slider, Selectable, min, max, value, wholeNumbers, direction, myFill, myHandle)

 private:
  void Show();
  float min = 0, max = 1, value = 0;
  bool wholeNumbers = false;
  Direction direction = Direction::LeftToRight;
  Weak<Node> myFill, myHandle;
};

// A choice from a list that opens below (or above) it.
class DropDown : public Selectable, public IClickHandler {
 public:
  MulAction<int> OnValueChanged;
  const List<Text>& Options() const { return options; }
  void SetOptions(const List<Text>& texts);  // the value stays, as far as there are options
  int Value() const { return value; }
  void SetValue(int index);
  void Show();
  void Hide();
  bool IsOpen() const { return !!myList; }

  void Created() override;
  void Disabled() override;
  void OnPointerClick(PointerEvent& event) override;
  COMPONENT(DropDown, Selectable, options, value, myText, myTemplate)

 protected:
  // The list's node, from the node "Template" or the theme's; it fills the rows afterwards.
  virtual Node* CreateDropdownList(Node& shape);
  virtual void DestroyDropdownList(Node& list);

 private:
  List<Text> options;
  int32_t value = 0;
  Weak<Label> myText;
  Weak<Node> myTemplate, myList, myBlocker;
};

ENUM(InputContent, Any, Integer, Decimal, Alphanumeric, Password)

class InputField : public Selectable, public IClickHandler, public IDragHandler, public ISelectHandler {
 public:
  MulAction<const Text&> OnValueChanged, OnEndEdit;
  int32_t limit = 0;  // of UTF-16 units; 0 is none
  InputContent content = InputContent::Any;
  bool multiline = false;
  const Text& GetText() const { return text; }
  void SetText(std::string_view text);
  void Activate();  // begins to edit, as a touch does
  void Deactivate();
  bool IsFocused() const { return myFocused; }

  // What the keyboard sends to the selected field.
  void Type(std::string_view typed);
  void Compose(std::string_view typed);
  bool Key(int key);

  void Created() override;
  void Disabled() override;
  void OnPointerDown(PointerEvent& event) override;
  void OnPointerClick(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnDeselect() override;
  void LateFrame() override;
  COMPONENT(InputField, Selectable, text, limit, content, multiline, myText, myPlaceholder)

 private:
  void Change(size_t from, size_t to, std::string_view with);
  void Show();
  Text text;
  std::string myComposed;
  size_t myCaret = 0, myAnchor = 0;  // bytes of the text; what lies between is selected
  bool myFocused = false;
  Weak<Label> myText, myPlaceholder;
  Weak<Node> myCaretNode, mySelectionNode;
};
