#pragma once
#include <string>

#include "core/concurrent_queue.h"
#include "net/net_core.h"

// One connection to a server, used once. Its end is its destruction: what it still has to tell reaches nobody.
class ITavNetClient {
 public:
  virtual ~ITavNetClient() = default;
  virtual bool IsConnected() const = 0;
  // Asynchronous: MessageQueue tells how it went, with CONNECTED or DISCONNECTED.
  virtual void Connect(const std::string& ip, int port) = 0;
  // False when the record can't be sent, mostly because it is too long for a frame.
  virtual bool Send(int32_t handle, int32_t msgTagType, int32_t session, const GSerializable* data) = 0;

  ConcurrentQueue<NetCore::NetMessage> MessageQueue;  // what arrived, in order
};
