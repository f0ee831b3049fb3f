#include "ui/delay_dialog.h"

#include "core/language_manager.h"
#include "engine/frame_time.h"
#include "engine/ui/selectable.h"
#include "ui/window_manager.h"

REGISTER_COMPONENT(DelayDialog)

void DelayDialog::Show(Callback<void()> action, Callback<void()> cancelAction, std::optional<Color> color,
                       std::string_view wndName) {
  WindowManager::Open<DelayDialog>(wndName.empty() ? WindowName::DELAY_DIALOG : wndName)
      ->Init(std::move(action), std::move(cancelAction), color);
}

void DelayDialog::Created() {
  myCancelBtn->OnClick.Add(this, &DelayDialog::Cancel);
  auto* label = myCancelBtn->node->Get<Label>();
  if (label && label->text.empty()) label->text = LanguageManager::GetText("cancel");
}

void DelayDialog::Init(Callback<void()> callback, Callback<void()> cancelCallback, std::optional<Color> color) {
  myCallback = std::move(callback);
  myCancelCallback = std::move(cancelCallback);
  if (color)
    for (auto& one : myColorObjs) one->color = *color;
  StopRoutines();
  Run(Drive());
}

Routine DelayDialog::Drive() {
  for (float elapsed = 0; elapsed < myMakeTime; elapsed += FrameTime::delta) {
    mySlider->SetValue(mySlider->Min() + (mySlider->Max() - mySlider->Min()) * elapsed / myMakeTime);
    co_await NextFrame();
  }
  mySlider->SetValue(mySlider->Max());
  End(myCallback);
}

// The window closes first: what the action opens then lies on top, and it may show this dialog again.
void DelayDialog::End(const Callback<void()>& action) {
  auto run = action;
  WindowManager::Instance()->Close(*node);
  run();
}
