#pragma once
// The steps of a skill. The game server carries them out; hits name theirs by its place among them.

#include "model/action_type.h"
#include "model/ai_info.h"
#include "model/character_actions.h"
#include "model/entity_info.h"

ENUM(SkillTriggerType, HitDefault, HitAssistant, HitTrack, HitAnimation, HitTargetPos, HitWeaponPart, HitWeaponPartStay,
     HitSelf, HitTarget, DestroyWeapon = 20, AssistantAction, WeaponPartFly, HitPeriod, SourceAction, SubSkill,
     ChargeSkill, SourceMove, CreateEntity, ShootBubble, AimSkill, SourceMoveToTarget, WeaponChargeSkill,
     CreateMatterRegion, CreateGridTerrain, HitGridTerrain, HitGridTerrainPeriod, HitGridTerrainTargetPos,
     HitPeriodScale, WeaponPartFlyTrace, HitDefaultPick, SourceWeaponAction, HitWeaponPartPeriod, MoveAround, CountDown,
     HitTrackPenetrate, HitDefaultKillStatus, HitMultiTargetPos, HitAttract, HitDistanceStatus, SwitchSkill, SkillUp,
     SourceRandomRotate, SummonRide, StInfoChargeShoot, StInfoShootArrow, StInfoWeaponCatchThrow, HitMultiPhyDefault,
     SkillTriggerPike, Transfer, TargetFriend, TargetFriendPos, CostBullet, StInfoThrowWeapon, StInfoDestroyAssistant,
     LoopChildren, SyncStatus, EndOnWeaponSkillUp, HitCharacterPart, Attach, StInfoThrowCharacter, TrackMoveToTarget,
     SummonWeapon, Shield, Dash, FollowSource, Huoqiu, HitWeaponPartPull, HitWeaponPartPull2, HitAssistantPeriod,
     SummonDemon, CatchBall, UseToy, TransferStart, TransferEnd, EndWhileActionEnd, SourceRestrictTurn, SubTrigger,
     AssistantMove, SourceRotate, EndOnSourceActionStart, HitPhyHighSpeed, HitHighSpeedAssistant, SummonCharacter,
     SummonControl, DestroySource)
ENUM(HitDirType, Pos, Paral)
ENUM(SkillApplyType, Self, CanAttack, CanCure, Any)
ENUM(SourceMoveType, SkillMove, PickSkillMove)

struct SkillTriggerInfo : GSerializable {
  SkillTriggerType TriggerType{};
  float StartTime = 0;  // seconds from the skill's start
  bool StartImmediately = false;
  float Duration = 0;
  bool UseDefEndLogic = true, StartAfterActionEnd = false, EndOnActionEnd = false, DestroySkillOnEnd = false;
  bool IsBreakWhileDestroySkill = true;
  int32_t ClientTriggerId = 0;
  bool ClientNeedSkillPos = true, ClientUseTriggerPos = false;
  RECORD(SkillTriggerInfo, GSerializable, TriggerType, StartTime, StartImmediately, Duration, UseDefEndLogic,
         StartAfterActionEnd, EndOnActionEnd, DestroySkillOnEnd, IsBreakWhileDestroySkill, ClientTriggerId,
         ClientNeedSkillPos, ClientUseTriggerPos)
};

// As many as both lists have.
PropMap StepProps(const List<PropType>& keys, const List<int32_t>& values);

// ---- hits

