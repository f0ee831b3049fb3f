#include "net/net_listener.h"

#include <map>

#include "core/log.h"
#include "net/heart_beat.h"
#include "net/kcp_socket.h"
#include "net/net_clock.h"
#include "net/net_runner.h"
#include "net/tcp_socket.h"

using asio::ip::tcp, asio::ip::udp;

constexpr size_t kBufferSize = 1 << 17;
constexpr size_t kMaxConversations = 1000;  // over KCP, which all share one socket of the system
constexpr size_t kMaxTcpLinks = 400;        // A process may usually have 1024 files and sockets open.
// Clients send a heartbeat in every quiet second.
constexpr double kMaxSilence = 30;     // seconds; then the link is given up
constexpr double kUsualSilence = 2.5;  // seconds; a client with a good link is never silent for longer
constexpr int32_t kNoHandle = 0;       // Only requests are addressed to a handle, not what a server sends.

NetPeer::NetPeer(std::shared_ptr<NetSocket> socket, std::weak_ptr<Queue> queue)
    : FramedConnection(Role::Server, std::move(socket), kBufferSize),
      myQueue(std::move(queue)),
      myLastHeard(NetClock::Now()) {}

// In a reply, the place of the session's number holds the error code.
void NetPeer::Reply(const NetCore::NetMessage& request, const Ref<GSerializable>& data, int32_t errcode) {
  int32_t tag = NetCore::Tag(request.session, NetCore::TAG_SOURCE::SERVICE, NetCore::TAG_SIGN::REPLY);
  SendFrame(kNoHandle, tag, /*session=*/errcode, data.get());
}

// The tag of a push is its bare type: the source "service" and the sign "normal" are both 0.
void NetPeer::Push(int32_t msgType, const Ref<GSerializable>& data) {
  SendFrame(kNoHandle, msgType, /*session=*/0, data.get());
}

void NetPeer::Close() {
  myIsClosed = true;
  mySocket->Close();
  OnDisconnected();  // The socket itself doesn't tell of a close that was asked for.
}

bool NetPeer::IsSilent() const { return NetClock::Now() - myLastHeard > kUsualSilence; }

// False ends the connection.
bool NetPeer::OnTimer() { return NetClock::Now() - myLastHeard < kMaxSilence; }

void NetPeer::Deliver(NetCore::NetMessage msg, size_t size) {
  myLastHeard = NetClock::Now();
  if (AnswersHeartBeats && msg.msgType() == NetCore::NetMessageType::HEART_BEAT) {
    SendFrame(kNoHandle, HeartBeat::ANSWER_TAG, /*session=*/0, /*data=*/nullptr);
    return;
  }
  std::lock_guard lock(myMutex);
  myWaitingSize += size;
  myWaiting.push_back({std::move(msg), size});
  if (myWaiting.size() == 1) QueueUp();
}

void NetPeer::QueueUp() {
  if (auto queue = myQueue.lock()) queue->Enqueue(std::static_pointer_cast<NetPeer>(shared_from_this()));
}

NetCore::NetMessage NetPeer::TakeMessage() {
  std::lock_guard lock(myMutex);
  auto next = std::move(myWaiting.front());
  myWaiting.pop_front();
  myWaitingSize -= next.size;
  if (!myWaiting.empty()) QueueUp();
  return next.msg;
}

bool NetPeer::IsBusy() {
  constexpr size_t kMostWaiting = 200;          // messages
  constexpr size_t kMostWaitingSize = 1 << 20;  // bytes
  std::lock_guard lock(myMutex);
  return myWaiting.size() > kMostWaiting || myWaitingSize > kMostWaitingSize;
}

// A client of ours takes up to 50 turns a second, while its player fights as wildly as he can.
bool NetPeer::TakeTurn() {
  constexpr double kSecondsPerTurn = 1.0 / 200;
  constexpr double kMostAhead = 3;  // seconds; so 600 turns can come at once
  double now = NetClock::Now();
  if (myTurnsTakenUntil > now + kMostAhead) return false;
  myTurnsTakenUntil = std::max(now, myTurnsTakenUntil) + kSecondsPerTurn;
  return true;
}

struct NetListener::Acceptor : std::enable_shared_from_this<Acceptor> {
  asio::io_context& context = NetRunner::Server().Context();
  tcp::acceptor acceptor{context};
  std::shared_ptr<UdpPort> port = std::make_shared<UdpPort>(context);
  struct Conversation {  // The peer holds the socket, and the listener holds the peer.
    std::weak_ptr<KcpSocket> socket;
    std::weak_ptr<NetPeer> peer;
  };
  std::map<udp::endpoint, Conversation> conversations;
  std::vector<std::weak_ptr<NetPeer>> tcpPeers;  // the oldest first
  std::weak_ptr<NetPeer::Queue> queue;
  int mtu;

  Acceptor(std::weak_ptr<NetPeer::Queue> queue, int mtu) : queue(std::move(queue)), mtu(mtu) {}

  // Takes the port of this number, or any free one for 0: the same for TCP and KCP. False when it can't be had.
  bool Bind(int number, bool tcp, bool kcp) {
    std::error_code error;
    auto address = asio::ip::address_v4::loopback();
    if (tcp) {
      tcp::endpoint local(address, static_cast<uint16_t>(number));
      acceptor.open(local.protocol(), error);
      acceptor.set_option(tcp::acceptor::reuse_address(true), error);
      acceptor.bind(local, error);
      if (!error) acceptor.listen(asio::socket_base::max_listen_connections, error);
      if (!error) number = acceptor.local_endpoint().port();
    }
    if (kcp && !error) error = port->Bind({address, static_cast<uint16_t>(number)});
    return !error;
  }
  int Port() const { return acceptor.is_open() ? acceptor.local_endpoint().port() : port->Port(); }

