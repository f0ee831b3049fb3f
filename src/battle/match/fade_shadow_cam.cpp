// The sun's shadows fade as the camera of the match rises. Each scene sets the height.

#include "battle/match/follow_camera.h"
#include "presentation/lighting.h"
#include "presentation/quality_adjust.h"

class FadeShadowCam : public Component {
 public:
  void Started() override;
  void LateFrame() override;
  COMPONENT(FadeShadowCam, Component, myMaxDis, myFadeDis)

 private:
  float myMaxDis = 10;     // the camera's height above the ground at which the shadows begin to fade
  float myFadeDis = 0.5f;  // From there on the shadows fade to nothing within this height.
  float myOriShadowStrength = 1;
  Weak<Camera> myMainCamera;
};
REGISTER_COMPONENT(FadeShadowCam)

static Weak<Light> MainLight() {
  return LightWeightRoot::Instance() ? LightWeightRoot::Instance()->myMainLight : nullptr;
}

void FadeShadowCam::Started() {
  if (auto sun = MainLight()) myOriShadowStrength = sun->shadowStrength;
  if (auto follow = FollowCameraController::Instance()) myMainCamera = follow->Camera();
  if (!myMainCamera) LogUtils::Error("没有主相机!!!");  // "There is no main camera."
}

void FadeShadowCam::LateFrame() {
  auto sun = MainLight();
  auto game = MeManager::MainGame();
  if (!sun || !myMainCamera || !game) return;
  float above = myMainCamera->node->Position().y - game->Info()->GroundHeight - myMaxDis;
  float faded = above <= 0 ? 0 : std::min(above / myFadeDis, 1.f);
  sun->shadowStrength = (1 - faded) * myOriShadowStrength;
  // Shadows too faint to be seen aren't drawn at all. They come back only if the player's settings want them.
  if (faded >= 0.99f)
    sun->shadows = false;
  else if (auto quality = QualityAdjust::Instance(); quality && quality->Shadow())
    sun->shadows = true;
}