struct HitInfo : SkillTriggerInfo {
  ::HitType HitType{};
  MyActionType DamageValueActionType = MyActionType::DamageValue;
  ::ChangeHpType ChangeHpType{};
  Vector3 HitCenterOffset;
  ::HitDirType HitDirType{};
  List<int32_t> StatusRateList = Empty, StatusList = Empty, ContinuedStatusRateList = Empty,
                ContinuedStatusList = Empty, BuffRateStatusList = Empty, SourceKillStatusRateList = Empty,
                SourceKillStatusList = Empty;
  int32_t MaxHitCount = -1, MaxHitPerPersion = -1, MaxHitEntityCount = -1;
  float Percent = 1, CanCurePercent = -1;
  bool UseGlobalDamageEffect = true, UseGlobalDamageSoundEffect = true, UseGlobalDamageCharacterSoundEffect = true,
       UseGlobalDamageAnimation = true, UseTargetDamageEffect = true, FriendHit = true;
  int32_t DamageEffectID = 0, DamageSoundEffect = 0, DamageCharacterSoundEffect = 0;
  bool ForceAdditionDamage = false, UseGlobalDieEffect = true, UseGlobalDieAnimation = true;
  int32_t DieEffectID = 0;
  List<Text> DestroyTriggerNames = Empty;
  ::DamageType DamageType{};
  bool CanBlockByShield = true, OnlyBlockByEnemyShield = false, CanBlockByShieldAnyway = false, CanBeAttackback = false,
       AttachBackInPrecise = true, UseSourcePosForBlock = false;
  float ExplosiveDiePercent = 0;
  int32_t SourceSkillOnHit = 0, SourceSkillOnMiss = 0, OverrideAttackValue = 0;
  HitInfo() { StartImmediately = true; }
  RECORD(HitInfo, SkillTriggerInfo, HitType, DamageValueActionType, ChangeHpType, HitCenterOffset, HitDirType,
         StatusRateList, StatusList, ContinuedStatusRateList, ContinuedStatusList, BuffRateStatusList,
         SourceKillStatusRateList, SourceKillStatusList, MaxHitCount, MaxHitPerPersion, MaxHitEntityCount, Percent,
         CanCurePercent, UseGlobalDamageEffect, UseGlobalDamageSoundEffect, UseGlobalDamageCharacterSoundEffect,
         UseGlobalDamageAnimation, UseTargetDamageEffect, FriendHit, DamageEffectID, DamageSoundEffect,
         DamageCharacterSoundEffect, ForceAdditionDamage, UseGlobalDieEffect, UseGlobalDieAnimation, DieEffectID,
         DestroyTriggerNames, DamageType, CanBlockByShield, OnlyBlockByEnemyShield, CanBlockByShieldAnyway,
         CanBeAttackback, AttachBackInPrecise, UseSourcePosForBlock, ExplosiveDiePercent, SourceSkillOnHit,
         SourceSkillOnMiss, OverrideAttackValue)
};
struct HitInfoPhy : HitInfo {
  Ref<::PhyInfo> PhyInfo;
  SkillApplyType ApplyType{};
  bool CanApplyMe = false, CanApplyTarget = true;
  float ToggleApplyMeTime = 0;
  bool CanApplyAssistant = false, CanCrossWall = true, HitWeapon = true;
  List<int32_t> HitWeapons = Empty;
  bool HitWeaponInGround = true, HitWeaponArmed = true, HitWeaponBig = true, HitCharacter = true,
       HitCharacterCatched = true, HitAccessory = true, HitAccessoryWeared = true, HitItem = false,
       HitItemInGround = true, HitFixture = true, HitOther = true;
  List<MyActionType> HitInStatus = Empty, NoHitInStatus = Empty;
  bool HitGridTerrain = false, HitGridTerrainContinue = false;
  GridTerrainType HitTerrainType{};
  Vector3 HitTerrainCenter;
  float HitTerrainRadius = 0;
  RECORD(HitInfoPhy, HitInfo, PhyInfo, ApplyType, CanApplyMe, CanApplyTarget, ToggleApplyMeTime, CanApplyAssistant,
         CanCrossWall, HitWeapon, HitWeapons, HitWeaponInGround, HitWeaponArmed, HitWeaponBig, HitCharacter,
         HitCharacterCatched, HitAccessory, HitAccessoryWeared, HitItem, HitItemInGround, HitFixture, HitOther,
         HitInStatus, NoHitInStatus, HitGridTerrain, HitGridTerrainContinue, HitTerrainType, HitTerrainCenter,
         HitTerrainRadius)
};
struct HitInfoDefault : HitInfoPhy {
  float HitHeigth = 0.3f;
  HitInfoDefault() {
    TriggerType = SkillTriggerType::HitDefault;
    UseDefEndLogic = false;
  }
  RECORD(HitInfoDefault, HitInfoPhy, HitHeigth)
};
struct HitInfoDefaultPick : HitInfoDefault {
  HitInfoDefaultPick() { TriggerType = SkillTriggerType::HitDefaultPick; }
  RECORD(HitInfoDefaultPick, HitInfoDefault)
};
struct HitInfoFollowSource : HitInfoDefault {
  int32_t DamagePerMile = 0;
  HitInfoFollowSource() { TriggerType = SkillTriggerType::FollowSource; }
  RECORD(HitInfoFollowSource, HitInfoDefault, DamagePerMile)
};
struct HitInfoDefaultKillStatus : HitInfoDefault {
  List<int32_t> SourceStatusList;
  HitInfoDefaultKillStatus() { TriggerType = SkillTriggerType::HitDefaultKillStatus; }
  RECORD(HitInfoDefaultKillStatus, HitInfoDefault, SourceStatusList)
};
struct HitInfoAttract : HitInfoDefault {
  int32_t AttractedAction = 0;
  HitInfoAttract() { TriggerType = SkillTriggerType::HitAttract; }
  RECORD(HitInfoAttract, HitInfoDefault, AttractedAction)
};
struct HitInfoMultiPhy : HitInfoPhy {
  List<Ref<::PhyInfo>> PhyInfoList;
  float HitHeigth = 0.3f;
  RECORD(HitInfoMultiPhy, HitInfoPhy, PhyInfoList, HitHeigth)
};
struct HitInfoMultiPhyDefault : HitInfoMultiPhy {
  HitInfoMultiPhyDefault() {
    TriggerType = SkillTriggerType::HitMultiPhyDefault;
    UseDefEndLogic = false;
  }
  RECORD(HitInfoMultiPhyDefault, HitInfoMultiPhy)
};
struct HitInfoPhyHighSpeed : HitInfoMultiPhy {
  float Size = 0;
  bool FillArc = false;
  float MarginAngle = 0;
  HitInfoPhyHighSpeed() {
    TriggerType = SkillTriggerType::HitPhyHighSpeed;
    UseDefEndLogic = false;
  }
  RECORD(HitInfoPhyHighSpeed, HitInfoMultiPhy, Size, FillArc, MarginAngle)
};
struct HitInfoHighSpeedAssistant : HitInfoPhyHighSpeed {
  HitInfoHighSpeedAssistant() { TriggerType = SkillTriggerType::HitHighSpeedAssistant; }
  RECORD(HitInfoHighSpeedAssistant, HitInfoPhyHighSpeed)
};
struct HitInfoSelf : HitInfo {
  HitInfoSelf() {
    TriggerType = SkillTriggerType::HitSelf;
    UseDefEndLogic = false;
  }
  RECORD(HitInfoSelf, HitInfo)
};
struct HitInfoTarget : HitInfo {
  HitInfoTarget() {
    TriggerType = SkillTriggerType::HitTarget;
    UseDefEndLogic = false;
  }
  RECORD(HitInfoTarget, HitInfo)
};
struct HitInfoTargetPos : HitInfoPhy {
  float HitHeigth = 0.3f, FlySpeed = 0;
  Vector3 FlyStartPos;
  int32_t TargetSkillId = 0;
  HitInfoTargetPos() {
    TriggerType = SkillTriggerType::HitTargetPos;
    UseDefEndLogic = false;
  }
  RECORD(HitInfoTargetPos, HitInfoPhy, HitHeigth, FlySpeed, FlyStartPos, TargetSkillId)
};
struct HitInfoMultiTargetPos : HitInfoTargetPos {
  float OnceHitTime = 0;
  int32_t OnceHitCount = 0, MaxHitRound = 0;
  float Interval = 0, AimRadius = 0, HitAreaRadius = 0, HitRadius = 0, HitRadiusRange = 0;
  bool FlyStartPosFollowTarget = false;
  Vector3 FlyStartPosOffset, TargetPosOffset;
  HitInfoMultiTargetPos() { TriggerType = SkillTriggerType::HitMultiTargetPos; }
  RECORD(HitInfoMultiTargetPos, HitInfoTargetPos, OnceHitTime, OnceHitCount, MaxHitRound, Interval, AimRadius,
         HitAreaRadius, HitRadius, HitRadiusRange, FlyStartPosFollowTarget, FlyStartPosOffset, TargetPosOffset)
};
struct HitInfoAnimation : HitInfoPhy {
  Text AnimName;
  float FastforwardTime = 0;
  Text AnimLoopName;
  Vector3 StartPos;
  bool EndWhileHit = false;
  int32_t ExplosionSkillId = 0;
  bool EndSkillWhileEnd = false, ExplosionWhileEnd = false, EndByDuration = false, EndByAnimationTime = true,
       Loop = false, FixPosBySourceRotation = true;
  float Speed = 1;
  HitInfoAnimation() {
    TriggerType = SkillTriggerType::HitAnimation;
    UseDefEndLogic = false;
  }
  RECORD(HitInfoAnimation, HitInfoPhy, AnimName, FastforwardTime, AnimLoopName, StartPos, EndWhileHit, ExplosionSkillId,
         EndSkillWhileEnd, ExplosionWhileEnd, EndByDuration, EndByAnimationTime, Loop, FixPosBySourceRotation, Speed)
};
struct HitInfoAssistant : HitInfoPhy {
  bool FollowAssistantColEnable = false, FollowAssistantScale = false;
  HitInfoAssistant() {
    TriggerType = SkillTriggerType::HitAssistant;
    UseDefEndLogic = false;
  }
  RECORD(HitInfoAssistant, HitInfoPhy, FollowAssistantColEnable, FollowAssistantScale)
};
struct HitInfoTrack : HitInfoPhy {
  Vector3 StartPos, TargetPos;
  bool TargetUseSkillTargetPos = false, Raycast = false;
  float Speed = 0, Acceleration = 0;
  bool EndWhileHit = false;
  int32_t ExplosionSkillId = 0, ExplosionCount = 1, NoHitSkillId = 0;
  bool EndSkillWhileEnd = false, ExplosionWhileEnd = false, CanTransfer = false;
  float PenetrateWeak = 0;
  int32_t HitWallSkillId = 0;
  bool FixEndSkillOnGround = false, AffectBySkillSpeed = true;
  Vector3 StartPosRange;
  float AngleRange = 0;
  bool HandleEndClientTrigger = false;
  HitInfoTrack() {
    TriggerType = SkillTriggerType::HitTrack;
    UseDefEndLogic = false;
  }
  RECORD(HitInfoTrack, HitInfoPhy, StartPos, TargetPos, TargetUseSkillTargetPos, Raycast, Speed, Acceleration,
         EndWhileHit, ExplosionSkillId, ExplosionCount, NoHitSkillId, EndSkillWhileEnd, ExplosionWhileEnd, CanTransfer,
         PenetrateWeak, HitWallSkillId, FixEndSkillOnGround, AffectBySkillSpeed, StartPosRange, AngleRange,
         HandleEndClientTrigger)
};
struct HitInfoTrackPenetrate : HitInfoTrack {
  float PenetrateSpeedRate = 0.4f;
  int32_t MaxPenetrateCount = -1;
  HitInfoTrackPenetrate() { TriggerType = SkillTriggerType::HitTrackPenetrate; }
  RECORD(HitInfoTrackPenetrate, HitInfoTrack, PenetrateSpeedRate, MaxPenetrateCount)
};
struct HitInfoPeriod : HitInfoPhy {
  float Interval = 0;
  bool HitOnOnceCollide = true, FollowSkillScale = false, RevertCollider = false;
  HitInfoPeriod() {
    TriggerType = SkillTriggerType::HitPeriod;
    UseDefEndLogic = false;
  }
  RECORD(HitInfoPeriod, HitInfoPhy, Interval, HitOnOnceCollide, FollowSkillScale, RevertCollider)
};
struct HitInfoAssistantPeriod : HitInfoPeriod {
  bool FollowAssistantScale = false;
  HitInfoAssistantPeriod() { TriggerType = SkillTriggerType::HitAssistantPeriod; }
  RECORD(HitInfoAssistantPeriod, HitInfoPeriod, FollowAssistantScale)
};
struct HitInfoPeriodScale : HitInfoPeriod {
  List<PropType> PropTypes;
  List<int32_t> Values;
  float MaxScaleTime = 0;
  HitInfoPeriodScale() { TriggerType = SkillTriggerType::HitPeriodScale; }
  RECORD(HitInfoPeriodScale, HitInfoPeriod, PropTypes, Values, MaxScaleTime)

