#include "battle/triggers/base_trigger.h"

#include "battle/skills/skill_scenario.h"
#include "battle/triggers/trigger_kit.h"
#include "model/moving_entities.h"

REGISTER_COMPONENT(TriggerInfo)
REGISTER_COMPONENT(BaseTrigger)
REGISTER_COMPONENT(TriggerSource)

// ---- the run of an effect

// Gives others a name for the present run. This instance is used again after it, but the name then stands for nothing,
// so that nobody ends a later run by mistake.
TriggerRun TriggerInfo::CurrentRun() {
  TriggerRun run;
  run.myInfo = this;
  run.myRunNumber = myRunNumber;
  return run;
}

void TriggerInfo::SetSpeedScale(float scale) {
  if (mySpeedScale != scale) {
    mySpeedScale = scale;
    OnSpeedScaleChanged(*this);
  }
}

void TriggerInfo::SetParentObject(Weak<Node> parent) {
  ParentObject = parent;
  ParentSkill = TriggerKit::Get<SkillScenario>(parent);
  // By that name the skill's other effects can end this one (EndNamedTrigger).
  if (ParentSkill && !myName.empty()) ParentSkill->RegistNamedTrigger(myName, CurrentRun());
}

// Makes this instance and its triggers as new, before they run again.
void TriggerInfo::OnTriggerResetBase() {
  mySpeedScale = 1;
  myEnd = false;
  myEndImmediate = false;
  _myEndBySource = false;  // Triggers that want it call EndBySource() at each start.
  preActive = true;
  for (auto* trigger : myTriggers) Guard([&] { trigger->OnTriggerResetBase(); });
}

// Begins the end of the run. Unless it is `immediate`, the effect fades out first, if it has a fade-out.
void TriggerInfo::EndAndDestroy(bool immediate) {
  if (myEnd) return;
  myEnd = true;
  myEndImmediate = immediate;
  if (immediate || myFadeoutTime <= 0) return DoEndAndDestroy();
  After(myFadeoutTime, [this] { DoEndAndDestroy(); });
  for (auto* trigger : myTriggers) Guard([&] { trigger->OnTriggerFadeoutBase(myFadeoutTime); });
}

// The run is over. Its instance goes back to the pool of the manager, which is only missing while the scene closes.
void TriggerInfo::DoEndAndDestroy() {
  StopWatchingSource();
  for (auto* trigger : myTriggers) trigger->OnTriggerEndBase();  // This catches its own errors, unlike a fade-out.
  myRunNumber = 0;  // Whoever holds this run reads it as over from now on, also the listeners that are called next.
  OnDestroyEvent(*this);
  OnDestroyEvent.Clear();
  OnSpeedScaleChanged.Clear();
  if (auto manager = TriggerManager::Instance())
    manager->RecyleTrigger(*this);
  else
    TriggerKit::Destroy(node);
}

// From now on this run ends at once when its source is destroyed.
void TriggerInfo::EndBySource() {
  if (_myEndBySource) return;
  _myEndBySource = true;
  mySourceObj = TriggerKit::Get<MyGameObject>(mySource);  // EachFrame watches sources of other kinds.
  if (mySourceObj) mySourceObj->OnDestroyEvent.Add(this, [this](auto&&...) { EndAndDestroy(/*immediate=*/true); });
}

void TriggerInfo::StopWatchingSource() {
  if (mySourceObj) mySourceObj->OnDestroyEvent.RemoveAll(this);
  mySourceObj = nullptr;
}

// Ends a run whose source is gone, if EndBySource() wants that. Some effects start again when a source that was
// switched off is back.
void TriggerInfo::EachFrame() {
  if (!mySource) {
    if (_myEndBySource) EndAndDestroy(/*immediate=*/true);
  } else if (myReplayWhenSourceReactive) {
    bool active = mySource->IsActive();
    bool returns = active && !preActive;
    preActive = active;
    if (returns && !myEnd) Replay();
  }
}

// Starts the run again, but no longer as the child of another effect, which may be over by now. It keeps its number, so
// that whoever holds it can still end it.
void TriggerInfo::Replay() {
  // Set first, as the triggers may ask for both while they end.
  myEnd = true;
  myEndImmediate = true;
  StopWatchingSource();
  for (auto* trigger : myTriggers) trigger->OnTriggerEndBase();
  node->SetActive(false);  // Begin switches the node on again, and all that lies below it starts anew.
  OnTriggerResetBase();
  Begin(/*parentTrigger=*/nullptr, /*fastForward=*/0);
}

// `parentTrigger`: who has started this run; may be null. `fastForward`: seconds by which it starts too late.
void TriggerInfo::Begin(BaseTrigger* parentTrigger, float fastForward) {
  ParentTrigger = parentTrigger;
  ParentRun = parentTrigger ? parentTrigger->Info().CurrentRun() : nullptr;
  if (parentTrigger)
    SetSpeedScale(parentTrigger->SpeedScale());
  else if (ParentSkill && ParentSkill->mySkillEntity())
    SetSpeedScale(ParentSkill->mySkillEntity()->Speed);
  node->SetActive(true);

  // An effect that starts late skips what it has missed. So many seconds or less aren't worth it, as nobody sees them.
  constexpr float kHardlySeen = 0.2f;
  if (fastForward > kHardlySeen)
    for (auto* trigger : myTriggers) trigger->OnTriggerFastForward(fastForward);
  for (auto* trigger : myTriggers) trigger->OnTriggerStartBase();
}

