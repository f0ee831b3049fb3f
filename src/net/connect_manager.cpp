#include "net/connect_manager.h"

#include "core/language_manager.h"
#include "engine/register_component.h"
#include "net/connection_requests.h"
#include "net/me_session.h"
#include "net/my_tav_network.h"
#include "net/net_hooks.h"
#include "protocol/err_code.h"

REGISTER_COMPONENT(ConnectManager)

static TavNetwork& PlayerNetwork() { return *MyTavNetwork::Instance()->PlayerNetwork; }
static TavNetwork& GameNetwork() { return *MyTavNetwork::Instance()->GameNetwork; }

void ConnectManager::Created() {
  OnAAALinkFailed.Add(this, [this] { OnAnyLoginFailed(ErrCode::AAA_LINK_ERROR, /*rep=*/nullptr); });
  OnPlayerLinkFailed.Add(this, [this] { OnAnyLoginFailed(ErrCode::PLAYER_LINK_ERROR, /*rep=*/nullptr); });
  OnGameLinkFailed.Add(this, [this] { OnAnyLoginFailed(ErrCode::GAME_LINK_ERROR, /*rep=*/nullptr); });
  OnLoginError.Add(this, [this](int32_t errCode, const Ref<ResponseData>& rep) { OnAnyLoginFailed(errCode, rep); });
  for (auto* error : {&OnConnectPlayerError, &OnReConnectPlayerError})
    error->Add(this, [this](int32_t errCode) { OnAnyLoginFailed(errCode, /*rep=*/nullptr); });
  for (auto* error : {&OnConnectGameError, &OnReConnectGameError})
    error->Add(this, [this](int32_t errCode) { OnAnyConnectGameFailed(errCode); });
}

// ---- what all links share

void ConnectManager::Connect(TavNetwork& network, const Text& ip, int32_t port, void (ConnectManager::*linked)(),
                             void (ConnectManager::*lost)()) {
  network.CloseListener = network.ErrorListener = [=, this](const NetCore::NetMessage&) { (this->*lost)(); };
  // This is called only once the link stands, so its reply and error code tell nothing. Failures reach the listeners.
  network.Connect(ip, port, [=, this](const Ref<GSerializable>&, int32_t) { (this->*linked)(); });
}

void ConnectManager::Unlink(TavNetwork& network, LinkAttempts& attempts, bool resetErrCount) {
  ++attempts.cookie;      // Answers to an earlier attempt are ignored from now on.
  attempts.retry.Stop();  // Otherwise a player who has logged out would soon be linked again.
  if (resetErrCount) attempts.errCount = 0;
  network.CloseListener = network.ErrorListener = nullptr;  // An end that the client wants is no failure.
  network.Close();
}

// The account link and the player link are made one after the other, on the same network.
void ConnectManager::UnlinkAAA(bool resetErrCount) { UnlinkPlayer(resetErrCount); }

void ConnectManager::UnlinkPlayer(bool resetErrCount) {
  Status = ConnectStatus::NoneLink;
  Unlink(PlayerNetwork(), myPlayerLinkAttempts, resetErrCount);
}

void ConnectManager::UnlinkGame(bool resetErrCount) {
  GameStatus = GameConnectStatus::NoneLink;
  Unlink(GameNetwork(), myGameLinkAttempts, resetErrCount);
}

void ConnectManager::EndGame() {
  MeSession::Instance()->ResetGame();
  UnlinkGame(/*resetErrCount=*/true);
}

void ConnectManager::EndSession() {
  UnlinkPlayer(/*resetErrCount=*/true);
  UnlinkGame(/*resetErrCount=*/true);
  MeSession::Instance()->ResetAll();
}

bool ConnectManager::TakeNextAttempt(LinkAttempts& attempts, bool hadSuccess) {
  attempts.errCount = hadSuccess ? 1 : attempts.errCount + 1;
  return attempts.errCount <= LINK_RETRY_COUNT;
}

