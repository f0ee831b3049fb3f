#pragma once
#include <functional>

#include "net/net_config.h"
#include "net/net_core.h"

// Watches one connection: sends a heartbeat when it has been quiet, gives it up when it stays so.
class HeartBeat {
 public:
  static constexpr int32_t ANSWER_TAG = NetCore::NetMessageType::HEART_BEAT;  // the whole tag of a server's answer

  HeartBeat(const NetConfig& config, std::function<void()> ping);
  // Only the connect, replies and answered heartbeats are signs of life; pushes are none.
  void OnReceiveMessage();
  bool DriveOnce();  // true: the connection is dead

 private:
  NetConfig myNetConfig;
  std::function<void()> myPing;
  double myLastLiveTime, myLastPing = 0;
  bool myPingingTest = false;  // one is on its way, and nothing has come since
};
