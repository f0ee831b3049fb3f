#include "server/game/rovers.h"

#include "model/action_path.h"
#include "model/formula.h"
#include "model/game_entity_manager.h"
#include "model/moving_entities.h"
#include "model/scene_entities.h"
#include "protocol/msg_type.h"
#include "server/game/fighter.h"

namespace sim {
namespace {

// A thing that goes along a track of its own, and can hurt whom it meets there.
template <class Entity, class Info>
class Rover : public BodyOf<Entity, Info> {
 public:
  Rover(Match& match, int32_t classId, Vector3 pos, Quaternion rot) : BodyOf<Entity, Info>(match, classId, pos, rot) {
    this->self.RelativeStartTime = match.Now();
    match.targets.push_back(this);
  }

 protected:
  // Puts it where it is on its track after so many seconds, and lets it hit those whom it meets there. `turnsBack`: at
  // the end it goes back the same way, so that a round takes twice as long.
  void Roll(float trackTime, bool hurts, bool turnsBack = false) {
    Roll(this->info.AnimationTrackName, this->info.SkillId, trackTime, hurts, turnsBack);
  }
  // The same, for a class that has its track and skill under other names.
  void Roll(const Text& trackName, int32_t skillId, float trackTime, bool hurts, bool turnsBack) {
    auto& track = *AnimationManager::GetAnimationData(trackName);
    float trackLength = track.GetTotalTime();
    myTrackTime = std::fmod(trackTime, turnsBack ? 2 * trackLength : trackLength);
    float timeOnTrack = trackLength - std::abs(trackLength - myTrackTime);  // On the way back this sinks again.
    // The track has positions of the map, so it doesn't count where the map has placed the thing.
    this->Place(track.Sample(timeOnTrack).pos);
    if (hurts && !this->match.peace) HitFighters(SkillOf(skillId));
  }

  float myTrackTime = 0;  // seconds

 private:
  void HitFighters(const SkillInfo& skill) {
    constexpr float kSecondsBetweenHits = 1;
    auto& match = this->match;
    auto& step = skill.TriggerList[0].template To<HitInfoPhy>();  // the shape, and the statuses that it gives
    // A copy, so that a fighter could leave the match when he is hit.
    for (auto* fighter : std::vector(match.fighters)) {
      if (!fighter->CanBeHit() || fighter->Evades() || match.Now() < mySparedUntil[fighter->Id()]) continue;
      // The track doesn't turn the shape, so it should be round.
      if (!Touches(*step.PhyInfo, this->Pos(), this->Rot(), fighter->Pos(), fighter->HitRadius())) continue;
      mySparedUntil[fighter->Id()] = match.Now() + ToMilliseconds(kSecondsBetweenHits);
      // A status must come from a fighter, so each has his from himself.
      for (int32_t status : step.StatusList) fighter->ApplyAction(status, *fighter, this->Pos());
      fighter->Hurt(skill.AttackValue, {.body = this, .skill = &skill});
    }
  }

  Map<int32_t, int32_t> mySparedUntil;  // by the fighter's id
};

// Beaten (Die), it lies there for DieTime seconds. Then it rushes for as long, and goes on as before.
class Patrol : public Rover<PatrolSkillEntity, PatrolSkillInfo> {
 public:
  Patrol(Match& match, int32_t classId, Vector3 pos, Quaternion rot) : Rover(match, classId, pos, rot) {
    self.Hp = info.MaxHp;
    self.StartForward = true;
  }
  float HitRadius() const override { return self.Die ? 0 : info.RtBodyPhyInfo.To<PhyCircleInfo>().Radius; }

  void Step() override {
    float seconds = match.SecondsSince(self.Die ? self.RelativeDieTime : self.RelativeStartTime);
    float speed = self.Rush ? info.RushSpeed : info.Speed;
    if (!self.Die) Roll(self.StartTrackTime + seconds * speed, /*hurts=*/true, info.LoopType == PartolType::Pingpong);
    if ((self.Die || self.Rush) && seconds >= info.DieTime) StartMoving(/*rush=*/self.Die);
  }

  void TakeBlow(const Blow& blow) override {
    if (self.Die || match.peace) return;
    // It has no properties that could lessen the blow. No cure comes here: cures are for friends, and it has none.
    int32_t damage = std::min(blow.DamageOrCure(/*target=*/{}), self.Hp);
    AnnounceHit(blow, damage);
    self.Hp -= damage;
    if (self.Hp > 0) return;

    self.Die = true;
    self.Paused = true;
    self.RelativeDieTime = match.Now();
    self.Hp = info.MaxHp;  // It has its full health when it moves again.
    // By the first message clients let it stand still, by the second they show that it is beaten.
    match.Announce<PatrolSkillEntityStopMsg>(MsgType::GAME_PATROL_SKILL_ENTITY_STOP,
                                             [&](auto& msg) { msg.EntityId = Id(); });
    match.Announce<PatrolSkillEntityDieMsg>(MsgType::GAME_PATROL_SKILL_ENTITY_DIE,
                                            [&](auto& msg) { msg.EntityId = Id(); });
  }

