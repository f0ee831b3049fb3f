#pragma once
// Messages of the match that carry plain values: what the client asks of the game server, and what that tells back.
// Those with entities or actions of their own have them from character_actions.h and its like. CharacterId, SourceId,
// EntityId and the like are ids of entities, ClassId those of their kinds.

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
  ::GameType GameType{};  // mode of the ended match
  int32_t GameId = 0;
  RECORD_BASE(GameCompleteData, MySerializable, GameType, GameId)
};
struct GameDataAddMsg : GameMessageData {
  Ref<GamePlayerData> CharacterGameData;  // a player's statistics
  RECORD(GameDataAddMsg, GameMessageData, CharacterGameData)
};
struct GameDataRemoveMsg : GameMessageData {
  int32_t PlayerId = 0;  // player whose statistics go
  RECORD(GameDataRemoveMsg, GameMessageData, PlayerId)
};
struct GameDataUpdateMsg : GameMessageData {
  List<Ref<GamePlayerData>> CharacterGameDataList = Empty;  // statistics of several players
  RECORD(GameDataUpdateMsg, GameMessageData, CharacterGameDataList)
};
struct GameCompleteMsg : GameMessageData {
  int32_t WinFaction = 0;
  List<int32_t> Mvp = Empty;  // player ids of the best players
  RECORD(GameCompleteMsg, GameMessageData, WinFaction, Mvp)
};
struct GameDestroyMsg : GameMessageData {
  int32_t GameHandle = 0;  // handle of the destroyed match; the handler does not read it
  RECORD(GameDestroyMsg, GameMessageData, GameHandle)
};
struct GameKickOutMsg : GameMessageData {
  int32_t GameId = 0;  // the match the player is put out of
  RECORD(GameKickOutMsg, GameMessageData, GameId)
};
struct GameStartMsg : GameMessageData {
  int32_t Handle = 0;    // the game server's handle for this session's match requests
  Ref<Game> TargetGame;  // the match
  bool IsObserve = false;
  int32_t Faction = 0;
  int64_t Time = 0;  // server time in ms when the push was sent
  RECORD(GameStartMsg, GameMessageData, Handle, TargetGame, IsObserve, Faction, Time)
};
struct GameStartTeamRequest : GameRequestData {
  Ref<::Team> Team;      // a team's record
  int32_t Faction = -1;  // faction for that team; -1 when none is set
  RECORD(GameStartTeamRequest, GameRequestData, Team, Faction)
};
struct GameTimeRequest : GameRequestData {
  RECORD(GameTimeRequest, GameRequestData)
};
struct SpeekMsg : GameMessageData {
  int32_t CharacterId = 0;  // the speaking character
  Text Msg;                 // text of the speech bubble
  RECORD(SpeekMsg, GameMessageData, CharacterId, Msg)
};
struct DebugTagMsg : GameMessageData {
  int32_t CharacterId = 0;
  Text Tag;  // tag of the debug text
  Text Msg;  // debug text
  RECORD(DebugTagMsg, GameMessageData, CharacterId, Tag, Msg)
};
struct EmotionMsg : GameMessageData {
  int32_t CharacterId = 0;
  int32_t EmotionId = 0;  // emotion shown
  RECORD(EmotionMsg, GameMessageData, CharacterId, EmotionId)
};
struct EmotionRequest : GameRequestData {
  int32_t EmotionId = 0;  // emotion chosen
  RECORD(EmotionRequest, GameRequestData, EmotionId)
};
struct DebugSpeedRequest : GameRequestData {
  int32_t Speed = 0;  // speed value to set
  RECORD(DebugSpeedRequest, GameRequestData, Speed)
};
struct ResetMatchMsg : GameMessageData {
  List<int32_t> CharacterList;  // entity ids of the characters to reset
  List<Vector3> PosList;
  List<Quaternion> RotList;
  RECORD(ResetMatchMsg, GameMessageData, CharacterList, PosList, RotList)
};
struct GameConnectRequest : GameRequestData {
  int32_t PlayerId = 0;
  int32_t Conn = 0;  // the player's connection
  RECORD(GameConnectRequest, GameRequestData, PlayerId, Conn)
};
struct PlayerListMsg : GameMessageData {
  List<Ref<GamePlayerInfo>> PlayerList;  // players joining the match
  RECORD(PlayerListMsg, GameMessageData, PlayerList)
};
struct GameMatchEndMsg : GameMessageData {
  int32_t Winner = 0;  // winning faction of the team match
  RECORD(GameMatchEndMsg, GameMessageData, Winner)
};
struct VoiceMsgRequest : GameRequestData {
  VoiceMsgType MsgType{};  // the quick message chosen
  RECORD(VoiceMsgRequest, GameRequestData, MsgType)
};
struct GameVoiceMsg : GameMessageData {
  int32_t CharacterId = 0;  // the speaking character
  VoiceMsgType MsgType{};   // the quick message
  RECORD(GameVoiceMsg, GameMessageData, CharacterId, MsgType)
};
struct DebugGameScoreRequest : GameRequestData {
  int32_t MeScore = 0;     // score to set for the player
  int32_t OurScore = 0;    // score to set for the player's faction
  int32_t EnemyScore = 0;  // score to set for the other faction
  int32_t Rank = 0;        // rank to set
  RECORD(DebugGameScoreRequest, GameRequestData, MeScore, OurScore, EnemyScore, Rank)
};
struct GameExitAfterGameEndRequest : RequestData {
  int32_t GameId = 0;    // the ended match
  int32_t PlayerId = 0;  // the player leaving it
  RECORD(GameExitAfterGameEndRequest, RequestData, GameId, PlayerId)
};
struct BehaviourRecordMsg : GameMessageData {
  int32_t PlayerId = 0;               // player whose activity is reported
  RecordPlayerBehaviour Behaviour{};  // the activity
  RECORD(BehaviourRecordMsg, GameMessageData, PlayerId, Behaviour)
};

