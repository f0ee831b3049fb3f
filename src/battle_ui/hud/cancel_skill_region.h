#pragma once
// A place that is shown while the player holds the button of a skill. If he lets go there, the press is cancelled.

#include "core/containers.h"
#include "core/event.h"
#include "engine/node.h"

struct PointerEvent;

class CancelSkillRegion : public Component {
 public:
  Event<bool> OnSkillCancelStateChanged;  // whether the finger is within the region now
  bool Canceled() const { return myInRegion; }
  // Several buttons share the region, each under a finger of its own. False for a press that another finger would
  // cancel.
  bool Cancels(const PointerEvent& press) const;
  // Both offer the region to a press, which can be cancelled there until it ends. ShowDelay shows it a moment later, so
  // that it doesn't flash up at each tap.
  void ShowDelay(const PointerEvent& press);
  void Show(const PointerEvent& press);
  // Called by the button that is held.
  void OnDrag(PointerEvent& event);
  void OnPointerUp(PointerEvent& event);
  virtual bool IsInRegion(Vector2 localPos) const;  // a circle around its own node
  COMPONENT(CancelSkillRegion, Component, myContent, myRegionRadius, myShowDelay, myEffect)

 private:
  Routine DelayShow();
  void SetInRegion(bool inRegion);
  Weak<Node> myContent, myEffect;
  float myRegionRadius = 0, myShowDelay = 0.2f;
  bool myInRegion = false;
  int myFingerInside = 0;      // which finger is within the region, while one is
  Set<int> myFingers = Empty;  // those whose presses can be cancelled now
  RoutineSlot myShow;
};

// The region is all that lies on one side of an upright line.
class CancelSkillRegionRect : public CancelSkillRegion {
 public:
  bool IsInRegion(Vector2 localPos) const override;
  COMPONENT(CancelSkillRegionRect, CancelSkillRegion, myLeft, myOffset)

 private:
  bool myLeft = false;  // the region lies left of the line, not right of it
  float myOffset = 0;   // from the node to the line, in units of the screen
};
