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
  List<Text> layers;    // the names of the layers that it sees; it sees all when the list is absent
  MulAction<> OnDrawn;  // raised each frame when its picture is ready

  static Weak<Camera> Main();  // the one that the player looks through: it is active and has the tag "MainCamera"
  CameraView View() const;
  static void DrawAll();
  void Enabled() override;
  void Disabled() override;
  COMPONENT(Camera, Component, fieldOfView, orthographic, orthographicSize, near, far, clear, background, smoothEdges,
            depth, layers)

 private:
  void Draw(bool isHidden);
};

// Shines along its node's forward axis. A camera takes the first active one for its layers.
class Light : public Component {
 public:
  Color color{0.75f, 0.73f, 0.68f, 1};
  float intensity = 1;
  Color ambient{0.47f, 0.46f, 0.55f, 1};  // light that comes from all sides
  bool shadows = true;
  int32_t shadowSize = 0;  // pixels on each side of the picture that shadows are taken from; 0 for no shadows
  float shadowStrength = 1;
  float haze = 0;     // 0..1: how much of the camera's background lies over what is far away
  List<Text> layers;  // only cameras that see one of them take this light; all do when the list is absent

  static Weak<Light> Main();
  void Enabled() override;
  void Disabled() override;
  COMPONENT(Light, Component, color, intensity, ambient, shadows, shadowSize, shadowStrength, haze, layers)
};
