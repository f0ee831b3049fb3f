#pragma once

#include "model/action_type.h"
#include "model/match_types.h"
#include "model/prop_type.h"
#include "protocol/enums.h"
#include "protocol/message_bases.h"

void RegisterModelRecords();
// Called by it.
void RegisterMatch();
void RegisterEntities();
void RegisterActions();
void RegisterInfos();

struct ActionEndInfo;
struct ActionEntity;
struct ActionHandler;
struct BossChallengeData;
struct CatchCharacterActionEntity;
struct CatchedActionEntity;
struct CharacterEntity;
struct ChestRewardData;
struct Game;
struct GameEntity;
struct GamePlayerData;
struct GamePlayerInfo;
struct GamePlayerMineData;
struct GamePlayerStarData;
struct MonsterKillData;
struct Team;

// ---- the course of a match

struct GameExitResponse : ResponseData {
  RECORD(GameExitResponse, ResponseData)
};
struct GameCompleteData : MySerializable {
  ::GameType GameType{};
  int32_t GameId = 0;
  RECORD_BASE(GameCompleteData, MySerializable, GameType, GameId)
};
struct GameDataAddMsg : GameMessageData {
  Ref<GamePlayerData> CharacterGameData;
  RECORD(GameDataAddMsg, GameMessageData, CharacterGameData)
};
struct GameDataRemoveMsg : GameMessageData {
  int32_t PlayerId = 0;
  RECORD(GameDataRemoveMsg, GameMessageData, PlayerId)
};
struct GameDataUpdateMsg : GameMessageData {
  List<Ref<GamePlayerData>> CharacterGameDataList = Empty;
  RECORD(GameDataUpdateMsg, GameMessageData, CharacterGameDataList)
};
struct GameCompleteMsg : GameMessageData {
  int32_t WinFaction = 0;
  List<int32_t> Mvp = Empty;
  RECORD(GameCompleteMsg, GameMessageData, WinFaction, Mvp)
};
struct GameDestroyMsg : GameMessageData {
  int32_t GameHandle = 0;
  RECORD(GameDestroyMsg, GameMessageData, GameHandle)
};
struct GameKickOutMsg : GameMessageData {
  int32_t GameId = 0;
  RECORD(GameKickOutMsg, GameMessageData, GameId)
};
struct GameStartMsg : GameMessageData {
  int32_t Handle = 0;
  Ref<Game> TargetGame;
  bool IsObserve = false;
  int32_t Faction = 0;
  int64_t Time = 0;  // server time in ms when the push was sent
  RECORD(GameStartMsg, GameMessageData, Handle, TargetGame, IsObserve, Faction, Time)
};
struct GameStartTeamRequest : GameRequestData {
  Ref<::Team> Team;
  int32_t Faction = -1;
  RECORD(GameStartTeamRequest, GameRequestData, Team, Faction)
};
struct GameTimeRequest : GameRequestData {
  RECORD(GameTimeRequest, GameRequestData)
};
struct SpeekMsg : GameMessageData {
  int32_t CharacterId = 0;  // entity id of the speaking character
  Text Msg;
  RECORD(SpeekMsg, GameMessageData, CharacterId, Msg)
};
struct DebugTagMsg : GameMessageData {
  int32_t CharacterId = 0;  // entity id of the character
  Text Tag, Msg;
  RECORD(DebugTagMsg, GameMessageData, CharacterId, Tag, Msg)
};
struct EmotionMsg : GameMessageData {
  int32_t CharacterId = 0;  // entity id of the character
  int32_t EmotionId = 0;
  RECORD(EmotionMsg, GameMessageData, CharacterId, EmotionId)
};
struct EmotionRequest : GameRequestData {
  int32_t EmotionId = 0;
  RECORD(EmotionRequest, GameRequestData, EmotionId)
};
struct DebugSpeedRequest : GameRequestData {
  int32_t Speed = 0;
  RECORD(DebugSpeedRequest, GameRequestData, Speed)
};
struct ResetMatchMsg : GameMessageData {
  List<int32_t> CharacterList;
  List<Vector3> PosList;
  List<Quaternion> RotList;
  RECORD(ResetMatchMsg, GameMessageData, CharacterList, PosList, RotList)
};
struct GameConnectRequest : GameRequestData {
  int32_t PlayerId = 0, Conn = 0;
  RECORD(GameConnectRequest, GameRequestData, PlayerId, Conn)
};
struct PlayerListMsg : GameMessageData {
  List<Ref<GamePlayerInfo>> PlayerList;
  RECORD(PlayerListMsg, GameMessageData, PlayerList)
};
struct GameMatchEndMsg : GameMessageData {
  int32_t Winner = 0;
  RECORD(GameMatchEndMsg, GameMessageData, Winner)
};
struct VoiceMsgRequest : GameRequestData {
  VoiceMsgType MsgType{};
  RECORD(VoiceMsgRequest, GameRequestData, MsgType)
};
struct GameVoiceMsg : GameMessageData {
  int32_t CharacterId = 0;  // entity id of the speaking character
  VoiceMsgType MsgType{};
  RECORD(GameVoiceMsg, GameMessageData, CharacterId, MsgType)
};
struct DebugGameScoreRequest : GameRequestData {
  int32_t MeScore = 0, OurScore = 0, EnemyScore = 0, Rank = 0;
  RECORD(DebugGameScoreRequest, GameRequestData, MeScore, OurScore, EnemyScore, Rank)
};
struct GameExitAfterGameEndRequest : RequestData {
  int32_t GameId = 0, PlayerId = 0;
  RECORD(GameExitAfterGameEndRequest, RequestData, GameId, PlayerId)
};
struct BehaviourRecordMsg : GameMessageData {
  int32_t PlayerId = 0;
  RecordPlayerBehaviour Behaviour{};
  RECORD(BehaviourRecordMsg, GameMessageData, PlayerId, Behaviour)
};

// ---- scores and progress