  PropMap AddPropDict() const { return StepProps(PropTypes, Values); }
};
struct HitInfoWeaponPartPeriod : HitInfoPeriod {
  float HitHeight = 0.3f;
  HitInfoWeaponPartPeriod() { TriggerType = SkillTriggerType::HitWeaponPartPeriod; }
  RECORD(HitInfoWeaponPartPeriod, HitInfoPeriod, HitHeight)
};
struct HitInfoWeaponPart : HitInfoPhy {
  float HitHeigth = 0.3f;
  bool EndFlyWhileHit = true;
  int32_t CatchedActionId = 0, EnermyCatchedActionId = 0;
  Vector3 StartPos, TargePos;
  float Speed = 0;
  bool RaycastWall = false;
  float BackSpeed = 0;
  Text TrackName = "", BackTrackName = "";
  float BackDelay = 0;
  bool EndSkillWhileEnd = false;
  int32_t FlyEffectId = 0, BackEffectId = 0, BackSourceTriggerId = 0;
  bool UseSkillTargetPos = false;
  HitInfoWeaponPart() {
    TriggerType = SkillTriggerType::HitWeaponPart;
    UseDefEndLogic = false;
  }
  RECORD(HitInfoWeaponPart, HitInfoPhy, HitHeigth, EndFlyWhileHit, CatchedActionId, EnermyCatchedActionId, StartPos,
         TargePos, Speed, RaycastWall, BackSpeed, TrackName, BackTrackName, BackDelay, EndSkillWhileEnd, FlyEffectId,
         BackEffectId, BackSourceTriggerId, UseSkillTargetPos)
};
struct HitInfoWeaponPartPull : HitInfoWeaponPart {
  Text PullTrackName = "";
  float IgnoreFriendDist = 0;
  HitInfoWeaponPartPull() { TriggerType = SkillTriggerType::HitWeaponPartPull; }
  RECORD(HitInfoWeaponPartPull, HitInfoWeaponPart, PullTrackName, IgnoreFriendDist)
};
struct HitInfoWeaponPartPull2 : HitInfoWeaponPart {
  Text PullTrackName = "";
  float PullSpeed = 0;
  int32_t HitSkillId = 0, MoveTriggerId = 0;
  HitInfoWeaponPartPull2() { TriggerType = SkillTriggerType::HitWeaponPartPull2; }
  RECORD(HitInfoWeaponPartPull2, HitInfoWeaponPart, PullTrackName, PullSpeed, HitSkillId, MoveTriggerId)
};
struct HitInfoWeaponPartStay : HitInfoWeaponPart {
  int32_t StayEffectId = 0, LinkedActionId = 0;
  bool StayOnTargetWhileHit = false;
  float StayMaxLength = 5;
  bool RestrictSourceTurn = false;
  int32_t EnermyLinkActionId = 0;
  HitInfoWeaponPartStay() { TriggerType = SkillTriggerType::HitWeaponPartStay; }
  RECORD(HitInfoWeaponPartStay, HitInfoWeaponPart, StayEffectId, LinkedActionId, StayOnTargetWhileHit, StayMaxLength,
         RestrictSourceTurn, EnermyLinkActionId)
};
struct HitInfoCharacterPart : HitInfoPhy {
  float HitHeigth = 0.3f, MaxLength = 0;
  bool TraceTarget = false;
  int32_t TraceAngleRange = 0, CharacterPartFlyActionId = 0, HitCharacterActionId = 0;
  bool RestrictSourceTurn = false;
  HitInfoCharacterPart() {
    TriggerType = SkillTriggerType::HitCharacterPart;
    UseDefEndLogic = false;
  }
  RECORD(HitInfoCharacterPart, HitInfoPhy, HitHeigth, MaxLength, TraceTarget, TraceAngleRange, CharacterPartFlyActionId,
         HitCharacterActionId, RestrictSourceTurn)
};
struct HitGridTerrainInfo : SkillTriggerInfo {
  GridTerrainType Type{};
  Vector3 HitCenter;
  float Radius = 0, Interval = 0;
  bool Create = false, AutoEnd = true;
  HitGridTerrainInfo() {
    TriggerType = SkillTriggerType::HitGridTerrain;
    UseDefEndLogic = false;
  }
  RECORD(HitGridTerrainInfo, SkillTriggerInfo, Type, HitCenter, Radius, Interval, Create, AutoEnd)
};
struct HitGridTerrainInfoPeriod : HitGridTerrainInfo {
  float HitInterval = 0;
  HitGridTerrainInfoPeriod() { TriggerType = SkillTriggerType::HitGridTerrainPeriod; }
  RECORD(HitGridTerrainInfoPeriod, HitGridTerrainInfo, HitInterval)
};
struct HitGridTerrainInfoTargetPos : HitGridTerrainInfo {
  float FlySpeed = 0;
  Vector3 FlyStartPos;
  HitGridTerrainInfoTargetPos() { TriggerType = SkillTriggerType::HitGridTerrainTargetPos; }
  RECORD(HitGridTerrainInfoTargetPos, HitGridTerrainInfo, FlySpeed, FlyStartPos)
};

