#pragma once
#include "engine/world.h"

class Canvas;
class Material;

// The looks that any part of a user interface can be given: grey for what is unavailable, and the focus
// of the guides, which pulses while all around it is dimmed.
class GlobalUIManager : public SceneInstance<GlobalUIManager> {
 public:
  Ref<Material> myGrayMat, myGrayFontMat, myFocusImageMat, myFocusFontMat;  // the standard ones unless they are set
  float myBlinkSpeed = 1;      // how much brighter the focus grows in a second
  float myBlinkAddMax = 0.5f;  // how much brighter it becomes before it darkens again

  void FocusUI(Node& target);
  void UnfocusUI(Node& target);
  void SetUIFocus(Node& target, bool focus);  // only the pulsing look, without dimming what lies around
  void SetUIGray(Node& target, bool gray);

  void Created() override;
  COMPONENT(GlobalUIManager, Component, myGrayMat, myGrayFontMat, myFocusImageMat, myFocusFontMat, myFocusPrefab,
            myBlinkSpeed, myBlinkAddMax)

 private:
  Routine Blink();
  Weak<Node> myFocusPrefab;  // template of the mask that dims what isn't in the focus
  Weak<Node> myFocusMask;    // its copy, from the first focus on
  RoutineSlot myBlink;
};
