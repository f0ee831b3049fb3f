#include "net/udp_port.h"

#include <netinet/udp.h>
#include <sys/socket.h>

#include <algorithm>

namespace {
constexpr size_t kMaxBatchSize = 65'000;  // bytes
constexpr size_t kMaxDatagrams = 64;      // in a batch
constexpr size_t kMaxBatchesInARow = 64;
constexpr int kSystemBufferSize = 4 << 20;  // bytes that can wait while this thread is busy
}  // namespace

UdpPort::UdpPort(asio::io_context& context) : mySocket(context), myReceived(1 << 16) {}

// Opens the socket for the kind of address that `like` has, IPv4 or IPv6.
std::error_code UdpPort::Open(const Endpoint& like) {
  std::error_code error, ignored;
  mySocket.open(like.protocol(), error);
  mySocket.non_blocking(true, ignored);
  mySocket.set_option(asio::socket_base::receive_buffer_size(kSystemBufferSize), ignored);
  mySocket.set_option(asio::socket_base::send_buffer_size(kSystemBufferSize), ignored);
  int on = 1;
  // Datagrams of one sender that lie one behind the other then arrive by one call.
  if (!error) setsockopt(mySocket.native_handle(), SOL_UDP, UDP_GRO, &on, sizeof(on));
  return error;
}

std::error_code UdpPort::Connect(const Endpoint& peer) {
  auto error = Open(peer);
  if (!error) mySocket.connect(peer, error);
  myConnected = !error;
  return error;
}

std::error_code UdpPort::Bind(const Endpoint& local) {
  auto error = Open(local);
  if (!error) mySocket.bind(local, error);
  return error;
}

void UdpPort::Start(Receiver receiver) {
  myReceiver = std::move(receiver);
  Read();
}

void UdpPort::Close() {
  std::error_code ignored;
  mySocket.close(ignored);
}

void UdpPort::Read() {
  mySocket.async_wait(Endpoint::protocol_type::socket::wait_read, [self = shared_from_this()](std::error_code error) {
    if (error) return;
    // After so many batches the thread's other sockets have their turn.
    for (size_t i = 0; i < kMaxBatchesInARow && self->ReadBatch(); ++i) {
    }
    if (self->mySocket.is_open()) self->Read();
  });
}

// False when nothing is left to read.
bool UdpPort::ReadBatch() {
  if (!mySocket.is_open()) return false;
  Endpoint from;
  iovec data{myReceived.data(), myReceived.size()};
  alignas(cmsghdr) char control[CMSG_SPACE(sizeof(int))];
  msghdr message{};
  message.msg_name = from.data();
  message.msg_namelen = static_cast<socklen_t>(from.capacity());
  message.msg_iov = &data;
  message.msg_iovlen = 1;
  message.msg_control = control;
  message.msg_controllen = sizeof(control);
  ssize_t size = recvmsg(mySocket.native_handle(), &message, 0);
  if (size < 0) {
    int error = errno;
    if (error == ECONNREFUSED) myReceiver(from, /*datagrams=*/{}, /*datagramSize=*/0);  // Nobody listens there.
    return error == EINTR;  // The call was only interrupted, so something may be left.
  }
  if (size == 0) return true;  // An empty datagram is passed over: the receiver would take it for a refusal.
  from.resize(message.msg_namelen);
  // When several datagrams have come at once, the system tells the size of each.
  int datagramSize = static_cast<int>(size);
  auto* part = CMSG_FIRSTHDR(&message);
  if (part && part->cmsg_level == SOL_UDP && part->cmsg_type == UDP_GRO)
    std::memcpy(&datagramSize, CMSG_DATA(part), sizeof(datagramSize));
  myReceiver(from, {myReceived.data(), static_cast<size_t>(size)}, static_cast<size_t>(datagramSize));
  return true;
}

// What is queued always goes to one peer: each KcpSocket calls Flush as soon as it has queued its datagrams.
void UdpPort::QueueDatagram(Bytes datagram, const Endpoint& to) {
  bool hasRoom =
      mySending.size() < kMaxDatagrams * myDatagramSize && mySending.size() + datagram.size() <= kMaxBatchSize;
  // All datagrams of a batch have one size. A shorter one may join, but none after it.
  bool joins =
      !mySending.empty() && mySending.size() % myDatagramSize == 0 && datagram.size() <= myDatagramSize && hasRoom;
  if (!joins) {
    Flush(to);
    myDatagramSize = datagram.size();
  }
  mySending.insert(mySending.end(), datagram.begin(), datagram.end());
}

void UdpPort::Flush(const Endpoint& to) {
  Bytes all = mySending;
  if (myBatches && all.size() > myDatagramSize && SendBatch(to, all, myDatagramSize)) all = {};
  // What can't be sent as a batch goes out one datagram a call.
  for (; !all.empty(); all = all.subspan(std::min(all.size(), myDatagramSize)))
    SendBatch(to, all.first(std::min(all.size(), myDatagramSize)), /*datagramSize=*/0);
  mySending.clear();
}

// Sends several datagrams by one call, or a single one if `datagramSize` is 0. False when the system can't split a
// batch.
bool UdpPort::SendBatch(const Endpoint& to, Bytes datagrams, size_t datagramSize) {
  iovec data{const_cast<uint8_t*>(datagrams.data()), datagrams.size()};
  alignas(cmsghdr) char control[CMSG_SPACE(sizeof(uint16_t))];
  msghdr message{};
  if (!myConnected) {
    message.msg_name = const_cast<sockaddr*>(to.data());
    message.msg_namelen = static_cast<socklen_t>(to.size());
  }
  message.msg_iov = &data;
  message.msg_iovlen = 1;
  // The system is told after how many bytes to split the batch.
  if (datagramSize) {
    message.msg_control = control;
    message.msg_controllen = sizeof(control);
    auto* part = CMSG_FIRSTHDR(&message);
    part->cmsg_level = SOL_UDP;
    part->cmsg_type = UDP_SEGMENT;
    part->cmsg_len = CMSG_LEN(sizeof(uint16_t));
    auto size = static_cast<uint16_t>(datagramSize);
    std::memcpy(CMSG_DATA(part), &size, sizeof(size));
  }
  ssize_t sent = sendmsg(mySocket.native_handle(), &message, 0);
  // EMSGSIZE: the datagrams are too large for this network, as in a VPN. Single ones get through in fragments.
  bool isRefused = errno == EIO || errno == EINVAL || errno == EOPNOTSUPP || errno == EMSGSIZE;
  if (sent < 0 && datagramSize && isRefused) myBatches = false;
  return myBatches;
}
