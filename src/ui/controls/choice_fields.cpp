#include "ui/controls/choice_fields.h"

#include "engine/draw/screen.h"
#include "engine/input.h"
#include "engine/ui/canvas.h"
#include "engine/ui/node_rect.h"

// Beside an input field: the return key presses a button. With myWritesOn, the player can write the next text at once.
class PressOnReturn : public Component {
 public:
  void OnReturn();
  MESSAGES(OnReturn)
  COMPONENT(PressOnReturn, Component, myButton, myWritesOn)

 private:
  Weak<Button> myButton;
  bool myWritesOn = true;
};

REGISTER_COMPONENT(PressOnReturn)
REGISTER_COMPONENT(IDropDown)
REGISTER_COMPONENT(InputFieldExt)
REGISTER_COMPONENT(PopMenuItem)
REGISTER_COMPONENT(PopMenu)

void IDropDown::FireClick() { OnClick(); }
void IDropDown::FireSelect() { OnSelected(); }

Node* IDropDown::CreateDropdownList(Node& shape) {
  FireClick();
  return DropDown::CreateDropdownList(shape);
}

void IDropDown::DestroyDropdownList(Node& list) {
  FireSelect();
  DropDown::DestroyDropdownList(list);
}

void InputFieldExt::Show(const Text& text) { myPlaceHolder->SetActive(text.empty()); }

void InputFieldExt::Created() {
  myInputField->OnEndEdit.Add(this, &InputFieldExt::Show);
  myInputField->OnValueChanged.Add(this, &InputFieldExt::Show);
}

void PressOnReturn::OnReturn() {
  auto& field = *node->Get<InputField>();
  if (field.GetText().empty()) return;
  if (myWritesOn) field.StartEditing();
  if (myButton->IsActive() && myButton->IsInteractable()) myButton->Click();
}

void PopMenuItem::Init(const Text& menuName, Callback<void()> onClick) {
  myBtnText->text = menuName;
  myBtn->OnClick.Clear();
  myBtn->OnClick.Add(this, std::move(onClick));
}

void PopMenu::Clear() { myMenuItemPool.CacheAllGetItems(); }

void PopMenu::AddMenu(const Text& menuName, Callback<void()> onClick) {
  auto* item = myMenuItemPool.GetItem();
  item->Init(menuName, std::move(onClick));
  item->node->SetAsLastSibling();
}

void PopMenu::Show() {
  myMenuContent->SetActive(true);
  Layout::RebuildNow(myMenuContent.get());
  // Its upper left corner goes to the pointer, as far as the whole menu stays on the screen.
  Vector2 size = myMenuContent->rect->Size() * Canvas::PixelsPerUnit();  // in pixels, as the pointer's place
  Vector2 corner = Input::PointerPosition();
  corner.x = std::min(corner.x, static_cast<float>(Screen::Width()) - size.x);
  corner.y = std::max(corner.y, size.y);
  Vector3 upperLeft = myMenuContent->rect->WorldCorners()[1];
  myMenuContent->SetPosition(myMenuContent->Position() + Canvas::FromScreen(corner) - upperLeft);
  IsShowFrame = true;  // The release of the press that has opened the menu doesn't close it.
  Input::OnMouseUp.Add(this, &PopMenu::Close);
}

void PopMenu::Close() {
  bool hasJustOpened = std::exchange(IsShowFrame, false);
  if (!hasJustOpened) Hide();
}

void PopMenu::Hide() {
  Cookie = 0;  // The menu is about no player or thing any more.
  myMenuContent->SetActive(false);
  Input::OnMouseUp.Remove(this, &PopMenu::Close);
}
