#pragma once
// A user interface on the screen: everything below its node, laid out for a screen of 1280 x 720 units.
// On wider or higher ones the canvas grows, so that nothing is stretched. The middle of the screen is the
// origin of the world for canvases; see FromScreen.

#include "core/containers.h"
#include "engine/ui/layout_groups.h"

class Camera;

struct PaintState {
  Color tint;
  float grey = 0;
  bool interactable = true, touchable = true, clipped = false;
  Rect clip;  // in the world of canvases
  int order = 0;
};

class Canvas : public UIElement {
 public:
  int32_t order = 0;  // higher ones are drawn over lower ones, also when one lies within the other
  Text sortingLayer;
  static constexpr Vector2 kReference{1280, 720};
  static inline Weak<Camera> camera;  // draws them in its turn; see engine/camera.h

  static float PixelsPerUnit();  // pixels a unit
  static Vector2 Size();         // of the screen in units
  static Vector3 FromScreen(Vector2 pixel);
  static Vector2 ToScreen(Vector3 world);
  // What has these orders, on the screen.
  static void Draw(int32_t from = INT32_MIN, int32_t to = INT32_MAX);
  static bool CoversScreen();                        // with something opaque: what lies behind it needn't be drawn
  static PaintState PaintStateOf(const Node& node);  // what all above it and itself make of it

  static constexpr LateStep kLateStep = LateStep::Layout;
  void Created() override;
  void Enabled() override;
  void Disabled() override;
  void LateFrame() override;
  void ChangePaintState(PaintState& state) const override;
  COMPONENT(Canvas, UIElement, order, sortingLayer)

 private:
  friend struct Pointers;
  static Node* NodeUnder(Vector2 pixel);  // the topmost node that catches touches there
  void Fit();
  bool myReady = false;  // has been laid out
};

// Shares its look and its switches with all graphics below it.
class CanvasGroup : public UIElement {
 public:
  float alpha = 1;
  bool interactable = true;    // off: buttons and the like below it don't react
  bool touchable = true;       // off: touches pass through
  bool ignoreParents = false;  // groups further up don't count
  void ChangePaintState(PaintState& state) const override;
  COMPONENT(CanvasGroup, UIElement, alpha, interactable, touchable, ignoreParents)
};

// Shows what lies below it only within its rectangle.
class Mask : public UIElement {
 public:
  Padding margin;  // above 0 hides more
  void ChangePaintState(PaintState& state) const override;
  COMPONENT(Mask, UIElement, margin)
};
