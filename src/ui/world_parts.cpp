/*
 * Hands sorting layers to renderers, and gives a camera a texture to draw into while its component
 * is enabled.
 */
#include "ui/world_parts.h"

#include "engine/renderer.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphic.h"
#include "ui/ui_hooks.h"

REGISTER_COMPONENT(SortOrderSetter)
REGISTER_COMPONENT(AutoSortLayer)
REGISTER_COMPONENT(RTTCamera)

void SortOrderSetter::RefreshOrder() {
  for (auto* one : node->GetAll<Renderer>(true)) one->sortingLayer = myLayer, one->sortingOrder = mySortOrder;
}

void AutoSortLayer::Enabled() {
  auto* canvas = node->GetAbove<Canvas>();
  // Outside of a canvas the renderers keep their layer.
  if (!canvas) return;
  for (auto* one : node->GetAll<Renderer>()) one->sortingLayer = canvas->sortingLayer;
}

void RTTCamera::Enabled() {
  myImage->texture = Texture::Target(myTextureWidth, myTextureHeigh);
  UiHooks::SetCameraTarget(*node, myImage->texture);
}

void RTTCamera::Disabled() {
  UiHooks::SetCameraTarget(*node, {});
  // The picture may be gone before this component, so it is checked here.
  if (myImage) myImage->texture = {};
}
