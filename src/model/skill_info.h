#pragma once
// The settings of a skill.

#include "model/skill_steps.h"

ENUM(SkillAiType, Default, Xuanfenzhan, Renjiandapao, Quntizhiliao, Tiaoda, Xulikapai, Motuoche, Kongzhonghongzha,
     Transfer, Dantizhiliao, Attach, Shield, Chongzhuang, Zhaohuan, ForwardSector, SelfBoom)

// How robots use a skill.
struct SkillAiInfo {
  SkillAiType AiType{};
  float MinRange = 0;     // nearest distance at which they use it, in world units
  float MaxRange = 0.3f;  // farthest one
  bool RayCast = false;
  float Anger = 0;  // carried only
  List<Ref<PhyInfo>> PhyInfos;
  SkillApplyType ApplyType = SkillApplyType::CanAttack;
  int32_t CountThreshsold = 1;
  DESCRIBE(SkillAiInfo, AiType, MinRange, MaxRange, RayCast, Anger, PhyInfos, ApplyType, CountThreshsold)
};
// A skill as its folder in Config/Entity gives it: this record in one file, and each of its steps in another. Speeds
// and distances are in world units, and hold for a caster of size 1.
struct SkillInfo : EntityInfo {
  MyActionType ActionType{};  // as which it meets other actions of the caster (action_mutex.h)
  ::SkillType SkillType{};
  SkillAiType AiType{};
  Vector3 Pos, RotEular;
  bool FollowSource = false, FollowTarget = false, RestrictRot = false;
  bool NeedAim = false;  // its button is also a stick that chooses the target
  float MinAimDist = 0;  // nearest distance of the target from the caster
  float MaxAimDist = 0;  // farthest one
  // The farthest distance comes from aim_range_table.h, and follows the caster's properties.
  bool UpdateMaxAimDist = false;
  float AimSensitivity = 1;
  Vector3 DefaultAimDir;
  float AimHitRadius = 0;  // radius of the mark at the target
  float MaxAimTime = 0;    // seconds until it is let go by itself; 0: never
  Vector3 TargetPos;
  bool TargetInNav = false;
  float MainActionLength = 0;  // seconds after which other actions may take its place
  float ActionLength = 0;      // seconds that the caster is busy with it
  float SkillExtLength = 0;    // seconds that its effects go on after that
  float IntonateLength = 0;  // seconds that it winds up; a weapon whose strike is broken off earlier needn't cool down
  int32_t AttackValue = 0;   // by which the damage of its hits is reckoned
  int32_t MaxHitCountPerPerson = 0;
  float Cd = 0;              // seconds
  float StatusTime = 0;      // seconds that the skill's button shows as running
  bool IsSkillDown = false;  // cast when its button is pressed, not when it is let go
  bool DontContinueCast = false, CanCancel = false;
  int32_t NeedAnger = 0;     // anger points that the caster must have
  int32_t CostAnger = 0;     // anger points that he pays
  bool StopAnger = false;    // he gains no anger while it runs
  int32_t CostEnegy = 0;     // energy points that he pays at the start
  int32_t CostEnegySpd = 0;  // energy points that he pays each second
  bool EndWhileEnergyEmpty = false, ScaleBySource = true;
  bool FollowSourceScale = true;  // its size changes with the caster's while it runs
  bool ScaleByTarget = false;
  bool FollowTargetScale = false;
  bool UseGlobalCharacterSoundTrigger = true;  // the caster shouts as at any other skill
  bool AutoAim = true;
  int32_t LimitCount = 0;
  bool LimitRefresh = false;
  int32_t IndicateId = 7000;  // which marks on the ground show where it will go
  float Scale = 1;
  bool HasNextOperate = false;
  bool NoFixRot = false;  // the caster may turn by himself while it runs
  bool NoTurn = false;    // the caster doesn't turn to the target first
  int32_t VisualRange = 0, VisualRadiusOverride = 0;
  bool AllVisible = false;
  bool CanMultiJoystick = false;  // the caster may walk one way and look another
  bool FaceAgainstCamera = false;
  bool AddDamageAnger = true;  // who is struck gains anger
  bool AddAttackAnger = true;  // who strikes gains anger
  bool AddDieAnger = true;
  bool AimInSkill = false;       // the target can be moved while the skill runs
  float SkillAimSpeed = 0;       // how fast the stick moves it, in world units per second; 0: the button moves it
  float SkillAimMinDist = 0;     // nearest distance of the target then
  float SkillAimMaxDist = 0;     // farthest one
  float SkillAimStartDelay = 0;  // seconds from the start until it can be moved
  float MinRange = 0;            // nearest distance at which robots use it
  float MaxRange = 0.3f;         // farthest one
  bool RayCast = false;
  SkillAiInfo AiInfo;
  RECORD(SkillInfo, EntityInfo, ActionType, SkillType, AiType, Pos, RotEular, FollowSource, FollowTarget, RestrictRot,
         NeedAim, MinAimDist, MaxAimDist, UpdateMaxAimDist, AimSensitivity, DefaultAimDir, AimHitRadius, MaxAimTime,
         TargetPos, TargetInNav, MainActionLength, ActionLength, SkillExtLength, IntonateLength, AttackValue,
         MaxHitCountPerPerson, Cd, StatusTime, IsSkillDown, DontContinueCast, CanCancel, NeedAnger, CostAnger,
         StopAnger, CostEnegy, CostEnegySpd, EndWhileEnergyEmpty, ScaleBySource, FollowSourceScale, ScaleByTarget,
         FollowTargetScale, UseGlobalCharacterSoundTrigger, AutoAim, LimitCount, LimitRefresh, IndicateId, Scale,
         HasNextOperate, NoFixRot, NoTurn, VisualRange, VisualRadiusOverride, AllVisible, CanMultiJoystick,
         FaceAgainstCamera, AddDamageAnger, AddAttackAnger, AddDieAnger, AimInSkill, SkillAimSpeed, SkillAimMinDist,
         SkillAimMaxDist, SkillAimStartDelay, MinRange, MaxRange, RayCast, AiInfo)

  List<Ref<SkillTriggerInfo>> TriggerList = Empty;  // in their order; none where a step's kind isn't known
};
