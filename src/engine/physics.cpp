#include "engine/physics.h"

#include "engine/register_component.h"

REGISTER_COMPONENT(Collider)
REGISTER_COMPONENT(BoxCollider)
REGISTER_COMPONENT(CharacterController)

static std::vector<Collider*> sColliders;  // the active ones

void Collider::Enabled() { sColliders.push_back(this); }
void Collider::Disabled() { std::erase(sColliders, this); }
Vector3 Collider::ClosestPoint(Vector3) const { return node->ToWorld(center); }
std::optional<float> Collider::Intersect(const Ray&) const { return {}; }

// ---- boxes

// A point of the world, counted from the middle of the box along the box's own axes.
static Vector3 InBox(const BoxCollider& box, Vector3 point) {
  return box.node->Rotation().Inverse() * (point - box.node->ToWorld(box.center));
}
static Vector3 HalfSizeOf(const BoxCollider& box) {
  Vector3 half = box.size * box.node->Scale() * 0.5f;
  return {std::abs(half.x), std::abs(half.y), std::abs(half.z)};
}

Vector3 BoxCollider::ClosestPoint(Vector3 to) const {
  Vector3 local = InBox(*this, to), half = HalfSizeOf(*this);
  Vector3 closest{std::clamp(local.x, -half.x, half.x), std::clamp(local.y, -half.y, half.y),
                  std::clamp(local.z, -half.z, half.z)};
  return to + node->Rotation() * (closest - local);
}

std::optional<float> BoxCollider::Intersect(const Ray& ray) const {
  Vector3 origin = InBox(*this, ray.origin), half = HalfSizeOf(*this);
  Vector3 direction = node->Rotation().Inverse() * ray.direction;
  // On each axis the ray is between the two sides of the box for a part of its way. It is in the box while it is so on
  // all three of them.
  float entersAt = -INFINITY, leavesAt = INFINITY;
  for (auto axis : {&Vector3::x, &Vector3::y, &Vector3::z}) {
    if (direction.*axis == 0) {
      if (std::abs(origin.*axis) > half.*axis) return {};  // The ray runs beside the box.
      continue;
    }
    float toLowerSide = (-half.*axis - origin.*axis) / direction.*axis;
    float toUpperSide = (half.*axis - origin.*axis) / direction.*axis;
    entersAt = std::max(entersAt, std::min(toLowerSide, toUpperSide));
    leavesAt = std::min(leavesAt, std::max(toLowerSide, toUpperSide));
  }
  // If it enters below 0, the ray begins inside the box, or the box lies behind its start.
  return entersAt >= 0 && entersAt <= leavesAt ? std::optional(entersAt) : std::nullopt;
}

// ---- rays

std::optional<RaycastHit> Physics::Raycast(const Ray& given, float maxDistance, uint32_t layers) {
  const Ray ray{given.origin, given.direction.Normalized()};
  std::optional<RaycastHit> nearest;
  for (auto* collider : sColliders) {
    if (!(layers & Layers::Bit(collider->node->layer))) continue;
    auto distance = collider->Intersect(ray);
    if (!distance || *distance > maxDistance) continue;
    nearest = {collider, ray.At(*distance), *distance};
    maxDistance = *distance;
  }
  return nearest;
}

// ---- the walker

// Moves in pieces that are shorter than half its radius, and after each it is pushed out of what it touches. In longer
// ones it could pass through thin colliders.
void CharacterController::Move(Vector3 step) {
  constexpr float kMostPieces = 200;    // A very long step has longer ones.
  constexpr float kGroundSlope = 0.7f;  // What pushes it up at 45 degrees or more counts as ground.
  Vector3 scale = node->Scale(), start = node->ToWorld(center), middle = start;
  float worldRadius = radius * std::max(std::abs(scale.x), std::abs(scale.z));
  if (!IsActive() || !step.IsFinite() || worldRadius <= 0) return;
  float halfAxis = std::max(0.f, height * std::abs(scale.y) / 2 - worldRadius);  // without the round ends
  float pieces = std::clamp(std::ceil(step.Length() * 2 / worldRadius), 1.f, kMostPieces);
  myGrounded = false;  // until something pushes it up below
  for (float i = 0; i < pieces; ++i) {
    middle += step * (1 / pieces);
    for (auto* collider : sColliders) {
      bool isOwn = collider->node->IsBelow(*node);
      if (isOwn) continue;
      Vector3 onAxis = middle;  // the point of the capsule's axis that is nearest to the collider
      onAxis.y = std::clamp(collider->ClosestPoint(middle).y, middle.y - halfAxis, middle.y + halfAxis);
      Vector3 away = onAxis - collider->ClosestPoint(onAxis);
      if (away.Length() >= worldRadius) continue;
      // Whoever was put so far into a collider that it holds his axis isn't pushed, and can walk out.
      middle += away.Normalized() * (worldRadius - away.Length());
      myGrounded |= away.Normalized().y > kGroundSlope;
    }
  }
  node->SetPosition(node->Position() + middle - start);
}
