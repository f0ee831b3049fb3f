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
  ::SourceInfo SourceInfo;        // who cast it
  int32_t RelativeStartTime = 0;  // start, ms relative to the match's InitTime
  int32_t AssistantId = 0;        // entity id of an assistant object of the skill
  Vector3 TargetPos;
  float Scale = 0;  // size scale of the cast
  // Playback speed; the skill's scene object advances its clock by frame time times Speed, and its triggers inherit
  // it.
  float Speed = 1;
  float TimeOffset = 0;          // offset for count-down effects
  bool FixRot = false;           // who casts it can't turn
  float DurationScale = 1;       // scale of the life time of the skill's effects
  float GunDistanceScale = 1;    // factor on the travel distance of the skill's track and projectile effects
  float GunFlySpeedScale = 1;    // factor on the flight speed of the skill's track effects
  float GunBulletSizeScale = 1;  // factor on the size of objects that the skill's effects create
  int32_t CountDown = 0;
  List<int32_t> CountDownList = Empty;
  // Added to the rotation-range factor of the skill's effects that place objects around a centre.
  float RotRangeScale = 0;
  float CastCountScale = 0;                  // added to the count factor of those same effects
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
  float Scale = 1;  // uniform scale of the object, applied on all three axes
  RECORD(ArrowEntity, GameEntity, ActionHandler, Scale)
  Ptr<const ::ArrowInfo> ArrowInfo() const { return InfoAs<::ArrowInfo>(); }
  void Apply() override;
};
struct BubbleEntity : GameEntity, IActionHandleEntity {
  int32_t HP = 0;   // hit points (spelled HP in this record)
  float Scale = 1;  // uniform scale of the bubble, applied on all three axes
  RECORD(BubbleEntity, GameEntity, ActionHandler, HP, Scale)
  Ptr<const ::BubbleInfo> BubbleInfo() const { return InfoAs<::BubbleInfo>(); }
  void Apply() override;
};

// ---- along tracks

struct BallEntity : GameEntity {
  Vector3 Dir;                    // direction of the roll
  bool Moving = false;            // the ball is rolling; a rolling ball resumes its roll when its object is created
  float Length = 0;               // length of the roll
  int32_t RelativeStartTime = 0;  // moment at which the roll began
  Vector3 StartPos;               // point where the roll began
  RECORD(BallEntity, GameEntity, Dir, Moving, Length, RelativeStartTime, StartPos)
  Ptr<const ::BallInfo> BallInfo() const { return InfoAs<::BallInfo>(); }
  int64_t StartTime() const { return ToAbsoluteTime(RelativeStartTime); }
};
struct PatrolSkillEntity : GameEntity {
  bool Paused = false;            // movement along the track is stopped
  int32_t RelativeStartTime = 0;  // moment at which the current run along the track began
  bool StartForward = false;      // direction along the track at that moment (true: forward)
  float StartTrackTime = 0;       // its place on the track at that time, in seconds of the track
  bool Rush = false;              // moving at the rush speed of its configuration instead of the normal speed
  int32_t Hp = 0;                 // hit points
  bool Die = false;               // the object is down
  int32_t RelativeDieTime = 0;    // moment at which it went down
  RECORD(PatrolSkillEntity, GameEntity, Paused, RelativeStartTime, StartForward, StartTrackTime, Rush, Hp, Die,
         RelativeDieTime)
  Ptr<const ::PatrolSkillInfo> PatrolSkillInfo() const { return InfoAs<::PatrolSkillInfo>(); }
  int64_t StartTime() const { return ToAbsoluteTime(RelativeStartTime); }
  int64_t DieTime() const { return ToAbsoluteTime(RelativeDieTime); }
};

// A thing that runs actions and takes hits.
struct ActionBattleEntity : GameEntity, IActionHandleEntity {
  int32_t Hp = 0;  // hit points; the client shows and updates them
  RECORD_BASE(ActionBattleEntity, GameEntity, ActionHandler, Hp)
  Ptr<const ::ActionBattleInfo> ActionBattleInfo() const { return InfoAs<::ActionBattleInfo>(); }
  void Apply() override;
};
struct SweepRobotEntity : ActionBattleEntity {
  int32_t RelativeStartTime = 0;  // moment at which the current run along the track began
  float StartAnimTime = 0;        // as StartTrackTime above
  float Speed = 0;                // playback rate along the track
  RECORD(SweepRobotEntity, ActionBattleEntity, RelativeStartTime, StartAnimTime, Speed)
  Ptr<const ::SweepRobotInfo> SweepRobotInfo() const { return InfoAs<::SweepRobotInfo>(); }
  int64_t StartTime() const { return ToAbsoluteTime(RelativeStartTime); }
};

// A toy that a player has put into the match.
struct GameToyEntity : GameEntity, IActionHandleEntity {
  int32_t Hp = 0;                  // the toy's health
  int32_t RelativeCreateTime = 0;  // creation time, milliseconds relative to the match's InitTime
  ::SourceInfo SourceInfo;         // the toy's source entity; the toy's drop starts at its scene object; not sent
  RECORD(GameToyEntity, GameEntity, ActionHandler, Hp, RelativeCreateTime, SourceInfo)
  Ptr<const GameToyInfo> ToyInfo() const { return InfoAs<GameToyInfo>(); }
  int64_t CreateTime() const { return ToAbsoluteTime(RelativeCreateTime); }
  Ref<GameEntity> GetSource() const;
  void Apply() override;
};
