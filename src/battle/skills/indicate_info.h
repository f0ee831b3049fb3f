#pragma once
// How a skill's aim is marked on the ground: "Config/Indicate/<id>.json".

#include "core/containers.h"
#include "core/describe.h"
#include "core/vector.h"

ENUM(IndicateSkillType, Attack, Throw, Character)  // whose readiness, size and properties count
ENUM(IndicateType, Default, Circle, Rect, ArrowAttack, ArrowThrow, CircleWithTrack, Custom, CircleWithMove)
ENUM(IndicateDragType, Rotate, Move)  // it turns on the character, or goes to the aim point

struct SkillIndicateInfo {
  int32_t ClassId = 0;
  IndicateSkillType SkillType{};
  IndicateType Type{};
  IndicateDragType DragType{};
  bool UseLookRotation = false;
  Text IndicateName, TrackName;  // custom templates for the small circle and the track
  Text TrackStartBone;
  float Radius = 0;
  Vector2 Size;    // of rectangles and arrows
  Vector3 Offset;  // its z is also the track's first length
  float RangeRadius = 0;
  bool ShowOnSkillStart = false;  // again, while the skill runs and its button is held
  float DelayHide = 0;            // it stays until the skill has started, and then so long
  int32_t DragIndicateId = 0;     // that takes its place when the button is dragged
  bool HasMinRangeIndicate = false;
  float DelayChangeIndicate = 0;
  int32_t ChangeIndicateId = 0;  // that takes its place after that time
  float TargetDistScale = 1;
  bool TrackScale = true, ScaleOffsetByGlobalScale = true;
  bool Broadcast = false;  // the other players see it, too
  bool CameraDistEnable = false;
  float CameraDistScaleCritical = 3, CameraDistScale = 1.2f;
  bool UseWeaponChargeTimeScale = false, UseSkillChargeTimeScale = false;
  DESCRIBE(SkillIndicateInfo, ClassId, SkillType, Type, DragType, UseLookRotation, IndicateName, TrackName,
           TrackStartBone, Radius, Size, Offset, RangeRadius, ShowOnSkillStart, DelayHide, DragIndicateId,
           HasMinRangeIndicate, DelayChangeIndicate, ChangeIndicateId, TargetDistScale, TrackScale,
           ScaleOffsetByGlobalScale, Broadcast, CameraDistEnable, CameraDistScaleCritical, CameraDistScale,
           UseWeaponChargeTimeScale, UseSkillChargeTimeScale)
};

struct IndicateInfoManager {
  static void Init();
  static Ptr<const SkillIndicateInfo> GetIndicateInfo(int32_t id);  // may be none
};
