#include "net/asio_socket.h"

AsioSocket::AsioSocket(NetRunner& runner, size_t bufferSize)
    : myContext(runner.Context()),
      myRunner(runner),
      myLargestBuffer(bufferSize),
      myBuffer(std::min<size_t>(bufferSize, 1 << 12)) {}  // grows when much comes at once

void AsioSocket::Connect(std::weak_ptr<Owner> owner, const std::string& ip, int port) {
  asio::post(myContext, OwningHandler([this, owner, ip, port] {
               myOwner = owner;
               if (IsOpen()) Open(ip, port);  // unless Close has been called meanwhile
             }));
}

void AsioSocket::StartAccepted(std::weak_ptr<Owner> owner) {
  myOwner = std::move(owner);
  HandleConnected();
}

void AsioSocket::Send(Bytes head, Bytes body) {
  if (!IsOpen()) return;
  bool first, isFull;
  {
    std::lock_guard lock(myMutex);
    first = myOutbox.empty();
    isFull = myOutbox.size() > kMostUnsent;
    if (!isFull) {
      myOutbox.insert(myOutbox.end(), head.begin(), head.end());
      myOutbox.insert(myOutbox.end(), body.begin(), body.end());
    }
  }
  if (isFull) return asio::post(myContext, OwningHandler([this] { Fail(); }));
  // If bytes were waiting already, the Write that was asked for then takes these as well.
  if (first) {
    asio::post(myContext, OwningHandler([this] {
                 if (IsConnected()) Write();
               }));
  }
}

void AsioSocket::TakeOutbox(std::vector<uint8_t>& bytes) {
  std::lock_guard lock(myMutex);
  myOutbox.swap(bytes);
}

void AsioSocket::Close() {
  asio::post(myContext, OwningHandler([this] { CloseNow(); }));
}

void AsioSocket::CloseNow() {
  if (!IsOpen()) return;
  myState = Closed;
  CloseTransport();
}

void AsioSocket::Fail() {
  if (!IsOpen()) return;
  CloseNow();
  if (auto owner = myOwner.lock()) owner->OnDisconnected();
}

void AsioSocket::HandleConnected() {
  if (!IsOpen()) return;
  myState = Connected;
  if (auto owner = myOwner.lock()) owner->OnConnected();
  Start();
  Write();  // what was handed to Send before the connection stood
  ScheduleTick();
}

void AsioSocket::ScheduleTick() {
  myRunner.AtNextTick([this, weak = weak_from_this()] {
    auto self = weak.lock();
    if (!self || !IsConnected()) return;
    auto owner = myOwner.lock();
    if (owner && !owner->OnTimer()) return Fail();  // The owner has heard nothing for too long.
    ScheduleTick();
  });
}

void AsioSocket::HandleReceived(size_t size) {
  if (!IsConnected()) return;
  myFilled += size;
  bool full = myFilled == myBuffer.size();
  auto owner = myOwner.lock();
  int64_t done = owner ? owner->OnData({myBuffer.data(), myFilled}) : -1;  // in bytes; -1 for what nobody can read
  if (done < 0) return Fail();
  myFilled -= static_cast<size_t>(done);
  std::memmove(myBuffer.data(), myBuffer.data() + done, myFilled);
  if (full) myBuffer.resize(std::min(myLargestBuffer, 4 * myBuffer.size()));  // More may wait than fits into it.
}
