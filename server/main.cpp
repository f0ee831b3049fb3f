// The local server as a program of its own. It runs until it gets SIGINT or SIGTERM.

#include <csignal>
#include <thread>

#include "client/register_records.h"
#include "core/key_value_store.h"
#include "server/game/content_checks.h"
#include "server/local_server.h"
#include "server/object_store.h"
#include "startup/console_initializer.h"

static constexpr const char* kHelp =
    "local_server [--veteran] [--forget] [--any-port]\n"
    "  --veteran   new accounts start with a name, past the tutorial and their first matches\n"
    "  --forget    nothing is read or saved\n"
    "  --any-port  take free ports, and tell them";

static volatile std::sig_atomic_t sHasEnded = 0;

int main(int count, char** words) try {
  bool veteran = false;
  int port = LocalServer::kPlayPort;
  auto folder = UserDataFolder() / "server";
  for (int i = 1; i < count; ++i) {
    std::string_view word = words[i];
    if (word == "--veteran") {
      veteran = true;
    } else if (word == "--forget") {
      folder.clear();
    } else if (word == "--any-port") {
      port = 0;
    } else if (word == "--help") {
      std::puts(kHelp);
      return 0;
    } else {
      throw AccessError(fmt::format("unknown option {}\n{}", word, kHelp));
    }
  }
  std::signal(SIGINT, [](int) { sHasEnded = 1; });
  std::signal(SIGTERM, [](int) { sHasEnded = 1; });
  std::signal(SIGXFSZ, SIG_IGN);  // A file that may not grow any more is an error like a full disk.
  LogCrashes();

  KeyValueStore::Open({});  // in memory only, as the file belongs to the client
  RegisterAllRecords();
  TimeManager::HandleServerTime(LocalServer::Now(), /*forceReset=*/true);  // Here the server's time is the device's.
  LoadBuiltInContent();

  LocalServer server(port, folder);
  // Names in the content's files for which there is nothing.
  for (auto& line : sim::FindVainNames()) LogUtils::Error("{}", line);
  server.newPlayersAreBeginners = !veteran;
  server.notesRequests = false;  // Only tests look at them.
  LogUtils::Info("local server: port {}, matches on {}, storage at {}", server.Port(), server.GamePort(),
                 server.Storage().Address());
  auto* staffPassword = std::getenv("ARENA_STAFF_PASSWORD");
  bool isSet = false;
  if (staffPassword && *staffPassword)
    isSet = Guard([&] { server.logins.SetStaffPassword(staffPassword); });  // logs why it can't be set
  if (!isSet) LogUtils::Info("local server: the staff's password is {}", server.logins.StaffPassword);
  while (!sHasEnded) {
    server.Update();
    // While nobody is connected, nobody notices that the server looks less often for something to do.
    std::this_thread::sleep_for(std::chrono::milliseconds(server.HasClients() ? 2 : 50));
  }
} catch (const std::exception& error) {
  LogUtils::Error(error);
  return 1;
}
