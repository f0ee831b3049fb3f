#pragma once
// What shows a scene: cameras, and the light of its sun.
//
//   {"name": "Eye", "tag": "MainCamera", "position": [0, 9, -12], "Camera": {"fieldOfView": 40, "depth": 2}}
//
// Each frame all active cameras draw what they see. The one that Canvas::camera names draws the user interface
// as well: it looks at the world of canvases, and what it sees on nodes there is drawn over canvases of the same
// order. Without it the user interface comes after all cameras.

#include "core/containers.h"
#include "engine/draw/camera_view.h"
#include "engine/node.h"

struct Lighting;

class Camera : public Component, public CameraLens {
 public:
  float depth = 0;    // higher ones draw over lower ones
  List<Text> layers;  // names of those that it sees; absent, it sees all

  static Weak<Camera> Main();  // the active one tagged "MainCamera", which the player looks through
  CameraView View() const;
  static void DrawAll();
  void Enabled() override;
  void Disabled() override;
  COMPONENT(Camera, Component, fieldOfView, orthographic, orthographicSize, near, far, clear, background, depth, layers)

 private:
  void Draw(const Lighting& light) const;
};

// Shines along its node's forward axis. Of several active ones the first counts.
class Light : public Component {
 public:
  Color color{0.75f, 0.73f, 0.68f, 1};
  float intensity = 1;
  Color ambient{0.45f, 0.48f, 0.55f, 1};  // reaches everything
  int32_t shadowSize = 0;                 // how fine its shadows are, in pixels; 0: it casts none
  float shadowStrength = 1;

  static Weak<Light> Main();
  void Enabled() override;
  void Disabled() override;
  COMPONENT(Light, Component, color, intensity, ambient, shadowSize, shadowStrength)
};
