#include "battle/objects/fixtures.h"

#include "battle/actions/action_agent.h"
#include "battle/objects/entity_holders.h"
#include "battle/triggers/trigger_manager.h"
#include "engine/register_component.h"
#include "model/track.h"
#include "presentation/visible_judger.h"

[[maybe_unused]] static const bool sRegistered =
    RegisterClasses<FixtureObject, FixtureBlockObject, FixtureFactionObject, FixtureSkillObject, GameToy,
                    ActionBattleObject, SweepRobotObject>();

// DoStart is called once an object has its entity, the record in the match, and DoRemove when that leaves the match.

// ---- fixtures

int32_t FixtureObject::GetHp() const { return myFixtureEntity()->Hp; }
const PropMap& FixtureObject::GetBattlePropDict() const { return myFixtureEntity()->FixtureInfo()->BattlePropDict; }
bool FixtureObject::IsInCamera() const { return !myVisibleJudger || myVisibleJudger->myVisible; }

void FixtureObject::SetHp(int32_t hp, ChangeHpType changeType) {
  myFixtureEntity()->Hp = std::min(hp, GetBattleProp(PropType::MaxHp));
  FireHpUpdated();
}

void FixtureObject::HandleOnDamage(IBattleObject* source, int32_t damageValue, bool playDamageAnimation) {
  if (!playDamageAnimation || !myHasDamageAnim || !myAnimator || !IsInCamera()) return;
  if (GetHp() <= 0) return;      // The fixture's end has effects of its own.
  myAnimator->SetEnabled(true);  // Templates may leave it off until there is something to show.
  myAnimator->Play("damage", myDamageAnimLayerIndex);
}

void FixtureObject::DoRemove(bool immediate) {
  if (myUseDefaultDestroyEffect) PlayOnSelf(TriggerManager::GetGlobalPrefab(&TriggerManager::myFixtureDestroyTrigger));
  PlayOnSelf(myDestroyEffectPrefab);
  MyGameObject::DoRemove(immediate);
}

void FixtureBlockObject::DoStart() {
  FixtureObject::DoStart();
  SetNavAreaClosed(myEntity.To<FixtureBlockEntity>().NavMask, /*closed=*/true);
}

void FixtureBlockObject::DoRemove(bool immediate) {
  FixtureObject::DoRemove(immediate);
  SetNavAreaClosed(myEntity.To<FixtureBlockEntity>().NavMask, /*closed=*/false);
}

void FixtureFactionObject::PlayFactionEffect() {
  if (!myFactionEffect) myFactionEffect = PlayOnSelf(FactionEffectTrigger);
}

void FixtureFactionObject::StopFactionEffect() { myFactionEffect.End(); }

// ---- toys

void GameToy::SetSource(SceneObject* source) { mySource = dynamic_cast<MyGameObject*>(source); }

void GameToy::DoAppear() {
  int64_t created = myEntity.To<GameToyEntity>().CreateTime();
  // By the same seed, all clients choose the same of several effects.
  PlayOnSelf(myAppearTriggerPrefab, TriggerParams::Of({{"random_seed", created}}));

  // A toy that has just been made jumps from its source to its place. It is set to the source here. The effect then
  // carries it to `target`, a node that marks its place.
  constexpr float kNewFor = 0.2f;  // seconds
  if (!myDropTriggerPrefab || !mySource || TimeManager::CalcTimeElapsed(created) >= kNewFor) return;
  auto* target = new Node("tmpDropTarget");
  target->SetPosition(node->Position());
  target->SetRotation(node->Rotation());
  node->SetPosition(mySource->node->Position());
  TriggerManager::ExecuteTrigger(myDropTriggerPrefab, node, target);
  constexpr float kLongestJump = 2;  // seconds
  target->Destroy(kLongestJump);
}

void GameToy::DoRemove(bool immediate) {
  // What falls off the map vanishes without an effect. This is asked first, as OnRemove drops all actions.
  if (!myActionAgent->IsCurrentActionType(MyActionType::Fall)) PlayOnSelf(DestroyEffectPrefab);
  myActionAgent->OnRemove();
  ActionObject::DoRemove(immediate);
}

// ---- things that run actions

int32_t ActionBattleObject::GetHp() const { return myActionBattleEntity()->Hp; }
void ActionBattleObject::SetHp(int32_t hp, ChangeHpType changeType) { myActionBattleEntity()->Hp = hp; }

const PropMap& ActionBattleObject::GetBattlePropDict() const {
  return myActionBattleEntity()->ActionBattleInfo()->PropDict;
}

// Shakes the fixture. While it still shakes, the next hit uses a twin of the state, as a state can't fade into itself.
void ActionBattleObject::HandleOnDamage(IBattleObject* source, int32_t damageValue, bool playDamageAnimation) {
  if (!playDamageAnimation || !myAnimator) return;
  auto current = myAnimator->CurrentState();
  // Nothing is to do if it shakes without end, or is about to begin.
  if (current.Is("damage") ? current.loop : myAnimator->NextState().Is("damage")) return;
  myAnimator->CrossFade(current.Is("damage") ? "damage 0" : "damage", /*seconds=*/0.1f);
}

void ActionBattleObject::DoRemove(bool immediate) {
  myActionAgent->OnRemove();
  ActionObject::DoRemove(immediate);
}

void SweepRobotObject::DoStart() {
  ActionBattleObject::DoStart();
  SetStartTime();
  Track = AnimationManager::GetAnimationData(mySweepRobotEntity()->SweepRobotInfo()->AnimationTrackName);
}

// The server starts a new run, from this second of the track on.
void SweepRobotObject::RestartMove(int32_t relativeStartTime, float startAnimTime, float speed) {
  auto entity = mySweepRobotEntity();
  entity->RelativeStartTime = relativeStartTime;
  entity->StartAnimTime = startAnimTime;
  entity->Speed = speed;
  SetStartTime();
}

void SweepRobotObject::SetStartTime() {
  StartTime = FrameTime::realNow - TimeManager::CalcTimeElapsed(mySweepRobotEntity()->StartTime());
}

// Goes round and round its track. The run began at StartTime, and at the second StartAnimTime of the track.
void SweepRobotObject::EachFrame() {
  if (myDestroying || !Track || Track->GetTotalTime() <= 0) return;
  auto entity = mySweepRobotEntity();
  double time = entity->StartAnimTime + (FrameTime::realNow - StartTime) * entity->Speed;
  PlaceOnTrack(*Track, std::fmod(time, Track->GetTotalTime()));
}

void SweepRobotObject::DoRemove(bool immediate) {
  ActionBattleObject::DoRemove(immediate);
  PlayOnSelf(myDestroyEffectPrefab);
}
