#pragma once
// What adapts a screen to the shape of the device. All but IphoneXBounds do it once, when they are created.

#include "core/containers.h"
#include "engine/world.h"

// Keeps a panel clear of the notch and the round corners of wide screens. Insets are pixels of a screen
// of 2436 x 1125.
class IphoneXBounds : public Component {
 public:
  static constexpr float STANDARD_WIDTH = 2436, STANDARD_HEIGHT = 1125;
  void Created() override;  // at once, as others measure it when they are made
  void Resized() override;
  COMPONENT(IphoneXBounds, Component, xIpx, yIpx, yTopIpx, Optional, panel)

 private:
  void ApplySafeArea();
  Vector2 myAnchorMin, myAnchorMax;  // of the panel on plain screens
  float xIpx = 75, yIpx = 0;
  float yTopIpx = -1;  // below 0, yIpx counts for the upper edge as well
  Weak<Node> panel;    // without it the node of this component
};

// Puts its node between two places, by the width of the screen as a part of its height.
class FitScreenPosition : public Component {
 public:
  void Created() override;
  void ApplyFitScreenPosition();
  COMPONENT(FitScreenPosition, Component, myMinRatio, myMaxRatio, myMinRatioPos, myMaxRatioPos)

 private:
  Vector3 myMinRatio{1.3333f, 1.3333f, 1.3333f}, myMaxRatio{2.1653f, 2.1653f, 2.1653f};
  Vector3 myMinRatioPos, myMaxRatioPos;
};

// Shows some nodes on screens like those of tablets, and others elsewhere.
class IpadSpecialUI : public Component {
 public:
  static bool IsTablet();
  void Created() override;
  COMPONENT(IpadSpecialUI, Component, myIpadObjs, myNormalObjs)

 private:
  List<Weak<Node>> myIpadObjs, myNormalObjs;
};

// The same for the two backgrounds of a blurred screen.
class BlurMask : public Component {
 public:
  void Started() override;
  COMPONENT(BlurMask, Component, myNormalBG, myIpadBG)

 private:
  Weak<Node> myNormalBG, myIpadBG;
};

// The picture over the notch.
class IphoneXMask : public SceneInstance<IphoneXMask> {
 public:
  bool MaskEnable() const { return myMask && myMask->IsActiveSelf(); }
  void SetMaskEnable(bool enable);
  void Created() override;
  COMPONENT(IphoneXMask, Component, Optional, myMask)

 private:
  Weak<Node> myMask;
};

// A mark for those who author panels. It does nothing.
class IphoneXEditor : public Component {
 public:
  COMPONENT(IphoneXEditor, Component)
};

// While a thing of the world is out of sight, a marker at the edge of its rectangle shows where it is.
class ScreenSideUI : public Component {
 public:
  Weak<Node> myFollow;
  static constexpr LateStep kLateStep = LateStep::Followers;
  void LateFrame() override;
  COMPONENT(ScreenSideUI, Component, myUI, myOffset, Optional, myFollow, myTip, myTaken, myBand)

 private:
  Vector2 FreePositionNear(Vector2 wanted) const;
  Weak<Node> myUI;
  Weak<Node> myTip;    // the part of the marker that points at the thing; it is drawn pointing up
  Weak<Node> myTaken;  // Its children are the places of the mini-map, the stick and the buttons.
  Weak<Node> myBand;   // news at the upper edge, which also need their place while they are shown
  Vector3 myOffset;
};

// Keeps its node at the same size in the world, whatever the scale of its parents is.
class ConstantWorldScale : public Component {
 public:
  void Started() override;
  void ApplyConstantWorldScale();
  COMPONENT(ConstantWorldScale, Component, myConstantScale)

 private:
  float myConstantScale = 0.003835311f;  // world units for each unit of the node
};
