#pragma once
// The settings of each kind of match, as its file in the game list gives them.

#include "model/ai_info.h"
#include "model/entity_info.h"
#include "model/spawn_info.h"

struct ListVector3 {
  ::List<Vector3> List = Empty;
  DESCRIBE(ListVector3, List)
};
struct ListQuaternion {
  ::List<Quaternion> List = Empty;
  DESCRIBE(ListQuaternion, List)
};
struct FactionScoreInfo {
  int32_t CompleteScore = 0;  // that wins
  List<int32_t> WarningScores;
  DESCRIBE(FactionScoreInfo, CompleteScore, WarningScores)
};
struct EntityAppearInfo {
  int32_t Id = 0, ClassId = 0;
  Vector3 Pos;
  Quaternion Rot;
  Vector3 Scale;
  Text Tag;
  DESCRIBE(EntityAppearInfo, Id, ClassId, Pos, Rot, Scale, Tag)
};

// A collider of the map.
struct ScenePhyInfo {
  Ref<::PhyInfo> PhyInfo;
  Vector3 Pos;
  Quaternion Rot;
  Vector3 Scale;
  DESCRIBE(ScenePhyInfo, PhyInfo, Pos, Rot, Scale)
};
struct GamePhysicInfo {
  List<ScenePhyInfo> PhyInfoList = Empty;
  DESCRIBE(GamePhysicInfo, PhyInfoList)
};
struct ScenePhyLoadInfo {
  Text Filename;
  Vector3 Pos;
  Quaternion Rot;
  Vector3 Scale;
  DESCRIBE(ScenePhyLoadInfo, Filename, Pos, Rot, Scale)
};
struct RobotCreateInfo {
  float MinTime = 0, MaxTime = 0, StyledMinTime = 1, StyledMaxTime = 5;
  int32_t PreferCount = 0, MaxRobotCount = 0;
  float MinFillTime = 60, MaxFillTime = 80;
  DESCRIBE(RobotCreateInfo, MinTime, MaxTime, StyledMinTime, StyledMaxTime, PreferCount, MaxRobotCount, MinFillTime,
           MaxFillTime)
};

// The square cells that lie over the ground, by their keys.
struct GameGridTerrainInfo : GSerializable {
  Vector2 GridPositionOffset;
  float GridSize = 1;
  Vector3 LeftBottom, RightTop;
  List<int32_t> ForbidGrids;
  List<GridTerrainType> GridTerrainTypes;
  List<int32_t> GridTerrainTypeIds;
  List<int32_t> GridTerrainPoses, GridTerrainIds;
  List<int32_t> GridTerrainConfigGrids, GridTerrainConfigIds;
  RECORD(GameGridTerrainInfo, GSerializable, GridPositionOffset, GridSize, LeftBottom, RightTop, ForbidGrids,
         GridTerrainTypes, GridTerrainTypeIds, GridTerrainPoses, GridTerrainIds, GridTerrainConfigGrids,
         GridTerrainConfigIds)

  Map<GridTerrainType, int32_t> GridTerrainTypeDict = Empty;  // class ids
  void Init();
};

