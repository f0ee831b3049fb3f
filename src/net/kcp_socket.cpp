#include "net/kcp_socket.h"

#include <chrono>
#include <random>

using asio::ip::udp;
using std::chrono::milliseconds, std::chrono::steady_clock;

static uint32_t Now() {
  return static_cast<uint32_t>(
      std::chrono::duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

std::shared_ptr<NetSocket> NetSocket::OverKcp(size_t bufferSize, int mtu) {
  return std::make_shared<KcpSocket>(NetRunner::Kcp(), bufferSize, mtu);
}

KcpSocket::KcpSocket(NetRunner& runner, size_t bufferSize, int mtu)
    : KcpSocket(runner, bufferSize, mtu, /*conversation=*/std::random_device()(), /*port=*/nullptr, /*peer=*/{}) {}
KcpSocket::KcpSocket(NetRunner& runner, size_t bufferSize, int mtu, uint32_t conversation,
                     std::shared_ptr<UdpPort> port, const Endpoint& peer)
    : AsioSocket(runner, bufferSize),
      myResolver(myContext),
      myPort(std::move(port)),
      myPeer(peer),
      myOwnsPort(!myPort),
      myKcp(conversation, {.mtu = mtu}, *this),
      myWakeTimer(myContext) {}

void KcpSocket::Open(const std::string& ip, int port) {
  Resolve(myResolver, ip, port, [this](std::error_code error, udp::resolver::results_type found) {
    if (error || !IsOpen()) return Fail();
    myPeer = *found.begin();
    myPort = std::make_shared<UdpPort>(myContext);
    std::error_code connectError = myPort->Connect(myPeer);
    if (connectError) return Fail();
    myPort->Start([this, weak = weak_from_this()](const Endpoint&, Bytes datagrams, size_t datagramSize) {
      auto self = weak.lock();
      if (!self) return;
      if (datagrams.empty())  // The peer refuses them.
        Fail();
      else
        OnDatagrams(datagrams, datagramSize);
    });
    SendDue();  // asks the peer until it answers
  });
}

// The datagrams lie one behind the other. Each has `datagramSize` bytes, but the last may be shorter.
void KcpSocket::OnDatagrams(Bytes datagrams, size_t datagramSize) {
  if (!IsOpen() || IsOwnerBusy()) return;  // The peer sends again what has no answer.
  while (!datagrams.empty()) {
    auto datagram = datagrams.first(std::min(datagrams.size(), datagramSize));
    datagrams = datagrams.subspan(datagram.size());
    myKcp.ReceiveDatagram(datagram, Now());  // What can't be read counts as lost; the peer sends it again.
    if (!IsConnected() && myKcp.HasPeerAnswered()) HandleConnected();
  }
  if (myUnread) TellUnread();
  SendDue();
}

// Lets the owner read what OnStream has put into the buffer.
void KcpSocket::TellUnread() {
  HandleReceived(myUnread);
  myUnread = 0;
}

void KcpSocket::OnStream(Bytes data) {
  while (!data.empty() && IsOpen()) {
    size_t part = asio::buffer_copy(FreeBuffer() + myUnread, asio::buffer(data.data(), data.size()));
    myUnread += part;
    data = data.subspan(part);
    if (!data.empty()) TellUnread();  // The buffer is full.
  }
}

void KcpSocket::Write() {
  TakeOutbox(myWriting);
  myKcp.Send(myWriting);
  myWriting.clear();
  if (myKcp.BytesToSend() > kMostUnsent) return Fail();
  SendDue();
}

// Sends what is due and sees to it that it is called when there will be more.
void KcpSocket::SendDue() {
  if (!IsOpen()) return;
  uint32_t now = Now();
  myKcp.Flush(now);
  myPort->Flush(myPeer);
  auto next = myKcp.TimeToNextFlush(now);
  if (!next) return;
  uint32_t wakeAt = now + static_cast<uint32_t>(std::max(*next, 1));
  if (myWakeAt && static_cast<int32_t>(wakeAt - *myWakeAt) >= 0) return;  // The timer is early enough.
  myWakeAt = wakeAt;
  myWakeTimer.expires_after(milliseconds(wakeAt - now));
  myWakeTimer.async_wait(OwningHandler([this](std::error_code error) {
    if (error) return;  // The timer was set anew, or the socket is closed.
    myWakeAt.reset();
    SendDue();
  }));
}

void KcpSocket::CloseTransport() {
  myResolver.cancel();
  myWakeTimer.cancel();
  if (myOwnsPort && myPort) myPort->Close();  // A listener's port serves its other clients, too.
}
