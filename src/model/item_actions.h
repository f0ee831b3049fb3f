#pragma once

#include "model/action_entity.h"
#include "model/track.h"
#include "protocol/message_bases.h"

struct WearAccessoryActionEntity : CharacterActionEntity {
  int32_t AccessoryId = 0;  // entity id of the accessory that the character puts on
  WearAccessoryActionEntity() { ActionType = MyActionType::WearAccessory; }
  RECORD(WearAccessoryActionEntity, CharacterActionEntity, AccessoryId)
};
struct AccessoryWearedActionEntity : AccessoryActionEntity {
  int32_t CharacterId = 0;  // entity id of the character that wears the accessory
  int32_t WearCookie = 0;
  AccessoryWearedActionEntity() { ActionType = MyActionType::AccessoryWeared; }
  RECORD(AccessoryWearedActionEntity, AccessoryActionEntity, CharacterId, WearCookie)
};
struct BubbleCoverActionEntity : ActionEntity {
  int32_t CharacterId = 0;  // entity id of the character that the bubble covers
  int32_t BubbleId = 0;     // entity id of the bubble
  int32_t CoverCharacterActionCookie = 0;
  BubbleCoverActionEntity() { ActionType = MyActionType::BubbleCover; }
  RECORD(BubbleCoverActionEntity, ActionEntity, CharacterId, BubbleId, CoverCharacterActionCookie)
};
struct BubbleFlyActionEntity : ActionEntity {
  Vector3 StartPos;
  Quaternion Rot;
  float Speed = 0;  // speed at the start, units per second
  float Acceleration = 0;
  float AccelerateTime = 0;  // seconds of acceleration
  float Dist = 0;
  float Duration = 0;  // seconds
  BubbleFlyActionEntity() { ActionType = MyActionType::BubbleFly; }
  RECORD(BubbleFlyActionEntity, ActionEntity, StartPos, Rot, Speed, Acceleration, AccelerateTime, Dist, Duration)
};
struct BubbleNormalActionEntity : ActionEntity {
  int32_t SkillId = 0;
  BubbleNormalActionEntity() { ActionType = MyActionType::BubbleNormal; }
  RECORD(BubbleNormalActionEntity, ActionEntity, SkillId)
};
struct BubbleScaleActionEntity : ActionEntity {
  int32_t SourceId = 0;  // entity id of the character on which the bubble sits
  Vector3 Offset;
  float StartScale = 0, FromScale = 0;
  float ToScale = 0;  // scale factor after Time seconds
  float Time = 0;     // seconds that the scaling takes
  BubbleScaleActionEntity() { ActionType = MyActionType::BubbleScale; }
  RECORD(BubbleScaleActionEntity, ActionEntity, SourceId, Offset, StartScale, FromScale, ToScale, Time)
};
struct ItemMoveActionEntity : ActionEntity {
  Vector3 StartPos;
  Quaternion StartRot;
  Vector3 TargetPos;
  int32_t TargetObj = 0;  // entity id whose current position is the end point
  float Speed = 0;        // units per second along the way to the end point
  int32_t EffectID = 0;
  float StartScale = 0;
  Text TrackName;
  float MaxMoveTime = 10;  // seconds
  int32_t SkillId = 0;     // entity id whose scene object holds the start effect
  bool UseFlyDir = false;
  int32_t RelativeId = 0;  // entity id of the object that the path is relative to
  ItemMoveActionEntity() { ActionType = MyActionType::ItemMove; }
  RECORD(ItemMoveActionEntity, ActionEntity, StartPos, StartRot, TargetPos, TargetObj, Speed, EffectID, StartScale,
         TrackName, MaxMoveTime, SkillId, UseFlyDir, RelativeId)
};
struct ItemTrackActionEntity : ActionEntity {
  Vector3 StartPos;
  Quaternion StartRot;
  int32_t EffectID = 0;
  float StartScale = 0;
  Text TrackName;
  float TrackTime = 0;  // seconds that the item follows the track
  TrackSampleType SampleType{};
  int32_t SkillId = 0;  // entity id whose scene object holds the start effect
  ItemTrackActionEntity() { ActionType = MyActionType::ItemMove; }
  RECORD(ItemTrackActionEntity, ActionEntity, StartPos, StartRot, EffectID, StartScale, TrackName, TrackTime,
         SampleType, SkillId)
};
struct ItemHookActionEntity : ActionEntity {
  int32_t HookObj = 0;  // entity id of the character that the item hooks onto
  List<Text> HookBone;
  List<Vector3> Offset;
  Vector3 HitPos, HitDir, TargetPos;
  ItemHookActionEntity() { ActionType = MyActionType::ItemHook; }
  RECORD(ItemHookActionEntity, ActionEntity, HookObj, HookBone, Offset, HitPos, HitDir, TargetPos)
};
struct FireballChargeActionEntity : ActionEntity {
  int32_t Owner = 0;  // entity id of the character that charges the fireball
  float StartScale = 0;
  Vector3 Offset;
  float MaxScale = 0;
  float ScalePerSecond = 0;  // growth of the factor per second
  FireballChargeActionEntity() { ActionType = MyActionType::FireballCharge; }
  RECORD(FireballChargeActionEntity, ActionEntity, Owner, StartScale, Offset, MaxScale, ScalePerSecond)
};
