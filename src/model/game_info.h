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
  int32_t CompleteScore = 0;  // the side that has it wins
  // Score marks; the battle screen marks a side as close to winning once its score reaches the last mark.
  List<int32_t> WarningScores;
  DESCRIBE(FactionScoreInfo, CompleteScore, WarningScores)
};
// One thing that stands on the map from the start.
struct EntityAppearInfo {
  int32_t Id = 0;       // entity id
  int32_t ClassId = 0;  // entity class id
  Vector3 Pos;
  Quaternion Rot;
  Vector3 Scale;
  Text Tag;  // by which the mode finds it, as the castle or a spawner of a batch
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
// Carried for other servers: nobody here reads it.
struct ScenePhyLoadInfo {
  Text Filename;
  Vector3 Pos;
  Quaternion Rot;
  Vector3 Scale;
  DESCRIBE(ScenePhyLoadInfo, Filename, Pos, Rot, Scale)
};
// Carried for other servers: nobody here reads it.
struct RobotCreateInfo {
  float MinTime = 0, MaxTime = 0, StyledMinTime = 1, StyledMaxTime = 5;
  int32_t PreferCount = 0, MaxRobotCount = 0;
  float MinFillTime = 60, MaxFillTime = 80;
  DESCRIBE(RobotCreateInfo, MinTime, MaxTime, StyledMinTime, StyledMaxTime, PreferCount, MaxRobotCount, MinFillTime,
           MaxFillTime)
};

// The square cells that lie over the ground. A cell is known by its key, which GridMath::Vector2Grid makes of a
// position. Lists that belong together have their values at the same index.
struct GameGridTerrainInfo : GSerializable {
  // Its x is added to world x and its y to world z before a position is divided into cells.
  Vector2 GridPositionOffset;
  float GridSize = 1;  // side of a cell in world units
  Vector3 LeftBottom, RightTop;
  List<int32_t> ForbidGrids;  // read by the servers only
  // With GridTerrainTypeIds the class of terrain for each type. A type may stand here only once.
  List<GridTerrainType> GridTerrainTypes;
  List<int32_t> GridTerrainTypeIds;
  // Keys of the cells that differ from the ground, with their class ids in GridTerrainIds.
  List<int32_t> GridTerrainPoses;
  List<int32_t> GridTerrainIds;
  List<int32_t> GridTerrainConfigGrids;  // the same for cells that the mode itself puts there later
  List<int32_t> GridTerrainConfigIds;
  RECORD(GameGridTerrainInfo, GSerializable, GridPositionOffset, GridSize, LeftBottom, RightTop, ForbidGrids,
         GridTerrainTypes, GridTerrainTypeIds, GridTerrainPoses, GridTerrainIds, GridTerrainConfigGrids,
         GridTerrainConfigIds)

