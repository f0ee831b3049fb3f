#pragma once
#include "core/containers.h"

// The icons that come with the client.
struct PlayerIconManager {
  static void Init();
  static Text GetRandomIcon();

  static inline List<Text> Names;
};
