#pragma once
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

// Shows something beside an input field while that is empty.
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
  int32_t Cookie = 0;  // whom the open menu is for
  void AddMenu(const Text& menuName, Callback<void()> onClick);
  void Clear();
  void Show();
  void Hide();
  void Close();  // at each release
  COMPONENT(PopMenu, Component, myMenuItemPool, myMenuContent)

 private:
  PopMenuItemPool myMenuItemPool;
  Weak<Node> myMenuContent;
  bool IsShowFrame = false;  // the release that belongs to its opening is still to come
};
