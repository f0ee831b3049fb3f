#include "engine/ui/input_field.h"

#include <SDL.h>

#include <algorithm>
#include <cmath>

#include "engine/frame_time.h"
#include "engine/input.h"
#include "engine/register_component.h"
#include "engine/ui/canvas.h"
#include "engine/ui/node_rect.h"

REGISTER_COMPONENT(InputField)

namespace {

bool IsWithinCharacter(char byte) { return (byte & 0xC0) == 0x80; }  // not its first byte

// The length of a UTF-8 text in units of UTF-16, in which characters of four bytes count twice.
size_t CountUnits(std::string_view text) {
  size_t units = 0;
  for (char byte : text) {
    bool isFirstOfFour = (byte & 0xF8) == 0xF0;
    if (!IsWithinCharacter(byte)) ++units;
    if (isFirstOfFour) ++units;
  }
  return units;
}

Weak<InputField> sFocused;
bool sIsSelected = false;  // the whole text of that field

}  // namespace

InputField* InputField::Focused() { return sFocused.get(); }

void InputField::Created() {
  if (myPlaceholder && !placeholder.empty()) myPlaceholder->text = placeholder;
  if (myTyped) myTyped->growing = true;
  if (multiline) {
    for (auto& label : {myTyped, myPlaceholder}) {
      if (!label) continue;
      label->wrap = true;
      label->alignment = TextAnchor::UpperLeft;
    }
  }
  myCaret = text.size();
  UpdateLook();
}

size_t InputField::CharacterAfter(size_t place) const {
  if (place >= text.size()) return text.size();
  ++place;
  while (place < text.size() && IsWithinCharacter(text[place])) ++place;
  return place;
}
size_t InputField::CharacterBefore(size_t place) const {
  if (place == 0) return 0;
  --place;
  while (place > 0 && IsWithinCharacter(text[place])) --place;
  return place;
}

// ---- editing

void InputField::SetText(std::string_view wanted) {
  if (wanted == text) return;
  text = wanted;
  myCaret = text.size();
  myComposed.clear();
  UpdateLook();
  OnValueChanged(text);
}

// Whether the field takes a character between two parts of its text.
bool InputField::Accepts(std::string_view character, const std::string& before, const std::string& after) const {
  auto c = static_cast<unsigned char>(character[0]);
  bool isControl = c < 32 || c == 127;
  bool isNewLine = c == '\n' && multiline;
  if (isControl && !isNewLine) return false;
  bool isDigit = c >= '0' && c <= '9';
  // The bit 32 makes a capital letter a small one.
  bool isLetter = (c | 32) >= 'a' && (c | 32) <= 'z';
  switch (content) {
    case InputContent::Any:
    case InputContent::Password:
      return true;
    case InputContent::Alphanumeric:
      return isDigit || isLetter;
    case InputContent::Integer:
    case InputContent::Decimal:
      break;
  }
  if (after.starts_with('-')) return false;  // Nothing may stand before the sign of a number.
  bool isSign = c == '-' && before.empty();
  bool hasPoint = (before + after).find('.') != std::string::npos;
  bool isPoint = content == InputContent::Decimal && c == '.' && !hasPoint;
  return isDigit || isSign || isPoint;
}

// Replaces a part of the text. Characters that the field doesn't take are left out, and those beyond its limit, too.
void InputField::Replace(size_t from, size_t to, std::string_view with) {
  std::string before(text, 0, from), after(text, to);
  size_t units = CountUnits(before) + CountUnits(after);
  for (size_t start = 0; start < with.size();) {
    size_t end = start + 1;
    while (end < with.size() && IsWithinCharacter(with[end])) ++end;
    auto character = with.substr(start, end - start);
    start = end;
    if (!Accepts(character, before, after)) continue;
    units += CountUnits(character);
    if (limit > 0 && units > static_cast<size_t>(limit)) break;
    before += character;
  }
  bool isRefused = !with.empty() && before.size() == from;
  if (isRefused) return UpdateLook();  // What it would replace stays. But composed text may have to vanish.

  myCaret = before.size();
  sIsSelected = false;
  std::string changed = before + after;
  if (changed != text) {
    text = std::string_view(changed);
    OnValueChanged(text);
  }
  UpdateLook();
}

