#include "net/player_rpc_retry_manager.h"

#include "engine/register_component.h"
#include "net/connect_manager.h"
#include "net/game_net_utils.h"
#include "net/me_session.h"

REGISTER_COMPONENT(PlayerRPCRetryManager)

void PlayerRPCRetryManager::Created() {
  ConnectManager::Instance()->OnReConnectPlayerSuccess.Add(this, &PlayerRPCRetryManager::ReconnectPlayerSuccessHandler);
}

void PlayerRPCRetryManager::PushReq(int32_t reqType, const Ref<RequestData>& data, NetCore::NetCallBack callback,
                                    int32_t playerId) {
  ReqTaskQueue.push_back({reqType, data, std::move(callback), playerId});
}

// Sends the requests that have waited for the new link. Those of a player who was logged in before are dropped without
// an answer: the screens that sent them are gone.
void PlayerRPCRetryManager::ReconnectPlayerSuccessHandler() {
  int32_t player = MeSession::Instance()->PlayerId;
  std::erase_if(ReqTaskQueue, [&](auto& task) { return task.PlayerId != player; });
  TryDequeueTask();
}

void PlayerRPCRetryManager::TryDequeueTask() {
  if (ReqTaskQueue.empty()) return LogUtils::Info("TaskQueue empty");
  auto task = std::move(ReqTaskQueue.front());
  ReqTaskQueue.pop_front();
  LogUtils::Info("Retry RPC, reqType:{}", task.ReqType);
  GameNetUtils::PlayerRPC(task.ReqType, task.Data, [=, this](const Ref<GSerializable>& rep, int32_t errCode) {
    LogUtils::Info("Retry RPC Response, reqType:{}, ec:{}", task.ReqType, errCode);
    Guard([&] {
      if (task.Callback) task.Callback(rep, errCode);
    });
    // The requests go out one by one, each after the reply to the one before.
    TryDequeueTask();
  });
}
