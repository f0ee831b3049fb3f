#pragma once
// What shows a scene: cameras, and the light of its sun.
//
//   {"name": "Eye", "tag": "MainCamera", "position": [0, 9, -12], "Camera": {"fieldOfView": 40, "depth": 2}}
//
// Each frame all active cameras draw what they see. The one that Canvas::camera names draws the user interface
// as well: it looks at the world of canvases, and what it sees on nodes there is drawn over canvases of the same
// order. Without it the user interface comes after all cameras.

#include "core/containers.h"
#include "core/event.h"
#include "engine/draw/camera_view.h"
#include "engine/node.h"

class Camera : public Component, public CameraLens {
 public:
  float depth = 0;      // higher ones draw over lower ones
  List<Text> layers;    // names of those that it sees; absent, it sees all
  MulAction<> OnDrawn;  // each frame, when its picture is there

  static Weak<Camera> Main();  // the active one tagged "MainCamera", which the player looks through
  CameraView View() const;
  static void DrawAll();
  void Enabled() override;
  void Disabled() override;
  COMPONENT(Camera, Component, fieldOfView, orthographic, orthographicSize, near, far, clear, background, depth, layers)

 private:
  void Draw(bool hidden);
};

// Shines along its node's forward axis. A camera takes the first active one for its layers.
class Light : public Component {
 public:
  Color color{0.75f, 0.73f, 0.68f, 1};
  float intensity = 1;
  Color ambient{0.47f, 0.46f, 0.55f, 1};  // reaches everything
  bool shadows = true;
  int32_t shadowSize = 0;  // how fine they are, in pixels; 0: it casts none
  float shadowStrength = 1;
  float haze = 0;     // how much of the camera's background lies over what is far away
  List<Text> layers;  // names of those that it is for; absent, it is for all

  static Weak<Light> Main();
  void Enabled() override;
  void Disabled() override;
  COMPONENT(Light, Component, color, intensity, ambient, shadows, shadowSize, shadowStrength, haze, layers)
};
