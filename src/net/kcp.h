#pragma once
// A reliable stream of bytes over datagrams, as the KCP protocol defines it. Knows no sockets, threads
// or clocks: its owner carries the datagrams and tells the time, in milliseconds that may wrap.
//
// Datagrams hold segments of at most `mtu` bytes. Each carries a part of the stream, acknowledges one,
// or asks for or tells the receiver's window. Error correction isn't part of it: lost segments are
// sent again, at once when later ones have overtaken them.

#include <deque>
#include <optional>
#include <vector>

#include "core/wire.h"

class Kcp {
 public:
  struct Settings {
    int mtu = 1400;
    uint16_t sendWindow = 512, receiveWindow = 512;  // segments that may be on their way
    int fastResend = 2;             // sends again what so many acknowledgements have overtaken; 0: only after time-outs
    int minTimeOut = 30;            // before a segment is sent again
    bool congestionWindow = false;  // holds back when segments get lost, as TCP does
  };
  struct Owner {
    virtual ~Owner() = default;
    virtual void SendToPeer(Bytes datagram) = 0;  // to be sent to the peer
    virtual void OnStream(Bytes data) = 0;        // the next bytes that the peer sent
  };

  // Both ends know a conversation by one number, which the connecting end draws.
  Kcp(uint32_t conversation, const Settings& settings, Owner& owner);

  void Send(Bytes data);
  // False when the datagram isn't, or not wholly, of this conversation.
  bool ReceiveDatagram(Bytes datagram, uint32_t now);
  // Sends all that is due: call it after Send and Input, and when Next says.
  void Flush(uint32_t now);
  // The milliseconds until something is due though nothing arrives and nothing is sent.
  std::optional<int32_t> TimeToNextFlush(uint32_t now) const;
  bool HasPeerAnswered() const { return myHasPeerAnswered; }  // has the peer ever answered?

  uint32_t Conversation() const { return myConversation; }
  // The conversation of a datagram that may begin one.
  static std::optional<uint32_t> NewConversationIn(Bytes datagram);

 private:
  struct Header;
  struct Outgoing {
    std::vector<uint8_t> data;
    uint32_t sentAt = 0, timeOut = 0;
    uint16_t overtaken = 0;
    bool arrived = false;
  };
  struct Ack {
    uint32_t number, sentAt;
  };

  bool MarkArrived(uint32_t number);  // false when it isn't on the way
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

  // Sending: segment i of the queue has the number myFirstOnTheWay + i; those before myNext have been sent.
  std::deque<Outgoing> myOutgoing;
  uint32_t myFirstOnTheWay = 0, myNext = 0;
  uint32_t myResendAt = 0;  // when the first time-out may have passed; counts while something is on the way
  bool myOvertaken = false;
  uint32_t myPeerWindow = 0;  // until the peer tells it, which is asked for
  std::optional<uint32_t> myAskedAt;
  bool myHasPeerAnswered = false;
  int32_t myRoundTrip = -1, myVariance = 0, myTimeOut = 200;
  double myCongestion = 2, myThreshold = 64;

  // Receiving
  uint32_t myExpected = 0;
  std::vector<std::optional<std::vector<uint8_t>>> myEarly;  // by number modulo the window
  std::vector<Ack> myAcks;
  bool myMustTellWindow = false;

  std::vector<uint8_t> myDatagram;
};
