#pragma once

#include "model/game_entity.h"
#include "model/source_info.h"
#include "protocol/bases.h"

struct HuoqiuEntity : GameEntity {
  Ref<::ActionHandler> ActionHandler;
  float Scale = 1;
  RECORD(HuoqiuEntity, GameEntity, ActionHandler, Scale)
};
// One cast of a skill while it runs
struct SkillEntity : GameEntity {
  ::SourceInfo SourceInfo;
  int32_t RelativeStartTime = 0, AssistantId = 0;
  Vector3 TargetPos;
  float Scale = 1, Speed = 1, TimeOffset = 0;
  bool FixRot = false;
  float DurationScale = 1, GunDistanceScale = 1, GunFlySpeedScale = 1, GunBulletSizeScale = 1;
  int32_t CountDown = 0;
  List<int32_t> CountDownList = Empty;
  float RotRangeScale = 0, CastCountScale = 0;
  bool IsDrag = false;       // cast was made by dragging its button
  bool IsLongPress = false;  // cast was made by a long press of its button
  int32_t WeaponId = 0;      // entity id of the weapon that casts the skill
  int32_t _ExcutorID = 0;    // entity id of the entity that executes the skill
  Vector3 AttackRangeScale = {1, 1, 1};
  float ChargeTimeScale = 0;
  void OnBeforeSerialize() override { _ExcutorID = SourceInfo.ExcutorId; }
  void OnAfterDeserialize() override { SourceInfo.ExcutorId = _ExcutorID; }
  RECORD(SkillEntity, GameEntity, SourceInfo, RelativeStartTime, AssistantId, TargetPos, Scale, Speed, TimeOffset,
         FixRot, DurationScale, GunDistanceScale, GunFlySpeedScale, GunBulletSizeScale, CountDown, CountDownList,
         RotRangeScale, CastCountScale, IsDrag, IsLongPress, WeaponId, _ExcutorID, AttackRangeScale, ChargeTimeScale)
};
// A ball that rolls along a movement track.
struct BallEntity : GameEntity {
  Vector3 Dir;
  bool Moving = false;
  float Length = 0;
  int32_t RelativeStartTime = 0;
  Vector3 StartPos;
  RECORD(BallEntity, GameEntity, Dir, Moving, Length, RelativeStartTime, StartPos)
};
struct BubbleEntity : GameEntity {
  Ref<::ActionHandler> ActionHandler;
  int32_t HP = 0;
  float Scale = 0;
  RECORD(BubbleEntity, GameEntity, ActionHandler, HP, Scale)
};
struct ArrowEntity : GameEntity {
  Ref<::ActionHandler> ActionHandler;
  float Scale = 0;
  RECORD(ArrowEntity, GameEntity, ActionHandler, Scale)
};
// An object that patrols along a movement track.
struct PatrolSkillEntity : GameEntity {
  bool Paused = false;
  int32_t RelativeStartTime = 0;
  bool StartForward = false;
  float StartTrackTime = 0;  // position on the track, in track seconds, at that moment
  bool Rush = false;
  int32_t Hp = 0;
  bool Die = false;
  int32_t RelativeDieTime = 0;
  RECORD(PatrolSkillEntity, GameEntity, Paused, RelativeStartTime, StartForward, StartTrackTime, Rush, Hp, Die,
         RelativeDieTime)
};
// An object that runs actions and takes hits.
struct ActionBattleEntity : GameEntity {
  Ref<::ActionHandler> ActionHandler;
  int32_t Hp = 0;
  RECORD_BASE(ActionBattleEntity, GameEntity, ActionHandler, Hp)
};
// A robot that sweeps along a movement track.
struct SweepRobotEntity : ActionBattleEntity {
  int32_t RelativeStartTime = 0;
  float StartAnimTime = 0;  // position on the track, in track seconds, at that moment
  float Speed = 0;
  RECORD(SweepRobotEntity, ActionBattleEntity, RelativeStartTime, StartAnimTime, Speed)
};
// A toy that a player puts into the match.
struct GameToyEntity : GameEntity {
  Ref<::ActionHandler> ActionHandler;
  int32_t Hp = 0, RelativeCreateTime = 0;
  ::SourceInfo SourceInfo;
  RECORD(GameToyEntity, GameEntity, ActionHandler, Hp, RelativeCreateTime, SourceInfo)
};
