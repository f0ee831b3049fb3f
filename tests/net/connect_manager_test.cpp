// The connection manager against a network that does what the script says, one step a frame.

#include "protocol/req_type.h"
#include "session.h"

namespace {

// A connection whose server is the test.
struct ScriptedClient : ITavNetClient {
  // What the code under test has asked for, kept until the script answers it. The session is
  // needed to address the reply to the right request.
  struct Request {
    int32_t type, session;
    Ref<GSerializable> data;
  };
  bool connected = false;
  // Requests without an answer, the newest last.
  std::vector<Request> waiting;

  bool IsConnected() const override { return connected; }
  void Connect(const std::string&, int) override {}
  // Takes any message, connected or not, so a script decides by its steps alone what fails. The
  // record is cloned because the pointer is lent for the call, and the tag is cut down to the
  // message type, which Answer compares later.
  bool Send(int32_t, int32_t tag, int32_t session, const GSerializable* data) override {
    waiting.push_back({tag & NetCore::MSG_TYPE_MASK, session, CloneRecord(*data)});
    return true;
  }
  // The flag changes at once, but the message waits in the queue until a frame handles it. Each
  // type other than CONNECTED, a refusal as well as a drop, leaves the client unconnected.
  void Tell(int32_t type) {
    connected = type == NetCore::NetMessageType::CONNECTED;
    MessageQueue.Enqueue({type});
  }
  // Answers the newest request and forgets it. The tag is rebuilt from that request's session.
  // There must be a request waiting, since back() on an empty vector is undefined; a script may
  // reply only after a step that sent something.
  void Reply(const Ref<GSerializable>& data, int32_t errCode) {
    int32_t tag = NetCore::Tag(waiting.back().session, NetCore::TAG_SOURCE::SERVICE, NetCore::TAG_SIGN::REPLY);
    waiting.pop_back();
    MessageQueue.Enqueue({tag, errCode, data});
  }
};
struct ScriptedNetwork : TavNetwork {
  std::shared_ptr<ScriptedClient> client;
  // Keeps hold of the client made last. Once a new link has made another, the script's steps reach
  // that one, and requests left on the earlier client stay unanswered.
  std::shared_ptr<ITavNetClient> CreateClient(bool) override { return client = std::make_shared<ScriptedClient>(); }
};

// One course of events. The steps run in order against the same session, so each builds on the
// state that the ones before it left.
struct Script {
  const char* name;
  std::vector<std::pair<std::string, std::string>> steps;  // what is done, and the events that it raises
};
// GoogleTest finds this function by its name and uses it when it prints the parameter, which then
// shows as the script's name instead of raw bytes.
void PrintTo(const Script& script, std::ostream* out) { *out << script.name; }

// Plays a script: Do turns a step into a call or a network message and runs a frame, the handlers
// write down which events were raised, and Road compares that with the script.
struct Links : Session, testing::WithParamInterface<Script> {
  // SetUp hands both objects over to networks, which owns them from then on. These plain pointers
  // stay behind so that the steps can reach the scripted clients.
  ScriptedNetwork *player = new ScriptedNetwork, *game = new ScriptedNetwork;
  std::string heard;

  template <class... A>
  void Hear(const char* name, Event<A...>& event) {
    // Events are joined by spaces in the order they are raised, and whole-number arguments follow
    // a colon: a login refused with 209 gives "AnyLoginFailed:209 LoginError:209". Arguments of
    // other types are dropped. The name is captured as a pointer, which is fine for the string
    // literals that HEAR passes.
    event.Add(this, [this, name](A... args) {
      heard += (heard.empty() ? "" : " ") + std::string(name);
      ((std::is_same_v<A, int32_t> ? void(heard += fmt::format(":{}", Number(args))) : void()), ...);
    });
  }
  static int32_t Number(int32_t value) { return value; }
  // The conditional above is compiled for each argument type, including those it skips at run
  // time. This overload lets it compile for types that can't be turned into a number.
  static int32_t Number(const auto&) { return 0; }

  void SetUp() override {
    // Has to come first: the lines below use networks and connect, which belong to the session.
    Session::SetUp();
    networks->PlayerNetwork.reset(player);
    networks->GameNetwork.reset(game);
// The # makes the text that is written down from the same word that names the event, so the two
// can't drift apart.
#define HEAR(event) Hear(#event, connect->On##event);
    EACH(HEAR, LinkAAA, AAALinked, AAALinkError, AAALinkFailed, Login, LoginSuccess, LoginError, LoginQueue,
         LoginQueueError, LinkPlayer, PlayerLinked, PlayerLinkError, PlayerLinkFailed, ConnectPlayer,
         ConnectPlayerSuccess, ConnectPlayerError, ReConnectPlayer, ReConnectPlayerSuccess, ReConnectPlayerError,
         LinkGame, GameLinked, GameLinkError, GameLinkFailed, ConnectGame, ConnectGameSuccess, ConnectGameError,
         ReConnectGame, ReConnectGameSuccess, ReConnectGameError, AnyLoginFailed, AnyConnectGameFailed)
  }

