#pragma once
// The requests that log in, and those that tie another login to the player's account.

#include "account/records.h"
#include "net/connection_requests.h"
#include "protocol/records.h"

struct OperLogin {
  using Callback = ReplyCallback;
  // `thirdpartyType` is a LoginType or a publisher's channel, `authInfo` the record of credentials that belongs to it.
  static void DoOperation(const Text& thirdpartyType, const Ref<MySerializable>& authInfo, Callback callback);
  static void HandleReq(AAALoginRequest& req);
  static void HandleDeviceData(DeviceData& data);
  static Ref<DeviceData> MakeDeviceData();
};
// Repeats a login that was saved on this device.
struct OperLoginByCookie {
  using Callback = ReplyCallback;
  static void DoOperation(const Text& thirdpartyId, const Text& thirdpartyType, const Text& cookie, Callback callback);
  static void HandleReq(AAALoginByCookieRequest& req);
};
// Logs a member of the staff in as any player. `pwd` is the staff's password.
struct OperLoginByPlayerId {
  using Callback = ReplyCallback;
  static void DoOperation(int32_t playerId, const Text& pwd, Callback callback);
};

// A dialog that tells why the login server has refused something.
void ShowLoginRefusal(const Ref<ResponseData>& rep, int32_t errCode);

// Ties another login to the player's account, which he can then use as well. On an error a dialog tells why, and
// `callback` isn't called. `retryOnce` sends the request again if the link breaks before the reply.
struct OperPlayerBind {
  static void DoOperation(const Text& bindType, const Ref<MySerializable>& bindData, Callback<void()> callback,
                          bool retryOnce);
};
// Asks which player a login already belongs to. The reply has his level, his name and "True" if he has linked that
// login himself; it is empty for a login that nobody has used.
struct OperPlayerQueryBindData {
  static void DoOperation(const Text& thirdpartyType, const Text& thirdpartyId,
                          Callback<void(const Ref<StringArrayResponse>&)> cb);
};
