#pragma once
// The requests that log in, and those that tie another login to the player's account.

#include "account/records.h"
#include "net/connection_requests.h"
#include "protocol/records.h"

struct OperLogin {
  using Callback = ReplyCallback;
  // `authInfo` is the credentials' record for that type.
  static void DoOperation(const Text& thirdpartyType, const Ref<MySerializable>& authInfo, Callback callback);
  static void HandleReq(AAALoginRequest& req);
  static void HandleDeviceData(DeviceData& data);
  static Ref<DeviceData> MakeDeviceData();
};
struct OperLoginByCookie {
  using Callback = ReplyCallback;
  static void DoOperation(const Text& thirdpartyId, const Text& thirdpartyType, const Text& cookie, Callback callback);
  static void HandleReq(AAALoginByCookieRequest& req);
};
struct OperLoginByPlayerId {
  using Callback = ReplyCallback;
  static void DoOperation(int32_t playerId, const Text& pwd, Callback callback);
};

// The player's account can then be logged in to that way, too. An error shows its text and calls nobody.
struct OperPlayerBind {
  static void DoOperation(const Text& bindType, const Ref<MySerializable>& bindData, Callback<void()> callback,
                          bool retryOnce);
};
struct OperPlayerQueryBindData {
  static void DoOperation(const Text& thirdpartyType, const Text& thirdpartyId,
                          Callback<void(const Ref<StringArrayResponse>&)> cb);
};
