#include "device/test_ping.h"

#include <arpa/inet.h>
#include <netinet/ip_icmp.h>
#include <unistd.h>

#include <chrono>

#include "device/device_manager.h"
#include "engine/frame_time.h"
#include "engine/register_component.h"

REGISTER_COMPONENT(TestPing)

namespace {

// One request, of the kind that needs no privileges.
class Echo {
 public:
  explicit Echo(const Text& ip) {
    sockaddr_in to{.sin_family = AF_INET};
    icmphdr request{.type = ICMP_ECHO};
    mySent = inet_pton(AF_INET, ip.c_str(), &to.sin_addr) == 1 &&
             sendto(mySocket, &request, sizeof request, 0, reinterpret_cast<sockaddr*>(&to), sizeof to) > 0;
  }
  Echo(const Echo&) = delete;
  ~Echo() {
    if (mySocket >= 0) close(mySocket);
  }

  // The milliseconds that it took, -1 when it couldn't be sent; none while it is on its way.
  std::optional<int32_t> Result() const {
    if (!mySent) return -1;
    icmphdr reply;
    if (recv(mySocket, &reply, sizeof reply, MSG_DONTWAIT) <= 0) return {};
    return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now() - myStart).count();
  }

 private:
  int mySocket = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, IPPROTO_ICMP);
  std::chrono::steady_clock::time_point myStart = std::chrono::steady_clock::now();
  bool mySent = false;
};

}  // namespace

void TestPing::Init(const Text& address) {
  myLocalIP = DeviceManager::Instance().GetIP(address);
  myRunning = false;
}

void TestPing::StartPing() {
  if (myRunning) return;
  myRunning = true;
  Run(Ping());
}

Routine TestPing::Ping() {
  // Below 1 ms it is a failure, and measured again: no server that players use is so near.
  int32_t time = 0;
  for (int32_t retries = 0; time < 1 && retries <= myMaxRetryTimes; ++retries) {
    Echo echo(myLocalIP);
    auto result = echo.Result();
    for (float waited = 0; !result && waited <= myTimeout; waited += FrameTime::delta) {
      co_await NextFrame();
      result = echo.Result();
    }
    time = result.value_or(0);  // 0 when no reply came in time
  }
  myRunning = false;
  if (time >= 1)
    OnPingComplete(time);
  else
    OnPingError();
}