  // Makes a successful reply of the type that belongs to the request. Login gets its own record
  // with a manager handle and a player id, queueing gets another, and the remaining requests are
  // content with the plain response.
  Ref<GSerializable> Answer(int32_t reqType) {
    if (reqType == ReqType::LQ_ADD_TO_QUEUE) return New<IntFloatResponse>();
    if (reqType != ReqType::AAA_LOGIN) return New<ResponseData>();
    auto login = New<AAALoginResponse>();
    login->ManagerHandle = 5;
    login->PlayerId = 7;
    return login;
  }

  // A step is an optional "game", a verb and an optional number: "game reply 608" answers the
  // newest request on the game link with error 608. Without "game" the step concerns the player
  // network, which also carries the account link.
  void Do(const std::string& step) {
    using Type = NetCore::NetMessageType;
    std::istringstream words(step);
    std::string what;
    double value = 0;
    words >> what;
    auto* network = player;
    if (what == "game") {
      network = game;
      words >> what;
    }
    // When no number follows, the value is 0, which means a first attempt for "link" and success
    // for "reply".
    words >> value;
    int32_t number = static_cast<int32_t>(value);
    if (what == "link") {
      // The number is the count of retries already used. Starting at 2 leaves one retry, and the
      // player link that follows goes on counting from there.
      connect->LinkAAA(number);
    } else if (what == "accept") {
      network->client->Tell(Type::CONNECTED);
    } else if (what == "refuse") {
      network->client->Tell(Type::NET_ERROR);
    } else if (what == "drop") {
      network->client->Tell(Type::DISCONNECTED);
    } else if (what == "reply") {
      // A failure carries its code and no data. The answer is chosen before Reply runs, while the
      // request is still in the list.
      network->client->Reply(number ? nullptr : Answer(network->client->waiting.back().type), number);
    } else if (what == "login") {
      connect->Login("phone", nullptr);
    } else if (what == "queue") {
      // May be used without a link: the manager then opens one itself and sends the request once
      // it is accepted.
      connect->LoginQueue({});
    } else if (what == "enter") {
      me->SetPlayer(New<Player>());  // as the player server's push does
    } else if (what == "unlink") {
      connect->UnlinkPlayer(true);
    } else if (what == "match") {
      me->GameManagerHandle = 9;
      me->SetGame(New<Game>());
    } else if (what == "finalmatch") {
      me->SetGame(New<Game>());
      // After this a refused game link raises no event and is not tried again, even after 60 s.
      me->Game()->CanReconnect = false;
    } else if (what == "play") {
      connect->LinkGame(false);
    } else if (what != "wait") {
      // A mistyped verb fails the test instead of passing as a step without events.
      ADD_FAILURE() << step;
    }
    // The frame is what delivers queued messages. Time passes in "wait" steps alone, so the other
    // steps can't set off a retry by accident. Retries are ten seconds apart, counted from the
    // last attempt and not from the loss: after "wait 20" a dropped link is tried again within 0.1
    // s, while "refuse" right after an attempt needs the full 10 s.
    World::RunFrame(what == "wait" ? value : 0);
  }
};

TEST_P(Links, Road) {
  for (auto& [step, events] : GetParam().steps) {
    Do(step);
    // Taking the text out empties it for the next step, so an event is held against the step that
    // raised it. An empty expectation means that nothing at all may be heard.
    EXPECT_EQ(std::exchange(heard, {}), events) << step;
  }
}

// The road from nothing to a player in the game, shared by the scripts that start there. "enter"
// stands before the last reply because the player must already be present when the connect request
// is answered. After these steps no request is waiting on the player network.
const std::vector<std::pair<std::string, std::string>> kEntered = {
    {"link", "LinkAAA:0"},
    {"accept", "AAALinked"},
    {"login", "Login"},
    {"reply", "LoginSuccess LinkPlayer:0"},
    {"accept", "PlayerLinked ConnectPlayer"},
    {"enter", ""},
    {"reply", "ConnectPlayerSuccess"},
};
// Puts the shared steps in front of a script's own. They are checked again in each such script, so
// a fault in logging in shows up in all of these, not just in the scripts about login.
Script After(const char* name, std::vector<std::pair<std::string, std::string>> steps) {
  steps.insert(steps.begin(), kEntered.begin(), kEntered.end());
  return {name, std::move(steps)};
}

// The manager hears its own events first: what it makes of a failure comes before the failure.
INSTANTIATE_TEST_SUITE_P(
    , Links,
    testing::Values(
        Script{"AccountLinkGivesUpAfterThreeRetries",
               {{"link", "LinkAAA:0"},
                {"refuse", "AAALinkError"},
                {"wait 9.9", ""},
                {"wait 0.1", "LinkAAA:1"},
                {"refuse", "AAALinkError"},
                {"wait 10", "LinkAAA:2"},
                {"refuse", "AAALinkError"},
                {"wait 10", "LinkAAA:3"},
                {"refuse", "AnyLoginFailed:105 AAALinkFailed"},
                {"wait 60", ""}}},
        Script{"FailuresOfTheAccountLinkCountAgainstThePlayerLink",
               {{"link 2", "LinkAAA:2"},
                {"accept", "AAALinked"},
                {"login", "Login"},
                {"reply", "LoginSuccess LinkPlayer:2"},
                {"refuse", "PlayerLinkError"},
                {"wait 10", "LinkPlayer:3"},
                {"refuse", "AnyLoginFailed:106 PlayerLinkFailed"}}},
        Script{"QueueWaitsForTheLink",
               {{"queue", "LinkAAA:0"},
                {"queue", ""},
                {"refuse", "AAALinkError"},
                {"wait 10", "LinkAAA:1"},
                {"accept", "AAALinked"},
                {"reply", "LoginQueue:0"},
                {"queue", ""},
                {"reply 2000", "LoginQueueError:2000"}}},
        Script{"LoginNeedsTheLink", {{"link", "LinkAAA:0"}, {"login", ""}}},
        Script{"RejectedLogin",
               {{"link", "LinkAAA:0"},
                {"accept", "AAALinked"},
                {"login", "Login"},
                {"reply 209", "AnyLoginFailed:209 LoginError:209"},
                {"wait 60", ""}}},
        Script{"LoginWhoseLinkBreaks",
               {{"link", "LinkAAA:0"},
                {"accept", "AAALinked"},
                {"login", "Login"},
                {"drop", "AnyLoginFailed:12 LoginError:12"},
                {"wait 60", ""}}},
        After("LostPlayerLinkComesBack", {{"wait 20", ""},
                                          {"drop", "PlayerLinkError"},
                                          {"wait 0.1", "LinkPlayer:1"},
                                          {"refuse", "PlayerLinkError"},
                                          {"wait 9.9", ""},
                                          {"wait 0.1", "LinkPlayer:2"},
                                          {"accept", "PlayerLinked ReConnectPlayer"},
                                          {"reply", "ReConnectPlayerSuccess"},
                                          {"drop", "PlayerLinkError"}}),
        Script{"UnlinkedBeforeTheReply",
               {{"link", "LinkAAA:0"},
                {"accept", "AAALinked"},
                {"login", "Login"},
                {"reply", "LoginSuccess LinkPlayer:0"},
                {"accept", "PlayerLinked ConnectPlayer"},
                {"unlink", ""}}},
        After("NobodyRelinksAfterAnUnlink", {{"drop", "PlayerLinkError"}, {"unlink", ""}, {"wait 60", ""}}),
        After("NorAfterANewLogin",
              {{"drop", "PlayerLinkError"}, {"link", "LinkAAA:0"}, {"accept", "AAALinked"}, {"wait 60", ""}}),
        After("RefusedReconnectEndsTheSession", {{"drop", "PlayerLinkError"},
                                                 {"wait 10", "LinkPlayer:1"},
                                                 {"accept", "PlayerLinked ReConnectPlayer"},
                                                 {"reply 438", "AnyLoginFailed:438 ReConnectPlayerError:438"}}),
        After("MatchIsLeftAndEnteredAgain", {{"match", ""},
                                             {"play", "LinkGame:0"},
                                             {"game accept", "GameLinked ConnectGame"},
                                             {"game reply", "ConnectGameSuccess"},
                                             {"game drop", "GameLinkError"},
                                             {"wait 10", "LinkGame:1"},
                                             {"game accept", "GameLinked ReConnectGame"},
                                             {"game reply", "ReConnectGameSuccess"}}),
        After("OvertakenGameConnectIsForgotten", {{"match", ""},
                                                  {"play", "LinkGame:0"},
                                                  {"game accept", "GameLinked ConnectGame"},
                                                  {"play", "LinkGame:0"},
                                                  {"game accept", "GameLinked ConnectGame"},
                                                  {"game reply 608", "AnyConnectGameFailed:608 ConnectGameError:608"},
                                                  {"drop", "PlayerLinkError"}}),
        After("GameLinkThatGivesUpEndsTheSession", {{"match", ""},
                                                    {"play", "LinkGame:0"},
                                                    {"game refuse", "GameLinkError"},
                                                    {"wait 10", "LinkGame:1"},
                                                    {"game refuse", "GameLinkError"},
                                                    {"wait 10", "LinkGame:2"},
                                                    {"game refuse", "GameLinkError"},
                                                    {"wait 10", "LinkGame:3"},
                                                    {"game refuse", "AnyLoginFailed:107 GameLinkFailed"}}),
        After("MatchWithoutReturn",
              {{"finalmatch", ""}, {"play", "LinkGame:0"}, {"game refuse", ""}, {"wait 60", ""}})),
    [](auto& info) { return info.param.name; });

}  // namespace