// ---- all others

struct StInfoAimSkill : SkillTriggerInfo {
  int32_t SkillId = 0;
  Vector3 Pos;
  float MinTime = 0;
  StInfoAimSkill() { TriggerType = SkillTriggerType::AimSkill; }
  RECORD(StInfoAimSkill, SkillTriggerInfo, SkillId, Pos, MinTime)
};
struct StInfoAssistantAction : SkillTriggerInfo {
  int32_t ActionId = 0;
  StInfoAssistantAction() { TriggerType = SkillTriggerType::AssistantAction; }
  RECORD(StInfoAssistantAction, SkillTriggerInfo, ActionId)
};
struct StInfoAssistantMove : SkillTriggerInfo {
  float Speed = 0;
  int32_t EffectId = 0;
  bool ParallelMove = false;
  Text Track;
  bool UseSkillTargetPos = false, RelativeSource = false, RelativeWeapon = false;
  Vector3 StartPosOffset, TargetPos;
  bool NotEndWhileMoveToTarget = false, DriveMove = false;
  StInfoAssistantMove() {
    TriggerType = SkillTriggerType::AssistantMove;
    UseDefEndLogic = false;
  }
  RECORD(StInfoAssistantMove, SkillTriggerInfo, Speed, EffectId, ParallelMove, Track, UseSkillTargetPos, RelativeSource,
         RelativeWeapon, StartPosOffset, TargetPos, NotEndWhileMoveToTarget, DriveMove)
};
struct StInfoAttach : SkillTriggerInfo {
  int32_t AttachSkill = 0, AttachAction = 0, AttachedAction = 0;
  StInfoAttach() {
    TriggerType = SkillTriggerType::Attach;
    UseDefEndLogic = false;
  }
  RECORD(StInfoAttach, SkillTriggerInfo, AttachSkill, AttachAction, AttachedAction)
};
struct StInfoCatchBall : SkillTriggerInfo {
  bool AutoEnd = true;
  StInfoCatchBall() {
    TriggerType = SkillTriggerType::CatchBall;
    UseDefEndLogic = false;
  }
  RECORD(StInfoCatchBall, SkillTriggerInfo, AutoEnd)
};
struct StInfoChargeShoot : SkillTriggerInfo {
  float MaxDist = 0, MinDist = 0, ChargeSpeed = 0;
  int32_t SkillId = 0, BackswinAction = 0;
  float ComboInterval = 0.1f;
  List<PropType> PropTypes;
  List<int32_t> Values;
  StInfoChargeShoot() {
    TriggerType = SkillTriggerType::StInfoChargeShoot;
    UseDefEndLogic = false;
  }
  RECORD(StInfoChargeShoot, SkillTriggerInfo, MaxDist, MinDist, ChargeSpeed, SkillId, BackswinAction, ComboInterval,
         PropTypes, Values)

