#include "server/front/server_front.h"

#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"

namespace {
struct Refusal : std::exception {
  Refusal(int32_t errCode, Text reason) : errCode(errCode), reason(std::move(reason)) {}
  const char* what() const noexcept override { return "local server: a refusal outside of a request"; }
  int32_t errCode;
  Text reason;  // the key of a text, or absent
};
}  // namespace

void Refuse(int32_t errCode, Text reason) { throw Refusal(errCode, std::move(reason)); }
void Require(bool condition) { Require(condition, ErrCode::REQUEST_ERROR); }

ServerFront::ServerFront(int port)
    : myPlayerListener([this](auto& peer, auto& msg) { Receive(peer, msg); }),
      myGameListener([this](auto& peer, auto& msg) { ReceiveForGame(peer, msg); }) {
  int gamePort = port == 0 ? 0 : port + 1;  // 0 stands for any free one.
  // Clients can reach their match over KCP, too, but the player server only over TCP.
  if (!myPlayerListener.Listen(port, /*tcp=*/true, /*kcp=*/false) || !myGameListener.Listen(gamePort))
    throw AccessError(fmt::format("a port is taken: {} or {}", port, gamePort));

  for (int32_t code : {ReqType::AAA_LOGIN, ReqType::AAA_LOGIN_BY_COOKIE, ReqType::AAA_LOGIN_BY_PLAYER_ID})
    answers[code] = [this](Call& call) { return LogIn(call); };
  for (int32_t code : {ReqType::PM_CONNECT, ReqType::PM_RECONNECT})
    answers[code] = [this](Call& call) { return Connect(call); };
  answers[ReqType::CLIENT_LOG] = [](Call&) { return New<ResponseData>(); };
  answers[ReqType::LQ_ADD_TO_QUEUE] = [this](Call&) {
    auto rep = New<IntFloatResponse>();
    rep->iVal = static_cast<int32_t>(queueSeconds * 10);  // how many players wait before this one: ten for each second
    rep->fVal = queueSeconds;
    return rep;
  };
}

void ServerFront::Update() {
  myPlayerListener.Update();
  myGameListener.Update();
  // Messages to and from matches can be late, as tests order a slow link by gameDelayMs.
  for (auto* queue : {&myDelayedInput, &myDelayedOutput}) {
    while (!queue->empty() && queue->front().due <= DateTime::Now().TotalMilliseconds()) {
      queue->front().arrive();
      queue->pop_front();
    }
  }
}

// A lost message is missed after one way, asked for by a second, and sent again by a third.
void ServerFront::Delay(std::deque<DelayedMessage>& queue, std::function<void()> arrive) {
  bool isLost = static_cast<int32_t>(myLoss() % 100) < gameLossPercent;
  int32_t ways = isLost ? 3 : 1;
  queue.push_back({DateTime::Now().TotalMilliseconds() + gameDelayMs * ways, std::move(arrive)});
}

void ServerFront::ReceiveForGame(NetPeer& peer, const NetCore::NetMessage& msg) {
  if (msg.msgTagType == NetCore::NetMessageType::DISCONNECTED)
    myGameLinks.erase(&peer);
  else
    myGameLinks.insert(&peer);
  bool mustWait = gameDelayMs > 0 || !myDelayedInput.empty();  // Nothing overtakes what has been delayed before.
  if (!mustWait) return Receive(peer, msg);
  Delay(myDelayedInput,
        [this, link = std::static_pointer_cast<NetPeer>(peer.shared_from_this()), msg] { Receive(*link, msg); });
}

Json ServerFront::Call::Get(std::string_view member) const {
  if (!msg.data) return {};
  auto* found = msg.data->GetClass().FindMember(member);
  return found ? found->type->toJson(found->AddressIn(msg.data.get())) : Json();
}

// ---- logins

// Where the client will save the cookie of its login: on this device, for this kind of login. Empty if it doesn't say.
static Text SavedAt(const ServerFront::Call& call) {
  auto deviceData = call.Get("DeviceData");
  auto* deviceId = deviceData.IsObject() ? deviceData.Find("DeviceId") : nullptr;
  auto type = call.Get("ThirdpartyType");
  if (!deviceId || !deviceId->IsString() || !type.IsString()) return {};
  return Format("{0} {1}", deviceId->AsString(), type.AsString());
}

