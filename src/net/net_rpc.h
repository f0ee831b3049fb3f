#pragma once
#include "core/containers.h"
#include "net/i_tav_net_client.h"

// The requests of one connection that wait for their replies. Main thread.
class NetRpc {
 public:
  static constexpr double kReplyTimeOut =
      30;  // seconds; else a request that a living server forgets would hold its screen

  // A number that no waiting request of any network has: 0x800000 to 0xFFFFFF, above all message types.
  static int32_t QueryTemp();

  void RPC(ITavNetClient& client, int32_t handle, int32_t msgType, const GSerializable* data, NetCore::NetCallBack cb);
  void ProcessMsg(const NetCore::NetMessage& reply);
  void GiveUpOverdue();  // with ERR_TIME_OUT
  // Answers all that wait with ERR_DISCONNECT.
  void Destroy();

 private:
  struct Waiting {
    NetCore::NetCallBack cb;
    double due = 0;
  };
  Map<int32_t, Waiting> myRpcCBs;
};
