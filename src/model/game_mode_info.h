#pragma once
// What the modes add to the settings of a match. A file of the game list is read as "GameInfo" and its mode.

#include "model/game_info.h"

// ---- matches of several rounds

struct GameInfoTeamMatch : GameInfo {
  int32_t MatchInterval = 5, ExchangeRoleTime = 3, StartMoney = 10, MoneyEachMatch = 5, MatchInvisible = 0;
  bool DestroyWeaponHasOwner = false;
  RECORD(GameInfoTeamMatch, GameInfo, MatchInterval, ExchangeRoleTime, StartMoney, MoneyEachMatch, MatchInvisible,
         DestroyWeaponHasOwner)
};

struct RestrictInfo {
  List<int32_t> RoundIndex, MaxCount;
  DESCRIBE(RestrictInfo, RoundIndex, MaxCount)
};
struct AutoStoreInTypeControllerInfo {
  List<int32_t> RestrictClassId;
  List<::RestrictInfo> RestrictInfo;
  Text NormalWeightPostfix, InferiorWeightPostfix;
  int32_t InferiorScore = 0;
  DESCRIBE(AutoStoreInTypeControllerInfo, RestrictClassId, RestrictInfo, NormalWeightPostfix, InferiorWeightPostfix,
           InferiorScore)
};
struct FilterSpawnEntityInfo {
  List<GameListType> EnableGameTypes;
  List<int32_t> FileterIds;
  DESCRIBE(FilterSpawnEntityInfo, EnableGameTypes, FileterIds)
};
struct GameInfoTeamArena : GameInfoTeamMatch {
  AutoStoreInTypeControllerInfo StoreControllerInfo;
  Vector2 SafeCenter, DefSafeSize;  // on the ground
  // How the safe area shrinks, phase by phase: it waits, then takes so long to its next size.
  List<float> DelayList;
  List<Vector2> SafeSizeList, CompetitionSafeSizeList;
  List<float> DurationList;
  List<int32_t> PosionStatus;
  FilterSpawnEntityInfo LimitSpawnOnPoisonStart;
  RECORD(GameInfoTeamArena, GameInfoTeamMatch, StoreControllerInfo, SafeCenter, DefSafeSize, DelayList, SafeSizeList,
         CompetitionSafeSizeList, DurationList, PosionStatus, LimitSpawnOnPoisonStart)

  const List<Vector2>& GetSaveSizeList(GameListType type) const {
    return type == GameListType::Competition ? CompetitionSafeSizeList : SafeSizeList;
  }
  struct SafeArea {
    Vector2 size;
    bool started = false;  // there is poison outside of it
  };
  SafeArea SafeAreaAt(float seconds, GameListType type) const;  // since the round began
};

struct GameInfoTeamC4 : GameInfoTeamMatch {
  int32_t MatchTime = 0, C4ClassID = 1009, ToolClassID = 1010;
  float PlaceTime = 3, DisposeTime = 10, QuickDisposeTime = 5;
  int32_t DefaultCTFaction = 0, DefaultTFaction = 0;
  Text TGoal, CTGoal;
  int32_t ChangeRoleScore = 0, DisposeC4Score = 2, PlaceC4Score = 2, FreezonTime = 5;
  bool CanRelive = false;
  List<RoleType> RoleArray;
  List<int32_t> ReliveTime, ReliveTimeAdd;  // of the role at the same place
  List<VoiceMsgType> CT_NoVoices, T_NoVoices;
  Ref<GameCameraSetting> CTCameraSetting, TCameraSetting;
  RECORD(GameInfoTeamC4, GameInfoTeamMatch, MatchTime, C4ClassID, ToolClassID, PlaceTime, DisposeTime, QuickDisposeTime,
         DefaultCTFaction, DefaultTFaction, TGoal, CTGoal, ChangeRoleScore, DisposeC4Score, PlaceC4Score, FreezonTime,
         CanRelive, RoleArray, ReliveTime, ReliveTimeAdd, CT_NoVoices, T_NoVoices, CTCameraSetting, TCameraSetting)

  int32_t GetReliveTime(RoleType role) const;  // 0 for one that isn't listed
  int32_t GetReliveTimeAdd(RoleType role) const;
  Text GetGoal(int32_t faction) const override { return faction == DefaultTFaction ? TGoal : CTGoal; }
};

struct GameInfoTeamBall : GameInfoTeamMatch {
  int32_t BallClassID = 332;
  List<Ref<PhyRectInfo>> Gate, DefenceArea;
  List<Vector3> DefenceAreaPos, GatePos;
  Vector3 BallPos;
  float TotalTime = 0, AddTime = 0, CelebrateTime = 0;  // seconds
  int32_t CelebrateFailedAction = 0, CelebrateWinAction = 0;
  List<ListVector3> AttackPos, AssistPos;
  RECORD(GameInfoTeamBall, GameInfoTeamMatch, BallClassID, Gate, DefenceArea, DefenceAreaPos, GatePos, BallPos,
         TotalTime, AddTime, CelebrateTime, CelebrateFailedAction, CelebrateWinAction, AttackPos, AssistPos)
};

// ---- the other team matches

