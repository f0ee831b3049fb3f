#include "ui/windows/global_ui_manager.h"

#include "engine/frame_time.h"

REGISTER_COMPONENT(GlobalUIManager)

namespace {

// Draws all texts on and below the node with `font`, and all pictures with `image`. If both are null, everything there
// is drawn without a material again, also what had one of its own before.
void SetMaterials(Node& target, const Ref<Material>& font, const Ref<Material>& image) {
  for (auto* graphic : target.GetAll<Graphic>(/*includeInactive=*/true)) {
    auto& info = graphic->GetClass();
    if (info.IsKindOf(ClassOf<Label>()))
      graphic->material = font;
    else if (!image || info.IsKindOf(ClassOf<Picture>()) || info.IsKindOf(ClassOf<RawImage>()))
      graphic->material = image;
  }
}

}  // namespace

void GlobalUIManager::Created() {
  SetInstance();
  for (auto* material : {&myGrayMat, &myGrayFontMat, &myFocusImageMat, &myFocusFontMat})
    if (!*material) *material = New<Material>("Unlit");  // The template has left it out.
  for (auto& material : {myGrayMat, myGrayFontMat}) material->SetFloat("_Grey", 1);
}

void GlobalUIManager::SetUIGray(Node& target, bool gray) {
  SetMaterials(target, gray ? myGrayFontMat : nullptr, gray ? myGrayMat : nullptr);
}
void GlobalUIManager::SetUIFocus(Node& target, bool focus) {
  SetMaterials(target, focus ? myFocusFontMat : nullptr, focus ? myFocusImageMat : nullptr);
}

// Shows the player what a guide speaks of: it lies above a mask that dims all around it, and pulses.
void GlobalUIManager::FocusUI(Node& target) {
  SetUIFocus(target, /*focus=*/true);
  auto canvas = target.Parent() ? target.Parent()->GetAbove<Canvas>() : nullptr;
  if (!canvas) return LogUtils::Error("FocusUI Error Canvas Null:{}", target.name);
  if (!myFocusMask) myFocusMask = myFocusPrefab->Copy(canvas->node);
  myFocusMask->SetParent(canvas->node, /*keepWorld=*/false);
  myFocusMask->SetLocalPosition({});
  myFocusMask->SetLocalRotation(Quaternion::Identity());
  myFocusMask->SetAsLastSibling();
  myFocusMask->SetActive(true);
  target.GetOrAdd<Canvas>()->order = canvas->order + 1;  // over the mask
  Run(myBlink, Blink());
}

void GlobalUIManager::UnfocusUI(Node& target) {
  SetUIFocus(target, /*focus=*/false);
  auto canvas = target.Parent() ? target.Parent()->GetAbove<Canvas>() : nullptr;
  if (auto own = target.Get<Canvas>(); own && canvas) own->order = canvas->order;  // no longer above its surroundings
  if (myFocusMask) myFocusMask->SetActive(false);
  myBlink.Stop();
}

Routine GlobalUIManager::Blink() {
  float added = 0, direction = 1;
  for (;;) {
    if (added > myBlinkAddMax) direction = -1;
    if (added < 0) direction = 1;
    added += FrameTime::delta * myBlinkSpeed * direction;
    for (auto& material : {myFocusImageMat, myFocusFontMat}) material->SetColor("_AddColor", {added, added, added, 0});
    co_await NextFrame();
  }
}