// ---- scores and progress

struct FactionScoreUpdateMsg : GameMessageData {
  int32_t Faction = 0;  // the side whose score changed
  int32_t Score = 0;    // its new score (a total, not a difference)
  RECORD(FactionScoreUpdateMsg, GameMessageData, Faction, Score)
};
struct KillContributeMsg : GameMessageData {
  int32_t PlayerId = 0;   // the player whose character was killed
  float Hp = 0;           // the share of the victim's health that the receiving player took, as a fraction (1 = all)
  bool IsKiller = false;  // the receiving player made the kill (otherwise he only helped)
  bool Revenge = false;   // the receiving player was last felled by this victim
  bool KillBig = false;   // the victim had reached a high level
  int32_t KillCount = 0;  // how many the receiving player has felled since he last fell himself
  RECORD(KillContributeMsg, GameMessageData, PlayerId, Hp, IsKiller, Revenge, KillBig, KillCount)
};
struct SetExpMsg : GameMessageData {
  int32_t CharacterId = 0;
  int32_t Exp = 0;  // its new experience (a total)
  RECORD(SetExpMsg, GameMessageData, CharacterId, Exp)
};
struct SetMoneyMsg : GameMessageData {
  int32_t Money = 0;     // the character's new in-match money (a total)
  int32_t EntityId = 0;  // the character
  RECORD(SetMoneyMsg, GameMessageData, Money, EntityId)
};
struct KillDataMsg : GameMessageData {
  int32_t KillerId = 0;        // killer's player id
  int32_t DeadId = 0;          // victim's player id
  int32_t NoDieKillCount = 0;  // the killer's kills since his last death
  int32_t ComboKillCount = 0;  // the killer's kills in one combo; 0 when the kill is not part of one
  RECORD(KillDataMsg, GameMessageData, KillerId, DeadId, NoDieKillCount, ComboKillCount)
};

// ---- results

struct PlayerGameEndRequest : PlayerRequestData {
  int32_t GameId = 0;
  int32_t GameClassId = 0;   // class id of the match's settings
  bool RankingGame = false;  // the match counted for the ladder
  bool IsPrivate = false;    // the match was a private one
  bool FinishKaiHei = false;
  List<int32_t> Players = Empty;  // ids of the match's players
  List<int32_t> Robots = Empty;   // ids of the match's robots
  RECORD(PlayerGameEndRequest, PlayerRequestData, GameId, GameClassId, RankingGame, IsPrivate, FinishKaiHei, Players,
         Robots)
};
struct PlayerCompleteGameRequest : PlayerRequestData {
  Map<int32_t, int32_t> AwardDict = Empty;  // awards of the player
  Map<::KeyReason, int32_t> KeyReason;      // reward amounts by reason
  int32_t GameClassId = 0;                  // class id of the match's settings
  int32_t GameId = 0;
  ::GameListType GameListType{};    // the kind of game list the match came from
  ::GameStyle GameStyle{};          // the player's style in the match
  ::GameStyleRate GameStyleRate{};  // the rating of that style
  int32_t WinFaction = 0;
  bool Win = false;                                         // the player won
  List<int32_t> Mvp = Empty;                                // player ids of the match's best players
  int32_t Ranking = 0;                                      // the player's placing
  int16_t GameScore = 0;                                    // the player's match score
  List<Ref<GamePlayerData>> CharacterGameDataList = Empty;  // final statistics of the players
  bool FinishKaiHei = false;
  List<int32_t> Players = Empty;  // ids of the match's players
  List<int32_t> Robots = Empty;   // ids of the match's robots
  bool End = false, GameEnd = false;
  Ref<MySerializable> OtherData;  // the mode's own result data
  bool FinishZudui = false;
  Map<Text, Text> ExtraParam = Empty;  // further parameters
  bool FinishValentinesDay = false;
  Map<int32_t, int32_t> PlayerEndBatchDict = Empty;  // player id to the batch in which the player's match ended
  int32_t CharacterId = 0;                           // the player's character
  int32_t ExperienceCardId = 0;                      // the experience card used with it
  Text Fingerprint;                                  // the match's fingerprint
  RECORD(PlayerCompleteGameRequest, PlayerRequestData, AwardDict, KeyReason, GameClassId, GameId, GameListType,
         GameStyle, GameStyleRate, WinFaction, Win, Mvp, Ranking, GameScore, CharacterGameDataList, FinishKaiHei,
         Players, Robots, End, GameEnd, OtherData, FinishZudui, ExtraParam, FinishValentinesDay, PlayerEndBatchDict,
         CharacterId, ExperienceCardId, Fingerprint)
};
struct PlayerGameCompleteMsg : MessageData {
  int32_t WinFaction = 0;
  bool Win = false;                                         // the receiving player won
  List<Ref<ChestRewardData>> RewardList = Empty;            // what the receiving player gets for the match
  Map<::KeyReason, int32_t> KeyReason = Empty;              // reward amounts by reason
  List<int32_t> Mvp = Empty;                                // player ids of the best players
  int32_t Rank = 0;                                         // the receiving player's placing
  int16_t GameScore = 0;                                    // the receiving player's match score
  List<Ref<GamePlayerData>> CharacterGameDataList = Empty;  // final statistics of the players
  Ref<MySerializable> OtherData;                     // the mode's own result data, handed to the mode's result records
  Map<int32_t, int32_t> PlayerEndBatchDict = Empty;  // player id to end batch
  Text Fingerprint;                                  // the match's fingerprint, kept for saving the match's record
  RECORD(PlayerGameCompleteMsg, MessageData, WinFaction, Win, RewardList, KeyReason, Mvp, Rank, GameScore,
         CharacterGameDataList, OtherData, PlayerEndBatchDict, Fingerprint)
};
struct PlayerGameEndMsg : MessageData {
  List<Ref<ChestRewardData>> PunishList = Empty;  // the player's penalties, as entries applied to the player's record
  int32_t GameId = 0;
  RECORD(PlayerGameEndMsg, MessageData, PunishList, GameId)
};

