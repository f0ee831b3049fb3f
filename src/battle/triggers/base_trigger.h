#pragma once
// An effect is a template whose root carries one TriggerInfo and triggers, each of which does one thing while it runs:
//
//   {"TriggerInfo": {"myFadeoutTime": 0.2},
//    "AttachToBoneTrigger": {"myBoneName": "center"}, "TimeToLiveTrigger": {"myTime": 0.5},
//    "children": [{"name": "Sparks", "ParticleSystem": {}}]}
//
// The TriggerManager runs copies of it, and uses them again when they have ended.

#include "battle/triggers/effect_handle.h"
#include "core/event.h"
#include "engine/node.h"

class BaseTrigger;
class MyCharacter;
class MyGameObject;
class SkillScenario;
struct SkillEntity;

// The context of a run, and its end.
class TriggerInfo : public Component {
 public:
  Text myEditorMemo;
  Text myName;  // under which its parent skill knows it
  float myFadeoutTime = 0;
  bool myReplayWhenSourceReactive = false;

  Weak<Node> myPrefab, mySource, myTarget, ParentObject;
  Weak<BaseTrigger> ParentTrigger;
  TriggerRun ParentRun;  // in which the parent trigger started it
  Weak<SkillScenario> ParentSkill;
  Weak<MyCharacter> SourceCharacter, TargetCharacter;
  Ref<TriggerParams> myParam;
  bool myEnd = false;           // the effect has begun to end
  bool myEndImmediate = false;  // the effect ends without a fade-out

  // Both lose their listeners at the end of the run. The first isn't raised for a node that is destroyed instead.
  using SpeedScaleChangedEvent = MulAction<TriggerInfo&>;
  MulAction<TriggerInfo&> OnDestroyEvent;
  SpeedScaleChangedEvent OnSpeedScaleChanged;

  TriggerRun CurrentRun();
  float SpeedScale() const { return mySpeedScale; }
  void SetSpeedScale(float scale);
  void EndAndDestroy(bool immediate = false);  // once a run; after its fade-out unless immediate
  void EndBySource();                          // this run ends at once when its source is destroyed

  void EachFrame() override;
  void Destroyed() override;
  COMPONENT(TriggerInfo, Component, myEditorMemo, myName, myFadeoutTime, myReplayWhenSourceReactive)

 private:
  friend class TriggerManager;
  friend class TriggerRun;
  void OnTriggerResetBase();
  void SetParentObject(Weak<Node> parent);
  void Begin(BaseTrigger* parentTrigger, float fastForward);
  void DoEndAndDestroy();
  void StopWatchingSource();
  void Replay();

  std::vector<BaseTrigger*> myTriggers;  // those of its node
  uint32_t myRunNumber = 0;              // the number of its run; 0 between two
  float mySpeedScale = 1;
  bool _myEndBySource = false, preActive = true;
  Weak<MyGameObject> mySourceObj;
};

// The base of all kinds. Authored members are never written; what changes during a run is put back by OnTriggerReset.
class BaseTrigger : public Component {
 public:
  bool myUseRealTime = false;      // neither the game's nor the run's speed counts
  bool myUseUnScaledTime = false;  // the run's speed doesn't count

  virtual std::string ToString() const;
  void EndAndDestroy(bool immediate = false);  // the whole run

  TriggerInfo& Info() const;
  const Weak<Node>& mySource() const { return Info().mySource; }
  const Weak<Node>& myTarget() const { return Info().myTarget; }
  const Weak<MyCharacter>& mySourceCharacter() const { return Info().SourceCharacter; }
  const Weak<MyCharacter>& myTargetCharacter() const { return Info().TargetCharacter; }
  const Weak<Node>& myParentObject() const { return Info().ParentObject; }
  const Weak<SkillScenario>& myParentSkill() const { return Info().ParentSkill; }
  const Weak<BaseTrigger>& myParentTrigger() const { return Info().ParentTrigger; }
  const Ref<TriggerParams>& myParam() const { return Info().myParam; }
  Ptr<SkillEntity> ParentSkillEntity() const;
  Weak<Node> myParentAttacker() const;
  int32_t myParentId() const;       // entity id of the parent skill; -1 without one
  int32_t myParentClassID() const;  // its class id; -1 without one
  template <class T>
  std::optional<T> Param(std::string_view key) const {
    return myParam() ? myParam()->Get<T>(key) : std::nullopt;
  }

  float SpeedScale() const { return myUseRealTime || myUseUnScaledTime ? 1 : Info().SpeedScale(); }
  float DeltaTime() const;
  double CurTime() const;
  bool IsRunning() const { return myStarted && !myEnded; }  // true also while the effect fades out

  // Each passes on to its hook below when that is due: once a run, and an end only after a start.
  void OnTriggerStartBase();
  void OnTriggerEndBase();
  void OnTriggerFadeoutBase(float fadeoutTime);
  void OnTriggerResetBase();
  virtual void OnTriggerFastForward(float /*time*/) {}  // before a late start, with the seconds that have passed
  virtual bool IsPooled() const { return true; }
  COMPONENT(BaseTrigger, Component, myUseRealTime, myUseUnScaledTime)

 protected:
  virtual void OnTriggerStart() {}
  virtual void OnTriggerEnd() {}
  virtual void OnTriggerFadeout(float /*fadeoutTime*/) {}
  virtual void OnTriggerReset() {}

  // Starts another effect with this one's source, target and parent object. It takes over the speed of `parent`, and
  // may end with it: that is `this`, or OwnParent() for an effect that goes on without this one.
  TriggerRun StartChild(Weak<Node> prefab, BaseTrigger* parent, float fastForward = 0);
  TriggerRun StartChild(Weak<Node> prefab, BaseTrigger* parent, Ref<TriggerParams> param);
  BaseTrigger* OwnParent() const;  // The trigger that has started this effect; null once that run is over.
  BaseTrigger* OwnParentElseSelf() { return OwnParent() ? OwnParent() : this; }
  bool KeepRunningIf(bool met);  // ends the run unless the condition is met; returns `met`

  // Makes this the only trigger of a kind, on its source or in the scene, until its end. The effect of the one before
  // ends, and that trigger undoes its change at once, even if the rest of its effect fades out. With `immediate` the
  // effect doesn't fade out.
  void EndOthersOnSource(const ClassInfo& kind);
  void EndOthersInScene(const ClassInfo& kind, bool immediate = false);

 private:
  bool myStarted = false, myEnded = false;
  // The kinds of which this is now the only trigger, on its source and in the scene; null: none.
  const ClassInfo* mySourceKind = nullptr;
  const ClassInfo* mySceneKind = nullptr;
  mutable TriggerInfo* myTriggerInfo = nullptr;
};

// Tells when its node goes.
class TriggerSource : public Component {
 public:
  MulAction<> OnDestroyEvent;
  void Destroyed() override;
  COMPONENT(TriggerSource, Component)
};

struct TriggerUseInfo {
  int32_t UseCount = 0, ReleaseCount = 0;
};