struct FactionScoreUpdateMsg : GameMessageData {
  int32_t Faction = 0, Score = 0;
  RECORD(FactionScoreUpdateMsg, GameMessageData, Faction, Score)
};
struct KillContributeMsg : GameMessageData {
  int32_t PlayerId = 0;
  float Hp = 0;
  bool IsKiller = false, Revenge = false, KillBig = false;
  int32_t KillCount = 0;
  RECORD(KillContributeMsg, GameMessageData, PlayerId, Hp, IsKiller, Revenge, KillBig, KillCount)
};
struct SetExpMsg : GameMessageData {
  int32_t CharacterId = 0;  // entity id of the character
  int32_t Exp = 0;
  RECORD(SetExpMsg, GameMessageData, CharacterId, Exp)
};
struct SetMoneyMsg : GameMessageData {
  int32_t Money = 0;
  int32_t EntityId = 0;  // entity id of the character
  RECORD(SetMoneyMsg, GameMessageData, Money, EntityId)
};
struct KillDataMsg : GameMessageData {
  int32_t KillerId = 0;  // killer's player id
  int32_t DeadId = 0;    // victim's player id
  int32_t NoDieKillCount = 0, ComboKillCount = 0;
  RECORD(KillDataMsg, GameMessageData, KillerId, DeadId, NoDieKillCount, ComboKillCount)
};

// ---- results

struct PlayerGameEndRequest : PlayerRequestData {
  int32_t GameId = 0;
  int32_t GameClassId = 0;  // class id of the match's settings
  bool RankingGame = false, IsPrivate = false, FinishKaiHei = false;
  List<int32_t> Players = Empty, Robots = Empty;
  RECORD(PlayerGameEndRequest, PlayerRequestData, GameId, GameClassId, RankingGame, IsPrivate, FinishKaiHei, Players,
         Robots)
};
struct PlayerCompleteGameRequest : PlayerRequestData {
  Map<int32_t, int32_t> AwardDict = Empty;
  Map<::KeyReason, int32_t> KeyReason;  // reward amounts by reason
  int32_t GameClassId = 0;              // class id of the match's settings
  int32_t GameId = 0;
  ::GameListType GameListType{};
  ::GameStyle GameStyle{};
  ::GameStyleRate GameStyleRate{};
  int32_t WinFaction = 0;
  bool Win = false;
  List<int32_t> Mvp = Empty;
  int32_t Ranking = 0;
  int16_t GameScore = 0;
  List<Ref<GamePlayerData>> CharacterGameDataList = Empty;
  bool FinishKaiHei = false;
  List<int32_t> Players = Empty, Robots = Empty;
  bool End = false, GameEnd = false;
  Ref<MySerializable> OtherData;
  bool FinishZudui = false;
  Map<Text, Text> ExtraParam = Empty;
  bool FinishValentinesDay = false;
  Map<int32_t, int32_t> PlayerEndBatchDict = Empty;  // player id to the batch in which the player's match ended
  int32_t CharacterId = 0, ExperienceCardId = 0;
  Text Fingerprint;
  RECORD(PlayerCompleteGameRequest, PlayerRequestData, AwardDict, KeyReason, GameClassId, GameId, GameListType,
         GameStyle, GameStyleRate, WinFaction, Win, Mvp, Ranking, GameScore, CharacterGameDataList, FinishKaiHei,
         Players, Robots, End, GameEnd, OtherData, FinishZudui, ExtraParam, FinishValentinesDay, PlayerEndBatchDict,
         CharacterId, ExperienceCardId, Fingerprint)
};
struct PlayerGameCompleteMsg : MessageData {
  int32_t WinFaction = 0;
  bool Win = false;
  List<Ref<ChestRewardData>> RewardList = Empty;
  Map<::KeyReason, int32_t> KeyReason = Empty;  // reward amounts by reason
  List<int32_t> Mvp = Empty;
  int32_t Rank = 0;
  int16_t GameScore = 0;
  List<Ref<GamePlayerData>> CharacterGameDataList = Empty;
  Ref<MySerializable> OtherData;
  Map<int32_t, int32_t> PlayerEndBatchDict = Empty;  // player id to end batch
  Text Fingerprint;
  RECORD(PlayerGameCompleteMsg, MessageData, WinFaction, Win, RewardList, KeyReason, Mvp, Rank, GameScore,
         CharacterGameDataList, OtherData, PlayerEndBatchDict, Fingerprint)
};
struct PlayerGameEndMsg : MessageData {
  List<Ref<ChestRewardData>> PunishList = Empty;
  int32_t GameId = 0;
  RECORD(PlayerGameEndMsg, MessageData, PunishList, GameId)
};

// ---- movement

struct MoveRequest : GameRequestData {
  Vector3 StartPos, Dir;
  int32_t Acc = 0;
  float StartSpd = 0;  // speed along Dir when the move starts, units per second
  int32_t Dec = 0;
  float NSpd = 0;
  Vector3 NDir;
  RECORD(MoveRequest, GameRequestData, StartPos, Dir, Acc, StartSpd, Dec, NSpd, NDir)
};
struct TurnRequest : GameRequestData {
  Vector3 Dir;
  Quaternion SourceRot;
  RECORD(TurnRequest, GameRequestData, Dir, SourceRot)
};
struct StopRequest : GameRequestData {
  Vector3 Pos;
  int32_t Dec = 0;
  Vector3 NVec;  // character's velocity at the stop, units per second
  RECORD(StopRequest, GameRequestData, Pos, Dec, NVec)
};
struct FallRequest : GameRequestData {
  int32_t ThrowCharacterID = 0;
  Vector3 StartPos;
  RECORD(FallRequest, GameRequestData, ThrowCharacterID, StartPos)
};
struct FallEndRequest : GameRequestData {
  Vector3 EndPos;
  int32_t ActionCookie = 0;
  RECORD(FallEndRequest, GameRequestData, EndPos, ActionCookie)
};
struct AimRequest : GameRequestData {
  Vector3 TargetPos;
  int32_t SkillId = 0;  // entity id of the running skill
  Vector3 AimCenter;
  RECORD(AimRequest, GameRequestData, TargetPos, SkillId, AimCenter)
};

// ---- attack, skill and throw buttons

