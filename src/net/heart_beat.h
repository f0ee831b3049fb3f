#pragma once
#include <functional>

#include "net/net_config.h"
#include "net/net_core.h"

// Watches one connection. When nothing has come for a while it sends a heartbeat, which the server answers. When still
// nothing comes, the connection counts as dead. NetConfig has the times.
class HeartBeat {
 public:
  static constexpr int32_t ANSWER_TAG = NetCore::NetMessageType::HEART_BEAT;  // the whole tag of a server's answer

  HeartBeat(const NetConfig& config, std::function<void()> ping);
  // To be called when the connection is made, and for each reply and answered heartbeat. Pushes aren't counted as a
  // sign of life.
  void OnReceiveMessage();
  // To be called ten times a second. True when the connection is dead.
  bool DriveOnce();

 private:
  NetConfig myNetConfig;
  std::function<void()> myPing;
  double myLastLiveTime, myLastPing = 0;
  bool myPingingTest = false;  // A heartbeat was sent, and nothing has come since.
};
