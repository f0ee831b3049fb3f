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

// One step of a skill: a hit, a move, something that it creates. The file of a step names its kind
// (game_entity_manager.cpp). The local server plays the kinds that Cast::Start lists (server/game/cast_steps.cpp), and
// minds only some of their members. All others are only kept, as they are in the files of other servers.
struct SkillTriggerInfo : GSerializable {
  SkillTriggerType TriggerType{};  // set by each class
  float StartTime = 0;             // seconds from the skill's start
  bool StartImmediately = false;
  float Duration = 0;  // seconds that the step lasts
  bool UseDefEndLogic = true, StartAfterActionEnd = false, EndOnActionEnd = false, DestroySkillOnEnd = false;
  bool IsBreakWhileDestroySkill = true;
  int32_t ClientTriggerId = 0;       // effect that clients play with the step; it ends with the step
  bool ClientNeedSkillPos = true;    // the skill's object is first moved to its caster
  bool ClientUseTriggerPos = false;  // the effect plays at the skill's target, not at the caster
  RECORD(SkillTriggerInfo, GSerializable, TriggerType, StartTime, StartImmediately, Duration, UseDefEndLogic,
         StartAfterActionEnd, EndOnActionEnd, DestroySkillOnEnd, IsBreakWhileDestroySkill, ClientTriggerId,
         ClientNeedSkillPos, ClientUseTriggerPos)
};

// The properties that a step adds. Unlike ToPropDict it forgives lists of different lengths and repeated keys.
PropMap StepProps(const List<PropType>& keys, const List<int32_t>& values);

// ---- hits