struct SkillTriggerRequest : GameRequestData {
  int32_t SkillId = 0;
  int32_t TriggerIndex = 0;  // index of a step in that skill's trigger list
  RECORD(SkillTriggerRequest, GameRequestData, SkillId, TriggerIndex)
};
struct ThrowCharacterRequest : GameRequestData {
  Vector3 Pos;
  Quaternion Rot;
  float Length = 0;
  bool Hit = false;
  RECORD(ThrowCharacterRequest, GameRequestData, Pos, Rot, Length, Hit)
};
struct ThrowWeaponRequest : GameRequestData {
  Vector3 Pos;
  Quaternion Rot;
  float Length = 0;
  RECORD(ThrowWeaponRequest, GameRequestData, Pos, Rot, Length)
};
struct AimAttackBtnRequest : GameRequestData {
  Vector3 Pos;
  Quaternion Rot;
  Vector3 TargetPos;
  RECORD(AimAttackBtnRequest, GameRequestData, Pos, Rot, TargetPos)
};
struct AttackBtnRequest : GameRequestData {
  Vector3 Pos;
  Quaternion Rot;
  bool Drag = false, Canceled = false;
  Vector3 InputPos;
  RECORD(AttackBtnRequest, GameRequestData, Pos, Rot, Drag, Canceled, InputPos)
};
struct AttackBtnAimRequest : GameRequestData {
  Vector3 Pos, TargetPos;
  bool Canceled = false, IsDrag = false, IsLongPress = false;
  RECORD(AttackBtnAimRequest, GameRequestData, Pos, TargetPos, Canceled, IsDrag, IsLongPress)
};
struct WeaponBtnRequest : GameRequestData {
  Vector3 Pos;
  Quaternion Rot;
  int32_t Index = 0;  // index of a weapon button
  bool Drag = false, Canceled = false, HasTargetPos = false;
  Vector3 TargetPos;
  RECORD(WeaponBtnRequest, GameRequestData, Pos, Rot, Index, Drag, Canceled, HasTargetPos, TargetPos)
};
struct SkillBtnRequest : GameRequestData {
  Vector3 Pos;
  Quaternion Rot;
  uint8_t SkillIndex = 0;  // index of the skill slot pressed
  bool Drag = false, Canceled = false;
  RECORD(SkillBtnRequest, GameRequestData, Pos, Rot, SkillIndex, Drag, Canceled)
};
struct SkillBtnAimRequest : GameRequestData {
  Vector3 Pos;
  Quaternion Rot;
  Vector3 TargetPos;
  uint8_t SkillIndex = 0;  // index of the skill slot
  bool IsDrag = false, Cancel = false;
  RECORD(SkillBtnAimRequest, GameRequestData, Pos, Rot, TargetPos, SkillIndex, IsDrag, Cancel)
};
struct StAimSkillRequest : GameRequestData {
  Vector3 Pos;
  Quaternion Rot;
  Vector3 TargetPos;
  RECORD(StAimSkillRequest, GameRequestData, Pos, Rot, TargetPos)
};
struct SkillIndicateRequest : GameRequestData {
  int32_t SkillId = 0;     // class id of the skill
  int32_t IndicateId = 0;  // class id of the indicator
  Vector3 TargetPos;
  Quaternion TargetRot;
  RECORD(SkillIndicateRequest, GameRequestData, SkillId, IndicateId, TargetPos, TargetRot)
};

// ---- actions and characters

struct ActionChangeTypeRequest : GameRequestData {
  int32_t CharacterId = 0;  // character entity id
  int32_t ActionCookie = 0;
  MyActionType ActionType{};
  RECORD(ActionChangeTypeRequest, GameRequestData, CharacterId, ActionCookie, ActionType)
};
struct ActionEndRequest : GameRequestData {
  int32_t EntityId = 0, ActionCookie = 0;
  bool IsBreak = false, NotifyClient = false;
  RECORD(ActionEndRequest, GameRequestData, EntityId, ActionCookie, IsBreak, NotifyClient)
};
struct ActionEndResponse : GameResponseData {
  int32_t ActionCookie = 0;
  RECORD(ActionEndResponse, GameResponseData, ActionCookie)
};
struct ActionListRequest : GameRequestData {
  bool Batch = false;
  List<int32_t> EntityIdList = Empty;
  List<Ref<ActionEntity>> ActionList = Empty;
  RECORD(ActionListRequest, GameRequestData, Batch, EntityIdList, ActionList)
};
struct ActionListResponse : GameResponseData {
  List<int32_t> EntityIdList = Empty;
  List<Ref<ActionEntity>> ActionList = Empty;
  RECORD(ActionListResponse, GameResponseData, EntityIdList, ActionList)
};
struct ActionRequest : GameRequestData {
  int32_t EntityId = 0;
  Ref<ActionEntity> Action;
  RECORD(ActionRequest, GameRequestData, EntityId, Action)
};
struct ActionResponse : GameResponseData {
  Ref<ActionEntity> Action;
  RECORD(ActionResponse, GameResponseData, Action)
};
struct CatchCharacterRequest : GameRequestData {
  int32_t CharacterId = 0;  // entity id of the character to catch
  RECORD(CatchCharacterRequest, GameRequestData, CharacterId)
};
struct CatchCharacterResponse : GameResponseData {
  Ref<CatchCharacterActionEntity> CatchAction;
  Ref<CatchedActionEntity> CatchedAction;
  RECORD(CatchCharacterResponse, GameResponseData, CatchAction, CatchedAction)
};
struct CharacterActionResponse : GameResponseData {
  int32_t CharacterId = 0;  // character entity id
  Ref<ActionEntity> Action;
  RECORD(CharacterActionResponse, GameResponseData, CharacterId, Action)
};
struct CharacterRequest : GameRequestData {
  int32_t CharacterID = 0;  // character entity id
  int32_t SkillIndex = 0;   // index in that character's skill list
  RECORD(CharacterRequest, GameRequestData, CharacterID, SkillIndex)
};
struct DestroyEntityRequest : GameRequestData {
  int32_t EntityId = 0;  // entity id of the step's source object
  bool Immediate = false;
  RECORD(DestroyEntityRequest, GameRequestData, EntityId, Immediate)
};
struct DamageRequest : GameRequestData {
  ::HitType HitType{};
  int32_t TargetId = 0;  // target entity id
  ::DamageType DamageType{};
  int32_t DamageValue = 0;
  bool ForceAdditionDamage = false;
  int32_t SourceId = 0;             // source entity id
  Map<PropType, int32_t> PropDict;  // property values by property type
  int32_t EffectId = 0;
  Vector3 HitDir;
  List<int32_t> ActionList = Empty;
  int32_t WeaponId = 0;  // weapon entity id
  ::ChangeHpType ChangeHpType{};
  float DistDamp = 0;
  RECORD(DamageRequest, GameRequestData, HitType, TargetId, DamageType, DamageValue, ForceAdditionDamage, SourceId,
         PropDict, EffectId, HitDir, ActionList, WeaponId, ChangeHpType, DistDamp)
};
struct EnableColliderRequest : GameRequestData {
  int32_t EntityId = 0;
  bool Enable = false;
  RECORD(EnableColliderRequest, GameRequestData, EntityId, Enable)
};
struct ExtraAnimationRequest : GameRequestData {
  int32_t ActionId = 0, AnimationId = 0;
  RECORD(ExtraAnimationRequest, GameRequestData, ActionId, AnimationId)
};
struct DriveAiRequest : GameRequestData {
  AiStrategyType Type{};
  int32_t CharacterId = 0;  // entity id of the character to drive
  int32_t FollowEntityId = 0;
  bool LookFollower = false;
  Vector3 Offset, TargetPos;
  Quaternion TargetRot;
  bool ShouldRotate = false, FixedRot = false;
  float SpeedScale = 0;
  bool Freedom = false;
  RECORD(DriveAiRequest, GameRequestData, Type, CharacterId, FollowEntityId, LookFollower, Offset, TargetPos, TargetRot,
         ShouldRotate, FixedRot, SpeedScale, Freedom)
};
struct GuideSpawnEntityRequest : GameRequestData {
  int32_t SourceId = 0;
  int32_t EntityClassId = 0;  // class id of the entity to spawn
  Vector3 Pos;
  Quaternion Rot;
  bool Drop = false, Arm = false;
  RECORD(GuideSpawnEntityRequest, GameRequestData, SourceId, EntityClassId, Pos, Rot, Drop, Arm)
};
struct DestroySkillRequest : GameRequestData {
  int32_t SkillId = 0;
  bool Immediate = false, BreakAction = false;
  RECORD(DestroySkillRequest, GameRequestData, SkillId, Immediate, BreakAction)
};

