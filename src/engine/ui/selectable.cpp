/*
 * Widgets that are pressed, chosen from or typed into, on a common base that knows whether input
 * is welcome and whether a press is on. Pointer events come in through the handlers, which ask
 * IsInteractable and pass a new value to a setter. The setters return early when nothing would
 * change; otherwise they store the value, bring the look up to date and then tell the listeners of
 * OnValueChanged. An open drop-down adds two nodes, a cover over the screen and the list itself,
 * which must go together. A text field keeps its caret as a byte offset into UTF-8, while the text
 * layout counts in UTF-16 units, so places are converted between the two.
 */
#include "engine/ui/selectable.h"

#include <SDL.h>

#include <algorithm>
#include <cmath>

#include "engine/frame_time.h"
#include "engine/input.h"
#include "engine/register.h"
#include "engine/ui/canvas.h"
#include "engine/ui/node_rect.h"

REGISTER_COMPONENT(Selectable)
REGISTER_COMPONENT(Button)
REGISTER_COMPONENT(Toggle)
REGISTER_COMPONENT(ToggleGroup)
REGISTER_COMPONENT(Slider)
REGISTER_COMPONENT(DropDown)
REGISTER_COMPONENT(InputField)

// ---- what they share

bool Selectable::IsInteractable() const {
  // The widget's own flag isn't enough: the canvas can refuse input for this node through its
  // paint state.
  return interactable && IsActive() && Canvas::PaintStateOf(*node).interactable;
}
// Decided once, when the press begins. Slider::OnDrag goes by this flag and doesn't ask again.
void Selectable::OnPointerDown(PointerEvent& event) { myPressed = event.IsPrimary() && IsInteractable(); }
void Selectable::OnPointerUp(PointerEvent&) { myPressed = false; }
// Pointers skips inactive components, so the up of a press that is still on wouldn't arrive here,
// and the widget would look pressed when it comes back.
void Selectable::Disabled() { myPressed = false; }

void Selectable::ChangePaintState(PaintState& state) const {
  constexpr Color kPressed{0.8f, 0.8f, 0.84f, 1}, kOff{0.72f, 0.72f, 0.76f, 1};
  // Being switched off goes before being pressed. The tints are multiplied onto what the state
  // already holds, so an earlier tint still shows.
  if (!interactable) {
    state.grey = 0.85f;
    state.tint = state.tint * kOff;
  } else if (myPressed) {
    state.tint = state.tint * kPressed;
  }
}

// ---- buttons

void Button::OnPointerClick(PointerEvent& event) {
  // Asked again at the click, as the button may have been switched off since it was pressed.
  if (event.IsPrimary() && IsInteractable()) OnClick();
}

// ---- toggles

void Toggle::Created() {
  // The box for "off" must be noted before UpdateLook, which may put boxOn in its place.
  if (auto picture = node->Get<Picture>()) myBoxOff = picture->box;
  // The field may be set already while the group doesn't know of this toggle yet. SetGroup enters
  // it there, and switches it off if the group has a chosen one.
  if (myGroup) SetGroup(myGroup.get());
  UpdateLook();
}

void Toggle::UpdateLook() {
  if (myMark) myMark->SetActive(isOn);
  if (auto picture = boxOn != BoxStyle::None ? node->Get<Picture>() : nullptr) picture->box = isOn ? boxOn : myBoxOff;
}

void Toggle::SetOn(bool on) {
  // In a group that doesn't allow switching off, the chosen toggle refuses to go off. It goes off
  // when another one is switched on.
  if (on == isOn || (!on && myGroup && !myGroup->allowSwitchOff && myGroup->ChosenToggle() == this)) return;
  isOn = on;
  UpdateLook();
  if (on && myGroup) {
    for (auto* other : myGroup->Toggles()) {
      // Written directly and not by SetOn(false): at this moment two toggles are on, and if the
      // other one stands first in the group, ChosenToggle would name it and SetOn would refuse.
      if (other != this && std::exchange(other->isOn, false)) {
        other->UpdateLook();
        other->OnValueChanged(false);
      }
    }
  }
  OnValueChanged(on);
}

void Toggle::SetGroup(ToggleGroup* group) {
  // Taken out first, so that joining the same group again doesn't list the toggle twice.
  if (myGroup) std::erase(myGroup->myToggles, Weak<Toggle>(this));
  myGroup = group;
  if (!group) return;
  // Asked before joining, or ChosenToggle could find this toggle itself. The group keeps its
  // earlier choice and the newcomer goes off, which SetOn permits because the chosen one is
  // another.
  bool other = isOn && group->ChosenToggle();
  group->myToggles.emplace_back(this);
  if (other) SetOn(false);
}

