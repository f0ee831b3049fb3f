#pragma once
#include <cstdint>

// Numbers that tell the parts of a user interface apart.
struct UiUniqueID {
  static int32_t QueryUniqueID() { return ++NextID; }

 private:
  static inline int32_t NextID = 1;
};
