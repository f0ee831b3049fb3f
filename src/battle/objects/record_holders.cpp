/*
 * Turns lists of names into component classes, one for each kind of record, and registers them
 * together with their bases. A list doesn't say what becomes of its entries: X does. It is defined
 * three times, first to declare most of the holders, then those of AI strategies, and last to name
 * the classes of all lists for the registration. Strategies hand out their record through
 * GetAIInfo. The few classes that don't fit the pattern are written out by hand, and have to be
 * named in the registration by hand too.
 */
#include "battle/objects/record_holders.h"

#include "battle/skills/indicate_info.h"
#include "model/game_mode_info.h"
#include "model/robot_info.h"

// Each X(Name, Kind) is a component Name that holds a record of the class Kind. Those of one list have the same base.
// clang-format off
#define STEP_HOLDERS(X) \
  X(MyHitGridTerrainInfo, HitGridTerrainInfo) X(MyHitGridTerrainInfoPeriod, HitGridTerrainInfoPeriod) \
  X(MyHitGridTerrainInfoTargetPos, HitGridTerrainInfoTargetPos) X(MyStInfoAimSkill, StInfoAimSkill) \
  X(MyStInfoAssistantAction, StInfoAssistantAction) X(MyStInfoAssistantMove, StInfoAssistantMove) \
  X(MyStInfoAttach, StInfoAttach) X(MyStInfoCatchBall, StInfoCatchBall) X(MyStInfoChargeShoot, StInfoChargeShoot) \
  X(MyStInfoChargeSkill, StInfoChargeSkill) X(MyStInfoCostBullet, StInfoCostBullet) \
  X(MyStInfoCountDown, StInfoCountDown) X(MyStInfoCreateEntity, StInfoCreateEntity) \
  X(MyStInfoCreateMatterRegion, StInfoCreateMatterRegion) X(MyStInfoDestroyAssistant, StInfoDestroyAssistant) \
  X(MyStInfoDestroySource, StInfoDestroySource) X(MyStInfoDestroyWeapon, StInfoDestroyWeapon) \
  X(MyStInfoEndOnSourceActionStart, StInfoEndOnSourceActionStart) \
  X(MyStInfoEndOnWeaponSkillUp, StInfoEndOnWeaponSkillUp) X(MyStInfoEndWhileActionEnd, StInfoEndWhileActionEnd) \
  X(MyStInfoHitDistanceStatus, StInfoHitDistanceStatus) X(MyStInfoHuoqiu, StInfoHuoqiu) \
  X(MyStInfoLoopChildren, StInfoLoopChildren) X(MyStInfoPike, StInfoPike) X(MyStInfoShootBubble, StInfoShootBubble) \
  X(MyStInfoSkillUp, StInfoSkillUp) X(MyStInfoSourceAction, StInfoSourceAction) \
  X(MyStInfoSourceMove, StInfoSourceMove) X(MyStInfoSourceMoveToTarget, StInfoSourceMoveToTarget) \
  X(MyStInfoSourceRandomRotate, StInfoSourceRandomRotate) X(MyStInfoSourceRestrictTurn, StInfoSourceRestrictTurn) \
  X(MyStInfoSourceRotate, StInfoSourceRotate) X(MyStInfoSourceWeaponAction, StInfoSourceWeaponAction) \
  X(MyStInfoSubSkill, StInfoSubSkill) X(MyStInfoSubTrigger, StInfoSubTrigger) \
  X(MyStInfoSummonControl, StInfoSummonControl) X(MyStInfoSummonDemon, StInfoSummonDemon) \
  X(MyStInfoSummonRide, StInfoSummonRide) X(MyStInfoSummonWeapon, StInfoSummonWeapon) \
  X(MyStInfoSwitchSkill, StInfoSwitchSkill) X(MyStInfoSyncStatus, StInfoSyncStatus) \
  X(MyStInfoTargetFriend, StInfoTargetFriend) X(MyStInfoTargetFriendPos, StInfoTargetFriendPos) \
  X(MyStInfoThrowCharacter, StInfoThrowCharacter) X(MyStInfoThrowWeapon, StInfoThrowWeapon) \
  X(MyStInfoTrackMoveToTarget, StInfoTrackMoveToTarget) X(MyStInfoTransfer, StInfoTransfer) \
  X(MyStInfoTransferEnd, StInfoTransferEnd) X(MyStInfoTransferStart, StInfoTransferStart) \
  X(MyStInfoUseToy, StInfoUseToy) X(MyStInfoWeaponCatchThrow, StInfoWeaponCatchThrow) \
  X(MyStInfoWeaponChargeSkill, StInfoWeaponChargeSkill)
// These derive from MyHitInfo itself and so have no reference to a shape.
#define HIT_HOLDERS(X) \
  X(MyHitInfoSelf, HitInfoSelf) X(MyHitInfoTarget, HitInfoTarget)
