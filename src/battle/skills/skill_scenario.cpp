#include "battle/skills/skill_scenario.h"

#include "battle/match/utils.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/my_character.h"
#include "battle/objects/weapon.h"
#include "battle/skills/skill_lookup.h"
#include "battle/triggers/position_trigger.h"
#include "battle/triggers/trigger_manager.h"
#include "engine/physics.h"
#include "model/formula.h"
#include "model/game_entity_manager.h"
#include "model/moving_entities.h"

REGISTER_COMPONENT(SkillScenario)
REGISTER_COMPONENT(SkillPart)
REGISTER_COMPONENT(SPAssistant)
REGISTER_COMPONENT(SPPositionTarget)

Ref<SkillEntity> SkillScenario::mySkillEntity() const { return myEntity.As<SkillEntity>(); }
Ptr<const SkillInfo> SkillScenario::Info() const { return FindSkillInfo(GetSkillID()); }
int32_t SkillScenario::GetSkillID() const { return myEntity->_ClassID; }
IBattleObject* SkillScenario::mySourceBattleObject() const {
  return mySource ? mySource->Get<IBattleObject>().get() : nullptr;
}

void SkillScenario::SetSource(SceneObject* source) {
  auto* object = dynamic_cast<MyGameObject*>(source);
  mySource = object ? object->node : nullptr;
}

void SkillScenario::TryCreatePositionTarget() {
  if (auto part = node->Get<SPPositionTarget>()) mySkillTarget = part->DoCreateTarget(*this);
}

// ---- the skill's course

// Runs the skill's main effect. If the skill began some time ago, the effect leaves out as much of its beginning.
void SkillScenario::Started() {
  if (!myEntity || !myEntity->Game()) return;
  if (!mySkillTarget && mySource) TryCreatePositionTarget();
  float age = TimeManager::CalcTimeElapsed(mySkillEntity()->StartTime());
  TriggerManager::ExecuteTrigger(myTriggerPrefab, mySource, mySkillTarget, node, /*param=*/{},
                                 /*parentTrigger=*/nullptr, age);
}

void SkillScenario::EachFrame() {
  if (!myEntity) return;
  myTimeElapsed += FrameTime::delta * mySkillEntity()->Speed;
  // The wind-up ends after its time, if SetIntonateEnd hasn't ended it before.
  if (myIntonateEnd) return;
  float length = Info()->IntonateLength;
  if (length > 0 && myTimeElapsed > length) SetIntonateEnd();
}

// Called once, as EachFrame asks for myIntonateEnd before.
void SkillScenario::SetIntonateEnd() {
  myIntonateEnd = true;
  OnIntonateEnd(*this);
}

// `delay`: seconds until the caster's action ends. The "break" effect runs at each end, not only if `isBreak`.
void SkillScenario::NotifyEnd(float delay, bool isBreak) {
  IsBreak = isBreak;
  if (delay > 0)
    After(delay, [this] { SetActionEnd(); });
  else
    SetActionEnd();
  TriggerManager::ExecuteTrigger(myBreakTriggerPrefab, mySource, mySkillTarget, node);
}

// The caster's action of this skill is over; whoever waits for that is told once.
void SkillScenario::SetActionEnd() {
  if (!myActionEnd) {
    myActionEnd = true;
    OnActionEnd(*this);
  }
}

// ---- the skill's effects

void SkillScenario::RegistNamedTrigger(const Text& name, const TriggerRun& trigger) {
  myNamedTriggerMap[name] = trigger;
}

TriggerRun SkillScenario::GetNamedTrigger(std::string_view name) const { return myNamedTriggerMap.Get(name); }

// The skill's bullet has been moved to another place. The effects that show the bullet go there, too.
void SkillScenario::MoveBulletEffects(const Vector3& pos) {
  for (auto& name : myMoveTrigger)
    if (auto* root = GetNamedTrigger(name).GetNode())
      if (auto position = root->Get<PositionTrigger>()) position->UpdatePos(pos);
}

// `key` is the number by which the effect is ended again. The next one with the same key takes its place.
void SkillScenario::StartSkillClientTrigger(int32_t key, int32_t triggerId, const Ref<TriggerParams>& param) {
  EndSkillClientTrigger(key);
  if (auto run = TriggerManager::ExecuteTrigger(triggerId, mySource, mySkillTarget, node, param))
    myClientTriggerDict[key] = run;
}

void SkillScenario::EndSkillClientTrigger(int32_t key) {
  auto run = myClientTriggerDict.Get(key);
  myClientTriggerDict.erase(key);
  run.End();  // does nothing if there was no effect with this key
}

// The skill has killed this character. Runs the effect of all kills, unless the skill forgoes that, and its own effect.
void SkillScenario::PlayKillEffect(MyCharacter& character, const Ref<TriggerParams>& param) {
  if (myUseGlobalKillEffect)
    TriggerManager::ExecuteGlobal(&TriggerManager::myKillEffectTrigger, /*source=*/character.node, /*target=*/mySource,
                                  node, param);
  TriggerManager::ExecuteTrigger(myKillEffectPrefab, /*source=*/character.node, /*target=*/mySource, node, param);
}

// ---- the skill's parts

SkillScenario& SkillPart::Scenario() const { return *node->Get<SkillScenario>(); }

Weak<MyGameObject> SPAssistant::myObj() {
  if (!myObjInited) CreateObject();
  return myFound;
}

void SPAssistant::CreateObject() {
  myObjInited = true;
  myFound = GameObjectManager::Find(Scenario().mySkillEntity()->AssistantId);
}

// Some skills aim at a place. An empty node, which this returns, then stands there as their target.
Node* SPPositionTarget::DoCreateTarget(SkillScenario& skill) {
  mySkillScenario = &skill;
  if (!myTargetObj) myTargetObj = new Node("PositionTarget_" + std::to_string(skill.GetSkillID()));
  DoUpdatePos();
  return myTargetObj.get();
}

static Quaternion LookLevel(const Vector3& dir) { return Quaternion::LookRotation({dir.x, 0, dir.z}); }

// Puts the point to its place, which lies by myOffset beside the source or the target that a script has given the
// skill. Without such a target it lies beside the place at which the skill aims.
void SPPositionTarget::DoUpdatePos() {
  auto& skill = *mySkillScenario;
  auto& source = skill.mySource;
  auto& target = skill.mySkillTarget;
  Vector3 from = source->Position();
  Vector3 base = skill.mySkillEntity()->TargetPos;
  if (myRelativeToSource)
    base = from;
  else if (target)
    base = target->Position();
  Quaternion aim = source->Rotation();
  if (target && target != source) aim = LookLevel(target->Position() - from);
  myTargetPos = base + aim * myOffset;

  Vector3 toTarget = myTargetPos - from;
  // If something stands in the way, the point lies before it.
  if (auto hit = Physics::Raycast({from, toTarget.Normalized()}, toTarget.Length(), Layers::Mask({"Default"})))
    myTargetPos = hit->point;
  if (myFixToGround) myTargetPos.y = Utils::GroundHeight() + myGroundHeightFix;
  myTargetObj->SetPosition(myTargetPos);
  myTargetObj->SetRotation(LookLevel(myTargetPos - from));
}

void SPPositionTarget::Destroyed() {
  if (myTargetObj) myTargetObj->Destroy();
}
