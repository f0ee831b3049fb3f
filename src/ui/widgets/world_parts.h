#pragma once
// Small components for things of the world that are seen together with a user interface.

#include "core/containers.h"
#include "engine/ui/canvas.h"

class RawImage;
class Renderer;

// Sets in which order the renderers on and below its node are drawn.
class SortOrderSetter : public Component {
 public:
  void Started() override;
  void RefreshOrder();
  COMPONENT(SortOrderSetter, Component, mySortOrder, myLayer)

 private:
  int32_t mySortOrder = 0;
  Text myLayer = "Default";
};

// Draws the renderers on and below its node in the layer of the canvas in which they lie. It looks for them only when
// it is first shown.
class AutoSortLayer : public Component {
 public:
  void Enabled() override;
  COMPONENT(AutoSortLayer, Component)

 private:
  Weak<Canvas> myParentCanvas;
  std::vector<Weak<Renderer>> myRenderers;
};

// The camera on its node draws the user interface.
class UGUICamera : public Component {
 public:
  static inline Weak<Camera>& mainCamera = Canvas::camera;
  void Created() override;
  COMPONENT(UGUICamera, Component)
};

// Keeps the camera of a window just above the one that draws the window's canvas.
class WindowCameraAdjuster : public Component {
 public:
  void Started() override;
  COMPONENT(WindowCameraAdjuster, Component, myCamera, myDepthOffset)

 private:
  void Adjust();
  Weak<Camera> myCamera;
  int32_t myDepthOffset = 1;
};

// Shows in a picture what the camera on its node sees.
class RTTCamera : public Component {
 public:
  void Created() override;
  void Enabled() override;
  void Disabled() override;
  COMPONENT(RTTCamera, Component, myImage, myTextureWidth, myTextureHeigh)

 private:
  Weak<RawImage> myImage;
  Weak<Camera> myCamera;
  int32_t myTextureWidth = 512, myTextureHeigh = 512;
};
