// What the player server pushes about the connection itself.

#include "core/time_manager.h"
#include "net/connect_manager.h"
#include "net/my_event_manager.h"
#include "net/net_hooks.h"
#include "net/push.h"
#include "net/records.h"
#include "protocol/records.h"

// The player server has let the player in, and sends his record.
static void MsgPlayerConnect(const PlayerConnectMsg& msg) {
  if (msg.Time > 0)
    TimeManager::HandleServerTime(msg.Time);
  else
    LogUtils::Error("MsgPlayerConnect server time is 0");
  auto me = MeSession::Instance();
  me->ResetPlayer();
  me->PlayerHandle = msg.Handle;
  me->SetPlayer(msg.Player);
  NetHooks::ReportLogin(me->Player());
  MyEventManager::OnPlayerConnect(msg.EnterLobby);  // false when only a broken link was made anew
}
PLAYER_PUSH(PLAYER_CONNECT, MsgPlayerConnect)

// Somebody else has logged in to this account. The stored logins go, so that this device doesn't throw him out again.
static void MsgLoginReplace() {
  ConnectManager::Instance()->EndSession();
  MyEventManager::OnLoginReplace();
  NetHooks::ClearAllCookie();
}
PLAYER_PUSH(PLAYER_LOGIN_REPLACE, MsgLoginReplace)

// The server has thrown the player out. His stored logins stay, so he can log in again.
static void MsgPlayerKickout() {
  if (!MeSession::MainPlayer()) return LogUtils::Error("MsgPlayerKickout while MainPlayer is null");
  ConnectManager::Instance()->EndSession();
  MyEventManager::OnPlayerKickout();
}
PLAYER_PUSH(PLAYER_KICK_OUT, MsgPlayerKickout)

// The servers have a new version. If the client doesn't fit it, the lobby tells the player to start anew.
static void MsgPlayerServerVersionUpdate(const StringMsg& msg) {
  if (!MeSession::MainPlayer()) return LogUtils::Error("MsgPlayerServerVersionUpdate while MainPlayer is null");
  MeSession::Instance()->SetServerVersion(msg.Val);
}
PLAYER_PUSH(PLAYER_SERVER_VERSION_UPDATE, MsgPlayerServerVersionUpdate)