Ref<GSerializable> ServerFront::LogIn(Call& call) {
  auto text = [&](std::string_view member) {
    auto value = call.Get(member);
    return value.IsString() ? Text(value.AsString()) : Text();
  };
  auto rep = New<AAALoginResponse>();
  switch (call.msg.msgType()) {
    case ReqType::AAA_LOGIN_BY_PLAYER_ID:
      rep->PlayerId = logins.LogInAsStaff(static_cast<int32_t>(call.Get("PlayerId").AsInteger()), text("Password"));
      break;
    case ReqType::AAA_LOGIN_BY_COOKIE:
      // Once an account is bound, the client sends "test" as the cookie, and as the id what the reply to the binding
      // gave it: on this server a cookie, too (server/session.cpp).
      rep->LoginCookie = text("Cookie") == "test" ? text("ThirdpartyId") : text("Cookie");
      rep->PlayerId = logins.LogInByCookie(rep->LoginCookie);
      break;
    default:
      logins.RequireRegistered(call.Get("AuthInfo"));
      rep->PlayerId = logins.LogIn(call.Get("AuthInfo"));
      rep->LoginCookie = logins.NewCookie(rep->PlayerId, SavedAt(call));
  }

  // One device at a time: the one that was logged in before is told, and put out.
  auto& account = myAccounts[rep->PlayerId];
  PushTo(rep->PlayerId, MsgType::PLAYER_LOGIN_REPLACE);
  PutOut(rep->PlayerId);

  rep->Ip = "127.0.0.1";
  rep->Port = Port();
  rep->ManagerHandle = kPlayerManager;
  rep->Cookie = account.cookie;  // Connect() asks for it.
  rep->ThirdpartyId = std::to_string(rep->PlayerId);
  Text type = text("ThirdpartyType");
  rep->ThirdpartyType = type.IsAbsent() ? Text("fast") : type;  // "fast" is a guest's way to log in.
  return rep;
}

Ref<GSerializable> ServerFront::Connect(Call& call) {
  auto& req = call.msg.data.To<PMConnectRequest>();
  auto* account = myAccounts.Find(req.PlayerId);
  // After a new start the server knows nobody, and the player must log in again.
  Require(account, ErrCode::PLAYER_CONN_INCORRECT);
  Require(account->cookie == req.Cookie, ErrCode::PLAYER_COOKIE_ERROR);
  account->peer = call.peer;
  BindLink(call.peer, req.PlayerId);

  auto msg = New<PlayerConnectMsg>();
  msg->Handle = kFirstPlayerHandle + req.PlayerId;
  msg->EnterLobby = call.msg.msgType() == ReqType::PM_CONNECT;  // With PM_RECONNECT the client stays where it is.
  msg->Time = DateTime::Now().TotalMilliseconds();
  AdmitPlayer(req.PlayerId, *msg, call);
  call.peer->Push(MsgType::PLAYER_CONNECT, msg);
  return New<ResponseData>();
}

void ServerFront::BindLink(const Link& link, int32_t playerId) {
  // Each player keeps one link to either server, and each link one player.
  auto& listener = myGameLinks.contains(link.get()) ? myGameListener : myPlayerListener;
  for (auto& peer : List(listener.Peers())) {
    auto bound = myPlayersByLink.find(peer.get());
    if (peer != link && bound != myPlayersByLink.end() && bound->second == playerId) peer->Close();
  }
  auto earlier = myPlayersByLink.find(link.get());
  if (earlier != myPlayersByLink.end() && earlier->second != playerId) UnbindLink(*link);
  myPlayersByLink[link.get()] = playerId;
  link->HasPlayer = true;
}

// The player who has logged in over this link, if there is one, has it no more.
void ServerFront::UnbindLink(const NetPeer& link) {
  auto bound = myPlayersByLink.find(&link);
  if (bound == myPlayersByLink.end()) return;
  int32_t playerId = bound->second;
  myPlayersByLink.erase(bound);
  auto* account = myAccounts.Find(playerId);
  // It can also be the link to his match, or one that he has replaced by now.
  bool isPlayerLink = account && account->peer.lock().get() == &link;
  if (isPlayerLink) account->peer.reset();
  LinkLost(link, playerId, isPlayerLink);
}

// ---- requests and replies

// Whether the request is a move in a match. After such a one nothing is saved: the match books its results when it
// ends.
static bool IsToMatch(int32_t reqType) {
  return reqType >= ReqType::GAME_MOVE && reqType <= ReqType::GAME_GUIDE_RECORD_PROGRESS;
}

