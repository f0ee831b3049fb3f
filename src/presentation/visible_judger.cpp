/*
 * Reads the renderer's state once at creation, then follows it through OnSeen.
 */
#include "presentation/visible_judger.h"

#include "engine/register_component.h"

REGISTER_COMPONENT(VisibleJudger)

void VisibleJudger::Created() {
  Ptr<Renderer> renderer = node->Get<Renderer>();
  myVisible = renderer->IsSeen();
  renderer->OnSeen.Add(this, &VisibleJudger::SetVisible);
}

void VisibleJudger::SetVisible(bool visible) {
  // Stored before the call, so listeners find myVisible already updated.
  myVisible = visible;
  OnVisible(visible);
}
