#include "net/framed_connection.h"

#include <bit>

#include "core/log.h"
#include "protocol/mp_serializer.h"

static_assert(std::endian::native == std::endian::little, "headers are copied as they lie in memory");

constexpr uint32_t kMagic = 0xF0F0;

FramedConnection::FramedConnection(Role end, std::shared_ptr<NetSocket> socket, size_t largest)
    : mySocket(std::move(socket)), myRole(end), myMaxFrameSize(largest) {}

FramedConnection::~FramedConnection() { mySocket->Close(); }

void FramedConnection::OnConnected() {
  myConnected = true;
  Deliver({.msgTagType = NetCore::NetMessageType::CONNECTED}, /*size=*/0);
}

void FramedConnection::OnDisconnected() {
  myConnected = false;
  Deliver({.msgTagType = NetCore::NetMessageType::DISCONNECTED}, /*size=*/0);
}

bool FramedConnection::SendFrame(int32_t handle, int32_t tag, int32_t session, const GSerializable* data) {
  Bytes body;  // The serializer owns these bytes, and writes this thread's next message over them. Send copies them.
  if (!Guard([&] { body = MPSerializer::SerializeUnsafe(data); })) return false;
  const size_t longest = myRole == Role::Server ? kMaxPayloadToClient : kMaxPayload;
  if (body.size() > longest) {
    LogUtils::Error("a message of {} bytes is too long to be sent, msgtype: {}", body.size(),
                    tag & NetCore::MSG_TYPE_MASK);
    return false;
  }
  auto magicAndLength = static_cast<int32_t>(kMagic | static_cast<uint32_t>(body.size()) << 16);
  const int32_t toServer[] = {magicAndLength, handle, tag, session};
  const int32_t toClient[] = {magicAndLength, tag, session};
  std::span<const int32_t> head = toServer;
  if (myRole == Role::Server) head = toClient;
  ++FramesOnTheWay;  // for tests that hold both ends
  mySocket->Send({reinterpret_cast<const uint8_t*>(head.data()), head.size_bytes()}, body);
  return true;
}

// Reads all frames that are complete, and returns how many bytes they had; -1 for what is no frame.
int64_t FramedConnection::OnData(Bytes window) {
  const size_t headerWords = myRole == Role::Server ? 4 : 3;
  size_t done = 0;
  while (window.size() - done >= headerWords * 4) {
    uint32_t head[4];
    std::memcpy(head, window.data() + done, headerWords * 4);
    size_t length = head[0] >> 16, size = headerWords * 4 + length;
    if ((head[0] & 0xFFFF) != kMagic || size > myMaxFrameSize) {
      LogUtils::Info("net error: header error!!!!!!!");
      return -1;
    }
    if (size > window.size() - done) break;
    auto payload = window.subspan(done + headerWords * 4, length);
    done += size;

    // The last two words of the header are the tag and the session.
    NetCore::NetMessage msg{.msgTagType = static_cast<int32_t>(head[headerWords - 2]),
                            .session = static_cast<int32_t>(head[headerWords - 1]),
                            .handle = headerWords == 4 ? static_cast<int32_t>(head[1]) : 0};
    bool isPassedOn = true;
    try {
      msg.data = MPSerializer::Deserialize(payload);
    } catch (const std::exception& error) {
      // The length of this frame is known, so the next one can still be read. A broken reply is passed on as an error,
      // and a broken request without its record, as somebody waits for an answer. Any other message is dropped.
      LogUtils::Error("deserialize error, msgtype: {} , exception: {}", msg.msgTagType, error.what());
      if (msg.isReply()) msg.session = NetCore::ErrCode::ERR_INVALID_DATA;  // A reply has its error code there.
      isPassedOn = !msg.isNormal();
    }
    if (isPassedOn) Deliver(std::move(msg), size);
    --FramesOnTheWay;
  }
  return static_cast<int64_t>(done);
}
