/*
 * Sends requests to the servers, each over a Route that knows its network, how to look up the
 * service's address, and what to wrap around the callback. Route::Send checks network and address,
 * optionally arms one retry, lets the route wrap the callback, and then hands the request to the
 * network. The reply runs back through these layers from the outermost to the caller's callback.
 * Network and address are looked up anew at each send, so the routes can stay constant while
 * sessions come and go.
 */
#include "net/game_net_utils.h"

#include "core/time_manager.h"
#include "net/connect_manager.h"
#include "net/game_rpc_events.h"
#include "net/me_session.h"
#include "net/my_event_manager.h"
#include "net/my_tav_network.h"
#include "net/net_clock.h"
#include "net/player_rpc_retry_manager.h"
#include "protocol/const.h"
#include "protocol/req_type.h"

using Outcome = Route::OutcomeCallback;
using NetError = NetCore::ErrCode;

// Exceptions derived from std::exception end here, so the wrappers below still raise their closing
// event after a callback has thrown. An empty callback is allowed.
static void CallOrLog(const Outcome& callback, int32_t reqType, const Ref<GSerializable>& rep, int32_t errCode) {
  try {
    if (callback) callback(rep, errCode);
  } catch (const std::exception& error) {
    LogUtils::Error("reqType:{}:{}", FormatReqId(reqType), error.what());
  }
}

static Outcome KeepCallback(int32_t, const Ref<RequestData>&, Outcome callback) { return callback; }

// Between the two events the player's input waits.
Outcome Route::RaiseRpcEvents(int32_t reqType, const Ref<RequestData>&, OutcomeCallback callback) {
  MyEventManager::OnRpc(reqType);
  return [=](const Ref<GSerializable>& rep, int32_t errCode) {
    CallOrLog(callback, reqType, rep, errCode);
    MyEventManager::OnRpcResponse(reqType);
  };
}

// For requests to the match. The player's input doesn't wait for their replies.
static Outcome StampTime(int32_t reqType, const Ref<RequestData>& req, Outcome callback) {
  // Stamped before the request is handed to the network. Records of other types go out without a
  // time.
  if (auto command = req.As<GameRequestData>()) command->Time = TimeManager::GetTime();
  GameRpcEvents::OnSent(reqType);
  // `sent` is fixed when this lambda is made, just before the request goes out. A difference of
  // 0.25 reaches OnPing as 250.
  return [=, sent = NetClock::Now()](const Ref<GSerializable>& rep, int32_t errCode) {
    Guard([&] { MyEventManager::OnPing(static_cast<int64_t>((NetClock::Now() - sent) * 1000)); });
    auto reply = rep.As<GameResponseData>();
    if (reply && !MeSession::Instance()->IsWatchingVideo) {  // A recorded match has its own times.
      if (reply->NowTime != 0)
        TimeManager::HandleServerTime(reply->NowTime);
      else
        LogUtils::Error("rep NowTime == 0, rep: {}", reply->GetClass().name);
    }
    // Comes after the clock is set, so that the callback already works with the server's time.
    CallOrLog(callback, reqType, rep, errCode);
    GameRpcEvents::OnAnswered(reqType);
  };
}

template <auto Network>
static TavNetwork* NetworkOf() {
  return MyTavNetwork::Instance() ? ((*MyTavNetwork::Instance()).*Network).get() : nullptr;
}
template <auto Handle>
static int32_t SessionHandle() {
  // The -1 makes Send answer with ERR_UNCONNECTED.
  return MeSession::Instance() ? (*MeSession::Instance()).*Handle : -1;
}
template <int32_t Handle>
static int32_t Fixed() {
  return Handle;
}

constexpr auto kPlayerNetwork = NetworkOf<&MyTavNetwork::PlayerNetwork>;
constexpr auto kGameNetwork = NetworkOf<&MyTavNetwork::GameNetwork>;
constexpr auto kAnnounced = Route::RaiseRpcEvents;
// constinit has the routes ready before any dynamic initialization, so static objects elsewhere
// can use them regardless of order.
constinit const Route GameNetUtils::LogRPC{kPlayerNetwork, Fixed<Const::LOCAL_LOG_HANDLE>, KeepCallback};
constinit const Route GameNetUtils::AAARPC{kPlayerNetwork, Fixed<Const::AAA_HANDLE>, kAnnounced};
constinit const Route GameNetUtils::LQRPC{kPlayerNetwork, Fixed<Const::LQ_HANDLE>, kAnnounced};
constinit const Route GameNetUtils::PlayerManagerRpc{kPlayerNetwork, SessionHandle<&MeSession::PlayerManagerHandle>,
                                                     kAnnounced};
constinit const Route GameNetUtils::PlayerRPC{kPlayerNetwork, SessionHandle<&MeSession::PlayerHandle>, kAnnounced};
constinit const Route GameNetUtils::GameManagerRpc{kGameNetwork, SessionHandle<&MeSession::GameManagerHandle>,
                                                   kAnnounced};
constinit const Route GameNetUtils::GameRPC{kGameNetwork, SessionHandle<&MeSession::GameHandle>, StampTime};

Outcome Route::Either(OutcomeCallback onError, OutcomeCallback onSuccess) {
  return [=](const Ref<GSerializable>& rep, int32_t errCode) {
    // Code 0 picks onSuccess, any other code onError. If the chosen one is empty, nothing is
    // called.
    auto& next = errCode ? onError : onSuccess;
    if (next) next(rep, errCode);
  };
}

// With `retryOnce` a request that meets no connection goes out once more, after the next reconnect. That is for
// PlayerRPC alone, as the retry manager sends all requests by that route.
void Route::Send(int32_t reqType, const Ref<RequestData>& req, OutcomeCallback callback, bool retryOnce) const {
  auto* targetNetwork = network();
  int32_t service = handle();
  // Without a service the session has ended, so that `retryOnce` would wait in vain.
  if (!targetNetwork || service < 0) return CallOrLog(callback, reqType, /*rep=*/nullptr, NetError::ERR_UNCONNECTED);
  if (retryOnce) {
    // Copies the caller's callback before it is wrapped below, and the id of the player who asked,
    // which may differ by the time of the reconnect.
    auto sendLater = [=, player = MeSession::Instance()->PlayerId] {
      PlayerRPCRetryManager::Instance()->PushReq(reqType, req, callback, player);
    };
    if (ConnectManager::Instance()->Status != ConnectStatus::Success) return sendLater();
    callback = [=](const Ref<GSerializable>& rep, int32_t errCode) {
      if (errCode == NetError::ERR_UNCONNECTED || errCode == NetError::ERR_DISCONNECT) return sendLater();
      if (callback) callback(rep, errCode);
    };
  }
  // Wrapped last, so the events enclose the retry: a request that is put off after sending still
  // gets its OnRpcResponse.
  callback = prepareRequest(reqType, req, std::move(callback));
  targetNetwork->RPC(service, reqType, req, [=](const Ref<GSerializable>& rep, int32_t errCode) {
    if (callback && !World::IsShuttingDown()) callback(rep, errCode);
  });
}
