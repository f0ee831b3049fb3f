#pragma once
// How long an effect lasts, and how a charge of its skill stretches its times.

#include "battle/triggers/base_trigger.h"

// Other triggers beside it scale their times by how long the skill has been charged (TriggerHelper::GetTimeScale).
class TimeScaleTrigger : public BaseTrigger {
 public:
  bool UseSkillChargeTimeScale = false;
  float GetTimeScale() const;
  COMPONENT(TimeScaleTrigger, BaseTrigger, UseSkillChargeTimeScale)
};

// Ends the effect after a time, and sends "OnFadeOut" shortly before.
class TimeToLiveTrigger : public BaseTrigger {
 public:
  float myTime = 1, myFadeoutTime = 0;
  void UseRealTime() { run.realTime = true; }  // for this run the time is that of the real-time clock
  void OnTriggerFastForward(float time) override;
  void EachFrame() override;
  COMPONENT(TimeToLiveTrigger, BaseTrigger, myTime, myFadeoutTime)

 private:
  void OnTriggerStart() override;
  void OnTriggerReset() override { run = {}; }
  struct {
    float elapsed = 0, liveTime = 0;
    bool fadeout = false, over = false, realTime = false;
  } run;
};

// The root of an attached object or of an aim indicator that runs at the pace of a charge.
struct ITimeScaleObject {
  virtual void SetTimeScale(float scale) = 0;
};
