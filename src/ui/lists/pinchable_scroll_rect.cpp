#include "ui/lists/pinchable_scroll_rect.h"

#include <algorithm>
#include <cmath>

#include "engine/input.h"
#include "engine/register_component.h"
#include "engine/ui/node_rect.h"

REGISTER_COMPONENT(PinchableScrollRect)

void PinchableScrollRect::EachFrame() {
  auto& touches = Input::Touches();
  if (touches.size() == 2) {
    constexpr float kLeast = 1;  // two fingers can be on one place
    float distance = std::max(kLeast, Distance(touches[0].position, touches[1].position));
    bool hasJustBegun = !_isPinching;
    _isPinching = true;
    if (hasJustBegun) {
      _startPinchDist = distance;
      _startPinchZoom = _currentZoom;
      ZoomAround((touches[0].position + touches[1].position) * 0.5f);
    }
    ZoomTo(distance / _startPinchDist * _startPinchZoom);
  } else {
    _isPinching = false;
  }
  float scale = Content()->LocalScale().x;
  if (std::abs(scale - _currentZoom) <= 0.001f) return;
  scale += (_currentZoom - scale) * std::min(1.f, _zoomLerpSpeed * FrameTime::delta);
  Content()->SetLocalScale(scale);
  OnPinch(scale);
}

void PinchableScrollRect::ZoomTo(float zoom) { _currentZoom = std::max(_minZoom, std::min(zoom, _maxZoom)); }

float PinchableScrollRect::Distance(Vector2 pos1, Vector2 pos2) const {
  auto& content = *Content();
  return (content.rect->ScreenToLocal(pos1) - content.rect->ScreenToLocal(pos2)).Length() * content.LocalScale().x;
}

// Moves the content's pivot to that place of the screen, and the content not at all.
void PinchableScrollRect::ZoomAround(Vector2 pixel) {
  auto& content = *Content();
  auto& rect = *content.rect;
  Vector2 size = rect.Size(), old = rect.Pivot(), place = rect.ScreenToLocal(pixel) - rect.Area().Min(), pivot;
  for (int axis : {0, 1}) {
    // Content that is smaller than the view is zoomed around its middle.
    bool small = size[axis] * _currentZoom < Viewport()->rect->Size()[axis];
    pivot[axis] = small || size[axis] <= 0 ? 0.5f : std::clamp(place[axis] / size[axis], 0.f, 1.f);
  }
  Vector2 shift = (pivot - old) * size * content.LocalScale().x;
  Vector3 at = content.LocalPosition();
  rect.SetPivot(pivot);
  content.SetLocalPosition({at.x + shift.x, at.y + shift.y, at.z});
  ShiftDragStart(shift);
}

void PinchableScrollRect::OnScroll(PointerEvent& event) {
  constexpr float kNotch = 0.1f;  // how much larger a notch of the wheel makes the content
  ZoomTo(_currentZoom * (event.scroll.y * kNotch * _mouseWheelSensitivity + 1));
  ZoomAround(event.position);
}

void PinchableScrollRect::OnDrag(PointerEvent& event) {
  if (_isPinching)
    OnBeginDrag(event);  // a finger that stays drags on from where it is then
  else
    ScrollView::OnDrag(event);
}

void PinchableScrollRect::SetContentAnchoredPosition(Vector2 position) {
  if (!_isPinching) ScrollView::SetContentAnchoredPosition(position);
}
