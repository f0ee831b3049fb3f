#pragma once
#include "core/containers.h"
#include "core/event.h"
#include "engine/component.h"

// Measures the way to an address with echo requests.
class TestPing : public Component {
 public:
  Event<int32_t> OnPingComplete;  // milliseconds
  Event<> OnPingError;

  void Init(const Text& address);
  void StartPing();
  bool myIsPing() const { return myRunning; }

  void Disabled() override { myRunning = false; }
  COMPONENT(TestPing, Component, myTimeout, myMaxRetryTimes)

 private:
  Routine Ping();
  float myTimeout = 2;  // seconds
  int32_t myMaxRetryTimes = 3;
  Text myLocalIP;  // the address that is measured
  bool myRunning = false;
};