// A step that hurts, heals or changes whom it strikes. HitInfoPhy tells who that is.
struct HitInfo : SkillTriggerInfo {
  ::HitType HitType{};
  MyActionType DamageValueActionType = MyActionType::DamageValue;
  ::ChangeHpType ChangeHpType{};
  Vector3 HitCenterOffset;
  ::HitDirType HitDirType{};
  List<int32_t> StatusRateList = Empty;  // chance of each status in StatusList, in fixed point
  List<int32_t> StatusList = Empty;      // action ids of what the struck one gets
  List<int32_t> ContinuedStatusRateList = Empty, ContinuedStatusList = Empty, BuffRateStatusList = Empty,
                SourceKillStatusRateList = Empty, SourceKillStatusList = Empty;
  int32_t MaxHitCount = -1;  // how many are struck at once, the nearest first; -1: all
  int32_t MaxHitPerPersion = -1, MaxHitEntityCount = -1;
  float Percent = 1;  // of the attack value, as a share
  float CanCurePercent = -1;
  bool UseGlobalDamageEffect = true, UseGlobalDamageSoundEffect = true, UseGlobalDamageCharacterSoundEffect = true,
       UseGlobalDamageAnimation = true, UseTargetDamageEffect = true;
  bool FriendHit = true;       // false: it strikes no one of the caster's own side
  int32_t DamageEffectID = 0;  // an effect on who is struck, beside the common ones; 0 for none
  int32_t DamageSoundEffect = 0, DamageCharacterSoundEffect = 0;
  bool ForceAdditionDamage = false, UseGlobalDieEffect = true, UseGlobalDieAnimation = true;
  int32_t DieEffectID = 0;
  List<Text> DestroyTriggerNames = Empty;  // names of the skill's effects that end with the first hit
  ::DamageType DamageType{};               // as which the blow counts against shields that take only some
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
// A hit with a shape. Who stands in it is struck, unless he is left out here.
struct HitInfoPhy : HitInfo {
  Ref<::PhyInfo> PhyInfo;      // the shape, around the caster or what flies
  SkillApplyType ApplyType{};  // whom the caster's side may strike: himself, foes, friends or everybody
  bool CanApplyMe = false;     // the caster may strike himself, too
  bool CanApplyTarget = true;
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
// Strikes around the caster for Duration seconds, each body once.
struct HitInfoDefault : HitInfoPhy {
  float HitHeigth = 0.3f;  // world units above the ground
  HitInfoDefault() {
    TriggerType = SkillTriggerType::HitDefault;
    UseDefEndLogic = false;
  }
  RECORD(HitInfoDefault, HitInfoPhy, HitHeigth)
};
// Catches the first that it meets: a character, or a weapon for a WeaponCatch.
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
// Flies to the skill's target, over all that is in the way, and strikes there.
struct HitInfoTargetPos : HitInfoPhy {
  float HitHeigth = 0.3f;
  float FlySpeed = 0;  // world units per second; 0: it lands after Duration seconds
  Vector3 FlyStartPos;
  int32_t TargetSkillId = 0;
  HitInfoTargetPos() {
    TriggerType = SkillTriggerType::HitTargetPos;
    UseDefEndLogic = false;
  }
  RECORD(HitInfoTargetPos, HitInfoPhy, HitHeigth, FlySpeed, FlyStartPos, TargetSkillId)
};
// The same in rounds. Each comes down where the target was when the round began.
struct HitInfoMultiTargetPos : HitInfoTargetPos {
  float OnceHitTime = 0;  // seconds from the beginning of a round until it lands
  int32_t OnceHitCount = 0;
  int32_t MaxHitRound = 0;  // how many rounds there are
  float Interval = 0;       // seconds between the beginnings of two rounds
  float AimRadius = 0, HitAreaRadius = 0, HitRadius = 0, HitRadiusRange = 0;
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
// A shot that flies straight ahead.
struct HitInfoTrack : HitInfoPhy {
  Vector3 StartPos;   // from the caster, whose front is z
  Vector3 TargetPos;  // where the shot ends, likewise
  bool TargetUseSkillTargetPos = false, Raycast = false;
  float Speed = 0;  // world units per second
  float Acceleration = 0;
  bool EndWhileHit = false;  // the first one struck stops it
  int32_t ExplosionSkillId = 0, ExplosionCount = 1, NoHitSkillId = 0;
  bool EndSkillWhileEnd = false, ExplosionWhileEnd = false;
  bool CanTransfer = false;  // it flies through portals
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
// As HitInfoDefault, but each body is struck again in every interval.
struct HitInfoPeriod : HitInfoPhy {
  float Interval = 0;  // seconds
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
// A part of the weapon flies out, strikes the first that it meets, and comes back.
struct HitInfoWeaponPart : HitInfoPhy {
  float HitHeigth = 0.3f;
  bool EndFlyWhileHit = true;
  // The action by which it brings back whom it has struck, or a foe by EnermyCatchedActionId. 0: it doesn't.
  int32_t CatchedActionId = 0;
  int32_t EnermyCatchedActionId = 0;
  Vector3 StartPos;  // from the caster, whose front is z
  Vector3 TargePos;  // how far it flies, likewise
  float Speed = 0;   // on the way out, in world units per second
  bool RaycastWall = false;
  float BackSpeed = 0;  // on the way back
  Text TrackName = "", BackTrackName = "";
  float BackDelay = 0;
  bool EndSkillWhileEnd = false;
  int32_t FlyEffectId = 0;  // effect on the part while it flies out
  int32_t BackEffectId = 0, BackSourceTriggerId = 0;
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
// A part that also holds on to walls, and then pulls its caster there.
struct HitInfoWeaponPartPull2 : HitInfoWeaponPart {
  Text PullTrackName = "";
  float PullSpeed = 0;  // of the caster, in world units per second
  int32_t HitSkillId = 0;
  int32_t MoveTriggerId = 0;  // effect on the caster while he is pulled
  HitInfoWeaponPartPull2() { TriggerType = SkillTriggerType::HitWeaponPartPull2; }
  RECORD(HitInfoWeaponPartPull2, HitInfoWeaponPart, PullTrackName, PullSpeed, HitSkillId, MoveTriggerId)
};
// The part flies to the friend who has the least health, and heals him while it stays there.
struct HitInfoWeaponPartStay : HitInfoWeaponPart {
  int32_t StayEffectId = 0;    // effect on who is healed
  int32_t LinkedActionId = 0;  // action that ties the healed one to the caster
  bool StayOnTargetWhileHit = false;
  float StayMaxLength = 5;          // farther apart than this, in world units, the two lose each other
  bool RestrictSourceTurn = false;  // the caster keeps looking at who is healed
  int32_t EnermyLinkActionId = 0;
  HitInfoWeaponPartStay() { TriggerType = SkillTriggerType::HitWeaponPartStay; }
  RECORD(HitInfoWeaponPartStay, HitInfoWeaponPart, StayEffectId, LinkedActionId, StayOnTargetWhileHit, StayMaxLength,
         RestrictSourceTurn, EnermyLinkActionId)
};
// A part of the caster himself flies out and strikes all in its way.
struct HitInfoCharacterPart : HitInfoPhy {
  float HitHeigth = 0.3f;
  float MaxLength = 0;  // world units
  bool TraceTarget = false;
  int32_t TraceAngleRange = 0;
  int32_t CharacterPartFlyActionId = 0;  // action that lets it fly
  int32_t HitCharacterActionId = 0;
  bool RestrictSourceTurn = false;
  HitInfoCharacterPart() {
    TriggerType = SkillTriggerType::HitCharacterPart;
    UseDefEndLogic = false;
  }
  RECORD(HitInfoCharacterPart, HitInfoPhy, HitHeigth, MaxLength, TraceTarget, TraceAngleRange, CharacterPartFlyActionId,
         HitCharacterActionId, RestrictSourceTurn)
};
// Changes the cells of the ground around a point: it burns grass, for instance.
struct HitGridTerrainInfo : SkillTriggerInfo {
  GridTerrainType Type{};  // as what it strikes them; their class tells what becomes of them
  Vector3 HitCenter;       // from the caster, whose front is z
  float Radius = 0;        // world units
  float Interval = 0;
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
// The same at the skill's target.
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
// The kick of a ball: held longer, it goes farther.
struct StInfoChargeShoot : SkillTriggerInfo {
  float MaxDist = 0;      // world units
  float MinDist = 0;      // a shorter one stays on the ground
  float ChargeSpeed = 0;  // world units for each second that the button is held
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
// Takes bullets from the weapon.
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
// Puts a thing at the skill's target.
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
// The caster rushes ahead and strikes all in his way.
struct StInfoDash : HitInfoDefault {
  int32_t DashActionId = 0;
  float DashLength = 0;  // world units
  float DashSpeed = 0;   // world units per second
  float DashAcceleration = 0, IgnoreHitAngle = 0;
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
// A fireball that grows over the caster's head for Duration seconds, flies to the target and bursts there.
struct StInfoHuoqiu : SkillTriggerInfo {
  float MaxAttackScale = 0, MinAttackScale = 0, MinSpeed = 0, MaxSpeed = 0;
  float MinScale = 0;    // size at the beginning
  float MaxScale = 0;    // size at the end
  int32_t HuoqiuId = 0;  // class id of the ball
  float FlyTime = 0;     // seconds
  Vector3 Offset;        // from the caster to the ball, at size 1
  float CostBulletSpeed = 0;
  int32_t CostBulletMin = 0, MaxCostBullet = 0;
  int32_t FlySkillId = 0;  // skill that strikes where it bursts
  int32_t ChargeSkillId = 0;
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
// An arrow that sticks in the first one whom it strikes.
struct StInfoShootArrow : HitInfoDefault {
  int32_t Bullet = 0;      // class id of the arrow
  Text FlyTrack;           // track of the flight, stretched to MaxDist
  float Speed = 0;         // world units per second
  int32_t HookAction = 0;  // action that the struck one gets; 0: none
  Vector3 Offset;
  int32_t MaxDist = 0;  // world units
  StInfoShootArrow() { TriggerType = SkillTriggerType::StInfoShootArrow; }
  RECORD(StInfoShootArrow, HitInfoDefault, Bullet, FlyTrack, Speed, HookAction, Offset, MaxDist)
};
// A bubble that traps the first foe whom it meets, and hurts him when it bursts. EntityClassId is the bubble's.
struct StInfoShootBubble : StInfoCreateEntity {
  Vector3 Offset;  // from the caster, whose front is z
  float FromScale = 0, ToScale = 0, ScaleTime = 0;
  float FlyTime = 0;  // seconds
  float Speed = 0;    // world units per second
  float Acceleration = 0, AccelerateTime = 0, AngleVar = 0;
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
// The caster gets an action.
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
// The caster moves for Duration seconds.
struct StInfoSourceMove : SkillTriggerInfo {
  Text TrackName;
  float TrackLength = 0;
  float Speed = 0;  // world units per second, for a caster of size 1
  float Acceleration = 0;
  Vector3 Dir;  // in his own frame: z is his front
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
// The caster moves to the skill's target, or runs at the nearest foe if there is a speed.
struct StInfoSourceMoveToTarget : SkillTriggerInfo {
  bool Transfer = false;
  float Time = 0;  // seconds that the way to the target takes
  bool NavMove = false, TargetInNav = false;
  float Speed = 0;  // towards the foe, in world units per second; 0: he goes to the target
  float Acceleration = 0;
  Text TrackName;  // shape of the way to the target; empty: straight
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
// The caster can't turn for Duration seconds.
struct StInfoSourceRestrictTurn : SkillTriggerInfo {
  StInfoSourceRestrictTurn() {
    TriggerType = SkillTriggerType::SourceRestrictTurn;
    UseDefEndLogic = false;
  }
  RECORD(StInfoSourceRestrictTurn, SkillTriggerInfo)
};
// The caster turns on the spot.
struct StInfoSourceRotate : SkillTriggerInfo {
  MyActionType ActionType = MyActionType::Turn;
  int32_t TurnSpeed = 0;            // degrees per second
  int32_t Angle = 0;                // degrees
  List<PropType> AffectSpeedProps;  // properties by which he turns faster or slower
  ::RotateDirection RotateDirection = ::RotateDirection::CW;
  bool UseWeaponKitProps = false;  // also those of his weapon's kits
  StInfoSourceRotate() {
    TriggerType = SkillTriggerType::SourceRotate;
    UseDefEndLogic = false;
  }
  RECORD(StInfoSourceRotate, SkillTriggerInfo, ActionType, TurnSpeed, Angle, AffectSpeedProps, RotateDirection,
         UseWeaponKitProps)
};
// The caster's weapon gets an action. Only the component MyStInfoSourceWeaponAction holds this record: the step files
// of that name are read as StInfoSourceAction.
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
// Calls a character to the caster's side. What becomes of it is told by the kinds below.
struct StInfoSummonCharacter : SkillTriggerInfo {
  int32_t SummonCharacterId = 0;  // class id
  Vector3 Offset;                 // from the caster, whose front is z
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
// The caster stands still and steers that character for Duration seconds.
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
// The caster rides on it for Duration seconds.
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
// The caster leaps along a track to the skill's target.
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
// The caster slides to the skill's target.
struct StInfoTransferStart : SkillTriggerInfo {
  int32_t TransferSkillAction = 0;  // action that moves him
  int32_t CharacterStartAction = 0, OtherStartAction = 0;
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
// The weapon charges while the button is held. The longer that was, the later in the list is the skill that follows.
struct StInfoWeaponChargeSkill : SkillTriggerInfo {
  List<StepSkill> Skill;
  int32_t BreakAction = 0;
  int32_t MaxChargeTime = 0;  // seconds until it is let go by itself; 0: as long as the skill lasts
  StInfoWeaponChargeSkill() { TriggerType = SkillTriggerType::WeaponChargeSkill; }
  RECORD(StInfoWeaponChargeSkill, SkillTriggerInfo, Skill, BreakAction, MaxChargeTime)
};
