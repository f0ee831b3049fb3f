#include "ui/widgets/countdown_ui.h"

#include "engine/seconds_passed.h"
#include "engine/ui/graphic.h"
#include "ui/effects/effect_lists.h"
#include "ui/effects/widget_sound.h"
#include "ui/parts.h"
#include "ui/texts/time_format_util.h"

REGISTER_COMPONENT(CountdownUI)

void CountdownUI::Test() { StartCountdown(test); }
Text CountdownUI::ConvertTimeString(int32_t time) const { return TimeFormatUtil::Second2String(time, myAutoZero); }
void CountdownUI::Init(int32_t time) { myText->text = ConvertTimeString(time); }

void CountdownUI::StartCountdown(int32_t time) {
  myTime = time;
  StopRoutines();
  if (time >= 0) Run(Count());  // A time below 0 only ends the counting.
}

void CountdownUI::Stop() {
  StopRoutines();
  // `myTime` is the number that would have come next. A count-down that is stopped at 1 is over, so it ends with 0.
  bool shows1 = !myAdd && myLast == 0 && myTime == 0;
  if (shows1) Show(0);
}

void CountdownUI::Show(int32_t time) {
  myText->text = myFormat.empty() ? ConvertTimeString(time) : TimeFormatUtil::Second2String2(time, myFormat);
}

Routine CountdownUI::Count() {
  const int32_t from = myTime;
  for (SecondsPassed passed;; co_await passed.Next()) {  // A frame that is late may skip a second, and its sound.
    int32_t shown = myAdd ? from + passed : std::max(from - passed, myLast);

    Parts::Replay(myCountEffect);
    if (myCountUIEffect) {
      myCountUIEffect->ResetToStart();
      myCountUIEffect->PlayForward();
    }
    for (size_t i = 0; i < std::min(mySoundTimeList.size(), mySoundList.size()); ++i) {
      if (mySoundTimeList[i] != shown) continue;
      if (myCurSound) myCurSound->Stop();
      myCurSound = mySoundList[i];
      myCurSound->Play();
    }

    Show(shown);
    myTime = shown + (myAdd ? 1 : -1);
    if (myTime < myLast) co_return;
  }
}

void CountdownUI::Disabled() {
  if (myCountEffect) myCountEffect->SetActive(false);
  if (myCountUIEffect) myCountUIEffect->Stop();
  if (myCurSound) myCurSound->Stop();
  myCurSound = nullptr;
}