  void Start(bool kcp) {
    if (acceptor.is_open()) AcceptTcp();
    if (!kcp) return;
    port->Start([this, weak = weak_from_this()](const udp::endpoint& from, Bytes datagrams, size_t datagramSize) {
      if (auto self = weak.lock()) OnDatagrams(from, datagrams, datagramSize);
    });
  }
  void AcceptTcp() {
    acceptor.async_accept([self = shared_from_this()](std::error_code error, tcp::socket accepted) {
      if (!self->acceptor.is_open()) return;
      // The next try would fail at once as well, as when the process has no file handles left.
      if (error) return NetRunner::Server().AtNextTick([self] { self->AcceptTcp(); });
      self->AddTcpPeer(std::move(accepted));
      self->AcceptTcp();
    });
  }
  void AddTcpPeer(tcp::socket accepted) {
    std::erase_if(tcpPeers, [](auto& peer) { return peer.expired(); });
    if (tcpPeers.size() >= kMaxTcpLinks && !CloseOldestWithoutPlayer()) return;  // The socket closes here.
    tcpPeers.push_back(AddPeer(std::make_shared<TcpSocket>(NetRunner::Server(), kBufferSize, std::move(accepted))));
  }
  // False when players have all links.
  bool CloseOldestWithoutPlayer() {
    auto oldest = std::ranges::find_if(tcpPeers, [](auto& weak) {
      auto peer = weak.lock();
      return peer && !peer->HasPlayer;
    });
    if (oldest == tcpPeers.end()) return false;
    if (auto peer = oldest->lock()) peer->Close();
    tcpPeers.erase(oldest);
    return true;
  }
  void OnDatagrams(const udp::endpoint& from, Bytes datagrams, size_t datagramSize) {
    auto found = conversations.find(from);
    auto socket = found == conversations.end() ? nullptr : found->second.socket.lock();
    auto newConversation = Kcp::NewConversationIn(datagrams);
    if (newConversation && (!socket || socket->Conversation() != *newConversation)) {
      // A client has one conversation at a time.
      auto replaced = socket ? found->second.peer.lock() : nullptr;
      if (replaced) replaced->Close();
      std::erase_if(conversations, [](auto& entry) { return entry.second.socket.expired(); });
      if (conversations.size() >= kMaxConversations) return;  // The client gets no answer.
      socket = std::make_shared<KcpSocket>(NetRunner::Server(), kBufferSize, mtu, *newConversation, port, from);
      conversations[from] = {socket, AddPeer(socket)};
    }
    if (socket) socket->OnDatagrams(datagrams, datagramSize);
  }
  // The queue, in which it stands with the news that it is connected, keeps the peer until the listener takes it over.
  std::shared_ptr<NetPeer> AddPeer(const std::shared_ptr<AsioSocket>& socket) {
    auto peer = std::make_shared<NetPeer>(socket, queue);
    socket->StartAccepted(peer);
    return peer;
  }

  // Takes no more clients. An open link over TCP ends when its peer is destroyed (~FramedConnection). Those over KCP
  // lose the port that they share.
  void Close() {
    std::error_code ignored;
    acceptor.close(ignored);
    port->Close();
    conversations.clear();
  }
};

NetListener::NetListener(Handler handler)
    : myHandler(std::move(handler)), myQueue(std::make_shared<NetPeer::Queue>()) {}

NetListener::~NetListener() {
  if (myAcceptor) asio::post(myAcceptor->context, [acceptor = myAcceptor] { acceptor->Close(); });
}

bool NetListener::Listen(int port, bool tcp, bool kcp) {
  bool bound = false;
  for (int tries = port ? 1 : 20; tries > 0 && !bound; --tries) {  // A port that is free for TCP may be taken for UDP.
    myAcceptor = std::make_shared<Acceptor>(myQueue, kcpMTU);
    bound = myAcceptor->Bind(port, tcp, kcp);
  }
  if (!bound) {
    myAcceptor = nullptr;
    return false;
  }
  myPort = myAcceptor->Port();
  asio::post(myAcceptor->context, [acceptor = myAcceptor, kcp] { acceptor->Start(kcp); });
  return true;
}

void NetListener::Update() {
  constexpr double kLongest = 0.005;  // seconds
  double end = NetClock::Now() + kLongest;
  List<std::shared_ptr<NetPeer>> resting;
  while (NetClock::Now() <= end) {
    auto next = myQueue->TryDequeue();
    if (!next) break;
    auto& peer = *next;
    if (peer->IsConnected() && !peer->TakeTurn()) {
      resting.push_back(peer);
      continue;
    }
    auto msg = peer->TakeMessage();
    if (msg.msgTagType == NetCore::NetMessageType::CONNECTED)
      myPeers.push_back(peer);
    else if (!myPeers.contains(peer))
      continue;  // The peer was closed after this message had come.
    else if (msg.msgTagType == NetCore::NetMessageType::DISCONNECTED)
      myPeers.Remove(peer);
    else if (peer->IsClosed())
      continue;
    if (myHandler) Guard([&] { myHandler(*peer, msg); });
  }
  for (auto& peer : resting) myQueue->Enqueue(peer);
}
