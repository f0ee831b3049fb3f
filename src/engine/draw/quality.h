#pragma once
// How much effort drawing takes.

struct DrawQuality {
  // From 400 on everything is drawn. Below that round bodies have fewer corners and no highlights, below 200 there are
  // no outlines either.
  static inline int maximumShaderLod = 400;
  static inline float shadowDistance = 40;  // How far from the camera there are shadows.
  static inline float saturation = 1;       // how colourful all is that cameras see; 0 is grey
  static inline int drawCalls = 0;          // since the screen was last cleared
};
