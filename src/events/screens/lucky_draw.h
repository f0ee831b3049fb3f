#pragma once
// A pointer over a wheel of equal cells, which are counted clockwise from the top.

#include "engine/node.h"

struct LuckyDrawUtil {
  struct Param {
    float myAccer = 0;     // cells per second²
    float myMaxSpeed = 0;  // cells per second
    float myKeepTime = 0;  // seconds at that speed
    float myDecer = 0;     // cells per second²
    DESCRIBE(Param, myAccer, myMaxSpeed, myKeepTime, myDecer)
  };
  // The rotation with which the pointer shows a cell of a wheel with `total` cells. An index beyond the last cell is
  // counted on from the first, and changed to the cell where it ends.
  static Quaternion Index2Angle(float& index, int32_t total);
  static void SetPointerPos(Node& pointer, float index, int32_t total);
  // Turns the pointer from cell 0, faster and faster, and then slowly to a stop at `toIndex`. With settings by which it
  // would never stop, it points there at once.
  static Routine RotatePointer(Weak<Node> pointer, int32_t toIndex, int32_t total, Param param);
};
