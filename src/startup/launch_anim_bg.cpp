#include "startup/launch_anim_bg.h"

#include <algorithm>

#include "engine/draw/screen.h"
#include "engine/register_component.h"

REGISTER_COMPONENT(LaunchAnimBg)

void LaunchAnimBg::Created() {
  float ratio = std::max(Screen::Aspect(), myBaseRatio);
  float width = (ratio - myBaseRatio) / (myMaxRatio - myBaseRatio);  // 0 at myBaseRatio, 1 at myMaxRatio
  float scale = std::min(1.f, myBaseScale + width * (1 - myBaseScale));
  myForeground->SetLocalScale({scale, scale, 1});
  myForeground->SetLocalPosition(myBasePos * (1 - scale));
}
