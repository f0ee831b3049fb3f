// Lies over a scene, and tells which character a tap is on.

#include "battle/objects/my_character.h"
#include "engine/camera.h"
#include "engine/physics.h"
#include "net/my_event_manager.h"

class SceneInputPanel : public Component, public IClickHandler {
 public:
  void OnPointerClick(PointerEvent& event) override;
  COMPONENT(SceneInputPanel, Component)
};

REGISTER_COMPONENT(SceneInputPanel)

void SceneInputPanel::OnPointerClick(PointerEvent& event) {
  constexpr float kReach = 1000;  // units of the world
  auto hit = Physics::Raycast(Camera::Main()->View().ScreenRay(event.position), kReach, Layers::Mask({"Character"}));
  if (auto character = hit ? hit->collider->node->Get<MyCharacter>() : nullptr)
    MyEventManager::OnClickCharacter(character.get());
}
