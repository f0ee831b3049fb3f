#pragma once
// The kinds that others beside them or outside of the effect look for.

#include "battle/triggers/base_trigger.h"
#include "core/callback.h"

// Puts the effect somewhere, and tells those of its node that wait for that.
class PositionTrigger : public BaseTrigger {
 public:
  MulAction<> OnPositionSet;
  bool myPositionSet = false;
  virtual void UpdatePos(Vector3 /*pos*/) {}  // called when a running effect must go somewhere else

  // Calls the operation when the trigger's node has its place: at once when it has, or when nobody places it.
  template <class T>
  static void WhenPlaced(T* trigger, void (T::*operation)()) {
    auto position = trigger->node->template Get<PositionTrigger>();
    if (!position || position->myPositionSet) return (trigger->*operation)();
    position->OnPositionSet.Add(trigger, [=] {
      if (trigger->IsRunning()) (trigger->*operation)();
    });
  }
  COMPONENT(PositionTrigger, BaseTrigger)

 protected:
  void FirePositionSet();
  void OnTriggerReset() override;
};

// Others of its node scale their times by the charge of the skill.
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

// A part of an attached object that wants to know whose effect it is.
struct ISourceSetter {
  virtual void SetSource(Weak<Node> source) = 0;
};
// The root of an attached object or of an aim indicator that runs at the pace of a charge.
struct ITimeScaleObject {
  virtual void SetTimeScale(float scale) = 0;
};
