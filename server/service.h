#pragma once
// How a feature answers requests in the local server, and what it keeps there.
//
// A request is answered by a function and one line that names its code:
//
//   static void ChangeTitle(Player& player, const IntRequest& req) {
//     Require(req.Val == 0 || player.ExistCollection(req.Val, CollectionType::Title));
//     player.Title = req.Val;
//   }
//   ANSWER(PLAYER_CHANGE_TITLE, ChangeTitle)
//
// The function's parameters say what it needs, in any order:
//   Player&            the player who has sent the request, to be changed: his record is saved anew
//   const Player&      the same, only to be read
//   const IntRequest&  the record that was sent; another one than this class fails the request
//   LocalServer&       all players, pushes to them, the storage
//   GuildService&      any service, see below
//   Call&              the request itself, as with an error code beside a reply
//
// Whoever hasn't logged in is refused. What a login needs, and what everybody may know, has an ANSWER_ANYBODY in place
// of the ANSWER.
//
// Its result becomes the reply: nothing, an int32_t, a bool, or a record. Refuse(errCode) and Require(condition,
// errCode) end it with an error; so check everything before you change anything. What has changed is saved before the
// reply goes out. Pushes that are sent here arrive before the reply, those sent in Call::AfterReply behind it.
//
// A feature that keeps more than the players' records do has a service. A server has one object of each such class:
//
//   class GuildService : public Service {
//    public:
//     void Exit(Player& player);
//     struct Saved {
//       SavedMap<int32_t, Ref<Guild>> Guilds;  // by id
//       DESCRIBE(Saved, Guilds)
//     } saved;
//   };
//   SERVICE(GuildService)
//   ANSWER(PLAYER_EXIT_GUILD, &GuildService::Exit)
//
// The member `saved` outlasts the server; everything else begins anew with it. What grows with the number of players is
// a SavedMap or SavedSet there (server/front/saved_map.h), so that a request saves only the entries that it has
// touched. Plain members are compared with each request, all together. A new member stands last, as what earlier
// versions have saved is read in the old order.

#include "protocol/err_code.h"
#include "protocol/req_type.h"
#include "server/local_server.h"

class Service : public Object {
 public:
  using Call = ServerFront::Call;
  Ptr<LocalServer> server;

  // The server starts. The tables, the players and `saved` are there.
  virtual void Started() {}
  // An account or a sample player is new, and gets what everybody begins with. A newcomer's name is still empty.
  virtual void PlayerCreated(Player&) {}

  // ---- A player logs in, or his client is back after a lost link. These are called in this order.

  // Only when his client is back: it still shows the record from before, which the new one will replace.
  virtual void PlayerReconnecting(Player&) {}
  // His record is sent after this, so it can still be changed.
  virtual void PlayerConnecting(Player&) {}
  // He has his record, so pushes can follow. `isReconnect`: his client is back, and hasn't been to the title screen.
  virtual void PlayerConnected(Player&, bool /*isReconnect*/) {}

  // ---- The end of a link. Somebody who is back on a new link before the old one ends isn't told of here.

  virtual void PlayerDisconnected(Player&) {}  // the player's link to the player server
  virtual void LinkLost(const NetPeer&) {}     // any link of any player, also that to his match

  // Called some hundred times a second. What is due follows from LocalServer::Now().
  virtual void Step() {}
};
using Call = Service::Call;

// Makes a record that has one value: server.PushTo(id, MsgType::PLAYER_MAIL_DELETE, WithValue<LongMsg>(mailId)).
template <class T>
Ref<T> WithValue(const auto& value) {
  auto record = New<T>();
  record->Val = value;
  return record;
}

// Makes a message that carries this record: server.PushTo(id, MsgType::PLAYER_GUILD_UPDATE, WithRecord(guild)).
template <class Msg = ObjMsg>
Ref<Msg> WithRecord(const Ref<MySerializable>& record) {
  auto msg = New<Msg>();
  // The classes of such messages name this member differently.
  if constexpr (requires { msg->Obj; })
    msg->Obj = record;
  else
    msg->myVal = record;
  return msg;
}

// The handler of a request that changes nothing here: ANSWER(PLAYER_FRAME_RATE_RECORD, DoNothing)
inline void DoNothing() {}

// ---- what SERVICE and ANSWER are made of

struct ServiceKind {
  std::string_view name;  // the service's name, and that of its part of the database
  const std::type_info* type;
  std::unique_ptr<Service> (*make)();
  const ValueType* savedType = nullptr;  // the type of `saved`; null for a service without it
  void* (*savedOf)(Service&) = nullptr;

  static std::vector<ServiceKind>& All();
  // Runs before main(), as the value of a static variable of SERVICE. So it has a result, which means nothing.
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

// All answers by request code. Each is a function that finds the arguments of its handler, calls it, and makes a reply
// of the result.
struct Handlers {
  using Run = Ref<GSerializable> (*)(LocalServer&, Call&);
  static Map<int32_t, Run>& All();
  static bool Add(int32_t code, Run run) {
    All().Add(code, run);
    return true;
  }

  // What the handler gets for a parameter of type P. The parentheses in `return (server)` make it a reference.
  template <class P>
  static decltype(auto) Argument(LocalServer& server, Call& call) {
    using T = std::remove_cvref_t<P>;
    if constexpr (std::is_same_v<T, LocalServer>)
      return (server);
    else if constexpr (std::is_same_v<T, Call>)
      return (call);
    else if constexpr (std::is_same_v<P, const Player&>)
      return server.GetPlayer(call.playerId);
    else if constexpr (std::is_same_v<T, Player>)
      return server.GetPlayerToChange(call.playerId);
    else if constexpr (std::is_base_of_v<Service, T>)
      return server.Get<T>();
    else
      return call.msg.data.To<T>();
  }
  // Calls the handler, whose parameters have the types A, and makes the reply's record of its result.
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
#define ANSWER(code, handler)                                            \
  [[maybe_unused]] static const bool sAnswer##code =                     \
      Handlers::Add(ReqType::code, [](LocalServer& server, Call& call) { \
        Require(call.playerId != 0, ErrCode::PLAYER_NOT_EXIST);          \
        return Handlers::Handle(handler, server, call);                  \
      });
#define ANSWER_ANYBODY(code, handler)                               \
  [[maybe_unused]] static const bool sAnswer##code = Handlers::Add( \
      ReqType::code, [](LocalServer& server, Call& call) { return Handlers::Handle(handler, server, call); });
