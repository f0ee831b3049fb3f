#include "net/kcp.h"

#include <algorithm>
#include <bit>
#include <utility>

static_assert(std::endian::native == std::endian::little, "headers are copied as they lie in memory");

struct Kcp::Header {
  uint32_t conversation;
  uint8_t command;
  uint8_t fragments = 0;  // that follow in a message; the stream has none, and received ones are joined anyway
  uint16_t window;        // segments that the sender can still take
  uint32_t time;          // when it was sent, which the acknowledgement repeats
  uint32_t number;
  uint32_t expected;  // all segments before this number have arrived at the sender
  uint32_t length;
};

namespace {
enum Command : uint8_t { Push = 81, Acknowledge, AskWindow, TellWindow };
constexpr uint32_t kAskAgain = 200;
constexpr uint32_t kLongest = 1000;  // up to here time-outs grow, so that a line that comes back is soon used

// Numbers and times wrap: how far it is from one to the other, negative when that lies before.
int32_t Distance(uint32_t from, uint32_t to) { return static_cast<int32_t>(to - from); }
}  // namespace

Kcp::Kcp(uint32_t conversation, const Settings& settings, Owner& owner)
    : myConversation(conversation),
      mySettings(settings),
      myMaxSegmentData(static_cast<size_t>(settings.mtu) - sizeof(Header)),
      myOwner(owner),
      myEarly(settings.receiveWindow) {
  myDatagram.reserve(static_cast<size_t>(settings.mtu));
}

std::optional<uint32_t> Kcp::NewConversationIn(Bytes datagram) {
  Header head;
  if (datagram.size() < sizeof(head)) return {};
  std::memcpy(&head, datagram.data(), sizeof(head));
  if (head.command != AskWindow && (head.command != Push || head.number != 0)) return {};
  return head.conversation;
}

void Kcp::Send(Bytes data) {
  while (!data.empty()) {
    if (myOutgoing.size() == SegmentsOnTheWay() || myOutgoing.back().data.size() == myMaxSegmentData)
      myOutgoing.emplace_back();
    auto& last = myOutgoing.back().data;
    auto part = data.first(std::min(data.size(), myMaxSegmentData - last.size()));
    last.insert(last.end(), part.begin(), part.end());
    data = data.subspan(part.size());
  }
}

bool Kcp::ReceiveDatagram(Bytes datagram, uint32_t now) {
  Header head, newest{.time = now, .number = myFirstOnTheWay - 1};
  bool whole = true;
  while (!datagram.empty() && whole) {
    if ((whole = datagram.size() >= sizeof(head))) std::memcpy(&head, datagram.data(), sizeof(head));
    whole = whole && head.conversation == myConversation && head.length <= datagram.size() - sizeof(head) &&
            Distance(head.expected, myNext) >= 0;
    if (!whole) break;
    auto data = datagram.subspan(sizeof(head), head.length);
    datagram = datagram.subspan(sizeof(head) + head.length);

    myHasPeerAnswered = true;
    myPeerWindow = head.window;
    while (Distance(myFirstOnTheWay, head.expected) > 0) MarkArrived(myFirstOnTheWay);
    switch (head.command) {
      case Push:
        if (Distance(myExpected, head.number) >= mySettings.receiveWindow) break;  // no room: it has to come again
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
  // What was sent before the newest one that arrived, but hasn't arrived, may be lost.
  for (uint32_t number = myFirstOnTheWay; mySettings.fastResend > 0 && Distance(number, newest.number) > 0; ++number) {
    auto& out = myOutgoing[number - myFirstOnTheWay];
    if (!out.arrived && Distance(out.sentAt, newest.time) >= 0 && ++out.overtaken >= mySettings.fastResend)
      myOvertaken = true;
  }
  return whole;
}

bool Kcp::MarkArrived(uint32_t number) {
  if (number - myFirstOnTheWay >= SegmentsOnTheWay()) return false;
  myOutgoing[number - myFirstOnTheWay].arrived = true;
  for (; myFirstOnTheWay != myNext && myOutgoing.front().arrived; ++myFirstOnTheWay) {
    myOutgoing.pop_front();
    myCongestion += myCongestion < myThreshold ? 1 : 1 / myCongestion;
  }
  return true;
}

// The time-out follows the smoothed round trip and how much it varies.
void Kcp::Measure(int32_t roundTrip) {
  if (roundTrip < 0 || roundTrip > 60'000) return;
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
  if (ahead < 0) return;  // it came before
  auto early = [&](uint32_t at) -> auto& { return myEarly[at % myEarly.size()]; };
  if (ahead > 0) {
    if (!early(number)) early(number).emplace(data.begin(), data.end());
    return;
  }
  myOwner.OnStream(data);
  while (auto next = std::exchange(early(++myExpected), {})) myOwner.OnStream(*next);
}

uint32_t Kcp::Window() const {
  uint32_t window = std::min<uint32_t>(mySettings.sendWindow, myPeerWindow);
  return mySettings.congestionWindow ? std::min(window, static_cast<uint32_t>(myCongestion)) : window;
}

void Kcp::Flush(uint32_t now) {
  for (auto& ack : myAcks) AddSegment(Acknowledge, ack.number, ack.sentAt);
  myAcks.clear();
  if (std::exchange(myMustTellWindow, false)) AddSegment(TellWindow, 0, now);
  if (MustAskWindow() && (!myAskedAt || now - *myAskedAt >= kAskAgain)) {
    myAskedAt = now;
    AddSegment(AskWindow, 0, now);
  }
  if (SegmentsOnTheWay() && (myOvertaken || Distance(myResendAt, now) >= 0)) Resend(now);
  while (SegmentsOnTheWay() < std::min<size_t>(Window(), myOutgoing.size())) {
    auto& out = myOutgoing[SegmentsOnTheWay()];
    out.sentAt = now;
    out.timeOut = static_cast<uint32_t>(myTimeOut);
    if (!SegmentsOnTheWay() || Distance(myResendAt, now + out.timeOut) < 0) myResendAt = now + out.timeOut;
    AddSegment(Push, myNext++, now, out.data);
  }
  SendDatagram();
}

void Kcp::Resend(uint32_t now) {
  bool late = false, overtaken = false;
  myResendAt = now + 60'000;
  for (uint32_t number = myFirstOnTheWay; number != myNext; ++number) {
    auto& out = myOutgoing[number - myFirstOnTheWay];
    if (out.arrived) continue;
    bool isLate = now - out.sentAt >= out.timeOut;
    bool isOvertaken = mySettings.fastResend > 0 && out.overtaken >= mySettings.fastResend;
    if (isLate || isOvertaken) {
      (isLate ? late : overtaken) = true;
      if (isLate && out.timeOut < kLongest) out.timeOut += out.timeOut / 2;
      out.overtaken = 0;
      out.sentAt = now;
      AddSegment(Push, number, now, out.data);
    }
    if (Distance(myResendAt, out.sentAt + out.timeOut) < 0) myResendAt = out.sentAt + out.timeOut;
  }
  myOvertaken = false;
  if (!late && !overtaken) return;
  myThreshold = std::max(SegmentsOnTheWay() / 2.0, 2.0);
  myCongestion = late ? 1 : myThreshold;
}

std::optional<int32_t> Kcp::TimeToNextFlush(uint32_t now) const {
  std::optional<int32_t> next;
  if (MustAskWindow()) next = myAskedAt ? Distance(now, *myAskedAt + kAskAgain) : 0;
  if (SegmentsOnTheWay()) next = std::min(next.value_or(INT32_MAX), Distance(now, myResendAt));
  return next;
}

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
