#pragma once
// What the modes add to the settings of a match. A file of the game list is read as "GameInfo" and its mode.

#include "model/game_info.h"

// ---- matches of several rounds

struct GameInfoTeamMatch : GameInfo {
  int32_t MatchInterval = 5;     // seconds between the end of a round and the next one
  int32_t ExchangeRoleTime = 3;  // carried only
  int32_t StartMoney = 10;       // of each player in the first round
  int32_t MoneyEachMatch = 5;    // what each player gets before each further round
  int32_t MatchInvisible = 0;
  bool DestroyWeaponHasOwner = false;  // weapons in players' hands are taken away after a round, too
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
  AutoStoreInTypeControllerInfo StoreControllerInfo;  // carried only
  Vector2 SafeCenter, DefSafeSize;                    // on the ground
  // How the safe area shrinks, phase by phase: it waits, then takes so long to its next size.
  List<float> DelayList;                  // wait before each shrink phase
  List<Vector2> SafeSizeList;             // size of the safe area at the end of each shrink phase
  List<Vector2> CompetitionSafeSizeList;  // the same for games of list type Competition
  List<float> DurationList;               // duration of each shrink phase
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
    DESCRIBE(SafeArea, size, started)
  };
  SafeArea SafeAreaAt(float seconds, GameListType type) const;  // since the round began
};

struct GameInfoTeamC4 : GameInfoTeamMatch {
  int32_t MatchTime = 0;       // seconds of a round, after those for buying
  int32_t C4ClassID = 1009;    // class id of the bomb accessory
  int32_t ToolClassID = 1010;  // class id of the tool accessory
  float PlaceTime = 3;         // seconds that it takes to plant the bomb
  float DisposeTime = 10;      // seconds that it takes to disarm it by hand
  float QuickDisposeTime = 5;  // the same with the pliers
  int32_t DefaultCTFaction = 0;
  int32_t DefaultTFaction = 0;              // the faction that GetGoal gives the T goal
  Text TGoal;                               // goal text of the T side
  Text CTGoal;                              // goal text of the CT side
  int32_t ChangeRoleScore = 0;              // after this many rounds the sides change their roles
  int32_t DisposeC4Score = 2;               // points for disarming the bomb
  int32_t PlaceC4Score = 2;                 // points for planting it
  int32_t FreezonTime = 5;                  // seconds before a round in which one can only buy
  bool CanRelive = false;                   // who is knocked out returns during the round
  List<RoleType> RoleArray;                 // the roles to which the lists of relive times belong, at the same index
  List<int32_t> ReliveTime, ReliveTimeAdd;  // of the role at the same place
  List<VoiceMsgType> CT_NoVoices;           // voice messages not offered to a faction in role CT
  List<VoiceMsgType> T_NoVoices;            // voice messages not offered to a faction in role T
  Ref<GameCameraSetting> CTCameraSetting, TCameraSetting;
  RECORD(GameInfoTeamC4, GameInfoTeamMatch, MatchTime, C4ClassID, ToolClassID, PlaceTime, DisposeTime, QuickDisposeTime,
         DefaultCTFaction, DefaultTFaction, TGoal, CTGoal, ChangeRoleScore, DisposeC4Score, PlaceC4Score, FreezonTime,
         CanRelive, RoleArray, ReliveTime, ReliveTimeAdd, CT_NoVoices, T_NoVoices, CTCameraSetting, TCameraSetting)

  int32_t GetReliveTime(RoleType role) const;  // 0 for one that isn't listed
  int32_t GetReliveTimeAdd(RoleType role) const;
  Text GetGoal(int32_t faction) const override { return faction == DefaultTFaction ? TGoal : CTGoal; }
};

struct GameInfoTeamBall : GameInfoTeamMatch {
  int32_t BallClassID = 332;           // class id of the ball entity
  List<Ref<PhyRectInfo>> Gate;         // the goals by the faction that defends them, with their places in GatePos
  List<Ref<PhyRectInfo>> DefenceArea;  // where a faction's keepers stand, with the places in DefenceAreaPos
  List<Vector3> DefenceAreaPos, GatePos;
  Vector3 BallPos;                                      // where the ball lies at each kick-off
  float TotalTime = 0, AddTime = 0, CelebrateTime = 0;  // seconds
  int32_t CelebrateFailedAction = 0, CelebrateWinAction = 0;
  // Where robots of each faction run to, with the ball in AttackPos and without it in AssistPos.
  List<ListVector3> AttackPos;
  List<ListVector3> AssistPos;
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
  float CheckCompleteDelay = 30;  // seconds for which a character must hold CompleteStar stars to win
  int32_t CompleteStar = 6;       // the most that a character can hold
  int32_t KillMoney = 3;
  RECORD(GameInfoTeamStar, GameInfo, CheckCompleteDelay, CompleteStar, KillMoney)
};
struct GameInfoTeamMine : GameInfo {
  float CheckCompleteDelay = 30;  // seconds for which a side must hold CompleteMine gems to win
  int32_t CompleteMine = 16;      // gems
  int32_t KillMoney = 0;          // for each knock-out
  Vector3 RiverStart, RiverEnd;
  float RiverWidth = 0;
  List<int32_t> RiverGrids;
  List<Vector3> Pillars0, Pillars1;
  List<Vector3> RoamPos0;  // where robots of faction 0 walk about, and RoamPos1 those of faction 1
  List<Vector3> RoamPos1;
  RECORD(GameInfoTeamMine, GameInfo, CheckCompleteDelay, CompleteMine, KillMoney, RiverStart, RiverEnd, RiverWidth,
         RiverGrids, Pillars0, Pillars1, RoamPos0, RoamPos1)
};

