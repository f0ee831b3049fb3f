#pragma once

#include "core/event.h"

class Node;

struct Clicks {
  static inline MulAction<Node&> OnAny;  // just before the node that was clicked hears of it
};
