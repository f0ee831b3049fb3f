#pragma once
#include "core/containers.h"

// What the system says of the device; texts are "" where it says nothing.
struct SystemInfo {
  static Text Model();
  static Text OperatingSystem();
  static Text Processor();
  static int32_t ProcessorCount();
  static int32_t MemorySize();  // megabytes
  static Text GraphicsName();
  static int32_t GraphicsMemorySize();   // megabytes; 0 where the driver doesn't tell
  static int32_t GraphicsShaderLevel();  // of 10 steps a version: 30, 35, 45; 0 without graphics
  // The same on each start, and for each user of the device; tells nothing of the device itself.
  static Text Identity();
};
