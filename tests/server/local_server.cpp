/*
 * Plays the servers' side of the protocol for clients on this device. Update polls both listeners,
 * which hand each message to Receive; that finds the sender, takes the reply from a handler in
 * answers or from replies.json, and gives it to Send, which frames it and carries out any ordered
 * fault. LogIn finds or makes an account and issues the cookie that LetIn demands before it ties
 * the connection to the player. PlayerOf and Push rely on that tie, so a player gets pushes only
 * after LetIn.
 */
#include "server/local_server.h"

#include <fstream>

#include "core/codec.h"
#include "net/game_net_utils.h"

using NetError = NetCore::ErrCode;

// A file that can't be opened reads as empty text, so a wrong path shows up only when the caller
// parses it.
static std::string Read(const std::string& path) {
  std::ifstream file(path);
  return {std::istreambuf_iterator<char>(file), {}};
}

// Port 0 is passed on to all three, so each takes a free port; otherwise they lie side by side, as
// 9222, 9223 and 9224 for kPlayPort. The callbacks hold this, so the server must stay where it was
// constructed.
LocalServer::LocalServer(int port)
    : myLobby([this](auto& peer, auto& msg) { Receive(peer, msg); }),
      myGame([this](auto& peer, auto& msg) { Receive(peer, msg); }),
      myStore(port ? port + 2 : 0),
      myReplies(Json::Parse(Read(PROJECT_DIR "/tests/server/replies.json"), "replies.json")) {
  if (!myLobby.Listen(port, true, false) || !myGame.Listen(port ? port + 1 : 0))
    throw AccessError("the port is taken: " + std::to_string(port));

  auto logIn = [this](Call& call) { return LogIn(call); };
  auto letIn = [this](Call& call) { return LetIn(call); };
  auto ok = [](Call&) { return New<ResponseData>(); };
  answers = {
      {ReqType::CLIENT_LOG, ok},
      {ReqType::AAA_LOGIN, logIn},
      {ReqType::AAA_LOGIN_BY_COOKIE, logIn},
      {ReqType::AAA_LOGIN_BY_PLAYER_ID, logIn},
      {ReqType::LQ_ADD_TO_QUEUE,
       [this](Call&) {
         // queueSeconds is read when the request comes, so a change counts from the next login on.
         // iVal has it in tenths, cut to a whole number: 1.25 gives 12.
         auto rep = New<IntFloatResponse>();
         rep->iVal = static_cast<int32_t>(queueSeconds * 10);
         rep->fVal = queueSeconds;
         return rep;
       }},
      {ReqType::PM_CONNECT, letIn},
      {ReqType::PM_RECONNECT, letIn},
      {ReqType::GAMA_CONNECT, ok},
      {ReqType::PLAYER_GET_OSS_TOKEN,
       [](Call&) {
         // In milliseconds, as AddMilliseconds takes it. The expiration is worked out anew for
         // each request.
         constexpr int64_t kAnHour = 3'600'000;
         return Make(
             "OSSTokenResponse",
             Json::Object{{"AccessKeyId", ObjectStore::kId},
                          {"AccessSecretKey", ObjectStore::kSecret},
                          {"SecretToken", ObjectStore::kToken},
                          {"Bucket", ObjectStore::kBucket},
                          {"Expiration", DateTime::Now().AddMilliseconds(kAnHour).ToString("yyyy-MM-ddTHH:mm:ssZ")}});
       }},
  };
}

void LocalServer::Update() {
  myLobby.Update();
  myGame.Update();
}

// Goes by the class description of the record, not by its C++ type, so that one handler such as
// LogIn can serve several kinds of request.
Json LocalServer::Call::Get(std::string_view member) const {
  if (!msg.data) return {};
  auto* found = msg.data->GetClass().FindMember(member);
  return found ? found->type->toJson(found->In(msg.data.get())) : Json();
}

// ---- logins

static constexpr std::string_view kLoginCookie = "cookie of ";

