/*
 * Keeps the current player and game with the handles and server addresses that belong to them. The
 * setters ignore a value that is already set, and the resets clear player and game through them,
 * so each log count restarts with a new object.
 */
#include "net/me_manager.h"

#include "engine/register.h"
#include "net/connect_manager.h"
#include "net/connection_requests.h"
#include "net/my_event_manager.h"
#include "net/my_tav_network.h"
#include "net/net_hooks.h"

REGISTER_COMPONENT(MeManager)

const Ref<Player>& MeManager::MainPlayer() {
  // Outlives the call, so a reference can be returned even without an instance.
  static const Ref<::Player> none;
  return Instance() ? Instance()->myPlayer : none;
}

const Ref<Game>& MeManager::MainGame() {
  static const Ref<::Game> none;
  return Instance() ? Instance()->myGame : none;
}

void MeManager::SetPlayer(Ref<::Player> player) {
  if (player == myPlayer) return;
  myPlayer = std::move(player);
  PlayerLogCount = 0;
  // Clearing the player doesn't raise this; ResetPlayer raises OnPlayerReset instead.
  if (myPlayer) OnPlayerUpdate();
}

void MeManager::SetGame(Ref<::Game> game) {
  if (game == myGame) return;
  myGame = std::move(game);
  GameLogCount = 0;
}

void MeManager::SetServerVersion(const Text& version) {
  if (version == myServerVersion) return;
  myServerVersion = version;
  OnServerVersionUpdated();
}

void MeManager::Logout() {
  Guard([&] {
    OperPlayerLogout::DoOperation();
    ConnectManager::Instance()->EndSession();
    MyEventManager::OnPlayerKickout();
    NetHooks::ClearAllCookie();
  });
}

// OnPlayerReset is raised first, while PlayerId and the game are still set.
void MeManager::ResetAll() {
  ResetPlayer();
  ResetPlayerConn();
  ResetGame();
}

void MeManager::ResetPlayer() {
  PlayerHandle = -1;
  SetPlayer(nullptr);
  ReEnterGameClassId = 0;
  OnPlayerReset();
}

void MeManager::ResetPlayerConn() {
  PlayerServerIp = Empty;
  PlayerServerPort = 0;
  PlayerManagerHandle = -1;
  PlayerId = 0;
}

void MeManager::ResetGame() {
  // Must precede ResetGameContent, which clears myGame.
  if (myGame) {
    auto& server = MyTavNetwork::Instance()->GameNetwork->Config();
    MyEventManager::OnDisconnectGame(server.ip, server.port);
  }
  ResetGameContent();
  GameServerIp = Empty;
  GameServerPort = 0;
}

// Unlike ResetGame, keeps the server's address and raises no OnDisconnectGame.
void MeManager::ResetGameContent() {
  SetGame(nullptr);
  GameHandle = -1;
  ReEnterGameClassId = 0;
}
