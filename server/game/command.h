#pragma once
// A request of a match is answered like those of service.h, by a function that names what it needs, and one line:
//
//   static int32_t Switch(Fighter& fighter) { return fighter.SwitchWeapons(); }
//   COMMAND(GAME_SWITCH_WEAPON, Switch)
//
// It may ask for the sender's `Seat&`, his `Fighter&` (who must be alive), the `Match&`, its `SomeMode&` and
// `const SomeRequest&`, and may be an operation of one of them. It gives an error code (0 for done), a record as its
// reply, or nothing.

#include "protocol/req_type.h"
#include "server/game/mode.h"

namespace sim {

struct Command {
  Command(LocalServer& server, Call& call);  // refuses who is in no match
  Call& call;
  Match& match;
  Seat& seat;

  template <class P>
  decltype(auto) Argument() {
    using T = std::remove_cvref_t<P>;
    if constexpr (std::is_same_v<T, Match>) {
      return (match);
    } else if constexpr (std::is_same_v<T, Seat>) {
      return (seat);
    } else if constexpr (std::is_same_v<T, Fighter>) {
      Require(match.phase != Match::Phase::Over, ErrCode::GAME_END);
      Require(seat.fighter && seat.fighter->Alive(), ErrCode::CHARACTER_NOT_EXIST);
      seat.fighter->NoteOperation();
      return seat.fighter->puppet ? *seat.fighter->puppet : *seat.fighter;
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
  template <class R, class... A>
  Ref<GSerializable> Reply(auto handler) {
    auto run = [&] { return std::invoke(handler, Argument<A>()...); };
    if constexpr (std::is_void_v<R>)
      run();
    else if constexpr (std::is_same_v<R, int32_t>)
      call.errCode = run();
    else
      return run();
    return New<GameResponseData>();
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

// What a client names is checked before it is used.
Quaternion Checked(Quaternion rot);
Vector3 Checked(Vector3 pos);

}  // namespace sim
