#pragma once
// What effects of the world are adjusted with: their reach, their speed, their particles.

#include "core/containers.h"
#include "engine/particles.h"

// A component that places its node anew each frame, and takes a further scale into account.
struct IAdditionalScale {
  Vector3 myAddistionScale{1, 1, 1};
};

// Stretches an effect to the reach of its skill.
class EffectRangeAdjuster : public Component {
 public:
  void SetCurRange(Vector3 range);
  Vector3 GetDefRange() const { return myDefRange; }
  void Created() override;
  COMPONENT(EffectRangeAdjuster, Component, myDefRange, myParticles, myItems, mySimulateForward)

 private:
  Vector3 myDefRange{1, 1, 1}, myCurRange{1, 1, 1};
  List<Weak<ParticleSystem>> myParticles;
  List<Weak<Node>> myItems;
  float mySimulateForward = 0;  // seconds by which particles are moved on after a change, so that it shows at once
};

// An effect that runs at the speed of the trigger that shows it.
class SpeedScaledObj : public Component {
 public:
  float mySpeedScale = 1;
  float DeltaTimeScaled() const { return FrameTime::delta * mySpeedScale; }
  COMPONENT(SpeedScaledObj, Component, mySpeedScale)
};

// Shows a number by an effect of its own.
class ParticleNumberSetter : public Component {
 public:
  void Set(int32_t number);  // 0 shows nothing; numbers beyond the last effect show the last one
  COMPONENT(ParticleNumberSetter, Component, myParticles)

 private:
  List<Weak<Node>> myParticles;  // effects for the numbers 1, 2 and so on
};
