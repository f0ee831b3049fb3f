#pragma once
#include "engine/ui/canvas.h"

// Takes the colours out of everything at and below its node.
class GrayUI : public UIElement {
 public:
  bool Gray() const { return myGray; }
  void SetGray(bool value) { myGray = value; }
  void ChangePaintState(PaintState& state) const override;
  COMPONENT(GrayUI, UIElement)

 private:
  bool myGray = false;
};
