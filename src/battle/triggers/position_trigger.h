#pragma once

#include "battle/triggers/base_trigger.h"
#include "core/callback.h"

// The base of kinds that put the effect somewhere. The other triggers of its node can wait until it has its place:
//
//   PositionTrigger::WhenPlaced(this, &AttachObjectTrigger::CreateObject);
class PositionTrigger : public BaseTrigger {
 public:
  MulAction<> OnPositionSet;
  bool myPositionSet = false;
  virtual void UpdatePos(Vector3 /*pos*/) {}  // called when a running effect must go somewhere else

  // Calls the operation as soon as the trigger's node has its place: at once if it has one already, or if nobody places
  // it.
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
  void FirePositionSet();  // The node has its place now: the triggers that wait for that go on.
  void OnTriggerReset() override;
};
