#pragma once
// A user interface on the screen: everything below its node, laid out for a screen of 1280 x 720 units.
// On wider or higher ones the canvas grows, so that nothing is stretched. The middle of the screen is the
// origin of the world of canvases: a space of its own, in which all canvases lie.

#include "core/containers.h"
#include "engine/ui/layout_groups.h"

class Camera;

// What the canvases, groups and masks above a node make of it.
struct PaintState {
  Color tint;      // multiplied with all its colours
  float grey = 0;  // 1 takes all colour away
  bool interactable = true, touchable = true, clipped = false;
  Rect clip;      // If it is clipped, only what lies in here is seen. In the world of canvases.
  int order = 0;  // that of the nearest canvas
};

class Canvas : public UIElement {
 public:
  int32_t order = 0;  // higher ones are drawn over lower ones, also when one lies within the other
  Text sortingLayer;
  static constexpr Vector2 kReference{1280, 720};
  static inline Weak<Camera> camera;  // draws all canvases in its turn; see engine/camera.h

  static float PixelsPerUnit();
  static Vector2 Size();                     // of the screen, in units
  static Vector3 FromScreen(Vector2 pixel);  // to the world of canvases
  static Vector2 ToScreen(Vector3 world);
  // Draws all that has one of these orders on the screen.
  static void Draw(int32_t from = INT32_MIN, int32_t to = INT32_MAX);
  static bool CoversScreen();  // Whether something opaque fills the screen, so that nothing behind it need be drawn.
  static PaintState PaintStateOf(const Node& node);

  static constexpr LateStep kLateStep = LateStep::Layout;
  void Created() override;
  void Enabled() override;
  void Disabled() override;
  void LateFrame() override;
  void ChangePaintState(PaintState& state) const override;
  COMPONENT(Canvas, UIElement, order, sortingLayer)

 private:
  friend struct Pointers;
  static Node* NodeUnder(Vector2 pixel);  // for Pointers::NodeUnder
  void FitToScreen();
  bool myReady = false;  // It has been laid out, and can be drawn.
};

// Fades and switches all that lies below it.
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
  Padding margin;  // positive: hides as much of the rectangle's edge, too
  void ChangePaintState(PaintState& state) const override;
  COMPONENT(Mask, UIElement, margin)
};
