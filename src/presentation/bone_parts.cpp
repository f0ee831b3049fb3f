#include "presentation/bone_parts.h"

REGISTER_COMPONENT(BoneScaler)
REGISTER_COMPONENT(BoneLengthScaler)
REGISTER_COMPONENT(ChildrenList)

void BoneScaler::Reset() {
  myReset = true;
  node->SetLocalScale(1);
}

void BoneScaler::Resume() { myReset = false; }

void BoneScaler::LateFrame() {
  if (!myReset) node->SetLocalScale(myScale);
}

void BoneLengthScaler::Reset() { myReset = true; }

void BoneLengthScaler::Resume() { myReset = false; }

void BoneLengthScaler::LateFrame() {
  // A bone that nothing has moved since would otherwise wander off.
  if (node->LocalPosition() != myScaled) myPlace = node->LocalPosition();
  myScaled = myPlace * (myReset ? 1 : myScale);
  node->SetLocalPosition(myScaled);
}