// ---- entities, mini-map and positions

struct EntityDisappearMsg : GameMessageData {
  int32_t EntityId = 0;
  bool Immediate = false;
  RECORD(EntityDisappearMsg, GameMessageData, EntityId, Immediate)
};
struct EntityAppearMsg : GameMessageData {
  Ref<GameEntity> Entity;
  RECORD(EntityAppearMsg, GameMessageData, Entity)
};
struct EntityListAppearMsg : GameMessageData {
  List<Ref<GameEntity>> EntityList = Empty;
  RECORD(EntityListAppearMsg, GameMessageData, EntityList)
};
struct FixPosMsg : GameMessageData {
  int32_t EntityId = 0;
  Vector3 Pos;
  RECORD(FixPosMsg, GameMessageData, EntityId, Pos)
};
struct FixPosRotMsg : GameMessageData {
  int32_t EntityId = 0;
  Vector3 Pos;
  Quaternion Rot;
  RECORD(FixPosRotMsg, GameMessageData, EntityId, Pos, Rot)
};
struct MainCharacterAppearMsg : GameMessageData {
  Ref<CharacterEntity> Character;
  RECORD(MainCharacterAppearMsg, GameMessageData, Character)
};
struct PosDictMsg : GameMessageData {
  Map<int32_t, Vector3> PosDict;     // entity id to position on the server
  Map<int32_t, Quaternion> RotDict;  // entity id to rotation on the server
  RECORD(PosDictMsg, GameMessageData, PosDict, RotDict)
};
struct PatrolSkillEntityMoveMsg : GameMessageData {
  int32_t EntityId = 0, RelativeStartTime = 0;
  float StartTrackTime = 0;  // position on the track at that time, in seconds of track time
  bool StartForward = false, Rush = false;
  RECORD(PatrolSkillEntityMoveMsg, GameMessageData, EntityId, RelativeStartTime, StartTrackTime, StartForward, Rush)
};
struct PatrolSkillEntityStopMsg : GameMessageData {
  int32_t EntityId = 0;
  RECORD(PatrolSkillEntityStopMsg, GameMessageData, EntityId)
};
struct PatrolSkillEntityDieMsg : GameMessageData {
  int32_t EntityId = 0;
  RECORD(PatrolSkillEntityDieMsg, GameMessageData, EntityId)
};
struct EntityListDisappearMsg : GameMessageData {
  bool Immediate = false;
  List<int32_t> IdList = Empty;
  RECORD(EntityListDisappearMsg, GameMessageData, Immediate, IdList)
};
struct SweepRobotRestartMoveMsg : GameMessageData {
  int32_t Id = 0;
  int32_t RelativeStartTime = 0;  // match time of the restart, ms relative to the match's time base
  float StartAnimTime = 0;        // track time at the restart, in seconds
  float Speed = 0;                // track seconds run per second from then on
  RECORD(SweepRobotRestartMoveMsg, GameMessageData, Id, RelativeStartTime, StartAnimTime, Speed)
};
struct EntitySpawnPrepareMsg : GameMessageData {
  int32_t SpawnEntityId = 0;
  RECORD(EntitySpawnPrepareMsg, GameMessageData, SpawnEntityId)
};
struct EntityListMsg : GameMessageData {
  List<Ref<GameEntity>> EntityList;
  RECORD(EntityListMsg, GameMessageData, EntityList)
};
struct MiniMapAppearMsg : GameMessageData {
  int32_t ClassId = 0;  // entity class id of the marked thing
  int32_t Id = 0;
  Vector3 Pos;
  RECORD(MiniMapAppearMsg, GameMessageData, ClassId, Id, Pos)
};
struct MiniMapMoveMsg : GameMessageData {
  int32_t Id = 0;
  Vector3 Pos;
  RECORD(MiniMapMoveMsg, GameMessageData, Id, Pos)
};
struct MiniMapListAppearMsg : GameMessageData {
  List<int32_t> ClassId = Empty;  // class id of marker i
  List<int32_t> Id = Empty;
  List<Vector3> Pos = Empty;
  RECORD(MiniMapListAppearMsg, GameMessageData, ClassId, Id, Pos)
};
struct MiniMapListMoveMsg : GameMessageData {
  List<int32_t> Id = Empty;
  List<Vector3> Pos = Empty;
  RECORD(MiniMapListMoveMsg, GameMessageData, Id, Pos)
};

