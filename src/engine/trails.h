#pragma once
// Ribbons in the world. They take texture, colour and blending from their first material.

#include "engine/renderer.h"

// A ribbon through its points that turns to the camera.
class LineRenderer : public Renderer {
 public:
  List<Vector3> points;
  bool worldSpace = true;  // else they count from its node
  bool loop = false;
  float startWidth = 0.1f, endWidth = 0.1f;
  Color startColor, endColor;

  void Paint(Painter& painter) const override;
  Bounds LocalBounds() const override;
  Matrix4 LocalToWorld() const override;
  COMPONENT(LineRenderer, Renderer, points, worldSpace, loop, startWidth, endWidth, startColor, endColor)
};

// The line that its node has drawn lately; its start is at the node.
class TrailRenderer : public LineRenderer {
 public:
  float time = 0.3f;               // seconds that a point stays
  float minVertexDistance = 0.1f;  // between two of them
  bool emitting = true;

  void Clear();  // after a leap; also when it is hidden
  void Disabled() override;
  void LateFrame() override;
  COMPONENT(TrailRenderer, LineRenderer, time, minVertexDistance, emitting)

 private:
  List<double> myBirths;
};

// The surface that a blade has swept in its last frames. It shows nothing until it is started.
class WeaponTrail : public Renderer {
 public:
  Vector3 base, tip{0, 0, 1};  // the blade, in its node's space
  int32_t maxFrame = 10;       // how many frames it remembers
  int32_t granularity = 30;    // of how many pieces it is drawn

  void Start();
  void Stop();
  void StopSmoothly(float seconds);
  bool IsRunning() const { return myRunning; }

  void Disabled() override;
  void LateFrame() override;
  void Paint(Painter& painter) const override;
  Bounds LocalBounds() const override;
  Matrix4 LocalToWorld() const override { return {}; }
  COMPONENT(WeaponTrail, Renderer, base, tip, maxFrame, granularity)

 private:
  std::vector<Vector3> myBases, myTips;  // the newest first
  bool myRunning = false;
  float myOpacity = 1, myFadeTime = 0;
};