// The chosen one of a group may be kept from being switched off; it isn't unavailable for that.
void Toggle::ChangePaintState(PaintState& state) const {
  if (interactable || !isOn || !myGroup) Selectable::ChangePaintState(state);
}

void Toggle::OnPointerClick(PointerEvent& event) {
  if (event.IsPrimary() && IsInteractable()) SetOn(!isOn);
}

// Gives a new list without the toggles that are gone. Listeners that make a toggle join or leave
// meanwhile don't disturb a loop over it.
std::vector<Toggle*> ToggleGroup::Toggles() const {
  std::vector<Toggle*> toggles;
  for (auto& toggle : myToggles)
    if (toggle) toggles.push_back(toggle.get());
  return toggles;
}

Toggle* ToggleGroup::ChosenToggle() const {
  for (auto* toggle : Toggles())
    if (toggle->IsOn()) return toggle;
  return nullptr;
}

void ToggleGroup::AllOff() {
  // Without this the chosen toggle would refuse to go off. The group's own setting is put back
  // afterwards.
  bool allowed = std::exchange(allowSwitchOff, true);
  for (auto* toggle : Toggles()) toggle->SetOn(false);
  allowSwitchOff = allowed;
}

// ---- sliders

float Slider::Ratio() const { return max > min ? (value - min) / (max - min) : 0; }

void Slider::Created() { UpdateLook(); }

void Slider::SetValue(float wanted) {
  if (std::isnan(wanted)) return;
  // With max below min, clamp would get an invalid range; this way the value becomes min.
  wanted = std::clamp(wanted, min, std::max(min, max));
  if (wholeNumbers) wanted = std::round(wanted);
  if (std::exchange(value, wanted) == wanted) return;
  UpdateLook();
  OnValueChanged(value);
}

void Slider::SetRange(float from, float to) {
  min = from;
  max = to;
  SetValue(value);
  // Needed even when SetValue finds no change: 5 is half of 0..10, but a quarter of 0..20.
  UpdateLook();
}

void Slider::UpdateLook() {
  bool vertical = direction == SliderDirection::BottomToTop || direction == SliderDirection::TopToBottom;
  bool reversed = direction == SliderDirection::RightToLeft || direction == SliderDirection::TopToBottom;
  float ratio = Ratio(), place = reversed ? 1 - ratio : ratio;
  // Sets the anchors along the slider's axis and leaves the other axis as it is.
  auto set = [&](Node& part, float from, float to) {
    auto data = part.rect->Get();
    (vertical ? data.anchorMin.y : data.anchorMin.x) = from;
    (vertical ? data.anchorMax.y : data.anchorMax.x) = to;
    part.rect->Set(data);
  };
  if (myFill && myFill->rect) {
    auto picture = myFill->Get<Picture>();
    // The picture can fill itself only from its usual end, so a reversed slider stretches the node
    // instead. From right to left at a ratio of 0.25, place is 0.75: the fill spans 0.75 to 1 and
    // the handle stands at 0.75.
    if (picture && !reversed && (picture->mode == PictureMode::Filled || (!picture->sprite && !vertical)))
      picture->fillAmount = ratio;
    else
      set(*myFill, reversed ? place : 0, reversed ? 1 : place);
  }
  if (myHandle && myHandle->rect) set(*myHandle, place, place);
}

void Slider::OnPointerDown(PointerEvent& event) {
  Selectable::OnPointerDown(event);
  // The value jumps to the finger at once. This must follow the base's handler, as OnDrag does
  // nothing unless the press was accepted.
  OnDrag(event);
}

void Slider::OnDrag(PointerEvent& event) {
  if (!IsPressed()) return;
  // The handle's anchors are relative to its parent, so the finger is measured against that same
  // rectangle.
  auto& track = myHandle && myHandle->Parent()->rect ? *myHandle->Parent()->rect : *node->rect;
  Rect area = track.Area();
  Vector2 at = track.ScreenToLocal(event.position);
  bool vertical = direction == SliderDirection::BottomToTop || direction == SliderDirection::TopToBottom;
  float length = vertical ? area.height : area.width;
  if (length <= 0) return;
  // For a track from -100 with length 200, a finger at 50 gives 0.75. Turned round that is 0.25,
  // which in a range of 0..10 means 2.5.
  float ratio = std::clamp((vertical ? at.y - area.y : at.x - area.x) / length, 0.f, 1.f);
  if (direction == SliderDirection::RightToLeft || direction == SliderDirection::TopToBottom) ratio = 1 - ratio;
  SetValue(min + (max - min) * ratio);
}

