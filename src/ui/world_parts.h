#pragma once
// Small components for things of the world that are seen together with a user interface.

#include "core/containers.h"
#include "engine/node.h"

class RawImage;
class Texture;

// When the pictures of its node and of all below it are drawn.
class SortOrderSetter : public Component {
 public:
  void Started() override { RefreshOrder(); }
  void RefreshOrder();
  COMPONENT(SortOrderSetter, Component, mySortOrder, myLayer)

 private:
  int32_t mySortOrder = 0;
  Text myLayer = "Default";
};

// Puts them into the layer of the canvas that they lie in.
class AutoSortLayer : public Component {
 public:
  void Enabled() override;
  COMPONENT(AutoSortLayer, Component)
};

// Shows in a picture what the camera on its node sees.
class RTTCamera : public Component {
 public:
  void Enabled() override;
  void Disabled() override;
  COMPONENT(RTTCamera, Component, myImage, myTextureWidth, myTextureHeigh)

 private:
  Weak<RawImage> myImage;
  int32_t myTextureWidth = 512, myTextureHeigh = 512;
};
