#include "net/tav_network.h"

#include "core/log.h"
#include "net/net_clock.h"
#include "net/tav_net_client.h"

using MsgType = NetCore::NetMessageType;

TavNetwork::~TavNetwork() { Close(); }

void TavNetwork::Connect(const std::string& ip, int port, NetCore::NetCallBack callBack) {
  if (!PrepareToConnect()) return;
  myNetConfig.ip = ip;
  myNetConfig.port = port;
  myConnectCB = std::move(callBack);
  Connect();
}

// False while there is a connection, or one is being made.
bool TavNetwork::PrepareToConnect() {
  bool lost = myClient && !Connected() && !myConnecting;
  if (lost) Close();  // The connection has broken, and the next Update would have told so.
  if (!Connected() && !myConnecting) return true;
  LogUtils::Info("连接中, 忽略重复连接");  // "It connects already; this call is ignored."
  return false;
}

void TavNetwork::Connect() {
  // The settings name TCP or KCP, or leave that to ModeOverride: KCP is tried first, and what gets through is kept.
  bool isFixed = myNetConfig.dpMode == Tcp || myNetConfig.dpMode == Kcp;
  int32_t mode = isFixed ? myNetConfig.dpMode : ModeOverride;
  myKcpTesting = mode == TryKcp;
  myClient = CreateClient(/*kcp=*/mode != Tcp);
  myConnecting = true;
  myConnectST = NetClock::Now();
  myClient->Connect(myNetConfig.ip, myNetConfig.port);
}

std::shared_ptr<ITavNetClient> TavNetwork::CreateClient(bool kcp) {
  return std::make_shared<TavNetClient>(kcp, myNetConfig);
}

void TavNetwork::Close() {
  // All of it leaves this object first: a callback may connect anew.
  auto client = std::exchange(myClient, nullptr);
  auto waiting = std::exchange(myRpcNet, {});
  myConnecting = myKcpTesting = false;
  if (ModeOverride == Kcp) ModeOverride = TryKcp;  // It must get through anew next time.
  client.reset();
  waiting.Destroy();
}

void TavNetwork::Update() {
  auto client = myClient;
  while (client && client == myClient) {  // A message's handler may close the connection.
    auto msg = client->MessageQueue.TryDequeue();
    if (!msg) break;
    try {
      OnMessageProcess(*msg);
    } catch (const std::exception& error) {
      LogUtils::Error("消息处理出现错误: {}", error.what());  // "A message's handler has failed."
    }
  }
  myRpcNet.GiveUpOverdue();
  if (myConnecting && !Connected() && NetClock::Now() - myConnectST > myNetConfig.connectTimeOut) {
    myClient->MessageQueue.Enqueue({MsgType::NET_ERROR});  // The next Update takes it as a refused connection.
    LogUtils::Info("连接超时了!");                         // "The connection takes too long."
  }
}

double TavNetwork::SecondsSinceLastMessage() const { return Connected() ? NetClock::Now() - myLastHeard : 0; }

void TavNetwork::OnMessageProcess(const NetCore::NetMessage& msg) {
  myLastHeard = NetClock::Now();
  if (msg.isReply()) return myRpcNet.ProcessMsg(msg);
  switch (msg.msgType()) {
    case MsgType::CONNECTED:
      myConnecting = false;
      if (myKcpTesting) ModeOverride = Kcp;  // KCP gets through, so it is kept.
      myKcpTesting = false;
      // The callback is copied, as it may connect anew, which sets another one.
      if (auto connected = myConnectCB) connected(nullptr, NetCore::ErrCode::ERR_NONE);
      return;
    case MsgType::DISCONNECTED:
      LogUtils::Info("收到断开消息DISCONNECTED");  // "The connection has ended."
      return OnLost(msg, CloseListener);
    case MsgType::NET_ERROR:
      LogUtils::Info("收到错误NET_ERROR");  // "There was an error."
      return OnLost(msg, ErrorListener);
    case MsgType::HEART_BEAT:
      return;
    default:
      break;
  }
  if (!msg.isNormal()) return;
  auto* listener = myUsrMsgListener.Find(msg.msgType());
  if (listener && *listener)
    (*listener)(msg);
  else if (NoRegisteredMsgListener)
    NoRegisteredMsgListener(msg);
  else
    LogUtils::Info("消息没有被监听执行, msgtype:{}", msg.msgType());  // "Nobody listens to this message."
}

void TavNetwork::OnLost(const NetCore::NetMessage& msg, const NetCore::MessageListener& listener) {
  // If this connection only tried whether KCP gets through, TCP follows, and nobody hears of the loss.
  bool testing = myKcpTesting;
  if (testing) ModeOverride = Tcp;
  Close();
  if (myConnecting) return;  // A request's callback has connected anew. The listeners are those of the new connection.
  if (testing)
    Connect();
  else if (auto lost = listener)
    lost(msg);
}

void TavNetwork::Send(int32_t handle, int32_t msgType, int32_t session, const Ref<GSerializable>& data) {
  if (!Connected()) return LogUtils::Info("warn: 非连接状态, 错误的Send");  // "not connected"
  int32_t tag = NetCore::Tag(msgType, NetCore::TAG_SOURCE::CONNECTION, NetCore::TAG_SIGN::NORMAL);
  myClient->Send(handle, tag, session, data.get());
}

void TavNetwork::RPC(int32_t handle, int32_t msgType, const Ref<GSerializable>& data, NetCore::NetCallBack callBack) {
  if (Connected()) return myRpcNet.RPC(*myClient, handle, msgType, data.get(), std::move(callBack));
  if (callBack) Guard([&] { callBack(nullptr, NetCore::ErrCode::ERR_UNCONNECTED); });
  LogUtils::Info("warn: 非连接状态, 错误的RPC");  // "not connected"
}

void TavNetwork::RegisterUsrMessage(int32_t msgType, NetCore::MessageListener listener) {
  if (msgType & ~NetCore::MSG_TYPE_MASK) return LogUtils::Error("msgtype cannot combine with tag!!!");
  if (myUsrMsgListener.contains(msgType)) return LogUtils::Error("registerusrmsg: already has the key: {}", msgType);
  myUsrMsgListener.Add(msgType, std::move(listener));
}

const NetCore::MessageListener* TavNetwork::GetMsgListener(int32_t msgType) const {
  auto* listener = myUsrMsgListener.Find(msgType);
  if (listener && *listener) return listener;
  LogUtils::Error("消息没有被监听执行, msgtype:{}", msgType);  // "Nobody listens to this message."
  return nullptr;
}
