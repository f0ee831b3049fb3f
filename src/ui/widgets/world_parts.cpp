#include "ui/widgets/world_parts.h"

#include "engine/camera.h"
#include "engine/renderer.h"
#include "engine/ui/graphic.h"
#include "ui/windows/window_manager.h"

REGISTER_COMPONENT(SortOrderSetter)
REGISTER_COMPONENT(AutoSortLayer)
REGISTER_COMPONENT(UGUICamera)
REGISTER_COMPONENT(WindowCameraAdjuster)
REGISTER_COMPONENT(RTTCamera)

void SortOrderSetter::Started() { RefreshOrder(); }

void SortOrderSetter::RefreshOrder() {
  for (auto* one : node->GetAll<Renderer>(/*includeInactive=*/true)) {
    one->sortingLayer = myLayer;
    one->sortingOrder = mySortOrder;
  }
}

// Draws the models on and below this node in the same layer as the screen in which they stand.
void AutoSortLayer::Enabled() {
  if (!myParentCanvas) myParentCanvas = node->GetAbove<Canvas>();
  if (myRenderers.empty())
    for (auto* one : node->GetAll<Renderer>()) myRenderers.emplace_back(one);
  if (!myParentCanvas) return;
  for (auto& one : myRenderers)
    if (one) one->sortingLayer = myParentCanvas->sortingLayer;
}

void UGUICamera::Created() { mainCamera = node->Get<Camera>(); }

void WindowCameraAdjuster::Started() {
  WindowManager::Instance()->OnWindowChanged.Add(this, &WindowCameraAdjuster::Adjust);
}

void WindowCameraAdjuster::Adjust() {
  if (!node->GetAbove<Canvas>()) return;
  // Cameras are drawn in the order of their depth, and that of the screens can change.
  float depth = Canvas::camera->depth + static_cast<float>(myDepthOffset);
  if (myCamera->depth == depth) return;
  myCamera->depth = depth;
  LogUtils::Info("Adjust Camera Depth:{}", depth);
}

void RTTCamera::Created() { myCamera = node->Get<Camera>(); }

void RTTCamera::Enabled() { myCamera->target = myImage->texture = Texture::Target(myTextureWidth, myTextureHeigh); }

void RTTCamera::Disabled() {
  myCamera->target = {};
  if (myImage) myImage->texture = {};
}
