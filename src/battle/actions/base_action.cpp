#include "battle/actions/base_action.h"

#include "battle/actions/action_kit.h"
#include "battle/objects/items.h"
#include "core/enum_names.h"

namespace {

// Does one step of an action. If it fails, that is only logged, and the next step follows.
template <class F>
void LogExceptions(const BaseAction& action, const char* name, F step) {
  try {
    step();
  } catch (const std::exception& error) {
    LogUtils::Error("{} excep, action = {}\nexcep:{}", name, action.ToString(), error.what());
  }
}

// Whether `time` seconds have passed since the start. A time below 0 never ends.
bool IsUp(float time, int64_t startTime) { return time >= 0 && TimeManager::CalcTimeElapsed(startTime) >= time; }

}  // namespace

std::string BaseAction::ToString() const {
  std::string_view kind = typeid(*this).name();  // the compiler's name of the class begins with its length
  auto entity = myObject ? myObject->myEntity : nullptr;
  return fmt::format("{} type:{} actionId:{} objId:{} objClassId:{}", kind.substr(kind.find_first_not_of("0123456789")),
                     myEntity ? NameOf(myType()) : "", myEntity ? myEntity->ActionId : 0, entity ? entity->Id : 0,
                     entity ? entity->_ClassID : 0);
}

void BaseAction::Init(const Ref<ActionEntity>& entity, MyGameObject* mgo, ActionAgent& actionAgent) {
  myEntity = entity;
  entity->Handler = actionAgent.myHandler.get();  // the list of what the object runs, which knows its match
  myObject = mgo;
  myActionAgent = &actionAgent;
  auto game = entity->Handler && entity->Handler->Entity ? entity->Handler->Entity->Game() : nullptr;
  // Without a match, as in the lobby, the action starts now.
  myMatchInitTime = game ? game->InitTime : TimeManager::GetTime() - entity->RelativeStartTime;
  myInited = true;
  AwakeImpl();
}

void BaseAction::StartAction() {
  LogExceptions(*this, "StartAction", [&] {
    // Both faults are only reported. The action starts all the same.
    if (!myInited) LogUtils::Error("action not inited while start, action = {}", ToString());
    if (myStarted) LogUtils::Error("action started while start, action = {}", ToString());
    myStarted = true;
    StartImpl();
    myActionAgent->FireActionStart(*this);
  });
}

void BaseAction::UpdateAction() {
  if (myStarted && !myShouldEnd) LogExceptions(*this, "UpdateAction", [&] { UpdateImpl(); });
}

void BaseAction::PauseAction() {
  if (myStarted && !myShouldEnd) PauseImpl();
}

void BaseAction::ResumeAction() {
  if (myStarted && !myShouldEnd) ResumeImpl();
}

void BaseAction::EndAction(bool isBreak, BaseAction* nextAction) {
  if (!myInited) return LogUtils::Error("action not inited while end, action = {}", ToString());
  if (!myStarted) return LogUtils::Error("action not started while end, action = {}", ToString());
  myInited = false;
  myStarted = false;
  myEnded = true;
  LogExceptions(*this, "EndAction", [&] { EndImpl(isBreak, nextAction); });
  LogExceptions(*this, "EndAction", [&] { Release(); });
  ReleaseAll();  // Unlike Release, which each kind fills, this ends what BaseAction itself holds.
  LogExceptions(*this, "EndAction", [&] { OnEnd(*this); });
}

// Takes the place of EndAction when the object leaves the match, or goes with its scene.
void BaseAction::Abandon(bool withScene) {
  if (withScene) {  // All that the action has changed in the scene goes, too. Nobody is told.
    LogExceptions(*this, "ClearOnSceneDestroy", [&] { ClearOnSceneDestroy(); });
  } else {
    // Unlike after an end, listeners are told first, and find the action as it ran.
    LogExceptions(*this, "ClearOnDestroy", [&] { OnEnd(*this); });
    LogExceptions(*this, "ClearOnDestroy", [&] { ClearOnDestroy(); });
    LogExceptions(*this, "ClearOnDestroy", [&] { Release(); });
  }
  ReleaseAll();
}

// Takes back RedirectObservers, which the session remembers even when the scene goes, and ends the effect.
void BaseAction::ReleaseAll() {
  if (auto me = MeManager::Instance()) me->UnfollowEntity(myFollowIdentityObj);
  myEffect.End();
}

float BaseAction::SecondsSinceStart() const { return TimeManager::CalcTimeElapsed(RecordStartTime()); }
float BaseAction::DeltaTimeScaled() const { return SpeedScale * FrameTime::delta; }
void BaseAction::EndNow(bool isBreak) { myActionAgent->EndAction(*this, isBreak); }
Node* BaseAction::ObjectNode() const { return myObject->node; }

TriggerRun BaseAction::PlayEffect(int32_t triggerId, float fastForward, Ref<TriggerParams> param) const {
  return TriggerManager::ExecuteTrigger(triggerId, /*source=*/ObjectNode(), /*target=*/ObjectNode(), /*parentObj=*/{},
                                        std::move(param),
                                        /*parentTrigger=*/nullptr, fastForward);
}

void BaseAction::RedirectObservers(const MyCharacter& viewer, int32_t entityId) {
  // Monsters, mounts and helpers all have the player id 0, so the cameras that follow any of them would go there.
  int32_t playerId = viewer.myCharacterEntity()->PlayerID;
  if (playerId >= 1) myFollowIdentityObj = MeManager::Instance()->FollowEntity(playerId, entityId);
}

// ---- the plain bases

void CharacterAction::AwakeImpl() { myCharacter = dynamic_cast<MyCharacter*>(myObject.get()); }
void WeaponAction::AwakeImpl() { myWeapon = dynamic_cast<Weapon*>(myObject.get()); }
void AccessoryAction::AwakeImpl() { myAccessory = dynamic_cast<Accessory*>(myObject.get()); }

void TimedAction::StartImpl() {
  myTime = myEntity.To<TimedActionEntity>().Time;
  myStartTime = RecordStartTime();
}

void TimedAction::UpdateImpl() {
  if (!myPaused && IsUp(myTime, myStartTime)) myShouldEnd = true;
}

void TimedAction::ResetTime() { myStartTime = TimeManager::GetTime(); }

void CharacterTimedAction::StartImpl() {
  myTime = myEntity.To<CharacterTimedActionEntity>().Time;
  myStartTime = RecordStartTime();
}

void CharacterTimedAction::UpdateImpl() {  // Unlike a TimedAction, it also runs out while it is paused.
  if (IsUp(myTime, myStartTime)) myShouldEnd = true;
}

void ImmediateAction::StartImpl() { EndNow(/*isBreak=*/false); }
void SwitchAction::StartImpl() {
  TriggerManager::ExecuteGlobal(&TriggerManager::mySwitchTrigger, /*source=*/ObjectNode(), /*target=*/ObjectNode());
  ImmediateAction::StartImpl();
}

void PickAction::StartImpl() {
  TriggerManager::ExecuteGlobal(&TriggerManager::myPickTrigger, /*source=*/ObjectNode(), /*target=*/ObjectNode());
  ImmediateAction::StartImpl();
}
