#pragma once
#include <atomic>
#include <mutex>
#include <vector>

#include "net/net_runner.h"
#include "net/net_socket.h"

// What both kinds of sockets share: what waits to be sent, what waits to be read, and the timer.
class AsioSocket : public NetSocket, public std::enable_shared_from_this<AsioSocket> {
 public:
  void Connect(std::weak_ptr<Owner> owner, const std::string& ip, int port) override;
  void Send(Bytes head, Bytes body) override;
  void Close() override;
  // Begins the work of a socket that a listener accepted. This and all below: on the socket's thread.
  void StartAccepted(std::weak_ptr<Owner> owner);
  bool IsOpen() const { return myState != Closed; }  // also before it is connected

 protected:
  AsioSocket(NetRunner& runner, size_t bufferSize);

  virtual void Open(const std::string& ip, int port) = 0;  // ends in HandleConnected or Fail
  virtual void Start() = 0;                                // the socket is open: begins to read
  virtual void Write() = 0;  // There is something in the outbox. An earlier write may still be on its way.
  virtual void CloseTransport() = 0;

  void HandleConnected();
  void Fail();
  bool IsConnected() const { return myState == Connected; }
  bool IsOwnerBusy() const {
    auto owner = myOwner.lock();
    return owner && owner->IsBusy();
  }
  void TakeOutbox(std::vector<uint8_t>& bytes);  // swaps it for `bytes`, which are empty

  // Where received bytes go, and how many have come there.
  asio::mutable_buffer FreeBuffer() { return asio::buffer(myBuffer) + myFilled; }
  void HandleReceived(size_t size);

  template <class F>
  auto OwningHandler(F handler) {  // keeps this socket until the handler has run
    return [self = shared_from_this(), handler](auto&&... args) { handler(std::forward<decltype(args)>(args)...); };
  }
  // Only a name is looked up, which takes a thread of its own; an address is known at once. In tests without threads a
  // name is an error.
  template <class Resolver, class F>
  void Resolve(Resolver& resolver, const std::string& host, int port, F then) {
    std::error_code isName;
    auto found = resolver.resolve(host, std::to_string(port), Resolver::numeric_host, isName);
    if (!isName || !NetRunner::HasThreads) return then(isName, found);
    resolver.async_resolve(host, std::to_string(port), OwningHandler(then));
  }
  // How many bytes may wait to be sent. Far less gathers while a good link stands still.
  static constexpr size_t kMostUnsent = 1 << 22;
  asio::io_context& myContext;
  NetRunner& myRunner;

 private:
  void CloseNow();
  void ScheduleTick();

  std::weak_ptr<Owner> myOwner;
  enum State { Idle, Connected, Closed };
  std::atomic<State> myState{Idle};
  const size_t myLargestBuffer;
  std::vector<uint8_t> myBuffer;  // small until much comes at once
  size_t myFilled = 0;

  std::mutex myMutex;
  std::vector<uint8_t> myOutbox;
};
