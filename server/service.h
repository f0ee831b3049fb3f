#pragma once
// What a feature adds to the local server. A handler is a function that names what it needs, and one line:
//
//   static void ChangeGender(Player& player, const PlayerChangeGenderRequest& req) { player.Gender = req.Gender; }
//   ANSWER(PLAYER_CHANGE_GENDER, ChangeGender)
//
// It may ask for `Player&` (the sender), `const SomeRequest&`, `LocalServer&`, `Call&` and any `SomeService&`, and may
// be an operation of a service: ANSWER(PLAYER_TEAM_LEAVE, &TeamService::Leave). It gives nothing, an int32_t, a bool or
// a record as its reply, or ends by Refuse and Require. What it pushes goes out before the reply; see Call::AfterReply.
//
// What is more than the players' records is kept by a service, one of each class in a server. Its member `saved`, a
// described struct, outlasts the runs of ./play.

#include "protocol/req_type.h"
#include "server/local_server.h"

class Service : public Object {
 public:
  using Call = ServerFront::Call;
  Ptr<LocalServer> server;

  virtual void Started() {}  // once the tables, the sample players and `saved` are there
  // a new account or sample player gets what he starts with; a newcomer has no name
  virtual void PlayerCreated(Player&) {}
  virtual void PlayerReconnecting(Player&) {}  // on a reconnect, while his client still has the record from before
  virtual void PlayerConnecting(Player&) {}    // with each connect, before his record is sent
  virtual void PlayerConnected(Player&, bool /*again*/) {}  // and after the reply, `again` on a reconnect: for pushes
  virtual void PlayerDisconnected(Player&) {}               // his link to the player server has ended
  virtual void LinkLost(const NetPeer&) {}                  // any link that was bound to a player
  virtual void Step() {}                                    // often; what is due follows from LocalServer::Now()
};
using Call = Service::Call;

// A record with one value: server.PushTo(id, MsgType::PLAYER_MAIL_DELETE, WithValue<LongMsg>(mailId)).
template <class T>
Ref<T> WithValue(const auto& value) {
  auto record = New<T>();
  record->Val = value;
  return record;
}

struct ServiceKind {
  std::string_view name;
  const std::type_info* type;
  std::unique_ptr<Service> (*make)();
  const ValueType* savedType = nullptr;  // of `saved`; null for a service without it
  void* (*savedOf)(Service&) = nullptr;

  static std::vector<ServiceKind>& All();
  template <class S>
  static bool Add(std::string_view name) {
    ServiceKind kind{name, &typeid(S), []() -> std::unique_ptr<Service> { return std::make_unique<S>(); }};
    if constexpr (requires { S::saved; }) {
      kind.savedType = TypeOf<decltype(S::saved)>;
      kind.savedOf = [](Service& service) -> void* { return &static_cast<S&>(service).saved; };
    }
    All().push_back(kind);
    return true;
  }
};

struct Handlers {
  using Run = Ref<GSerializable> (*)(LocalServer&, Call&);
  static Map<int32_t, Run>& All();
  static bool Add(int32_t code, Run run) {
    All().Add(code, run);
    return true;
  }

  template <class P>
  static decltype(auto) Argument(LocalServer& server, Call& call) {
    using T = std::remove_cvref_t<P>;
    if constexpr (std::is_same_v<T, LocalServer>)
      return (server);
    else if constexpr (std::is_same_v<T, Call>)
      return (call);
    else if constexpr (std::is_same_v<T, Player>)
      return server.GetPlayer(call.playerId);
    else if constexpr (std::is_base_of_v<Service, T>)
      return server.Get<T>();
    else
      return call.msg.data.To<T>();
  }
  template <class R, class... A>
  static Ref<GSerializable> Reply(auto handler, LocalServer& server, Call& call) {
    auto run = [&] { return std::invoke(handler, Argument<A>(server, call)...); };
    if constexpr (std::is_void_v<R>) {
      run();
      return New<ResponseData>();
    } else if constexpr (std::is_same_v<R, int32_t>) {
      return WithValue<IntResponse>(run());
    } else if constexpr (std::is_same_v<R, bool>) {
      return WithValue<BoolResponse>(run());
    } else {
      return run();
    }
  }
  template <class R, class... A>
  static Ref<GSerializable> Handle(R (*handler)(A...), LocalServer& server, Call& call) {
    return Reply<R, A...>(handler, server, call);
  }
  template <class R, class S, class... A>
  static Ref<GSerializable> Handle(R (S::*handler)(A...), LocalServer& server, Call& call) {
    return Reply<R, S&, A...>(handler, server, call);
  }
};

#define SERVICE(Class) [[maybe_unused]] static const bool sService##Class = ServiceKind::Add<Class>(#Class);
#define ANSWER(code, handler)                                       \
  [[maybe_unused]] static const bool sAnswer##code = Handlers::Add( \
      ReqType::code, [](LocalServer& server, Call& call) { return Handlers::Handle(handler, server, call); });

inline void DoNothing() {}  // the handler of what is only taken note of: ANSWER(DC_SHARE, Accept)
