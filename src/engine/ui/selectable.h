#pragma once
// What can be pressed and chosen. Each finds its parts by name below its node ("Mark", "Fill", "Handle"),
// and works without them; captions are Labels on the same node. Their events are raised for real changes only.

#include "core/event.h"
#include "engine/ui/graphic.h"
#include "engine/ui/pointer.h"

enum class KeyCode : int32_t;  // engine/input.h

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
  void ChangePaintState(PaintState& state) const override;
  COMPONENT(Selectable, UIElement, interactable)

 private:
  bool myPressed = false;
};

class Button : public Selectable, public IClickHandler {
 public:
  MulAction<> OnClick;  // to replace all listeners: OnClick.Clear()
  void Click() { OnClick(); }

  void OnPointerClick(PointerEvent& event) override;
  COMPONENT(Button, Selectable)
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
  void ChangePaintState(PaintState& state) const override;
  COMPONENT(Toggle, Selectable, isOn, boxOn, Optional, myMark, myGroup)

 private:
  friend class ToggleGroup;
  void UpdateLook();
  bool isOn = false;
  BoxStyle boxOn = BoxStyle::None;  // of its picture while it is on
  BoxStyle myBoxOff = BoxStyle::None;
  Weak<Node> myMark;  // shown while it is on
  Weak<ToggleGroup> myGroup;
};

// Of its toggles at most one is on.
class ToggleGroup : public UIElement {
 public:
  bool allowSwitchOff = false;
  std::vector<Toggle*> Toggles() const;
  Toggle* ChosenToggle() const;  // the first one that is on
  void AllOff();
  COMPONENT(ToggleGroup, UIElement, allowSwitchOff)

 private:
  friend class Toggle;
  std::vector<Weak<Toggle>> myToggles;
};

ENUM(SliderDirection, LeftToRight, RightToLeft, BottomToTop, TopToBottom)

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
  COMPONENT(Slider, Selectable, min, max, value, wholeNumbers, direction, Optional, myFill, myHandle)

 private:
  void UpdateLook();
  float min = 0, max = 1, value = 0;
  bool wholeNumbers = false;
  SliderDirection direction = SliderDirection::LeftToRight;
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
  void Open();
  void Close();
  bool IsOpen() const { return !!myList; }

  void Created() override;
  void Disabled() override;
  void OnPointerClick(PointerEvent& event) override;
  COMPONENT(DropDown, Selectable, options, value, myTemplate)

 protected:
  // The list's node, from the node "Template" or the theme's; it fills the rows afterwards.
  virtual Node* CreateDropdownList(Node& shape);
  virtual void DestroyDropdownList(Node& list);

 private:
  void UpdateLook();
  List<Text> options;
  int32_t value = 0;
  Weak<Node> myTemplate, myList, myBlocker;
};

ENUM(InputContent, Any, Integer, Decimal, Alphanumeric, Password)

class InputField : public Selectable, public IClickHandler, public ISelectHandler {
 public:
  MulAction<const Text&> OnValueChanged, OnEndEdit;
  int32_t limit = 0;  // of UTF-16 units; 0 is none
  InputContent content = InputContent::Any;
  bool multiline = false;
  const Text& GetText() const { return text; }
  void SetText(std::string_view text);
  void StartEditing();  // begins to edit, as a touch does
  void StopEditing();
  bool IsFocused() const { return myFocused; }
  static InputField* Focused();  // the one that the keyboard writes to

  // What the keyboard sends.
  void Type(std::string_view typed);
  void Compose(std::string_view typed);
  void Key(KeyCode key);
  Vector2 CaretOnScreen() const;

  void Created() override;
  void Disabled() override;
  void OnPointerClick(PointerEvent& event) override;
  void OnDeselect() override { StopEditing(); }
  void OnUpdateSelected() override;
  COMPONENT(InputField, Selectable, text, placeholder, limit, content, multiline, Optional, myTyped, myPlaceholder)

 private:
  void Replace(size_t from, size_t to, std::string_view with);
  void UpdateLook();
  size_t CharacterAfter(size_t at) const;
  size_t CharacterBefore(size_t at) const;
  float CaretPlace() const;  // from the left of the shown text
  Text text, placeholder;
  std::string myComposed;
  size_t myCaret = 0;  // in bytes
  double myBlink = 0;
  bool myFocused = false;
  Weak<Label> myTyped, myPlaceholder;
  Weak<Node> myCaretNode;
};
