#pragma once
// A sound as it lies in its file; who plays it decodes it.

#include <string>

#include "core/ref.h"

struct AudioClip : Counted {
  std::string bytes;
};