struct GameInfo : GSerializable {
  int32_t ClassId = 0;
  Text Name;  // a text key, as Goal and Title are
  bool NormalGame = true, InGameRecord = true, HasVisualField = false;
  Text Goal, Title, PrepareBg;
  bool HasStyle = true, AccusationGame = true;
  int32_t AiRankAdjust = 0;
  Text UI;  // of the battle; empty: none
  Text SceneName;
  int32_t InitialMoney = 5, ReliveMoney = 2;
  ::GameType GameType{};
  float GameOvertime = 2700;
  List<int32_t> FactionPlayerCount;
  bool MixedStartPos = false, AllowStartPosDuplicate = false;
  float StartPosRange = 0;
  List<ListVector3> StartPosList;  // by faction
  List<ListQuaternion> StartRotList;
  List<EntityAppearInfo> EntityList;
  bool SetStartPosByTeamIndex = false;
  float GroundHeight = 0, GroundUpper = 1, GroundBottom = 1;
  Text GameImage, GameNameImage, GameLvUpImage, GameRankingImage, GameSelectorPrefab;
  int32_t ShowOrder = 0;
  float ReliveInvisible = 10, AppearInvisible = 10;
  Text DefaultWeaponRule;
  int32_t ReliveWeapon = 0, AppearAnger = 0;
  bool ReliveWhileDie = false;
  float ReliveDelay = 0, WeaponDestroyTimeFactor = 1;
  bool HasBag = false;
  float BagDieDropPercent = 0;
  bool BagDieDropRandom = true;
  int32_t BagDieDropMin = 0;
  Text LevelCfgKey;     // of the level tables
  bool HpToExp = true;  // healing beyond full health gives experience
  GameCompleteType CompleteType{};
  bool ChangeCharactorOnlyOnce = true, EnableCV = true, CanReconnect = true, NotifyKillMsg = false;
  List<int32_t> MiniMapClassIds = Empty;  // seen there only by the visual field, as the types are
  List<EntityType> MiniMapTypes = Empty;
  List<PropType> PropKeys;
  List<int32_t> PropValues;
  Vector3 SceneMin, SceneMax;
  List<EntitySpawnInfo> SpawnList = Empty;
  GameDropInfo DropInfo;
  GamePhysicInfo PhyInfo;
  GameAiInfo AiInfo;
  ::FactionScoreInfo FactionScoreInfo;
  List<VoiceMsgType> VoiceMsgList;
  List<FixtureBlockSpawnInfo> FixtureBlockList;
  bool EnableGridTerrain = false, EnableBattleMsg = true, AutoSelectCharacter = false, HasWait = false;
  Vector3 WaitCenter;
  float WaitRadius = 0;
  Vector3 WaitPos;
  Quaternion WaitRot;
  float WaitPosRange = 0;
  List<PropType> WaitPropKeys;
  List<int32_t> WaitPropValues;
  bool DismissTeamOnEnterGame = false;
  List<int32_t> DependWeaponList, LimitWeaponList;
  List<WeaponSpawnGroupInfo> WeaponSpawnGroupInfos;
  List<Ref<GameCameraSetting>> CameraSettings = Empty;
  RECORD(GameInfo, GSerializable, ClassId, Name, NormalGame, InGameRecord, HasVisualField, Goal, Title, PrepareBg,
         HasStyle, AccusationGame, AiRankAdjust, UI, SceneName, InitialMoney, ReliveMoney, GameType, GameOvertime,
         FactionPlayerCount, MixedStartPos, AllowStartPosDuplicate, StartPosRange, StartPosList, StartRotList,
         EntityList, SetStartPosByTeamIndex, GroundHeight, GroundUpper, GroundBottom, GameImage, GameNameImage,
         GameLvUpImage, GameRankingImage, GameSelectorPrefab, ShowOrder, ReliveInvisible, AppearInvisible,
         DefaultWeaponRule, ReliveWeapon, AppearAnger, ReliveWhileDie, ReliveDelay, WeaponDestroyTimeFactor, HasBag,
         BagDieDropPercent, BagDieDropRandom, BagDieDropMin, LevelCfgKey, HpToExp, CompleteType,
         ChangeCharactorOnlyOnce, EnableCV, CanReconnect, NotifyKillMsg, MiniMapClassIds, MiniMapTypes, PropKeys,
         PropValues, SceneMin, SceneMax, SpawnList, DropInfo, PhyInfo, AiInfo, FactionScoreInfo, VoiceMsgList,
         FixtureBlockList, EnableGridTerrain, EnableBattleMsg, AutoSelectCharacter, HasWait, WaitCenter, WaitRadius,
         WaitPos, WaitRot, WaitPosRange, WaitPropKeys, WaitPropValues, DismissTeamOnEnterGame, DependWeaponList,
         LimitWeaponList, WeaponSpawnGroupInfos, CameraSettings)

  int32_t MaxPlayerCount = 0;  // of all factions
  int32_t FactionCount = 0;    // set by who fills matches with robots
  virtual void Init();
  virtual Text GetGoal(int32_t) const { return Goal; }  // for a faction
};
