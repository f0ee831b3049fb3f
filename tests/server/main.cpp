// The local server as a program of its own.

#include <csignal>
#include <thread>

#include "client/register_records.h"
#include "core/time_manager.h"
#include "server/local_server.h"

// A signal handler may interrupt the loop at any point; this is the type that C++ lets it write.
static volatile std::sig_atomic_t sEnded = 0;

int main() {
  std::signal(SIGINT, [](int) { sEnded = 1; });
  std::signal(SIGTERM, [](int) { sEnded = 1; });
  // Comes before the server, which finds records by name when it builds replies.
  RegisterAllRecords();
  TimeManager::HandleServerTime(DateTime::Now().Milliseconds(), true);
  LocalServer server(LocalServer::kPlayPort);
  LogUtils::Info("local server: port {}, matches on {}, storage at {}", server.Port(), server.GamePort(),
                 server.StoreAddress());
  while (!sEnded) {
    server.Update();
    // Keeps the loop from taking up a whole core while nothing comes in.
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
}
