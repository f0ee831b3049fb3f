#pragma once

#include "core/event.h"

class Node;

struct Clicks {
  static inline MulAction<Node&> OnAnyClick;  // just before the node that was clicked hears of it

  // For a list that is filled anew and gives up a row. One on which a finger has just come down stays as it is and
  // where it is, in front of the new ones, until the finger is lifted, and is then destroyed: so a tap reaches what was
  // pressed, and never another row.
  static bool KeepIfPressed(Node& row);
  static bool IsPressed(const Node& row);
};
