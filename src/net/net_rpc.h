#pragma once
#include "core/containers.h"
#include "net/i_tav_net_client.h"

// The requests of one connection that wait for their replies. Main thread.
class NetRpc {
 public:
  // Seconds. A server may be there and still forget a request; the screen that waits for the reply must go on then.
  static constexpr double kReplyTimeOut = 30;

  // The session number of a new request, which its reply will carry. No other waiting request has it, on any network.
  // It lies between 0x800000 and 0xFFFFFF, above all message types.
  static int32_t QueryTemp();

  void RPC(ITavNetClient& client, int32_t handle, int32_t msgType, const GSerializable* data, NetCore::NetCallBack cb);
  void ProcessMsg(const NetCore::NetMessage& reply);
  void GiveUpOverdue();  // answers requests that have waited for too long with ERR_TIME_OUT
  // Answers all that wait with ERR_DISCONNECT.
  void Destroy();

 private:
  struct Waiting {
    NetCore::NetCallBack cb;
    double due = 0;
  };
  Map<int32_t, Waiting> myRpcCBs;
};