// ---- movement

struct MoveRequest : GameRequestData {
  Vector3 StartPos;  // the character's position when this move starts
  // In GAME_MOVE: the unit movement direction in the ground plane multiplied by 10000 (float components between
  // -10000 and 10000); the zero vector for a slide.
  Vector3 Dir;
  int32_t Acc = 0;     // the character's Acceleration property, fixed point x10000, units per second squared
  float StartSpd = 0;  // speed along Dir when the move starts, units per second
  int32_t Dec = 0;     // the character's Deceleration property, fixed point x10000, units per second squared
  float NSpd = 0;      // speed of the sideways remainder when the move starts, units per second (never negative)
  Vector3 NDir;        // unit direction of that remainder; zero when there is none
  RECORD(MoveRequest, GameRequestData, StartPos, Dir, Acc, StartSpd, Dec, NSpd, NDir)
};
struct TurnRequest : GameRequestData {
  Vector3 Dir;           // unit facing direction asked for, in the ground plane, not scaled
  Quaternion SourceRot;  // the character's rotation just before the turn began
  RECORD(TurnRequest, GameRequestData, Dir, SourceRot)
};
struct StopRequest : GameRequestData {
  Vector3 Pos;  // the character's position at the stop
  // Deceleration of the slide that follows the stop: the character's Deceleration property, fixed point x10000.
  int32_t Dec = 0;
  Vector3 NVec;  // character's velocity at the stop, units per second
  RECORD(StopRequest, GameRequestData, Pos, Dec, NVec)
};
struct FallRequest : GameRequestData {
  int32_t ThrowCharacterID = 0;  // the thrower
  Vector3 StartPos;              // start of the fall; the client leaves it zero
  RECORD(FallRequest, GameRequestData, ThrowCharacterID, StartPos)
};
struct FallEndRequest : GameRequestData {
  Vector3 EndPos;            // the main character's position when the fall ends
  int32_t ActionCookie = 0;  // cookie of the main character's running Fall action
  RECORD(FallEndRequest, GameRequestData, EndPos, ActionCookie)
};
struct AimRequest : GameRequestData {
  // The aim point: kept inside the aim ring around AimCenter, with y set to the match's ground height.
  Vector3 TargetPos;
  int32_t SkillId = 0;  // the running skill
  Vector3 AimCenter;    // centre of the aim ring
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
  Vector3 Pos;        // press: the character's position; release: the weapon's aim start point
  Quaternion Rot;     // rotation looking from Pos to TargetPos
  Vector3 TargetPos;  // the weapon's aim point
  RECORD(AimAttackBtnRequest, GameRequestData, Pos, Rot, TargetPos)
};
struct AttackBtnRequest : GameRequestData {
  Vector3 Pos;            // the controlled character's position at the button event
  Quaternion Rot;         // the facing the press is cast in
  bool Drag = false;      // release only: the button was dragged before release
  bool Canceled = false;  // release only: the button reports the press as cancelled
  Vector3 InputPos;       // attack button only: the touch's screen position (x, y; z = 0)
  RECORD(AttackBtnRequest, GameRequestData, Pos, Rot, Drag, Canceled, InputPos)
};
struct AttackBtnAimRequest : GameRequestData {
  Vector3 Pos;               // the controlled character's position
  Vector3 TargetPos;         // the aim point of the aimed skill
  bool Canceled = false;     // the button reports the press as cancelled
  bool IsDrag = false;       // the button was dragged
  bool IsLongPress = false;  // the button was held as a long press
  RECORD(AttackBtnAimRequest, GameRequestData, Pos, TargetPos, Canceled, IsDrag, IsLongPress)
};
struct WeaponBtnRequest : GameRequestData {
  Vector3 Pos;
  Quaternion Rot;
  int32_t Index = 0;          // index of a weapon button
  bool Drag = false;          // the button was dragged
  bool Canceled = false;      // the press was cancelled
  bool HasTargetPos = false;  // TargetPos is set
  Vector3 TargetPos;          // an aim point
  RECORD(WeaponBtnRequest, GameRequestData, Pos, Rot, Index, Drag, Canceled, HasTargetPos, TargetPos)
};
struct SkillBtnRequest : GameRequestData {
  Vector3 Pos;             // the controlled character's position
  Quaternion Rot;          // the facing the skill is cast in
  uint8_t SkillIndex = 0;  // index of the skill slot pressed
  bool Drag = false;       // release only: the button was dragged
  bool Canceled = false;   // release only: the button reports the press as cancelled
  RECORD(SkillBtnRequest, GameRequestData, Pos, Rot, SkillIndex, Drag, Canceled)
};
struct SkillBtnAimRequest : GameRequestData {
  Vector3 Pos;  // the controlled character's position
  // Rotation looking from Pos to TargetPos (the character's rotation when closer than 0.00001 in squared distance).
  Quaternion Rot;
  Vector3 TargetPos;       // the aim point
  uint8_t SkillIndex = 0;  // index of the skill slot
  bool IsDrag = false;     // the button was dragged
  bool Cancel = false;     // the button reports the press as cancelled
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
  Vector3 TargetPos;       // the control's aim point while a button aims; otherwise the controlled character's position
  Quaternion TargetRot;
  RECORD(SkillIndicateRequest, GameRequestData, SkillId, IndicateId, TargetPos, TargetRot)
};

