#pragma once
// The messages that greet a player who has gained experience, by the amount of it.

#include "core/containers.h"

struct TextManager {
  static void Init();
  // The message of the highest threshold that the amount reaches. Empty below the first one.
  static Text GetExpMessage(int32_t exp);
};
