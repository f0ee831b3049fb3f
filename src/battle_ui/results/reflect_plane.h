#pragma once
// Makes a flat surface mirror the scene: a second camera sees it from beyond the surface, and its picture is the
// "_ReflectionTex" of the surface's material.

#include "core/containers.h"
#include "engine/component.h"
#include "engine/draw/camera_view.h"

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
  float myClipPlaneOffset = 0;
  List<Text> myReflectMask;          // the layers that are mirrored
  bool myOverriteClearFlag = false;  // the two members below hold, not those of the scene's camera
  bool myKeepUpdate = false;         // draws each frame, not only when the camera has moved
  ClearFlags myReflectCameraClearFlags = ClearFlags::Color;
  Color myReflectCameraBackgroundColor{0, 0, 0, 0};
  Weak<Camera> mySourceCamera, myReflectCamera;
  Vector3 myLastPos;
};
