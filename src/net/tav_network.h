#pragma once
// A network: at most one connection to a server at a time, with its requests and push listeners.
//
//   TavNetwork network;
//   network.Init(config);
//   network.RegisterUsrMessage(MsgType::PLAYER_COST, [](const NetCore::NetMessage& msg) { ... });
//   network.Connect(ip, port, [](auto&, int) { ... });   // called once connected; failures reach the listeners
//   network.RPC(handle, ReqType::AAA_LOGIN, request, [](const Ref<GSerializable>& reply, int errcode) { ... });
//   network.Update();                                    // each frame: all of the above is called from here
//
// Main thread only.

#include <memory>

#include "core/containers.h"
#include "net/i_tav_net_client.h"
#include "net/net_config.h"
#include "net/net_rpc.h"

class TavNetwork {
 public:
  virtual ~TavNetwork();
  void Init(const NetConfig& config) { myNetConfig = config; }
  NetConfig& Config() { return myNetConfig; }

  bool Connected() const { return myClient && myClient->IsConnected(); }
  // 0 while not connected. A server that has nothing to say still answers a heartbeat every second.
  double SecondsSinceLastMessage() const;
  // Ignored, with its callback, while connected or connecting.
  void Connect(const std::string& ip, int port, NetCore::NetCallBack callBack);
  // Answers the waiting requests with ERR_DISCONNECT; no listener hears of it.
  void Close();
  void Update();

  // One way; dropped while not connected.
  void Send(int32_t handle, int32_t msgType, int32_t session, const Ref<GSerializable>& data);
  // The callback may be none. It is called at once with ERR_UNCONNECTED while not connected, and with
  // ERR_INVALID_DATA when the record is too long for a frame.
  void RPC(int32_t handle, int32_t msgType, const Ref<GSerializable>& data, NetCore::NetCallBack callBack);

  // A message type has one listener, from the start on; recorded messages are played back through it.
  void RegisterUsrMessage(int32_t msgType, NetCore::MessageListener listener);
  const NetCore::MessageListener* GetMsgListener(int32_t msgType) const;  // null, and logged, when there is none
  NetCore::MessageListener NoRegisteredMsgListener;

  // Told after the network closed itself: the connection was lost or refused; the connect took too long.
  NetCore::MessageListener CloseListener, ErrorListener;

  // What NetConfig::dpMode 2 means at present: to try KCP, and TCP if that doesn't get through; or the one of them that
  // has worked.
  enum Mode : int32_t { TryKcp = -1, Tcp = 0, Kcp = 1 };
  int32_t ModeOverride = TryKcp;

 protected:
  // Tests put a scripted client in its place.
  virtual std::shared_ptr<ITavNetClient> CreateClient(bool kcp);

 private:
  bool PrepareToConnect();
  void Connect();
  void OnMessageProcess(const NetCore::NetMessage& msg);
  void OnLost(const NetCore::NetMessage& msg, const NetCore::MessageListener& listener);

  NetConfig myNetConfig;
  std::shared_ptr<ITavNetClient> myClient;
  NetRpc myRpcNet;
  NetCore::NetCallBack myConnectCB;
  Map<int32_t, NetCore::MessageListener> myUsrMsgListener;
  double myConnectST = 0;  // when the present connect began
  double myLastHeard = 0;
  bool myConnecting = false;
  bool myKcpTesting = false;  // the present connection tries whether KCP gets through
};