// ---- actions and characters

struct ActionChangeTypeRequest : GameRequestData {
  int32_t CharacterId = 0;
  int32_t ActionCookie = 0;   // cookie of one of its actions
  MyActionType ActionType{};  // the action type to change to
  RECORD(ActionChangeTypeRequest, GameRequestData, CharacterId, ActionCookie, ActionType)
};
struct ActionEndRequest : GameRequestData {
  int32_t EntityId = 0;      // entity whose action ends: the main character's entity id
  int32_t ActionCookie = 0;  // cookie of the action to end (the skill's action)
  bool IsBreak = false;      // the action is broken off rather than finished
  bool NotifyClient = false;
  RECORD(ActionEndRequest, GameRequestData, EntityId, ActionCookie, IsBreak, NotifyClient)
};
struct ActionEndResponse : GameResponseData {
  int32_t ActionCookie = 0;  // cookie of the action that the requesting client ends, as broken, on its main character
  RECORD(ActionEndResponse, GameResponseData, ActionCookie)
};
struct ActionListRequest : GameRequestData {
  bool Batch = false;
  List<int32_t> EntityIdList = Empty;
  List<Ref<ActionEntity>> ActionList = Empty;  // action records
  RECORD(ActionListRequest, GameRequestData, Batch, EntityIdList, ActionList)
};
struct ActionListResponse : GameResponseData {
  List<int32_t> EntityIdList = Empty;
  List<Ref<ActionEntity>> ActionList = Empty;  // action records
  RECORD(ActionListResponse, GameResponseData, EntityIdList, ActionList)
};
struct ActionRequest : GameRequestData {
  int32_t EntityId = 0;      // entity the action is for
  Ref<ActionEntity> Action;  // the action record
  RECORD(ActionRequest, GameRequestData, EntityId, Action)
};
struct ActionResponse : GameResponseData {
  Ref<ActionEntity> Action;  // the action the requesting client runs at once on its main character
  RECORD(ActionResponse, GameResponseData, Action)
};
struct CatchCharacterRequest : GameRequestData {
  int32_t CharacterId = 0;  // the character to catch
  RECORD(CatchCharacterRequest, GameRequestData, CharacterId)
};
struct CatchCharacterResponse : GameResponseData {
  Ref<CatchCharacterActionEntity> CatchAction;  // the catch action, run on the requesting client's main character
  Ref<CatchedActionEntity> CatchedAction;       // the caught action, run on the caught character
  RECORD(CatchCharacterResponse, GameResponseData, CatchAction, CatchedAction)
};
struct CharacterActionResponse : GameResponseData {
  int32_t CharacterId = 0;
  Ref<ActionEntity> Action;  // an action record of that character
  RECORD(CharacterActionResponse, GameResponseData, CharacterId, Action)
};
struct CharacterRequest : GameRequestData {
  int32_t CharacterID = 0;
  int32_t SkillIndex = 0;  // index in that character's skill list
  RECORD(CharacterRequest, GameRequestData, CharacterID, SkillIndex)
};
struct DestroyEntityRequest : GameRequestData {
  int32_t EntityId = 0;    // of the thing that the lesson takes away
  bool Immediate = false;  // it goes at once, without vanishing slowly
  RECORD(DestroyEntityRequest, GameRequestData, EntityId, Immediate)
};
struct DamageRequest : GameRequestData {
  ::HitType HitType{};
  int32_t TargetId = 0;  // target entity id
  ::DamageType DamageType{};
  int32_t DamageValue = 0;  // amount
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
  bool Enable = false;  // collider on (true) or off (false)
  RECORD(EnableColliderRequest, GameRequestData, EntityId, Enable)
};
struct ExtraAnimationRequest : GameRequestData {
  int32_t ActionId = 0;     // that of ExtraAnimationManager
  int32_t AnimationId = 0;  // id of the chosen extra animation (the emote item's id)
  RECORD(ExtraAnimationRequest, GameRequestData, ActionId, AnimationId)
};
struct DriveAiRequest : GameRequestData {
  AiStrategyType Type{};       // the strategy to drive the character with
  int32_t CharacterId = 0;     // the character to drive
  int32_t FollowEntityId = 0;  // entity id to follow; -1 for none
  bool LookFollower = false;   // look at the followed entity
  Vector3 Offset;              // offset from the followed entity
  Vector3 TargetPos;           // target position; zero without a target
  Quaternion TargetRot;        // target rotation; identity without a target
  bool ShouldRotate = false, FixedRot = false;
  float SpeedScale = 0;  // speed factor
  bool Freedom = false;
  RECORD(DriveAiRequest, GameRequestData, Type, CharacterId, FollowEntityId, LookFollower, Offset, TargetPos, TargetRot,
         ShouldRotate, FixedRot, SpeedScale, Freedom)
};
struct GuideSpawnEntityRequest : GameRequestData {
  int32_t SourceId = 0;       // the character who gets it into his hands, with Arm
  int32_t EntityClassId = 0;  // class id of the entity to spawn
  Vector3 Pos;                // where it appears
  Quaternion Rot;
  bool Drop = false;  // it comes with a hop, as what somebody has dropped
  bool Arm = false;   // a character gets it into his hands
  RECORD(GuideSpawnEntityRequest, GameRequestData, SourceId, EntityClassId, Pos, Rot, Drop, Arm)
};
struct DestroySkillRequest : GameRequestData {
  int32_t SkillId = 0;
  bool Immediate = false, BreakAction = false;
  RECORD(DestroySkillRequest, GameRequestData, SkillId, Immediate, BreakAction)
};

