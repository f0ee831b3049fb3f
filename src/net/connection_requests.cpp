#include "net/connection_requests.h"

#include "net/game_net_utils.h"
#include "protocol/req_type.h"

// `cookie` is the one that the player got with his login. `version` is that of the client, or another one that the
// server has announced since.
static Ref<PMConnectRequest> ConnectRequest(int32_t playerId, int32_t cookie, const Text& version) {
  auto req = New<PMConnectRequest>();
  req->PlayerId = playerId;
  req->Cookie = cookie;
  req->Version = version;
  return req;
}

void OperPMConnect::DoOperation(int32_t playerId, int32_t cookie, const Text& version, ReplyCallback callback) {
  auto req = ConnectRequest(playerId, cookie, version);
  req->ExtData = NetHooks::DeviceData();
  GameNetUtils::PlayerManagerRpc(ReqType::PM_CONNECT, req, callback);
}

void OperPMReconnect::DoOperation(int32_t playerId, int32_t cookie, const Text& version, ReplyCallback callback) {
  GameNetUtils::PlayerManagerRpc(ReqType::PM_RECONNECT, ConnectRequest(playerId, cookie, version), callback);
}

void OperGaMaConnect::DoOperation(int32_t playerId, int32_t cookie, ReplyCallback callback) {
  GameNetUtils::GameManagerRpc(ReqType::GAMA_CONNECT, List<int32_t>{playerId, cookie}, callback);
}

void OperLQAddToQueue::DoOperation(Callback<void(const Ref<IntFloatResponse>&, int32_t)> callback) {
  GameNetUtils::LQRPC(ReqType::LQ_ADD_TO_QUEUE, NetHooks::DeviceId(), callback);
}

void OperPing::DoOperation(Callback<void(const Ref<PlayerPingResponse>&, int32_t)> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_PING, New<PlayerPingRequest>(), callback);
}

// The measured times are in three classes by their length. The servers are told the average of each class, which is 0
// for an empty one. `index` counts the periods of a match from 1; 0 is the match as a whole.
static Ref<DCIntervalTimeReq> IntervalTimes(int32_t playerId, int32_t gameId, int32_t index,
                                            const List<int32_t>& countList, const List<float>& timeList) {
  auto count = [&](size_t i) { return countList.HasIndex(i) ? countList[i] : 0; };
  auto average = [&](size_t i) { return count(i) > 0 ? timeList[i] / static_cast<float>(count(i)) : 0; };
  auto req = New<DCIntervalTimeReq>();
  req->PlayerId = playerId;
  req->GameId = gameId;
  req->Index = index;
  req->Count1 = count(0);
  req->AvgTime1 = average(0);
  req->Count2 = count(1);
  req->AvgTime2 = average(1);
  req->Count3 = count(2);
  req->AvgTime3 = average(2);
  return req;
}

void OperPingReport::DoOperation(int32_t playerId, int32_t gameId, int32_t index, const List<int32_t>& countList,
                                 const List<float>& timeList) {
  GameNetUtils::GameRPC(ReqType::GAME_PING_RECORD, IntervalTimes(playerId, gameId, index, countList, timeList));
}

void OperPlayerFrameRateReport::DoOperation(int32_t playerId, int32_t gameId, int32_t index,
                                            const List<int32_t>& countList, const List<float>& timeList) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_FRAME_RATE_RECORD,
                          IntervalTimes(playerId, gameId, index, countList, timeList));
}

void OperPlayerLogout::DoOperation() { GameNetUtils::PlayerRPC(ReqType::PLAYER_LOGOUT, NetHooks::DeviceData()); }