struct GameInfoTeamNormal : GameInfo {
  float CheckCompleteDelay = 0.2f;
  List<int32_t> LevelList, ScoreList;  // what the kill of a character of a level is worth
  RECORD(GameInfoTeamNormal, GameInfo, CheckCompleteDelay, LevelList, ScoreList)

  int32_t GetScore(int32_t level) const;
};
struct GameInfoTeamStar : GameInfo {
  float CheckCompleteDelay = 30;
  int32_t CompleteStar = 6, KillMoney = 3;
  RECORD(GameInfoTeamStar, GameInfo, CheckCompleteDelay, CompleteStar, KillMoney)
};
struct GameInfoTeamMine : GameInfo {
  float CheckCompleteDelay = 30;
  int32_t CompleteMine = 16, KillMoney = 0;
  Vector3 RiverStart, RiverEnd;
  float RiverWidth = 0;
  List<int32_t> RiverGrids;
  List<Vector3> Pillars0, Pillars1, RoamPos0, RoamPos1;
  RECORD(GameInfoTeamMine, GameInfo, CheckCompleteDelay, CompleteMine, KillMoney, RiverStart, RiverEnd, RiverWidth,
         RiverGrids, Pillars0, Pillars1, RoamPos0, RoamPos1)
};

// ---- each for himself

struct GameInfoFreeFight : GameInfo {
  RECORD(GameInfoFreeFight, GameInfo)
};
struct GameInfoChiji : GameInfo {
  List<float> PosionDelay, PosionDuration, PosionRadius;  // by step: it holds still, shrinks, and is so large then
  Vector3 PosionCenter;
  float PosionInitialRaidus = 0;
  int32_t BagCapacity = 8;
  List<int32_t> PosionStatus;
  int32_t ReliveOperateEntity = 0, PlaneClassId = 0;
  float NextStartPercent = 0.2f, NextEndPercent = 0;
  RECORD(GameInfoChiji, GameInfo, PosionDelay, PosionDuration, PosionRadius, PosionCenter, PosionInitialRaidus,
         BagCapacity, PosionStatus, ReliveOperateEntity, PlaneClassId, NextStartPercent, NextEndPercent)
};
struct GameInfoChijiRelive : GameInfoChiji {
  int32_t Time = 300;  // seconds in which the dead come back
  RECORD(GameInfoChijiRelive, GameInfoChiji, Time)
};

// ---- against the game, and in turns

struct MonsterBatchInfo {
  float Delay = 0;
  Text MonsterSpawnerTag;
  bool AfterDie = false;
  DESCRIBE(MonsterBatchInfo, Delay, MonsterSpawnerTag, AfterDie)
};
struct MonsterKillRecorderInfo {
  int32_t NormalMoney = 0, BossMoney = 0;
  DESCRIBE(MonsterKillRecorderInfo, NormalMoney, BossMoney)
};
struct GameInfoMonsterDefence : GameInfo {
  List<MonsterBatchInfo> BatchInfos;
  Text BaseSpawnTag;
  MonsterKillRecorderInfo MonsterKillRecoderInfo;
  RECORD(GameInfoMonsterDefence, GameInfo, BatchInfos, BaseSpawnTag, MonsterKillRecoderInfo)
};
struct GameInfoBoss : GameInfo {
  List<int32_t> BossActions;
  List<EntityAppearInfo> BossSpawnerList;
  ::BossGameType BossGameType{};
  RECORD(GameInfoBoss, GameInfo, BossActions, BossSpawnerList, BossGameType)
};
struct GameInfoSoloInTurn : GameInfo {
  int32_t PlayerCharacterCount = 4;
  RECORD(GameInfoSoloInTurn, GameInfo, PlayerCharacterCount)
};
struct GameInfoGuildInTurn : GameInfo {
  int32_t PlayerCountInFight = 3, WaitPlayerAppearAction = 0;
  RECORD(GameInfoGuildInTurn, GameInfo, PlayerCountInFight, WaitPlayerAppearAction)
};

// ---- lessons

struct GameInfoTrainingNovice : GameInfo {
  int32_t KillMoney = 5;
  bool CanShowExitTip = false;
  float ShowExitTipDelay = 45;
  int32_t ShowExitTipKillCount = 3;
  RECORD(GameInfoTrainingNovice, GameInfo, KillMoney, CanShowExitTip, ShowExitTipDelay, ShowExitTipKillCount)
};
struct GuideNpcInfo {
  int32_t Faction = 0, PosIndex = 0, CharacterClassId = 0, DefaultWeaponClassId = 0;
  List<int32_t> ActionList;
  List<AIStrategyInfo> AiStrategyList;
  DESCRIBE(GuideNpcInfo, Faction, PosIndex, CharacterClassId, DefaultWeaponClassId, ActionList, AiStrategyList)
};
struct GameInfoGuide : GameInfo {
  List<GuideNpcInfo> NpcList, EnemyList;
  List<int32_t> MeActionList;
  List<AIStrategyInfo> MeAiStrategyList;
  List<int32_t> PreloadEntityId;
  RECORD(GameInfoGuide, GameInfo, NpcList, EnemyList, MeActionList, MeAiStrategyList, PreloadEntityId)
};
