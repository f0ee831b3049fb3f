#pragma once
#include <map>

#include "net/asio_socket.h"
#include "net/kcp.h"
#include "net/udp_port.h"

class KcpSocket final : public AsioSocket, private Kcp::Owner {
 public:
  using Endpoint = UdpPort::Endpoint;
  KcpSocket(NetRunner& runner, size_t bufferSize, int mtu);
  // For a listener: all clients that it accepts share its port.
  KcpSocket(NetRunner& runner, size_t bufferSize, int mtu, uint32_t conversation, std::shared_ptr<UdpPort> port,
            const Endpoint& peer);
  void OnDatagrams(Bytes datagrams, size_t datagramSize);
  uint32_t Conversation() const { return myKcp.Conversation(); }

 private:
  void Open(const std::string& ip, int port) override;
  void Start() override {}
  void Write() override;
  void CloseTransport() override;
  void SendDue();
  void SendToPeer(Bytes datagram) override { myPort->QueueDatagram(datagram, myPeer); }
  void OnStream(Bytes data) override;
  void TellUnread();

  asio::ip::udp::resolver myResolver;
  std::shared_ptr<UdpPort> myPort;
  Endpoint myPeer;
  bool myOwnsPort;
  Kcp myKcp;
  asio::steady_timer myWakeTimer;  // wakes it at myWakeAt, while that is set
  std::optional<uint32_t> myWakeAt;
  std::vector<uint8_t> myWriting;
  size_t myUnread = 0;  // bytes of the stream in the buffer of which the owner hasn't heard yet
};
