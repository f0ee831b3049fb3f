#pragma once
// Painted faces that change and blink.

#include "engine/node.h"

class MeshRenderer;
class Texture;

struct Face {
  Text myFaceName, myFaceTexturePath;  // below Bundles/Image/Face
  DESCRIBE(Face, myFaceName, myFaceTexturePath)
};

// Swaps the texture of the face, and blinks. It is for bodies with a painted face, as the training dummy's; the heroes'
// eyes and mouths are bodies of their own, which their animations move and let blink (art/models/poses.py).
class FaceAgent : public Component {
 public:
  static constexpr const char *NormalFace = "normal", *BlinkFace = "blink";
  Text myCurrentFace = NormalFace;
  void ChangeFace(const Text& faceName);       // nothing happens if the character lacks that face
  bool LoadFaceTexture(const Text& faceName);  // false if the character lacks it
  void StartBlink();
  void StopBlink();
  void Created() override;
  void Enabled() override;
  void Disabled() override;
  COMPONENT(FaceAgent, Component, myRenderer, myFaceMaterialIndex, myFaces)

 private:
  Routine Blink();
  Weak<MeshRenderer> myRenderer;
  int32_t myFaceMaterialIndex = 1;
  List<Face> myFaces;
  bool myChangeFaceSupport = false, myNeedBlink = false;
  Text facePropertyName = "_AlbedoMap";
  Map<Text, Ref<Texture>> myFaceDic;
  RoutineSlot myBlinkCocoutine;
};