// Something has come over a link: a request, or the news that the link has ended.
void ServerFront::Receive(NetPeer& peer, const NetCore::NetMessage& msg) {
  if (msg.msgTagType == NetCore::NetMessageType::DISCONNECTED) return UnbindLink(peer);
  if (msg.GetSign() != NetCore::TAG_SIGN::REQUEST) return;
  auto bound = myPlayersByLink.find(&peer);
  int32_t playerId = bound == myPlayersByLink.end() ? 0 : bound->second;  // 0: nobody has logged in over it.
  AnswerRequest(peer, msg, playerId);
}

void ServerFront::AnswerRequest(NetPeer& peer, const NetCore::NetMessage& msg, int32_t playerId) {
  int32_t reqType = msg.msgType();
  if (notesRequests) receivedRequests.push_back(reqType);
  Call call{std::static_pointer_cast<NetPeer>(peer.shared_from_this()), msg, playerId};
  bool isToMatch = IsToMatch(reqType);
  int32_t refusal = isToMatch ? 0 : RefusalOf(call);
  auto data = refusal ? call.Fail(refusal) : Dispatch(call);

  int32_t tag = NetCore::Tag(msg.session, NetCore::TAG_SOURCE::SERVICE, NetCore::TAG_SIGN::REPLY);
  auto reply = [=, this, link = call.peer, errCode = call.errCode, after = std::move(call.after)] {
    Send(link, reqType, tag, errCode, data);
    for (auto& step : after) Guard(step);
  };
  // What the request has changed is saved first. So no player reads of something that a crash could still undo.
  bool mustSave = !isToMatch && refusal == 0;
  bool canAnswer = !mustSave || SaveChanges(call);
  if (canAnswer)
    reply();
  else
    myHeldReplies.push_back({call.peer, DateTime::Now().TotalMilliseconds(), reply});  // SendHeldReplies sends it.
}

// Finds the answer to a request and runs it. Null when the reply is to be an error code alone.
Ref<GSerializable> ServerFront::Dispatch(Call& call) {
  auto name = [&] { return ReqType::ToString(call.msg.msgType()); };
  // A player's own service answers nobody else.
  if (call.msg.handle >= kFirstPlayerHandle && call.msg.handle != kFirstPlayerHandle + call.playerId)
    return call.Fail(NetCore::ErrCode::ERR_INVALID_HANDLE);
  auto answer = answers.Get(call.msg.msgType());
  if (!answer) {
    LogUtils::Error("local server: the request {} is unknown", name());
    return call.Fail(NetCore::ErrCode::ERR_INVALID_MSGTYPE);
  }
  try {
    return answer(call);
  } catch (const Refusal& refusal) {
    call.errCode = refusal.errCode;
    if (refusal.reason.IsAbsent()) return nullptr;
    auto rep = New<StringResponse>();
    rep->Val = refusal.reason;
    return rep;
  } catch (const std::exception& error) {
    LogUtils::Error("local server: {}: {}", name(), error.what());
    return call.Fail(ErrCode::UNHANDLED_EXCEPTION);
  }
}

// The bytes of a message, as NetPeer::SendFrame would send them but for the fault. Frames to a client have no handle.
static std::vector<uint8_t> FrameOf(int32_t tag, int32_t session, const GSerializable* data, ServerFront::Fault fault) {
  WireWriter body, frame;
  WriteBody(body, data);
  std::vector<uint8_t> payload(body.Written().begin(), body.Written().end());
  if (fault == ServerFront::Truncated) payload.pop_back();
  if (fault == ServerFront::UnknownRecord) payload[0] = payload[1] = 0xff;  // the code of the record's type

  auto put = [&](auto value) { frame.Append(&value, sizeof(value)); };
  put(uint16_t{0xF0F0});  // the mark with which each frame begins
  put(static_cast<uint16_t>(payload.size()));
  put(tag);
  put(session);
  frame.Append(payload.data(), payload.size());
  ptrdiff_t missingBytes = fault == ServerFront::CutOff ? 1 : 0;
  return {frame.Written().begin(), frame.Written().end() - missingBytes};
}

