#include "ui/dialogs/dialog.h"

#include "ui/windows/window_manager.h"

REGISTER_COMPONENT(Dialog)

void Dialog::SetText(const Weak<Label>& label, std::string_view text) {
  if (label) label->text = text;
}

// After LeaveOpen the next dialog of this name is a new window above the open one, which goes on with its own question.
void Dialog::KeepAwaitedQuestion(std::string_view window, std::string_view newQuestion) {
  auto windows = WindowManager::Instance();
  auto* open = windows ? windows->FindOpen(window) : nullptr;
  auto dialog = open ? open->node->Get<Dialog>() : nullptr;
  if (dialog && dialog->IsAwaited() && dialog->myQuestion != newQuestion) windows->LeaveOpen(window);
}

void Dialog::SetActions(Action callback, Action cancelCallback) {
  myCallback = std::move(callback);
  // When the same question is asked again, the caller who asked first may still wait for its end. His action stays
  // unless the new caller has one of his own.
  if (cancelCallback || !IsAwaited()) myCancelCallback = std::move(cancelCallback);
  myCallbackExecuted = false;
}

// The window manager calls this by its name when the window closes. If no button has answered the question, it counts
// as cancelled.
void Dialog::OnClose() {
  if (myCallbackExecuted) return;
  myCallbackExecuted = true;
  auto action = myCancelCallback;  // a copy, as the action may ask another question by this dialog
  action();
}

void Dialog::RunAndClose(Action action) {
  myCallbackExecuted = true;  // so that OnClose doesn't cancel the question
  Guard(action);
  if (myCallbackExecuted) Close();  // else the action has asked a new question by this dialog
}

// For an action that needs the window to be closed before.
void Dialog::CloseAndRun(Action action) {
  myCallbackExecuted = true;  // so that OnClose doesn't cancel the question
  Close();
  action();
}

void Dialog::Close() {
  if (auto windows = WindowManager::Instance()) windows->Close(*node);
}
