// Components that only templates name.

#include "engine/trails.h"

// What is spawned to be seen once, and then goes by itself.
class FleetingEffect : public Component {
 public:
  void Created() override { node->Destroy(myTime); }
  COMPONENT(FleetingEffect, Component, myTime)

 private:
  float myTime = 1;
};
REGISTER_COMPONENT(FleetingEffect)

// What is shown again elsewhere draws no streak from where it was.
class TrailReset : public Component {
 public:
  void Enabled() override { myTrail->Clear(); }
  COMPONENT(TrailReset, Component, myTrail)

 private:
  Weak<TrailRenderer> myTrail;
};
REGISTER_COMPONENT(TrailReset)
