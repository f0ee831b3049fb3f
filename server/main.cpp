// The local server as a program of its own: local_server [--veteran] [--forget] [--any-port]
//
// --veteran: new accounts start with a name, past the tutorial and their first matches.
// --forget: nothing is read or kept. --any-port: it takes free ports, and tells them.

#include <csignal>
#include <thread>

#include "client/register_records.h"
#include "core/key_value_store.h"
#include "server/local_server.h"
#include "server/object_store.h"
#include "startup/console_initializer.h"

static volatile std::sig_atomic_t sEnded = 0;

int main(int count, char** words) try {
  bool veteran = false;
  int port = LocalServer::kPlayPort;
  auto folder = UserDataFolder() / "server";
  for (int i = 1; i < count; ++i) {
    std::string_view word = words[i];
    if (word == "--veteran")
      veteran = true;
    else if (word == "--forget")
      folder.clear();
    else if (word == "--any-port")
      port = 0;
    else
      throw AccessError("options: --veteran --forget --any-port");
  }
  std::signal(SIGINT, [](int) { sEnded = 1; });
  std::signal(SIGTERM, [](int) { sEnded = 1; });
  KeyValueStore::Open({});
  RegisterAllRecords();
  TimeManager::HandleServerTime(LocalServer::Now(), true);
  LoadBuiltInContent();

  LocalServer server(port, folder);
  server.newPlayersAreBeginners = !veteran;
  server.notesRequests = false;
  if (auto* password = std::getenv("ARENA_STAFF_PASSWORD")) server.logins.staffPassword = password;
  LogUtils::Info("local server: port {}, matches on {}, storage at {}", server.Port(), server.GamePort(),
                 server.Storage().Address());
  constexpr int64_t kSaveEvery = 10'000;
  for (int64_t saved = LocalServer::Now(); !sEnded; std::this_thread::sleep_for(std::chrono::milliseconds(2))) {
    server.Update();
    if (LocalServer::Now() - saved > kSaveEvery) {
      server.Save();
      saved = LocalServer::Now();
    }
  }
} catch (const std::exception& error) {
  LogUtils::Error(error);
  return 1;
}
