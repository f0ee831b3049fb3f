#pragma once
#include <memory>
#include <string>

#include "core/wire.h"

// One end of a connection that carries a stream of bytes, over TCP or KCP. It does its work on a
// thread of its own and forgets an owner that is gone.
class NetSocket {
 public:
  // Hears all on the socket's thread, one event at a time.
  struct Owner {
    virtual ~Owner() = default;
    virtual void OnConnected() = 0;
    virtual void OnDisconnected() = 0;  // refused, closed by the peer or broken; the last event
    // All bytes that are still to be read. Returns how many are done with; -1 breaks the connection.
    virtual int64_t OnData(Bytes window) = 0;
    // Whether so much waits at the owner that nothing more should be read for now. The peer keeps what it sends.
    virtual bool IsBusy() { return false; }
    virtual bool OnTimer() = 0;  // ten times a second while connected; false breaks the connection
  };

  virtual ~NetSocket() = default;
  // These return at once, on any thread.
  virtual void Connect(std::weak_ptr<Owner> owner, const std::string& ip, int port) = 0;
  // Copies them. A peer that leaves some megabytes unread loses its connection.
  virtual void Send(Bytes head, Bytes body) = 0;
  virtual void Close() = 0;  // after what was sent; the owner hears nothing of it

  // `bufferSize` limits how many bytes may wait until their owner is done with them.
  static std::shared_ptr<NetSocket> OverTcp(size_t bufferSize);
  static std::shared_ptr<NetSocket> OverKcp(size_t bufferSize, int mtu);
};