// Sends a reply or a push. `code` is the request's or the push's. `session` is a reply's error code, which travels in
// the frame's member of that name. Tests can order a fault for the next message of a code, by MisbehaveOnce.
void ServerFront::Send(const Link& peer, int32_t code, int32_t tag, int32_t session, const Ref<GSerializable>& data) {
  auto* ordered = myFaults.Find(code);
  Fault fault = ordered ? std::exchange(*ordered, None) : None;
  bool isSlow = (gameDelayMs > 0 || !myDelayedOutput.empty()) && myGameLinks.contains(peer.get());
  if (fault == None && !isSlow) {
    bool isReply = tag != code;  // The tag of a push is its code alone.
    bool isSent = peer->SendFrame(/*handle=*/0, tag, session, data.get());
    if (!isSent && isReply)  // The record is too long, and the client waits for an answer.
      peer->SendFrame(/*handle=*/0, tag, ErrCode::UNHANDLED_EXCEPTION, nullptr);
    return;
  }
  if (fault == Missing) return;
  if (fault == Late)
    return myLate.push_back([=, this] { Send(peer, code, tag, session, data); });  // SendHeldBack runs it.

  auto frame = FrameOf(tag, session, data.get(), fault);
  if (fault == None) {  // The link is only slow. The record may change until the frame is sent, so it is written now.
    return Delay(myDelayedOutput, [peer, frame] {
      ++FramedConnection::FramesOnTheWay;  // SendFrame counts its frames by itself, SendBytes doesn't.
      peer->SendBytes(frame);
    });
  }
  peer->SendBytes(frame);
  if (fault == CutOff) peer->Close();
}

void ServerFront::SendHeldReplies() {
  constexpr int64_t kPatience = 25'000;  // A client gives a request up after 30 seconds.
  for (auto& reply : std::exchange(myHeldReplies, {})) {
    // Too late: the player has read that his request failed, or is about to. His link is ended, as his client gets his
    // whole record with the next one, and so learns what he has bought. If the clock was set back by more than
    // kPatience, nobody knows how long the client has waited, and that counts as too late.
    bool isTooLate = std::abs(DateTime::Now().TotalMilliseconds() - reply.since) > kPatience;
    if (isTooLate) reply.link->Close();
    reply.send();  // Over an ended link nothing is sent, but the steps after the reply are still taken.
  }
}

void ServerFront::SendHeldBack() {
  for (auto& message : std::exchange(myLate, {})) message();
}

void ServerFront::PushOverLink(const Link& link, int32_t msgType, const Ref<GSerializable>& data) {
  if (link) Send(link, msgType, /*tag=*/msgType, /*session=*/0, data);
}

void ServerFront::PushTo(int32_t playerId, int32_t msgType, const Ref<GSerializable>& data) {
  auto* account = myAccounts.Find(playerId);
  auto peer = account ? account->peer.lock() : nullptr;
  myHasPushed |= bool(peer);  // The server then saves at once, so that what he has been told outlasts a crash.
  PushOverLink(peer, msgType, data);
}

void ServerFront::KickOut() { Announce(MsgType::PLAYER_KICK_OUT, New<MessageData>()); }

void ServerFront::Announce(int32_t msgType, const Ref<GSerializable>& data) {
  for (auto& [id, account] : myAccounts) PushOverLink(account.peer.lock(), msgType, data);
}

bool ServerFront::IsOnline(int32_t playerId) const {
  auto* account = myAccounts.Find(playerId);
  return account && !account->peer.expired();
}

bool ServerFront::HasLiveLink(int32_t playerId) const {
  auto* account = myAccounts.Find(playerId);
  auto peer = account ? account->peer.lock() : nullptr;
  return peer && !peer->IsSilent();
}

// Clients send a sign of life every quiet second. One that comes this long after a push shows that the link still stood
// when the push arrived.
bool ServerFront::HasReceived(int32_t playerId, double sentAt) const {
  constexpr double kSecondsToArrive = 1;
  auto* account = myAccounts.Find(playerId);
  auto peer = account ? account->peer.lock() : nullptr;
  return peer && peer->LastHeard() > sentAt + kSecondsToArrive;
}

void ServerFront::CloseLinksOf(int32_t playerId) {
  for (auto* listener : {&myPlayerListener, &myGameListener}) {
    for (auto& peer : List(listener->Peers())) {
      auto bound = myPlayersByLink.find(peer.get());
      if (bound != myPlayersByLink.end() && bound->second == playerId) peer->Close();
    }
  }
}

void ServerFront::PutOut(int32_t playerId) {
  if (auto* account = myAccounts.Find(playerId)) account->cookie = DrawSecretNumber();
  CloseLinksOf(playerId);
}

static void CloseAll(NetListener& listener) {
  for (auto& peer : List(listener.Peers())) peer->Close();
}
void ServerFront::DropPlayerConnections() { CloseAll(myPlayerListener); }
void ServerFront::DropGameConnections() { CloseAll(myGameListener); }
void ServerFront::DropConnections() {
  DropPlayerConnections();
  DropGameConnections();
}
