#pragma once
#include "model/skill_steps.h"

ENUM(SkillAiType, Default, Xuanfenzhan, Renjiandapao, Quntizhiliao, Tiaoda, Xulikapai, Motuoche, Kongzhonghongzha,
     Transfer, Dantizhiliao, Attach, Shield, Chongzhuang, Zhaohuan, ForwardSector, SelfBoom)

struct SkillAiInfo {
  SkillAiType AiType{};
  float MinRange = 0, MaxRange = 0.3f;
  bool RayCast = false;
  float Anger = 0;
  List<Ref<PhyInfo>> PhyInfos;
  SkillApplyType ApplyType = SkillApplyType::CanAttack;
  int32_t CountThreshsold = 1;
  DESCRIBE(SkillAiInfo, AiType, MinRange, MaxRange, RayCast, Anger, PhyInfos, ApplyType, CountThreshsold)
};
struct SkillInfo : EntityInfo {
  MyActionType ActionType{};
  ::SkillType SkillType{};
  SkillAiType AiType{};
  Vector3 Pos, RotEular;
  bool FollowSource = false, FollowTarget = false, RestrictRot = false;
  bool NeedAim = false;
  float MinAimDist = 0, MaxAimDist = 0;
  bool UpdateMaxAimDist = false;
  float AimSensitivity = 1;
  Vector3 DefaultAimDir;
  float AimHitRadius = 0;
  float MaxAimTime = 0;  // seconds until it is let go by itself; 0: never
  Vector3 TargetPos;
  bool TargetInNav = false;
  float MainActionLength = 0, ActionLength = 0, SkillExtLength = 0, IntonateLength = 0;  // seconds
  int32_t AttackValue = 0, MaxHitCountPerPerson = 0;
  float Cd = 0, StatusTime = 0;
  bool IsSkillDown = false;  // cast when its button is pressed, not when it is let go
  bool DontContinueCast = false, CanCancel = false;
  int32_t NeedAnger = 0, CostAnger = 0;
  bool StopAnger = false;
  int32_t CostEnegy = 0, CostEnegySpd = 0;
  bool EndWhileEnergyEmpty = false, ScaleBySource = true, FollowSourceScale = true, ScaleByTarget = false;
  bool FollowTargetScale = false, UseGlobalCharacterSoundTrigger = true, AutoAim = true;
  int32_t LimitCount = 0;
  bool LimitRefresh = false;
  int32_t IndicateId = 7000;
  float Scale = 1;
  bool HasNextOperate = false, NoFixRot = false, NoTurn = false;
  int32_t VisualRange = 0, VisualRadiusOverride = 0;
  bool AllVisible = false, CanMultiJoystick = false, FaceAgainstCamera = false;
  bool AddDamageAnger = true, AddAttackAnger = true, AddDieAnger = true;
  bool AimInSkill = false;  // also while it runs
  float SkillAimSpeed = 0, SkillAimMinDist = 0, SkillAimMaxDist = 0, SkillAimStartDelay = 0;
  float MinRange = 0, MaxRange = 0.3f;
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
