#pragma once
// Fields in which the player chooses or writes something: drop-downs, input fields and menus.

#include "core/callback.h"
#include "core/event.h"
#include "engine/ui/buttons.h"
#include "engine/ui/drop_down.h"
#include "engine/ui/input_field.h"
#include "ui/lists/item_pool.h"

// A drop-down that tells when its list opens and closes.
class IDropDown : public DropDown {
 public:
  MulAction<> OnClick, OnSelected;
  void FireClick();
  void FireSelect();
  COMPONENT(IDropDown, DropDown)

 protected:
  Node* CreateDropdownList(Node& shape) override;
  void DestroyDropdownList(Node& list) override;
};

// Shows a node, such as a hint, while an input field is empty.
class InputFieldExt : public Component {
 public:
  void Created() override;
  COMPONENT(InputFieldExt, Component, myPlaceHolder, myInputField)

 private:
  void Show(const Text& text);
  Weak<Node> myPlaceHolder;
  Weak<InputField> myInputField;
};

class PopMenuItem : public Component {
 public:
  void Init(const Text& menuName, Callback<void()> onClick);
  COMPONENT(PopMenuItem, Component, myBtn, myBtnText)

 private:
  Weak<Button> myBtn;
  Weak<Label> myBtnText;
};
using PopMenuItemPool = ItemPool<PopMenuItem>;

// A menu at the pointer, closed by the next release anywhere:
//
//   menu.Clear();
//   menu.AddMenu(LanguageManager::GetText("kick_out"), [=] { KickOut(id); });
//   menu.Cookie = id;
//   menu.Show();
class PopMenu : public Component {
 public:
  int32_t Cookie = 0;  // the id of the player or thing that the open menu is about
  void AddMenu(const Text& menuName, Callback<void()> onClick);
  void Clear();
  void Show();
  void Hide();
  void Close();  // called at each release of the pointer; hides the menu, but for the release that has opened it
  COMPONENT(PopMenu, Component, myMenuItemPool, myMenuContent)

 private:
  PopMenuItemPool myMenuItemPool;
  Weak<Node> myMenuContent;
  bool IsShowFrame = false;  // the press that has opened the menu isn't released yet
};
