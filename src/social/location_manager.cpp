#include "social/location_manager.h"

#include "device/device_manager.h"
#include "lobby/robot_console_manager.h"
#include "social/relation_requests.h"
#include "ui/dialogs/prompts.h"

REGISTER_COMPONENT(LocationManager)

void LocationManager::Created() { SetInstance(); }

void LocationManager::Started() {
  if (auto console = RobotConsoleManager::Instance())
    console->Register(Text(GMPARAM), Callback<void(const Text&)>(this, &LocationManager::OnGMParam));
}

void LocationManager::Destroyed() {
  if (myRequesting) DeviceManager::Instance().StopLocation();
  if (auto console = RobotConsoleManager::Instance()) console->UnRegister(Text(GMPARAM));
}

// Null while the device is still being asked. Callers then try again after a while.
Ref<PlayerLocation> LocationManager::GetLocation() {
  if (myLocation) return myLocation;
  Request();
  return nullptr;
}

void LocationManager::Request() {
  if (myRequesting || TimeManager::CalcTimeElapsed(myLastRefreshTime) < myRefreshInterval) return;
  myLastRefreshTime = TimeManager::GetTime();
  myRequesting = true;
  Request([this](const Ref<PlayerLocation>& found) {
    myRequesting = false;
    if (found->LastUpdateTime > 0) myLocation = found;  // 0: the device couldn't tell
  });
}

void LocationManager::Request(Callback<void(const Ref<PlayerLocation>&)> callback) { Run(Locate(std::move(callback))); }

Routine LocationManager::Locate(Callback<void(const Ref<PlayerLocation>&)> callback) {
  using Fix = DeviceManager::Location;
  auto& device = DeviceManager::Instance();
  Fix fix = device.StartLocation();
  for (int32_t secondsLeft = myWaitCount; fix.state == Fix::Initializing && secondsLeft > 0; --secondsLeft) {
    co_await Seconds(1);
    fix = device.LastLocation();
  }
  device.StopLocation();

  auto location = New<PlayerLocation>();
  if (fix.state == Fix::Running) {
    location->Latitude = fix.latitude;
    location->Longtitude = fix.longitude;
    // The device counts ms since 1970 in UTC, while the servers' local time is eight hours ahead of that.
    location->LastUpdateTime = DateTime::Of(1970, 1, 1, 8).TotalMilliseconds() + fix.time;
  } else {
    std::string_view why = "Location.timeout";
    if (fix.state == Fix::Disabled)
      why = "Location.disabled";
    else if (fix.state == Fix::Failed)
      why = "Location.failed";
    Prompts::Tell(why);
  }
  callback(location);
}

// A command of the staff: tells the server where the device is, as the list of near players does, and ignores the
// reply. If the device can't tell, it sends zeros.
void LocationManager::OnGMParam(const Text&) {
  Request([](const Ref<PlayerLocation>& location) {
    location->LastUpdateTime = TimeManager::GetTime();
    OperPlayerGetLocationNear::DoOperation(location);
  });
}
