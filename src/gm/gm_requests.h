#pragma once
// The staff's requests over the player's own link. Those of the staff's link are in gm_link.h.

#include "core/callback.h"
#include "core/containers.h"

struct IntArrayResponse;
struct LobbyGaMaInfoResponse;

// ---- These act on a player. 0 days lift a ban. A failure shows nothing, and `callback` isn't called.

struct OperPlayerGMBan {
  static void DoOperation(int32_t playerId, float day, const Text& reason, Callback<void()> callback);
};
struct OperPlayerGMBanGame {
  static void DoOperation(int32_t playerId, float day, const Text& reason, Callback<void()> callback);
};
struct OperPlayerGMBlockChat {
  static void DoOperation(int32_t playerId, int32_t seconds, const Text& reason, Callback<void()> callback);
};

// ---- matches and servers

struct OperGMPlayerForceDestroyGame {
  static void DoOperation(int32_t gameId, Callback<void()> successCallback, Callback<void()> failedCallback);
};
struct OperGMPlayerQueryLobbyGaMaInfo {
  static void DoOperation(Callback<void(const LobbyGaMaInfoResponse&)> successCallback,
                          Callback<void(int32_t errCode)> failedCallback = {});
};
struct OperGMPlayerUpdateServerVersion {  // the reply names the nodes
  static void DoOperation(Callback<void(int32_t errCode, const Ref<IntArrayResponse>& rep)> callback);
};
