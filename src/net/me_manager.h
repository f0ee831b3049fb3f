#pragma once
#include "core/containers.h"
#include "core/event.h"
#include "engine/world.h"

struct AccountData;
struct Game;
struct Player;

// The session: who plays, on which servers and in which match. There is one from the login scene on.
// Of the records it only knows the names, so that it can stand below those who define them.
class MeManager : public SceneInstance<MeManager> {
 public:
  // None also while there is no session object.
  static const Ref<::Player>& MainPlayer();
  static const Ref<::Game>& MainGame();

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
  bool IsWatchingVideo = false;    // a recorded match, whose times say nothing of now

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

  // Error lines sent to the servers, of this player record outside of matches and of this match.
  int32_t PlayerLogCount = 0, GameLogCount = 0;

  void Created() override { SetInstance(); }
  COMPONENT(MeManager, Component)

  Ref<::Player> myPlayer;
  Ref<::Game> myGame;
  Text myServerVersion;
};
