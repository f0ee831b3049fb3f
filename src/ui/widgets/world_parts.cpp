/*
 * Fits renderers and cameras into the drawing order of the user interface, and turns a camera's
 * view into a picture. UGUICamera puts its camera into Canvas::camera, and WindowCameraAdjuster
 * counts its own depth from there. It does so when the windows change, not when it starts.
 */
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
  for (auto* renderer : node->GetAll<Renderer>(/*includeInactive=*/true)) {
    renderer->sortingLayer = myLayer;
    renderer->sortingOrder = mySortOrder;
  }
}

void AutoSortLayer::Enabled() {
  if (!myParentCanvas) myParentCanvas = node->GetAbove<Canvas>();
  // Once filled, the list stays, so a renderer added later keeps its own layer.
  if (myRenderers.empty())
    for (auto* renderer : node->GetAll<Renderer>()) myRenderers.emplace_back(renderer);
  if (!myParentCanvas) return;
  for (auto& renderer : myRenderers)
    if (renderer) renderer->sortingLayer = myParentCanvas->sortingLayer;
}

void UGUICamera::Created() { mainCamera = node->Get<Camera>(); }

void WindowCameraAdjuster::Started() {
  WindowManager::Instance()->OnWindowChanged.Add(this, &WindowCameraAdjuster::Adjust);
}

void WindowCameraAdjuster::Adjust() {
  if (!node->GetAbove<Canvas>()) return;
  // Cameras are drawn in the order of their depth, and that of the screens can change.
  float depth = Canvas::camera->depth + static_cast<float>(myDepthOffset);
  // With the canvas camera at depth 2 and an offset of 1, this compares with 3. An equal depth
  // needs no log entry.
  if (myCamera->depth == depth) return;
  myCamera->depth = depth;
  LogUtils::Info("Adjust Camera Depth:{}", depth);
}

void RTTCamera::Created() { myCamera = node->Get<Camera>(); }

void RTTCamera::Enabled() {
  // Camera and picture share this target, so the one shows what the other draws.
  auto picture = Texture::Target(myTextureWidth, myTextureHeigh);
  myImage->texture = picture;
  myCamera->target = picture;
}

void RTTCamera::Disabled() {
  myCamera->target = {};
  // The picture can be gone before this component is.
  if (myImage) myImage->texture = {};
}