// ---- actions and skills

struct ActionEndMsg : GameMessageData {
  int32_t EntityId = 0;  // entity id of the object that runs the action
  Ref<ActionEndInfo> EndInfo;
  bool Isbreak = false;
  RECORD(ActionEndMsg, GameMessageData, EntityId, EndInfo, Isbreak)
};
struct ActionEndListMsg : GameMessageData {
  List<Ref<ActionEndInfo>> EndInfoList = Empty;
  int32_t EntityId = 0;  // entity id of the object that runs them
  RECORD(ActionEndListMsg, GameMessageData, EndInfoList, EntityId)
};
struct ActionListMsg : GameMessageData {
  List<int32_t> EntityIdList = Empty;  // entity id of the object of action i
  List<Ref<ActionEntity>> ActionList = Empty;
  RECORD(ActionListMsg, GameMessageData, EntityIdList, ActionList)
};
struct ActionMsg : GameMessageData {
  int32_t EntityId = 0;  // entity id of the object that runs the action
  Ref<ActionEntity> Action;
  RECORD(ActionMsg, GameMessageData, EntityId, Action)
};
struct SkillReadyMsg : GameMessageData {
  int32_t EntityId = 0;  // entity id of the character
  RECORD(SkillReadyMsg, GameMessageData, EntityId)
};
struct ActionBtnMsg : GameMessageData {
  Text BtnText, BtnPrefab = "NewUI/Game/DefaultActionBtn";
  RECORD(ActionBtnMsg, GameMessageData, BtnText, BtnPrefab)
};
struct ExtraAnimationMsg : GameMessageData {
  int32_t CharacterId = 0;  // entity id of a character
  int32_t AnimationId = 0;
  RECORD(ExtraAnimationMsg, GameMessageData, CharacterId, AnimationId)
};
struct AimMsg : GameMessageData {
  int32_t SkillId = 0;  // skill entity id of the skill being aimed
  Vector3 TargetPos;
  RECORD(AimMsg, GameMessageData, SkillId, TargetPos)
};
struct PassiveBuffMsg : GameMessageData {
  int32_t CharacterId = 0;  // entity id of the character
  int32_t Hp = 0, Exp = 0, Money = 0, Level = 0, Anger = 0, Bullet = 0;
  bool HpToExp = true;
  Map<PropType, int32_t> Props;
  bool UseGlobalEffect = true;
  int32_t EffectTrigger = 0;
  ::ChangeHpType ChangeHpType{};
  RECORD(PassiveBuffMsg, GameMessageData, CharacterId, Hp, Exp, Money, Level, Anger, Bullet, HpToExp, Props,
         UseGlobalEffect, EffectTrigger, ChangeHpType)
};
struct AimUpMsg : GameMessageData {
  int32_t SkillId = 0;
  RECORD(AimUpMsg, GameMessageData, SkillId)
};
struct ClientSkillTriggerMsg : GameMessageData {
  int32_t SkillId = 0;  // skill entity id
  int32_t TriggerIndex = 0, ClientTriggerId = 0;
  bool HasPos = false;
  Vector3 SkillPos;
  Quaternion SkillRot;
  bool CustomPos = false;
  Vector3 TriggerPos;
  Quaternion TriggerRot;
  RECORD(ClientSkillTriggerMsg, GameMessageData, SkillId, TriggerIndex, ClientTriggerId, HasPos, SkillPos, SkillRot,
         CustomPos, TriggerPos, TriggerRot)
};
struct SkillIndicateMsg : GameMessageData {
  int32_t CharacterId = 0;  // entity id of the character who aims
  int32_t SkillId = 0;      // skill class id of the aimed skill
  int32_t IndicateId = 0;
  Vector3 TargetPos;
  Quaternion TargetRot;
  RECORD(SkillIndicateMsg, GameMessageData, CharacterId, SkillId, IndicateId, TargetPos, TargetRot)
};
struct GameSkillAssistantMsg : GameMessageData {
  int32_t SkillId = 0;      // skill entity id
  int32_t AssistantId = 0;  // entity id of the object that assists the skill
  RECORD(GameSkillAssistantMsg, GameMessageData, SkillId, AssistantId)
};
struct EndClientTrigger : MySerializable {
  int32_t Id = 0;
  RECORD(EndClientTrigger, MySerializable, Id)
};

// ---- hits and damage