// Whatever somebody logs in with makes an account; its cookie and its id find it again. The cookies of an earlier run
// are good, too.
Ref<GSerializable> LocalServer::LogIn(Call& call) {
  // A text cookie counts first, then a whole-number player id, and only without either does
  // AuthInfo, written out as JSON, become the key of the login.
  auto cookie = call.Get("Cookie"), id = call.Get("PlayerId");
  bool known = cookie.IsString() || id.IsInteger();
  Text login = cookie.IsString() ? cookie.AsString() : id.IsInteger() ? id.Write() : call.Get("AuthInfo").Write();
  // "cookie of 7" yields 7 even when myLogins is still empty, which is how a cookie outlives the
  // run that issued it. Anything without a number gives 0.
  int32_t earlier = login.starts_with(kLoginCookie) ? std::atoi(login.c_str() + kLoginCookie.size()) : 0;
  // A cookie or id claims an account that exists, so an unknown one is refused; unknown AuthInfo
  // goes on and gets a new account.
  if (known && earlier <= 0 && !myLogins.contains(login)) return call.Fail(ErrCode::AAA_ACCOUNT_NOT_EXIST);

  // A new key is inserted with 0, which stands for no player yet. The loop below then takes the
  // lowest free id: with accounts 1 and 2 there, it is 3.
  int32_t& playerId = myLogins[login];
  if (playerId == 0) playerId = earlier;
  for (int32_t next = 1; playerId == 0; ++next)
    if (!myAccounts.contains(next)) playerId = next;
  auto& account = myAccounts[playerId];
  // Each login changes the number, so LetIn refuses whoever still comes with the previous one.
  ++account.cookie;
  // The account lets go of the old connection before that is told and closed, so PlayerOf no
  // longer finds the player by it. The new connection is entered by LetIn.
  if (auto replaced = std::exchange(account.peer, {}).lock()) {
    replaced->Push(MsgType::PLAYER_LOGIN_REPLACE, New<MessageData>());
    replaced->Close();
  }
  auto rep = New<AAALoginResponse>();
  rep->Ip = "127.0.0.1";
  rep->Port = Port();
  rep->ManagerHandle = kPlayerManager;
  rep->PlayerId = playerId;
  rep->Cookie = account.cookie;
  rep->ThirdpartyId = std::to_string(playerId);
  auto type = call.Get("ThirdpartyType");
  rep->ThirdpartyType = type.IsString() ? type.AsString() : "fast";
  rep->LoginCookie = std::string(kLoginCookie) + rep->ThirdpartyId;
  // The next login may come with either key; the id is stored as its decimal text, just as LogIn
  // writes out a numeric PlayerId. playerId refers into myLogins itself, so the value is taken
  // from rep while entries are added there.
  for (auto& key : {rep->LoginCookie, rep->ThirdpartyId}) myLogins[key] = rep->PlayerId;
  return rep;
}

Ref<GSerializable> LocalServer::LetIn(Call& call) {
  auto id = call.Get("PlayerId"), cookie = call.Get("Cookie");
  auto* account = myAccounts.Find(static_cast<int32_t>(id.AsInteger()));
  if (!account || account->cookie != cookie.AsInteger()) return call.Fail(ErrCode::PLAYER_COOKIE_ERROR);
  account->peer = call.Peer();

  Json player = myReplies.at("Player");
  player["Id"] = id;
  auto msg = New<PlayerConnectMsg>();
  // Player 7 gets the handle 1007, the one from kFirstPlayer up that Receive then accepts from
  // this connection.
  msg->Handle = kFirstPlayer + static_cast<int32_t>(id.AsInteger());
  msg->Player = Ref<Player>::FromBase(Make("Player", player).get());
  msg->EnterLobby = call.msg.msgType() == ReqType::PM_CONNECT;
  msg->Time = DateTime::Now().Milliseconds();
  // Goes out before the reply, which Receive sends only once this function has returned. It
  // doesn't pass through Send, so a fault ordered for PLAYER_CONNECT has no effect here.
  call.peer.Push(MsgType::PLAYER_CONNECT, msg);
  return New<ResponseData>();
}

// Compares addresses of live connections; 0 means that the peer hasn't been let in or has been
// replaced.
int32_t LocalServer::PlayerOf(const NetPeer& peer) const {
  for (auto& [id, account] : myAccounts)
    if (account.peer.lock().get() == &peer) return id;
  return 0;
}

// ---- requests and replies

