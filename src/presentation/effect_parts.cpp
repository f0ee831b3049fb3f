#include "presentation/effect_parts.h"

REGISTER_COMPONENT(EffectRangeAdjuster)
REGISTER_COMPONENT(SpeedScaledObj)
REGISTER_COMPONENT(ParticleNumberSetter)

void EffectRangeAdjuster::Created() { myCurRange = myDefRange; }

// Stretches the effect from the range that it has now to this one: x is how wide it is, z how far it reaches.
void EffectRangeAdjuster::SetCurRange(Vector3 range) {
  constexpr float kMinRange = 0.00001f;  // so that a later ratio doesn't divide by 0
  range = {std::max(kMinRange, range.x), std::max(kMinRange, range.y), std::max(kMinRange, range.z)};
  if (range == myCurRange) return;
  Vector3 ratio{range.x / myCurRange.x, range.y / myCurRange.y, range.z / myCurRange.z};
  myCurRange = range;
  for (auto& particles : myParticles) {
    // How far a particle flies is its speed times its lifetime. Both grow by ratio.z, so the way grows by its square.
    particles->angle *= ratio.x;
    particles->speed = particles->speed * ratio.z;
    particles->size = particles->size * ratio.x;
    particles->lifetime = particles->lifetime * ratio.z;
    if (mySimulateForward > 0) particles->Simulate(mySimulateForward);
  }
  for (auto& item : myItems) {
    if (auto placed = item->Get<IAdditionalScale>())
      placed->myAddistionScale = placed->myAddistionScale * ratio;
    else
      item->SetLocalScale(item->LocalScale() * ratio);
  }
}

void ParticleNumberSetter::Set(int32_t number) {
  int32_t shown = std::min(number, static_cast<int32_t>(myParticles.size()));
  for (int32_t i = 0; i < static_cast<int32_t>(myParticles.size()); ++i)
    myParticles[static_cast<size_t>(i)]->SetActive(i + 1 == shown);
}
