#pragma once
// The servers' end of connections, for the local server, tests and benchmarks. It works as a network
// does: Update hands over what has arrived, on the thread that calls it. Nobody can hold up all others: the clients
// take turns, one message each, and what a call of Update has no time for is left to the next one. Each client has only
// so many turns a second. What it sends beyond them waits, at last in its own socket.
//
//   NetListener listener([](auto& client, const NetCore::NetMessage& msg) {
//     if (msg.msgType() == ReqType::AAA_LOGIN) client.Reply(msg, New<IntResponse>());
//   });
//   listener.Listen(0);    // then listener.Port()
//   listener.Update();

#include <deque>

#include "core/concurrent_queue.h"
#include "core/containers.h"
#include "net/framed_connection.h"

// One client. Any thread may call it, also when the connection has ended: then nothing happens.
class NetPeer final : public FramedConnection {
 public:
  // The clients that have messages for the listener. Each stands here once, however many it has.
  using Queue = ConcurrentQueue<std::shared_ptr<NetPeer>>;
  NetPeer(std::shared_ptr<NetSocket> socket, std::weak_ptr<Queue> queue);

  void Reply(const NetCore::NetMessage& request, const Ref<GSerializable>& data, int32_t errcode = 0);
  void Push(int32_t msgType, const Ref<GSerializable>& data);
  void SendBytes(Bytes bytes) { mySocket->Send(bytes, {}); }  // as they are, whatever they are
  void Close();                                               // drops what has come and still waits
  bool IsClosed() const { return myIsClosed; }                // by Close, not by the client
  bool IsSilent() const;                                      // for longer than a client with a good link ever is
  double LastHeard() const { return myLastHeard; }            // by NetClock

  std::atomic<bool> AnswersHeartBeats{true};  // at once; else the handler gets them
  // Whether somebody has logged in over it. When there are too many links, the oldest one without a player is closed.
  std::atomic<bool> HasPlayer{false};

  // For the listener. False when the client has had all its turns for now.
  bool TakeTurn();
  // The next message. The client queues up again if it has more.
  NetCore::NetMessage TakeMessage();

 private:
  bool OnTimer() override;
  bool IsBusy() override;
  void Deliver(NetCore::NetMessage msg, size_t size) override;
  void QueueUp();
  std::weak_ptr<Queue> myQueue;
  std::atomic<double> myLastHeard;
  std::atomic<bool> myIsClosed{false};
  double myTurnsTakenUntil = 0;  // by NetClock; each turn moves it on

  std::mutex myMutex;  // for the members that follow
  struct Waiting {
    NetCore::NetMessage msg;
    size_t size;  // in bytes
  };
  std::deque<Waiting> myWaiting;
  size_t myWaitingSize = 0;  // of all these
};

class NetListener {
 public:
  // Hears CONNECTED, all requests and messages, and at last DISCONNECTED.
  using Handler = std::function<void(NetPeer& peer, const NetCore::NetMessage& msg)>;
  explicit NetListener(Handler handler);
  ~NetListener();  // ends all connections

  // On this device only. Port 0 takes a free one; false when the port can't be had.
  bool Listen(int port, bool tcp = true, bool kcp = true);
  int Port() const { return myPort; }
  void Update();
  const List<std::shared_ptr<NetPeer>>& Peers() const { return myPeers; }
  int kcpMTU = 450;

 private:
  struct Acceptor;
  Handler myHandler;
  std::shared_ptr<NetPeer::Queue> myQueue;
  std::shared_ptr<Acceptor> myAcceptor;
  List<std::shared_ptr<NetPeer>> myPeers;
  int myPort = 0;
};