// ---- drop-downs

namespace {

constexpr int32_t kListOrder = 30000;  // above all windows

// Covers the screen while a list is open; a touch beside the list closes it.
class DropDownBlocker : public Component, public IPressHandler {
 public:
  Weak<DropDown> owner;
  void OnPointerDown(PointerEvent&) override {
    if (owner) owner->Close();
  }
  COMPONENT(DropDownBlocker, Component)
};
REGISTER_COMPONENT(DropDownBlocker)

}  // namespace

void DropDown::Created() {
  if (myTemplate) myTemplate->SetActive(false);
  UpdateLook();
}

void DropDown::UpdateLook() {
  if (auto caption = node->Get<Label>())
    caption->text = options.HasIndex(value) ? options[static_cast<size_t>(value)] : Text("");
}

void DropDown::SetOptions(const List<Text>& texts) {
  options = texts;
  // With three new options a value of 5 becomes 2, and with none it becomes 0. Listeners aren't
  // told of this.
  value = std::clamp(value, 0, std::max(0, options.Count() - 1));
  UpdateLook();
}

void DropDown::SetValue(int index) {
  index = std::clamp(index, 0, std::max(0, options.Count() - 1));
  if (std::exchange(value, index) == index) return;
  UpdateLook();
  OnValueChanged(value);
}

Node* DropDown::CreateDropdownList(Node& shape) { return shape.Copy(node); }
void DropDown::DestroyDropdownList(Node& list) { list.Destroy(); }

void DropDown::Open() {
  if (myList || !IsActive()) return;
  auto* canvas = node;
  // Goes on to the top, so that the outermost canvas is taken and the blocker covers all of it,
  // not just the window around the field.
  for (auto* above = node; above; above = above->Parent())
    if (above->Get<Canvas>()) canvas = above;
  auto* blocker = new Node("Blocker", canvas);
  NodeRect::Of(*blocker).Attach(Anchor::Fill);
  blocker->Add<Graphic>();
  blocker->Add<DropDownBlocker>()->owner = this;
  // Just below the list, so that touches on the rows reach the rows and those beside them the
  // blocker.
  blocker->Add<Canvas>()->order = kListOrder - 1;
  myBlocker = blocker;

  Node* list = CreateDropdownList(myTemplate ? *myTemplate : *Theme::Widget("DropDown")->Child("Template"));
  myList = list;
  list->GetOrAdd<Canvas>()->order = kListOrder;
  list->SetActive(true);
  auto row = list->GetBelow<Toggle>(true);
  if (!row) return;
  for (int i = 0; i < options.Count(); ++i) {
    auto* item = row->node->Copy(row->node->Parent());
    auto toggle = item->Get<Toggle>();
    if (auto label = item->GetBelow<Label>(true)) label->text = options[static_cast<size_t>(i)];
    // Set before the listener is added; otherwise marking the present choice would close the list
    // while it is being built.
    toggle->SetOn(i == value);
    toggle->OnValueChanged.Add(this, [this, i](bool) {
      SetValue(i);
      Close();
    });
  }
  // Height and parent are read before the pattern row is destroyed. Only its copies are to remain.
  float rowHeight = row->node->rect->Height();
  Node* rows = row->node->Parent();
  row->node->Destroy();
  // No higher than its rows, and above the field where there is no room below.
  Layout::RebuildNow(list);
  // What the list needs besides the part that shows rows. A list of 300 with 280 for rows has 20
  // around; three rows of 40 then make it 140 high. Without options there is still room for one
  // row.
  float around = list->rect->Height() - (rows->Parent()->rect ? rows->Parent()->rect->Height() : 0);
  list->rect->SetHeight(std::min(list->rect->Height(), std::max(rows->rect->Height(), rowHeight) + around));
  // The lower left corner lies below the screen. The list is then hung with its lower edge on the
  // field's upper edge, and its distance is mirrored: -5 becomes 5.
  if (Canvas::ToScreen(list->rect->WorldCorners()[0]).y < 0) {
    auto data = list->rect->Get();
    data.anchorMin.y = data.anchorMax.y = 1;
    data.pivot.y = 0;
    data.position.y = -data.position.y;
    list->rect->Set(data);
  }
}

void DropDown::Close() {
  if (myBlocker) myBlocker->Destroy();
  if (myList) DestroyDropdownList(*myList);
  // Open refuses while myList is set, so this is what lets the list open again.
  myList = myBlocker = nullptr;
}

void DropDown::Disabled() {
  Selectable::Disabled();
  // The blocker hangs on the canvas and not below this node, so it would stay and go on catching
  // touches.
  Close();
}