// The node goes. If its run hasn't ended yet, as when the scene is closed, it ends now, without a fade-out.
void TriggerInfo::Destroyed() {
  myEnd = true;
  StopWatchingSource();
  for (auto* trigger : myTriggers) trigger->OnTriggerEndBase();
  myRunNumber = 0;  // no run
}

void TriggerSource::Destroyed() { OnDestroyEvent(); }

// ---- the triggers of an effect

TriggerInfo& BaseTrigger::Info() const {
  if (!myTriggerInfo) myTriggerInfo = &*node->Get<TriggerInfo>();
  return *myTriggerInfo;
}

std::string BaseTrigger::ToString() const {
  return fmt::format("{} {} memo[{}] source:{}", GetClass().name, node->name, Info().myEditorMemo.c_str(),
                     mySource() ? mySource()->name : "null");
}

void BaseTrigger::EndAndDestroy(bool immediate) { Info().EndAndDestroy(immediate); }

bool BaseTrigger::KeepRunningIf(bool met) {
  if (!met) EndAndDestroy();
  return met;
}

Ptr<SkillEntity> BaseTrigger::ParentSkillEntity() const {
  return myParentSkill() ? myParentSkill()->mySkillEntity().get() : nullptr;
}

Weak<Node> BaseTrigger::myParentAttacker() const { return myParentSkill() ? myParentSkill()->mySource : nullptr; }

int32_t BaseTrigger::myParentId() const { return ParentSkillEntity() ? ParentSkillEntity()->Id : -1; }

int32_t BaseTrigger::myParentClassID() const { return ParentSkillEntity() ? ParentSkillEntity()->Info()->ClassId : -1; }

float BaseTrigger::DeltaTime() const {
  return (myUseRealTime ? FrameTime::realDelta : FrameTime::delta) * SpeedScale();
}

double BaseTrigger::CurTime() const { return myUseRealTime ? FrameTime::realNow : FrameTime::now; }

// Starts the trigger once a run, and not at all if another trigger of its effect has ended the run before.
void BaseTrigger::OnTriggerStartBase() {
  bool isFirstStart = !myStarted && !myEnded;
  myStarted = true;
  if (!isFirstStart) return;
  try {
    OnTriggerStart();
  } catch (const std::exception& error) {
    LogUtils::Error("Trigger start excep, trigger = {}\nexcep:{}", ToString(), error.what());
  }
}

void BaseTrigger::OnTriggerEndBase() {
  bool isFirstEnd = myStarted && !myEnded;
  myEnded = true;  // A trigger that hasn't started by now never will.
  if (!isFirstEnd) return;
  StopRoutines();
  try {
    OnTriggerEnd();
  } catch (const std::exception& error) {
    LogUtils::Error("Trigger end excep, trigger = {}\nexcep:{}", ToString(), error.what());
  }

  // From now on a new trigger of the kind finds no other one to end (EndOthersOnSource, EndOthersInScene).
  auto manager = TriggerManager::Instance();
  if (mySourceKind && manager) manager->NotifyEndObjectMutexTrigger(*this, mySourceKind);
  if (mySceneKind && manager) manager->NotifyEndMutexTrigger(*this, mySceneKind);
  mySourceKind = nullptr;
  mySceneKind = nullptr;
}

void BaseTrigger::OnTriggerFadeoutBase(float fadeoutTime) {
  if (IsRunning()) OnTriggerFadeout(fadeoutTime);
}

void BaseTrigger::OnTriggerResetBase() {
  myStarted = false;
  myEnded = false;
  OnTriggerReset();
}

TriggerRun BaseTrigger::StartChild(Weak<Node> prefab, BaseTrigger* parent, float fastForward) {
  return TriggerManager::ExecuteTrigger(prefab, mySource(), myTarget(), myParentObject(), myParam(), parent,
                                        fastForward);
}

TriggerRun BaseTrigger::StartChild(Weak<Node> prefab, BaseTrigger* parent, Ref<TriggerParams> param) {
  return TriggerManager::ExecuteTrigger(prefab, mySource(), myTarget(), myParentObject(), std::move(param), parent);
}

// The trigger that has started this one; null if that run is over, as its instance may now serve another one.
BaseTrigger* BaseTrigger::OwnParent() const {
  auto* parent = myParentTrigger().get();
  return parent && parent->Info().CurrentRun() == Info().ParentRun ? parent : nullptr;
}

// Makes this the only trigger of that kind on the source. An earlier one ends, and undoes its change at once.
void BaseTrigger::EndOthersOnSource(const ClassInfo& kind) {
  auto manager = TriggerManager::Instance();
  auto earlier = manager->GetObjectMutexTrigger(*this, &kind);
  TriggerRun earlierRun = earlier ? earlier->Info().CurrentRun() : nullptr;
  mySourceKind = &kind;
  manager->NotifyStartObjectMutexTrigger(*this, &kind);  // The effect of the earlier trigger begins to end.
  // That effect may take a while to fade out, so its trigger is ended here. If the effect is over already, its instance
  // may serve another run, and is left alone.
  if (earlierRun) earlier->OnTriggerEndBase();
}

// Makes this the only trigger of that kind in the whole scene, as EndOthersOnSource does on one source.
void BaseTrigger::EndOthersInScene(const ClassInfo& kind, bool immediate) {
  auto manager = TriggerManager::Instance();
  auto earlier = manager->GetMutexTrigger(&kind);
  TriggerRun earlierRun = earlier ? earlier->Info().CurrentRun() : nullptr;
  mySceneKind = &kind;
  manager->NotifyStartMutexTrigger(*this, &kind, immediate);
  if (earlierRun) earlier->OnTriggerEndBase();
}
