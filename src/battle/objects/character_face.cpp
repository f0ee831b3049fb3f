#include "battle/objects/character_face.h"

#include "core/random_utils.h"
#include "engine/register_component.h"
#include "engine/renderer.h"
#include "startup/assets_by_path.h"

REGISTER_COMPONENT(FaceAgent)

// The face is a texture of one of the model's materials. Which name that texture has there depends on the shader.
void FaceAgent::Created() {
  static constexpr const char* facePropertyNameList[] = {"_AlbedoMap", "_MainTex"};
  if (!myRenderer || !myRenderer->materials.HasIndex(myFaceMaterialIndex)) return;
  myChangeFaceSupport = true;
  auto& material = *myRenderer->materials[myFaceMaterialIndex];
  auto* found = std::ranges::find_if(facePropertyNameList, [&](auto* name) { return material.HasProperty(name); });
  if (found != std::end(facePropertyNameList)) facePropertyName = *found;
  myFaceDic[NormalFace] = material.GetTexture(facePropertyName);
  myNeedBlink = LoadFaceTexture(BlinkFace);
}

void FaceAgent::Enabled() { StartBlink(); }

void FaceAgent::Disabled() {
  StopBlink();
  ChangeFace(NormalFace);  // That begins no new blinking, as nothing runs on a hidden node.
}

bool FaceAgent::LoadFaceTexture(const Text& faceName) {
  if (faceName == NormalFace || myFaceDic.contains(faceName)) return true;
  const Face* face = nullptr;
  for (auto& listed : myFaces)
    if (listed.myFaceName == faceName) face = &listed;
  if (!face) return false;
  auto texture = ResourcesManager::Instance().LoadBuiltIn<Texture>("Bundles/Image/Face/" + face->myFaceTexturePath);
  if (texture) myFaceDic[faceName] = texture;
  return bool(texture);
}

void FaceAgent::ChangeFace(const Text& faceName) {
  if (!myChangeFaceSupport || !myRenderer || !LoadFaceTexture(faceName)) return;
  if (faceName != NormalFace && faceName != BlinkFace) StopBlink();  // Only the normal face blinks.
  myRenderer->OwnMaterials()[myFaceMaterialIndex]->SetTexture(facePropertyName, myFaceDic.at(faceName));
  myCurrentFace = faceName;
  StartBlink();  // does nothing for other faces than the normal one
}

void FaceAgent::StartBlink() {
  if (myNeedBlink && myCurrentFace == NormalFace && !myBlinkCocoutine.IsRunning()) Run(myBlinkCocoutine, Blink());
}

void FaceAgent::StopBlink() { myBlinkCocoutine.Stop(); }

// Closes the eyes for a moment every few seconds, until StopBlink.
Routine FaceAgent::Blink() {
  for (;;) {
    co_await Seconds(RandomUtils::Range(4.f, 6.f));
    ChangeFace(BlinkFace);
    co_await Seconds(RandomUtils::Range(0.1f, 0.2f));
    ChangeFace(NormalFace);  // That starts no second Blink, as this one still runs.
  }
}
