#pragma once
// One hit of a skill: who strikes, with what, how hard, and whom it meets.
//
//   Blow blow{caster, skill, stepIndex, caster.Pos()};
//   Strike(blow, caster.Pos(), caster.Rot());

#include "model/skill_info.h"
#include "server/game/match.h"

namespace sim {

class WeaponBody;

const SkillInfo& SkillOf(int32_t classId);  // throws when no skill has that id

// The properties with which a fighter does something: his own, those that he has learned for the skill, and those of
// the kits in the weapon, as far as they are his. Kits are parts that a player has built into a weapon. They count as
// long as he was the last to hold it.
PropMap PropsOf(const Fighter& fighter, const WeaponBody* with = nullptr, int32_t skillId = 0);

// How many times as large as authored a fighter's skill is, both in its reach and on the screens. It grows with the
// fighter and with the weapon.
float SkillScale(const Fighter& fighter, const SkillInfo& skill, const WeaponBody* with = nullptr);

struct Blow {
  Fighter& source;  // the fighter who strikes
  const SkillInfo& skill;
  int32_t index = 0;   // the step's index in the skill's TriggerList
  Vector3 from;        // Whoever is pushed by the blow flies away from here.
  int32_t castId = 0;  // the entity id of the Cast; 0 for a blow without one
  const WeaponBody* weapon = nullptr;
  float size = 1;             // how many times as large as authored the step's shape is
  Vector3 range = {1, 1, 1};  // the same for each of its axes; both are multiplied
  float nearness = 0;  // where the body is that is hit: 1 in the middle of a round shape, 0 at its rim and in others

  PropMap Props() const { return PropsOf(source, weapon, skill.ClassId); }
  const HitInfo& Hit() const { return skill.TriggerList[static_cast<size_t>(index)].To<HitInfo>(); }
  // The health that the blow takes or gives. `target` are the properties of the body that is hit.
  int32_t DamageOrCure(const PropMap& target) const;
};

// What of the map hurts a fighter. Whatever has a skill strikes with its first step, like a fighter: defence, covers
// and shields help. Nothing helps against the others, such as gas, of which clients show an effect.
struct Hazard {
  const Body* body = nullptr;
  const SkillInfo* skill = nullptr;
  int32_t effectId = 0;

  int32_t DamageTo(const PropMap& target, int32_t attack) const;  // what the target's properties let through
};

// Hits every body that the blow's step is meant for and that its shape touches, and returns them. Bodies in `spared`
// aren't hit. The new ones are added to it, so that a step that lasts hits each body once.
std::vector<Body*> Strike(const Blow& blow, Vector3 origin, Quaternion rot, std::vector<Body*>* spared = nullptr);

// Whether a step is meant for this body: a foe, a friend or the caster himself.
bool IsFor(const HitInfoPhy& step, const Fighter& source, const Body& target);

}  // namespace sim
