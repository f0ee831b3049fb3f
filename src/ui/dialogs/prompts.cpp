#include "ui/dialogs/prompts.h"

#include "ui/windows/window_manager.h"
#include "ui/windows/window_opening.h"

bool Prompts::ToastError(int32_t errCode) {
  if (errCode != 0) BroadcastManager::SystemMsg(LanguageManager::GetErrText(errCode));
  return errCode != 0;
}

void Prompts::CloseWindowOf(const Component& part) {
  auto window = part.node->GetAbove<PopupWindow>();
  WindowManager::Instance()->Close(window ? *window->node : *part.node);  // Outside of a window nothing is closed.
}

Callback<void()> Prompts::WindowCloser(const Component& part) {
  // It does nothing once `part` is gone, nor once the window has been closed.
  Callback<void()> close{&part, [&part] { CloseWindowOf(part); }};
  return {WindowOpening::UntilClosed(part), close};
}
