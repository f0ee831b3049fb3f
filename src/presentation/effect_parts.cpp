#include "presentation/effect_parts.h"

REGISTER_COMPONENT(EffectRangeAdjuster)
REGISTER_COMPONENT(SpeedScaledObj)
REGISTER_COMPONENT(ParticleNumberSetter)

// From then on the particles grow with all the nodes above them, not only with their own.
void ParticleUtils::ParticleScalePrepare(Node& node) {
  for (auto* one : node.GetAll<ParticleSystem>(/*includeInactive=*/true)) one->scaling = ParticleScaling::Hierarchy;
}

void ParticleUtils::ScaleParticleDistance(Node& node, float scale) {
  for (auto* one : node.GetAll<ParticleSystem>(/*includeInactive=*/true)) one->lifetime = one->lifetime * scale;
}

void EffectRangeAdjuster::Created() { myCurRange = myDefRange; }

// Stretches the effect from the range that it has now to this one.
void EffectRangeAdjuster::SetCurRange(Vector3 range) {
  constexpr float kLeast = 0.00001f;  // so that a later ratio doesn't divide by 0
  range = {std::max(kLeast, range.x), std::max(kLeast, range.y), std::max(kLeast, range.z)};
  if (range == myCurRange) return;
  Vector3 old = std::exchange(myCurRange, range), ratio{range.x / old.x, range.y / old.y, range.z / old.z};
  for (auto& one : myParticles) {
    one->angle *= ratio.x;
    one->speed = one->speed * ratio.z;
    one->size = one->size * ratio.x;
    one->lifetime = one->lifetime * ratio.z;
    // Moved on by so many seconds, the particles show their new range at once.
    if (mySimulateForward > 0) one->Simulate(mySimulateForward);
  }
  for (auto& item : myItems) {
    if (auto placed = item->Get<IAdditionalScale>())
      placed->myAddistionScale = placed->myAddistionScale * ratio;
    else
      item->SetLocalScale(item->LocalScale() * ratio);
  }
}

// The effects stand for 1, 2, 3 and so on. For a larger number the last one is shown, for 0 none.
void ParticleNumberSetter::Set(int32_t number) {
  int32_t shown = std::min(number, static_cast<int32_t>(myParticles.size()));
  for (int32_t i = 0; i < static_cast<int32_t>(myParticles.size()); ++i)
    myParticles[static_cast<size_t>(i)]->SetActive(i + 1 == shown);
}
