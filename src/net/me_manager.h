#pragma once
#include "core/containers.h"
#include "core/date_time.h"
#include "core/event.h"
#include "engine/world.h"
#include "protocol/enums.h"

class BaseAction;
class ManualStore;
class MyCharacter;
struct AccountData;
struct CharacterEntity;
struct Game;
struct GamePlayerInfo;
struct GameResponseData;
struct Guild;
struct LVGameInfo;
struct Player;
struct Team;

struct PlayerStatusParam : RefCounted {
  DateTime dateTime;  // until when the status may last, by the servers' clock
};

// The session: who plays, on which servers and in which match. There is one from the login scene on.
// Of the records it only knows the names, so that it can stand below those who define them.
class MeManager : public SceneInstance<MeManager> {
 public:
  // None also while there is no session object.
  static const Ref<::Player>& MainPlayer();
  static const Ref<::Game>& MainGame();
  static Ref<::Team> MainTeam() { return Instance() ? Instance()->Team : nullptr; }
  static Ref<::Guild> MainGuild() { return Instance() ? Instance()->myGuild : nullptr; }
  static Ref<::CharacterEntity> MainCharacterEntity() { return Instance() ? Instance()->CharacterEntity : nullptr; }
  static Weak<::ManualStore> MainStore() { return Instance() ? Instance()->Store : nullptr; }
  static Weak<::MyCharacter> MainCharacter() { return Instance() ? Instance()->myCharacter : nullptr; }
  static Weak<::MyCharacter> MainMoveCharacter() { return Instance() ? Instance()->MyMoveCharacter() : nullptr; }
  static Weak<::MyCharacter> MainControlCharacter() { return Instance() ? Instance()->MyControlCharacter() : nullptr; }
  static int32_t MainObservePlayerId() { return Instance() ? Instance()->ObservePlayerId : -1; }

  static inline bool IsGuest = true;           // how the present login was made
  static inline bool LastWinFootball = false;  // the lobby offers to share it, once

  // ---- the player server; a handle below 0 means that the client holds none
  Text PlayerServerIp;
  int32_t PlayerServerPort = 0;
  int32_t PlayerManagerHandle = -1;
  int32_t PlayerHandle = -1;
  int32_t PlayerId = 0;
  int32_t PlayerCookie = 0;
  Ref<::AccountData> AccountData;

  // ---- the game server
  Text GameServerIp;
  int32_t GameServerPort = 0;
  int32_t GameManagerHandle = -1;
  int32_t GameHandle = -1;
  int32_t GameCookie = 0;
  int32_t GameNodeId = -1;

  // ---- the player and the match
  const Ref<::Player>& Player() const { return myPlayer; }
  void SetPlayer(Ref<::Player> player);
  const Ref<::Game>& Game() const { return myGame; }
  void SetGame(Ref<::Game> game);
  const Text& ServerVersion() const { return myServerVersion; }
  void SetServerVersion(const Text& version);
  int32_t ReEnterGameClassId = 0;  // of a match that the player can go back to

  // ---- his team, guild and present doings
  Ref<::Team> Team;
  const Ref<::Guild>& Guild() const { return myGuild; }
  void SetGuild(const Ref<::Guild>& guild);  // its chat is subscribed with it
  bool GuildChannelSubscribed = false;       // has been asked for
  bool HasPlayerStatus(PlayerStatus status) const;
  Ref<PlayerStatusParam> GetPlayerStatusParam(PlayerStatus status) const;
  void SetPlayerStatus(PlayerStatus status, const Ref<PlayerStatusParam>& param);
  void CancelPlayerStatus(PlayerStatus status);
  MulAction<> OnPlayerStatusUpdate;

  // ---- the players of the match, in the order in which they came
  List<Ref<GamePlayerInfo>> GamePlayerList = Empty;
  void AddGamePlayer(const Ref<GamePlayerInfo>& info);
  void RemoveGamePlayer(const Ref<GamePlayerInfo>& info);
  void FirePlayerLeave(const Ref<GamePlayerInfo>& info);