void DropDown::OnPointerClick(PointerEvent& event) {
  if (event.IsPrimary() && IsInteractable()) Open();
}

// ---- input fields

namespace {

size_t Units(std::string_view text) {  // of UTF-16
  size_t units = 0;
  for (char c : text) {
    // Each byte that begins a character counts one, and the first of four bytes counts one more,
    // for the surrogate pair. "aé😀" has 7 bytes and gives 4 units.
    units += (c & 0xC0) != 0x80;
    units += (c & 0xF8) == 0xF0;
  }
  return units;
}

Weak<InputField> sFocused;

}  // namespace

InputField* InputField::Focused() { return sFocused.get(); }

void InputField::Created() {
  if (myPlaceholder && !placeholder.empty()) myPlaceholder->text = placeholder;
  myCaret = text.size();
  UpdateLook();
}

size_t InputField::CharacterAfter(size_t at) const {
  // Skips the bytes that continue a character: from the start of "é" it goes from 0 to 2. At the
  // end of the text it stays there.
  while (++at < text.size() && (text[at] & 0xC0) == 0x80) {
  }
  return std::min(at, text.size());
}
size_t InputField::CharacterBefore(size_t at) const {
  while (at > 0 && (text[--at] & 0xC0) == 0x80) {
  }
  return at;
}

void InputField::SetText(std::string_view wanted) {
  if (wanted == text) return;
  text = wanted;
  // The text is taken as it is; the rules for content and limit are applied in Replace.
  myCaret = text.size();
  myComposed.clear();
  UpdateLook();
  OnValueChanged(text);
}

// What the field doesn't take is left out, and what is over its limit, too.
void InputField::Replace(size_t from, size_t to, std::string_view with) {
  // Both offsets are in bytes and must lie between characters. Equal ones insert, and an empty
  // `with` deletes.
  std::string left(text, 0, from), right(text, to), added;
  size_t units = Units(left) + Units(right);
  for (size_t i = 0; i < with.size();) {
    size_t end = i + 1;
    while (end < with.size() && (with[end] & 0xC0) == 0x80) ++end;
    auto one = with.substr(i, end - i);
    i = end;
    auto c = static_cast<unsigned char>(one[0]);
    bool digit = c >= '0' && c <= '9', letter = (c | 32) >= 'a' && (c | 32) <= 'z';
    if (c < 32 ? c != '\n' || !multiline : c == 127) continue;
    if (content == InputContent::Alphanumeric && !digit && !letter) continue;
    if (content == InputContent::Integer || content == InputContent::Decimal) {
      // A minus counts only at the very start, and a point only once. Pasting "5-3" into an empty
      // Integer field gives "53", and "1.2.3" into a Decimal one gives "1.23".
      bool sign = c == '-' && left.empty() && added.empty() && !right.starts_with('-');
      bool point =
          content == InputContent::Decimal && c == '.' && (left + added + right).find('.') == std::string::npos;
      if (!digit && !sign && !point) continue;
    }
    units += Units(one);
    // A character goes in whole or not at all: with a limit of 5 and 4 units taken, an emoji of 2
    // units is dropped, with all that follows it. A limit of 0 means none.
    if (limit > 0 && units > static_cast<size_t>(limit)) break;
    added += one;
  }
  // Caret and text are set before the listeners are told, as one of them may call SetText and
  // place the caret anew. UpdateLook then shows what has come of it.
  myCaret = left.size() + added.size();
  std::string changed = left + added + right;
  if (changed != text) {
    text = std::string_view(changed);
    OnValueChanged(text);
  }
  UpdateLook();
}

void InputField::Type(std::string_view typed) {
  if (!myFocused) return;
  myComposed.clear();
  Replace(myCaret, myCaret, typed);
}

void InputField::Compose(std::string_view typed) {
  if (!myFocused) return;
  // Kept apart from the text until Type brings the final characters, so listeners hear nothing
  // yet. UpdateLook shows it at the caret.
  myComposed = typed;
  UpdateLook();
}

void InputField::Key(KeyCode key) {
  if (!myFocused || !myComposed.empty()) return;  // the input method has the keys
  bool control = Input::IsKeyHeld(KeyCode::LeftControl) || Input::IsKeyHeld(KeyCode::RightControl);
  switch (key) {
    case KeyCode::Backspace:
      // At the start of the text the range is empty, so nothing changes and no listener is told.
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
      return node->Send("OnReturn");
    case KeyCode::V:
      if (char* pasted = control ? SDL_GetClipboardText() : nullptr) {
        // Goes through Type so that pasted text is filtered like typed text. The copy from SDL is
        // ours and must be freed.
        Type(pasted);
        SDL_free(pasted);
      }
      return;
    default:
      return;
  }
  UpdateLook();
}

