#pragma once
// Solid shapes on nodes, for rays and for a capsule that walks among them. Nothing here moves by itself.
//
//   auto hit = Physics::Raycast(camera->View().ScreenRay(pixel), 100, Layers::Mask({"ModelButton"}));
//   if (hit) hit->collider->node->Send("TouchDown");

#include <optional>

#include "engine/draw/geometry.h"
#include "engine/layers.h"
#include "engine/node.h"

// Lies on its node's layer, and counts while it is active.
class Collider : public Component {
 public:
  Vector3 center;
  virtual Vector3 ClosestPoint(Vector3 to) const;  // `to` itself when it lies inside
  // How far away the ray meets it. Nothing when it doesn't, or when it begins inside.
  virtual std::optional<float> Intersect(const Ray& ray) const;
  void Enabled() override;
  void Disabled() override;
  COMPONENT(Collider, Component, center)
};

class BoxCollider : public Collider {
 public:
  Vector3 size{1, 1, 1};
  Vector3 ClosestPoint(Vector3 to) const override;
  std::optional<float> Intersect(const Ray& ray) const override;
  COMPONENT(BoxCollider, Collider, size)
};

struct RaycastHit {
  Weak<Collider> collider;
  Vector3 point;
  float distance = 0;
};

struct Physics {
  // The nearest collider on these layers (one bit each) that the ray meets. Nothing when there is none.
  static std::optional<RaycastHit> Raycast(const Ray& ray, float maxDistance, uint32_t layers = ~0u);
};

// An upright capsule that colliders stop; it slides along them.
class CharacterController : public Component {
 public:
  Vector3 center{0, 1, 0};
  float radius = 0.5f, height = 2;
  void Move(Vector3 step);
  bool IsGrounded() const { return myGrounded; }  // Something held it from below in its last move.
  COMPONENT(CharacterController, Component, center, radius, height)

 private:
  bool myGrounded = false;
};
