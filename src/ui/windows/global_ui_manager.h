#pragma once
#include "engine/world.h"

class Canvas;
class Material;

// The looks that any part of a user interface can be given: grey for what is unavailable, and the focus
// of the guides, which pulses while all around it is dimmed.
class GlobalUIManager : public SceneInstance<GlobalUIManager> {
 public:
  Ref<Material> myGrayMat, myGrayFontMat, myFocusImageMat, myFocusFontMat;  // the standard ones unless they are set
  float myBlinkSpeed = 1, myBlinkAddMax = 0.5f;                             // added brightness a second, and its height

  void FocusUI(Node& target);
  void UnfocusUI(Node& target);
  void SetUIFocus(Node& target, bool focus);  // only the pulsing look
  void SetUIGray(Node& target, bool gray);

  void Created() override;
  COMPONENT(GlobalUIManager, Component, myGrayMat, myGrayFontMat, myFocusImageMat, myFocusFontMat, myFocusPrefab,
            myBlinkSpeed, myBlinkAddMax)

 private:
  Routine Blink();
  Weak<Node> myFocusPrefab, myFocusMask;
  RoutineSlot myBlink;
};
