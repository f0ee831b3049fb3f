#pragma once
// Skills while they run, and what flies, rolls or walks by itself.

#include "model/game_entity.h"
#include "model/item_info.h"
#include "model/scenery_info.h"
#include "model/skill_info.h"
#include "model/source_info.h"

struct CharacterEntity;

// One cast of a skill.
struct SkillEntity : GameEntity {
  ::SourceInfo SourceInfo;
  int32_t RelativeStartTime = 0, AssistantId = 0;
  Vector3 TargetPos;
  float Scale = 0, Speed = 1, TimeOffset = 0;
  bool FixRot = false;  // who casts it can't turn
  float DurationScale = 1, GunDistanceScale = 1, GunFlySpeedScale = 1, GunBulletSizeScale = 1;
  int32_t CountDown = 0;
  List<int32_t> CountDownList = Empty;
  float RotRangeScale = 0, CastCountScale = 0;
  bool IsDrag = false, IsLongPress = false;  // how its button was used
  int32_t WeaponId = 0;                      // entity id of the weapon that casts it
  int32_t _ExcutorID = 0;                    // entity id of who executes it
  Vector3 AttackRangeScale = {1, 1, 1};
  float ChargeTimeScale = 0;
  RECORD(SkillEntity, GameEntity, SourceInfo, RelativeStartTime, AssistantId, TargetPos, Scale, Speed, TimeOffset,
         FixRot, DurationScale, GunDistanceScale, GunFlySpeedScale, GunBulletSizeScale, CountDown, CountDownList,
         RotRangeScale, CastCountScale, IsDrag, IsLongPress, WeaponId, _ExcutorID, AttackRangeScale, ChargeTimeScale)

  Ptr<const ::SkillInfo> SkillInfo() const { return InfoAs<::SkillInfo>(); }
  int64_t StartTime() const { return ToAbsoluteTime(RelativeStartTime); }
  int32_t ExcutorId() const { return SourceInfo.ExcutorId; }
  // None when they have left the match, or are no characters.
  Ref<GameEntity> GetExcutor() const;
  Ref<GameEntity> GetSource() const;
  Ref<CharacterEntity> GetExcuteCharacter() const;
  Ref<CharacterEntity> GetSourceCharacter() const;
  void Apply() override;
  void OnBeforeSerialize() override { _ExcutorID = SourceInfo.ExcutorId; }
  void OnAfterDeserialize() override { SourceInfo.ExcutorId = _ExcutorID; }
};

// ---- projectiles

struct HuoqiuEntity : GameEntity, IActionHandleEntity {
  float Scale = 1;
  RECORD(HuoqiuEntity, GameEntity, ActionHandler, Scale)
  Ptr<const ::HuoqiuInfo> HuoqiuInfo() const { return InfoAs<::HuoqiuInfo>(); }
  void Apply() override;
};
struct ArrowEntity : GameEntity, IActionHandleEntity {
  float Scale = 1;
  RECORD(ArrowEntity, GameEntity, ActionHandler, Scale)
  Ptr<const ::ArrowInfo> ArrowInfo() const { return InfoAs<::ArrowInfo>(); }
  void Apply() override;
};
struct BubbleEntity : GameEntity, IActionHandleEntity {
  int32_t HP = 0;
  float Scale = 1;
  RECORD(BubbleEntity, GameEntity, ActionHandler, HP, Scale)
  Ptr<const ::BubbleInfo> BubbleInfo() const { return InfoAs<::BubbleInfo>(); }
  void Apply() override;
};

// ---- along tracks

struct BallEntity : GameEntity {
  Vector3 Dir;
  bool Moving = false;
  float Length = 0;
  int32_t RelativeStartTime = 0;
  Vector3 StartPos;
  RECORD(BallEntity, GameEntity, Dir, Moving, Length, RelativeStartTime, StartPos)
  Ptr<const ::BallInfo> BallInfo() const { return InfoAs<::BallInfo>(); }
  int64_t StartTime() const { return ToAbsoluteTime(RelativeStartTime); }
};
struct PatrolSkillEntity : GameEntity {
  bool Paused = false;
  int32_t RelativeStartTime = 0;
  bool StartForward = false;
  float StartTrackTime = 0;  // its place on the track at that time, in seconds of the track
  bool Rush = false;
  int32_t Hp = 0;
  bool Die = false;
  int32_t RelativeDieTime = 0;
  RECORD(PatrolSkillEntity, GameEntity, Paused, RelativeStartTime, StartForward, StartTrackTime, Rush, Hp, Die,
         RelativeDieTime)
  Ptr<const ::PatrolSkillInfo> PatrolSkillInfo() const { return InfoAs<::PatrolSkillInfo>(); }
  int64_t StartTime() const { return ToAbsoluteTime(RelativeStartTime); }
  int64_t DieTime() const { return ToAbsoluteTime(RelativeDieTime); }
};

// A thing that runs actions and takes hits.
struct ActionBattleEntity : GameEntity, IActionHandleEntity {
  int32_t Hp = 0;
  RECORD_BASE(ActionBattleEntity, GameEntity, ActionHandler, Hp)
  Ptr<const ::ActionBattleInfo> ActionBattleInfo() const { return InfoAs<::ActionBattleInfo>(); }
  void Apply() override;
};
struct SweepRobotEntity : ActionBattleEntity {
  int32_t RelativeStartTime = 0;
  float StartAnimTime = 0;  // as StartTrackTime above
  float Speed = 0;
  RECORD(SweepRobotEntity, ActionBattleEntity, RelativeStartTime, StartAnimTime, Speed)
  Ptr<const ::SweepRobotInfo> SweepRobotInfo() const { return InfoAs<::SweepRobotInfo>(); }
  int64_t StartTime() const { return ToAbsoluteTime(RelativeStartTime); }
};

// A toy that a player has put into the match.
struct GameToyEntity : GameEntity, IActionHandleEntity {
  int32_t Hp = 0, RelativeCreateTime = 0;
  ::SourceInfo SourceInfo;
  RECORD(GameToyEntity, GameEntity, ActionHandler, Hp, RelativeCreateTime, SourceInfo)
  Ptr<const GameToyInfo> ToyInfo() const { return InfoAs<GameToyInfo>(); }
  int64_t CreateTime() const { return ToAbsoluteTime(RelativeCreateTime); }
  Ref<GameEntity> GetSource() const;
  void Apply() override;
};
