#include "net/kcp.h"

#include <algorithm>
#include <bit>
#include <utility>

static_assert(std::endian::native == std::endian::little, "headers are copied as they lie in memory");

struct Kcp::Header {
  uint32_t conversation;
  uint8_t command;
  uint8_t fragments = 0;  // Peers that send messages count their parts here. A stream has no messages.
  uint16_t window;        // for how many segments the sender of this one has room
  uint32_t time;          // when it was sent; its acknowledgement repeats that
  uint32_t number;
  uint32_t expected;  // all segments before this number have arrived at the sender
  uint32_t length;
};

namespace {
enum Command : uint8_t { Push = 81, Acknowledge, AskWindow, TellWindow };
constexpr uint32_t kAskAgain = 200;  // milliseconds between two questions for the peer's window
// Each time a segment is sent again its time-out grows, up to this one. If it grew further, a link that is back after a
// while would stay unused.
constexpr uint32_t kMaxTimeOut = 1000;
constexpr uint32_t kLongTime = 60'000;

// How far it is from one number or time to another, though both wrap around. Negative when `to` lies before `from`.
int32_t Distance(uint32_t from, uint32_t to) { return static_cast<int32_t>(to - from); }
}  // namespace

Kcp::Kcp(uint32_t conversation, const Settings& settings, Owner& owner)
    : myConversation(conversation),
      mySettings(settings),
      myMaxSegmentData(static_cast<size_t>(settings.mtu) - sizeof(Header)),
      myOwner(owner),
      myEarly(settings.receiveWindow) {  // a place for each segment that may come too early
  myDatagram.reserve(static_cast<size_t>(settings.mtu));
}

// A conversation begins by asking for the window, or with the first segment of the stream.
std::optional<uint32_t> Kcp::NewConversationIn(Bytes datagram) {
  Header head;
  if (datagram.size() < sizeof(head)) return {};
  std::memcpy(&head, datagram.data(), sizeof(head));
  if (head.command != AskWindow && (head.command != Push || head.number != 0)) return {};
  return head.conversation;
}

void Kcp::Send(Bytes data) {
  while (!data.empty()) {
    // Only a segment that hasn't been sent yet can take more.
    if (myOutgoing.size() == SegmentsOnTheWay() || myOutgoing.back().data.size() == myMaxSegmentData)
      myOutgoing.emplace_back();
    auto& last = myOutgoing.back().data;
    auto part = data.first(std::min(data.size(), myMaxSegmentData - last.size()));
    last.insert(last.end(), part.begin(), part.end());
    data = data.subspan(part.size());
  }
}

bool Kcp::ReceiveDatagram(Bytes datagram, uint32_t now) {
  // The latest segment that this datagram acknowledges. Until there is one, it stands before all that are on their way.
  Header newest{.time = now, .number = myFirstOnTheWay - 1};
  bool isSound = true;
  while (!datagram.empty()) {
    Header head;
    isSound = datagram.size() >= sizeof(head);
    if (!isSound) break;
    std::memcpy(&head, datagram.data(), sizeof(head));
    // The peer can't expect a segment beyond the next one that is to be sent.
    isSound = head.conversation == myConversation && head.length <= datagram.size() - sizeof(head) &&
              Distance(head.expected, myNext) >= 0;
    if (!isSound) break;
    auto data = datagram.subspan(sizeof(head), head.length);
    datagram = datagram.subspan(sizeof(head) + head.length);

    myHasPeerAnswered = true;
    myPeerWindow = head.window;
    while (Distance(myFirstOnTheWay, head.expected) > 0) MarkArrived(myFirstOnTheWay);
    switch (head.command) {
      case Push:
        // There is no room for it. Without an acknowledgement it will come again.
        if (Distance(myExpected, head.number) >= mySettings.receiveWindow) break;
        myAcks.push_back({head.number, head.time});
        Receive(head.number, data);
        break;
      case Acknowledge:
        Measure(Distance(head.time, now));
        if (MarkArrived(head.number) && Distance(newest.number, head.number) > 0) newest = head;
        break;
      case AskWindow:
        myMustTellWindow = true;
        break;
      default:
        break;
    }
  }
  CountOvertaken(newest);
  return isSound;
}

// Segments that were sent before the newest one that has arrived, and still haven't arrived themselves, may be lost.
void Kcp::CountOvertaken(const Header& newest) {
  if (mySettings.fastResend <= 0) return;
  for (uint32_t number = myFirstOnTheWay; Distance(number, newest.number) > 0; ++number) {
    auto& out = myOutgoing[number - myFirstOnTheWay];
    if (out.arrived || Distance(out.sentAt, newest.time) < 0) continue;
    ++out.overtaken;
    if (out.overtaken >= mySettings.fastResend) myOvertaken = true;
  }
}

// The peer has acknowledged a segment.
bool Kcp::MarkArrived(uint32_t number) {
  // The difference wraps around for a number before the first, and is then too large as well.
  if (number - myFirstOnTheWay >= SegmentsOnTheWay()) return false;
  myOutgoing[number - myFirstOnTheWay].arrived = true;
  for (; myFirstOnTheWay != myNext && myOutgoing.front().arrived; ++myFirstOnTheWay) {
    myOutgoing.pop_front();
    // The congestion window first grows by one for each segment, later by one for each whole window.
    myCongestion += myCongestion < myThreshold ? 1 : 1 / myCongestion;
  }
  return true;
}

