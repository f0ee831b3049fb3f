#pragma once
// Offered while a button is held: who lets go within it cancels.

#include "core/event.h"
#include "engine/node.h"

struct PointerEvent;

class CancelSkillRegion : public Component {
 public:
  Event<bool> OnSkillCancelStateChanged;  // whether the finger is within it now
  bool Canceled() const { return myInRegion; }
  void ShowDelay();
  void Show();
  void OnDrag(PointerEvent& event);  // the held button hands these on
  void OnPointerUp(PointerEvent& event);
  virtual bool IsInRegion(Vector2 localPos) const;
  COMPONENT(CancelSkillRegion, Component, myContent, myRegionRadius, myShowDelay, myEffect)

 private:
  Routine DelayShow();
  void SetInRegion(bool inRegion);
  Weak<Node> myContent, myEffect;
  float myRegionRadius = 0, myShowDelay = 0.2f;
  bool myInRegion = false;
  RoutineSlot myShow;
};

// All that lies on one side of an upright line.
class CancelSkillRegionRect : public CancelSkillRegion {
 public:
  bool IsInRegion(Vector2 localPos) const override;
  COMPONENT(CancelSkillRegionRect, CancelSkillRegion, myLeft, myOffset)

 private:
  bool myLeft = false;
  float myOffset = 0;
};