void LocalServer::Receive(NetPeer& peer, const NetCore::NetMessage& msg) {
  if (msg.GetSign() != NetCore::TAG_SIGN::REQUEST) return;
  int32_t type = msg.msgType();
  // Noted before anything is checked, so requests that are refused or fail are counted, too.
  received.push_back(type);
  Call call{peer, msg, PlayerOf(peer)};
  Ref<GSerializable> reply;
  auto* answer = answers.Find(type);
  // Handles below kFirstPlayer are services open to everyone; from there on a handle belongs to
  // one player, and another's is refused before any handler runs.
  if (msg.handle >= kFirstPlayer && msg.handle != kFirstPlayer + call.playerId)
    call.errCode = NetError::ERR_INVALID_HANDLE;
  else if (!Guard([&] { reply = answer ? (*answer)(call) : FromFile(type); }))
    call.errCode = ErrCode::UNHANDLED_EXCEPTION;
  int32_t tag = NetCore::Tag(msg.session, NetCore::TAG_SOURCE::SERVICE, NetCore::TAG_SIGN::REPLY);
  // The error code travels in the field that Send calls session. The session of the request is
  // packed into the tag, by which the client finds the request that this answers.
  Send(call.Peer(), type, tag, call.errCode, reply);
}

// An entry in replies.json is either the bare name of a record, sent with its defaults, or an
// object whose first pair is the name and the members. A request without an entry gets an empty
// ResponseData.
Ref<GSerializable> LocalServer::FromFile(int32_t reqType) const {
  auto* reply = myReplies.Find(ReqType::ToString(reqType));
  if (!reply) return New<ResponseData>();
  if (reply->IsString()) return Make(reply->AsString(), Json::Object());
  auto& [record, members] = reply->AsObject().at(0);
  return Make(record, members);
}

Ref<GSerializable> LocalServer::Make(std::string_view record, const Json& members) {
  auto* info = ClassInfo::Find(record, ClassOf<GSerializable>());
  if (!info) throw AccessError("there is no record " + std::string(record));
  Ref<GSerializable> made(static_cast<GSerializable*>(info->create()));
  MembersFromJson(members, info->Members(), made.get());
  return made;
}

void LocalServer::Send(const std::shared_ptr<NetPeer>& peer, int32_t code, int32_t tag, int32_t session,
                       const Ref<GSerializable>& data) {
  // Taking the fault resets it to None, so it strikes one message and the next goes out whole.
  auto* ordered = myFaults.Find(code);
  Fault fault = ordered ? std::exchange(*ordered, None) : None;
  if (fault == Missing) return;
  // The closure keeps its own references to the peer and the data. When it calls Send again the
  // fault is used up, so the message goes out unless another has been ordered meanwhile.
  if (fault == Late) return myLate.push_back([=, this] { Send(peer, code, tag, session, data); });

  WireWriter body, frame;
  WriteBody(body, data.get());
  std::vector<uint8_t> payload(body.Written().begin(), body.Written().end());
  // Done before the length is written, so the frame itself is consistent and only the record in it
  // is cut short.
  if (fault == Truncated) payload.pop_back();
  // The first two bytes of a body are its type code.
  if (fault == UnknownRecord) payload[0] = payload[1] = 0xff;
  auto put = [&](auto value) { frame.Append(&value, sizeof(value)); };
  put(uint16_t{0xF0F0});
  put(static_cast<uint16_t>(payload.size()));
  put(tag);
  put(session);
  frame.Append(payload.data(), payload.size());
  // CutOff leaves out the last byte although the header has announced it, and the connection
  // closes with the frame incomplete.
  peer->SendBytes(frame.Written().first(frame.Size() - (fault == CutOff)));
  if (fault == CutOff) peer->Close();
}

void LocalServer::SendLate() {
  // The list is emptied before its messages run, so one that is held back again goes into the new
  // list and not into the one being walked.
  for (auto& message : std::exchange(myLate, {})) message();
}

void LocalServer::Push(int32_t msgType, const Ref<GSerializable>& data) {
  // Accounts whose connection is gone are passed over. The message type serves as the tag, too,
  // and there is no session.
  for (auto& [id, account] : myAccounts)
    if (auto peer = account.peer.lock()) Send(peer, msgType, msgType, 0, data);
}

void LocalServer::DropConnections() {
  for (auto* listener : {&myLobby, &myGame})
    for (auto& peer : std::vector(listener->Peers().begin(), listener->Peers().end())) peer->Close();
}
