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
  virtual Vector3 ClosestPoint(Vector3 to) const;                // in the world; `to` itself when it is inside
  virtual std::optional<float> Intersect(const Ray& ray) const;  // how far; none for a ray that begins inside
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

class SphereCollider : public Collider {
 public:
  float radius = 0.5f;
  Vector3 ClosestPoint(Vector3 to) const override;
  std::optional<float> Intersect(const Ray& ray) const override;
  COMPONENT(SphereCollider, Collider, radius)
};

struct RaycastHit {
  Weak<Collider> collider;
  Vector3 point;
  float distance = 0;
};

struct Physics {
  static std::optional<RaycastHit> Raycast(const Ray& ray, float maxDistance, uint32_t layers = ~0u);  // the nearest
};

// An upright capsule that colliders stop; it slides along them.
class CharacterController : public Component {
 public:
  Vector3 center{0, 1, 0};
  float radius = 0.5f, height = 2;
  void Move(Vector3 step);
  bool IsGrounded() const { return myGrounded; }  // something held it from below in its last move
  COMPONENT(CharacterController, Component, center, radius, height)

 private:
  bool myGrounded = false;
};

// Lets a chain of bones swing behind the motion of its model: ears, tails, leaves.
class SpringBone : public Component {
 public:
  Weak<Node> root;          // the first bone, from which each first child leads on; none is its own node
  Vector3 tip{0, 0.3f, 0};  // where the last bone ends, in its own space
  float stiffness = 120;    // how hard it is pulled back into its pose
  float damping = 9;
  float maxAngle = 50;  // degrees

  static constexpr LateStep kLateStep = LateStep::Bones;
  void Enabled() override;
  void Disabled() override;
  void LateFrame() override;
  COMPONENT(SpringBone, Component, tip, stiffness, damping, maxAngle, Optional, root)

 private:
  struct SwingingBone {
    Weak<Node> bone;
    Vector3 end;             // in its own space
    Quaternion pose, swung;  // as it was found, and as it was left
    Vector3 position, velocity;
  };
  std::vector<SwingingBone> myLinks;
};
