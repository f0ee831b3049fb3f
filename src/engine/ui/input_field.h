#pragma once
// A text that the player writes. A touch begins to edit it, and a touch elsewhere ends that.

#include "engine/ui/buttons.h"

enum class KeyCode : int32_t;  // engine/input.h

ENUM(InputContent, Any, Integer, Decimal, Alphanumeric, Password)

class InputField : public Selectable, public IClickHandler, public ISelectHandler {
 public:
  MulAction<const Text&> OnValueChanged, OnEndEdit;
  int32_t limit = 0;  // the most UTF-16 units that it takes; 0 for no limit
  InputContent content = InputContent::Any;
  bool multiline = false;
  // The first touch selects the whole text, so that what the player types replaces it: for what one rather writes anew
  // than corrects, as a number that stands there from the last time. A second touch puts the caret into the text.
  bool selectsAll = false;
  const Text& GetText() const { return text; }
  void SetText(std::string_view text);
  void StartEditing();  // as a touch does
  void StopEditing();
  bool IsFocused() const { return myFocused; }  // It is being edited.
  static InputField* Focused();                 // the field that is being edited; null when there is none

  // What the keyboard sends. It counts only while the field is being edited.
  void Type(std::string_view typed);     // adds text at the caret
  void Compose(std::string_view typed);  // shows text that may still change, as of Chinese input
  void Key(KeyCode key);
  Vector2 CaretOnScreen() const;

  void Created() override;
  void Disabled() override;
  void OnPointerClick(PointerEvent& event) override;
  void OnDeselect() override { StopEditing(); }
  void OnUpdateSelected() override;
  COMPONENT(InputField, Selectable, text, placeholder, limit, content, multiline, selectsAll, Optional, myTyped,
            myPlaceholder)

 private:
  void Replace(size_t from, size_t to, std::string_view with);
  bool Accepts(std::string_view character, const std::string& before, const std::string& after) const;
  void UpdateLook();
  void PlaceCaret();
  // Places in the text are counted in bytes. A character may have several.
  size_t CharacterAfter(size_t place) const;
  size_t CharacterBefore(size_t place) const;
  float CaretX() const;  // from the left of the shown text
  Text text, placeholder;
  std::string myComposed;  // what is still being composed, shown at the caret
  size_t myCaret = 0;
  double myBlink = 0;  // seconds since the caret began to blink
  bool myFocused = false;
  Weak<Label> myTyped, myPlaceholder;
  Weak<Node> myCaretNode;
};
