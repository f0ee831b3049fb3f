#include "net/net_rpc.h"

#include "core/log.h"
#include "engine/frame_time.h"

static void Answer(const NetCore::NetCallBack& cb, int32_t errcode) {
  if (cb) Guard([&] { cb(nullptr, errcode); });
}

// Draws the number of a new request. Its highest bit keeps it apart from the message types, as a reply has the number
// where other messages have their type.
int32_t NetRpc::QueryTemp() {
  static int32_t sTempType = 1;
  sTempType = (sTempType + 1) & 0x7FFFFF;
  return sTempType | 0x800000;
}

void NetRpc::RPC(ITavNetClient& client, int32_t handle, int32_t msgType, const GSerializable* data,
                 NetCore::NetCallBack cb) {
  int32_t session = QueryTemp();
  int32_t tag = NetCore::Tag(msgType, NetCore::TAG_SOURCE::CONNECTION, NetCore::TAG_SIGN::REQUEST);
  if (client.Send(handle, tag, session, data))
    myRpcCBs[session] = {std::move(cb), FrameTime::realNow + kReplyTimeOut};
  else  // The record is too long, or can't be written.
    Answer(cb, NetCore::ErrCode::ERR_INVALID_DATA);
}

void NetRpc::ProcessMsg(const NetCore::NetMessage& reply) {
  // In a reply the message type is the request's number, and the session is the error code.
  auto* waiting = myRpcCBs.Find(reply.msgType());
  if (!waiting) return LogUtils::Error("rpc session cannot find RpcCall!!!!");
  auto cb = std::move(waiting->cb);
  myRpcCBs.erase(reply.msgType());
  if (cb) cb(reply.data, reply.session);
}

// Answers one request a call, as its callback may send others and so change the map.
void NetRpc::GiveUpOverdue() {
  // While the device slept, no reply could be read, so that this time doesn't count. Otherwise a purchase would fail
  // whose reply has already come.
  constexpr float kLongestFrame = 1;  // seconds
  float slept = FrameTime::realDelta - kLongestFrame;
  if (slept > 0) {
    for (auto& [session, request] : myRpcCBs) request.due += slept;
  }

  for (auto& [session, request] : myRpcCBs) {
    if (request.due > FrameTime::realNow) continue;
    auto cb = std::move(request.cb);
    myRpcCBs.erase(int32_t{session});  // a copy, as `session` itself goes with the entry
    return Answer(cb, NetCore::ErrCode::ERR_TIME_OUT);
  }
}

void NetRpc::Destroy() {
  auto waiting = std::exchange(myRpcCBs, {});
  for (auto& [session, request] : waiting) Answer(request.cb, NetCore::ErrCode::ERR_DISCONNECT);
}
