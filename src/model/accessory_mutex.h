#pragma once
#include "core/containers.h"
#include "core/describe.h"

ENUM(AccessoryMutexBehaviour, Paral, Immediate, Discard)

// Which accessories can be worn together.
struct AccessoryMutexManager {
  static void Init();
  // Of the class that is worn towards one about to be; Paral where the table says nothing.
  static AccessoryMutexBehaviour GetBehaviour(int32_t curId, int32_t targetId);
};
