#pragma once
// Things that stand in the arena and take hits. What each kind does is told beside its configuration
// (model/scenery_info.h, and model/item_info.h for toys).

#include "battle/objects/my_game_object.h"
#include "model/moving_entities.h"
#include "model/scene_entities.h"

class MyActionBattleInfo;
class MyFixtureBlockInfo;
class MyFixtureInfo;
class MyFixtureSkillInfo;
class MyGameToyInfo;
class MySweepRobotInfo;
class VisibleJudger;
struct AnimationData;

class FixtureObject : public MyGameObject, public IBattleObject, public IAnimatorObject {
 public:
  Weak<MyFixtureInfo> myFixtureInfo;
  Weak<Animator> myAnimator;
  Weak<VisibleJudger> myVisibleJudger;
  Weak<Node> myDestroyEffectPrefab, myHpSliderPrefab;
  bool myUseDefaultDestroyEffect = true, myHasDamageAnim = false;
  int32_t myDamageAnimLayerIndex = 0;

  Ref<FixtureEntity> myFixtureEntity() const { return myEntity.As<FixtureEntity>(); }
  Weak<Animator> GetAnimator() const override { return myAnimator; }
  int32_t GetHp() const override;
  void SetHp(int32_t hp, ChangeHpType changeType) override;
  const PropMap& GetBattlePropDict() const override;
  Weak<Node> HpSliderPrefab() const override { return myHpSliderPrefab; }
  bool IsInCamera() const override;
  void HandleOnDamage(IBattleObject* source, int32_t damageValue, bool playDamageAnimation) override;
  void DoRemove(bool immediate) override;
  COMPONENT(FixtureObject, MyGameObject, myHpSliderPrefab, myUseDefaultDestroyEffect, myHasDamageAnim,
            myDamageAnimLayerIndex, Optional, myFixtureInfo, myAnimator, myVisibleJudger, myDestroyEffectPrefab)
};

// Closes an area of the navigation mesh while it stands.
class FixtureBlockObject : public FixtureObject {
 public:
  Weak<MyFixtureBlockInfo> myFixtureBlockInfo;
  void DoStart() override;
  void DoRemove(bool immediate) override;
  COMPONENT(FixtureBlockObject, FixtureObject, Optional, myFixtureBlockInfo)
};

// Shines while its faction has enough gems to win.
class FixtureFactionObject : public FixtureObject {
 public:
  int32_t Faction = 0;
  Weak<Node> FactionEffectTrigger;
  void PlayFactionEffect();
  void StopFactionEffect();
  COMPONENT(FixtureFactionObject, FixtureObject, Faction, FactionEffectTrigger)

 private:
  EffectHandle myFactionEffect;
};

class FixtureSkillObject : public FixtureObject {
 public:
  Weak<MyFixtureSkillInfo> myFixtureSkillInfo;
  COMPONENT(FixtureSkillObject, FixtureObject, Optional, myFixtureSkillInfo)
};

class GameToy : public ActionObject, public IBattleObject {
 public:
  Weak<MyGameToyInfo> myToyInfo;
  Weak<Node> myAppearTriggerPrefab, myDropTriggerPrefab, DestroyEffectPrefab;
  Weak<MyGameObject> mySource;  // the character who put the toy there
  void DoAppear();
  void SetSource(SceneObject* source) override;
  void PlayToyAppear() override { DoAppear(); }
  void DoRemove(bool immediate) override;
  COMPONENT(GameToy, ActionObject, myAppearTriggerPrefab, myDropTriggerPrefab, DestroyEffectPrefab, Optional, myToyInfo)
};

// Something that takes hits and runs actions without being a character.
class ActionBattleObject : public ActionObject, public IBattleObject, public IAnimatorObject {
 public:
  Weak<MyActionBattleInfo> myActionBattleInfo;
  Weak<Animator> myAnimator;
  Ref<ActionBattleEntity> myActionBattleEntity() const { return myEntity.As<ActionBattleEntity>(); }
  Weak<Animator> GetAnimator() const override { return myAnimator; }
  int32_t GetFaction() const override { return kMonsterFaction; }
  int32_t GetHp() const override;
  void SetHp(int32_t hp, ChangeHpType changeType) override;
  const PropMap& GetBattlePropDict() const override;
  void HandleOnDamage(IBattleObject* source, int32_t damageValue, bool playDamageAnimation) override;
  void DoRemove(bool immediate) override;
  COMPONENT(ActionBattleObject, ActionObject, Optional, myActionBattleInfo, myAnimator)
};

// Goes round a track, at the times that the server sets.
class SweepRobotObject : public ActionBattleObject {
 public:
  Weak<MySweepRobotInfo> mySweepRobotInfo;
  Weak<Node> myDestroyEffectPrefab;
  Ref<SweepRobotEntity> mySweepRobotEntity() const { return myEntity.As<SweepRobotEntity>(); }
  void RestartMove(int32_t relativeStartTime, float startAnimTime, float speed);
  void SetStartTime();
  void DoStart() override;
  void DoRemove(bool immediate) override;
  void EachFrame() override;
  COMPONENT(SweepRobotObject, ActionBattleObject, myDestroyEffectPrefab, Optional, mySweepRobotInfo)

 private:
  double StartTime = 0;  // seconds of the real-time clock at which the present run began
  Ptr<const AnimationData> Track;
};