// ---- entities, mini-map and positions

struct EntityDisappearMsg : GameMessageData {
  int32_t EntityId = 0;    // the entity that leaves the match
  bool Immediate = false;  // true: its client object is removed at once
  RECORD(EntityDisappearMsg, GameMessageData, EntityId, Immediate)
};
struct EntityAppearMsg : GameMessageData {
  Ref<GameEntity> Entity;  // the whole new entity in its own wire form; its Id must not be in the match yet
  RECORD(EntityAppearMsg, GameMessageData, Entity)
};
struct EntityListAppearMsg : GameMessageData {
  List<Ref<GameEntity>> EntityList = Empty;  // the new entities, each in its own wire form
  RECORD(EntityListAppearMsg, GameMessageData, EntityList)
};
struct FixPosMsg : GameMessageData {
  int32_t EntityId = 0;  // the entity whose client object is moved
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
  Ref<CharacterEntity> Character;  // a character entity in the character's wire form
  RECORD(MainCharacterAppearMsg, GameMessageData, Character)
};
struct PosDictMsg : GameMessageData {
  Map<int32_t, Vector3> PosDict;     // entity id to position on the server
  Map<int32_t, Quaternion> RotDict;  // entity id to rotation on the server
  RECORD(PosDictMsg, GameMessageData, PosDict, RotDict)
};
struct PatrolSkillEntityMoveMsg : GameMessageData {
  int32_t EntityId = 0;           // the patrol skill
  int32_t RelativeStartTime = 0;  // match time of the (re)start, in ms relative to the match's time base
  float StartTrackTime = 0;       // position on the track at that time, in seconds of track time
  bool StartForward = false;      // true: it moves forward along the track from there; false: backward
  bool Rush = false;              // true: it moves at its configured rush speed and shows its rush effect
  RECORD(PatrolSkillEntityMoveMsg, GameMessageData, EntityId, RelativeStartTime, StartTrackTime, StartForward, Rush)
};
struct PatrolSkillEntityStopMsg : GameMessageData {
  int32_t EntityId = 0;  // the patrol skill
  RECORD(PatrolSkillEntityStopMsg, GameMessageData, EntityId)
};
struct PatrolSkillEntityDieMsg : GameMessageData {
  int32_t EntityId = 0;
  RECORD(PatrolSkillEntityDieMsg, GameMessageData, EntityId)
};
struct EntityListDisappearMsg : GameMessageData {
  bool Immediate = false;
  List<int32_t> IdList = Empty;  // ids of the entities that leave the match, handled in list order
  RECORD(EntityListDisappearMsg, GameMessageData, Immediate, IdList)
};
struct SweepRobotRestartMoveMsg : GameMessageData {
  int32_t Id = 0;                 // the sweep robot
  int32_t RelativeStartTime = 0;  // match time of the restart, ms relative to the match's time base
  float StartAnimTime = 0;        // track time at the restart, in seconds
  float Speed = 0;                // track seconds run per second from then on
  RECORD(SweepRobotRestartMoveMsg, GameMessageData, Id, RelativeStartTime, StartAnimTime, Speed)
};
struct EntitySpawnPrepareMsg : GameMessageData {
  int32_t SpawnEntityId = 0;  // id of a weapon spawner that starts waiting for its next spawn
  RECORD(EntitySpawnPrepareMsg, GameMessageData, SpawnEntityId)
};
struct EntityListMsg : GameMessageData {
  List<Ref<GameEntity>> EntityList;
  RECORD(EntityListMsg, GameMessageData, EntityList)
};
struct MiniMapAppearMsg : GameMessageData {
  int32_t ClassId = 0;  // entity class id of the marked thing
  int32_t Id = 0;       // id of the marker; an entity id
  Vector3 Pos;          // world position of the marker
  RECORD(MiniMapAppearMsg, GameMessageData, ClassId, Id, Pos)
};
struct MiniMapMoveMsg : GameMessageData {
  int32_t Id = 0;  // id of an existing marker
  Vector3 Pos;     // its new world position
  RECORD(MiniMapMoveMsg, GameMessageData, Id, Pos)
};
struct MiniMapListAppearMsg : GameMessageData {
  List<int32_t> ClassId = Empty;  // class id of marker i
  List<int32_t> Id = Empty;       // id of marker i
  List<Vector3> Pos = Empty;      // world position of marker i
  RECORD(MiniMapListAppearMsg, GameMessageData, ClassId, Id, Pos)
};
struct MiniMapListMoveMsg : GameMessageData {
  List<int32_t> Id = Empty;   // id of marker i
  List<Vector3> Pos = Empty;  // new world position of marker i
  RECORD(MiniMapListMoveMsg, GameMessageData, Id, Pos)
};

