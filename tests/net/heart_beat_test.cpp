#include "net/heart_beat.h"

#include <gtest/gtest.h>

#include "net/net_clock.h"

namespace {

struct HeartBeats : testing::Test {
  int pings = 0;
  HeartBeat beat{{.heartBeatWhenIdle = 1, .heartBeatTimeOut = 12}, [this] { ++pings; }};
  HeartBeats() {
    NetClock::Advance(0);
    beat.OnReceiveMessage();
  }
  ~HeartBeats() override { NetClock::Resume(); }
  bool After(double seconds) {
    NetClock::Advance(seconds);
    return beat.DriveOnce();
  }
};

TEST_F(HeartBeats, OneIsSentAfterEachQuietSecond) {
  EXPECT_FALSE(After(0.9));
  EXPECT_EQ(pings, 0);
  EXPECT_FALSE(After(0.2));
  EXPECT_FALSE(After(3));
  EXPECT_EQ(pings, 1) << "no second one while the first isn't answered";
  beat.OnReceiveMessage();
  EXPECT_FALSE(After(1.1));
  EXPECT_EQ(pings, 2);
}

TEST_F(HeartBeats, SilenceEndsTheConnection) {
  EXPECT_FALSE(After(11.9));
  EXPECT_TRUE(After(0.2));
  HeartBeat off({.enableHeartBeat = false}, [this] { ++pings; });
  NetClock::Advance(100);
  EXPECT_FALSE(off.DriveOnce());
  EXPECT_EQ(pings, 1);
}

}  // namespace
