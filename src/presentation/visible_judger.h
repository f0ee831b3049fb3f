#pragma once
// Whether something is seen: its effects and sounds may rest while it isn't.

#include "engine/renderer.h"

// Beside a renderer: whether any camera sees it.
class VisibleJudger : public Component {
 public:
  bool myVisible = false;
  MulAction<bool> OnVisible;  // at each change
  void Created() override;
  COMPONENT(VisibleJudger, Component)

 private:
  void SetVisible(bool visible);
};