  MulAction<const Ref<GamePlayerInfo>&> OnGamePlayerAdd, OnGamePlayerRemove;
  MulAction<const Ref<GamePlayerInfo>&> OnGamePlayerLeave;  // a match that has started; he stays in the list
  Event<const Ref<GamePlayerInfo>&> OnSelectCharacterStart, OnSelectCharacterEnd;
  Event<const Ref<GamePlayerInfo>&, int32_t, int32_t, int32_t> OnSelectCharacter;  // its class, card and slot

  // ---- the characters in the match
  Ref<::CharacterEntity> CharacterEntity;  // the player's own
  int32_t MeFaction = -1;
  Weak<::ManualStore> Store;  // that it stands in
  using Character = Weak<::MyCharacter>;
  const Character& MyCharacter() const { return myCharacter; }
  void SetMyCharacter(const Character& character);
  // The ones that the stick moves and the buttons command: another one while the player rides or controls it,
  // else his own, which is set by none.
  const Character& MyMoveCharacter() const { return myMoveCharacter ? myMoveCharacter : myCharacter; }
  void SetMyMoveCharacter(const Character& character);
  const Character& MyControlCharacter() const { return myControlCharacter ? myControlCharacter : myCharacter; }
  void SetMyControlCharacter(const Character& character);
  const Character& MyObCharacter() const { return myObCharacter; }  // that he watches
  void SetMyObCharacter(const Character& character);
  MulAction<const Character&, const Character&> OnCharacterUpdated, OnControlCharacterUpdated;  // before, now
  MulAction<const Character&, const Character&> OnMoveCharacterChange;  // before OnMoveCharacterUpdated
  MulAction<> OnMoveCharacterUpdated, OnObCharacterUpdated;

  MulAction<const Ref<GameResponseData>&, int32_t> OnAimSkillResponse;  // an aimed attack was answered, or failed
  MulAction<const Ref<GameResponseData>&> OnCharacterSkillUpResponse;   // a skill was done

  // What the camera follows in place of a player's character. The last registration counts, and its holder
  // ends it with UnfollowEntity.
  struct FollowInfo : RefCounted {
    int32_t playerId = 0, entityId = 0;
  };
  Ref<FollowInfo> FollowEntity(int32_t playerId, int32_t entityId);
  void UnfollowEntity(Ref<FollowInfo>& identity);
  int32_t GetFollowEntity(int32_t playerId) const;  // 0 for none
  MulAction<> OnFollowEntityUpdated;

  // These look into the match's records: model/me_in_match.cpp.
  Ref<GamePlayerInfo> FindGamePlayer(int32_t playerId) const;  // may be none
  bool IsMeCharacter(const Ref<::CharacterEntity>& character) const;
  static int32_t Faction();  // the player's own; while he only watches that of whom he watches

  // ---- the stick. The move character answers it at once, and the server is told at most ten times a second.
  // These and the buttons are in battle/control/me_commands.cpp; without a character they do nothing.
  void TryMove(const Vector3& dir);  // while it is held; who can't move turns
  void Stop();                       // it was let go
  bool CanMove() const;
  void Move(const Vector3& dir);
  void Slide();
  void TryTurn(const Vector3& dir);
  void Turn(const Vector3& dir);
  void StopTurn();
  void SecondaryMove(const Vector3& dir);
  void SecondaryMoveEnd();
  void ChangeMoveCharacter(const Character& preChar, const Character& curChar);  // the motion goes on with it
  bool TryMoving() const { return myCommands.tryMoving; }

