#pragma once
// Pushes: messages of a server that answer no request. A handler is a function that names what it needs,
// with one line behind it that tells which message it is for:
//
//   static void MsgPlayerMailDelete(Player& player, const LongMsg& msg) {
//     player.ChangeMailState(msg.Val, MailState::Invalid);
//     MyEventManager::OnMailUpdate();
//   }
//   PLAYER_PUSH(PLAYER_MAIL_DELETE, MsgPlayerMailDelete)
//
// - `const LongMsg& msg` is the record; a push without it is broken, which is logged. `const Ref<LongMsg>&` may be
//   none, and a handler that reads no record names none.
// - `Player& player`: a push that comes while there is no player record is logged and dropped.
// - `Game& game`: the same for the match. Besides, the push is held back until the match is applied.
//
// GAME_PUSH is for what the game server sends. Recorded matches are played through the same handlers.

#include "net/handler_arguments.h"
#include "net/me_session.h"
#include "net/tav_network.h"
#include "protocol/msg_type.h"

struct Push {
  enum Needs { Nothing, MainPlayer, AppliedGame };

  int32_t code;
  const char* name;  // the handler's, for the log
  bool ofGame;       // The game server sends it, not the player server.
  Needs needs;
  const ClassInfo* recordClass;  // the class of the record that the handler reads; null if it reads none
  void (*run)(const Ref<GSerializable>& data);

  void Receive(const Ref<GSerializable>& data) const;
  static std::vector<Push>& All();
  static bool Add(const Push& push) {
    All().push_back(push);
    return true;
  }
  static void RegisterAll(TavNetwork& player, TavNetwork& game);

  template <class P>
  static decltype(auto) Argument(const Ref<GSerializable>& data) {
    if constexpr (std::is_same_v<P, Player&>)
      return *MeSession::MainPlayer();
    else if constexpr (std::is_same_v<P, Game&>)
      return *MeSession::MainGame();
    else
      return ArgumentFrom<P>(data);
  }
};

template <auto Handler>
struct PushHandler;
template <class... A, void (*Handler)(A...)>
struct PushHandler<Handler> {
  static constexpr Push::Needs needs = [] {
    if ((std::is_same_v<A, Game&> || ...)) return Push::AppliedGame;
    return (std::is_same_v<A, Player&> || ...) ? Push::MainPlayer : Push::Nothing;
  }();
  // The handler's only parameter that is const is the record. Null if there is none.
  static const ClassInfo* Record() {
    const ClassInfo* record = nullptr;
    ((record = std::is_const_v<std::remove_reference_t<A>> ? RecordClassOf<A>() : record), ...);
    return record;
  }
  static void Run(const Ref<GSerializable>& data) { Handler(Push::Argument<A>(data)...); }
};

#define PUSH_HANDLER(code, handler, ofGame)                                                                    \
  [[maybe_unused]] static const bool sOn##code =                                                               \
      Push::Add({MsgType::code, #handler, ofGame, PushHandler<handler>::needs, PushHandler<handler>::Record(), \
                 PushHandler<handler>::Run});
#define PLAYER_PUSH(code, handler) PUSH_HANDLER(code, handler, false)
#define GAME_PUSH(code, handler) PUSH_HANDLER(code, handler, true)
