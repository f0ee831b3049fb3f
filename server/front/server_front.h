#pragma once
// What the local server shows to the outside: its ports, logins, requests and pushes. It speaks the client's own
// records over real sockets, on this device only. For tests it can also misbehave: lose replies, cut them off, or be
// slow.
//
//   server.answers[ReqType::PLAYER_LIKE] = [](auto& call) { return call.Fail(ErrCode::REQUEST_ERROR); };
//   server.MisbehaveOnce(ReqType::AAA_LOGIN, ServerFront::Truncated);
//   server.Update();  // answers the requests that have come

#include <deque>
#include <random>
#include <unordered_map>
#include <unordered_set>

#include "core/json.h"
#include "net/net_listener.h"
#include "net/records.h"
#include "server/front/logins.h"

// Ends the handling of a request. Its reply is the error code alone, or with the key of a text that tells more.
[[noreturn]] void Refuse(int32_t errCode, Text reason = Absent);
inline void Require(bool condition, int32_t errCode) {
  if (!condition) Refuse(errCode);
}
void Require(bool condition);  // The error code is REQUEST_ERROR.
// For rules that give an error code, or 0 when all is well.
inline void RequireNoError(int32_t errCode) { Require(errCode == 0, errCode); }

class ServerFront {
 public:
  static constexpr int kPlayPort = 9222;
  // The handles by which clients address services. A player's own service is kFirstPlayerHandle + his id.
  static constexpr int32_t kPlayerManager = 300;
  static constexpr int32_t kGameManager = 400;
  static constexpr int32_t kFirstPlayerHandle = 100'000;
  // Player ids that no new account gets: those of the staff and the sample players.
  static constexpr int32_t kFirstReservedId = 100;
  static constexpr int32_t kLastReservedId = 999;
  static constexpr bool IsReserved(int32_t id) { return id >= kFirstReservedId && id <= kLastReservedId; }
  // Who logs in with this phone number, and the staff's password, is the staff.
  static constexpr std::string_view kStaffPhone = "13000000000";
  static constexpr int32_t kStaffId = kFirstReservedId;

  explicit ServerFront(int port = 0);  // Port 0 stands for any free ones. Throws when the port is taken.
  virtual ~ServerFront() = default;
  int Port() const { return myPlayerListener.Port(); }
  int GamePort() const { return myGameListener.Port(); }
  virtual void Update();
  bool HasClients() const { return !myPlayerListener.Peers().empty() || !myGameListener.Peers().empty(); }

  using Link = std::shared_ptr<NetPeer>;
  // A request that is being answered.
  struct Call {
    Link peer;                       // over which it came
    const NetCore::NetMessage& msg;  // what was sent; `msg.data` is its record
    int32_t playerId = 0;            // the player who has sent it; 0 before he has logged in
    int32_t errCode = 0;             // goes out with the reply; 0 for success
    // Fails the request with this code and no record.
    Ref<GSerializable> Fail(int32_t code) {
      errCode = code;
      return nullptr;
    }
    // Runs the step once the reply has been sent.
    void AfterReply(std::function<void()> step) { after.push_back(std::move(step)); }
    // A member of the sent record by its name, whatever its class; none when it has no such member.
    Json Get(std::string_view member) const;
    std::vector<std::function<void()>> after;
  };
  using Answer = std::function<Ref<GSerializable>(Call&)>;  // gives the reply's record, or none
  Map<int32_t, Answer> answers;  // by request code; a request without an answer is logged and fails

