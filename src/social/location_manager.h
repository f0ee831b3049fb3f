#pragma once

#include "core/callback.h"
#include "engine/world.h"
#include "social/records.h"

// Where the device is. The device is asked again and again until it has answered once.
class LocationManager : public SceneInstance<LocationManager> {
 public:
  static constexpr std::string_view GMPARAM = "location";

  Ref<PlayerLocation> GetLocation();  // null while it isn't known; this then asks the device
  void Request();                     // for GetLocation; does nothing if the device was asked a short time ago
  bool IsLooking() const { return myRequesting; }  // Request has asked the device, which hasn't answered yet.
  // Asks the device in any case. Gives a location of zeros if it fails.
  void Request(Callback<void(const Ref<PlayerLocation>&)> callback);
  void OnGMParam(const Text& param);

  void Created() override;
  void Started() override;
  void Destroyed() override;
  COMPONENT(LocationManager, Component, myWaitCount, myRefreshInterval)

 private:
  Routine Locate(Callback<void(const Ref<PlayerLocation>&)> callback);

  int32_t myWaitCount = 20;      // seconds that the service may take to start
  float myRefreshInterval = 30;  // seconds between two attempts
  int64_t myLastRefreshTime = 0;
  Ref<PlayerLocation> myLocation;
  bool myRequesting = false;
};
