#pragma once
// A pointer over a wheel of equal cells, which are counted clockwise from the top.

#include "engine/node.h"

struct LuckyDrawUtil {
  struct Param {
    float myAccer = 0, myMaxSpeed = 0, myKeepTime = 0, myDecer = 0;  // in cells and seconds
    DESCRIBE(Param, myAccer, myMaxSpeed, myKeepTime, myDecer)
  };
  static Quaternion Index2Angle(float& index, int32_t total);  // brings the index onto the wheel
  static void SetPointerPos(Node& pointer, float index, int32_t total);
  // From cell 0 up to speed, and slowly to a rest on that cell. With settings that never end it is there at once.
  static Routine RotatePointer(Weak<Node> pointer, int32_t toIndex, int32_t total, Param param);
};
