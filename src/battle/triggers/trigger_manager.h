#pragma once
// Runs effects and pools them. A scene that shows any has {"use": "Bundles/Prefabs/TriggerManager"}.
//
//   TriggerManager::ExecuteTrigger(info.TriggerId, node, target);         // "Bundles/Prefabs/Trigger/<id>"
//   myStep = TriggerManager::ExecuteGlobal(&TriggerManager::myDefMoveTrigger, node, node);
//
// Without a manager, a template or a source nothing starts, and the run that is given back is dead.

#include <memory>

#include "battle/triggers/effect_handle.h"
#include "engine/world.h"
#include "model/action_type.h"

class BaseTrigger;

class TriggerManager : public SceneInstance<TriggerManager> {
 public:
  TriggerManager();
  ~TriggerManager() override;

  // ---- the templates of the effects that all objects share; each may be null
  Weak<Node> myKnockbackTrigger, myDieTrigger, myKillEffectTrigger;
  List<MyActionType> myStatusList;
  List<int32_t> myStatusTriggerList;
  List<MyActionType> myMoveStatusList;
  List<Weak<Node>> myMoveTriggerList;
  Weak<Node> myDefMoveTrigger, myGlobalDamageTrigger, myGlobalCureTrigger, myGlobalDamageSoundTrigger,
      myGlobalDamageCharacterSoundTrigger, myGlobalSkillCharacterSoundTrigger, myGlobalSkillCharacterSoundTriggerBigMe,
      myGlobalSkillCharacterSoundTriggerBigEnemy, myGlobalKillCharacterSoundTrigger,
      myGlobalSkillCharacterSoundTriggerSmallMe, myGlobalSkillCharacterSoundTriggerSmallEnemy, myWeaponDestroyTrigger,
      myCharacterDestroyTrigger, myFixtureDestroyTrigger, myEatBuffTrigger, myPlayerUpgradeTrigger,
      myDefCharacterAppearTrigger, myDefWeaponAppearTrigger, myPickTrigger, mySwitchTrigger, myWeaponArmedTrigger,
      myWeaponGrassIdleTrigger, myWeaponIdleTrigger, myWeaponFlyTrigger, myAccessoryGrassIdleTrigger,
      myAccessoryDropTrigger, myHideEffectTrigger, myItemGrassIdleTrigger, myThrowWeaponTrigger,
      myThrowCharacterTrigger, myMeRushTrigger, myRushTrigger, myGlobalGridGrassEffectTrigger;

  // ---- running; `fastForward` are the seconds by which it is late
  using Slot = Weak<Node> TriggerManager::*;
  static TriggerRun ExecuteTrigger(int32_t triggerID, Weak<Node> source, Weak<Node> target = {},
                                   Weak<Node> parentObj = {}, Ref<TriggerParams> param = {},
                                   BaseTrigger* parentTrigger = nullptr, float fastForward = 0);
  static TriggerRun ExecuteTrigger(Weak<Node> prefab, Weak<Node> source, Weak<Node> target = {},
                                   Weak<Node> parentObj = {}, Ref<TriggerParams> param = {},
                                   BaseTrigger* parentTrigger = nullptr, float fastForward = 0);
  static TriggerRun ExecuteGlobal(Slot slot, Weak<Node> source, Weak<Node> target = {}, Weak<Node> parentObj = {},
                                  Ref<TriggerParams> param = {}, BaseTrigger* parentTrigger = nullptr,
                                  float fastForward = 0);
  static Weak<Node> GetGlobalPrefab(Slot slot);        // null in scenes without a manager
  static int32_t GetStatusTrigger(MyActionType type);  // effect of a status; 0: none
  Weak<Node> GetPrefabByTriggerID(int32_t triggerID);  // null if it can't be loaded, which is tried only once
  void RemovePrefab(int32_t triggerID);
  void RecyleTrigger(TriggerInfo& info);
  int32_t BufferCount = 0, NoneBufferCount = 0;  // runs of a pooled instance, and of a new one
  bool myPreloadEnd = false;

