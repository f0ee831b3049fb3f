#pragma once
#include <functional>
#include <vector>

#include "core/wire.h"
#include "net/asio.h"

// A UDP socket that hands over datagrams in batches, which is what makes many small ones cheap.
class UdpPort : public std::enable_shared_from_this<UdpPort> {
 public:
  using Endpoint = asio::ip::udp::endpoint;
  // Gets datagrams of one sender, one behind the other. Each has `datagramSize` bytes, but the last may be shorter.
  // Without any bytes it means that the peer of a connected port refuses datagrams: nobody listens there.
  using Receiver = std::function<void(const Endpoint& from, Bytes datagrams, size_t datagramSize)>;

  explicit UdpPort(asio::io_context& context);
  // Connect: the port sends to one peer, and receives only from it. Bind: it receives from everybody, at this address.
  std::error_code Connect(const Endpoint& peer);
  std::error_code Bind(const Endpoint& local);
  int Port() const { return mySocket.local_endpoint().port(); }
  void Start(Receiver receiver);
  void Close();

  // Flush sends all that was queued since the last time, to one peer. What the system doesn't take is lost, as a
  // datagram can be lost on its way.
  void QueueDatagram(Bytes datagram, const Endpoint& to);
  void Flush(const Endpoint& to);

 private:
  std::error_code Open(const Endpoint& like);
  void Read();
  bool ReadBatch();
  bool SendBatch(const Endpoint& to, Bytes datagrams, size_t datagramSize);

  asio::ip::udp::socket mySocket;
  bool myConnected = false;
  bool myBatches = true;  // The system can split a batch into datagrams by itself.
  Receiver myReceiver;
  std::vector<uint8_t> myReceived, mySending;
  size_t myDatagramSize = 0;
};
