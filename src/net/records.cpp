#include "net/records.h"

#include "protocol/register_records.h"

// A record that isn't listed can't be sent or read. The order of the list doesn't matter.
void RegisterNetRecords() {
  RegisterRecords<AAALoginResponse, PMConnectResponse, PlayerConnectMsg, LogRequest, DCIntervalTimeReq, PMAliveResponse,
                  PlayerPingRequest, PlayerPingResponse, PlayerReplaceMsg, PlayerTransferRequest, PMCreateRequest,
                  PMCreateResponse, PMLoginPrepareRequest, ClusterNodeInfo, PMCreatePlayerRequest,
                  PMCreateStandardPlayerRequest, PMConnectRequest, LobbyReEnterMsg, LobbyStartGameMsg, BroadcastRequest,
                  BroadcastToAllRequest, HttpGetRequest, HttpPostRequest, HttpResponse, BroadcastAddPlayerRequest,
                  BroadcastAddPlayerManagerRequest, ScheduleRequestData, ScheduleRegisterRequest, ScheduleRequest>();
}
