#pragma once
#include <cstdint>

// Numbers by which parts of a user interface are told apart; each call gives a new one.
struct UiUniqueID {
  static int32_t QueryUniqueID() { return ++NextID; }

 private:
  static inline int32_t NextID = 1;
};
