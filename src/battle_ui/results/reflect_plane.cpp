// Makes a flat surface mirror the scene: a second camera sees it from beyond the surface, and its picture is the
// "_ReflectionTex" of the surface's material.

#include "core/containers.h"
#include "engine/camera.h"
#include "engine/component.h"
#include "engine/draw/camera_view.h"
#include "engine/renderer.h"

class Camera;

class ReflectPlane : public Component {
 public:
  struct Plane {
    Vector3 normal;
    float distance = 0;  // normal * point + distance is 0 for its points
  };
  static Matrix4 CalculateReflectionMatrix(Plane plane);
  // The same projection with another near plane, so that nothing below the surface is drawn. `clip` is in the space of
  // the camera.
  static Matrix4 ObliqueProjection(Matrix4 projection, Plane clip);

  static constexpr LateStep kLateStep = LateStep::Followers;
  void Enabled() override;
  void Disabled() override;
  void LateFrame() override;
  COMPONENT(ReflectPlane, Component, myReflectPlane, myMaterialIndex, myClipPlaneOffset, myReflectMask,
            myOverriteClearFlag, myReflectCameraClearFlags, myReflectCameraBackgroundColor, myKeepUpdate)

 private:
  void UpdateCameraModes(const Camera& source);
  void SetTexture(const Ref<Texture>& texture);
  Weak<Node> myReflectPlane;  // the surface, which faces up; null: the own node
  int32_t myMaterialIndex = 0;
  float myClipPlaneOffset = 0;       // how far above the surface the mirror lies, in units of the world
  List<Text> myReflectMask;          // the layers that are mirrored
  bool myOverriteClearFlag = false;  // the two members below hold, not those of the scene's camera
  bool myKeepUpdate = false;         // follows the scene's camera in each frame, not only when that has moved
  ClearFlags myReflectCameraClearFlags = ClearFlags::Color;
  Color myReflectCameraBackgroundColor{0, 0, 0, 0};
  Weak<Camera> mySourceCamera, myReflectCamera;
  Vector3 myLastPos;
};

REGISTER_COMPONENT(ReflectPlane)

constexpr int kTextureSize = 512;

void ReflectPlane::Enabled() {
  myReflectCamera = (new Node(node->name + "_ReflectCamera"))->Add<Camera>();
  myReflectCamera->layers = Empty;  // until it has its place
  myReflectCamera->clear = ClearFlags::Depth;
  myReflectCamera->mirrored = true;
  myReflectCamera->target = Texture::Target(kTextureSize, kTextureSize);
  mySourceCamera = nullptr;  // The next LateFrame then places the new camera in any case.
  SetTexture(myReflectCamera->target);
}

void ReflectPlane::Disabled() {
  SetTexture(nullptr);
  if (myReflectCamera) {
    myReflectCamera->SetEnabled(false);
    myReflectCamera->node->Destroy();
  }
}

void ReflectPlane::SetTexture(const Ref<Texture>& texture) {
  if (auto renderer = node->Get<Renderer>())
    renderer->materials[myMaterialIndex]->SetTexture("_ReflectionTex", texture);
}

Matrix4 ReflectPlane::CalculateReflectionMatrix(Plane plane) {
  const float terms[] = {plane.normal.x, plane.normal.y, plane.normal.z, plane.distance};
  Matrix4 mirror;  // It begins as the identity.
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 4; ++column) mirror.At(row, column) -= 2 * terms[row] * terms[column];
  return mirror;
}

// A projection makes (x, y, z, w) of a point. Its place on the screen is x / w and y / w, and its depth is z / w: -1 on
// the near plane, and 1 at the far end of the view. Row 2 of the matrix gives z, and row 3 gives w.
//
// Only row 2 changes here. On `clip` z must be -w, so z becomes "scale * distance from `clip` - w". The scale is such
// that the far end of the view, at its corner farthest behind `clip`, keeps the depth 1: there z is w.
Matrix4 ReflectPlane::ObliqueProjection(Matrix4 projection, Plane clip) {
  Vector3 farCorner =
      projection.Inverse().ProjectPoint({std::copysign(1.f, clip.normal.x), std::copysign(1.f, clip.normal.y), 1});
  float cornerW = projection.At(3, 2) * farCorner.z + projection.At(3, 3);
  float cornerDistance = Vector3::Dot(clip.normal, farCorner) + clip.distance;
  float scale = 2 * cornerW / cornerDistance;
  const float terms[] = {clip.normal.x, clip.normal.y, clip.normal.z, clip.distance};
  for (int column = 0; column < 4; ++column)
    projection.At(2, column) = terms[column] * scale - projection.At(3, column);
  return projection;
}

void ReflectPlane::UpdateCameraModes(const Camera& source) {
  auto& mirror = *myReflectCamera;
  mirror.clear = myOverriteClearFlag ? myReflectCameraClearFlags : source.clear;
  mirror.background = myOverriteClearFlag ? myReflectCameraBackgroundColor : source.background;
  mirror.near = source.near;
  mirror.far = source.far;
  mirror.fieldOfView = source.fieldOfView;
  mirror.orthographic = source.orthographic;
  mirror.orthographicSize = source.orthographicSize;
  mirror.depth = source.depth - 1;  // drawn before the scene's camera, which needs this picture
  mirror.layers = myReflectMask;
}

void ReflectPlane::LateFrame() {
  auto source = Camera::Main();
  if (!source) return;
  Vector3 eye = source->node->Position();
  // To save time, only a camera that moves is followed. One that turns in its place needs myKeepUpdate.
  if (source == mySourceCamera && eye == myLastPos && !myKeepUpdate) return;
  mySourceCamera = source;
  myLastPos = eye;
  UpdateCameraModes(*source);

  // The mirrored scene is what the scene's camera sees of a world that is turned over at the surface.
  auto& surface = myReflectPlane ? *myReflectPlane : *node;
  Vector3 normal = surface.Rotation() * Vector3{0, 1, 0};
  Vector3 point = surface.Position() + normal * myClipPlaneOffset;
  Matrix4 reflection = CalculateReflectionMatrix({normal, -Vector3::Dot(normal, point)});
  CameraView seen = source->View();
  Matrix4 view = seen.ViewMatrix() * reflection;

  // What lies below the surface would now stand before it, so the surface is the near plane.
  Vector3 clipNormal = view.TransformDirection(normal).Normalized();
  myReflectCamera->ownView = view;
  myReflectCamera->ownProjection =
      ObliqueProjection(seen.ProjectionMatrix(), {clipNormal, -Vector3::Dot(view.TransformPoint(point), clipNormal)});

  // The drawing uses the two matrices above. The node has its place for all who ask where the camera is. Its rotation
  // is right for a level surface, and only roughly so for others.
  myReflectCamera->node->SetPosition(reflection.TransformPoint(eye));
  myReflectCamera->node->SetRotation(Quaternion::Euler(source->node->Rotation().EulerAngles() * Vector3{-1, 1, 1}));
}
