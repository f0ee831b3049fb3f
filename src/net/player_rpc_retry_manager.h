#pragma once
#include <deque>

#include "engine/world.h"
#include "net/net_core.h"
#include "protocol/message_bases.h"

// Requests to the player server that met no connection. They are sent again, one after the other, when it is back.
class PlayerRPCRetryManager : public MonoSingleton<PlayerRPCRetryManager> {
 public:
  // It is sent only if the same player is still logged in when the connection is back.
  void PushReq(int32_t reqType, const Ref<RequestData>& data, NetCore::NetCallBack callback, int32_t playerId);

  void Created() override;
  COMPONENT(PlayerRPCRetryManager, Component)

 private:
  struct ReqTask {
    int32_t ReqType = 0;
    Ref<RequestData> Data;
    NetCore::NetCallBack Callback;
    int32_t PlayerId = 0;
  };
  void ReconnectPlayerSuccessHandler();
  void TryDequeueTask();
  std::deque<ReqTask> ReqTaskQueue;
};
