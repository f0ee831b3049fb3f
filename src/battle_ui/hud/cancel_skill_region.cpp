/*
 * Keeps the set of fingers whose presses can be cancelled, and which one is within the region.
 * ShowDelay or Show adds a finger, OnDrag tests its position, and OnPointerUp removes it.
 */
#include "battle_ui/hud/cancel_skill_region.h"

REGISTER_COMPONENT(CancelSkillRegion)
REGISTER_COMPONENT(CancelSkillRegionRect)

void CancelSkillRegion::ShowDelay(const PointerEvent& press) {
  if (!IsActive()) return;  // No routine can wait on a hidden node.
  myFingers.Add(press.finger);
  Run(myShow, DelayShow());
}

Routine CancelSkillRegion::DelayShow() {
  co_await Seconds(myShowDelay);
  myContent->SetActive(true);
}

void CancelSkillRegion::Show(const PointerEvent& press) {
  myFingers.Add(press.finger);
  myShow.Stop();
  myContent->SetActive(true);
}

bool CancelSkillRegion::Cancels(const PointerEvent& press) const {
  return !myInRegion || press.finger == myFingerInside;
}

void CancelSkillRegion::OnDrag(PointerEvent& event) {
  bool isOffered = myFingers.contains(event.finger) && myContent->IsActiveSelf();
  if (!isOffered || !Cancels(event)) return;  // not shown yet, or another finger is within the region
  // Noted even if the finger turns out to be outside, as Cancels compares it only while myInRegion
  // is true.
  myFingerInside = event.finger;
  SetInRegion(IsInRegion(node->rect->ScreenToLocal(event.position)));
}

// This resets Canceled, so a button must ask before it passes the release on.
void CancelSkillRegion::OnPointerUp(PointerEvent& event) {
  myFingers.erase(event.finger);
  if (event.finger == myFingerInside || myFingers.empty()) SetInRegion(false);
  if (!myFingers.empty()) return;  // Another press can still be cancelled.
  // Else a tap shorter than myShowDelay would show the region after its release.
  myShow.Stop();
  myContent->SetActive(false);
}

void CancelSkillRegion::SetInRegion(bool inRegion) {
  if (myInRegion == inRegion) return;
  myInRegion = inRegion;
  if (myEffect) myEffect->SetActive(inRegion);
  OnSkillCancelStateChanged(inRegion);
}

bool CancelSkillRegion::IsInRegion(Vector2 localPos) const { return localPos.Length() < myRegionRadius; }

// With myOffset 100, x = 100 counts as right of the line.
bool CancelSkillRegionRect::IsInRegion(Vector2 localPos) const { return myLeft == (localPos.x < myOffset); }
