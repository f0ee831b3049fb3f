// Lets the clouds of a fog drift, by the value `_Drift` of all meshes on and below its node (Bundles/Shaders/Fog).

#include "engine/camera.h"
#include "engine/register_component.h"
#include "engine/renderer.h"

class CloudDrift : public Component {
 public:
  void EachFrame() override;
  COMPONENT(CloudDrift, Component)

 private:
  float myDrift = 0;        // 0 to 1, where all is as at 0 again
  Vector3 myLastCameraPos;  // in the last frame
};
REGISTER_COMPONENT(CloudDrift)

// The clouds rest while the camera stands still. Without a graphics card only what has changed is then drawn anew, and
// drifting clouds would change half of the picture in each frame.
void CloudDrift::EachFrame() {
  constexpr float kRound = 24;  // seconds in which the value goes from 0 to 1
  auto camera = Camera::Main();
  if (!camera || camera->node->Position() == myLastCameraPos) return;
  myLastCameraPos = camera->node->Position();
  myDrift = std::fmod(myDrift + FrameTime::delta / kRound, 1.f);
  for (auto* renderer : node->GetAll<MeshRenderer>()) renderer->shaderValues.SetFloat("_Drift", myDrift);
}
