// Put on a thing as high as a hero. It is drawn half transparent while it hides the player's own hero, or whomever the
// camera follows: that is another one for a spectator, in a replay, and while the player waits for his return.

#include "battle/control/me_manager.h"
#include "battle/match/follow_camera.h"
#include "battle/objects/my_character.h"
#include "engine/renderer.h"
#include "presentation/shader_effect.h"

class ShowsHeroBehind : public Component {
 public:
  void EachFrame() override;
  COMPONENT(ShowsHeroBehind, Component, myHalfWidth, myDepth)

 private:
  bool HidesHero() const;
  bool Hides(const Node& hero) const;
  float myHalfWidth = 1.4f, myDepth = 2.6f;  // of the place behind it in which it hides a hero, in world units
  std::vector<Ref<FadeObject>> myFades;      // of its bodies, while it is half transparent
};
REGISTER_COMPONENT(ShowsHeroBehind)

bool ShowsHeroBehind::HidesHero() const {
  auto camera = FollowCameraController::Instance();
  if (!camera) return false;
  auto followed = camera->FollowObj();
  if (followed && Hides(*followed)) return true;
  auto own = MeManager::MainCharacter();  // The camera may follow the point that he aims at.
  return own && Hides(*own->node);
}

bool ShowsHeroBehind::Hides(const Node& hero) const {
  // At the edges of a map the camera looks at things from one side.
  Vector3 behind = node->Position() - FollowCameraController::Instance()->node->Position();
  behind.y = 0;
  behind = behind.Normalized();
  Vector3 toHero = hero.Position() - node->Position();
  constexpr float kInTheAir = 3;  // Whoever is higher, as on an airship, is seen above it.
  if (toHero.y > kInTheAir) return false;
  toHero.y = 0;
  float distance = Vector3::Dot(toHero, behind);
  float aside = (toHero - behind * distance).Length();
  // Once it has faded, the place is a bit larger. Else it would flicker while a hero runs along the edge of that place.
  float margin = myFades.empty() ? 0 : 0.3f;
  return distance > 0 && distance < myDepth + margin && aside < myHalfWidth + margin;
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