// Their base MyHitInfoPhy adds one shape, myPhyInfo. That decides what belongs here, not the name:
// MyStInfoDash and the three after it are in this list as well.
#define SHAPED_HIT_HOLDERS(X) \
  X(MyHitInfoAssistant, HitInfoAssistant) X(MyHitInfoAssistantPeriod, HitInfoAssistantPeriod) \
  X(MyHitInfoAttract, HitInfoAttract) X(MyHitInfoCharacterPart, HitInfoCharacterPart) \
  X(MyHitInfoDefault, HitInfoDefault) X(MyHitInfoDefaultKillStatus, HitInfoDefaultKillStatus) \
  X(MyHitInfoDefaultPick, HitInfoDefaultPick) X(MyHitInfoFollowSource, HitInfoFollowSource) \
  X(MyHitInfoMultiTargetPos, HitInfoMultiTargetPos) X(MyHitInfoPeriod, HitInfoPeriod) \
  X(MyHitInfoPeriodScale, HitInfoPeriodScale) X(MyHitInfoTargetPos, HitInfoTargetPos) \
  X(MyHitInfoTrack, HitInfoTrack) X(MyHitInfoTrackPenetrate, HitInfoTrackPenetrate) \
  X(MyHitInfoWeaponPart, HitInfoWeaponPart) X(MyHitInfoWeaponPartPeriod, HitInfoWeaponPartPeriod) \
  X(MyHitInfoWeaponPartPull, HitInfoWeaponPartPull) X(MyHitInfoWeaponPartPull2, HitInfoWeaponPartPull2) \
  X(MyHitInfoWeaponPartStay, HitInfoWeaponPartStay) X(MyStInfoDash, StInfoDash) \
  X(MyStInfoMoveAround, StInfoMoveAround) X(MyStInfoShield, StInfoShield) X(MyStInfoShootArrow, StInfoShootArrow)
// Like the list above, but with the base MyHitInfoMultiPhy, which refers to a list of shapes
// instead of one.
#define MULTI_SHAPED_HIT_HOLDERS(X) \
  X(MyHitInfoHighSpeedAssistant, HitInfoHighSpeedAssistant) X(MyHitInfoMultiPhyDefault, HitInfoMultiPhyDefault) \
  X(MyHitInfoPhyHighSpeed, HitInfoPhyHighSpeed)
// These go through StrategyHolder and not through RECORD_HOLDER, so they need no HOLDER_BASE. The
// first entry holds a plain AIStrategyInfo.
#define STRATEGY_HOLDERS(X) \
  X(MyAIStrategyInfo, AIStrategyInfo) X(MyAIStrategyMonsterAttackInfo, AIStrategyMonsterAttackInfo) \
  X(MyAIStrategyMonsterCrabInfo, AIStrategyMonsterCrabInfo) \
  X(MyAIStrategyMonsterEscapeInfo, AIStrategyMonsterEscapeInfo) \
  X(MyAIStrategyMonsterPartolInfo, AIStrategyMonsterPartolInfo) \
  X(MyAIStrategyMonsterRoamInfo, AIStrategyMonsterRoamInfo)
// MyGameInfoBall is missing here because it has fields besides its record; it is written out
// below.
#define GAME_HOLDERS(X) \
  X(MyGameInfoBoss, GameInfoBoss) X(MyGameInfoChiji, GameInfoChiji) X(MyGameInfoChijiRelive, GameInfoChijiRelive) \
  X(MyGameInfoFreeFight, GameInfoFreeFight) X(MyGameInfoGuide, GameInfoGuide) \
  X(MyGameInfoGuildInTurn, GameInfoGuildInTurn) X(MyGameInfoMonsterDefence, GameInfoMonsterDefence) \
  X(MyGameInfoSoloInTurn, GameInfoSoloInTurn) X(MyGameInfoTeamArena, GameInfoTeamArena) \
  X(MyGameInfoTeamC4, GameInfoTeamC4) X(MyGameInfoTeamMine, GameInfoTeamMine) \
  X(MyGameInfoTeamNormal, GameInfoTeamNormal) X(MyGameInfoTeamStar, GameInfoTeamStar) \
  X(MyGameInfoTrainingNovice, GameInfoTrainingNovice)
#define TERRAIN_HOLDERS(X) \
  X(MyGridTerrainFallInfo, GridTerrainFallInfo) X(MyGridTerrainFireInfo, GridTerrainFireInfo) \
  X(MyGridTerrainGrassAshInfo, GridTerrainGrassAshInfo) X(MyGridTerrainGrassFireInfo, GridTerrainGrassFireInfo) \
  X(MyGridTerrainGrassInfo, GridTerrainGrassInfo) X(MyGridTerrainIceInfo, GridTerrainIceInfo) \
  X(MyGridTerrainOilInfo, GridTerrainOilInfo) X(MyGridTerrainWaterInfo, GridTerrainWaterInfo)