  Map<GridTerrainType, int32_t> GridTerrainTypeDict = Empty;  // class id by type, made by Init
  void Init();
};

// The settings of one kind of match: a mode with its map and rules. Members without a comment are in the files of
// other servers, but neither the client nor the local server reads them.
struct GameInfo : GSerializable {
  int32_t ClassId = 0;       // the kind's number, by which matches name their settings
  Text Name;                 // text key, as Goal and Title are
  bool NormalGame = true;    // GameInfoList has it, so that lists of modes offer it
  bool InGameRecord = true;  // listed on the game record screens
  // The client knows only what the player can see. Of the classes and types in MiniMapClassIds and MiniMapTypes the
  // server tells the mini-map where they are.
  bool HasVisualField = false;
  Text Goal;                   // text key of what one must do, shown when the match starts
  Text Title;                  // text key of the line above the factions' scores
  Text PrepareBg;              // texture path of the background of the character-change panels
  bool HasStyle = true;        // players who are new to the mode, or keep losing it, meet weaker robots
  bool AccusationGame = true;  // the result panels show the report button only when set and the match is not private
  int32_t AiRankAdjust = 0;    // added to the rank by which a robot's strength goes
  Text UI;                     // template of the battle screen; empty: none
  Text SceneName;              // scene loaded for the match
  int32_t InitialMoney = 5;    // for buying in the match
  int32_t ReliveMoney = 2;     // what a player gets each time he returns after a knock-out
  ::GameType GameType{};       // mode of the kind; selects the settings class, the match class and many HUD choices
  float GameOvertime = 2700;   // seconds after which the match ends by itself
  List<int32_t> FactionPlayerCount;  // players per faction, by faction index; MaxPlayerCount is its sum
  bool MixedStartPos = false, AllowStartPosDuplicate = false;
  float StartPosRange = 0;            // players start within this distance from their place, in world units
  List<ListVector3> StartPosList;     // start places by faction, one a seat
  List<ListQuaternion> StartRotList;  // by faction and seat, as StartPosList
  List<EntityAppearInfo> EntityList;  // what stands on the map from the start
  bool SetStartPosByTeamIndex = false;
  float GroundHeight = 0;  // height of the ground that one aims at, in world units
  float GroundUpper = 1, GroundBottom = 1;
  Text GameImage;         // texture path of the kind's picture on game entry items
  Text GameNameImage;     // texture path of the kind's name picture on entry items
  Text GameLvUpImage;     // texture path shown on the level-up screen
  Text GameRankingImage;  // texture path of the ranking picture
  Text GameSelectorPrefab;
  int32_t ShowOrder = 0;       // sort key of GameInfoList and of the record screens' lists
  float ReliveInvisible = 10;  // seconds for which nobody can hurt a player who has just returned
  float AppearInvisible = 10;  // the same for a fighter who enters a running match
  Text DefaultWeaponRule;
  int32_t ReliveWeapon = 0;           // class id of the weapon that a player gets when he returns; 0: none
  int32_t AppearAnger = 0;            // anger points at the start
  bool ReliveWhileDie = false;        // who is knocked out returns by himself, and sees meanwhile how long that takes
  float ReliveDelay = 0;              // seconds until then
  float WeaponDestroyTimeFactor = 1;  // on the time after which a weapon that lies about vanishes
  bool HasBag = false;                // characters carry items with them, and use them later
  float BagDieDropPercent = 0;
  bool BagDieDropRandom = true;
  int32_t BagDieDropMin = 0;
  Text LevelCfgKey;                     // which of the level tables count
  bool HpToExp = true;                  // healing beyond full health gives experience
  GameCompleteType CompleteType{};      // which result screen follows
  bool ChangeCharactorOnlyOnce = true;  // nobody can change his character once the match has started
  bool EnableCV = true;                 // characters' kill and death voice lines may play
  bool CanReconnect = true;             // a player whose link fails may come back
  bool NotifyKillMsg = false;
  List<int32_t> MiniMapClassIds = Empty;  // see HasVisualField
  List<EntityType> MiniMapTypes = Empty;  // see HasVisualField
  // Properties that every character gets in addition, with their values at the same index in PropValues.
  List<PropType> PropKeys;
  List<int32_t> PropValues;
  Vector3 SceneMin;                              // lower corner of the map
  Vector3 SceneMax;                              // upper corner of the map
  List<EntitySpawnInfo> SpawnList = Empty;       // what appears on the map again and again
  GameDropInfo DropInfo;                         // what broken things and fallen characters leave behind
  GamePhysicInfo PhyInfo;                        // carried only
  GameAiInfo AiInfo;                             // places where robots walk about or hide
  ::FactionScoreInfo FactionScoreInfo;           // scoring rules of the kind
  List<VoiceMsgType> VoiceMsgList;               // quick voice messages offered in the match
  List<FixtureBlockSpawnInfo> FixtureBlockList;  // carried only
  bool EnableGridTerrain = false;  // grass, water and oil lie over the ground in square cells (GameGridTerrainInfo)
  bool EnableBattleMsg = true;
  bool AutoSelectCharacter = false;  // the server chooses each player's character, so nobody is asked
  bool HasWait = false;              // players run about together on a place of their own until the match starts
  Vector3 WaitCenter;
  float WaitRadius = 0;
  Vector3 WaitPos;  // middle of that place
  Quaternion WaitRot;
  float WaitPosRange = 0;       // they appear within this distance from WaitPos
  List<PropType> WaitPropKeys;  // carried only, as WaitPropValues
  List<int32_t> WaitPropValues;
  bool DismissTeamOnEnterGame = false;
  // Class ids of weapons that players can choose in the match. Their assets are loaded before it.
  List<int32_t> DependWeaponList;
  List<int32_t> LimitWeaponList;
  List<WeaponSpawnGroupInfo> WeaponSpawnGroupInfos;
  List<Ref<GameCameraSetting>> CameraSettings = Empty;  // carried only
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
  int32_t FactionCount = 0;    // nobody sets it
  virtual void Init();
  virtual Text GetGoal(int32_t) const { return Goal; }  // for a faction
};