void InputField::Type(std::string_view typed) {
  if (!myFocused) return;
  myComposed.clear();  // The player has finished composing, and `typed` is the result.
  if (sIsSelected) return Replace(0, text.size(), typed);
  Replace(myCaret, myCaret, typed);
}

// Shows what the player is composing by an input method. It becomes text only when he has finished (Type).
void InputField::Compose(std::string_view typed) {
  if (!myFocused) return;
  myComposed = typed;
  UpdateLook();
}

static void PasteInto(InputField& field) {
  char* pasted = SDL_GetClipboardText();
  if (!pasted) return;
  field.Type(pasted);
  SDL_free(pasted);
}

void InputField::Key(KeyCode key) {
  bool isComposing = !myComposed.empty();  // The keys are meant for the input method.
  if (!myFocused || isComposing) return;
  bool deletes = key == KeyCode::Backspace || key == KeyCode::Delete;
  if (sIsSelected && deletes) return Replace(0, text.size(), "");
  bool isControlHeld = Input::IsKeyHeld(KeyCode::LeftControl) || Input::IsKeyHeld(KeyCode::RightControl);
  switch (key) {
    case KeyCode::Backspace:
      return Replace(CharacterBefore(myCaret), myCaret, "");
    case KeyCode::Delete:
      return Replace(myCaret, CharacterAfter(myCaret), "");
    case KeyCode::LeftArrow:
      myCaret = CharacterBefore(myCaret);
      break;
    case KeyCode::RightArrow:
      myCaret = CharacterAfter(myCaret);
      break;
    case KeyCode::Home:
      myCaret = 0;
      break;
    case KeyCode::End:
      myCaret = text.size();
      break;
    case KeyCode::Return:
      if (multiline) return Replace(myCaret, myCaret, "\n");
      StopEditing();
      // A component beside the field may press a button then.
      return node->Send("OnReturn");
    case KeyCode::V:  // Without Ctrl it is a letter, which comes by Type.
      if (isControlHeld) PasteInto(*this);
      return;
    default:
      return;
  }
  sIsSelected = false;
  UpdateLook();
}

void InputField::StartEditing() {
  if (!IsInteractable()) return;
  Pointers::Select(node);  // This ends the editing of another field.
  sIsSelected = selectsAll && !myFocused && !text.empty();
  myFocused = true;
  sFocused = this;
  myCaret = text.size();
  UpdateLook();
}

void InputField::StopEditing() {
  if (!myFocused) return;
  myFocused = sIsSelected = false;
  if (sFocused == this) sFocused = nullptr;
  myComposed.clear();
  UpdateLook();
  OnEndEdit(text);
}

void InputField::Disabled() {
  Selectable::Disabled();
  StopEditing();
}

// Puts the caret where the text was touched.
void InputField::OnPointerClick(PointerEvent& event) {
  if (!event.IsPrimary() || !IsInteractable()) return;
  if (!myTyped || content == InputContent::Password) return StartEditing();  // which puts the caret to the end
  Rect area = myTyped->TextArea();
  Vector2 touched = myTyped->node->rect->ScreenToLocal(event.position);
  StartEditing();  // This may move the text, so it comes after `touched`.
  if (sIsSelected) return;
  // The layout counts in UTF-16 units, the caret in bytes.
  int unit = myTyped->GetLayout()->CharacterAt({touched.x - area.x, touched.y - area.Top()});
  myCaret = 0;
  while (myCaret < text.size()) {
    size_t next = CharacterAfter(myCaret);
    if (static_cast<int>(CountUnits({text.data(), next})) > unit) break;
    myCaret = next;
  }
  UpdateLook();
}

// ---- the look

// Called each frame while the field is selected. Lets the caret blink.
void InputField::OnUpdateSelected() {
  if (!myFocused || !myCaretNode) return;
  myBlink += FrameTime::realDelta;
  constexpr double kShown = 0.6;  // the part of each second in which the caret is seen
  myCaretNode->SetActive(sIsSelected || std::fmod(myBlink, 1) < kShown);
}

