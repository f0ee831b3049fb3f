#pragma once
// How requests of a match are answered: like those of service.h, by a function that names what it needs, and one line.
//
//   static int32_t Switch(Fighter& fighter) { return fighter.SwitchWeapons(); }
//   COMMAND(GAME_SWITCH_WEAPON, Switch)
//
// The function may ask for the sender's `Seat&`, the `Fighter&` that his buttons steer (refused unless it is alive),
// his `OwnHero`, which is another one while he steers a helper, the `Match&`, its `SomeMode&` (refused in any other
// mode, and before or after play) and `const SomeRequest&`. It may be a method of the first of them. It returns an
// error code (0 for done), a record as its reply, or nothing.

#include "protocol/err_code.h"
#include "protocol/req_type.h"
#include "server/game/mode.h"

namespace sim {

// The sender's own hero, alive. For what belongs to the player: his bag, his toys and his gestures.
struct OwnHero {
  Fighter& fighter;
};

// One request on its way to its function.
struct Command {
  Command(LocalServer& server, Call& call);  // Refuses a sender who is in no match.
  Call& call;
  Match& match;
  Seat& seat;

  // The sender's own hero. Refuses when he has none that is alive. The player counts as active from now on.
  Fighter& RequireHero();

  // What the function gets for a parameter of type P. The parentheses in `return (match)` make it a reference.
  template <class P>
  decltype(auto) Argument() {
    using T = std::remove_cvref_t<P>;
    if constexpr (std::is_same_v<T, Match>) {
      return (match);
    } else if constexpr (std::is_same_v<T, Seat>) {
      return (seat);
    } else if constexpr (std::is_same_v<T, Fighter>) {
      auto& hero = RequireHero();
      return hero.puppet ? *hero.puppet : hero;  // His buttons steer the helper as long as he has one.
    } else if constexpr (std::is_same_v<T, OwnHero>) {
      return OwnHero{RequireHero()};
    } else if constexpr (std::is_base_of_v<Mode, T>) {
      auto* mode = dynamic_cast<T*>(match.mode.get());
      Require(mode && !seat.isSpectator && match.phase == Match::Phase::Playing, ErrCode::GAME_WRONG);
      return *mode;
    } else {
      auto* request = dynamic_cast<const T*>(call.msg.data.get());
      Require(request);
      return *request;
    }
  }
  // Calls the function, whose parameters have the types A. Its result is an error code, a reply of its own, or none.
  template <class R, class... A>
  Ref<GSerializable> Reply(auto handler) {
    auto run = [&] { return std::invoke(handler, Argument<A>()...); };
    if constexpr (std::is_void_v<R>)
      run();
    else if constexpr (std::is_same_v<R, int32_t>)
      call.errCode = run();
    else
      return run();
    return New<GameResponseData>();  // The client waits for a reply, if only an empty one.
  }
  template <class R, class... A>
  Ref<GSerializable> Handle(R (*handler)(A...)) {
    return Reply<R, A...>(handler);
  }
  template <class R, class S, class... A>
  Ref<GSerializable> Handle(R (S::*handler)(A...)) {
    return Reply<R, S&, A...>(handler);
  }
};

#define COMMAND(code, handler)                                      \
  [[maybe_unused]] static const bool sAnswer##code = Handlers::Add( \
      ReqType::code, [](LocalServer& server, Call& call) { return Command(server, call).Handle(handler); });

// Give back what a client has sent. Both refuse what isn't finite or is far beyond any map.
Quaternion RequireFinite(Quaternion rot);
Vector3 RequireFinite(Vector3 pos);

}  // namespace sim
