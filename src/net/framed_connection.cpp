#include "net/framed_connection.h"

#include <bit>

#include "core/log.h"

static_assert(std::endian::native == std::endian::little, "headers are copied as they lie in memory");

namespace {

constexpr uint16_t kMagic = 0xF0F0;

struct Header {
  uint16_t magic = kMagic, length = 0;
  int32_t handle = 0, tag = 0, session = 0;
};

// A header as it travels: whole to a server, without the handle to a client.
struct Layout {
  size_t skipped;
  explicit Layout(bool toServer) : skipped(toServer ? 0 : sizeof(Header::handle)) {}
  size_t Size() const { return sizeof(Header) - skipped; }
  void Write(const Header& head, uint8_t* to) const {
    auto* from = reinterpret_cast<const uint8_t*>(&head);
    std::memcpy(to, from, offsetof(Header, handle));
    std::memcpy(to + offsetof(Header, handle), from + offsetof(Header, handle) + skipped,
                Size() - offsetof(Header, handle));
  }
  Header Read(const uint8_t* from) const {
    Header head;
    auto* to = reinterpret_cast<uint8_t*>(&head);
    std::memcpy(to, from, offsetof(Header, handle));
    std::memcpy(to + offsetof(Header, handle) + skipped, from + offsetof(Header, handle),
                Size() - offsetof(Header, handle));
    return head;
  }
};

}  // namespace

FramedConnection::FramedConnection(End end, std::shared_ptr<NetSocket> socket, size_t largest)
    : mySocket(std::move(socket)), myEnd(end), myLargest(largest) {}

FramedConnection::~FramedConnection() { mySocket->Close(); }

void FramedConnection::OnConnected() {
  myConnected = true;
  Deliver({.msgTagType = NetCore::NetMessageType::CONNECTED});
}

void FramedConnection::OnDisconnected() {
  myConnected = false;
  Deliver({.msgTagType = NetCore::NetMessageType::DISCONNECTED});
}

bool FramedConnection::SendFrame(int32_t handle, int32_t tag, int32_t session, const GSerializable* data) {
  thread_local WireWriter body;
  body.Clear();
  if (data) WriteBody(body, data);
  if (body.Size() > kMaxPayload) {
    LogUtils::Error("a message of {} bytes is too long to be sent, msgtype: {}", body.Size(), tag);
    return false;
  }
  Layout layout(myEnd == End::Client);
  uint8_t head[sizeof(Header)];
  layout.Write({kMagic, static_cast<uint16_t>(body.Size()), handle, tag, session}, head);
  mySocket->Send({head, layout.Size()}, body.Written());
  return true;
}

int64_t FramedConnection::OnData(Bytes window) {
  Layout layout(myEnd == End::Server);
  size_t done = 0;
  for (; window.size() - done >= layout.Size();) {
    Header head = layout.Read(window.data() + done);
    size_t size = layout.Size() + head.length;
    if (head.magic != kMagic || size > myLargest) {
      LogUtils::Info("net error: header error!!!!!!!");
      return -1;
    }
    if (size > window.size() - done) break;
    auto payload = window.subspan(done + layout.Size(), head.length);
    done += size;

    NetCore::NetMessage msg{head.tag, head.session, nullptr, head.handle};
    try {
      WireReader in(payload);
      if (!payload.empty()) msg.data = ReadBody(in);
    } catch (const std::exception& error) {
      // Its length is known, so the next frame can be read; who waits for this one hears of it.
      LogUtils::Error("deserialize error, msgtype: {} , exception: {}", head.tag, error.what());
      if (!msg.isReply()) continue;
      msg.session = NetCore::ErrCode::ERR_INVALID_DATA;
    }
    Deliver(std::move(msg));
  }
  return static_cast<int64_t>(done);
}