  PropMap AddPropDict() const { return StepProps(PropTypes, Values); }
};
struct StInfoChargeSkill : SkillTriggerInfo {
  List<StepSkill> Skill;
  float ChargeTimeOffset = 0, MaxChargeTime = 0;
  Vector3 Pos;
  List<PropType> PropTypes;
  List<int32_t> Values;
  StInfoChargeSkill() { TriggerType = SkillTriggerType::ChargeSkill; }
  RECORD(StInfoChargeSkill, SkillTriggerInfo, Skill, ChargeTimeOffset, MaxChargeTime, Pos, PropTypes, Values)

  PropMap AddPropDict() const { return StepProps(PropTypes, Values); }
};
struct StInfoCostBullet : SkillTriggerInfo {
  int32_t Cost = 1;
  StInfoCostBullet() { TriggerType = SkillTriggerType::CostBullet; }
  RECORD(StInfoCostBullet, SkillTriggerInfo, Cost)
};
struct StInfoCountDown : SkillTriggerInfo {
  int32_t CountDown = 0;
  float CrazyCountRate = 0.3f;
  int32_t CountDownEndSkill = 0;
  StInfoCountDown() { TriggerType = SkillTriggerType::CountDown; }
  RECORD(StInfoCountDown, SkillTriggerInfo, CountDown, CrazyCountRate, CountDownEndSkill)
};
struct StInfoCreateEntity : SkillTriggerInfo {
  int32_t EntityClassId = 0;
  bool OverrideLocation = false;
  Text RelativeEntity = "assistant";
  Vector3 OverridePos, OverrideRot;
  bool UseTargetPos = false, FixRot = false;
  int32_t WeaponBreak = 0;
  bool UseForSkillAssistant = false;
  int32_t ActionId = 0;
  StInfoCreateEntity() { TriggerType = SkillTriggerType::CreateEntity; }
  RECORD(StInfoCreateEntity, SkillTriggerInfo, EntityClassId, OverrideLocation, RelativeEntity, OverridePos,
         OverrideRot, UseTargetPos, FixRot, WeaponBreak, UseForSkillAssistant, ActionId)
};
struct StInfoCreateMatterRegion : StInfoCreateEntity {
  StInfoCreateMatterRegion() { TriggerType = SkillTriggerType::CreateMatterRegion; }
  RECORD(StInfoCreateMatterRegion, StInfoCreateEntity)
};
struct StInfoDash : HitInfoDefault {
  int32_t DashActionId = 0;
  float DashLength = 0, DashSpeed = 0, DashAcceleration = 0, IgnoreHitAngle = 0;
  int32_t DashedActionId = 0, KnockBackActionId = 0, KnockBackSkillId = 0, HitEndSkillId = 0;
  StInfoDash() { TriggerType = SkillTriggerType::Dash; }
  RECORD(StInfoDash, HitInfoDefault, DashActionId, DashLength, DashSpeed, DashAcceleration, IgnoreHitAngle,
         DashedActionId, KnockBackActionId, KnockBackSkillId, HitEndSkillId)
};
struct StInfoDestroyAssistant : SkillTriggerInfo {
  StInfoDestroyAssistant() { TriggerType = SkillTriggerType::StInfoDestroyAssistant; }
  RECORD(StInfoDestroyAssistant, SkillTriggerInfo)
};
struct StInfoDestroySource : SkillTriggerInfo {
  bool Immediate = false;
  StInfoDestroySource() {
    TriggerType = SkillTriggerType::DestroySource;
    UseDefEndLogic = false;
  }
  RECORD(StInfoDestroySource, SkillTriggerInfo, Immediate)
};
struct StInfoDestroyWeapon : SkillTriggerInfo {
  StInfoDestroyWeapon() { TriggerType = SkillTriggerType::DestroyWeapon; }
  RECORD(StInfoDestroyWeapon, SkillTriggerInfo)
};
struct StInfoEndOnSourceActionStart : SkillTriggerInfo {
  MyActionType ActionType{};
  StInfoEndOnSourceActionStart() {
    TriggerType = SkillTriggerType::EndOnSourceActionStart;
    UseDefEndLogic = false;
  }
  RECORD(StInfoEndOnSourceActionStart, SkillTriggerInfo, ActionType)
};
struct StInfoEndOnWeaponSkillUp : SkillTriggerInfo {
  float EndAfterSkillTime = 0;
  StInfoEndOnWeaponSkillUp() { TriggerType = SkillTriggerType::EndOnWeaponSkillUp; }
  RECORD(StInfoEndOnWeaponSkillUp, SkillTriggerInfo, EndAfterSkillTime)
};
struct StInfoEndWhileActionEnd : SkillTriggerInfo {
  int32_t ActionId = 0;
  StInfoEndWhileActionEnd() {
    TriggerType = SkillTriggerType::EndWhileActionEnd;
    StartImmediately = true;
    UseDefEndLogic = false;
  }
  RECORD(StInfoEndWhileActionEnd, SkillTriggerInfo, ActionId)
};
struct StInfoHitDistanceStatus : SkillTriggerInfo {
  float BaseDistance = 0, BaseTime = 0, ExtraDistance = 0, ExtraTime = 0, MaxTime = 0;
  List<int32_t> StatusList;
  StInfoHitDistanceStatus() { TriggerType = SkillTriggerType::HitDistanceStatus; }
  RECORD(StInfoHitDistanceStatus, SkillTriggerInfo, BaseDistance, BaseTime, ExtraDistance, ExtraTime, MaxTime,
         StatusList)
};
struct StInfoHuoqiu : SkillTriggerInfo {
  float MaxAttackScale = 0, MinAttackScale = 0, MinSpeed = 0, MaxSpeed = 0, MinScale = 0, MaxScale = 0;
  int32_t HuoqiuId = 0;
  float FlyTime = 0;
  Vector3 Offset;
  float CostBulletSpeed = 0;
  int32_t CostBulletMin = 0, MaxCostBullet = 0, FlySkillId = 0, ChargeSkillId = 0;
  StInfoHuoqiu() {
    TriggerType = SkillTriggerType::Huoqiu;
    UseDefEndLogic = false;
  }
  RECORD(StInfoHuoqiu, SkillTriggerInfo, MaxAttackScale, MinAttackScale, MinSpeed, MaxSpeed, MinScale, MaxScale,
         HuoqiuId, FlyTime, Offset, CostBulletSpeed, CostBulletMin, MaxCostBullet, FlySkillId, ChargeSkillId)
};
struct StInfoLoopChildren : SkillTriggerInfo {
  float Interval = 0;
  int32_t LoopTime = 0, ChildTriggerIndex = 0;
  bool StartChildAtStart = true;
  StInfoLoopChildren() {
    TriggerType = SkillTriggerType::LoopChildren;
    UseDefEndLogic = false;
  }
  RECORD(StInfoLoopChildren, SkillTriggerInfo, Interval, LoopTime, ChildTriggerIndex, StartChildAtStart)
};
struct StInfoMoveAround : HitInfoPeriod {
  int32_t EntityClassId = 0;
  float Speed = 0;
  int32_t EffectId = 0, StayEffectId = 0;
  float HoldWeaponTime = 0;
  bool ParallelMove = false;
  Text ForwardTrack, BackTrack, StayTrack;
  float StayTime = 0;
  StInfoMoveAround() { TriggerType = SkillTriggerType::MoveAround; }
  RECORD(StInfoMoveAround, HitInfoPeriod, EntityClassId, Speed, EffectId, StayEffectId, HoldWeaponTime, ParallelMove,
         ForwardTrack, BackTrack, StayTrack, StayTime)
};
struct StInfoPike : SkillTriggerInfo {
  float ChargeTime = 0;
  int32_t ChargeSkill = 0, NormalSkill = 0;
  StInfoPike() { TriggerType = SkillTriggerType::SkillTriggerPike; }
  RECORD(StInfoPike, SkillTriggerInfo, ChargeTime, ChargeSkill, NormalSkill)
};
struct StInfoShield : HitInfoDefault {
  int32_t ShieldActionId = 0, HitTriggerIndex = 0;
  StInfoShield() { TriggerType = SkillTriggerType::Shield; }
  RECORD(StInfoShield, HitInfoDefault, ShieldActionId, HitTriggerIndex)
};
struct StInfoShootArrow : HitInfoDefault {
  int32_t Bullet = 0;
  Text FlyTrack;
  float Speed = 0;
  int32_t HookAction = 0;
  Vector3 Offset;
  int32_t MaxDist = 0;
  StInfoShootArrow() { TriggerType = SkillTriggerType::StInfoShootArrow; }
  RECORD(StInfoShootArrow, HitInfoDefault, Bullet, FlyTrack, Speed, HookAction, Offset, MaxDist)
};
struct StInfoShootBubble : StInfoCreateEntity {
  Vector3 Offset;
  float FromScale = 0, ToScale = 0, ScaleTime = 0, FlyTime = 0, Speed = 0, Acceleration = 0, AccelerateTime = 0,
        AngleVar = 0;
  StInfoShootBubble() { TriggerType = SkillTriggerType::ShootBubble; }
  RECORD(StInfoShootBubble, StInfoCreateEntity, Offset, FromScale, ToScale, ScaleTime, FlyTime, Speed, Acceleration,
         AccelerateTime, AngleVar)
};
struct StInfoSkillUp : SkillTriggerInfo {
  int32_t SkillUpCount = 0, SubSkillId = 0;
  StInfoSkillUp() {
    TriggerType = SkillTriggerType::SkillUp;
    Duration = -1;
    EndOnActionEnd = true;
    UseDefEndLogic = false;
  }
  RECORD(StInfoSkillUp, SkillTriggerInfo, SkillUpCount, SubSkillId)
};
struct StInfoSourceAction : SkillTriggerInfo {
  int32_t ActionId = 0;
  bool EndActionWhileEnd = true;
  float EndActionDelay = 0;
  StInfoSourceAction() {
    TriggerType = SkillTriggerType::SourceAction;
    UseDefEndLogic = false;
  }
  RECORD(StInfoSourceAction, SkillTriggerInfo, ActionId, EndActionWhileEnd, EndActionDelay)
};
struct StInfoSourceMove : SkillTriggerInfo {
  Text TrackName;
  float TrackLength = 0, Speed = 0, Acceleration = 0;
  Vector3 Dir;
  float MinTime = 0;
  ::SourceMoveType SourceMoveType{};
  float MoveDelay = 0;
  StInfoSourceMove() {
    TriggerType = SkillTriggerType::SourceMove;
    UseDefEndLogic = false;
  }
  RECORD(StInfoSourceMove, SkillTriggerInfo, TrackName, TrackLength, Speed, Acceleration, Dir, MinTime, SourceMoveType,
         MoveDelay)
};
struct StInfoSourceMoveToTarget : SkillTriggerInfo {
  bool Transfer = false;
  float Time = 0;
  bool NavMove = false, TargetInNav = false;
  float Speed = 0, Acceleration = 0;
  Text TrackName;
  float TrackLength = 10;
  MyActionType ActionType = MyActionType::SkillMove;
  StInfoSourceMoveToTarget() {
    TriggerType = SkillTriggerType::SourceMoveToTarget;
    UseDefEndLogic = false;
  }
  RECORD(StInfoSourceMoveToTarget, SkillTriggerInfo, Transfer, Time, NavMove, TargetInNav, Speed, Acceleration,
         TrackName, TrackLength, ActionType)
};
struct StInfoSourceRandomRotate : SkillTriggerInfo {
  float MaxAngle = 0;
  int32_t SkillId = 0;
  StInfoSourceRandomRotate() { TriggerType = SkillTriggerType::SourceRandomRotate; }
  RECORD(StInfoSourceRandomRotate, SkillTriggerInfo, MaxAngle, SkillId)
};
struct StInfoSourceRestrictTurn : SkillTriggerInfo {
  StInfoSourceRestrictTurn() {
    TriggerType = SkillTriggerType::SourceRestrictTurn;
    UseDefEndLogic = false;
  }
  RECORD(StInfoSourceRestrictTurn, SkillTriggerInfo)
};
struct StInfoSourceRotate : SkillTriggerInfo {
  MyActionType ActionType = MyActionType::Turn;
  int32_t TurnSpeed = 0, Angle = 0;
  List<PropType> AffectSpeedProps;
  ::RotateDirection RotateDirection = ::RotateDirection::CW;
  bool UseWeaponKitProps = false;
  StInfoSourceRotate() {
    TriggerType = SkillTriggerType::SourceRotate;
    UseDefEndLogic = false;
  }
  RECORD(StInfoSourceRotate, SkillTriggerInfo, ActionType, TurnSpeed, Angle, AffectSpeedProps, RotateDirection,
         UseWeaponKitProps)
};
struct StInfoSourceWeaponAction : SkillTriggerInfo {
  int32_t ActionId = 0;
  bool EndActionWhileEnd = false;
  StInfoSourceWeaponAction() { TriggerType = SkillTriggerType::SourceWeaponAction; }
  RECORD(StInfoSourceWeaponAction, SkillTriggerInfo, ActionId, EndActionWhileEnd)
};
struct StInfoSubSkill : SkillTriggerInfo {
  int32_t SkillId = 0, Count = 1;
  Vector3 Pos;
  float Range = 0;
  bool RandomRot = false;
  float RotRange = 0, RotRangeScaleBase = 0;
  bool HasSkillAction = false;
  int32_t CastCount = 1, CastCountScaleBase = 0, MaxCastCount = 0;
  float CastInterval = 0;
  bool DestroySubSkillOnEnd = false;
  Vector3 TargetPosOffset;
  StInfoSubSkill() {
    TriggerType = SkillTriggerType::SubSkill;
    UseDefEndLogic = false;
  }
  RECORD(StInfoSubSkill, SkillTriggerInfo, SkillId, Count, Pos, Range, RandomRot, RotRange, RotRangeScaleBase,
         HasSkillAction, CastCount, CastCountScaleBase, MaxCastCount, CastInterval, DestroySubSkillOnEnd,
         TargetPosOffset)
};
struct StInfoSubTrigger : SkillTriggerInfo {
  int32_t SubTriggerIndex = 0, DragSubTriggerIndex = 0;
  bool StartOnEnd = false, NoTriggerIfBreak = false;
  StInfoSubTrigger() {
    TriggerType = SkillTriggerType::SubTrigger;
    UseDefEndLogic = false;
  }
  RECORD(StInfoSubTrigger, SkillTriggerInfo, SubTriggerIndex, DragSubTriggerIndex, StartOnEnd, NoTriggerIfBreak)
};
struct StInfoSummonCharacter : SkillTriggerInfo {
  int32_t SummonCharacterId = 0;
  Vector3 Offset;
  int32_t SummonActionId = 0, SummonCompleteActionId = 0, CharacterSkillId = 0, BreakEndCharacterSkillId = 0;
  bool DestroyCharacterOnEnd = true, CreateAi = false, CreateAiBySourceRank = false;
  int32_t CreateAiRank = 0;
  List<PropType> SkillUpdatePropKeys;
  List<int32_t> SkillUpdatePropValues;
  RECORD(StInfoSummonCharacter, SkillTriggerInfo, SummonCharacterId, Offset, SummonActionId, SummonCompleteActionId,
         CharacterSkillId, BreakEndCharacterSkillId, DestroyCharacterOnEnd, CreateAi, CreateAiBySourceRank,
         CreateAiRank, SkillUpdatePropKeys, SkillUpdatePropValues)

