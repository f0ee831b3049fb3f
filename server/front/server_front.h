#pragma once
// What the local server shows to the outside: its ports, the accounts with their login queue, requests and pushes, and
// its ways to misbehave. It speaks the client's own records over real sockets, on this device only.
//
//   server.answers[ReqType::PLAYER_LIKE] = [](auto& call) { return call.Fail(ErrCode::REQUEST_ERROR); };
//   server.MisbehaveOnce(ReqType::AAA_LOGIN, ServerFront::Truncated);
//   server.Update();                                               // answers what has come

#include <deque>
#include <random>
#include <unordered_map>
#include <unordered_set>

#include "core/json.h"
#include "net/net_listener.h"
#include "net/records.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "server/front/logins.h"

// Ends the handling of a request with this error as its reply.
[[noreturn]] void Refuse(int32_t errCode);
inline void Require(bool condition, int32_t errCode = ErrCode::REQUEST_ERROR) {
  if (!condition) Refuse(errCode);
}
// of a rule that answers with an error code
inline void RequireNoError(int32_t verdict) { Require(verdict == 0, verdict); }

class ServerFront {
 public:
  static constexpr int kPlayPort = 9222;
  // The services that clients are told of; a player's own is kFirstPlayerHandle + id.
  static constexpr int32_t kPlayerManager = 300, kGameManager = 400, kFirstPlayerHandle = 100'000;
  static constexpr int32_t kFirstReservedId = 100, kLastReservedId = 999;  // which no new account gets
  static constexpr bool IsReserved(int32_t id) { return id >= kFirstReservedId && id <= kLastReservedId; }
  // Who logs in with this phone number, and the staff's password, is the staff.
  static constexpr std::string_view kStaffPhone = "13000000000";
  static constexpr int32_t kStaffId = kFirstReservedId;

  explicit ServerFront(int port = 0);  // 0: on free ports
  virtual ~ServerFront() = default;
  int Port() const { return myPlayerListener.Port(); }
  int GamePort() const { return myGameListener.Port(); }
  virtual void Update();

  using Link = std::shared_ptr<NetPeer>;
  // A request as its service sees it.
  struct Call {
    Link peer;
    const NetCore::NetMessage& msg;
    int32_t playerId = 0;  // who sent it: once he is let in, or his link is bound to him
    int32_t errCode = 0;   // what the reply is to tell
    Ref<GSerializable> Fail(int32_t code) {
      errCode = code;
      return nullptr;
    }
    void AfterReply(std::function<void()> step) { after.push_back(std::move(step)); }  // once the reply is out
    Json Get(std::string_view member) const;  // of the sent record; none where it has none
    std::vector<std::function<void()>> after;
  };
  using Answer = std::function<Ref<GSerializable>(Call&)>;
  Map<int32_t, Answer> answers;  // by request code; any other request is logged and fails

  // A push to one player over his link to the player server; dropped while he has none.
  void PushTo(int32_t playerId, int32_t msgType, const Ref<GSerializable>& data = New<MessageData>());
  void PushOverLink(const Link& link, int32_t msgType, const Ref<GSerializable>& data);
  void Announce(int32_t msgType, const Ref<GSerializable>& data);  // to every player who is in
  bool IsOnline(int32_t playerId) const;
  bool HasLiveLink(int32_t playerId) const;  // a broken link may count as online for a while yet
  // a further link of his
  void BindLink(const Link& link, int32_t playerId) { myPlayersByLink[link.get()] = playerId; }
  void KickOut() { Announce(MsgType::PLAYER_KICK_OUT, New<MessageData>()); }
  void DropConnections();
  void DropPlayerConnections();
  void DropGameConnections();

  enum Fault { None, Late, Missing, Truncated, UnknownRecord, CutOff };
  // With the next reply to such a request, or the next such push.
  void MisbehaveOnce(int32_t code, Fault fault) { myFaults[code] = fault; }
  void SendHeldBack();  // what was held back
  // A bad way to the game server and back. What is lost on it comes a round trip later, and holds up what follows.
  int32_t gameDelayMs = 0, gameLossPercent = 0;

  Logins logins;
  float queueSeconds = 0;                 // how long a login is to wait
  std::vector<int32_t> receivedRequests;  // the codes of the requests so far, as long as a test looks at them
  bool notesRequests = true;

 protected:
  // The player's record goes out with `msg`, which this fills.
  virtual void AdmitPlayer(int32_t playerId, PlayerConnectMsg& msg, Call& call) = 0;
  virtual void LinkLost(const NetPeer&, int32_t /*playerId*/, bool /*isPlayerLink*/) {}
  // Called with each request to the player server: the error code with which it is refused, or 0.
  virtual int32_t RefusalOf(const Call&) { return 0; }
  // Saves what a request has changed, before it is answered. While that fails the reply is held back: the player must
  // not be told what may be lost, nor that it failed, or he would try and pay again.
  virtual bool SaveChanges() { return true; }
  void SendHeldReplies();    // Call it once everything is saved.
  bool myHasPushed = false;  // whether a player has been sent a push since somebody set this back

 private:
  struct Account {
    int32_t cookie = 0;  // of his present login
    std::weak_ptr<NetPeer> peer;
  };
  struct DelayedMessage {
    int64_t due;
    std::function<void()> arrive;
  };
  void Delay(std::deque<DelayedMessage>& way, std::function<void()> arrive);
  void ReceiveForGame(NetPeer& peer, const NetCore::NetMessage& msg);
  void Receive(NetPeer& peer, const NetCore::NetMessage& msg);
  Ref<GSerializable> Dispatch(Call& call);
  void Send(const Link& peer, int32_t code, int32_t tag, int32_t session, const Ref<GSerializable>& data);
  Ref<GSerializable> LogIn(Call& call);
  Ref<GSerializable> Connect(Call& call);

  NetListener myPlayerListener, myGameListener;
  Map<int32_t, Account> myAccounts;
  std::unordered_map<const NetPeer*, int32_t> myPlayersByLink;
  Map<int32_t, Fault> myFaults;
  std::vector<std::function<void()>> myLate, myHeldReplies;
  std::unordered_set<const NetPeer*> myGameLinks;
  std::deque<DelayedMessage> myDelayedInput, myDelayedOutput;
  std::minstd_rand myLoss;
};