  // ---- triggers of one kind, in the whole scene or on one source. A kind of null stands for the trigger's own one.
  using Kind = const ClassInfo*;
  using Triggers = List<Weak<BaseTrigger>>;
  // One at a time: the next one ends the one before.
  void NotifyStartMutexTrigger(BaseTrigger& trigger, Kind kind = nullptr, bool immediate = false);
  void NotifyEndMutexTrigger(BaseTrigger& trigger, Kind kind = nullptr);
  void EndMutexTrigger(Kind kind);
  Weak<BaseTrigger> GetMutexTrigger(Kind kind);
  void NotifyStartObjectMutexTrigger(BaseTrigger& trigger, Kind kind = nullptr);
  void NotifyEndObjectMutexTrigger(BaseTrigger& trigger, Kind kind = nullptr);
  Weak<BaseTrigger> GetObjectMutexTrigger(BaseTrigger& trigger, Kind kind = nullptr);
  // Side by side.
  void NotifyStartParalTrigger(BaseTrigger& trigger);
  void NotifyEndParalTrigger(BaseTrigger& trigger);
  int32_t GetParalTriggerCount(BaseTrigger& trigger);
  Weak<BaseTrigger> GetParalTrigger(BaseTrigger& trigger, int32_t index);
  void NotifyStartObjectParalTrigger(BaseTrigger& trigger, Kind kind = nullptr);
  void NotifyEndObjectParalTrigger(BaseTrigger& trigger, Kind kind = nullptr);
  int32_t GetObjectParalTriggerCount(BaseTrigger& trigger, Kind kind = nullptr);
  Triggers GetObjectParalTrigger(BaseTrigger& trigger, Kind kind = nullptr);
  // In a pile: the trigger that comes to the top again gets the message "Start".
  void NotifyStartObjectHeapTrigger(BaseTrigger& trigger, Kind kind = nullptr);
  bool NotifyEndObjectHeapTrigger(BaseTrigger& trigger, Kind kind = nullptr);  // true if none of them is left
  int32_t GetObjectHeapTriggerCount(BaseTrigger& trigger, Kind kind = nullptr);
  Triggers GetObjectHeapTrigger(BaseTrigger& trigger, Kind kind = nullptr);
  Weak<BaseTrigger> GetObjHeapLastTrigger(BaseTrigger& trigger, Kind kind = nullptr);

  // Whether a sound that must not repeat may play, so far from the listener.
  bool NotifyHitSoundTrigger(Weak<Node> prefab, float dist);

  // ---- what the triggers of one object hand to each other: values, and nodes with a name
  void AddGlobalParam(Weak<Node> object, std::string_view key, TriggerParams::Value value);
  std::optional<TriggerParams::Value> FetchGlobalParam(Weak<Node> object, std::string_view key);  // takes it away
  void NotifyAddGlobalObject(BaseTrigger& trigger, std::string_view key, Weak<Node> object);
  void NotifyRemoveGloablObject(BaseTrigger& trigger, std::string_view key);
  Weak<Node> FetchGlobalObject(BaseTrigger& trigger, std::string_view key);

  void Created() override;
  void Destroyed() override;
  COMPONENT(TriggerManager, Component, myDieTrigger, myKillEffectTrigger, myStatusList, myStatusTriggerList,
            myMoveStatusList, myMoveTriggerList, myDefMoveTrigger, myGlobalDamageTrigger, myGlobalDamageSoundTrigger,
            myGlobalDamageCharacterSoundTrigger, myGlobalSkillCharacterSoundTrigger,
            myGlobalSkillCharacterSoundTriggerBigMe, myGlobalSkillCharacterSoundTriggerBigEnemy,
            myGlobalSkillCharacterSoundTriggerSmallMe, myGlobalSkillCharacterSoundTriggerSmallEnemy,
            myWeaponDestroyTrigger, myCharacterDestroyTrigger, myFixtureDestroyTrigger, myEatBuffTrigger,
            myPlayerUpgradeTrigger, myDefCharacterAppearTrigger, myDefWeaponAppearTrigger, myPickTrigger,
            mySwitchTrigger, myWeaponArmedTrigger, myWeaponGrassIdleTrigger, myWeaponIdleTrigger, myWeaponFlyTrigger,
            myAccessoryGrassIdleTrigger, myAccessoryDropTrigger, myHideEffectTrigger, myItemGrassIdleTrigger,
            myThrowWeaponTrigger, myThrowCharacterTrigger, myGlobalGridGrassEffectTrigger, Optional, myKnockbackTrigger,
            myGlobalCureTrigger, myGlobalKillCharacterSoundTrigger, myMeRushTrigger, myRushTrigger)

 private:
  TriggerInfo* TakeInstance(Node& prefab);
  struct Registry;
  std::unique_ptr<Registry> myRegistry;
};
