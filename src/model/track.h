#pragma once
// Recorded motions, by name: the pose of each frame at a fixed rate.

#include <vector>

#include "core/containers.h"
#include "core/describe.h"
#include "core/ref.h"
#include "core/vector.h"

ENUM(TrackSampleType, Loop, Stretch)

struct Pose {
  Vector3 pos;
  Quaternion rot = Quaternion::Identity();
  Vector3 scale = {1, 1, 1};
};

struct AnimationData {
  Text Name;              // of its file
  int32_t FrameRate = 0;  // frames per second
  std::vector<Pose> Frames;

  int32_t GetFrameCount() const { return static_cast<int32_t>(Frames.size()); }
  float GetTotalTime() const;  // seconds
  // Holds the first and the last frame beyond them.
  Pose Sample(float time) const;
  // Repeats the track, or stretches it to `totalTime`.
  Pose Sample(float time, TrackSampleType type, float totalTime) const;
};

struct AnimationManager {
  static void Init();
  static Ptr<const AnimationData> GetAnimationData(std::string_view name);  // the file's name without extension
};
