#pragma once
// The server list, and the server that the player uses.

#include <stdexcept>

#include "engine/routine.h"
#include "startup/server_list.h"

struct ServerListError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

struct ChannelManager {
  // Fetches the list and chooses a server: the one confirmed last, else one of the player's zone. Throws a
  // ServerListError; the list and the server that were there before then stay.
  static Routine StartLoadServerList();
  static bool IsInit() { return sInit; }

  // Both throw before the first list has come.
  static const ServerList& Servers();
  static const ServerConfig& CurrentServer();

  static Ptr<const ServerConfig> GetServer(int32_t id);
  static void SetCurrentServer(int32_t id);
  static void ConfirmServer();  // remembers the current server for the next start
  static Text UpdateUrl();      // the address of the newest app in the store

 private:
  static const ServerConfig& GetDefaultServer();
  static void Read(const Text& text);
  static inline ServerList myServerList;
  static inline ServerConfig myCurrentServer;
  static inline bool sInit = false;
};
