#pragma once
// What developers put into scenes to look at the connection.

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

// Has the listeners of the client's events printed by the script that knows how.
class EventManagerPrinter : public Component {
 public:
  void Created() override;
  COMPONENT(EventManagerPrinter, Component)
};
