#include "engine/physics.h"

#include "engine/frame_time.h"
#include "engine/register.h"

REGISTER_COMPONENT(Collider)
REGISTER_COMPONENT(BoxCollider)
REGISTER_COMPONENT(SphereCollider)
REGISTER_COMPONENT(CharacterController)
REGISTER_COMPONENT(SpringBone)

static std::vector<Collider*> sColliders;

void Collider::Enabled() { sColliders.push_back(this); }
void Collider::Disabled() { std::erase(sColliders, this); }
Vector3 Collider::ClosestPoint(Vector3) const { return node->ToWorld(center); }
std::optional<float> Collider::Intersect(const Ray&) const { return {}; }

// ---- boxes

// From its middle along its own axes, in units of the world.
static Vector3 InBox(const BoxCollider& box, Vector3 point) {
  return box.node->Rotation().Inverse() * (point - box.node->ToWorld(box.center));
}
static Vector3 HalfOf(const BoxCollider& box) {
  Vector3 half = box.size * box.node->Scale() * 0.5f;
  return {std::abs(half.x), std::abs(half.y), std::abs(half.z)};
}

Vector3 BoxCollider::ClosestPoint(Vector3 to) const {
  Vector3 at = InBox(*this, to), half = HalfOf(*this);
  Vector3 held{std::clamp(at.x, -half.x, half.x), std::clamp(at.y, -half.y, half.y), std::clamp(at.z, -half.z, half.z)};
  return to + node->Rotation() * (held - at);
}

std::optional<float> BoxCollider::Intersect(const Ray& ray) const {
  Vector3 from = InBox(*this, ray.origin), way = node->Rotation().Inverse() * ray.direction, half = HalfOf(*this);
  float enters = -INFINITY, leaves = INFINITY;
  for (auto axis : {&Vector3::x, &Vector3::y, &Vector3::z}) {
    if (way.*axis == 0) {
      if (std::abs(from.*axis) > half.*axis) return {};
      continue;
    }
    float a = (-half.*axis - from.*axis) / way.*axis, b = (half.*axis - from.*axis) / way.*axis;
    enters = std::max(enters, std::min(a, b));
    leaves = std::min(leaves, std::max(a, b));
  }
  return enters >= 0 && enters <= leaves ? std::optional(enters) : std::nullopt;
}

// ---- spheres

static float RadiusOf(const SphereCollider& sphere) {
  Vector3 scale = sphere.node->Scale();
  return sphere.radius * std::max({std::abs(scale.x), std::abs(scale.y), std::abs(scale.z)});
}

Vector3 SphereCollider::ClosestPoint(Vector3 to) const {
  Vector3 middle = node->ToWorld(center);
  return Vector3::Distance(middle, to) <= RadiusOf(*this) ? to : middle + (to - middle).Normalized() * RadiusOf(*this);
}

std::optional<float> SphereCollider::Intersect(const Ray& ray) const {
  Vector3 middle = node->ToWorld(center) - ray.origin;
  float ahead = Vector3::Dot(middle, ray.direction), size = RadiusOf(*this);
  float within = size * size - (middle.LengthSquared() - ahead * ahead);
  return within >= 0 && ahead >= std::sqrt(within) ? std::optional(ahead - std::sqrt(within)) : std::nullopt;
}

std::optional<RaycastHit> Physics::Raycast(const Ray& given, float maxDistance, uint32_t layers) {
  const Ray ray{given.origin, given.direction.Normalized()};
  std::optional<RaycastHit> nearest;
  for (auto* collider : sColliders) {
    auto distance = layers & Layers::Bit(collider->node->layer) ? collider->Intersect(ray) : std::nullopt;
    if (distance && *distance <= maxDistance) nearest = {collider, ray.At(*distance), maxDistance = *distance};
  }
  return nearest;
}

// ---- the walker

// In pieces so short that nothing gets to its axis; after each it is pushed out of what it touches.
void CharacterController::Move(Vector3 step) {
  constexpr float kMostPieces = 200;
  Vector3 scale = node->Scale(), start = node->ToWorld(center), middle = start;
  float size = radius * std::max(std::abs(scale.x), std::abs(scale.z));
  if (!IsActive() || !step.IsFinite() || size <= 0) return;
  float reach = std::max(0.f, height * std::abs(scale.y) / 2 - size);
  float pieces = std::clamp(std::ceil(step.Length() * 2 / size), 1.f, kMostPieces);
  myGrounded = false;
  for (float i = 0; i < pieces; ++i) {
    middle += step * (1 / pieces);
    for (auto* collider : sColliders) {
      if (collider->node->IsBelow(*node)) continue;
      Vector3 onAxis = middle;
      onAxis.y = std::clamp(collider->ClosestPoint(middle).y, middle.y - reach, middle.y + reach);
      Vector3 away = onAxis - collider->ClosestPoint(onAxis);
      if (away.Length() >= size) continue;
      middle += away.Normalized() * (size - away.Length());
      myGrounded |= away.Normalized().y > 0.7f;
    }
  }
  node->SetPosition(node->Position() + middle - start);
}

// ---- spring bones

void SpringBone::Enabled() {
  for (Node* bone = root ? root.get() : node; bone;) {
    Node* next = bone->Children().empty() ? nullptr : bone->Children().front();
    Vector3 end = next ? next->LocalPosition() : tip;
    myLinks.push_back({bone, end, bone->LocalRotation(), bone->LocalRotation(), bone->ToWorld(end)});
    bone = next;
  }
}

void SpringBone::Disabled() {
  for (auto& link : std::exchange(myLinks, {}))
    if (link.bone && link.bone->LocalRotation() == link.swung) link.bone->SetLocalRotation(link.pose);
}

void SpringBone::LateFrame() {
  constexpr float kLongestStep = 1 / 60.f;
  float seconds = std::min(FrameTime::delta, 0.1f), steps = std::ceil(seconds / kLongestStep);
  for (auto& [bone, end, pose, swung, position, velocity] : myLinks) {
    if (!bone) return;
    if (bone->LocalRotation() != swung) pose = bone->LocalRotation();  // an animation has moved it
    bone->SetLocalRotation(pose);
    Vector3 base = bone->Position(), rest = bone->ToWorld(end);
    for (float i = 0; i < steps; ++i) {
      velocity += ((rest - position) * stiffness - velocity * damping) * (seconds / steps);
      position += velocity * (seconds / steps);
    }
    Quaternion swing = Quaternion::FromToRotation(rest - base, position - base);
    if (float angle = Vector3::Angle(rest - base, position - base); angle > maxAngle)
      swing = Quaternion::Slerp(Quaternion::Identity(), swing, maxAngle / angle);
    bone->SetRotation(swing * bone->Rotation());
    swung = bone->LocalRotation();
    position = bone->ToWorld(end);
  }
}