 private:
  void StartMoving(bool rush) {
    self.Die = false;
    self.Paused = false;
    self.Rush = rush;
    self.RelativeStartTime = match.Now();
    self.StartTrackTime = myTrackTime;
    match.Announce<PatrolSkillEntityMoveMsg>(MsgType::GAME_PATROL_SKILL_ENTITY_MOVE, [&](auto& msg) {
      msg.EntityId = Id();
      msg.RelativeStartTime = match.Now();
      msg.StartTrackTime = myTrackTime;
      msg.StartForward = true;  // The time on the track counts on through the way back.
      msg.Rush = rush;
    });
  }
};

// Harmless until somebody strikes it: then it races for a while.
class Sweeper : public Rover<SweepRobotEntity, SweepRobotInfo> {
 public:
  Sweeper(Match& match, int32_t classId, Vector3 pos, Quaternion rot) : Rover(match, classId, pos, rot) {
    self.Hp = Formula::GetProp(info.PropDict, PropType::MaxHp);
    self.Speed = info.Speed;
  }
  float HitRadius() const override { return gone ? 0 : info.RtBodyPhyInfo.To<PhyCircleInfo>().Radius; }

  void Step() override {
    constexpr float kRaceTime = 4;  // seconds
    float seconds = match.SecondsSince(self.RelativeStartTime);
    bool races = self.Speed != info.Speed;
    Roll(self.StartAnimTime + seconds * self.Speed, /*hurts=*/races);
    if (races && seconds >= kRaceTime) ChangeSpeed(info.Speed);
  }

  void TakeBlow(const Blow& blow) override {
    if (gone || match.peace) return;
    int32_t damage = std::min(blow.DamageOrCure(info.PropDict), self.Hp);  // never a cure, as in Patrol
    AnnounceHit(blow, damage);
    self.Hp -= damage;
    if (self.Hp > 0)
      ChangeSpeed(info.HitSpeed);  // Now it races for some seconds, see Step.
    else
      match.Remove(*this);
  }

 private:
  void ChangeSpeed(float speed) {
    self.RelativeStartTime = match.Now();
    self.StartAnimTime = myTrackTime;
    self.Speed = speed;
    match.Announce<SweepRobotRestartMoveMsg>(MsgType::GAME_SWEEP_ROBOT_RESTART_MOVE, [&](auto& msg) {
      msg.Id = Id();
      msg.RelativeStartTime = match.Now();
      msg.StartAnimTime = myTrackTime;
      msg.Speed = speed;
    });
  }
};

// Struck, it runs through its track once. In peace it does so, too, but hurts nobody.
class Boulder : public Rover<BallEntity, BallInfo> {
 public:
  using Rover::Rover;
  float HitRadius() const override { return self.Moving ? 0 : info.PhyRtBodyInfo->Radius; }

  void Step() override {
    float trackTime = match.SecondsSince(self.RelativeStartTime) * info.AnimSpeed;
    self.Moving = self.Moving && trackTime < AnimationManager::GetAnimationData(info.TrackName)->GetTotalTime();
    // The track ends where it begins. There, at 0, the ball lies while it doesn't move.
    Roll(info.TrackName, info.SkillID, self.Moving ? trackTime : 0, /*hurts=*/self.Moving, /*turnsBack=*/false);
  }

  void TakeBlow(const Blow& blow) override {
    AnnounceHit(blow, /*value=*/0);  // The ball can't be damaged.
    self.Moving = true;
    self.RelativeStartTime = match.Now();
    match.Announce<BallRollMsg>(MsgType::GAME_BALL_ROLL, [&](auto& msg) {
      msg.Id = Id();
      msg.RelativeStartTime = match.Now();
    });
  }
};

}  // namespace

Body* SpawnRover(Match& match, int32_t classId, Vector3 pos, Quaternion rot) {
  if (GameEntityManager::GetInfo<PatrolSkillInfo>(classId)) return &match.Add<Patrol>(classId, pos, rot);
  if (GameEntityManager::GetInfo<SweepRobotInfo>(classId)) return &match.Add<Sweeper>(classId, pos, rot);
  if (GameEntityManager::GetInfo<BallInfo>(classId)) return &match.Add<Boulder>(classId, pos, rot);
  return nullptr;  // It is of another kind.
}

}  // namespace sim
