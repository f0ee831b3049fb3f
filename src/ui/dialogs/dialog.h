#pragma once
#include "core/callback.h"
#include "engine/ui/buttons.h"

// The base of windows that ask or tell the player something. Each question runs at most one action: that of the button
// that the player presses, or `myCancelCallback` when the window closes in another way.
class Dialog : public Component {
 public:
  using Action = Callback<void()>;
  void OnClose();
  MESSAGES(OnClose)
  COMPONENT(Dialog, Component)

 protected:
  // Begins a new question. One that is still open is dropped, and none of its actions runs.
  void SetActions(Action callback, Action cancelCallback = {});
  // What buttons do. An action may open this same dialog with another question, which then stays open.
  void RunAndClose(Action action);
  void CloseAndRun(Action action);

  static void SetText(const Weak<Label>& label, std::string_view text);  // passes over a missing label

  Action myCallback, myCancelCallback;

 private:
  void Close();
  bool myCallbackExecuted = true;  // the present question is answered
};
