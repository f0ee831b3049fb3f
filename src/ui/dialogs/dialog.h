#pragma once
#include "core/callback.h"
#include "engine/ui/buttons.h"

// The base of windows that ask or tell the player something. Each time one is filled it runs at most one
// of its actions: that of the button that was pressed, or `myCancelCallback` when it closes in another way.
class Dialog : public Component {
 public:
  using Action = Callback<void()>;
  void OnClose();
  MESSAGES(OnClose)
  COMPONENT(Dialog, Component)

 protected:
  // What was asked before is dropped without an answer.
  void SetActions(Action callback, Action cancelCallback = {});
  // For the buttons. An action may open the same dialog with another question, which then stays.
  void RunAndClose(Action action);
  void CloseAndRun(Action action);

  // Parts that a template may leave out.
  static void SetText(const Weak<Label>& label, std::string_view text);
  template <class T>
  void Bind(const Weak<Button>& button, void (T::*handler)()) {
    if (button) button->OnClick.Add(static_cast<T*>(this), handler);
  }

  Action myCallback, myCancelCallback;

 private:
  void Close();
  bool myCallbackExecuted = true;
};