struct CharacterReliveMsg : GameMessageData {
  int32_t CharacterId = 0;  // entity id of the character that comes back to life
  Vector3 Pos;
  Quaternion Rot;
  RECORD(CharacterReliveMsg, GameMessageData, CharacterId, Pos, Rot)
};
struct CharacterAIStateUpdateMsg : GameMessageData {
  int32_t CharacterId = 0;  // entity id of the character
  bool IsAI = false;
  RECORD(CharacterAIStateUpdateMsg, GameMessageData, CharacterId, IsAI)
};
struct CharacterMsg : GameMessageData {
  int32_t CharacterId = 0;
  RECORD(CharacterMsg, GameMessageData, CharacterId)
};
struct DropCharacterMsg : GameMessageData {
  int32_t CharacterId = 0;
  RECORD(DropCharacterMsg, GameMessageData, CharacterId)
};
struct HitMsg : GameMessageData {
  int32_t SkillId = 0;  // skill entity id of the hitting skill
  int32_t SkillClassId = 0;
  int32_t SourceId = 0;  // entity id of the attacker
  int32_t TargetId = 0;  // entity id of the object hit
  int32_t HitIndex = 0;  // index of the hit entry in the skill configuration's trigger list
  Vector3 Pos, Dir;
  int32_t DamageValue = 0;
  ::ChangeHpType ChangeHpType{};
  Ref<MySerializable> UserObject;
  RECORD(HitMsg, GameMessageData, SkillId, SkillClassId, SourceId, TargetId, HitIndex, Pos, Dir, DamageValue,
         ChangeHpType, UserObject)
};
struct SimpleHitMsg : GameMessageData {
  ::HitType HitType{};
  int32_t TargetId = 0;  // entity id of the object hit
  int32_t SourceId = 0;  // entity id of the attacker or healer
  int32_t EffectId = 0, DamageValue = 0;
  bool ForceAdditionDamage = false;
  ::ChangeHpType ChangeHpType{};
  RECORD(SimpleHitMsg, GameMessageData, HitType, TargetId, SourceId, EffectId, DamageValue, ForceAdditionDamage,
         ChangeHpType)
};
struct ColliderInfoMsg : GameMessageData {
  int32_t type = 0, entityId = 0;
  List<PhyShapeType> shapeTypes;
  List<List<float>> valuess;
  RECORD(ColliderInfoMsg, GameMessageData, type, entityId, shapeTypes, valuess)
};
struct BreakShieldMsg : GameMessageData {
  int32_t WeaponId = 0;  // entity id of the shield weapon
  int32_t Quality = 0;
  float CD = 0;  // cool-down the weapon starts now, in seconds
  RECORD(BreakShieldMsg, GameMessageData, WeaponId, Quality, CD)
};
struct FilterDamageMsg : GameMessageData {
  int32_t SourceId = 0;  // entity id of the object that runs the protecting action
  int32_t ActionCookie = 0, DamageValue = 0;
  RECORD(FilterDamageMsg, GameMessageData, SourceId, ActionCookie, DamageValue)
};
struct CostEnergyMsg : GameMessageData {
  int32_t CharacterId = 0;  // entity id of the character
  int32_t CostEnergy = 0;
  RECORD(CostEnergyMsg, GameMessageData, CharacterId, CostEnergy)
};

// ---- items, weapons, stores and toys

struct PickWeaponRequest : GameRequestData {
  int32_t WeaponId = 0;  // entity id of the weapon to pick as the spare weapon
  RECORD(PickWeaponRequest, GameRequestData, WeaponId)
};
struct PickToBagRequest : GameRequestData {
  int32_t Index = 0;     // bag cell index
  int32_t EntityId = 0;  // entity id of the thing to pick into that cell
  RECORD(PickToBagRequest, GameRequestData, Index, EntityId)
};
struct WeaponBulletMsg : GameMessageData {
  int32_t WeaponId = 0;  // entity id of the weapon
  int32_t Clip = 0, Bullet = 0;
  RECORD(WeaponBulletMsg, GameMessageData, WeaponId, Clip, Bullet)
};
struct WeaponEnegyMsg : GameMessageData {
  int32_t WeaponId = 0;  // entity id of the charge weapon
  int32_t Enegy = 0;
  RECORD(WeaponEnegyMsg, GameMessageData, WeaponId, Enegy)
};
struct TouchItemRequest : GameRequestData {
  int32_t ItemId = 0;  // entity id of the item to touch
  RECORD(TouchItemRequest, GameRequestData, ItemId)
};
struct TouchItemMsg : GameMessageData {
  int32_t CharacterId = 0;  // entity id of the touching character
  int32_t ItemId = 0;       // entity id of the item
  RECORD(TouchItemMsg, GameMessageData, CharacterId, ItemId)
};
struct TransferBulletMsg : GameMessageData {
  int32_t SkillId = 0;  // entity id of the skill entity
  Vector3 Pos;
  RECORD(TransferBulletMsg, GameMessageData, SkillId, Pos)
};
struct WeaponDropMsg : GameMessageData {
  int32_t WeaponId = 0;  // entity id of the weapon
  Vector3 Pos;
  Quaternion Rot;
  RECORD(WeaponDropMsg, GameMessageData, WeaponId, Pos, Rot)
};
struct WeaponSpawnRequest : GameRequestData {
  int32_t ClassID = 0;   // class id of the weapon to spawn
  int32_t PosIndex = 0;  // entity id of the weapon spawn point
  RECORD(WeaponSpawnRequest, GameRequestData, ClassID, PosIndex)
};
struct StoreUpdateGoodsMsg : GameMessageData {
  int32_t EntityId = 0;    // entity id of the automatic store
  int32_t GoodsIndex = 0;  // index into the store's EntityIdList of the goods now offered
  RECORD(StoreUpdateGoodsMsg, GameMessageData, EntityId, GoodsIndex)
};
struct BuyMsg : GameMessageData {
  int32_t CharacterId = 0;  // entity id of the buyer
  int32_t EntityId = 0;     // entity id of the store
  int32_t GoodsId = 0;      // class id of the goods bought
  int32_t Money = 0;
  RECORD(BuyMsg, GameMessageData, CharacterId, EntityId, GoodsId, Money)
};
struct StoreMenuMsg : GameMessageData {
  int32_t CharacterId = 0;  // entity id of the character
  int32_t StoreId = 0;      // entity id of the manual store
  List<int32_t> GoodsList = Empty;
  RECORD(StoreMenuMsg, GameMessageData, CharacterId, StoreId, GoodsList)
};
struct BuyItemRequest : GameRequestData {
  int32_t StoreId = 0;  // entity id of the store
  int32_t GoodsId = 0;  // class id of the goods to buy
  RECORD(BuyItemRequest, GameRequestData, StoreId, GoodsId)
};
struct StoreInTypeUpdateGoodsMsg : GameMessageData {
  int32_t EntityId = 0;  // entity id of the automatic store
  int32_t GoodsId = 0;   // class id of the goods now offered
  RECORD(StoreInTypeUpdateGoodsMsg, GameMessageData, EntityId, GoodsId)
};
struct UseGameToyRequest : GameRequestData {
  int32_t ToyId = 0;  // class id of the toy
  Vector3 TargetPos;
  RECORD(UseGameToyRequest, GameRequestData, ToyId, TargetPos)
};
struct UseGameToyMsg : GameMessageData {
  int32_t PlayerId = 0;
  int32_t ToyId = 0;     // class id of the toy
  int32_t EntityId = 0;  // entity id of the entity the use created
  RECORD(UseGameToyMsg, GameMessageData, PlayerId, ToyId, EntityId)
};

