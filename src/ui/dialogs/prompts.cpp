#include "ui/dialogs/prompts.h"

#include "ui/windows/window_manager.h"

bool Prompts::Refused(int32_t errCode) {
  if (errCode != 0) BroadcastManager::SystemMsg(LanguageManager::GetErrText(errCode));
  return errCode != 0;
}

void Prompts::Close(const Component& part) {
  WindowManager::Instance()->Close(*part.node->GetAbove<PopupWindow>()->node);
}

Callback<void()> Prompts::Closing(const Component& part) {
  return {&part, [&part] { Close(part); }};
}