// The time-out follows from how long a segment and its acknowledgement usually take, and from how much that varies.
void Kcp::Measure(int32_t roundTrip) {
  if (roundTrip < 0 || roundTrip > static_cast<int32_t>(kLongTime)) return;  // The peer has told a wrong time.
  if (myRoundTrip < 0) {
    myRoundTrip = roundTrip;
    myVariance = roundTrip / 2;
  } else {
    myVariance = (3 * myVariance + std::abs(roundTrip - myRoundTrip)) / 4;
    myRoundTrip = (7 * myRoundTrip + roundTrip) / 8;
  }
  myTimeOut = std::max(myRoundTrip + std::max(4 * myVariance, 10), mySettings.minTimeOut);
}

void Kcp::Receive(uint32_t number, Bytes data) {
  int32_t ahead = Distance(myExpected, number);
  if (ahead < 0) return;  // This segment has come before.
  auto early = [&](uint32_t segment) -> auto& { return myEarly[segment % myEarly.size()]; };
  if (ahead > 0) {
    // It waits for the segments before it.
    if (!early(number)) early(number).emplace(data.begin(), data.end());
    return;
  }
  myOwner.OnStream(data);
  ++myExpected;
  while (early(myExpected)) {  // The segments behind it may have come before.
    auto next = std::exchange(early(myExpected), {});
    myOwner.OnStream(*next);
    ++myExpected;
  }
}

uint32_t Kcp::Window() const {
  uint32_t window = std::min<uint32_t>(mySettings.sendWindow, myPeerWindow);
  return mySettings.congestionWindow ? std::min(window, static_cast<uint32_t>(myCongestion)) : window;
}

void Kcp::Flush(uint32_t now) {
  // What the peer waits for: acknowledgements and the window.
  for (auto& ack : myAcks) AddSegment(Acknowledge, ack.number, ack.sentAt);
  myAcks.clear();
  if (myMustTellWindow) AddSegment(TellWindow, 0, now);
  myMustTellWindow = false;
  // Until the peer answers, and while it has no room for more, it is asked from time to time.
  if (MustAskWindow() && (!myAskedAt || now - *myAskedAt >= kAskAgain)) {
    myAskedAt = now;
    AddSegment(AskWindow, 0, now);
  }

  // The stream: first what is lost, then as much new as the window lets through.
  if (SegmentsOnTheWay() && (myOvertaken || Distance(myResendAt, now) >= 0)) Resend(now);
  while (SegmentsOnTheWay() < std::min<size_t>(Window(), myOutgoing.size())) {
    auto& out = myOutgoing[SegmentsOnTheWay()];
    out.sentAt = now;
    out.timeOut = static_cast<uint32_t>(myTimeOut);
    if (!SegmentsOnTheWay() || Distance(myResendAt, now + out.timeOut) < 0) myResendAt = now + out.timeOut;
    AddSegment(Push, myNext, now, out.data);
    ++myNext;
  }
  SendDatagram();
}

// Sends again what seems to be lost, and finds out when that is to be looked at next.
void Kcp::Resend(uint32_t now) {
  bool hasLost = false, hasLate = false;
  myResendAt = now + kLongTime;  // later than any time that the loop finds
  for (uint32_t number = myFirstOnTheWay; number != myNext; ++number) {
    auto& out = myOutgoing[number - myFirstOnTheWay];
    if (out.arrived) continue;
    bool isLate = now - out.sentAt >= out.timeOut;
    // So many later segments have arrived before it that it must be lost.
    bool isOvertaken = mySettings.fastResend > 0 && out.overtaken >= mySettings.fastResend;
    if (isLate || isOvertaken) {
      hasLost = true;
      hasLate |= isLate;
      if (isLate && out.timeOut < kMaxTimeOut) out.timeOut += out.timeOut / 2;
      out.overtaken = 0;
      out.sentAt = now;
      AddSegment(Push, number, now, out.data);
    }
    if (Distance(myResendAt, out.sentAt + out.timeOut) < 0) myResendAt = out.sentAt + out.timeOut;
  }
  myOvertaken = false;
  if (!hasLost) return;

  // Losses mean that the way is crowded: a congestion window begins anew, or at half of what was on its way.
  myThreshold = std::max(SegmentsOnTheWay() / 2.0, 2.0);
  myCongestion = hasLate ? 1 : myThreshold;
}

std::optional<int32_t> Kcp::TimeToNextFlush(uint32_t now) const {
  std::optional<int32_t> next;
  if (MustAskWindow()) next = myAskedAt ? Distance(now, *myAskedAt + kAskAgain) : 0;
  if (SegmentsOnTheWay()) next = std::min(next.value_or(INT32_MAX), Distance(now, myResendAt));
  return next;
}

// Adds a segment to the datagram. If it has no room there, the datagram is sent first.
void Kcp::AddSegment(uint8_t command, uint32_t number, uint32_t time, Bytes data) {
  if (myDatagram.size() + sizeof(Header) + data.size() > static_cast<size_t>(mySettings.mtu)) SendDatagram();
  Header head{.conversation = myConversation,
              .command = command,
              .window = mySettings.receiveWindow,
              .time = time,
              .number = number,
              .expected = myExpected,
              .length = static_cast<uint32_t>(data.size())};
  auto* bytes = reinterpret_cast<const uint8_t*>(&head);
  myDatagram.insert(myDatagram.end(), bytes, bytes + sizeof(head));
  myDatagram.insert(myDatagram.end(), data.begin(), data.end());
}

void Kcp::SendDatagram() {
  if (!myDatagram.empty()) myOwner.SendToPeer(myDatagram);
  myDatagram.clear();
}