  PropMap SkillUpdatePropDict() const { return ToPropDict(SkillUpdatePropKeys, SkillUpdatePropValues); }
};
struct StInfoSummonControl : StInfoSummonCharacter {
  StInfoSummonControl() { TriggerType = SkillTriggerType::SummonControl; }
  RECORD(StInfoSummonControl, StInfoSummonCharacter)
};
struct StInfoSummonDemon : SkillTriggerInfo {
  int32_t SummonCharacterId = 0, PropActionId = 0;
  float SummonTime = 0, SummonLevelUpPerDamage = 0, MaxLevel = 0;
  List<GameType> DemonAiGameList;
  List<AIInfo> DemonAiInfoList;
  List<PropType> LevelPropKeys;
  List<int32_t> LevelPropValues;
  List<PropType> SkillUpdatePropKeys;
  List<int32_t> SkillUpdatePropValues;
  float DelayDestroyOnDie = 0;
  StInfoSummonDemon() { TriggerType = SkillTriggerType::SummonDemon; }
  RECORD(StInfoSummonDemon, SkillTriggerInfo, SummonCharacterId, PropActionId, SummonTime, SummonLevelUpPerDamage,
         MaxLevel, DemonAiGameList, DemonAiInfoList, LevelPropKeys, LevelPropValues, SkillUpdatePropKeys,
         SkillUpdatePropValues, DelayDestroyOnDie)

