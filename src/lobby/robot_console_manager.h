#pragma once
#include "core/containers.h"
#include "engine/world.h"

// What the lobby robot's console can change elsewhere: "gmparam WORD VALUE" hands the value to the word's handler.
class RobotConsoleManager : public SceneInstance<RobotConsoleManager> {
 public:
  using Handler = std::function<void(const Text& value)>;
  void Register(const Text& command, Handler callback);  // throws for a word that has one
  void UnRegister(const Text& command);
  void FireConsoleEvent(std::string_view commandLine);  // "WORD VALUE"
  void Created() override;
  COMPONENT(RobotConsoleManager, Component)

 private:
  Map<Text, Handler> myConsoleEvent;
};
