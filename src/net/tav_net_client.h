#pragma once
#include "net/framed_connection.h"
#include "net/heart_beat.h"
#include "net/i_tav_net_client.h"

// The client's end of a connection over TCP or KCP. Its records are read on the connection's own thread.
class TavNetClient final : public ITavNetClient, public FramedConnection {
 public:
  TavNetClient(bool kcp, const NetConfig& config);
  bool IsConnected() const override { return FramedConnection::IsConnected(); }
  void Connect(const std::string& ip, int port) override { mySocket->Connect(weak_from_this(), ip, port); }
  bool Send(int32_t handle, int32_t msgTagType, int32_t session, const GSerializable* data) override {
    return SendFrame(handle, msgTagType, session, data);
  }

 private:
  void OnConnected() override;
  void OnDisconnected() override;
  bool OnTimer() override { return !myHeartBeat.DriveOnce(); }
  void Deliver(NetCore::NetMessage msg, size_t size) override;
  void SendConnectionMessage(int32_t msgType);

  const bool myKcp;
  HeartBeat myHeartBeat;
};
