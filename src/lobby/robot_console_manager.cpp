#include "lobby/robot_console_manager.h"

REGISTER_COMPONENT(RobotConsoleManager)

void RobotConsoleManager::Created() { SetInstance(); }

void RobotConsoleManager::Register(const Text& command, Handler callback) {
  if (myConsoleEvent.contains(command)) throw AccessError("the console knows a " + command + " already");
  myConsoleEvent[command] = std::move(callback);
}

void RobotConsoleManager::UnRegister(const Text& command) { myConsoleEvent.erase(command); }

// A line without a value does nothing, nor does one whose word has no handler.
void RobotConsoleManager::FireConsoleEvent(std::string_view commandLine) {
  size_t blank = commandLine.find(' ');
  if (blank == 0 || blank == commandLine.npos) return;
  // A copy, because the handler may remove itself from the list while it runs.
  Handler handler = myConsoleEvent.Get(Text(commandLine.substr(0, blank)));
  if (handler) handler(Text(commandLine.substr(blank + 1)));
}