// clang-format on

void MyGameInfo::Created() {
  // The references are weak, so an entry may be empty or its object already gone: of {A, empty, B}
  // only A and B are destroyed.
  for (auto& helper : myHelpObjList)
    if (helper) helper->Destroy();
}

// HOLDER_BASE is replaced when a list is expanded, not here. So one X serves all the lists below,
// and each takes the base that is defined just before it.
#define X(Name, Kind) RECORD_HOLDER(Name, HOLDER_BASE, Kind)
#define HOLDER_BASE MySkillTriggerInfo
STEP_HOLDERS(X)
#undef HOLDER_BASE
#define HOLDER_BASE MyHitInfo
HIT_HOLDERS(X)
#undef HOLDER_BASE
#define HOLDER_BASE MyHitInfoPhy
SHAPED_HIT_HOLDERS(X)
#undef HOLDER_BASE
#define HOLDER_BASE MyHitInfoMultiPhy
MULTI_SHAPED_HIT_HOLDERS(X)
#undef HOLDER_BASE
#define HOLDER_BASE MyGridTerrainInfo
TERRAIN_HOLDERS(X)
#undef HOLDER_BASE
#define HOLDER_BASE MyGameInfo
GAME_HOLDERS(X)
#undef X

template <class Kind>
class StrategyHolder : public MyAIStrategyInfoBase {
 public:
  // Held by value, so there is a record as long as there is a component.
  Kind myInfo;
  // Points into this component, so the result must not be used after the component is gone. Kind
  // has to be AIStrategyInfo or derive from it.
  Ptr<const AIStrategyInfo> GetAIInfo() const override { return &myInfo; }
};
// COMPONENT names MyAIStrategyInfoBase as the base, passing over the template between them, which
// isn't registered. That is why myInfo is listed in each class although StrategyHolder declares
// it.
#define X(Name, Kind)                             \
  class Name : public StrategyHolder<Kind> {      \
   public:                                        \
    COMPONENT(Name, MyAIStrategyInfoBase, myInfo) \
  };
STRATEGY_HOLDERS(X)
#undef X

class MyHitInfoAnimation : public MyHitInfoPhy {
 public:
  // A reference, unlike the strategies' myInfo, so it may be unset.
  Ref<HitInfoAnimation> myHitInfo;
  COMPONENT(MyHitInfoAnimation, MyHitInfoPhy, myHitInfo)

 private:
  // Gives the record as its general type, and an empty reference while myHitInfo is unset.
  Ref<SkillTriggerInfo> GetRecord() const override { return myHitInfo; }
};

// Derives straight from Component, so code that looks for a MySkillTriggerInfo doesn't come upon
// it.
class MySkillIndicateInfo : public Component {
 public:
  Text myEditorMemo;
  SkillIndicateInfo myInfo;
  COMPONENT(MySkillIndicateInfo, Component, myEditorMemo, myInfo)
};

// Wraps a list so that lists of lists can be described field by field. The member has the same
// name as the template, hence the leading :: in its type.
struct AttackPosList {
  ::List<Weak<Node>> List;
  DESCRIBE(AttackPosList, List)
};

// Its record myInfo comes from RecordHolder; the fields here add references to objects in the
// scene.
class MyGameInfoBall : public RecordHolder<MyGameInfo, GameInfoTeamBall> {
 public:
  List<Weak<MyPhyInfo>> myPhyList, myDefenceArea;
  Weak<Node> myBallPos;
  // Groups of nodes: AttackPos[0].List[1] is the second node of the first group.
  List<AttackPosList> AttackPos, AssistPos;
  COMPONENT(MyGameInfoBall, MyGameInfo, myInfo, myPhyList, myBallPos, myDefenceArea, AttackPos, AssistPos)
};

// Each entry now becomes its name and a comma, so the lists can follow one another with nothing
// between them. A plain name has to come last, as template arguments can't end in a comma.
#define X(Name, Kind) Name,
// Initialising this constant does the registration; its value isn't read here. An entry added to a
// list above is registered without a change here.
[[maybe_unused]] static const bool sRegistered =
    RegisterClasses<MySkillTriggerInfo, MyHitInfo, MyHitInfoPhy, MyHitInfoMultiPhy, MyGridTerrainInfo,
                    MyAIStrategyInfoBase, MyAIInfoBase, MyAIInfo, MyGameInfo,
                    STEP_HOLDERS(X) HIT_HOLDERS(X) SHAPED_HIT_HOLDERS(X) MULTI_SHAPED_HIT_HOLDERS(X) TERRAIN_HOLDERS(X)
                        GAME_HOLDERS(X) STRATEGY_HOLDERS(X) MyHitInfoAnimation,
                    MyGameInfoBall, MySkillIndicateInfo>();
