#pragma once
// Requests. A request class is a static DoOperation that tells what it sends and what comes of the
// reply; the rest is done here:
//
//   struct OperPlayerLike {
//     static void DoOperation(int32_t playerId, Callback<void()> callback = {});
//   };
//
//   void OperPlayerLike::DoOperation(int32_t playerId, Callback<void()> callback) {
//     GameNetUtils::PlayerRPC(ReqType::PLAYER_LIKE, playerId, ShowError, [=] {
//       MeSession::MainPlayer()->LikePlayer(playerId);
//       callback();
//     });
//   }
//
// A request goes on the route to the service that it is for, with
// - its code;
// - what it sends: a record, a plain value for the generic record that carries one, {} for a bare RequestData, or
//   nullptr for no record at all. The servers know each request in one of these forms;
// - what an error does: ShowError shows its text, IgnoreError does nothing, or a function of one's own;
// - what is done on success. As its parameters it names what it wants of the reply: `const IntResponse& rep`
//   (without one the reply is broken, which is logged), `const Ref<IntResponse>& rep` (may be null) or
//   `int32_t errCode` (0 for success).
//
//   GameNetUtils::PlayerRPC(ReqType::PLAYER_TEAM_LEAVE, {}, IgnoreError, callback);
//   GameNetUtils::PlayerRPC(ReqType::PLAYER_ADD_CARNIVAL_TICKET, {}, ShowError,
//                           [=](const IntResponse& rep) { callback(rep.Val); });
//
// Where only one function is given, it is called for errors and success alike:
//
//   GameNetUtils::AAARPC(ReqType::AAA_LOGIN, request, callback);

#include "net/handler_arguments.h"
#include "net/net_hooks.h"
#include "protocol/records.h"

class TavNetwork;

inline void ShowError(int32_t errCode) { NetHooks::ShowError(errCode); }
inline void IgnoreError() {}

struct Payload {
  Ref<RequestData> data;

  Payload() : data(New<RequestData>()) {}
  Payload(std::nullptr_t) {}
  template <std::derived_from<RequestData> T>
  Payload(const Ref<T>& record) : data(record) {}
  Payload(std::same_as<bool> auto value) { Carry<BoolRequest>(value); }
  Payload(std::same_as<int32_t> auto value) { Carry<IntRequest>(value); }
  Payload(std::same_as<uint32_t> auto value) { Carry<UIntRequest>(value); }
  Payload(std::same_as<int64_t> auto value) { Carry<LongRequest>(value); }
  Payload(const Text& value) { Carry<StringRequest>(value); }
  Payload(const List<int32_t>& values) {
    auto record = New<IntArrayRequest>();
    record->ValArray = values;
    data = record;
  }

 private:
  template <class T>
  void Carry(const auto& value) {
    auto record = New<T>();
    record->Val = value;
    data = record;
  }
};

// The way to one service. Each request's callback is called once, whatever happens. Besides the server's own error
// codes it gets ERR_UNCONNECTED when the request can't be sent, ERR_DISCONNECT when the connection ends before the
// reply, and ERR_TIME_OUT when the server doesn't answer within 30 seconds. With `retryOnce` the request goes out again
// after the next reconnect, in place of the first two errors.
struct Route {
  using OutcomeCallback = NetCore::NetCallBack;

  template <class F = OutcomeCallback>
  void operator()(int32_t reqType, const Payload& req = nullptr, F callback = {}, bool retryOnce = false) const {
    Send(reqType, req.data, ToOutcome(std::function(std::move(callback))), retryOnce);
  }
  template <class E, class F>
  void operator()(int32_t reqType, const Payload& req, E onError, F onSuccess, bool retryOnce = false) const {
    Send(reqType, req.data,
         Either(ToOutcome(std::function(std::move(onError))), ToOutcome(std::function(std::move(onSuccess)))),
         retryOnce);
  }

  TavNetwork* (*network)();  // null while there is no session object
  int32_t (*handle)();       // the service's address; below 0 while the client knows none
  // Does what goes with each request on this route, and gives the callback that does the rest. The record may be none.
  OutcomeCallback (*prepareRequest)(int32_t reqType, const Ref<RequestData>& req, OutcomeCallback callback);
  // The usual one: the player's input waits from OnRpc to OnRpcResponse.
  static OutcomeCallback RaiseRpcEvents(int32_t reqType, const Ref<RequestData>& req, OutcomeCallback callback);

 private:
  template <class R, class... A>
  static OutcomeCallback ToOutcome(std::function<R(A...)> call) {
    if (!call) return {};
    return [call = std::move(call)]([[maybe_unused]] const Ref<GSerializable>& rep, [[maybe_unused]] int32_t errCode) {
      call(ArgumentFrom<A>(rep, errCode)...);
    };
  }
  static OutcomeCallback Either(OutcomeCallback onError, OutcomeCallback onSuccess);
  void Send(int32_t reqType, const Ref<RequestData>& req, OutcomeCallback callback, bool retryOnce) const;
};

struct GameNetUtils {
  static const Route LogRPC;            // the servers' log
  static const Route AAARPC;            // the account server
  static const Route LQRPC;             // the login queue
  static const Route PlayerManagerRpc;  // lets a player in
  static const Route PlayerRPC;         // the player's own service: all of the lobby
  static const Route GameManagerRpc;    // lets a player into a match
  static const Route GameRPC;           // the match; its requests are stamped with the time, its replies set the clock
};
