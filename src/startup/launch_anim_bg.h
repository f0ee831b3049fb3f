#pragma once
#include "core/vector.h"
#include "engine/component.h"

// Fits the figures before the launch screen's background to the screen: narrower ones show them smaller.
class LaunchAnimBg : public Component {
 public:
  void Created() override;
  COMPONENT(LaunchAnimBg, Component, myForeground, myMaxRatio, myBaseRatio, myBaseScale, myBasePos)

 private:
  Weak<Node> myForeground;
  float myMaxRatio = 1.7778f, myBaseRatio = 1.3333f, myBaseScale = 0.75f;
  Vector3 myBasePos{0, 1, 0};
};
