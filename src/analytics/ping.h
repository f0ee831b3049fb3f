#pragma once

#include "engine/component.h"

class Label;

// How long the servers take to answer, in milliseconds: the game server with each request of a match, the player
// server when it is asked for it.
class Ping : public Component {
 public:
  void DoPing();
  void Started() override;
  MESSAGES(DoPing)
  COMPONENT(Ping, Component, myPingText, mySmoothPingText)

 private:
  void MyEventManager_OnPing(int64_t delay);
  void MyEventManager_OnSmoothPing(int64_t delay);
  Weak<Label> myPingText, mySmoothPingText;
};
