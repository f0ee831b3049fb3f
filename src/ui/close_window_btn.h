#pragma once
#include "engine/component.h"
#include "engine/ui/pointer.h"

// On a button or anything else that can be touched: closes the top window.
class CloseWindowBtn : public Component, public IClickHandler {
 public:
  void OnPointerClick(PointerEvent& event) override;
  COMPONENT(CloseWindowBtn, Component)
};
