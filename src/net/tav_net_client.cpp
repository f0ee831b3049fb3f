#include "net/tav_net_client.h"

#include "core/log.h"

static std::shared_ptr<NetSocket> MakeSocket(bool kcp, const NetConfig& config) {
  auto size = static_cast<size_t>(config.receiveBufferSize);
  return kcp ? NetSocket::OverKcp(size, config.kcpMTU) : NetSocket::OverTcp(size);
}

TavNetClient::TavNetClient(bool kcp, const NetConfig& config)
    : FramedConnection(Role::Client, MakeSocket(kcp, config), static_cast<size_t>(config.receiveBufferSize)),
      myKcp(kcp),
      myHeartBeat(config, [this] { SendConnectionMessage(NetCore::NetMessageType::HEART_BEAT); }) {}

void TavNetClient::SendConnectionMessage(int32_t msgType) {
  int32_t tag = NetCore::Tag(msgType, NetCore::TAG_SOURCE::CONNECTION, NetCore::TAG_SIGN::NORMAL);
  SendFrame(NetCore::S_HEART_BEAT_HANDLE, tag, /*session=*/0, /*data=*/nullptr);
}

void TavNetClient::OnConnected() {
  // The greeting, a message without a type or content. By this, the server of a KCP link sees that the client hears it.
  constexpr int32_t kGreeting = 0;
  if (myKcp) SendConnectionMessage(kGreeting);
  myHeartBeat.OnReceiveMessage();  // The new link counts as a first sign of life.
  FramedConnection::OnConnected();
  LogUtils::Info(myKcp ? "kcp connection suc!" : "tcp connection suc!");
}

void TavNetClient::OnDisconnected() {
  FramedConnection::OnDisconnected();
  LogUtils::Info(myKcp ? "kcp disconnect!" : "disconnect!");
}

void TavNetClient::Deliver(NetCore::NetMessage msg, size_t /*size*/) {
  if (msg.isReply() || msg.msgTagType == HeartBeat::ANSWER_TAG) myHeartBeat.OnReceiveMessage();
  MessageQueue.Enqueue(std::move(msg));
}
