#include "engine/draw/camera_view.h"

#include "engine/draw/screen.h"

Rect CameraView::PixelArea() const {
  float width = static_cast<float>(target ? target->Width() : Screen::Width());
  float height = static_cast<float>(target ? target->Height() : Screen::Height());
  return {viewport.x * width, viewport.y * height, viewport.width * width, viewport.height * height};
}

Matrix4 CameraView::ViewMatrix() const {
  return ownView ? *ownView : Matrix4::Transform({}, rotation.Inverse()) * Matrix4::Transform(-position);
}

Matrix4 CameraView::ProjectionMatrix() const {
  if (ownProjection) return *ownProjection;
  Rect pixels = PixelArea();
  float aspect = pixels.height > 0 && pixels.width > 0 ? pixels.width / pixels.height : 1;
  if (!orthographic) return Matrix4::Perspective(fieldOfView, aspect, near, far);
  float height = orthographicSize * 2, width = height * aspect;
  return Matrix4::Orthographic({-width / 2, -height / 2, width, height}, near, far);
}

Vector3 CameraView::WorldToViewport(Vector3 point) const {
  Vector3 seen = ViewMatrix().ProjectPoint(point);
  // The lens would mirror what lies behind the camera into the picture.
  constexpr float kNearestDistance = 0.1f;
  Vector3 flat = ProjectionMatrix().ProjectPoint({seen.x, seen.y, std::max(seen.z, kNearestDistance)});
  return {flat.x / 2 + 0.5f, flat.y / 2 + 0.5f, seen.z};
}

Vector3 CameraView::ViewportToWorld(Vector3 point) const {
  Matrix4 projection = ProjectionMatrix();
  Vector3 ahead = projection.ProjectPoint({0, 0, point.z});  // its z is the depth in the picture at that distance
  Vector3 seen = projection.Inverse().ProjectPoint({point.x * 2 - 1, point.y * 2 - 1, ahead.z});
  return ViewMatrix().Inverse().ProjectPoint(seen);
}

Vector3 CameraView::WorldToScreen(Vector3 point) const {
  Vector3 part = WorldToViewport(point);
  Rect pixels = PixelArea();
  return {pixels.x + part.x * pixels.width, pixels.y + part.y * pixels.height, part.z};
}

Vector3 CameraView::ScreenToWorld(Vector3 point) const {
  Rect pixels = PixelArea();
  return ViewportToWorld({(point.x - pixels.x) / pixels.width, (point.y - pixels.y) / pixels.height, point.z});
}

Ray CameraView::ScreenRay(Vector2 pixel) const {
  Vector3 start = ScreenToWorld({pixel.x, pixel.y, near}), end = ScreenToWorld({pixel.x, pixel.y, far});
  return {start, (end - start).Normalized()};
}

bool CameraView::IsInPicture(const Matrix4& worldToPicture, const Bounds& bounds) {
  // The picture has six sides. The box is outside when all of it lies beyond one of them.
  for (int axis = 0; axis < 3; ++axis) {
    for (float side : {1.f, -1.f}) {
      // The side is a plane: the last row of the matrix, plus or minus the row of the axis.
      float plane[4];
      for (int i = 0; i < 4; ++i) plane[i] = worldToPicture.At(3, i) + side * worldToPicture.At(axis, i);
      const Vector3 &center = bounds.center, &extents = bounds.extents;
      float distance = plane[0] * center.x + plane[1] * center.y + plane[2] * center.z + plane[3];
      // How far the box reaches from its centre towards the plane, in the same measure as the distance.
      float reach = std::abs(plane[0]) * extents.x + std::abs(plane[1]) * extents.y + std::abs(plane[2]) * extents.z;
      if (distance < -reach) return false;
    }
  }
  return true;
}