  // Sends a push over the player's link to the player server. While he has none it is lost.
  void PushTo(int32_t playerId, int32_t msgType, const Ref<GSerializable>& data = New<MessageData>());
  void PushOverLink(const Link& link, int32_t msgType, const Ref<GSerializable>& data);
  void Announce(int32_t msgType, const Ref<GSerializable>& data);  // to every player who is online
  // Whether the player has a link to the player server. One that has broken without a word counts for up to 30 seconds.
  bool IsOnline(int32_t playerId) const;
  // Whether something has come over that link in the last seconds. Ask this, not IsOnline, before a push that comes
  // only once and would be kept for later otherwise.
  bool HasLiveLink(int32_t playerId) const;
  // Whether what was pushed to the player at this time of NetClock has arrived. Until then it may have to be sent
  // again.
  bool HasReceived(int32_t playerId, double sentAt) const;
  // From now on requests over this link are the player's: that to his match, as a rule.
  void BindLink(const Link& link, int32_t playerId);
  void KickOut();  // tells every player who is online that he is put out
  // Ends all links of the player. What has come over them, and still waits for its answer, gets none.
  void CloseLinksOf(int32_t playerId);
  // The same, and whoever was in the player's account must log in again.
  void PutOut(int32_t playerId);
  void DropConnections();
  void DropPlayerConnections();
  void DropGameConnections();

  enum Fault { None, Late, Missing, Truncated, UnknownRecord, CutOff };
  // Spoils the next reply to a request of this code, or the next push of this code.
  void MisbehaveOnce(int32_t code, Fault fault) { myFaults[code] = fault; }
  void SendHeldBack();  // sends what was to come late
  // A bad link to the match: how long each message takes, and how many are lost. A lost one is sent again, which takes
  // a round trip more and holds up those behind it.
  int32_t gameDelayMs = 0;
  int32_t gameLossPercent = 0;

  Logins logins;
  float queueSeconds = 0;                 // how long a login has to wait in the queue
  std::vector<int32_t> receivedRequests;  // the codes of all requests so far, if `notesRequests`
  bool notesRequests = true;

 protected:
  // A player has connected. This puts his record into `msg`, which is then sent to him.
  virtual void AdmitPlayer(int32_t playerId, PlayerConnectMsg& msg, Call& call) = 0;
  // A player's link has ended. `isPlayerLink`: it was the one to the player server, and he has no newer one.
  virtual void LinkLost(const NetPeer&, int32_t /*playerId*/, bool /*isPlayerLink*/) {}
  // Called with each request to the player server: the error code with which it is refused, or 0.
  virtual int32_t RefusalOf(const Call&) { return 0; }
  // Saves what a request has changed, and tells whether it may be answered now. If saving has failed, the reply is held
  // back: the player must not be told what may be lost, nor that it failed, or he would try and pay again.
  virtual bool SaveChanges(const Call&) { return true; }
  void SendHeldReplies();    // Call it once everything is saved.
  bool myHasPushed = false;  // whether a player has been sent a push since somebody set this back

 private:
  struct Account {
    int32_t cookie = 0;           // a secret number, which the login gives and the next connect must show
    std::weak_ptr<NetPeer> peer;  // the player's link to the player server; none while he is away
  };
  struct HeldReply {
    Link link;
    int64_t since;  // in milliseconds of the server's clock
    std::function<void()> send;
  };
  struct DelayedMessage {
    int64_t due;  // in milliseconds of the server's clock
    std::function<void()> arrive;
  };
  void Delay(std::deque<DelayedMessage>& queue, std::function<void()> arrive);
  void ReceiveForGame(NetPeer& peer, const NetCore::NetMessage& msg);
  void Receive(NetPeer& peer, const NetCore::NetMessage& msg);
  void AnswerRequest(NetPeer& peer, const NetCore::NetMessage& msg, int32_t playerId);
  Ref<GSerializable> Dispatch(Call& call);
  void UnbindLink(const NetPeer& link);
  void Send(const Link& peer, int32_t code, int32_t tag, int32_t session, const Ref<GSerializable>& data);
  Ref<GSerializable> LogIn(Call& call);
  Ref<GSerializable> Connect(Call& call);

  NetListener myPlayerListener, myGameListener;
  Map<int32_t, Account> myAccounts;
  std::unordered_map<const NetPeer*, int32_t> myPlayersByLink;
  Map<int32_t, Fault> myFaults;
  std::vector<std::function<void()>> myLate;  // messages that MisbehaveOnce holds back
  std::vector<HeldReply> myHeldReplies;       // those that wait until everything is saved
  std::unordered_set<const NetPeer*> myGameLinks;
  std::deque<DelayedMessage> myDelayedInput, myDelayedOutput;
  std::minstd_rand myLoss;
};
