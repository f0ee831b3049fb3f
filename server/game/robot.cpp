#include "server/game/robot.h"

#include "model/action_path.h"
#include "server/game/gear.h"
#include "server/game/mode.h"

namespace sim {

using Type = MyActionType;

constexpr float kAnywhere = 1000;

Robot::Robot(Fighter& fighter) : me(fighter), match(fighter.match), myRoamPlace(fighter.Pos()) {
  int32_t rank = (me.seat ? me.seat->player->Rank : 10) + match.info.AiRankAdjust;
  myWit = std::clamp(static_cast<float>(rank) / 28, 0.f, 1.f);
}

void Robot::Step() {
  if (match.Now() < myNextThought) return;
  myNextThought = match.Now() + Ms(match.Random(0.15f, 0.45f - 0.2f * myWit));
  script ? script() : Think();
}

void Robot::Think() {
  auto errand = match.phase == Match::Phase::Playing ? match.mode->ErrandOf(me) : std::nullopt;
  auto* foe = match.peace ? nullptr : me.NearestFoe(errand ? errand->sight : kSight);
  if (myReleaseTime > 0 && (!foe || match.Now() >= myReleaseTime)) {
    myReleaseTime = 0;
    me.ReleaseAttack(foe ? AimAt(*foe) : Aim{me.Rot()}, !foe);
  }
  if (me.Doing(Type::PlaceC4) || me.Doing(Type::DisposeC4) || me.Doing(Type::RidePlane)) return;
  auto follow = [&] { Distance(me.Pos(), errand->to) > errand->within ? void(me.GoTo(errand->to)) : me.Halt(); };
  if (foe && !(me.weapon && me.weapon->IsBall())) Strike(*foe);
  if (errand && errand->urgent) return follow();

  auto* loot = Loot();
  bool weak = me.self.HpPercent() < 0.4f;
  if (loot && (!foe || weak || Distance(me.Pos(), loot->Pos()) < Distance(me.Pos(), foe->Pos()))) return Fetch(*loot);
  if (foe) return Close(*foe);
  errand ? follow() : Roam();
}

Body* Robot::Loot() const {
  if (!me.seat) return nullptr;
  Body* best = nullptr;
  float most = 0;
  for (auto* thing : match.All<Body>())
    if (float appeal = thing->Appeal(me); appeal > most)
      if (float worth = appeal - Distance(me.Pos(), thing->Pos()); worth > most) best = thing, most = worth;
  return best;
}

void Robot::Fetch(Body& thing) {
  if (dynamic_cast<Arm*>(&thing) && Distance(me.Pos(), thing.Pos()) < me.info.PickRange + 0.4f)
    me.Throw({me.Rot()});
  else
    me.GoTo(thing.Pos());
}

Aim Robot::AimAt(const Fighter& foe) {
  float error = 16 - 12 * myWit;
  return {FaceTo(me.Pos(), foe.Pos()) * Quaternion::Euler(0, match.Random(-error, error), 0), true, foe.Pos()};
}

void Robot::Strike(Fighter& foe) {
  if (match.Now() < myNextStrike || myReleaseTime > 0 || foe.Doing(Type::Invincible)) return;
  if (!me.weapon && me.spare) me.Switch();
  float gap = Distance(me.Pos(), foe.Pos()) - foe.Radius();
  if (gap > 2 && !match.ground.IsClear(me.Pos(), foe.Pos())) return;
  auto pause = [&] { myNextStrike = match.Now() + Ms(match.Random(0.3f, 1.2f - 0.6f * myWit)); };
  if (me.Doing(Type::CatchCharacter)) return me.Throw({me.Rot()}), pause();

  for (int32_t slot = 0; slot < me.info.AllSkillList.Count(); ++slot) {
    if (me.info.GetSkill(slot) <= 0) continue;
    auto& skill = SkillOf(me.info.GetSkill(slot));
    if (gap < skill.MinRange || gap > skill.MaxRange || !match.Chance(skill.NeedAnger > 0 ? 0.7f : 0.25f)) continue;
    if (me.UseSkill(slot, AimAt(foe)) == 0) return pause();
  }

  auto& attack = me.AttackSkill();
  if (me.weapon && gap < me.weapon->info.ThrowInfo.Dist) {
    bool returns = me.weapon->info.ThrowInfo.ReboundActionId > 0;
    float urge = gap < attack.MaxRange ? 0 : returns ? 0.4f : foe.self.HpPercent() < 0.2f ? 0.3f : 0.02f;
    if ((me.weapon->IsSpent() || match.Chance(urge)) && me.Throw(AimAt(foe)) == 0) return pause();
  }
  if (gap > attack.MaxRange || (me.weapon && !me.weapon->IsReady())) return;
  if (!me.weapon && me.seat && match.Chance(0.08f) && me.Throw(AimAt(foe)) == 0) return pause();
  me.PressAttack(AimAt(foe));
  if (attack.IsSkillDown)
    myReleaseTime = match.Now() + Ms(match.Random(0.5f, 1.4f));
  else
    me.ReleaseAttack(AimAt(foe), false);
  pause();
}

// Walks up to where its attack reaches, and circles there.
void Robot::Close(Fighter& foe) {
  float reach = me.AttackSkill().MaxRange * 0.7f + foe.Radius();
  if (Distance(me.Pos(), foe.Pos()) > reach + 1.5f || !match.ground.IsClear(me.Pos(), foe.Pos()))
    return void(me.GoTo(foe.Pos()));
  if (match.Chance(0.15f)) mySide = -mySide;
  Vector3 back = Distance(foe.Pos(), me.Pos()) > 0.05f ? Towards(foe.Pos(), me.Pos()) : Ahead(me.Rot());
  float angle = me.seat ? mySide * std::min(35.f, 90 / reach) : 0;
  Vector3 place = foe.Pos() + Quaternion::Euler(0, angle, 0) * back * reach;
  Distance(place, me.Pos()) > 0.35f ? void(me.GoTo(place)) : me.Halt();
}

void Robot::Roam() {
  if (auto* foe = match.peace ? nullptr : me.NearestFoe(kAnywhere)) return void(me.GoTo(foe->Pos()));
  if (match.peace && match.phase == Match::Phase::Playing) return me.Halt();
  if (Distance(me.Pos(), myRoamPlace) < 1 || !me.GoTo(myRoamPlace)) myRoamPlace = match.Around(me.Pos(), 10);
}

}  // namespace sim
