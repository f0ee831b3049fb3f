#include "net/me_session.h"

#include "engine/register_component.h"
#include "net/connect_manager.h"
#include "net/connection_requests.h"
#include "net/my_event_manager.h"
#include "net/my_tav_network.h"
#include "net/net_hooks.h"

REGISTER_COMPONENT(MeSession)

void MeSession::Created() {
  SetInstance();
  OnPlayerUpdate.Add(this, &MeSession::MeManager_OnPlayerUpdate);
}

// There is a new player record. What the player was doing before it came counts no more.
void MeSession::MeManager_OnPlayerUpdate() {
  // Loads the emotes that the player has chosen, and forgets what another one had won before him. That comes first, as
  // the screens that hear of the record next may show both.
  NetHooks::PreparePlayer(myPlayer);
  myPlayerStatus.clear();
  myPlayerStatusParams.clear();
  OnPlayerStatusUpdate();
}

const Ref<Player>& MeSession::MainPlayer() {
  static const Ref<::Player> none;
  return Instance() ? Instance()->myPlayer : none;
}

const Ref<Game>& MeSession::MainGame() {
  static const Ref<::Game> none;
  return Instance() ? Instance()->myGame : none;
}

void MeSession::SetPlayer(Ref<::Player> player) {
  if (player == myPlayer) return;
  myPlayer = std::move(player);
  PlayerLogCount = 0;  // error lines sent to the servers outside of matches
  if (myPlayer) OnPlayerUpdate();
}

void MeSession::SetGame(Ref<::Game> game) {
  if (game == myGame) return;
  myGame = std::move(game);
  GameLogCount = 0;  // error lines sent to the servers during this match
}

void MeSession::SetServerVersion(const Text& version) {
  if (version == myServerVersion) return;
  myServerVersion = version;
  OnServerVersionUpdated();
}

void MeSession::SetGuild(const Ref<::Guild>& guild) {
  int32_t oldId = NetHooks::GuildId(myGuild);  // 0 for no guild
  int32_t newId = NetHooks::GuildId(guild);
  bool leavesOld = oldId > 0 && oldId != newId;
  bool joinsNew = newId > 0 && oldId != newId;
  if (leavesOld) {
    NetHooks::SubscribeGuild(oldId, /*subscribe=*/false);
    GuildChannelSubscribed = false;
  }
  if (joinsNew && !GuildChannelSubscribed) {
    NetHooks::SubscribeGuild(newId, /*subscribe=*/true);
    GuildChannelSubscribed = true;
  }
  myGuild = guild;
  if (!myPlayer) return;  // ResetPlayer has removed the record before, and tells of that itself.
  NetHooks::SetGuildId(myPlayer, newId);
  MyEventManager::OnGuildUpdate(myGuild);
}

bool MeSession::HasPlayerStatus(PlayerStatus status) const { return myPlayerStatus.contains(status); }
Ref<PlayerStatusParam> MeSession::GetPlayerStatusParam(PlayerStatus status) const {
  return myPlayerStatusParams.Get(status);
}

// Notes what the player is doing, as InTeam or InGame, beside what he was doing already.
void MeSession::SetPlayerStatus(PlayerStatus status, const Ref<PlayerStatusParam>& param) {
  myPlayerStatus.Add(status);
  myPlayerStatusParams[status] = param;
  OnPlayerStatusUpdate();
}

void MeSession::CancelPlayerStatus(PlayerStatus status) {
  myPlayerStatus.erase(status);
  myPlayerStatusParams.erase(status);
  OnPlayerStatusUpdate();
}

// ---- the match

void MeSession::AddGamePlayer(const Ref<GamePlayerInfo>& info) {
  GamePlayerList.push_back(info);
  OnGamePlayerAdd(info);
}

void MeSession::RemoveGamePlayer(const Ref<GamePlayerInfo>& info) {
  GamePlayerList.Remove(info);
  OnGamePlayerRemove(info);
}

void MeSession::FirePlayerLeave(const Ref<GamePlayerInfo>& info) { OnGamePlayerLeave(info); }

// ---- ends

void MeSession::Logout() {
  Guard([&] {
    OperPlayerLogout::DoOperation();
    ConnectManager::Instance()->EndSession();
    MyEventManager::OnPlayerKickout();  // Its listeners show the login again.
    NetHooks::ClearAllCookie();
  });
}

void MeSession::ResetAll() {
  ResetPlayer();
  ResetPlayerConn();
  ResetGame();
}

void MeSession::ResetPlayer() {
  PlayerHandle = -1;
  SetPlayer(nullptr);
  Team = nullptr;
  SetGuild(nullptr);
  ReEnterGameClassId = 0;  // no match to go back to
  OnPlayerReset();
}

// Forgets where the player server is, and who logs in there.
void MeSession::ResetPlayerConn() {
  PlayerServerIp = Empty;
  PlayerServerPort = 0;
  PlayerManagerHandle = -1;  // none is known
  PlayerId = 0;
}

// GameManagerHandle and GameNodeId stay: from the result screen, players can still have the match's recording saved.
void MeSession::ResetGame() {
  if (myGame) {  // Whatever speeds up the link to the match's server can stop.
    auto& server = MyTavNetwork::Instance()->GameNetwork->Config();
    MyEventManager::OnDisconnectGame(server.ip, server.port);
  }
  ResetGameContent();
  GameServerIp = Empty;
  GameServerPort = 0;
}

// Forgets the match, but not its server: that may be about to send the match anew.
void MeSession::ResetGameContent() {
  SetGame(nullptr);
  GamePlayerList = Empty;
  CharacterEntity = nullptr;
  ResetCharacters();
  GameHandle = -1;
  ReEnterGameClassId = 0;  // no match to go back to
  StopRoutines();          // what still waits to be sent to the match, such as the next step of a walk
}