void InputField::StartEditing() {
  if (!IsInteractable()) return;
  // Being selected brings OnUpdateSelected each frame, which makes the caret blink.
  Pointers::Select(node);
  myFocused = true;
  sFocused = this;
  myCaret = text.size();
  UpdateLook();
}

void InputField::StopEditing() {
  // Ends an edit once: when Disabled follows, or a listener calls this again, OnEndEdit isn't sent
  // a second time.
  if (!std::exchange(myFocused, false)) return;
  // Another field may have taken the focus already and must keep it.
  if (sFocused == this) sFocused = nullptr;
  myComposed.clear();
  UpdateLook();
  OnEndEdit(text);
}

void InputField::Disabled() {
  Selectable::Disabled();
  StopEditing();
}

void InputField::OnPointerClick(PointerEvent& event) {
  if (!event.IsPrimary() || !IsInteractable()) return;
  StartEditing();
  if (!myTyped || content == InputContent::Password) return;
  Rect area = myTyped->node->rect->Area();
  Vector2 at = myTyped->node->rect->ScreenToLocal(event.position);
  int unit = myTyped->GetLayout()->CharacterAt({at.x - area.x, at.y - area.Top()});
  // Goes on as long as the next character ends at or before the touched unit. In "aéb" with unit 2
  // the caret passes "a" and "é", which end at units 1 and 2, and stops at byte 3.
  for (myCaret = 0; myCaret < text.size() && static_cast<int>(Units({text.data(), CharacterAfter(myCaret)})) <= unit;)
    myCaret = CharacterAfter(myCaret);
  UpdateLook();
}

void InputField::OnUpdateSelected() {
  if (!myFocused || !myCaretNode) return;
  myBlink += FrameTime::realDelta;
  // Shown for 0.6 of each second. UpdateLook starts the count anew, so the caret is visible right
  // after a key.
  myCaretNode->SetActive(std::fmod(myBlink, 1) < 0.6);
}

float InputField::CaretPlace() const {
  size_t units = content == InputContent::Password ? 0 : Units({text.data(), myCaret}) + Units(myComposed);
  // A password shows one dot for each character, so characters are counted here: an emoji is one
  // dot, though it has two units. Needs myTyped.
  if (content == InputContent::Password)
    for (size_t at = 0; at < myCaret; at = CharacterAfter(at)) ++units;
  auto layout = myTyped->GetLayout();
  auto& characters = layout->Characters();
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
    for (size_t at = 0; at < text.size(); at = CharacterAfter(at)) shown += "●";
  } else {
    shown.insert(std::min(myCaret, shown.size()), myComposed);
  }
  // Must come before CaretPlace, which measures the layout of the text that is shown.
  myTyped->text = std::string_view(shown);
  if (!myCaretNode && myFocused) {
    myCaretNode = new Node("Caret", myTyped->node);
    auto* picture = myCaretNode->Add<Picture>();
    picture->box = BoxStyle::Plain;
    // Otherwise the caret could catch touches meant for the field.
    picture->touchable = false;
  }
  if (!myCaretNode) return;
  myBlink = 0;
  myCaretNode->SetActive(myFocused);
  // The text moves aside as soon as the caret would leave the field.
  auto& rect = *myTyped->node->rect;
  auto data = rect.Get();
  if (!multiline) {
    float place = CaretPlace(), width = rect.Width();
    // With a width of 200 and the caret at 250, the text ends up at -54, so the caret stands at
    // 196, just inside. With the caret back at 100 the text returns to 0; it isn't moved further
    // right than that. Without focus the beginning is shown.
    data.position.x = myFocused ? std::min(0.f, std::max(data.position.x, width - place - 4)) : 0;
    if (myFocused && place + data.position.x < 0) data.position.x = -place;
    if (myFocused && place > width) data.position.x = width - place - 4;
    rect.Set(data);
  }
  auto layout = myTyped->GetLayout();
  auto& characters = layout->Characters();
  size_t unit = std::min(Units({text.data(), myCaret}), characters.size() - 1);
  auto& line = layout->Lines()[static_cast<size_t>(characters[unit].line)];
  // Placed from the upper left corner of the text, with top and height of the caret's own line, so
  // that it also fits fields of several lines.
  NodeRect::Of(*myCaretNode)
      .Set({.anchorMin = {0, 1},
            .anchorMax = {0, 1},
            .pivot = {0, 1},
            .position = {CaretPlace(), line.top},
            .size = {2, line.height}});
}
