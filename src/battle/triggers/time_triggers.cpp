/*
 * Adds up a run's time from frames and fast-forwards, and compares it with a limit set once at the
 * start.
 */
#include "battle/triggers/time_triggers.h"

#include "engine/register_component.h"
#include "model/moving_entities.h"

REGISTER_COMPONENT(TimeScaleTrigger)
REGISTER_COMPONENT(TimeToLiveTrigger)

float TimeScaleTrigger::GetTimeScale() const { return ParentSkillEntity() ? ParentSkillEntity()->ChargeTimeScale : 1; }

// Only moves the clock on; the next EachFrame acts on it.
void TimeToLiveTrigger::OnTriggerFastForward(float time) { run.elapsed += SpeedScale() * time; }

void TimeToLiveTrigger::OnTriggerStart() {
  run.liveTime = myTime * (ParentSkillEntity() ? ParentSkillEntity()->DurationScale : 1);
}

// Ends the effect when its time is over, and tells the other triggers myFadeoutTime seconds before.
void TimeToLiveTrigger::EachFrame() {
  if (run.over) return;
  run.elapsed += run.realTime ? FrameTime::realDelta : DeltaTime();
  // Tested first, so a jump past both limits, or a myFadeoutTime of 0, sends no "OnFadeOut". With
  // liveTime 3 and myFadeoutTime 0.5 it goes out at 2.5.
  if (run.elapsed >= run.liveTime) {
    run.over = true;
    EndAndDestroy();
  } else if (run.elapsed >= run.liveTime - myFadeoutTime && !run.fadeout) {
    run.fadeout = true;
    node->Send("OnFadeOut", myFadeoutTime);
  }
}
