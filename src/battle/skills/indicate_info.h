#pragma once
// How a skill's aim is marked on the ground: "Config/Indicate/<id>.json".

#include "core/containers.h"
#include "core/describe.h"
#include "core/vector.h"

// What the skill belongs to: the weapon's attack, a throw, or the character himself. That must be ready for the marks
// to look so, and gives them their size and reach.
ENUM(IndicateSkillType, Attack, Throw, Character)
ENUM(IndicateType, Default, Circle, Rect, ArrowAttack, ArrowThrow, CircleWithTrack, Custom, CircleWithMove)
ENUM(IndicateDragType, Rotate, Move)  // Rotate: the mark turns around the character; Move: it goes to the aim point

struct SkillIndicateInfo {
  int32_t ClassId = 0;
  IndicateSkillType SkillType{};
  IndicateType Type{};
  IndicateDragType DragType{};
  bool UseLookRotation = false;
  Text IndicateName, TrackName;  // custom templates for the small circle and the track
  Text TrackStartBone;
  float Radius = 0;
  Vector2 Size;    // width and length of rectangles and arrows, in world units
  Vector3 Offset;  // from the character to the mark; z is also the length of the track at first
  float RangeRadius = 0;
  bool ShowOnSkillStart = false;  // the mark shows again while the skill runs and its button is held
  float DelayHide = 0;            // above 0: the mark stays until the skill has started, and this many seconds longer
  int32_t DragIndicateId = 0;     // mark that takes its place when the button is dragged; 0: none
  bool HasMinRangeIndicate = false;
  float DelayChangeIndicate = 0;
  int32_t ChangeIndicateId = 0;  // mark that takes its place after DelayChangeIndicate seconds; 0: none
  float TargetDistScale = 1;     // factor for the distance from the character to the main mark
  // The track grows with the character or his weapon. It must not if the mark goes to the aim point, as the track is as
  // long as the way there then.
  bool TrackScale = true;
  bool ScaleOffsetByGlobalScale = true;  // Offset grows with the character or his weapon
  bool Broadcast = false;                // the other players see it, too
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
  static Ptr<const SkillIndicateInfo> GetIndicateInfo(int32_t id);  // null for an unknown id
};
