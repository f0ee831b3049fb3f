#pragma once
// Random names, put together from words of the player's language.

#include "core/containers.h"
#include "core/random_utils.h"

struct NicknameManager {
  static void Init();
  static Text GetRandomName();  // "" when the language has no list of words

  static inline WeightRandomSelector Selector;  // a rule weighs as much as it has names to give
};
