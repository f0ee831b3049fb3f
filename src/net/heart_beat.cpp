#include "net/heart_beat.h"

#include "core/date_time.h"
#include "core/log.h"
#include "net/net_clock.h"

HeartBeat::HeartBeat(const NetConfig& config, std::function<void()> ping)
    : myNetConfig(config), myPing(std::move(ping)), myLastLiveTime(NetClock::Now()) {}

void HeartBeat::OnReceiveMessage() {
  myLastLiveTime = NetClock::Now();
  myPingingTest = false;
}

// Sends a heartbeat after a quiet time. True when the connection is dead.
bool HeartBeat::DriveOnce() {
  if (!myNetConfig.enableHeartBeat) return false;
  double now = NetClock::Now(), elapsed = now - myLastLiveTime;
  if (elapsed > myNetConfig.heartBeatTimeOut) {
    // For the log: the date of a time that NetClock has given.
    auto date = [&](double time) {
      return DateTime::Now().AddMilliseconds(static_cast<int64_t>((time - now) * 1000)).ToString();
    };
    LogUtils::Info("pass Time:{} hbt: {}", elapsed, myNetConfig.heartBeatTimeOut);
    LogUtils::Info("DateNow: {}", date(now));
    LogUtils::Info("lstLT: {}", date(myLastLiveTime));
    LogUtils::Info("lstPingDate: {}", date(myLastPing));
    LogUtils::Info("心跳测试失败");  // "The heartbeat has failed."
    return true;
  }
  if (elapsed > myNetConfig.heartBeatWhenIdle && !myPingingTest) {
    myPingingTest = true;  // No other heartbeat is sent until a message comes.
    myLastPing = now;
    myPing();
  }
  return false;
}
