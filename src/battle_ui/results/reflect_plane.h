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
  static Matrix4 ObliqueProjection(Matrix4 projection,
                                   Plane clip);  // with that near plane, given in the camera's space

  static constexpr LateStep kLateStep = LateStep::Followers;
  void Enabled() override;
  void Disabled() override;
  void LateFrame() override;
  COMPONENT(ReflectPlane, Component, myReflectPlane, myMaterialIndex, myClipPlaneOffset, myReflectMask,
            myOverriteClearFlag, myReflectCameraClearFlags, myReflectCameraBackgroundColor, myKeepUpdate)

 private:
  void UpdateCameraModes(const Camera& source);
  void SetTexture(const Ref<Texture>& texture);
  Weak<Node> myReflectPlane;  // whose up is the normal; its own node unless it is set
  int32_t myMaterialIndex = 0;
  float myClipPlaneOffset = 0;
  List<Text> myReflectMask;  // the layers that are mirrored
  bool myOverriteClearFlag = false, myKeepUpdate = false;
  ClearFlags myReflectCameraClearFlags = ClearFlags::Color;
  Color myReflectCameraBackgroundColor{0, 0, 0, 0};
  Weak<Camera> mySourceCamera, myReflectCamera;
  Vector3 myLastPos;
};
