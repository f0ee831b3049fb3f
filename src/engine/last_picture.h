#pragma once
// What App tells of the last frame's picture.

struct LastPicture {
  // For which share of the last frame's time (FrameTime::realDelta) the player has seen it, 0..1. It is below 1 when
  // the frame took longer than it should. To open a page can take so long that its animation would be over before
  // anybody has seen it.
  static inline float seenShare = 1;
};
