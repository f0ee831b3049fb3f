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
  // Call it before the window opens for a new question. If somebody waits for the end of the one that it still asks,
  // such as a `myCancelCallback` that leaves the match, that one stays open below the new one.
  static void KeepAwaitedQuestion(std::string_view window, std::string_view newQuestion);
  // Begins a new question. One that is still open in this window is dropped, and none of its actions runs. But when the
  // same is asked again, whoever waits for its end still waits, unless there is a new action for that.
  void SetActions(Action callback, Action cancelCallback = {});
  // What buttons do. An action may open this same dialog with another question, which then stays open.
  void RunAndClose(Action action);
  void CloseAndRun(Action action);

  static void SetText(const Weak<Label>& label, std::string_view text);  // passes over a missing label

  Text myQuestion;  // to be set by dialogs that call KeepAwaitedQuestion
  Action myCallback, myCancelCallback;

 private:
  void Close();
  bool IsAwaited() const { return !myCallbackExecuted && myCancelCallback; }
  bool myCallbackExecuted = true;  // the present question is answered
};
