#include <algorithm>

#include "core/vector.h"
#include "engine/component.h"
#include "engine/draw/screen.h"
#include "engine/register_component.h"

// Fits the figures before the launch screen's background to the screen: the narrower that is, the smaller they are.
class LaunchAnimBg : public Component {
 public:
  void Created() override;
  COMPONENT(LaunchAnimBg, Component, myForeground, myMaxRatio, myBaseRatio, myBaseScale, myBasePos)

 private:
  Weak<Node> myForeground;
  // Width by height: a screen as wide as myMaxRatio shows the figures in full size, one of myBaseRatio or narrower at
  // myBaseScale.
  float myMaxRatio = 1.7778f, myBaseRatio = 1.3333f, myBaseScale = 0.75f;
  Vector3 myBasePos{0, 1, 0};  // the point of the picture that stays in its place when the figures get smaller
};

REGISTER_COMPONENT(LaunchAnimBg)

void LaunchAnimBg::Created() {
  float ratio = std::max(Screen::Aspect(), myBaseRatio);
  float fraction = (ratio - myBaseRatio) / (myMaxRatio - myBaseRatio);  // 0 at myBaseRatio, 1 at myMaxRatio
  float scale = std::min(1.f, myBaseScale + fraction * (1 - myBaseScale));
  myForeground->SetLocalScale({scale, scale, 1});
  myForeground->SetLocalPosition(myBasePos * (1 - scale));
}
