#pragma once
// The session with stand-ins for the records of the parts above.

#include "protocol/register.h"
#include "support/session.h"

struct Player : MySerializable {
  int32_t Id = 0;
  Text Name;
  RECORD(Player, MySerializable, Id, Name)
};
struct Game : MySerializable {
  bool Applyed = true, CanReconnect = true;
  std::vector<std::function<void()>> delayed;
  RECORD(Game, MySerializable, Applyed, CanReconnect)
};

inline const bool sPrepare = (
    Session::Prepare =
        [] {
          RegisterProtocolRecords();
          RegisterNetRecords();
          RegisterRecords<Player, Game>();
          NetHooks::CanReconnect = [](const Ref<Game>& game) { return game->CanReconnect; };
          NetHooks::WhenApplied = [](const Ref<Game>& game, std::function<void()> step) {
            game->Applyed ? step() : game->delayed.push_back(std::move(step));
          };
          NetHooks::PlayerName = [](const Ref<Player>& player) { return player->Name; };
        },
    true);
