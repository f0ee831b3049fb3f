#pragma once
#include "engine/ui/scroll_view.h"

// A vertical list that first grows with an upward drag, then scrolls, and shrinks again on the way back.
class ExtendableHeightScrollRect : public ScrollView {
 public:
  void ResetHeight();  // with the top in view
  void Started() override;
  void OnDrag(PointerEvent& event) override;
  COMPONENT(ExtendableHeightScrollRect, ScrollView, myExtendHeight)

 protected:
  void SetContentAnchoredPosition(Vector2 position) override;

 private:
  float myExtendHeight = 0;   // by how much it can grow
  float myDefaultHeight = 0;  // that of its template
};
