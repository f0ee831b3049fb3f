#include "engine/ui/slider.h"

#include <algorithm>
#include <cmath>

#include "engine/register_component.h"
#include "engine/ui/node_rect.h"

REGISTER_COMPONENT(Slider)

bool Slider::IsVertical() const {
  return direction == SliderDirection::BottomToTop || direction == SliderDirection::TopToBottom;
}
bool Slider::IsReversed() const {
  return direction == SliderDirection::RightToLeft || direction == SliderDirection::TopToBottom;
}

float Slider::Ratio() const { return max > min ? (value - min) / (max - min) : 0; }

void Slider::Created() { UpdateLook(); }

void Slider::SetValue(float wanted) {
  if (std::isnan(wanted)) return;
  wanted = std::clamp(wanted, min, std::max(min, max));  // A range whose end lies before its start has only `min`.
  if (wholeNumbers) wanted = std::round(wanted);
  if (wanted == value) return;
  value = wanted;
  UpdateLook();
  OnValueChanged(value);
}

void Slider::SetRange(float newMin, float newMax) {
  min = newMin;
  max = newMax;
  SetValue(value);  // brings it into the new range
  UpdateLook();     // also when the value is still the same
}

void Slider::UpdateLook() {
  bool isVertical = IsVertical(), isReversed = IsReversed();
  float ratio = Ratio();
  float position = isReversed ? 1 - ratio : ratio;  // counted from the left or from below
  auto setAnchors = [&](Node& part, float from, float to) {
    auto data = part.rect->Get();
    int axis = isVertical ? 1 : 0;
    data.anchorMin[axis] = from;
    data.anchorMax[axis] = to;
    part.rect->Set(data);
  };
  if (myFill && myFill->rect) {
    // Some pictures can show a part of themselves: those in the mode Filled, and boxes of the theme from the left. All
    // others are made shorter, and so are all those of a reversed slider.
    auto picture = myFill->Get<Picture>();
    bool canShowPart = picture && (picture->mode == PictureMode::Filled || (!picture->sprite && !isVertical));
    if (isReversed)
      setAnchors(*myFill, position, /*to=*/1);
    else if (canShowPart)
      picture->fillAmount = ratio;
    else
      setAnchors(*myFill, /*from=*/0, position);
  }
  if (myHandle && myHandle->rect) setAnchors(*myHandle, position, position);
}

void Slider::OnPointerDown(PointerEvent& event) {
  Selectable::OnPointerDown(event);
  OnDrag(event);
}

void Slider::OnDrag(PointerEvent& event) {
  if (!IsPressed()) return;
  // The handle moves within the rectangle of its parent.
  auto& track = myHandle && myHandle->Parent()->rect ? *myHandle->Parent()->rect : *node->rect;
  Rect area = track.Area();
  int axis = IsVertical() ? 1 : 0;
  float length = area.Size()[axis];
  if (length <= 0) return;
  float ratio = std::clamp((track.ScreenToLocal(event.position)[axis] - area.Min()[axis]) / length, 0.f, 1.f);
  if (IsReversed()) ratio = 1 - ratio;
  SetValue(min + (max - min) * ratio);
}
