#pragma once
// A bubble that a skill blows. It grows, flies, rests for a moment and vanishes. The first foe that it meets is trapped
// in it, and hurt when it bursts.

#include "model/moving_entities.h"
#include "server/game/fighter.h"

struct StInfoShootBubble;

namespace sim {

class Bubble : public BodyOf<BubbleEntity, BubbleInfo> {
 public:
  Bubble(Match& match, int32_t classId, Vector3 pos, Quaternion rot, Fighter& caster)
      : BodyOf(match, classId, pos, rot), myCaster(caster) {}
  // Called once the clients know its entity. `props` are those with which the skill was cast.
  void Begin(const StInfoShootBubble& step, float scale, const PropMap& props);

 private:
  void Fly(const StInfoShootBubble& step);
  void Rest();
  bool TryTrap();
  void Trap(Fighter& foe);

  Fighter& myCaster;
  PropMap myProps;
};

}  // namespace sim
