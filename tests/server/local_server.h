#pragma once
// The game's servers in one, for tests and ./play: the account server with its login queue, the player server, and a
// game server on a port of its own. They speak the client's own records over real sockets, on this device. Beside
// them stands the storage for the players' images and recorded matches.
//
//   LocalServer server;                                            // on free ports
//   server.answers[ReqType::PLAYER_LIKE] = [](auto&) { return New<ResponseData>(); };
//   server.Misbehave(ReqType::AAA_LOGIN, LocalServer::Truncated);
//   server.Update();                                               // answers what has come
//
// A request without a line in `answers` gets its reply from replies.json, which names the record and its members.

#include "core/json.h"
#include "net/net_listener.h"
#include "net/records.h"
#include "protocol/msg_type.h"
#include "support/object_store.h"

class LocalServer {
 public:
  static constexpr int kPlayPort = 9222;
  // The services that clients are told of; a player's own is kFirstPlayer + id.
  static constexpr int32_t kPlayerManager = 300, kGameManager = 400, kFirstPlayer = 1000;
  explicit LocalServer(int port = 0);

  int Port() const { return myLobby.Port(); }
  int GamePort() const { return myGame.Port(); }
  const std::string& StoreAddress() const { return myStore.Address(); }
  void Update();

  // A request as its service sees it.
  struct Call {
    NetPeer& peer;
    const NetCore::NetMessage& msg;
    int32_t playerId = 0;  // who sent it, once let in
    int32_t errCode = 0;   // what the reply is to tell
    // A member of the sent record by its name, none where it has none.
    Json Get(std::string_view member) const;
    Ref<GSerializable> Fail(int32_t code) { return errCode = code, nullptr; }
    std::shared_ptr<NetPeer> Peer() const { return std::static_pointer_cast<NetPeer>(peer.shared_from_this()); }
  };
  using Answer = std::function<Ref<GSerializable>(Call&)>;
  Map<int32_t, Answer> answers;  // by request code

  enum Fault { None, Late, Missing, Truncated, UnknownRecord, CutOff };
  // With the next reply to such a request, or the next such push.
  void Misbehave(int32_t code, Fault fault) { myFaults[code] = fault; }
  void SendLate();  // what was held back

  // To every player who is in.
  void Push(int32_t msgType, const Ref<GSerializable>& data);
  void KickOut() { Push(MsgType::PLAYER_KICK_OUT, New<MessageData>()); }
  void DropConnections();

  // A reply by replies.json, and a record by its class and JSON members; both throw for what doesn't fit.
  Ref<GSerializable> FromFile(int32_t reqType) const;
  static Ref<GSerializable> Make(std::string_view record, const Json& members);

  const Json& Replies() const { return myReplies; }

  float queueSeconds = 0;         // how long a login is to wait
  std::vector<int32_t> received;  // the codes of all requests so far

 private:
  struct Account {
    int32_t cookie = 0;
    std::weak_ptr<NetPeer> peer;
  };
  void Receive(NetPeer& peer, const NetCore::NetMessage& msg);
  void Send(const std::shared_ptr<NetPeer>& peer, int32_t code, int32_t tag, int32_t session,
            const Ref<GSerializable>& data);
  Ref<GSerializable> LogIn(Call& call);
  Ref<GSerializable> LetIn(Call& call);
  int32_t PlayerOf(const NetPeer& peer) const;

  NetListener myLobby, myGame;
  ObjectStore myStore;
  Json myReplies;
  Map<Text, int32_t> myLogins;  // player ids by what they logged in with
  Map<int32_t, Account> myAccounts;
  Map<int32_t, Fault> myFaults;
  std::vector<std::function<void()>> myLate;
};