float InputField::CaretX() const {
  size_t units = 0;                         // of the shown text before the caret
  if (content == InputContent::Password) {  // There is a dot for each character.
    for (size_t place = 0; place < myCaret; place = CharacterAfter(place)) ++units;
  } else {
    units = CountUnits({text.data(), myCaret}) + CountUnits(myComposed);
  }
  auto layout = myTyped->GetLayout();
  auto& characters = layout->Characters();  // The last one stands behind the text.
  return characters[std::min(units, characters.size() - 1)].x;
}

Vector2 InputField::CaretOnScreen() const {
  auto& shown = myCaretNode ? *myCaretNode : *node;
  return Canvas::ToScreen(shown.Position());
}

void InputField::UpdateLook() {
  if (myPlaceholder) myPlaceholder->node->SetActive(text.empty() && myComposed.empty());
  if (!myTyped) return;
  std::string shown(text);
  if (content == InputContent::Password) {
    shown.clear();
    for (size_t place = 0; place < text.size(); place = CharacterAfter(place)) shown += "●";
  } else {
    shown.insert(std::min(myCaret, shown.size()), myComposed);
  }
  myTyped->text = std::string_view(shown);
  if (!myCaretNode && myFocused) {
    myCaretNode = new Node("Caret", myTyped->node);
    auto* picture = myCaretNode->Add<Picture>();
    picture->box = BoxStyle::Plain;
    picture->touchable = false;
  }
  if (!myCaretNode) return;
  myBlink = 0;  // After each change the caret is seen at once.
  myCaretNode->SetActive(myFocused);
  PlaceCaret();
}

// Lets a text of one line begin to the left of the field when its caret would lie to the right of it, and moves it back
// when that is over. `caretX` is counted from the left of the text. The text's rectangle only grows to that side: if it
// lay beside the field, the text wouldn't be drawn.
static void KeepCaretInView(NodeRect& text, float fieldWidth, float caretX, bool isFocused) {
  constexpr float kRoomForCaret = 4;                           // units behind the end of the text
  float xForCaretAtEnd = fieldWidth - caretX - kRoomForCaret;  // puts the caret to the right edge of the field
  float x = text.OffsetMin().x;
  if (!isFocused)
    x = 0;
  else if (caretX > fieldWidth)
    x = xForCaretAtEnd;
  else  // The field is wide enough, so the text moves back, but for what room the caret needs at its end.
    x = std::clamp(x, std::min(xForCaretAtEnd, 0.f), 0.f);
  text.SetOffsets({x, 0}, {0, 0});
}

// Lets a text of several lines begin above the field when the caret's line would lie below it.
static void KeepLineInView(NodeRect& text, float fieldHeight, const TextLayout::Line& caretLine, bool isFocused) {
  float lineBottom = caretLine.height - caretLine.top;  // counted downwards from the top of the text
  float y = isFocused ? std::max(lineBottom - fieldHeight, 0.f) : 0;
  text.SetOffsets({0, 0}, {0, y});
}

void InputField::PlaceCaret() {
  auto layout = myTyped->GetLayout();
  auto& characters = layout->Characters();  // The last one stands behind the text.
  size_t unit = std::min(CountUnits({text.data(), myCaret}) + CountUnits(myComposed), characters.size() - 1);
  auto& line = layout->Lines()[static_cast<size_t>(characters[unit].line)];
  Vector2 field = myTyped->node->Parent()->rect->Size();
  if (multiline)
    KeepLineInView(*myTyped->node->rect, field.y, line, myFocused);
  else
    KeepCaretInView(*myTyped->node->rect, field.x, CaretX(), myFocused);
  // While the text is selected, the caret stands at its end, and becomes a veil over all of it.
  myCaretNode->Get<Picture>()->color.a = sIsSelected ? 0.4f : 1;
  NodeRect::Of(*myCaretNode)
      .Set({.anchorMin = {0, 1},
            .anchorMax = {0, 1},
            .pivot = {0, 1},
            .position = {sIsSelected ? 0 : CaretX(), line.top},
            .size = {sIsSelected ? CaretX() : 2, line.height}});
}