// ---- actions and skills

struct ActionEndMsg : GameMessageData {
  int32_t EntityId = 0;        // the object that runs the action
  Ref<ActionEndInfo> EndInfo;  // how the action ended; its Cookie names the running action
  bool Isbreak = false;        // true: the action is broken off; false: it ends normally (passed to the action's end)
  RECORD(ActionEndMsg, GameMessageData, EntityId, EndInfo, Isbreak)
};
struct ActionEndListMsg : GameMessageData {
  List<Ref<ActionEndInfo>> EndInfoList = Empty;  // one end record per action to end, handled in list order
  int32_t EntityId = 0;                          // the object that runs them
  RECORD(ActionEndListMsg, GameMessageData, EndInfoList, EntityId)
};
struct ActionListMsg : GameMessageData {
  List<int32_t> EntityIdList = Empty;          // entity id of the object of action i
  List<Ref<ActionEntity>> ActionList = Empty;  // action i
  RECORD(ActionListMsg, GameMessageData, EntityIdList, ActionList)
};
struct ActionMsg : GameMessageData {
  int32_t EntityId = 0;      // the object that runs the action
  Ref<ActionEntity> Action;  // the running action's record, in its own wire form
  RECORD(ActionMsg, GameMessageData, EntityId, Action)
};
struct SkillReadyMsg : GameMessageData {
  int32_t EntityId = 0;  // the character
  RECORD(SkillReadyMsg, GameMessageData, EntityId)
};
struct ActionBtnMsg : GameMessageData {
  Text BtnText;  // text key of the button's label; the client shows the localised text of this key
  // Path of the button's template below "Bundles/Prefabs/".
  Text BtnPrefab = "NewUI/Game/DefaultActionBtn";
  RECORD(ActionBtnMsg, GameMessageData, BtnText, BtnPrefab)
};
struct ExtraAnimationMsg : GameMessageData {
  int32_t CharacterId = 0;
  // Id of an extra animation that the character's model plays (the animation's name is looked up by this id).
  int32_t AnimationId = 0;
  RECORD(ExtraAnimationMsg, GameMessageData, CharacterId, AnimationId)
};
struct AimMsg : GameMessageData {
  int32_t SkillId = 0;  // skill entity id of the skill being aimed
  Vector3 TargetPos;    // the aimed position, in the world
  RECORD(AimMsg, GameMessageData, SkillId, TargetPos)
};
struct PassiveBuffMsg : GameMessageData {
  int32_t CharacterId = 0;
  int32_t Hp = 0;     // hp to add (may be negative)
  int32_t Exp = 0;    // experience to add
  int32_t Money = 0;  // match money to add
  int32_t Level = 0;  // levels to add
  int32_t Anger = 0;  // anger to add
  int32_t Bullet = 0;
  bool HpToExp = true;  // whether hp above the maximum turns into experience when Hp is added
  // Property values, each added to the value of the same property in the character's passive property layer.
  Map<PropType, int32_t> Props;
  bool UseGlobalEffect = true;  // true: play the common buff-pickup effect on the character
  int32_t EffectTrigger = 0;    // id of an effect trigger to play on the character; 0 or less: none
  ::ChangeHpType ChangeHpType{};
  RECORD(PassiveBuffMsg, GameMessageData, CharacterId, Hp, Exp, Money, Level, Anger, Bullet, HpToExp, Props,
         UseGlobalEffect, EffectTrigger, ChangeHpType)
};
struct AimUpMsg : GameMessageData {
  int32_t SkillId = 0;
  RECORD(AimUpMsg, GameMessageData, SkillId)
};
struct ClientSkillTriggerMsg : GameMessageData {
  int32_t SkillId = 0;
  int32_t TriggerIndex = 0;     // key under which the skill remembers the started trigger; the same key ends it later
  int32_t ClientTriggerId = 0;  // id of the effect trigger to start
  bool HasPos = false;          // true: the skill's object is first moved to SkillPos and turned to SkillRot
  Vector3 SkillPos;             // new world position of the skill's object (used when HasPos)
  Quaternion SkillRot;          // new rotation of the skill's object (used when HasPos)
  bool CustomPos = false;       // true: the trigger gets the parameters "pos" = TriggerPos and "rot" = TriggerRot
  Vector3 TriggerPos;           // position parameter of the trigger (used when CustomPos)
  Quaternion TriggerRot;        // rotation parameter of the trigger (used when CustomPos)
  RECORD(ClientSkillTriggerMsg, GameMessageData, SkillId, TriggerIndex, ClientTriggerId, HasPos, SkillPos, SkillRot,
         CustomPos, TriggerPos, TriggerRot)
};
struct SkillIndicateMsg : GameMessageData {
  int32_t CharacterId = 0;  // the character who aims
  int32_t SkillId = 0;      // skill class id of the aimed skill
  int32_t IndicateId = 0;   // id of the indicator's configuration
  Vector3 TargetPos;        // world position of the indicator
  Quaternion TargetRot;
  RECORD(SkillIndicateMsg, GameMessageData, CharacterId, SkillId, IndicateId, TargetPos, TargetRot)
};
struct GameSkillAssistantMsg : GameMessageData {
  int32_t SkillId = 0;
  int32_t AssistantId = 0;  // the object that assists the skill
  RECORD(GameSkillAssistantMsg, GameMessageData, SkillId, AssistantId)
};
struct EndClientTrigger : MySerializable {
  int32_t Id = 0;  // key of the client trigger to end (the TriggerIndex under which it was started)
  RECORD(EndClientTrigger, MySerializable, Id)
};

