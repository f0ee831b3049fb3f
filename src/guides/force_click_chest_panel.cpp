#include "engine/camera.h"
#include "engine/layers.h"
#include "engine/renderer.h"
#include "shop/screens/lobby_chests.h"
#include "ui/controls/press_buttons.h"

// A window over which the lobby's chest is drawn once more, by a camera of its own; its one button opens the chest.
class ForceClickChestPanel : public Component {
 public:
  void Created() override { myChestBtn->OnClick.Add(this, &ForceClickChestPanel::HandleOnClick); }
  void Enabled() override;
  void LateFrame() override;
  void Disabled() override;
  COMPONENT(ForceClickChestPanel, Component, myChestBtn, myEffectPrefab)

 private:
  void HandleOnClick();
  Weak<Button> myChestBtn;
  Weak<Node> myEffectPrefab, myEffect;
  Weak<Camera> myTopCamera;
  List<Weak<Renderer>> myRenderers;
};
REGISTER_COMPONENT(ForceClickChestPanel)

void ForceClickChestPanel::Enabled() {
  constexpr const char* kLayer = "top";  // the only layer that the new camera draws
  Node& chest = *PlayerChestModel::Instance()->node;
  myEffect = myEffectPrefab->Copy(&chest);
  for (auto* renderer : chest.GetAll<Renderer>(/*includeInactive=*/true)) {
    myRenderers.push_back(renderer);
    renderer->node->layer = Layers::NumberOf(kLayer);
  }
  myTopCamera = (new Node("TopCamera", Camera::Main()->node))->Add<Camera>();
  static_cast<CameraLens&>(*myTopCamera) = *Camera::Main();  // the same view
  myTopCamera->layers = {kLayer};
  myTopCamera->depth = 1000;  // It draws after all other cameras.
  myTopCamera->clear = ClearFlags::Depth;
}

// The button of this window follows the chest on the screen.
void ForceClickChestPanel::LateFrame() {
  if (auto chest = PlayerChestModel::Instance(); chest && Camera::Main())
    myChestBtn->node->SetPosition(UIUtils::WorldToUIPos(chest->myOpenBtn->node->Position()));
}

void ForceClickChestPanel::HandleOnClick() {
  PlayerChestModel::Instance()->myOpenBtn->FireClick();
  WindowManager::Instance()->DestroyWindow(*node);
}

void ForceClickChestPanel::Disabled() {
  if (myTopCamera) myTopCamera->node->Destroy();
  if (myEffect) myEffect->Destroy();
  for (auto& renderer : myRenderers)
    if (renderer) renderer->node->layer = Layers::kTransparent;  // where the chest was before the panel raised it
  myRenderers.clear();
}
