#pragma once
#include "core/callback.h"
#include "core/event.h"
#include "engine/world.h"
#include "net/net_core.h"
#include "net/records.h"

class TavNetwork;

// How far the client is on its way into the lobby.
ENUM(ConnectStatus,
     NoneLink,  // also between two attempts at the account link
     LinkAAA, AAALinked, Login,
     LoginComplete,  // also between two attempts at the player link
     LinkPlayer, PlayerLinked, ConnectPlayer, ReConnectPlayer, Success)

// The same for the match.
ENUM(GameConnectStatus,
     NoneLink,  // also between two attempts
     Linking, Linked, Connecting, Reconnecting, Success)

// Makes sure that there is a link to the account server before something is sent there. Once this object is destroyed,
// or Link is called anew, the earlier handlers aren't called any more.
class PrelinkOperation : public Object {
 public:
  // Calls one of the two: at once if there is a link already, also one to the player server; else when the link stands
  // or the last attempt has failed.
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
// A link that fails or breaks is made anew, up to three times, ten seconds apart. If that fails as well, the session
// ends with both links, and OnAnyLoginFailed is raised. Links that the client itself ends raise no events.
class ConnectManager : public MonoSingleton<ConnectManager> {
 public:
  static constexpr int32_t LINK_RETRY_COUNT = 3;
  static constexpr double LINK_RETRY_DELAY = 10;

  ConnectStatus Status = ConnectStatus::NoneLink;
  GameConnectStatus GameStatus = GameConnectStatus::NoneLink;

  void LinkAAA(int32_t errCount);  // how many attempts have failed before
  // These three need a link to the account server. Without one they log an error and do nothing.
  void Login(const Text& thirdpartyType, const Ref<MySerializable>& authInfo);
  void LoginByPlayerId(int32_t playerId, const Text& pwd);
  void LoginByCookie(const Text& thirdpartyId, const Text& thirdpartyType, const Text& cookie);
  // Asks the login queue for a place. OnLoginQueue tells it, and hands on `callback`: whoever shows the queue calls it
  // when it is the player's turn.
  void LoginQueue(std::function<void()> callback);
  void LinkPlayer();
  void LinkGame(bool isRelink);  // true: the link to this match has failed or broken, and the failures are counted on

  void UnlinkAAA(bool resetErrCount);  // from the login server ("AAA"); true: its next failures are counted anew
  void UnlinkPlayer(bool resetErrCount);
  void UnlinkGame(bool resetErrCount);
  void EndGame();     // forgets the match and ends its link, without a word to the server
  void EndSession();  // ends both links and clears MeSession

  // ---- links
  Event<int32_t> OnLinkAAA, OnLinkPlayer, OnLinkGame;  // An attempt begins; how many have failed before.
  Event<> OnAAALinked, OnPlayerLinked, OnGameLinked;
  // An attempt has failed. The manager will try again.
  Event<> OnAAALinkError, OnPlayerLinkError, OnGameLinkError;
  // The last attempt has failed. The manager gives up, and OnAnyLoginFailed follows.
  Event<> OnAAALinkFailed, OnPlayerLinkFailed, OnGameLinkFailed;
  // The link to a match has broken, or was refused, and there is no match to go back to. True if the link had stood.
  Event<bool> OnGameLinkDropped;

  // ---- the login
  Event<> OnLogin, OnLoginSuccess;
  Event<int32_t, const Ref<ResponseData>&> OnLoginError;
  // How many players wait before this one, for how many seconds, and what to call then.
  Event<int32_t, float, const std::function<void()>&> OnLoginQueue;
  Event<int32_t> OnLoginQueueError;

  // ---- connects: the client shows its login on a new link. A reconnect finds the player's record still in place.
  Event<> OnConnectPlayer, OnConnectPlayerSuccess, OnReConnectPlayer, OnReConnectPlayerSuccess;
  Event<int32_t> OnConnectPlayerError, OnReConnectPlayerError;
  Event<> OnConnectGame, OnConnectGameSuccess, OnReConnectGame, OnReConnectGameSuccess;
  Event<int32_t> OnConnectGameError, OnReConnectGameError;

  // The session has ended, for whatever reason: its error code, and the reply if a login was refused, else none.
  Event<int32_t, const Ref<ResponseData>&> OnAnyLoginFailed;
  Event<int32_t> OnAnyConnectGameFailed;  // The player can't get into the match; the error code.

  void Created() override;
  COMPONENT(ConnectManager, Component)

 private:
  struct LinkAttempts {
    int32_t cookie = 0;          // the number of this attempt, by which answers to older ones are known
    int32_t errCount = 0;        // attempts that have failed since the last success
    double lastAttemptTime = 0;  // the second at which this attempt began, by FrameTime::realNow
    RoutineSlot retry;           // waits for the next attempt
  };
  void Connect(TavNetwork& network, const Text& ip, int32_t port, void (ConnectManager::*linked)(),
               void (ConnectManager::*lost)());
  void Unlink(TavNetwork& network, LinkAttempts& attempts, bool resetErrCount);
  // Counts a failure. False when no attempt is left. `hadSuccess`: the link had stood, so this is the first failure.
  bool TakeNextAttempt(LinkAttempts& attempts, bool hadSuccess);
  void Retry(LinkAttempts& attempts, double wait, std::function<void()> attempt);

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
