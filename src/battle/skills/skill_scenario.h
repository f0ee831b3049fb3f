#pragma once
// The scene object of one cast of a skill. The server runs the skill; this shows it, keeps its time, and is the
// parent of its effects.

#include "battle/objects/my_game_object.h"
#include "battle/triggers/effect_handle.h"

class MyCharacter;
class SPAssistant;
struct SkillEntity;
struct SkillInfo;

class SkillScenario : public MyGameObject {
 public:
  // ---- what its template tells the caster's action, the grass and the HUD
  Weak<SPAssistant> myAssistant;
  bool myUseGlobalSkillCharacterSoundTriggerSmall = true, myUseGlobalSkillCharacterSoundTriggerBig = true;
  bool myShowCharacterInGrass = false, myShowWeaponInGrass = true;
  bool myClearAngerOnSkillEnd = false;
  float myClearAngerTime = 0;

  Weak<Node> mySource;                          // the character who uses the skill
  Weak<Node> mySkillTarget;                     // null, unless TryCreatePositionTarget has made one
  IBattleObject* mySourceBattleObject() const;  // may be null
  Ref<SkillEntity> mySkillEntity() const;
  Ptr<const SkillInfo> Info() const;
  int32_t GetSkillID() const;  // class id of the skill
  void TryCreatePositionTarget();

  // ---- its course, at the entity's speed
  float myTimeElapsed = 0;
  bool myIntonateEnd = false;
  bool myActionEnd = false;  // the caster's action ends once it sees this
  bool IsBreak = false;
  void SetIntonateEnd();
  void NotifyEnd(float delay, bool isBreak);
  Event<SkillScenario&> OnIntonateEnd, OnActionEnd;  // each is raised once

  // ---- its effects: those with a name, which hits end, and those that the server starts and ends by a key
  void RegistNamedTrigger(const Text& name, const TriggerRun& trigger);
  TriggerRun GetNamedTrigger(std::string_view name) const;  // without such an effect a dead run, whose End does nothing
  void StartSkillClientTrigger(int32_t key, int32_t triggerId, const Ref<TriggerParams>& param);
  void EndSkillClientTrigger(int32_t key);
  void PlayKillEffect(MyCharacter& character, const Ref<TriggerParams>& param);

  void SetSource(SceneObject* source) override;
  void MoveBulletEffects(const Vector3& pos) override;
  void Started() override;
  void EachFrame() override;
  COMPONENT(SkillScenario, MyGameObject, myUseGlobalKillEffect, myUseGlobalSkillCharacterSoundTriggerSmall,
            myUseGlobalSkillCharacterSoundTriggerBig, myMoveTrigger, myShowCharacterInGrass, myShowWeaponInGrass,
            myClearAngerOnSkillEnd, myClearAngerTime, Optional, myAssistant, myTriggerPrefab, myBreakTriggerPrefab,
            myKillEffectPrefab)

 private:
  void SetActionEnd();

  Weak<Node> myTriggerPrefab, myBreakTriggerPrefab, myKillEffectPrefab;  // at its start, at each end, at a kill
  bool myUseGlobalKillEffect = true;
  List<Text> myMoveTrigger;  // the named effects that go with a transferred bullet
  Map<Text, TriggerRun> myNamedTriggerMap;
  Map<int32_t, TriggerRun> myClientTriggerDict;
};

// The base of what stands beside a scenario on its node.
class SkillPart : public Component {
 public:
  SkillScenario& Scenario() const;
  COMPONENT(SkillPart, Component)
};

// The object that assists a skill.
class SPAssistant : public SkillPart {
 public:
  Weak<MyGameObject> myObj();  // may be null
  void CreateObject();         // finds the object again
  COMPONENT(SPAssistant, SkillPart)

 private:
  Weak<MyGameObject> myFound;
  bool myObjInited = false;
};

// Gives a skill a point as its target.
class SPPositionTarget : public Component {
 public:
  Vector3 myTargetPos;
  Node* DoCreateTarget(SkillScenario& skill);
  void DoUpdatePos();
  void Destroyed() override;
  COMPONENT(SPPositionTarget, Component, myRelativeToSource, myOffset, myFixToGround, myGroundHeightFix)

 private:
  bool myRelativeToSource = false, myFixToGround = true;
  Vector3 myOffset;
  float myGroundHeightFix = 1.5f;
  Weak<Node> myTargetObj;
  Weak<SkillScenario> mySkillScenario;
};
