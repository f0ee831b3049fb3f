#pragma once
// A reliable stream of bytes over datagrams, as the KCP protocol defines it. It knows no sockets, threads or clocks:
// its owner carries the datagrams and tells the time. All times are milliseconds, which wrap around at 2^32.
//
// A datagram of at most `mtu` bytes holds segments. A segment carries a part of the stream, acknowledges one that has
// arrived, or asks for or tells the window: how many segments the receiver still has room for. Each segment with data
// has a number. Until it is acknowledged it is sent again after a time-out, or at once when later ones have arrived
// before it.

#include <deque>
#include <optional>
#include <vector>

#include "core/wire.h"

class Kcp {
 public:
  struct Settings {
    int mtu = 1400;
    uint16_t sendWindow = 512, receiveWindow = 512;  // segments that may be on their way
    int fastResend = 2;   // A segment is sent again once so many later ones have arrived. 0: only after its time-out.
    int minTimeOut = 30;  // the shortest time after which a segment is sent again
    bool congestionWindow = false;  // Sends less while segments get lost, as TCP does.
  };
  struct Owner {
    virtual ~Owner() = default;
    virtual void SendToPeer(Bytes datagram) = 0;
    virtual void OnStream(Bytes data) = 0;  // The next bytes of the peer's stream have arrived.
  };

  // Both ends know a conversation by one number, which the connecting end draws.
  Kcp(uint32_t conversation, const Settings& settings, Owner& owner);

  void Send(Bytes data);  // adds to the stream; Flush sends it
  // False when a part of the datagram can't be read, or belongs to another conversation.
  bool ReceiveDatagram(Bytes datagram, uint32_t now);
  // Sends all that is due. To be called after Send and ReceiveDatagram, and once TimeToNextFlush has passed.
  void Flush(uint32_t now);
  // In milliseconds. None when nothing will be due before something arrives or is sent.
  std::optional<int32_t> TimeToNextFlush(uint32_t now) const;
  bool HasPeerAnswered() const { return myHasPeerAnswered; }  // Has anything ever come from the peer?

  // What waits to be sent or acknowledged; somewhat more, as each segment counts as a full one.
  size_t BytesToSend() const { return myOutgoing.size() * myMaxSegmentData; }

  uint32_t Conversation() const { return myConversation; }
  // The number of the conversation that this datagram may begin; none when it can't begin one.
  static std::optional<uint32_t> NewConversationIn(Bytes datagram);

 private:
  struct Header;
  struct Outgoing {
    std::vector<uint8_t> data;
    uint32_t sentAt = 0;     // the last time
    uint32_t timeOut = 0;    // after which it is sent again
    uint16_t overtaken = 0;  // how often a later segment was acknowledged before this one
    bool arrived = false;
  };
  struct Ack {
    uint32_t number, sentAt;
  };

  bool MarkArrived(uint32_t number);  // false when no such segment is on its way
  void CountOvertaken(const Header& newest);
  void Measure(int32_t roundTrip);
  void Receive(uint32_t number, Bytes data);
  void Resend(uint32_t now);
  void AddSegment(uint8_t command, uint32_t number, uint32_t time, Bytes data = {});
  void SendDatagram();
  uint32_t SegmentsOnTheWay() const { return myNext - myFirstOnTheWay; }
  uint32_t Window() const;
  bool MustAskWindow() const { return myPeerWindow == 0 && (!myHasPeerAnswered || !myOutgoing.empty()); }

  const uint32_t myConversation;
  const Settings mySettings;
  const size_t myMaxSegmentData;  // bytes of the stream in one segment
  Owner& myOwner;

  // ---- sending. The first segment of the queue has the number myFirstOnTheWay, the next one a number more, and so on.
  // Those before myNext have been sent.
  std::deque<Outgoing> myOutgoing;
  uint32_t myFirstOnTheWay = 0, myNext = 0;
  uint32_t myResendAt = 0;            // when the next time-out passes; of no meaning while nothing is on its way
  bool myOvertaken = false;           // Some segment has been overtaken so often that it is sent again.
  uint32_t myPeerWindow = 0;          // 0 until the peer has told it
  std::optional<uint32_t> myAskedAt;  // when the peer was last asked for its window
  bool myHasPeerAnswered = false;
  int32_t myRoundTrip = -1, myVariance = 0, myTimeOut = 200;
  double myCongestion = 2, myThreshold = 64;

  // ---- receiving
  uint32_t myExpected = 0;  // the number of the next segment of the stream
  // Segments that have come before an earlier one, at the place that is their number modulo the window.
  std::vector<std::optional<std::vector<uint8_t>>> myEarly;
  std::vector<Ack> myAcks;
  bool myMustTellWindow = false;

  std::vector<uint8_t> myDatagram;
};
