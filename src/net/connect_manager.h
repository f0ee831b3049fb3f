#pragma once
#include "core/callback.h"
#include "core/event.h"
#include "engine/world.h"
#include "net/net_core.h"
#include "net/records.h"

class TavNetwork;

ENUM(ConnectStatus,
     NoneLink,  // also while a new attempt at the account link is waited for
     LinkAAA, AAALinked, Login,
     LoginComplete,  // also while a new attempt at the player link is waited for
     LinkPlayer, PlayerLinked, ConnectPlayer, ReConnectPlayer, Success)

ENUM(GameConnectStatus,
     NoneLink,  // also while a new attempt is waited for
     Linking, Linked, Connecting, Reconnecting, Success)

// Makes sure of the link to the account server before something is sent on it. One that is gone, or linked
// anew, calls nobody back.
class PrelinkOperation : public Object {
 public:
  // One of the two is called: at once when there is a link, of whatever kind, else when it stands or is given up.
  void Link(Callback<void()> successHandler, Callback<void()> failedHandler);

 private:
  void LinkSuccessHandler();
  void LinkFailedHandler();
  void StopWaitingAndCall(Callback<void()> handler);
  Callback<void()> mySucessHandler, myFailedHandler;
};

// Brings the client from no connection to a session with the servers, and keeps it there:
//
//   account link -> login -> player link -> connect or reconnect      on the player network
//   game link -> connect or reconnect                                 on the game network, during a match
//
// A link that fails or drops is made anew, up to three times, ten seconds apart. One that gives up ends
// the session, the game link too: OnAnyLoginFailed. Unlinks raise no events.
class ConnectManager : public MonoSingleton<ConnectManager> {
 public:
  static constexpr int32_t LINK_RETRY_COUNT = 3;
  static constexpr double LINK_RETRY_DELAY = 10;

  ConnectStatus Status = ConnectStatus::NoneLink;
  GameConnectStatus GameStatus = GameConnectStatus::NoneLink;

  void LinkAAA(int32_t errCount);
  // All need a link to the account server that stands; else they are logged and do nothing.
  void Login(const Text& thirdpartyType, const Ref<MySerializable>& authInfo);
  void LoginByPlayerId(int32_t playerId, const Text& pwd);
  void LoginByCookie(const Text& thirdpartyId, const Text& thirdpartyType, const Text& cookie);
  // Asks whether the login may go on now. `callback` goes with the answer, to whoever decides: OnLoginQueue.
  void LoginQueue(std::function<void()> callback);
  void LinkPlayer();
  void LinkGame(bool isRelink);

  void UnlinkAAA(bool resetErrCount);
  void UnlinkPlayer(bool resetErrCount);
  void UnlinkGame(bool resetErrCount);
  void EndSession();  // both links and all that the session object holds

  Event<int32_t> OnLinkAAA, OnLinkPlayer, OnLinkGame;  // an attempt starts, after so many failures
  Event<> OnAAALinked, OnPlayerLinked, OnGameLinked;
  Event<> OnAAALinkError, OnPlayerLinkError, OnGameLinkError;     // another attempt follows
  Event<> OnAAALinkFailed, OnPlayerLinkFailed, OnGameLinkFailed;  // none does
  Event<bool> OnGameLinkDropped;  // lost without a match that one could go back to; whether it had stood

  Event<> OnLogin, OnLoginSuccess;
  Event<int32_t, const Ref<ResponseData>&> OnLoginError;
  // How many wait before this player, for how many seconds; how to go on then.
  Event<int32_t, float, const std::function<void()>&> OnLoginQueue;
  Event<int32_t> OnLoginQueueError;

  Event<> OnConnectPlayer, OnConnectPlayerSuccess, OnReConnectPlayer, OnReConnectPlayerSuccess;
  Event<int32_t> OnConnectPlayerError, OnReConnectPlayerError;
  Event<> OnConnectGame, OnConnectGameSuccess, OnReConnectGame, OnReConnectGameSuccess;
  Event<int32_t> OnConnectGameError, OnReConnectGameError;

  Event<int32_t, const Ref<ResponseData>&> OnAnyLoginFailed;  // the session has ended; the reply is a login's or none
  Event<int32_t> OnAnyConnectGameFailed;

  void Created() override;
  COMPONENT(ConnectManager, Component)

 private:
  struct LinkAttempts {
    int32_t cookie = 0;  // of the present attempt; the answers to older ones count for nothing
    int32_t errCount = 0;
    double lastAttemptTime = 0;
    RoutineSlot retry;  // the wait for the next attempt; an unlink and a newer attempt end it
  };
  void Connect(TavNetwork& network, const Text& ip, int32_t port, void (ConnectManager::*linked)(),
               void (ConnectManager::*lost)());
  void Unlink(TavNetwork& network, LinkAttempts& chain, bool resetErrCount);
  bool TakeNextAttempt(LinkAttempts& chain, bool hadSuccess);
  void Retry(LinkAttempts& chain, double wait, std::function<void()> attempt);

  void AAALinkMade();
  void AAALinkLost();
  using Send = std::function<void(NetCore::NetCallBack)>;
  void StartLogin(const Text& thirdpartyType, const Send& send);
  void LoginCallback(const Text& thirdpartyType, const Ref<GSerializable>& rep, int32_t errCode);
  void PlayerLinkMade();
  void PlayerLinkLost();
  void GameLinkMade();
  void GameLinkLost();

  LinkAttempts myPlayerLinkAttempts;  // of the account and player links
  LinkAttempts myGameLinkAttempts;
  bool myIsGameRelink = false;
  PrelinkOperation myQueueLink;
};
