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
  // The animation has moved the bone. One that it leaves alone still has our own position, which mustn't be scaled
  // again.
  if (node->LocalPosition() != myScaled) myPlace = node->LocalPosition();
  myScaled = myPlace * (myReset ? 1 : myScale);  // After Reset the bone has its plain length.
  node->SetLocalPosition(myScaled);
}
