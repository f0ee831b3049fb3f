/*
 * Turns each staff action into one request and sends it through GameNetUtils::PlayerRPC. The type
 * number tells the server what is asked, and the request object carries the arguments. The two
 * bans differ in that number alone, so they share one helper. No state is kept between calls:
 * whatever follows a reply happens in the callbacks that the caller hands in.
 */
#include "gm/gm_requests.h"

#include "gm/records.h"
#include "lobby/records.h"
#include "protocol/req_type.h"

// The server takes three texts in this order. 0 days lift a ban.
static void Ban(int32_t reqType, int32_t playerId, float day, const Text& reason, const Callback<void()>& callback) {
  auto req = New<StringArrayRequest>();
  // The list has no field names, so only the position tells the values apart: player 42 banned for
  // 1.5 days goes out as "42", "1.5" and the reason.
  req->List = {Format("{0}", playerId), Format("{0}", day), reason};
  GameNetUtils::PlayerRPC(reqType, req, IgnoreError, callback);
}

void OperPlayerGMBan::DoOperation(int32_t playerId, float day, const Text& reason, Callback<void()> callback) {
  Ban(ReqType::PLAYER_GM_BAN, playerId, day, reason, callback);
}

void OperPlayerGMBanGame::DoOperation(int32_t playerId, float day, const Text& reason, Callback<void()> callback) {
  Ban(ReqType::PLAYER_GM_BAN_GAME, playerId, day, reason, callback);
}

// Counts in whole seconds where the bans count in days, so a day of silence is 86400 here.
void OperPlayerGMBlockChat::DoOperation(int32_t playerId, int32_t seconds, const Text& reason,
                                        Callback<void()> callback) {
  auto req = New<PlayerGMBlockChatRequest>();
  req->PlayerId = playerId;
  req->BlockSeconds = seconds;
  req->BlockReason = reason;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GM_BLOCK_CHAT, req, IgnoreError, callback);
}

void OperGMPlayerForceDestroyGame::DoOperation(int32_t gameId, Callback<void()> successCallback,
                                               Callback<void()> failedCallback) {
  auto req = New<GMPlayerForceDestroyGameRequest>();
  req->GameId = gameId;
  // PlayerRPC takes the failure handler first, the reverse of this function's parameters. Both
  // have the same type, so the compiler wouldn't notice a swap.
  GameNetUtils::PlayerRPC(ReqType::GM_FORCE_DESTROY_GAME, req, failedCallback, successCallback);
}

void OperGMPlayerQueryLobbyGaMaInfo::DoOperation(Callback<void(const LobbyGaMaInfoResponse&)> successCallback,
                                                 Callback<void(int32_t)> failedCallback) {
  GameNetUtils::PlayerRPC(ReqType::GM_QUERY_LOBBY_GAMA_INFO, New<PlayerRequestData>(), failedCallback, successCallback);
}

void OperGMPlayerUpdateServerVersion::DoOperation(Callback<void(int32_t, const Ref<IntArrayResponse>&)> callback) {
  // One callback gets both outcomes, so the caller has to look at the error code before it reads
  // the reply.
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GM_UPDATE_VERSION, New<PlayerRequestData>(), callback);
}
