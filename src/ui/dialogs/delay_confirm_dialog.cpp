#include "ui/dialogs/delay_confirm_dialog.h"

#include "core/language_manager.h"
#include "engine/frame_time.h"
#include "ui/ui_utils.h"
#include "ui/windows/window_manager.h"

REGISTER_COMPONENT(DelayConfirmDialog)

void DelayConfirmDialog::ConfirmBtnClickHandler() { CloseAndRun(myCallback); }

Ptr<DelayConfirmDialog> DelayConfirmDialog::Popup(std::string_view text, Action callback, float delaySec) {
  auto dialog = WindowManager::Open<DelayConfirmDialog>();
  if (dialog) dialog->Init(text, std::move(callback), delaySec);
  return dialog;
}

void DelayConfirmDialog::Created() {
  myConfirmBtn->OnClick.Add(this, &DelayConfirmDialog::ConfirmBtnClickHandler);
  myConfirmStr = LanguageManager::GetText("confirm");
}

void DelayConfirmDialog::Init(std::string_view text, Action callback, float delaySec) {
  SetActions(std::move(callback));
  SetText(myContent, text);
  myStart = FrameTime::now;
  myDelay = delaySec;
  Run(myCountdown, DelayEnableBtn());  // in place of the one that Enabled has begun, with the values of the last text
}

// Runs also when the window comes back from below another one. Its count-down was stopped meanwhile.
void DelayConfirmDialog::Enabled() { Run(myCountdown, DelayEnableBtn()); }

Routine DelayConfirmDialog::DelayEnableBtn() {
  UIUtils::EnableButton(*myConfirmBtn, false);
  for (;;) {
    double passed = std::floor(FrameTime::now - myStart);  // whole seconds
    double left = myDelay - passed;
    if (left <= 0) break;
    myConfirmText->text = Format("{0}({1})", myConfirmStr, std::lround(left));
    co_await Seconds(myStart + passed + 1 - FrameTime::now);  // until the next whole second
  }
  UIUtils::EnableButton(*myConfirmBtn, true);
  myConfirmText->text = myConfirmStr;
}
