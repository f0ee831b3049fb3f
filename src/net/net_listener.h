#pragma once
// The servers' end of connections, for the local server, tests and benchmarks. It works as a network
// does: Update hands over what has arrived, on the thread that calls it.
//
//   NetListener listener([](auto& client, const NetCore::NetMessage& msg) {
//     if (msg.msgType() == ReqType::AAA_LOGIN) client.Reply(msg, New<IntResponse>());
//   });
//   listener.Listen(0);    // then listener.Port()
//   listener.Update();

#include "core/concurrent_queue.h"
#include "core/containers.h"
#include "net/framed_connection.h"

// One client. Any thread may call it, also when the connection has ended: then nothing happens.
class NetPeer final : public FramedConnection {
 public:
  struct Event {
    std::shared_ptr<NetPeer> peer;
    NetCore::NetMessage msg;
  };
  using Events = ConcurrentQueue<Event>;
  NetPeer(std::shared_ptr<NetSocket> socket, std::weak_ptr<Events> events);

  void Reply(const NetCore::NetMessage& request, const Ref<GSerializable>& data, int32_t errcode = 0);
  void Push(int32_t msgType, const Ref<GSerializable>& data);
  void SendBytes(Bytes bytes) { mySocket->Send(bytes, {}); }  // as they are, whatever they are
  void Close();
  bool IsSilent() const;                            // for longer than a client with a good link ever is
  double LastHeard() const { return myLastHeard; }  // by NetClock

  std::atomic<bool> AnswersHeartBeats{true};  // at once; else the handler gets them

 private:
  bool OnTimer() override;
  void Deliver(NetCore::NetMessage msg) override;
  std::weak_ptr<Events> myEvents;
  std::atomic<double> myLastHeard;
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
  std::shared_ptr<NetPeer::Events> myEvents;
  std::shared_ptr<Acceptor> myAcceptor;
  List<std::shared_ptr<NetPeer>> myPeers;
  int myPort = 0;
};
