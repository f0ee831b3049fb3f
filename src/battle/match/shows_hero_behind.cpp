// Put on a thing as high as a hero. While it hides the player's own one, it is drawn half transparent. A spectator has
// none, and sees it as it is.

#include "battle/control/me_manager.h"
#include "battle/objects/my_character.h"
#include "engine/camera.h"
#include "engine/renderer.h"
#include "presentation/shader_effect.h"

class ShowsHeroBehind : public Component {
 public:
  void EachFrame() override;
  COMPONENT(ShowsHeroBehind, Component, myHalfWidth, myDepth)

 private:
  bool HidesHero() const;
  float myHalfWidth = 1.4f, myDepth = 2.6f;  // of the place behind it in which it hides a hero, in world units
  std::vector<Ref<FadeObject>> myFades;      // of its bodies, while it is half transparent
};
REGISTER_COMPONENT(ShowsHeroBehind)

bool ShowsHeroBehind::HidesHero() const {
  auto hero = MeManager::MainCharacter();
  if (!hero || !Camera::Main()) return false;
  Vector3 behind = Camera::Main()->node->Forward();
  behind.y = 0;
  behind = behind.Normalized();
  Vector3 toHero = hero->node->Position() - node->Position();
  constexpr float kInTheAir = 3;  // Whoever is higher, as on an airship, is seen above it.
  if (toHero.y > kInTheAir) return false;
  toHero.y = 0;
  float distance = Vector3::Dot(toHero, behind);
  float aside = (toHero - behind * distance).Length();
  return distance > 0 && distance < myDepth && aside < myHalfWidth;
}

void ShowsHeroBehind::EachFrame() {
  bool hides = HidesHero();
  if (hides == !myFades.empty()) {
    for (auto& fade : myFades) fade->StayOnTop();  // The flash of a blow would cover the fade.
    return;
  }
  for (auto& fade : myFades) ShaderEffect::Destroy(fade);
  myFades.clear();
  if (!hides) return;
  for (auto* body : node->GetAll<ModelRenderer>()) myFades.push_back(FadeObject::Create(body));
  for (auto& fade : myFades) fade->SetColor({1, 1, 1, 1});
}