void ConnectManager::Retry(LinkAttempts& attempts, double wait, std::function<void()> attempt) {
  // Both are parameters, as the routine lives longer than the lambda and what that captures.
  Run(attempts.retry, [](double wait, std::function<void()> attempt) -> Routine {
    co_await RealSeconds(wait);
    attempt();
  }(wait, std::move(attempt)));
}

// In seconds. Attempts begin ten seconds apart; a link that has stood for longer is made anew at once.
static double TimeToNextAttempt(double lastAttemptTime) {
  constexpr double kAtOnce = 0.1;
  return std::max(kAtOnce, ConnectManager::LINK_RETRY_DELAY - (FrameTime::realNow - lastAttemptTime));
}

// ---- the account link and the logins

void ConnectManager::LinkAAA(int32_t errCount) {
  bool hadBegun = Status != ConnectStatus::NoneLink;
  UnlinkAAA(/*resetErrCount=*/false);
  // What the session knows of the earlier login goes, as somebody else may log in this time.
  if (hadBegun) MeSession::Instance()->ResetAll();
  myPlayerLinkAttempts.errCount = errCount;
  Status = ConnectStatus::LinkAAA;
  Connect(PlayerNetwork(), NetHooks::ServerIp(), NetHooks::ServerPort(), &ConnectManager::AAALinkMade,
          &ConnectManager::AAALinkLost);
  OnLinkAAA(errCount);
}

void ConnectManager::AAALinkMade() {
  Status = ConnectStatus::AAALinked;
  OnAAALinked();
}

void ConnectManager::AAALinkLost() {
  if (!TakeNextAttempt(myPlayerLinkAttempts, /*hadSuccess=*/false)) {
    EndSession();
    return OnAAALinkFailed();
  }
  Status = ConnectStatus::NoneLink;
  // The next attempt always waits for the whole delay. Only the other two links are made anew at once when they have
  // stood for long: the player uses them, while this one only serves for the login.
  Retry(myPlayerLinkAttempts, LINK_RETRY_DELAY, [this] { LinkAAA(myPlayerLinkAttempts.errCount); });
  OnAAALinkError();
}

void ConnectManager::Login(const Text& thirdpartyType, const Ref<MySerializable>& authInfo) {
  StartLogin(thirdpartyType, [&](auto callback) { NetHooks::Login(thirdpartyType, authInfo, callback); });
}

void ConnectManager::LoginByCookie(const Text& thirdpartyId, const Text& thirdpartyType, const Text& cookie) {
  StartLogin(thirdpartyType,
             [&](auto callback) { NetHooks::LoginByCookie(thirdpartyId, thirdpartyType, cookie, callback); });
}

void ConnectManager::LoginByPlayerId(int32_t playerId, const Text& pwd) {
  // Without a type LoginCallback stores nothing of this login.
  StartLogin(Absent, [&](auto callback) { NetHooks::LoginByPlayerId(playerId, pwd, callback); });
}

void ConnectManager::StartLogin(const Text& thirdpartyType, const Send& send) {
  if (Status != ConnectStatus::AAALinked) return LogUtils::Error("AAA not linked while login");
  Status = ConnectStatus::Login;
  OnLogin();
  send([=, this](const Ref<GSerializable>& rep, int32_t errCode) { LoginCallback(thirdpartyType, rep, errCode); });
}

// Without a `thirdpartyType`, a member of the staff has logged in as a player by that player's id. The device must not
// do so again at its next start, so the cookie isn't stored.
void ConnectManager::LoginCallback(const Text& thirdpartyType, const Ref<GSerializable>& rep, int32_t errCode) {
  auto login = rep.As<AAALoginResponse>();
  if (errCode == 0 && !login) errCode = NetCore::ErrCode::ERR_INVALID_DATA;
  if (errCode != 0) {
    bool isCookieWrong = errCode == ErrCode::AAA_ACCOUNT_NOT_EXIST || errCode == ErrCode::AAA_PASSWORD_ERROR;
    if (isCookieWrong && !thirdpartyType.IsAbsent()) NetHooks::ClearCookie(thirdpartyType);
    LogUtils::Error("Login error, errcode: {}", LanguageManager::GetErrText(errCode));
    EndSession();
    return OnLoginError(errCode, rep.As<ResponseData>());
  }
  auto& me = *MeSession::Instance();
  me.PlayerServerIp = login->Ip;
  me.PlayerServerPort = login->Port;
  me.PlayerManagerHandle = login->ManagerHandle;
  me.PlayerId = login->PlayerId;
  me.PlayerCookie = login->Cookie;
  me.AccountData = login->AccountData;
  if (!thirdpartyType.IsAbsent()) NetHooks::SaveCookie(login->ThirdpartyId, login->ThirdpartyType, login->LoginCookie);
  Status = ConnectStatus::LoginComplete;
  OnLoginSuccess();
  LinkPlayer();
}

