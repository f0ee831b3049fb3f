#pragma once
// Actions of items, accessories, bubbles and fireballs: the records by which the game server tells them.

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
  int32_t WearCookie = 0;   // cookie of that character's WearAccessoryActionEntity action
  AccessoryWearedActionEntity() { ActionType = MyActionType::AccessoryWeared; }
  RECORD(AccessoryWearedActionEntity, AccessoryActionEntity, CharacterId, WearCookie)
};
struct BubbleCoverActionEntity : ActionEntity {
  int32_t CharacterId = 0;                 // entity id of the character that the bubble covers
  int32_t BubbleId = 0;                    // entity id of the bubble
  int32_t CoverCharacterActionCookie = 0;  // cookie of the covered character's action
  BubbleCoverActionEntity() { ActionType = MyActionType::BubbleCover; }
  RECORD(BubbleCoverActionEntity, ActionEntity, CharacterId, BubbleId, CoverCharacterActionCookie)
};
struct BubbleFlyActionEntity : ActionEntity {
  Vector3 StartPos;  // where the flight starts
  Quaternion Rot;    // rotation of the bubble; the direction of flight is the forward axis (0, 0, 1) turned by Rot
  float Speed = 0;   // speed at the start, units per second
  // Acceleration in units per second squared, applied during the first AccelerateTime seconds.
  float Acceleration = 0;
  float AccelerateTime = 0;  // seconds of acceleration
  float Dist = 0;            // length of the flight; the bubble stops there
  float Duration = 0;        // seconds
  BubbleFlyActionEntity() { ActionType = MyActionType::BubbleFly; }
  RECORD(BubbleFlyActionEntity, ActionEntity, StartPos, Rot, Speed, Acceleration, AccelerateTime, Dist, Duration)
};
struct BubbleNormalActionEntity : ActionEntity {
  int32_t SkillId = 0;  // id of the skill that made the bubble
  BubbleNormalActionEntity() { ActionType = MyActionType::BubbleNormal; }
  RECORD(BubbleNormalActionEntity, ActionEntity, SkillId)
};
struct BubbleScaleActionEntity : ActionEntity {
  int32_t SourceId = 0;  // entity id of the character on which the bubble sits
  Vector3 Offset;        // offset from that character in the character's own axes, before scaling
  float StartScale = 0;  // base scale of the bubble; it also scales Offset
  float FromScale = 0;   // scale factor at the start
  float ToScale = 0;     // scale factor after Time seconds
  float Time = 0;        // seconds that the scaling takes
  BubbleScaleActionEntity() { ActionType = MyActionType::BubbleScale; }
  RECORD(BubbleScaleActionEntity, ActionEntity, SourceId, Offset, StartScale, FromScale, ToScale, Time)
};
struct ItemMoveActionEntity : ActionEntity {
  Vector3 StartPos;        // where the item starts
  Quaternion StartRot;     // rotation of the item at the start (kept on a straight flight)
  Vector3 TargetPos;       // end point when TargetObj is below 1
  int32_t TargetObj = 0;   // entity id whose current position is the end point
  float Speed = 0;         // units per second along the way to the end point
  int32_t EffectID = 0;    // effect trigger started on the item at the start; 0 or below = none
  float StartScale = 0;    // uniform scale of the item (and factor on a track's sampled scale)
  Text TrackName;          // name of the sampled track animation that bends the path; null or empty = straight flight
  float MaxMoveTime = 10;  // seconds
  int32_t SkillId = 0;     // entity id whose scene object holds the start effect
  // On a track, the item faces its direction of travel instead of the track's sampled rotation.
  bool UseFlyDir = false;
  int32_t RelativeId = 0;  // entity id of the object that the path is relative to
  ItemMoveActionEntity() { ActionType = MyActionType::ItemMove; }
  RECORD(ItemMoveActionEntity, ActionEntity, StartPos, StartRot, TargetPos, TargetObj, Speed, EffectID, StartScale,
         TrackName, MaxMoveTime, SkillId, UseFlyDir, RelativeId)
};
struct ItemTrackActionEntity : ActionEntity {
  Vector3 StartPos;  // origin of the track
  Quaternion StartRot;
  int32_t EffectID = 0;  // effect trigger started on the item at the start; 0 or below = none
  float StartScale = 0;  // factor on the track's sampled scale
  Text TrackName;        // name of the sampled track animation
  float TrackTime = 0;   // seconds that the item follows the track
  TrackSampleType SampleType{};
  int32_t SkillId = 0;  // entity id whose scene object holds the start effect
  ItemTrackActionEntity() { ActionType = MyActionType::ItemMove; }
  RECORD(ItemTrackActionEntity, ActionEntity, StartPos, StartRot, EffectID, StartScale, TrackName, TrackTime,
         SampleType, SkillId)
};
struct ItemHookActionEntity : ActionEntity {
  int32_t HookObj = 0;   // entity id of the character that the item hooks onto
  List<Text> HookBone;   // names of candidate bones of that character
  List<Vector3> Offset;  // one offset per entry of HookBone, in the same order, added to the bone's position
  Vector3 HitPos;        // point of impact; picks the bone
  Vector3 HitDir;        // carried only
  Vector3 TargetPos;     // carried only
  ItemHookActionEntity() { ActionType = MyActionType::ItemHook; }
  RECORD(ItemHookActionEntity, ActionEntity, HookObj, HookBone, Offset, HitPos, HitDir, TargetPos)
};
struct FireballChargeActionEntity : ActionEntity {
  int32_t Owner = 0;         // entity id of the character that charges the fireball
  float StartScale = 0;      // base scale of the fireball; it also scales Offset
  Vector3 Offset;            // offset from the owner in the owner's own axes, before scaling
  float MaxScale = 0;        // upper limit of the growth factor
  float ScalePerSecond = 0;  // growth of the factor per second
  FireballChargeActionEntity() { ActionType = MyActionType::FireballCharge; }
  RECORD(FireballChargeActionEntity, ActionEntity, Owner, StartScale, Offset, MaxScale, ScalePerSecond)
};
