#pragma once
#include <functional>
#include <vector>

#include "core/wire.h"
#include "net/asio.h"

// A UDP socket that hands over datagrams in batches, which is what makes many small ones cheap.
class UdpPort : public std::enable_shared_from_this<UdpPort> {
 public:
  using Endpoint = asio::ip::udp::endpoint;
  // Datagrams of one sender, one after the other, of `each` bytes; the last may be shorter. Without
  // any data: the peer of a connected port refuses them.
  using Receiver = std::function<void(const Endpoint& from, Bytes datagrams, size_t datagramSize)>;

  explicit UdpPort(asio::io_context& context);
  // Sends to one peer, and receives only from it; or waits for everybody's on a port.
  std::error_code Connect(const Endpoint& peer);
  std::error_code Bind(const Endpoint& local);
  int Port() const { return mySocket.local_endpoint().port(); }
  void Start(Receiver receiver);
  void Close();

  // Flush sends what was added since, all to one peer. What the system doesn't take is lost, as on the way.
  void QueueDatagram(Bytes datagram, const Endpoint& to);
  void Flush(const Endpoint& to);

 private:
  std::error_code Open(const Endpoint& like);
  void Read();
  bool ReadBatch();
  bool SendBatch(const Endpoint& to, Bytes datagrams, size_t datagramSize);

  asio::ip::udp::socket mySocket;
  bool myConnected = false;
  bool myBatches = true;  // the system splits a batch by itself
  Receiver myReceiver;
  std::vector<uint8_t> myReceived, mySending;
  size_t myDatagramSize = 0;
};
