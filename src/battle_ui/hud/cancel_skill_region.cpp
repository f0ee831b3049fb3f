#include "battle_ui/hud/cancel_skill_region.h"

REGISTER_COMPONENT(CancelSkillRegion)
REGISTER_COMPONENT(CancelSkillRegionRect)

void CancelSkillRegion::ShowDelay() {
  if (IsActive()) Run(myShow, DelayShow());
}

Routine CancelSkillRegion::DelayShow() {
  co_await Seconds(myShowDelay);
  myContent->SetActive(true);
}

void CancelSkillRegion::Show() {
  myShow.Stop();
  myContent->SetActive(true);
}

void CancelSkillRegion::OnDrag(PointerEvent& event) {
  if (myContent->IsActiveSelf()) SetInRegion(IsInRegion(node->rect->ScreenToLocal(event.position)));
}

void CancelSkillRegion::OnPointerUp(PointerEvent&) {
  myShow.Stop();
  SetInRegion(false);
  myContent->SetActive(false);
}

void CancelSkillRegion::SetInRegion(bool inRegion) {
  if (myInRegion == inRegion) return;
  myInRegion = inRegion;
  if (myEffect) myEffect->SetActive(inRegion);
  OnSkillCancelStateChanged(inRegion);
}

bool CancelSkillRegion::IsInRegion(Vector2 localPos) const { return localPos.Length() < myRegionRadius; }

bool CancelSkillRegionRect::IsInRegion(Vector2 localPos) const { return myLeft == (localPos.x < myOffset); }
