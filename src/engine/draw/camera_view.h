#pragma once
// What a camera sees: where it stands, its lens, and the part of a picture that it fills.

#include <optional>

#include "core/describe.h"
#include "engine/draw/texture.h"

ENUM(ClearFlags, Color, Depth, Nothing)  // What a camera wipes before it draws. Color wipes the depth, too.

struct CameraLens {
  float fieldOfView = 60;  // degrees from bottom to top
  bool orthographic = false;
  float orthographicSize = 5;  // half the height of what an orthographic one sees, in units
  float near = 0.3f, far = 1000;
  Ref<Texture> target;        // into which it draws; empty for the screen
  Rect viewport{0, 0, 1, 1};  // the part of the target that it fills
  ClearFlags clear = ClearFlags::Color;
  Color background{0.19f, 0.3f, 0.47f, 1};
  // Without a graphics card: whether the edges of bodies are smoothed once the camera stands still. It takes 2 ms a
  // frame and more, the more is in motion.
  bool smoothEdges = false;
  std::optional<Matrix4> ownView, ownProjection;  // in place of what the above says
  bool mirrored = false;                          // for views that swap left and right, as a reflection's
};

struct CameraView : CameraLens {
  Vector3 position;
  Quaternion rotation = Quaternion::Identity();

  Rect PixelArea() const;
  Matrix4 ViewMatrix() const;  // from the world to the camera
  Matrix4 ProjectionMatrix() const;
  // x and y are 0..1 in the viewport, or pixels of the target; z is the distance ahead. What lies behind the camera
  // counts as just before it, so that it is out of sight on its own side.
  Vector3 WorldToViewport(Vector3 point) const;
  Vector3 ViewportToWorld(Vector3 point) const;
  Vector3 WorldToScreen(Vector3 point) const;
  Vector3 ScreenToWorld(Vector3 point) const;
  Ray ScreenRay(Vector2 pixel) const;
  bool Sees(const Bounds& bounds) const { return IsInPicture(ProjectionMatrix() * ViewMatrix(), bounds); }
  // The same for callers that have the matrix from the world to the picture. Both may be true for something just
  // outside.
  static bool IsInPicture(const Matrix4& worldToPicture, const Bounds& bounds);
};