void ConnectManager::LoginQueue(std::function<void()> callback) {
  auto ask = [=, this] {
    OperLQAddToQueue::DoOperation([=, this](const Ref<IntFloatResponse>& rep, int32_t errCode) {
      if (errCode == 0 && !rep) errCode = NetCore::ErrCode::ERR_INVALID_DATA;
      if (errCode != 0) return OnLoginQueueError(errCode);
      int32_t playersBefore = rep->iVal;
      float waitSeconds = rep->fVal;
      // Whoever shows the queue calls `callback` when it is the player's turn.
      OnLoginQueue(playersBefore, waitSeconds, callback);
    });
  };
  myQueueLink.Link(ask, [this] { OnLoginQueueError(ErrCode::AAA_LINK_ERROR); });
}

void PrelinkOperation::LinkSuccessHandler() { StopWaitingAndCall(mySucessHandler); }
void PrelinkOperation::LinkFailedHandler() { StopWaitingAndCall(myFailedHandler); }

void PrelinkOperation::Link(Callback<void()> successHandler, Callback<void()> failedHandler) {
  mySucessHandler = std::move(successHandler);
  myFailedHandler = std::move(failedHandler);
  auto& connect = *ConnectManager::Instance();
  bool hasNoLink = connect.Status == ConnectStatus::NoneLink;
  bool isLinking = connect.Status == ConnectStatus::LinkAAA;
  // The account link stands, or the client is further already.
  if (!hasNoLink && !isLinking) return StopWaitingAndCall(mySucessHandler);
  connect.OnAAALinked.Add(this, &PrelinkOperation::LinkSuccessHandler);
  connect.OnAAALinkFailed.Add(this, &PrelinkOperation::LinkFailedHandler);
  if (hasNoLink) connect.LinkAAA(/*errCount=*/0);
}

// `handler` is a copy, as it may call Link again, which sets new ones.
void PrelinkOperation::StopWaitingAndCall(Callback<void()> handler) {
  ConnectManager::Instance()->OnAAALinked.Remove(this, &PrelinkOperation::LinkSuccessHandler);
  ConnectManager::Instance()->OnAAALinkFailed.Remove(this, &PrelinkOperation::LinkFailedHandler);
  handler();
}

// ---- the player link

void ConnectManager::LinkPlayer() {
  UnlinkPlayer(/*resetErrCount=*/false);  // ends the account link, or an earlier attempt
  myPlayerLinkAttempts.lastAttemptTime = FrameTime::realNow;
  Status = ConnectStatus::LinkPlayer;
  auto& me = *MeSession::Instance();
  Connect(PlayerNetwork(), me.PlayerServerIp, me.PlayerServerPort, &ConnectManager::PlayerLinkMade,
          &ConnectManager::PlayerLinkLost);
  OnLinkPlayer(myPlayerLinkAttempts.errCount);
}

