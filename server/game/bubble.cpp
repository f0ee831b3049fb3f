#include "server/game/bubble.h"

#include "model/action_path.h"
#include "model/formula.h"
#include "model/item_actions.h"
#include "model/skill_steps.h"
#include "model/status_actions.h"
#include "server/game/mode.h"

namespace sim {

// Some bubbles grow in front of the caster for a while (ScaleTime) before they fly.
void Bubble::Begin(const StInfoShootBubble& step, float scale, const PropMap& props) {
  myProps = props;
  self.Scale = scale;  // its full size, for clients that come later; the others see it grow
  if (step.ScaleTime <= 0) return Fly(step);

  StartAction<BubbleScaleActionEntity>([&](auto& it) {
    it.SourceId = myCaster.Id();
    it.Offset = step.Offset;
    it.StartScale = scale;  // FromScale and ToScale are shares of it.
    it.Time = step.ScaleTime;
    it.FromScale = step.FromScale;
    it.ToScale = step.ToScale;
  });
  match.After(step.ScaleTime, [this, &step] {
    if (!gone) Fly(step);
  });
}

void Bubble::Fly(const StInfoShootBubble& step) {
  // Until now the bubble was in front of the caster, who may have walked on since it began to grow.
  Vector3 from = myCaster.Pos();
  Place(from + myCaster.Rot() * step.Offset * self.Scale);
  auto flight = Filled<BubbleFlyActionEntity>([&](auto& it) {
    it.StartPos = Pos();
    it.Rot = Rot();
    it.Speed = step.Speed * self.Scale;
    it.Acceleration = step.Acceleration * self.Scale;
    it.AccelerateTime = step.AccelerateTime;
    it.Duration = step.FlyTime;
    // As far as the bubble gets in FlyTime at its first speed, or up to a wall. Its acceleration only changes when it
    // is there.
    //
    // The bubble may have begun behind a wall already, so the first wall is looked for from the caster's place. If he
    // leans against one, that is at his feet. The bubble then still flies the short way that it is away from him, and
    // so reaches a foe who stands beside him at the wall.
    it.Dist = Distance(Pos(), match.ground.Reach(from, Pos() + Ahead(Rot()) * (it.Speed * step.FlyTime)));
  });
  StartAction(flight).onStep = [this, flight](float seconds) {
    auto pose = PoseAt(*flight, seconds);
    Place(pose.pos);
    if (TryTrap()) return kDone;
    if (!pose.over) return kGoesOn;
    match.After(0, [this] {  // once this action has ended
      if (!gone) Rest();
    });
    return kDone;
  };
}

// The bubble has flown its way. For a moment it stays there, and still traps a foe who comes near.
void Bubble::Rest() {
  StartAction(New<BubbleNormalActionEntity>()).onStep = [this](float seconds) {
    constexpr float kRestTime = 0.5f;  // seconds
    if (TryTrap()) return kDone;
    if (seconds < kRestTime) return kGoesOn;
    match.Remove(*this);
    return kDone;
  };
}

// Traps the first foe whom the bubble touches. False when there is none.
bool Bubble::TryTrap() {
  if (match.peace) return false;
  for (auto* foe : match.fighters) {
    if (!foe->IsFoeOf(myCaster) || !foe->CanBeHit() || !foe->CanBeMoved() || foe->Evades()) continue;
    if (!Touches(*info.PhyInfo, Pos(), Rot(), foe->Pos(), foe->HitRadius(), Vector3{1, 1, 1} * self.Scale)) continue;
    Trap(*foe);
    return true;
  }
  return false;
}

// Closes the bubble around a foe, who can do nothing until it bursts.
void Bubble::Trap(Fighter& foe) {
  auto status = Filled<CoveredByBubbleActionEntity>([&](auto& it) {
    it.BubbleId = Id();
    it.UseGlobalEffect = true;  // Clients also play the effect that all statuses of this type have.
  });
  StartAction<BubbleCoverActionEntity>([&](auto& it) {
    it.CharacterId = foe.Id();
    it.BubbleId = Id();
  });
  foe.Place(match.ground.Nearest(Pos()));
  // The caster's properties can make it last longer. The factor only counts for stuns and knock-downs.
  float seconds = Formula::GetTime(myProps, status->ActionType, info.LifeTime, /*stunWeakFactor=*/1);
  foe.StartAction(status, seconds).onEnd = [this, &foe](bool isBreak) {
    match.Remove(*this);  // The bubble leaves the map. The object stays valid until the end of this step at least.
    if (isBreak) return;  // The foe was freed early. Only a bubble that lasts to its end hurts when it bursts.
    // Clients have moved the foe to the bubble's middle by themselves. The blow must find him where he really is.
    foe.AnnouncePose();
    foe.TakeBlow({.source = myCaster, .skill = SkillOf(info.BrokenSkillId), .from = myCaster.Pos()});
  };
  match.mode->FighterAttacked(foe);  // As a grip does, the bubble counts as an attack.
}

}  // namespace sim
