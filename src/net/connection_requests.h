#pragma once
// The requests that let the player in and out and measure the way to the servers.

#include "core/callback.h"
#include "core/containers.h"
#include "net/records.h"
#include "protocol/records.h"

using ReplyCallback = Callback<void(const Ref<ResponseData>& rep, int32_t errCode)>;

struct OperPMConnect {
  static void DoOperation(int32_t playerId, int32_t cookie, const Text& version, ReplyCallback callback);
};
struct OperPMReconnect {
  static void DoOperation(int32_t playerId, int32_t cookie, const Text& version, ReplyCallback callback);
};
struct OperGaMaConnect {
  static void DoOperation(int32_t playerId, int32_t cookie, ReplyCallback callback);
};
struct OperLQAddToQueue {
  static void DoOperation(Callback<void(const Ref<IntFloatResponse>& rep, int32_t errCode)> callback);
};
struct OperPing {
  static void DoOperation(Callback<void(const Ref<PlayerPingResponse>& rep, int32_t errCode)> callback);
};
// These two report times that were measured in a match: of its requests, and of its frames. The times are in three
// classes by their length. `countList` tells how many there are of each, and `timeList` has their sums. `index` is the
// number of the period in which they were measured, or 0 for the whole match.
struct OperPingReport {
  static void DoOperation(int32_t playerId, int32_t gameId, int32_t index, const List<int32_t>& countList,
                          const List<float>& timeList);
};
struct OperPlayerFrameRateReport {
  static void DoOperation(int32_t playerId, int32_t gameId, int32_t index, const List<int32_t>& countList,
                          const List<float>& timeList);
};
struct OperPlayerLogout {
  static void DoOperation();
};
