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
    constexpr float kMinDistance = 1;  // Both fingers can touch the same pixel.
    float distance = std::max(kMinDistance, Distance(touches[0].position, touches[1].position));
    bool hasJustBegun = !_isPinching;
    _isPinching = true;
    if (hasJustBegun) {
      _startPinchDist = distance;
      _startPinchZoom = _currentZoom;
      ZoomAround((touches[0].position + touches[1].position) * 0.5f);  // for as long as the pinch goes on
    }
    ZoomTo(distance / _startPinchDist * _startPinchZoom);
  } else {
    _isPinching = false;
  }

  // The content comes near its new scale a little in each frame.
  float scale = Content()->LocalScale().x;
  constexpr float kNearEnough = 0.001f;
  if (std::abs(scale - _currentZoom) <= kNearEnough) return;
  scale += (_currentZoom - scale) * std::min(1.f, _zoomLerpSpeed * FrameTime::delta);
  Content()->SetLocalScale(scale);
  OnPinch(scale);
}

void PinchableScrollRect::ZoomTo(float zoom) { _currentZoom = std::max(_minZoom, std::min(zoom, _maxZoom)); }

float PinchableScrollRect::Distance(Vector2 pos1, Vector2 pos2) const {
  auto& content = *Content();
  // Times the scale, as the distance would otherwise shrink while the content grows between the fingers.
  return (content.rect->ScreenToLocal(pos1) - content.rect->ScreenToLocal(pos2)).Length() * content.LocalScale().x;
}

// Puts the content's pivot at a pixel of the screen, so that the content grows and shrinks around it. The content
// itself doesn't move.
void PinchableScrollRect::ZoomAround(Vector2 pixel) {
  auto& content = *Content();
  auto& rect = *content.rect;
  Vector2 size = rect.Size();
  Vector2 fromCorner = rect.ScreenToLocal(pixel) - rect.Area().Min();
  Vector2 pivot;
  for (int axis : {0, 1}) {
    // Content that will be smaller than the view when it has reached _currentZoom is zoomed around its middle.
    bool small = size[axis] * _currentZoom < Viewport()->rect->Size()[axis];
    pivot[axis] = small || size[axis] <= 0 ? 0.5f : std::clamp(fromCorner[axis] / size[axis], 0.f, 1.f);
  }
  Vector2 shift = (pivot - rect.Pivot()) * size * content.LocalScale().x;
  Vector3 position = content.LocalPosition();
  rect.SetPivot(pivot);
  content.SetLocalPosition({position.x + shift.x, position.y + shift.y, position.z});
  // The content is seen where it was, but its position is that of the new pivot. A drag must go on from there.
  ShiftDragStart(shift);
}

void PinchableScrollRect::OnScroll(PointerEvent& event) {
  constexpr float kNotch = 0.1f;  // how much larger a notch of the wheel makes the content
  ZoomTo(_currentZoom * (event.scroll.y * kNotch * _mouseWheelSensitivity + 1));
  ZoomAround(event.position);  // after ZoomTo, as it reckons with the new _currentZoom
}

void PinchableScrollRect::OnDrag(PointerEvent& event) {
  if (_isPinching)
    OnBeginDrag(event);  // When one finger is lifted, the other one drags on from where it is then.
  else
    ScrollView::OnDrag(event);
}

// The base moves its content by this function when it is dragged or glides. Two fingers only zoom it.
void PinchableScrollRect::SetContentAnchoredPosition(Vector2 position) {
  if (!_isPinching) ScrollView::SetContentAnchoredPosition(position);
}