// ---- joysticks

struct CustomJoystickData : MySerializable {
  Vector2 Joystick, AttackBtn, ThrowBtn, SwitchBtn, RollBtn, SkillBtn;
  RECORD(CustomJoystickData, MySerializable, Joystick, AttackBtn, ThrowBtn, SwitchBtn, RollBtn, SkillBtn)
};

// ---- robots

struct RobotEnterGameRequest : RobotRequestData {
  int32_t GameClassId = 0, GameId = -1, Amount = 0;
  bool UseStyleRank = false;
  GameStyle Style{};
  int32_t Rank = 0;
  List<int32_t> Blacklist = Empty;
  bool ForceNewGame = false;
  int32_t Faction = 0;
  RECORD(RobotEnterGameRequest, RobotRequestData, GameClassId, GameId, Amount, UseStyleRank, Style, Rank, Blacklist,
         ForceNewGame, Faction)
};
struct RobotEnterTeamRequest : RobotRequestData {
  int32_t TeamId = 0, Faction = 0, RobotType = 0;
  List<int32_t> Blacklist = Empty;
  RECORD(RobotEnterTeamRequest, RobotRequestData, TeamId, Faction, RobotType, Blacklist)
};

// ---- grid terrain

struct GameGridTerrainUpdatedMsg : GameMessageData {
  Map<int32_t, int32_t> UpdatedDict = Empty;
  RECORD(GameGridTerrainUpdatedMsg, GameMessageData, UpdatedDict)
};
struct GameGridTerrainClearListMsg : GameMessageData {
  List<int32_t> ClearList = Empty;
  RECORD(GameGridTerrainClearListMsg, GameMessageData, ClearList)
};
struct GridTerrainEntityListAppearMsg : GameMessageData {
  Map<int32_t, int32_t> EntityList = Empty;
  RECORD(GridTerrainEntityListAppearMsg, GameMessageData, EntityList)
};
struct GameGridTerrainClearGridMsg : GameMessageData {
  int32_t Grid = 0;
  RECORD(GameGridTerrainClearGridMsg, GameMessageData, Grid)
};
struct GameGridTerrainUpdateEntityGridMsg : GameMessageData {
  int32_t EntityId = 0, FromGrid = 0, ToGrid = 0;
  RECORD(GameGridTerrainUpdateEntityGridMsg, GameMessageData, EntityId, FromGrid, ToGrid)
};
struct GameGridTerrainGridUpdatedMsg : GameMessageData {
  int32_t Grid = 0, ClassId = 0;
  RECORD(GameGridTerrainGridUpdatedMsg, GameMessageData, Grid, ClassId)
};

// ---- bomb mode

struct C4Msg : GameMessageData {
  int32_t EntityId = 0;
  C4State State{};
  int32_t PlayerId = 0, RelativeTime = 0;
  RECORD(C4Msg, GameMessageData, EntityId, State, PlayerId, RelativeTime)
};

// ---- ball mode

struct FieldSpot : MySerializable {
  Vector3 Pos;
  float score = 0, SizeX = 0, SizeZ = 0;
  int32_t Faction = 0;
  RECORD(FieldSpot, MySerializable, Gap, Pos, score, SizeX, SizeZ, Faction)
};
struct BallRollMsg : GameMessageData {
  int32_t Id = 0;
  Vector3 Dir;
  float Length = 0;
  int32_t RelativeStartTime = 0;
  Vector3 StartPos;
  RECORD(BallRollMsg, GameMessageData, Id, Dir, Length, RelativeStartTime, StartPos)
};
struct FootballSpotMsg : GameMessageData {
  List<Ref<FieldSpot>> SpotList = Empty;
  List<Vector3> GatePointList = Empty;
  RECORD(FootballSpotMsg, GameMessageData, Gap, SpotList, GatePointList)
};

// ---- battle royale

struct ChijiStepMsg : GameMessageData {
  int32_t Step = 0, RelativeStepTime = 0;
  Vector3 Center, PreCenter;
  RECORD(ChijiStepMsg, GameMessageData, Step, RelativeStepTime, Center, PreCenter)
};

// ---- monster defence

struct MonsterSpawnRequest : GameRequestData {
  int32_t EntityId = 0;
  RECORD(MonsterSpawnRequest, GameRequestData, EntityId)
};
struct MonsterDefenceBatchMsg : GameMessageData {
  int32_t BatchIndex = 0;
  RECORD(MonsterDefenceBatchMsg, GameMessageData, BatchIndex)
};
struct MonsterDefenceBatchEndMsg : GameMessageData {
  int32_t BatchIndex = 0;
  RECORD(MonsterDefenceBatchEndMsg, GameMessageData, BatchIndex)
};
struct MonsterKillDataUpdateMsg : GameMessageData {
  Ref<MonsterKillData> Data;
  RECORD(MonsterKillDataUpdateMsg, GameMessageData, Data)
};
struct MonsterKillDataAddMsg : GameMessageData {
  Ref<MonsterKillData> Data;
  RECORD(MonsterKillDataAddMsg, GameMessageData, Data)
};
struct MonsterKillDataRemoveMsg : GameMessageData {
  int32_t Id = 0;
  RECORD(MonsterKillDataRemoveMsg, GameMessageData, Id)
};

// ---- mine mode