  PropMap SkillUpdatePropDict() const { return ToPropDict(SkillUpdatePropKeys, SkillUpdatePropValues); }
  PropMap LevelPropDict() const { return ToPropDict(LevelPropKeys, LevelPropValues); }
};
struct StInfoSummonRide : StInfoSummonCharacter {
  StInfoSummonRide() { TriggerType = SkillTriggerType::SummonRide; }
  RECORD(StInfoSummonRide, StInfoSummonCharacter)
};
struct StInfoSummonWeapon : SkillTriggerInfo {
  int32_t WeaponId = 0;
  bool DoArm = false, AutoSpare = false;
  Vector3 PutdownOffset;
  bool DoSkill = false, DoDrop = false, ReplaceArm = false;
  StInfoSummonWeapon() {
    TriggerType = SkillTriggerType::SummonWeapon;
    UseDefEndLogic = false;
  }
  RECORD(StInfoSummonWeapon, SkillTriggerInfo, WeaponId, DoArm, AutoSpare, PutdownOffset, DoSkill, DoDrop, ReplaceArm)
};
struct StInfoSwitchSkill : SkillTriggerInfo {
  List<int32_t> SkillList;
  float SwitchInterval = 0;
  StInfoSwitchSkill() { TriggerType = SkillTriggerType::SwitchSkill; }
  RECORD(StInfoSwitchSkill, SkillTriggerInfo, SkillList, SwitchInterval)
};
struct StInfoSyncStatus : SkillTriggerInfo {
  int32_t LinkedAction = 0;
  float LinkMaxLength = 0;
  int32_t StatusLevelUpSkillId = 0;
  StInfoSyncStatus() {
    TriggerType = SkillTriggerType::SyncStatus;
    UseDefEndLogic = false;
  }
  RECORD(StInfoSyncStatus, SkillTriggerInfo, LinkedAction, LinkMaxLength, StatusLevelUpSkillId)
};
struct StInfoTargetFriend : SkillTriggerInfo {
  StInfoTargetFriend() { TriggerType = SkillTriggerType::TargetFriend; }
  RECORD(StInfoTargetFriend, SkillTriggerInfo)
};
struct StInfoTargetFriendPos : SkillTriggerInfo {
  Vector3 Offset;
  bool InNav = false;
  StInfoTargetFriendPos() { TriggerType = SkillTriggerType::TargetFriendPos; }
  RECORD(StInfoTargetFriendPos, SkillTriggerInfo, Offset, InNav)
};
struct StInfoThrowCharacter : SkillTriggerInfo {
  Text Track;
  StInfoThrowCharacter() { TriggerType = SkillTriggerType::StInfoThrowCharacter; }
  RECORD(StInfoThrowCharacter, SkillTriggerInfo, Track)
};
struct StInfoThrowWeapon : SkillTriggerInfo {
  ::ThrowInfo ThrowInfo{};
  bool CanPutDown = true, UseTargetPos = true;
  StInfoThrowWeapon() { TriggerType = SkillTriggerType::StInfoThrowWeapon; }
  RECORD(StInfoThrowWeapon, SkillTriggerInfo, ThrowInfo, CanPutDown, UseTargetPos)
};
struct StInfoTrackMoveToTarget : SkillTriggerInfo {
  int32_t TrackActionId = 0;
  StInfoTrackMoveToTarget() {
    TriggerType = SkillTriggerType::TrackMoveToTarget;
    UseDefEndLogic = false;
  }
  RECORD(StInfoTrackMoveToTarget, SkillTriggerInfo, TrackActionId)
};
struct StInfoTransfer : SkillTriggerInfo {
  int32_t TransferStartSkill = 0, TransferEndSkill = 0, FallHitSkill = 0, CharacterStartAction = 0,
          OtherStartAction = 0, CharacterEnemyEndAction = 0, CharacterFriendEndAction = 0, OtherEndAction = 0,
          TransferStartedSourceAction = 0;
  Vector3 FrontFallOffset;
  float AutoEndDelay = 0, TransferEndActionDelay = 0, DestroySkillDelay = 0, RandomRadius = 0;
  StInfoTransfer() {
    TriggerType = SkillTriggerType::Transfer;
    UseDefEndLogic = false;
  }
  RECORD(StInfoTransfer, SkillTriggerInfo, TransferStartSkill, TransferEndSkill, FallHitSkill, CharacterStartAction,
         OtherStartAction, CharacterEnemyEndAction, CharacterFriendEndAction, OtherEndAction,
         TransferStartedSourceAction, FrontFallOffset, AutoEndDelay, TransferEndActionDelay, DestroySkillDelay,
         RandomRadius)
};
struct StInfoTransferEnd : SkillTriggerInfo {
  StInfoTransferEnd() {
    TriggerType = SkillTriggerType::TransferEnd;
    UseDefEndLogic = false;
  }
  RECORD(StInfoTransferEnd, SkillTriggerInfo)
};
struct StInfoTransferStart : SkillTriggerInfo {
  int32_t TransferSkillAction = 0, CharacterStartAction = 0, OtherStartAction = 0;
  StInfoTransferStart() {
    TriggerType = SkillTriggerType::TransferStart;
    UseDefEndLogic = false;
  }
  RECORD(StInfoTransferStart, SkillTriggerInfo, TransferSkillAction, CharacterStartAction, OtherStartAction)
};
struct StInfoUseToy : StInfoSummonWeapon {
  StInfoUseToy() { TriggerType = SkillTriggerType::UseToy; }
  RECORD(StInfoUseToy, StInfoSummonWeapon)
};
struct StInfoWeaponCatchThrow : SkillTriggerInfo {
  StInfoWeaponCatchThrow() { TriggerType = SkillTriggerType::StInfoWeaponCatchThrow; }
  RECORD(StInfoWeaponCatchThrow, SkillTriggerInfo)
};
struct StInfoWeaponChargeSkill : SkillTriggerInfo {
  List<StepSkill> Skill;
  int32_t BreakAction = 0, MaxChargeTime = 0;
  StInfoWeaponChargeSkill() { TriggerType = SkillTriggerType::WeaponChargeSkill; }
  RECORD(StInfoWeaponChargeSkill, SkillTriggerInfo, Skill, BreakAction, MaxChargeTime)
};
