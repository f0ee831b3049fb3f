#pragma once
// How much effort drawing takes.

struct DrawQuality {
  // 400 and more: everything. Below that round bodies have fewer corners and highlights go; below 200 outlines, too.
  static inline int maximumShaderLod = 400;
  static inline float shadowDistance = 40;  // from the camera; further away there are no shadows
  static inline float saturation = 1;       // of all that cameras see
  static inline int drawCalls = 0;          // since the screen was last cleared
};
