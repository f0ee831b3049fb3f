#include "server/game/blow.h"

#include "model/formula.h"
#include "model/game_entity_manager.h"
#include "server/game/weapon_body.h"

namespace sim {

const SkillInfo& SkillOf(int32_t classId) {
  return dynamic_cast<const SkillInfo&>(*GameEntityManager::GetEntityInfo(classId));
}

PropMap PropsOf(const Fighter& fighter, const WeaponBody* with, int32_t skillId) {
  auto props = Formula::MergeProp(fighter.self.PropDict, fighter.self.SkillPropDict.Get(skillId));
  bool hasHisKits = with && with->lastOwner == &fighter;  // Whoever takes up a weapon puts his own kits into it.
  return hasHisKits ? Formula::MergeKitProp(props, with->self.KitPropDict) : props;
}

float SkillScale(const Fighter& fighter, const SkillInfo& skill, const WeaponBody* with) {
  auto props = PropsOf(fighter, with, skill.ClassId);
  float size = skill.Scale * Formula::SKILL_SCALE(props, skill.SkillType);
  if (with) size *= Formula::WEAPON_SCALE(props, with->info.WeaponType);
  bool grows = skill.ScaleBySource && (!with || with->info.ScaleByOwner);
  return grows ? size * fighter.self.GetFloatProp(PropType::Scale) : size;
}

int32_t Blow::DamageOrCure(const PropMap& target) const {
  auto& hit = Hit();
  if (hit.HitType == HitType::Status) return 0;  // Such a step only gives its statuses.

  int32_t base = hit.OverrideAttackValue > 0 ? hit.OverrideAttackValue : skill.AttackValue;
  base = static_cast<int32_t>(static_cast<float>(base) * hit.Percent);  // In spite of its name it is a share.
  auto props = Props();
  // With some kits, faster bullets hit harder. This raises the attack in `props`.
  if (skill.SkillType == SkillType::Gun) Formula::GUN_ATTACK_SCALE_BY_BULLET_SPEED_SCALE(props);
  if (hit.HitType == HitType::Cure) return Formula::CURE(base, props, skill.SkillType);
  return Formula::DAMAGE(Formula::ATTACK(base, nearness, props, target, skill.SkillType), target);
}

int32_t Hazard::DamageTo(const PropMap& target, int32_t attack) const {
  const PropMap ownProps = Empty;  // Things of the map have none.
  return Formula::DAMAGE(Formula::ATTACK(attack, /*distDamp=*/0, ownProps, target, skill->SkillType), target);
}

bool IsFor(const HitInfoPhy& step, const Fighter& source, const Body& target) {
  if (&target == &source) return step.CanApplyMe || step.ApplyType == SkillApplyType::Self;
  switch (step.ApplyType) {
    case SkillApplyType::CanAttack:
      return target.IsFoeOf(source);
    case SkillApplyType::CanCure:
      return !target.IsFoeOf(source);
    case SkillApplyType::Any:
      return true;
    default:
      return false;  // It is only for the caster himself.
  }
}

// The bodies that the blow meets; the nearest ones if it can't hit that many.
static std::vector<Body*> BodiesWithin(const Blow& blow, const HitInfoPhy& step, Vector3 origin, Quaternion rot,
                                       const std::vector<Body*>* spared) {
  std::vector<Body*> found;
  for (auto* body : blow.source.match.targets) {
    if (!IsFor(step, blow.source, *body) || !body->CanBeHit()) continue;
    if (!Touches(*step.PhyInfo, origin, rot, body->Pos(), body->HitRadius(), blow.range * blow.size)) continue;
    if (spared && std::ranges::find(*spared, body) != spared->end()) continue;
    found.push_back(body);
  }
  if (step.MaxHitCount > 0 && std::ssize(found) > step.MaxHitCount) {
    std::ranges::stable_sort(found, {}, [&](auto* body) { return Distance(origin, body->Pos()); });
    found.resize(static_cast<size_t>(step.MaxHitCount));
  }
  return found;
}

// Where this position lies in a round shape that stands at `origin`: 1 in its middle, 0 at its rim. `size` is how many
// times as large as authored the shape is along each of its axes. Its middle lies beside its origin, by `Center` and
// `Offset` together.
static float NearnessIn(const PhyCircleInfo& circle, Vector3 origin, Quaternion rot, Vector3 pos, Vector3 size) {
  Vector3 local = rot.Inverse() * Flat(pos - origin);
  Vector2 fromMiddle = Vector2{local.x / size.x, local.z / size.z} - circle.Center - circle.Offset;
  return std::max(0.f, 1 - fromMiddle.Length() / circle.Radius);
}

std::vector<Body*> Strike(const Blow& blow, Vector3 origin, Quaternion rot, std::vector<Body*>* spared) {
  auto& step = dynamic_cast<const HitInfoPhy&>(blow.Hit());
  auto struck = BodiesWithin(blow, step, origin, rot, spared);
  if (spared) spared->insert(spared->end(), struck.begin(), struck.end());

  auto hit = blow;
  auto* circle = dynamic_cast<const PhyCircleInfo*>(step.PhyInfo.get());
  for (auto* body : struck) {
    // Without FriendHit the step does nothing to its own side. A friend is still returned, since a hook may fetch him.
    if (!step.FriendHit && !body->IsFoeOf(blow.source)) continue;
    if (circle) hit.nearness = NearnessIn(*circle, origin, rot, body->Pos(), blow.range * blow.size);
    body->TakeBlow(hit);
  }
  return struck;
}

}  // namespace sim