// ---- each for himself

struct GameInfoFreeFight : GameInfo {
  RECORD(GameInfoFreeFight, GameInfo)
};
struct GameInfoChiji : GameInfo {
  List<float> PosionDelay, PosionDuration, PosionRadius;  // by step: it holds still, shrinks, and is so large then
  Vector3 PosionCenter;                                   // the circle's centre before the match starts
  float PosionInitialRaidus = 0;  // the circle's radius before the match starts and at the start of step 0
  int32_t BagCapacity = 8;
  List<int32_t> PosionStatus;  // carried only
  int32_t ReliveOperateEntity = 0, PlaneClassId = 0;
  // How far from the middle of the old circle the next one may lie, as a share of what fits.
  float NextStartPercent = 0.2f;
  float NextEndPercent = 0;
  RECORD(GameInfoChiji, GameInfo, PosionDelay, PosionDuration, PosionRadius, PosionCenter, PosionInitialRaidus,
         BagCapacity, PosionStatus, ReliveOperateEntity, PlaneClassId, NextStartPercent, NextEndPercent)
};
struct GameInfoChijiRelive : GameInfoChiji {
  int32_t Time = 300;  // seconds in which the dead come back
  RECORD(GameInfoChijiRelive, GameInfoChiji, Time)
};

// ---- against the game, and in turns

// One wave of monsters.
struct MonsterBatchInfo {
  float Delay = 0;         // seconds before it comes
  Text MonsterSpawnerTag;  // of the spawners in EntityList that send it
  bool AfterDie = false;   // the delay begins only when the wave before it has fallen
  DESCRIBE(MonsterBatchInfo, Delay, MonsterSpawnerTag, AfterDie)
};
struct MonsterKillRecorderInfo {
  int32_t NormalMoney = 0, BossMoney = 0;
  DESCRIBE(MonsterKillRecorderInfo, NormalMoney, BossMoney)
};
struct GameInfoMonsterDefence : GameInfo {
  List<MonsterBatchInfo> BatchInfos;  // the waves, in their order
  Text BaseSpawnTag;                  // of the castle in EntityList that the players defend
  MonsterKillRecorderInfo MonsterKillRecoderInfo;
  RECORD(GameInfoMonsterDefence, GameInfo, BatchInfos, BaseSpawnTag, MonsterKillRecoderInfo)
};
struct GameInfoBoss : GameInfo {
  List<int32_t> BossActions;  // action ids of what the boss starts with
  List<EntityAppearInfo> BossSpawnerList;
  ::BossGameType BossGameType{};
  RECORD(GameInfoBoss, GameInfo, BossActions, BossSpawnerList, BossGameType)
};
struct GameInfoSoloInTurn : GameInfo {
  int32_t PlayerCharacterCount = 4;  // heroes in a player's line-up
  RECORD(GameInfoSoloInTurn, GameInfo, PlayerCharacterCount)
};
struct GameInfoGuildInTurn : GameInfo {
  int32_t PlayerCountInFight = 3;  // how many of a side fight at the same time
  int32_t WaitPlayerAppearAction = 0;
  RECORD(GameInfoGuildInTurn, GameInfo, PlayerCountInFight, WaitPlayerAppearAction)
};

// ---- lessons

struct GameInfoTrainingNovice : GameInfo {
  int32_t KillMoney = 5;  // for each knock-out
  // A pointer leads to the exit after ShowExitTipDelay seconds or ShowExitTipKillCount knock-outs.
  bool CanShowExitTip = false;
  float ShowExitTipDelay = 45;
  int32_t ShowExitTipKillCount = 3;
  RECORD(GameInfoTrainingNovice, GameInfo, KillMoney, CanShowExitTip, ShowExitTipDelay, ShowExitTipKillCount)
};
struct GuideNpcInfo {
  int32_t Faction = 0;
  int32_t PosIndex = 0;  // of the start places of its faction
  int32_t CharacterClassId = 0, DefaultWeaponClassId = 0;
  List<int32_t> ActionList;
  List<AIStrategyInfo> AiStrategyList;
  DESCRIBE(GuideNpcInfo, Faction, PosIndex, CharacterClassId, DefaultWeaponClassId, ActionList, AiStrategyList)
};
struct GameInfoGuide : GameInfo {
  List<GuideNpcInfo> NpcList;  // who helps the new player, and who fights him in EnemyList
  List<GuideNpcInfo> EnemyList;
  List<int32_t> MeActionList;
  List<AIStrategyInfo> MeAiStrategyList;
  List<int32_t> PreloadEntityId;  // class ids of what the lesson may place on the map
  RECORD(GameInfoGuide, GameInfo, NpcList, EnemyList, MeActionList, MeAiStrategyList, PreloadEntityId)
};