// ---- hits and damage

struct CharacterReliveMsg : GameMessageData {
  int32_t CharacterId = 0;  // the character that comes back to life
  Vector3 Pos;              // where it comes back
  Quaternion Rot;           // its rotation there
  RECORD(CharacterReliveMsg, GameMessageData, CharacterId, Pos, Rot)
};
struct CharacterAIStateUpdateMsg : GameMessageData {
  int32_t CharacterId = 0;
  bool IsAI = false;  // new value of the character entity's IsAI (whether AI drives the character)
  RECORD(CharacterAIStateUpdateMsg, GameMessageData, CharacterId, IsAI)
};
struct CharacterMsg : GameMessageData {
  int32_t CharacterId = 0;
  RECORD(CharacterMsg, GameMessageData, CharacterId)
};
struct DropCharacterMsg : GameMessageData {
  int32_t CharacterId = 0;  // a character that lets go of the one it has caught
  RECORD(DropCharacterMsg, GameMessageData, CharacterId)
};
struct HitMsg : GameMessageData {
  int32_t SkillId = 0;            // skill entity id of the hitting skill
  int32_t SkillClassId = 0;       // skill class id; its configuration holds the hit entry
  int32_t SourceId = 0;           // the attacker
  int32_t TargetId = 0;           // the object hit
  int32_t HitIndex = 0;           // index of the hit entry in the skill configuration's trigger list
  Vector3 Pos;                    // world position of the hit
  Vector3 Dir;                    // direction of the hit; the hit effects face it
  int32_t DamageValue = 0;        // hp taken from the target, or given to it when the hit entry's HitType is not Damage
  ::ChangeHpType ChangeHpType{};  // kind of the hp change
  Ref<MySerializable> UserObject;
  RECORD(HitMsg, GameMessageData, SkillId, SkillClassId, SourceId, TargetId, HitIndex, Pos, Dir, DamageValue,
         ChangeHpType, UserObject)
};
struct SimpleHitMsg : GameMessageData {
  ::HitType HitType{};   // damage lowers the target's hp, any other value raises it
  int32_t TargetId = 0;  // the object hit
  int32_t SourceId = 0;  // the attacker or healer
  // Id of the effect trigger to play, with the target's object as source and the attacker's as target.
  int32_t EffectId = 0;
  int32_t DamageValue = 0;  // amount of hp taken or given
  bool ForceAdditionDamage = false;
  ::ChangeHpType ChangeHpType{};
  RECORD(SimpleHitMsg, GameMessageData, HitType, TargetId, SourceId, EffectId, DamageValue, ForceAdditionDamage,
         ChangeHpType)
};
struct ColliderInfoMsg : GameMessageData {
  int32_t type = 0, entityId = 0;
  List<PhyShapeType> shapeTypes;  // collider shapes
  List<List<float>> valuess;      // numbers of the collider shapes, one inner list per shape
  RECORD(ColliderInfoMsg, GameMessageData, type, entityId, shapeTypes, valuess)
};
struct BreakShieldMsg : GameMessageData {
  int32_t WeaponId = 0;  // the shield weapon
  int32_t Quality = 0;   // the shield's quality after the blow; 0: broken
  float CD = 0;          // cool-down the weapon starts now, in seconds
  RECORD(BreakShieldMsg, GameMessageData, WeaponId, Quality, CD)
};
struct FilterDamageMsg : GameMessageData {
  int32_t SourceId = 0;      // the object that runs the protecting action
  int32_t ActionCookie = 0;  // cookie of that running action
  int32_t DamageValue = 0;   // damage absorbed
  RECORD(FilterDamageMsg, GameMessageData, SourceId, ActionCookie, DamageValue)
};
struct CostEnergyMsg : GameMessageData {
  int32_t CharacterId = 0;
  int32_t CostEnergy = 0;  // energy spent; subtracted from the character's current energy
  RECORD(CostEnergyMsg, GameMessageData, CharacterId, CostEnergy)
};

// ---- items, weapons, stores and toys

