#pragma once
#include "core/containers.h"
#include "core/date_time.h"
#include "core/event.h"
#include "engine/world.h"
#include "protocol/enums.h"

struct AccountData;
struct CharacterEntity;
struct Game;
struct GamePlayerInfo;
struct Guild;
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
// know the session as MeManager (battle/control/me_manager.h), which adds the characters that the player commands in a
// match, and what he does with them.
class MeSession : public SceneInstance<MeSession> {
 public:
  // Each is none while there is no such thing, or no session object.
  static const Ref<::Player>& MainPlayer();
  static const Ref<::Game>& MainGame();
  static Ref<::Team> MainTeam() { return Instance() ? Instance()->Team : nullptr; }
  static Ref<::Guild> MainGuild() { return Instance() ? Instance()->myGuild : nullptr; }
  static Ref<::CharacterEntity> MainCharacterEntity() { return Instance() ? Instance()->CharacterEntity : nullptr; }

  static inline bool IsGuest = true;  // The player has logged in without an account of his own.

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

  Ref<::CharacterEntity> CharacterEntity;  // the player's own
  bool IsObserve = false;                  // The player watches the match.
  bool IsWatchingVideo = false;            // a recorded match: the times in it are long past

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

  // How many error lines were sent to the servers: outside of matches since the last player record came, and in this
  // match.
  int32_t PlayerLogCount = 0, GameLogCount = 0;

  void Created() override;
  COMPONENT(MeSession, Component)

 protected:
  virtual void ResetCharacters() {}  // The match is over, and its characters with it.

 private:
  void MeManager_OnPlayerUpdate();
  Ref<::Player> myPlayer;
  Ref<::Game> myGame;
  Ref<::Guild> myGuild;
  Set<PlayerStatus> myPlayerStatus;
  Map<PlayerStatus, Ref<PlayerStatusParam>> myPlayerStatusParams;
  Text myServerVersion;
};