  // ---- the buttons, for the control character. `inputPos` is the finger's place on the screen.
  void DoAttackBtnDown(const Quaternion& rot, const Vector3& inputPos);
  void DoAttackBtnDrag(const Quaternion& rot, const Vector3& inputPos);
  void DoAttackBtnUp(const Quaternion& rot, bool drag, bool canceled, const Vector3& inputPos);
  void DoAttackBtnAimUp(const Vector3& targetPos, bool canceled, bool isDrag, bool isLongPress);
  void DoSkillBtnDown(const Quaternion& rot, int32_t skillIndex);
  void DoSkillBtnUp(const Quaternion& rot, int32_t skillIndex, bool drag, bool canceled);
  void DoSkillBtnAimUp(const Vector3& targetPos, int32_t skillIndex, bool isDrag, bool cancel);
  void DoThrowBtnDown(const Quaternion& rot);
  void DoThrowBtnUp(const Quaternion& rot, bool drag, bool canceled);
  void DoActionBtnDown();
  void DoActionBtnUp();
  void DoAimAttackBtnDown();
  void DoAimAttackBtnUp();
  void DoAimExit();
  bool TrySwitchWeapon();
  void Aim(int32_t skillId, const Vector3& centerPos, const Vector3& targetPos);  // of a running skill
  void DoSkillIndicate(int32_t skillId, int32_t indicateId, const Vector3& pos, const Quaternion& rot);
  void DoSkillIndicateEnd();

  // ---- watching a match
  bool IsObserve = false, IsWatchingLive = false;
  bool IsWatchingVideo = false;  // a recorded match, whose times say nothing of now
  Ref<LVGameInfo> lvGameInfo;
  bool ObserveBulletEnabled = false;
  int32_t ObserveCount = 0, ObservePlayerId = 0;  // those who watch; whom the player watches
  List<int32_t> ObserveLikes = Empty;
  Map<int32_t, int32_t> PlayerLikedCount = Empty;

  MulAction<> OnPlayerUpdate;  // another player record is set; none is no record
  MulAction<> OnPlayerReset;
  MulAction<> OnServerVersionUpdated;

  // ---- its ends
  void Logout();  // by the player's own wish
  void ResetAll();
  void ResetPlayer();
  void ResetPlayerConn();
  void ResetGame();
  void ResetGameContent();
  void ClearListener();

  // Error lines sent to the servers, of this player record outside of matches and of this match.
  int32_t PlayerLogCount = 0, GameLogCount = 0;

  void Created() override;
  COMPONENT(MeManager, Component)

 private:
  // Lets requests of one kind leave no more often than the interval; of those in between the newest follows.
  struct Throttle {
    double sentAt = 0;
    std::function<void()> newest;
    RoutineSlot wait;
  };
  // What stick and buttons have begun; it ends with the match.
  struct Commands {
    Throttle move, turn;
    Vector3 lastMoveDirection;
    int32_t lastMoveSpeed = 0;
    bool tryMoving = false, attackBtnDown = false;
    Quaternion attackBtnRot;
    Vector3 attackBtnPos;
    RoutineSlot resume, attackRetry;
  };
  void SendThrottled(Throttle& throttle, std::function<void()> request);
  Routine SendLater(Throttle& throttle, double delay);
  void SetListening(const Character& character, bool listen);
  void HandleOnPropUpdated();
  void HandleOnActionStart(BaseAction& action);
  void HandleOnActionEnd();
  Routine DelayTryMove();
  Routine DelayCastAttackBtnDown();
  Commands myCommands;

  void MeManager_OnPlayerUpdate();
  Ref<::Player> myPlayer;
  Ref<::Game> myGame;
  Ref<::Guild> myGuild;
  Set<PlayerStatus> myPlayerStatus;
  Map<PlayerStatus, Ref<PlayerStatusParam>> myPlayerStatusParams;
  Character myCharacter, myMoveCharacter, myControlCharacter, myObCharacter;
  Map<int32_t, List<Ref<FollowInfo>>> followDict;  // by player, the oldest first
  Text myServerVersion;
};