struct PickWeaponRequest : GameRequestData {
  int32_t WeaponId = 0;  // the weapon to pick as the spare weapon
  RECORD(PickWeaponRequest, GameRequestData, WeaponId)
};
struct PickToBagRequest : GameRequestData {
  int32_t Index = 0;     // bag cell index
  int32_t EntityId = 0;  // the thing to pick into that cell
  RECORD(PickToBagRequest, GameRequestData, Index, EntityId)
};
struct WeaponBulletMsg : GameMessageData {
  int32_t WeaponId = 0;
  int32_t Clip = 0;    // share of the spare clips left, fixed point
  int32_t Bullet = 0;  // share of the current clip left, fixed point (10000 = full clip)
  RECORD(WeaponBulletMsg, GameMessageData, WeaponId, Clip, Bullet)
};
struct WeaponEnegyMsg : GameMessageData {
  int32_t WeaponId = 0;  // the charge weapon
  int32_t Enegy = 0;     // energy now; the client extrapolates from it with the time of arrival
  RECORD(WeaponEnegyMsg, GameMessageData, WeaponId, Enegy)
};
struct TouchItemRequest : GameRequestData {
  int32_t ItemId = 0;  // the item to touch
  RECORD(TouchItemRequest, GameRequestData, ItemId)
};
struct TouchItemMsg : GameMessageData {
  int32_t CharacterId = 0;  // the touching character
  int32_t ItemId = 0;
  RECORD(TouchItemMsg, GameMessageData, CharacterId, ItemId)
};
struct TransferBulletMsg : GameMessageData {
  int32_t SkillId = 0;
  Vector3 Pos;  // where its shot goes on, having come out of a portal
  RECORD(TransferBulletMsg, GameMessageData, SkillId, Pos)
};
struct WeaponDropMsg : GameMessageData {
  int32_t WeaponId = 0;
  Vector3 Pos;
  Quaternion Rot;
  RECORD(WeaponDropMsg, GameMessageData, WeaponId, Pos, Rot)
};
struct WeaponSpawnRequest : GameRequestData {
  int32_t ClassID = 0;   // class id of the weapon to spawn
  int32_t PosIndex = 0;  // the entity id of the weapon spawn point
  RECORD(WeaponSpawnRequest, GameRequestData, ClassID, PosIndex)
};
struct StoreUpdateGoodsMsg : GameMessageData {
  int32_t EntityId = 0;    // the automatic store
  int32_t GoodsIndex = 0;  // index into the store's EntityIdList of the goods now offered
  RECORD(StoreUpdateGoodsMsg, GameMessageData, EntityId, GoodsIndex)
};
struct BuyMsg : GameMessageData {
  int32_t CharacterId = 0;  // the buyer
  int32_t EntityId = 0;     // the store
  int32_t GoodsId = 0;      // class id of the goods bought
  int32_t Money = 0;        // money paid
  RECORD(BuyMsg, GameMessageData, CharacterId, EntityId, GoodsId, Money)
};
struct StoreMenuMsg : GameMessageData {
  int32_t CharacterId = 0;
  int32_t StoreId = 0;              // the manual store
  List<int32_t> GoodsList = Empty;  // goods class ids (the client's handlers do not read it)
  RECORD(StoreMenuMsg, GameMessageData, CharacterId, StoreId, GoodsList)
};
struct BuyItemRequest : GameRequestData {
  int32_t StoreId = 0;
  int32_t GoodsId = 0;  // class id of the goods to buy
  RECORD(BuyItemRequest, GameRequestData, StoreId, GoodsId)
};
struct StoreInTypeUpdateGoodsMsg : GameMessageData {
  int32_t EntityId = 0;  // the automatic store
  int32_t GoodsId = 0;   // class id of the goods now offered
  RECORD(StoreInTypeUpdateGoodsMsg, GameMessageData, EntityId, GoodsId)
};
struct UseGameToyRequest : GameRequestData {
  int32_t ToyId = 0;  // class id
  Vector3 TargetPos;  // aimed target position in the arena
  RECORD(UseGameToyRequest, GameRequestData, ToyId, TargetPos)
};
struct UseGameToyMsg : GameMessageData {
  int32_t PlayerId = 0;  // id of the player who used the toy
  int32_t ToyId = 0;     // class id
  int32_t EntityId = 0;  // what the use has created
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
  int32_t Step = 0;              // the new step of the poison circle, from 0
  int32_t RelativeStepTime = 0;  // when the step started
  Vector3 Center;                // the circle's centre at the end of the step's shrink
  Vector3 PreCenter;             // the circle's centre at the start of the step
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
  int32_t Index = 0;   // index of the player's collection entry that the line creates, grows or changes
  int32_t Id = 0;      // collection id
  int32_t Amount = 0;  // count granted
  Map<CollectionParamType, Ref<CollectionParam>> ParamDict;  // parameters of the collection entry; may be absent
  // When not 0, the line was converted into currency: this amount of the currency ItemType is credited instead of the
  // collection (the collection itself is not granted).
  int32_t Agiotage = 0;
  PlayerItemType ItemType{};  // the currency of the conversion; meaningful only with a non-zero Agiotage
  // The line grants nothing new: it replaces the parameters of the existing entry Index with ParamDict.
  bool OnlyParamChange = false;
  // Use-period information for display: with OnlyParamChange, -1 means the use period became unlimited and n > 0
  // means n days were added; without it, n >= 1 means the item comes with a use period of n days.
  int32_t ExprieDayDelta = 0;
  RECORD(ChestRewardData, MySerializable, Index, Id, Amount, ParamDict, Agiotage, ItemType, OnlyParamChange,
         ExprieDayDelta)
};
