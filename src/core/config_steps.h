#pragma once
// The configuration tables load once a run, in the one fixed order that stands in client/config_order.cpp, since some
// managers derive their data from others. A manager fills its own step in its source file:
//
//   CONFIG_STEP(BossManager)  // calls BossManager::Init() at its place in the list
//
// What a step throws is logged and the next ones still run. A step that nobody fills is an error, too.

#include <string_view>

struct ConfigSteps {
  static bool Fill(std::string_view manager, void (*init)());  // for CONFIG_STEP; true unless it was filled before
  // Does nothing the second time: connections, matches and the local server keep pointers to the tables' rows.
  static void Run();
};

#define CONFIG_STEP(Manager) \
  [[maybe_unused]] static const bool sStep##Manager = ConfigSteps::Fill(#Manager, [] { Manager::Init(); });
