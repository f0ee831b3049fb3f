#pragma once
#include "core/containers.h"

// What the operating system tells of the device. A text is "" if it doesn't tell.
struct SystemInfo {
  static Text Model();
  static Text OperatingSystem();
  static Text Processor();
  static int32_t ProcessorCount();
  static int32_t MemorySize();  // megabytes
  static Text GraphicsName();
  static int32_t GraphicsMemorySize();   // megabytes; 0 where the driver doesn't tell
  static int32_t GraphicsShaderLevel();  // version of the shaders times 10, such as 35 for 3.5; 0 without graphics
  // An id of the device. It is the same at each start and for each user, and nothing can be learnt from it.
  static Text Identity();
};
