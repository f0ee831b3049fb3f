#pragma once
#include "core/describe.h"
#include "core/vector.h"

// The place of a node within its parent's rectangle, in pixels, y up. Where both anchors are the same
// point, `size` is the size; where they span the parent, it is what is added to the span.
struct Rect {
  Vector2 anchorMin{0.5f, 0.5f}, anchorMax{0.5f, 0.5f};  // 0..1 of the parent
  Vector2 pivot{0.5f, 0.5f};                             // 0..1 of itself
  Vector2 position;                                      // of the pivot from its anchor
  Vector2 size{100, 100};
  DESCRIBE(Rect, anchorMin, anchorMax, pivot, position, size)
};
