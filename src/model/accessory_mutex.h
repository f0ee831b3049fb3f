#pragma once
// Which accessories a character can wear together.

#include "core/containers.h"
#include "core/describe.h"

ENUM(AccessoryMutexBehaviour,
     Paral,      // both can be worn: the rule where the table says nothing
     Immediate,  // the new one takes the place of the old one
     Discard)    // the new one can't be put on

struct AccessoryMutexManager {
  static void Init();
  // How an accessory of the class `curId`, which is worn, meets one of the class `targetId`.
  static AccessoryMutexBehaviour GetBehaviour(int32_t curId, int32_t targetId);
};
