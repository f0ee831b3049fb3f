#include "ui/dialog.h"

#include "ui/window_manager.h"

REGISTER_COMPONENT(Dialog)

void Dialog::Ask(Action callback, Action cancelCallback) {
  myCallback = std::move(callback);
  myCancelCallback = std::move(cancelCallback);
  myCallbackExecuted = false;
}

void Dialog::OnClose() {
  if (std::exchange(myCallbackExecuted, true)) return;
  auto action = myCancelCallback;  // it may ask anew
  action();
}

void Dialog::RunAndClose(Action action) {
  myCallbackExecuted = true;
  auto* window = node->Get<PopupWindow>();
  int openings = window->Openings();
  Guard(action);
  if (window->Openings() == openings) WindowManager::Instance()->Close(*node);
}

void Dialog::CloseAndRun(Action action) {
  myCallbackExecuted = true;
  if (auto* manager = WindowManager::Instance()) manager->Close(*node);
  action();
}
