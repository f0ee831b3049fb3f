#pragma once
// Ribbons in the world. They take texture, colour and blending from their first material.

#include "engine/renderer.h"

// A ribbon through its points that turns to the camera.
class LineRenderer : public Renderer {
 public:
  List<Vector3> points;
  bool worldSpace = true;  // whether the points are places in the world; otherwise they move with the node
  bool loop = false;
  float startWidth = 0.1f, endWidth = 0.1f;
  Color startColor, endColor;

  void Paint(Painter& painter) const override;
  Bounds LocalBounds() const override;
  Matrix4 LocalToWorld() const override;
  COMPONENT(LineRenderer, Renderer, points, worldSpace, loop, startWidth, endWidth, startColor, endColor)
};

// The way that its node has come in the last moments. The line starts at the node.
class TrailRenderer : public LineRenderer {
 public:
  float time = 0.3f;               // seconds for which a point stays
  float minVertexDistance = 0.1f;  // between two points
  bool emitting = true;            // adds new points

  void Clear();  // to be called when the node has been put elsewhere, so that no line leads there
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
  int32_t granularity = 30;    // how many pieces the surface is drawn with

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
  std::vector<Vector3> myBases, myTips;  // where both ends were in the last frames, the newest first
  bool myRunning = false;
  float myOpacity = 1;
  float myFadeTime = 0;  // seconds that StopSmoothly was given; 0 while it doesn't fade
};
