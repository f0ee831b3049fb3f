#pragma once
#include "core/event.h"
#include "engine/ui/scroll_view.h"

// A scroll view whose content is zoomed by two fingers or the wheel, around the place between the fingers.
class PinchableScrollRect : public ScrollView {
 public:
  MulAction<float> OnPinch;  // the content's new scale
  float _minZoom = 0.1f, _maxZoom = 10;
  float CurrentZoom() const { return _currentZoom; }
  void SetCurrentZoom(float zoom) { _currentZoom = zoom; }  // the content reaches it within some frames

  void EachFrame() override;
  void OnDrag(PointerEvent& event) override;
  void OnScroll(PointerEvent& event) override;
  COMPONENT(PinchableScrollRect, ScrollView, _minZoom, _maxZoom, _zoomLerpSpeed, _mouseWheelSensitivity)

 protected:
  void SetContentAnchoredPosition(Vector2 position) override;

 private:
  void ZoomTo(float zoom);
  void ZoomAround(Vector2 pixel);
  float Distance(Vector2 pos1, Vector2 pos2) const;  // of two pixels, in units of the unscaled content

  float _zoomLerpSpeed = 10, _mouseWheelSensitivity = 1;
  float _currentZoom = 1;
  bool _isPinching = false;
  float _startPinchDist = 1, _startPinchZoom = 1;
};
