#include "ui/dialogs/delay_dialog.h"

#include "core/language_manager.h"
#include "engine/frame_time.h"
#include "engine/ui/buttons.h"
#include "ui/dialogs/prompts.h"
#include "ui/windows/window_manager.h"
#include "ui/windows/window_name.h"

REGISTER_COMPONENT(DelayDialog)

void DelayDialog::Cancel() { End(myCancelCallback); }
void DelayDialog::Show(Callback<void()> action, Callback<void()> cancelAction, std::optional<Color> color,
                       std::string_view wndName) {
  WindowManager::Open<DelayDialog>(wndName.empty() ? WindowName::DELAY_DIALOG : wndName)
      ->Init(std::move(action), std::move(cancelAction), color);
}

void DelayDialog::Created() {
  myCancelBtn->OnClick.Add(this, &DelayDialog::Cancel);
  node->Get<PopupWindow>()->OnEscapeClickEvent.Add(this, [this](PopupWindow&) { Cancel(); });
  auto label = myCancelBtn->node->Get<Label>();
  if (label && label->text.empty()) label->text = LanguageManager::GetText("cancel");  // The template gives no text.
}

void DelayDialog::Init(Callback<void()> callback, Callback<void()> cancelCallback, std::optional<Color> color) {
  myCallback = std::move(callback);
  myCancelCallback = std::move(cancelCallback);
  if (color) {
    for (auto& picture : myColorObjs) picture->color = *color;
  }
  myElapsed = 0;
  myWaits = true;
  mySlider->SetValue(mySlider->Min());
}

void DelayDialog::EachFrame() {
  if (!myWaits) return;
  myElapsed += FrameTime::delta;
  float done = std::min(myElapsed / myMakeTime, 1.f);
  mySlider->SetValue(mySlider->Min() + (mySlider->Max() - mySlider->Min()) * done);
  if (myElapsed >= myMakeTime) End(myCallback);
}

// The window closes first: what the action opens then lies on top, and it may show this dialog again.
void DelayDialog::End(const Callback<void()>& action) {
  auto run = action;  // a copy: `action` is a member, which a new question replaces
  myWaits = false;
  Prompts::CloseWindowOf(*this);
  run();
}
