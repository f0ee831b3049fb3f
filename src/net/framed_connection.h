#pragma once
#include <atomic>

#include "net/net_core.h"
#include "net/net_socket.h"

// One end of a connection that carries records in frames. Integers are little-endian:
//
//   magic 0xF0F0, payload length (2 bytes each), handle, tag, session (4 each), payload
//
// Frames from a server have no handle. The payload is a record's body, or nothing.
class FramedConnection : public NetSocket::Owner, public std::enable_shared_from_this<FramedConnection> {
 public:
  enum class Role { Client, Server };
  static constexpr size_t kMaxPayload = UINT16_MAX;
  static constexpr size_t kMaxPayloadToClient = 65536 - 12;  // With its header a frame must fit into his buffer.

  ~FramedConnection() override;  // closes the connection
  bool IsConnected() const { return myConnected; }
  // Any thread. False, and logged, when the record can't be written or is too long for a frame.
  bool SendFrame(int32_t handle, int32_t tag, int32_t session, const GSerializable* data);
  // Frames that this process has sent less those that it has read: with both ends in it, those on their way.
  static inline std::atomic<int32_t> FramesOnTheWay{0};

  void OnConnected() override;
  void OnDisconnected() override;
  int64_t OnData(Bytes window) override;
  bool OnTimer() override { return true; }

 protected:
  // Received frames of more than `largest` bytes break the connection.
  FramedConnection(Role end, std::shared_ptr<NetSocket> socket, size_t largest);
  // On the connection's own thread: a received message, whole, or CONNECTED and DISCONNECTED. `size` is that of its
  // frame, in bytes.
  virtual void Deliver(NetCore::NetMessage msg, size_t size) = 0;

  const std::shared_ptr<NetSocket> mySocket;

 private:
  const Role myRole;
  const size_t myMaxFrameSize;
  std::atomic<bool> myConnected{false};
};
