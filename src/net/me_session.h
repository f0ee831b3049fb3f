#pragma once
#include "core/containers.h"
#include "core/date_time.h"
#include "core/event.h"
#include "engine/world.h"
#include "protocol/enums.h"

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

// The session: who plays, on which servers and in which match. The object is there from the login scene on.
//
//   if (auto& me = MeSession::MainPlayer()) …         // the player's record; none before the login
//   if (auto& game = MeSession::MainGame()) …         // the match; none in the lobby
//
// The records themselves are defined in the layers above this one, which therefore only knows their names. The features
// know the session as MeManager (battle/control/me_manager.h), which adds what the player does in a match.
class MeSession : public SceneInstance<MeSession> {
 public:
  // Each is none while there is no such thing, or no session object.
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

  static inline bool IsGuest = true;  // The player has logged in without an account of his own.
  // The last match was a won ball game, which the lobby offers to share once.
  static inline bool LastWinFootball = false;

  // ---- the player server. A handle is the address of a service there; below 0 the client knows none.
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
  void SetGuild(const Ref<::Guild>& guild);  // also subscribes to its chat; none leaves the guild
  bool GuildChannelSubscribed = false;       // The server has been asked for the guild's chat.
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
  MulAction<const Ref<GamePlayerInfo>&> OnGamePlayerLeave;  // The match has started, so the player stays in the list.
  Event<const Ref<GamePlayerInfo>&> OnSelectCharacterStart, OnSelectCharacterEnd;
  // A player has chosen a hero: its class, the trial card that lends it or 0, and its slot.
  Event<const Ref<GamePlayerInfo>&, int32_t, int32_t, int32_t> OnSelectCharacter;

  // ---- the characters in the match
  Ref<::CharacterEntity> CharacterEntity;  // the player's own
  int32_t MeFaction = -1;
  Weak<::ManualStore> Store;  // the shop of the match in which that character stands; none elsewhere
  using Character = Weak<::MyCharacter>;
  const Character& MyCharacter() const { return myCharacter; }
  void SetMyCharacter(const Character& character);
  // The characters that the stick moves and the buttons command. They are the player's own, or another one while he
  // rides or steers it; setting none gives him back his own.
  const Character& MyMoveCharacter() const { return myMoveCharacter ? myMoveCharacter : myCharacter; }
  void SetMyMoveCharacter(const Character& character);
  const Character& MyControlCharacter() const { return myControlCharacter ? myControlCharacter : myCharacter; }
  void SetMyControlCharacter(const Character& character);
  const Character& MyObCharacter() const { return myObCharacter; }  // the character that a spectator watches
  void SetMyObCharacter(const Character& character);
  // Each is raised with the last character and the new one, OnMoveCharacterChange before OnMoveCharacterUpdated.
  MulAction<const Character&, const Character&> OnCharacterUpdated, OnControlCharacterUpdated, OnMoveCharacterChange;
  MulAction<> OnMoveCharacterUpdated, OnObCharacterUpdated;

  // The server has answered an aimed attack: its reply, which may be none, and the error code.
  MulAction<const Ref<GameResponseData>&, int32_t> OnAimSkillResponse;
  MulAction<const Ref<GameResponseData>&> OnCharacterSkillUpResponse;  // The server has carried out a skill.

  // Lets the camera follow another thing in place of a player's character. The last call counts. It gives a ticket,
  // with which UnfollowEntity takes it back.
  struct FollowInfo : RefCounted {
    int32_t playerId = 0, entityId = 0;
  };
  Ref<FollowInfo> FollowEntity(int32_t playerId, int32_t entityId);
  void UnfollowEntity(Ref<FollowInfo>& identity);
  int32_t GetFollowEntity(int32_t playerId) const;  // 0: the camera follows his character
  MulAction<> OnFollowEntityUpdated;

  // ---- watching a match
  bool IsObserve = false, IsWatchingLive = false;
  bool IsWatchingVideo = false;  // a recorded match: the times in it are long past
  Ref<LVGameInfo> lvGameInfo;
  bool ObserveBulletEnabled = false;
  int32_t ObserveCount = 0;     // how many watch the match
  int32_t ObservePlayerId = 0;  // the player whom this one watches
  List<int32_t> ObserveLikes = Empty;
  Map<int32_t, int32_t> PlayerLikedCount = Empty;

  MulAction<> OnPlayerUpdate;  // There is a new player record. OnPlayerReset tells when there is none any more.
  MulAction<> OnPlayerReset;
  MulAction<> OnServerVersionUpdated;

  // ---- the end of the session, or of parts of it
  void Logout();  // The player wants to log out.
  void ResetAll();
  void ResetPlayer();
  void ResetPlayerConn();
  void ResetGame();
  virtual void ResetGameContent();
  void ClearListener();

  // How many error lines were sent to the servers: outside of matches since the last player record came, and in this
  // match.
  int32_t PlayerLogCount = 0, GameLogCount = 0;

  void Created() override;
  COMPONENT(MeSession, Component)

 private:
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
