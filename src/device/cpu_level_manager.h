#pragma once
#include "core/describe.h"

ENUM(CPULevel, UnKnow = -1, Low = 0, Mid = 1, High = 2)

// How fast the device is, by the name of its processor: cpu_level.csv.
struct CPULevelManager {
  static CPULevel GetCPULevel();  // this device's level; UnKnow if the table doesn't have its processor
  static CPULevel LevelOf(std::string_view cpuName);
};
