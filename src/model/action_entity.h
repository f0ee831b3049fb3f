#pragma once
// The bases of running actions, and of what tells their end.

#include "core/ref.h"
#include "model/action_type.h"
#include "model/prop_dict.h"
#include "model/source_info.h"
#include "protocol/message_bases.h"

struct ActionEndInfo;
struct ActionHandler;
struct Game;

// The way from an action to its handler, which may be gone before it. It reads as none then.
class HandlerPointer {
 public:
  HandlerPointer& operator=(ActionHandler* handler);
  ActionHandler* get() const { return myEnd ? myEnd->handler : nullptr; }
  ActionHandler* operator->() const;  // throws for none
  explicit operator bool() const { return get() != nullptr; }

  // What the handler keeps of it; a copy of a handler has its own.
  class Anchor {
   public:
    Anchor() = default;
    Anchor(const Anchor&) {}
    Anchor& operator=(const Anchor&) { return *this; }
    ~Anchor();

   private:
    friend class HandlerPointer;
    struct End : RefCounted {
      ActionHandler* handler = nullptr;
    };
    Ref<End> myEnd;
  };

 private:
  Ref<Anchor::End> myEnd;
};

struct ActionEntity : MySerializable {
  int32_t Cookie = 0;         // identifies the running action on its entity; end records name the action by it
  MyActionType ActionType{};  // what the action is; selects the client's player of the action and the conflict rules
  MySubActionType SubActionType{};  // sub-kind, tested by the sub-action conflict rules
  int32_t RelativeStartTime = 0;    // start of the action, milliseconds after the match's initial time
  bool EndWhenPersistentRemove = true;
  // End records for running actions that this action ends when it starts: a running action ended by it receives the
  // entry whose Cookie equals its own cookie.
  List<Ref<ActionEndInfo>> EndInfoList = Empty;
  int32_t ActionId = 0;
  RECORD_BASE(ActionEntity, MySerializable, Cookie, ActionType, SubActionType, RelativeStartTime,
              EndWhenPersistentRemove, EndInfoList, ActionId)

  // Of the entity that it runs on; set by whoever runs it. The times below need it.
  HandlerPointer Handler;
  ::Game& Game() const;
  int64_t StartTime() const;        // ms, by the servers' clock
  float SecondsSinceStart() const;  // never below 0
};
struct TimedActionEntity : ActionEntity {
  float Time = 0;              // seconds
  PropMap SourceProp = Empty;  // property values of the action's source, input of the status property formula
  RECORD_BASE(TimedActionEntity, ActionEntity, Time, SourceProp)
};
struct StatusActionEntity : TimedActionEntity {
  int32_t EffectID = 0;  // effect (trigger) played while the status runs; none when not above 0
  // True by default: when the status ends because another status of the same action type starts, its running effects
  // pass to that status instead of ending.
  bool EffectTransfer = true;
  bool UseGlobalEffect = false;      // also play the status effect configured for the action type
  List<PropType> PropKeys = Empty;   // property types that the status changes
  List<int32_t> PropValues = Empty;  // the change for the entry of PropKeys at the same position
  ::SourceInfo SourceInfo;
  int32_t EndEffectId = 0;  // effect played once when the status ends; none when below 1
  uint32_t AiMoveMask = 0;
  ActionStatusType StatusType{};  // buff or debuff class of the status
  RECORD_BASE(StatusActionEntity, TimedActionEntity, EffectID, EffectTransfer, UseGlobalEffect, PropKeys, PropValues,
              SourceInfo, EndEffectId, AiMoveMask, StatusType)

  virtual PropMap Props() const;  // a repeated key or a missing value throws
};
struct ImmediateActionEntity : ActionEntity {
  RECORD_BASE(ImmediateActionEntity, ActionEntity)
};
struct ActionEndInfo : MySerializable {
  int32_t Cookie = 0;  // cookie of the action concerned
  RECORD_BASE(ActionEndInfo, MySerializable, Cookie)
};
struct PosActionEndInfo : ActionEndInfo {
  Vector3 Pos;     // position at which the ended action leaves its object
  Quaternion Rot;  // rotation at which the ended action leaves its object
  RECORD(PosActionEndInfo, ActionEndInfo, Pos, Rot)
};
struct AccessoryActionEntity : ActionEntity {
  RECORD_BASE(AccessoryActionEntity, ActionEntity)
};
struct CharacterActionEntity : ActionEntity {
  RECORD_BASE(CharacterActionEntity, ActionEntity)
};
struct CharacterTimedActionEntity : ActionEntity {
  float Time = 0;
  RECORD_BASE(CharacterTimedActionEntity, ActionEntity, Time)
};
struct DirectionActionEntity : ActionEntity {
  Vector3 Pos, Dir;
  RECORD_BASE(DirectionActionEntity, ActionEntity, Pos, Dir)
};
struct WeaponActionEntity : ActionEntity {
  RECORD_BASE(WeaponActionEntity, ActionEntity)
};
