#include "ui/dialogs/mini_dialog.h"

REGISTER_COMPONENT(MiniDialog)

void MiniDialog::HandleOnYesClick() { Answer(/*yes=*/true); }
void MiniDialog::HandleOnNoClick() { Answer(/*yes=*/false); }

void MiniDialog::Created() {
  SetInstance();
  myYesBtn->OnClick.Add(this, &MiniDialog::HandleOnYesClick);
  myNoBtn->OnClick.Add(this, &MiniDialog::HandleOnNoClick);
}

void MiniDialog::Show(std::string_view content, Callback<void(bool yes)> callback, float time) {
  myText->text = content;
  myCallback = std::move(callback);
  myTime = time;
  Open();
}

void MiniDialog::Open() {
  ++myShowCount;  // By this number, Answer sees that its callback has asked a new question.
  myAppearTime = FrameTime::realNow;
  myContent->SetActive(true);
  myAnimator->Play("appear");
  Run(myCoro, DelayClose());  // The wait for the end of the last question is over.
}

void MiniDialog::Close() { Run(myCoro, Disappear()); }

void MiniDialog::Answer(bool yes) {
  // The question comes over all windows by itself. At first a tap may be meant for what lies below, as the cross that
  // closes a window.
  constexpr double kTimeToNotice = 0.7;  // seconds
  if (FrameTime::realNow - myAppearTime < kTimeToNotice) return;

  // The answer may lead to the next question, which then stays.
  int shown = myShowCount;
  auto callback = std::exchange(myCallback, {});
  Guard([&] { callback(yes); });
  if (myShowCount == shown) Close();
}

Routine MiniDialog::DelayClose() {
  co_await Seconds(myTime > 0 ? myTime : myShowTime);
  co_await Disappear();
}

Routine MiniDialog::Disappear() {
  myAnimator->Play("disappear");
  co_await Until([this] { return myAnimator->CurrentState().IsOver(); });
  myContent->SetActive(false);
}
