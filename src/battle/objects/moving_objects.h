/*
 * Places patrols, balls and planes by the time since their start, so a client that joins late
 * finds the right spot without the earlier steps. DoStart takes the track or direction and the
 * start time from the entity, and later frames compute the position anew from these. Bubbles,
 * arrows and fireballs have no motion code here; on removal they tell their action agent before
 * the base class.
 */
#pragma once
// What rolls, floats or flies by itself. Motions are played from the server's start times, the same on all clients.
// What each kind does is told beside its configuration (model/scenery_info.h).

#include "battle/objects/my_game_object.h"
#include "model/moving_entities.h"
#include "model/scene_entities.h"

class MyArrowInfo;
class MyBallInfo;
class MyBubbleInfo;
class MyHuoqiuInfo;
class MyPatrolSkillInfo;
class MyPlaneInfo;
struct AnimationData;

class PatrolSkillObject : public MyGameObject, public IBattleObject, public IAnimatorObject {
 public:
  Weak<MyPatrolSkillInfo> myPatrolSkillInfo;
  Weak<Animator> myAnimator;
  Weak<Node> myMoveTriggerPrefab, myRushTriggerPrefab, myDieTriggerPrefab, myDamageTriggerPrefab;
  Ref<PatrolSkillEntity> myPatrolEntity() const { return myEntity.As<PatrolSkillEntity>(); }
  // Writes the run's data into the entity first, as the start time is derived from it, and clears
  // an earlier death or pause.
  void Move(int32_t relativeStartTime, float trackTime, bool forward, bool rush);
  void Stop();
  void Die();

  Weak<Animator> GetAnimator() const override { return myAnimator; }
  int32_t GetFaction() const override { return kMonsterFaction; }
  int32_t GetHp() const override { return 1; }
  void HandleOnDamage(IBattleObject* source, int32_t damageValue, bool playDamageAnimation) override;
  void DoStart() override;
  // On a 4 s track at speed 1, started forward, a Pingpong run is in its second round after 5 s,
  // so the patrol is placed at 4 - 1 = 3 s; other loop types start over and are at 1 s.
  void EachFrame() override;
  COMPONENT(PatrolSkillObject, MyGameObject, myMoveTriggerPrefab, myRushTriggerPrefab, myDieTriggerPrefab,
            myDamageTriggerPrefab, Optional, myPatrolSkillInfo, myAnimator)

 private:
  double ServerStartTime() const;  // when the present run began, by the frame clock
  Ptr<const AnimationData> myTrack;
  double myStartTime = 0;
  EffectHandle myMoveTrigger, myRushTrigger, myDieTrigger;
};

class BallObject : public MyGameObject, public IBattleObject {
 public:
  Weak<MyBallInfo> myBallInfo;
  Ref<BallEntity> myBallEntity() const { return myEntity.As<BallEntity>(); }
  void StartRoll(const Vector3& dir, const Vector3& startPos, int32_t relativeStartTime, float length);
  int32_t GetHp() const override { return 100000; }
  const PropMap& GetBattlePropDict() const override;
  void DoStart() override;
  COMPONENT(BallObject, MyGameObject, Optional, myBallInfo)

 private:
  // Elapsed seconds times AnimSpeed give the point on the track: 3 s after the start at speed 2 it
  // is 6. If that is already the end or beyond, the ball isn't placed at all.
  Routine Roll(int64_t startTime);
  Ptr<const AnimationData> myTrack;
  RoutineSlot myRoll;
};

class Bubble : public ActionObject, public IBattleObject {
 public:
  Weak<MyBubbleInfo> myBubbleInfo;
  Weak<Animator> myAnimator;
  Weak<Node> DestroyEffectPrefab;
  Ref<BubbleEntity> myBubbleEntity() const { return myEntity.As<BubbleEntity>(); }
  bool Visible() const override { return myHidingReasons == 0; }
  void SetVisible(bool shown, int32_t reason);  // a VisibleFlag
  void DoFloatAnimation();
  void DoStart() override;
  void DoRemove(bool immediate) override;
  COMPONENT(Bubble, ActionObject, DestroyEffectPrefab, Optional, myBubbleInfo, myAnimator)

 private:
  // Zero means visible. A bubble hidden for two different reasons stays hidden when one is taken
  // away.
  int32_t myHidingReasons = 0;
};

class PlaneObject : public MyGameObject {
 public:
  Event<PlaneObject*> OnPosUpdated;
  Weak<MyPlaneInfo> myPlaneInfo;
  Ref<PlaneEntity> myPlaneEntity() const { return myEntity.As<PlaneEntity>(); }
  void UpdatePos();  // called in each frame
  void DoStart() override;
  void EachFrame() override;
  COMPONENT(PlaneObject, MyGameObject, Optional, myPlaneInfo)

 private:
  double myStartTime = 0;  // seconds of the real-time clock at which the flight began
  // Unit vector towards EndPos, which sets no limit to the flight: after 3 s at speed 10 the plane
  // is 30 units from StartPos.
  Vector3 myDir;
};

class ArrowObj : public ActionObject {
 public:
  Weak<MyArrowInfo> myArrowInfo;
  Weak<Node> myTrail;
  Ref<ArrowEntity> myArrowEntity() const { return myEntity.As<ArrowEntity>(); }
  void DoStart() override;
  // Stops listening for actions before the agent is told of the removal.
  void DoRemove(bool immediate) override;
  COMPONENT(ArrowObj, ActionObject, myTrail, Optional, myArrowInfo)

 private:
  void MyActionAgent_OnActionStart(Node* obj, BaseAction& action);
};

// A fireball.
class Huoqiu : public ActionObject {
 public:
  Weak<MyHuoqiuInfo> myHuoqiuINfo;
  void DoRemove(bool immediate) override;
  COMPONENT(Huoqiu, ActionObject, Optional, myHuoqiuINfo)
};