struct GamePlayerMineDataAddMsg : GameMessageData {
  Ref<GamePlayerMineData> MineData;
  RECORD(GamePlayerMineDataAddMsg, GameMessageData, MineData)
};
struct GamePlayerMineDataRemoveMsg : GameMessageData {
  int32_t PlayerId = 0;
  RECORD(GamePlayerMineDataRemoveMsg, GameMessageData, PlayerId)
};
struct GamePlayerMineDataUpdateMsg : GameMessageData {
  List<Ref<GamePlayerMineData>> MineDataList = Empty;
  RECORD(GamePlayerMineDataUpdateMsg, GameMessageData, MineDataList)
};
struct TeamMineCompleteUpdateMsg : GameMessageData {
  int32_t FactionID = 0;
  RECORD(TeamMineCompleteUpdateMsg, GameMessageData, FactionID)
};

// ---- novice training

struct PlayerReEnterTrainingNoviceMsg : MessageData {
  int32_t ClassId = 0;
  RECORD(PlayerReEnterTrainingNoviceMsg, MessageData, ClassId)
};
struct GameNoviceShowExitTipMsg : GameMessageData {
  int32_t KillCount = 0;
  RECORD(GameNoviceShowExitTipMsg, GameMessageData, KillCount)
};

// ---- star mode

struct CharacterStarDataAddMsg : GameMessageData {
  Ref<GamePlayerStarData> CharacterStarData;
  RECORD(CharacterStarDataAddMsg, GameMessageData, CharacterStarData)
};
struct CharacterStarDataRemoveMsg : GameMessageData {
  int32_t PlayerId = 0;
  RECORD(CharacterStarDataRemoveMsg, GameMessageData, PlayerId)
};
struct CharacterStarDataUpdateMsg : GameMessageData {
  List<Ref<GamePlayerStarData>> CharacterStarDataList = Empty;
  RECORD(CharacterStarDataUpdateMsg, GameMessageData, CharacterStarDataList)
};
struct CharacterStarCompleteUpdateMsg : GameMessageData {
  int32_t CharacterId = 0;
  RECORD(CharacterStarCompleteUpdateMsg, GameMessageData, CharacterId)
};

// ---- boss challenges

struct BossChallengeTopData : MySerializable {
  int32_t BossId = 0, GameClassId = 0;
  List<int32_t> TeamMembers;
  int64_t GameStartTime = 0, GameEndTime = 0;
  RECORD(BossChallengeTopData, MySerializable, BossId, GameClassId, TeamMembers, GameStartTime, GameEndTime)
};
struct PlayerCostGameTicketRequest : PlayerRequestData {
  int32_t CostId = 0, CostCount = 0;
  RECORD(PlayerCostGameTicketRequest, PlayerRequestData, CostId, CostCount)
};
struct PlayerBossChallengedRequest : PlayerRequestData {
  Ref<BossChallengeData> Data;
  RECORD(PlayerBossChallengedRequest, PlayerRequestData, Data)
};
struct BossChallengedRequest : RequestData {
  Ref<BossChallengeData> Data;
  RECORD(BossChallengedRequest, RequestData, Data)
};
struct PlayerBossChallengeDataAddMsg : MessageData {
  List<Ref<BossChallengeData>> DataList = Empty;
  RECORD(PlayerBossChallengeDataAddMsg, MessageData, DataList)
};

// ---- roll rewards

struct RollRewardData : MySerializable {
  RollRewardType Type{};
  int32_t Id = 0;
  Set<int32_t> PlayerList;
  Map<int32_t, int32_t> RewardDict = Empty;
  RECORD(RollRewardData, MySerializable, Type, Id, PlayerList, RewardDict)
};
struct RollRewardResult : MySerializable {
  int32_t PlayerId = 0, Roll = 0;
  bool ShouldReroll = false;
  int64_t RollEndTime = 0, RollStartTime = 0;
  RECORD(RollRewardResult, MySerializable, PlayerId, Roll, ShouldReroll, RollEndTime, RollStartTime)
};
struct PlayerRollRewardResultRequest : PlayerRequestData {
  List<Ref<RollRewardResult>> Results = Empty;
  Map<int32_t, int32_t> RewardDict;
  int32_t WinPlayerId = 0;
  RollRewardType RollType{};
  RECORD(PlayerRollRewardResultRequest, PlayerRequestData, Results, RewardDict, WinPlayerId, RollType)
};
struct PlayerRollRewardResultMsg : MessageData {
  List<Ref<RollRewardResult>> Results = Empty;
  List<Ref<ChestRewardData>> RewardList;
  int32_t WinPlayer = 0;
  RECORD(PlayerRollRewardResultMsg, MessageData, Results, RewardList, WinPlayer)
};
struct PlayerRollRewardRequest : PlayerRequestData {
  RollRewardType RollType{};
  int32_t Id = 0;
  RECORD(PlayerRollRewardRequest, PlayerRequestData, RollType, Id)
};
struct GameBossChallengeCompleteData : GameCompleteData {
  int32_t BossId = 0;
  Ref<RollRewardData> RollData;
  bool Win = false;
  float Time = 0;
  RECORD(GameBossChallengeCompleteData, GameCompleteData, Gap, BossId, RollData, Win, Time)
};

// ---- parts of a player

struct BossChallengeData : MySerializable {
  int32_t GameClassId = 0;
  ::BossGameType BossGameType{};
  int32_t BossId = 0;
  int64_t StartTime = 0, EndTime = 0;
  List<int32_t> TeamMembers;
  int32_t BossPlayer = 0;
  bool ChallengerWin = false;
  RECORD(BossChallengeData, MySerializable, GameClassId, BossGameType, BossId, StartTime, EndTime, TeamMembers,
         BossPlayer, ChallengerWin)
};

// ---- parameters of owned collections

struct CollectionParam : MySerializable {
  virtual CollectionParamType GetParamType() const { return CollectionParamType::CollectionParam; }
  RECORD_BASE(CollectionParam, MySerializable)
};

// ---- rewards

struct ChestRewardData : MySerializable {
  int32_t Index = 0, Id = 0, Amount = 0;
  Map<CollectionParamType, Ref<CollectionParam>> ParamDict;
  int32_t Agiotage = 0;
  PlayerItemType ItemType{};
  bool OnlyParamChange = false;
  int32_t ExprieDayDelta = 0;
  RECORD(ChestRewardData, MySerializable, Index, Id, Amount, ParamDict, Agiotage, ItemType, OnlyParamChange,
         ExprieDayDelta)
};