void ConnectManager::PlayerLinkMade() {
  Status = ConnectStatus::PlayerLinked;
  OnPlayerLinked();

  auto& me = *MeSession::Instance();
  bool isReconnect = bool(me.Player());  // The record is still here from an earlier link.
  Status = isReconnect ? ConnectStatus::ReConnectPlayer : ConnectStatus::ConnectPlayer;
  (isReconnect ? OnReConnectPlayer : OnConnectPlayer)();
  auto answered = [=, this, cookie = myPlayerLinkAttempts.cookie](const Ref<ResponseData>&, int32_t errCode) {
    if (cookie != myPlayerLinkAttempts.cookie) return;  // The link has been ended or made anew since.
    if (errCode != 0) {
      EndSession();
      return (isReconnect ? OnReConnectPlayerError : OnConnectPlayerError)(errCode);
    }
    Status = ConnectStatus::Success;
    myPlayerLinkAttempts.errCount = 0;
    (isReconnect ? OnReConnectPlayerSuccess : OnConnectPlayerSuccess)();
  };
  if (isReconnect) {
    // A server that has announced another version since the connect (MsgPlayerServerVersionUpdate) is told that version
    // and not the client's own.
    Text version = me.ServerVersion().empty() ? NetHooks::Version() : me.ServerVersion();
    OperPMReconnect::DoOperation(me.PlayerId, me.PlayerCookie, version, answered);
  } else {
    OperPMConnect::DoOperation(me.PlayerId, me.PlayerCookie, NetHooks::Version(), answered);
  }
}

void ConnectManager::PlayerLinkLost() {
  // After a link that had worked, the failures are counted anew.
  if (!TakeNextAttempt(myPlayerLinkAttempts, /*hadSuccess=*/Status == ConnectStatus::Success)) {
    EndSession();
    return OnPlayerLinkFailed();
  }
  Status = ConnectStatus::LoginComplete;  // The login still holds; only the player link is made anew.
  Retry(myPlayerLinkAttempts, TimeToNextAttempt(myPlayerLinkAttempts.lastAttemptTime), [this] { LinkPlayer(); });
  OnPlayerLinkError();
}

// ---- the game link

void ConnectManager::LinkGame(bool isRelink) {
  UnlinkGame(/*resetErrCount=*/false);
  if (!isRelink) myGameLinkAttempts.errCount = 0;
  myGameLinkAttempts.lastAttemptTime = FrameTime::realNow;
  myIsGameRelink = isRelink;
  GameStatus = GameConnectStatus::Linking;
  auto& me = *MeSession::Instance();
  Connect(GameNetwork(), me.GameServerIp, me.GameServerPort, &ConnectManager::GameLinkMade,
          &ConnectManager::GameLinkLost);
  OnLinkGame(myGameLinkAttempts.errCount);
}

void ConnectManager::GameLinkMade() {
  GameStatus = GameConnectStatus::Linked;
  OnGameLinked();

  auto& me = *MeSession::Instance();
  bool isReconnect = myIsGameRelink;
  GameStatus = isReconnect ? GameConnectStatus::Reconnecting : GameConnectStatus::Connecting;
  (isReconnect ? OnReConnectGame : OnConnectGame)();
  auto answered = [=, this, cookie = myGameLinkAttempts.cookie](const Ref<ResponseData>&, int32_t errCode) {
    if (cookie != myGameLinkAttempts.cookie) return;  // The link has been ended or made anew since.
    if (errCode != 0) {
      EndGame();
      return (isReconnect ? OnReConnectGameError : OnConnectGameError)(errCode);
    }
    GameStatus = GameConnectStatus::Success;
    myGameLinkAttempts.errCount = 0;
    (isReconnect ? OnReConnectGameSuccess : OnConnectGameSuccess)();
  };
  // The request is the same for a reconnect: only the statuses and events differ.
  OperGaMaConnect::DoOperation(me.PlayerId, me.GameCookie, answered);
}

void ConnectManager::GameLinkLost() {
  auto before = std::exchange(GameStatus, GameConnectStatus::NoneLink);
  bool canGoBack = MeSession::MainGame() && NetHooks::CanReconnect(MeSession::MainGame());
  if (!canGoBack) return OnGameLinkDropped(/*hadStood=*/before != GameConnectStatus::Linking);
  if (!TakeNextAttempt(myGameLinkAttempts, /*hadSuccess=*/before == GameConnectStatus::Success)) {
    EndSession();
    return OnGameLinkFailed();
  }
  Retry(myGameLinkAttempts, TimeToNextAttempt(myGameLinkAttempts.lastAttemptTime),
        [this] { LinkGame(/*isRelink=*/true); });
  OnGameLinkError();
}
