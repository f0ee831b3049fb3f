#pragma once
// A value that is chosen by dragging a handle, or only shown, as a progress bar does.

#include "engine/ui/buttons.h"

ENUM(SliderDirection, LeftToRight, RightToLeft, BottomToTop, TopToBottom)

class Slider : public Selectable, public IDragHandler {
 public:
  MulAction<float> OnValueChanged;
  float Min() const { return min; }
  float Max() const { return max; }
  float Value() const { return value; }
  float Ratio() const;          // 0 at the least value, 1 at the largest
  void SetValue(float wanted);  // is brought into the range
  void SetRange(float newMin, float newMax);

  void Created() override;
  void OnPointerDown(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  COMPONENT(Slider, Selectable, min, max, value, wholeNumbers, direction, Optional, myFill, myHandle)

 private:
  bool IsVertical() const;
  bool IsReversed() const;  // from right to left, or from the top down
  void UpdateLook();
  float min = 0, max = 1, value = 0;
  bool wholeNumbers = false;
  SliderDirection direction = SliderDirection::LeftToRight;
  Weak<Node> myFill, myHandle;
};
