#pragma once
// Small components that scenes put on cameras.

#include "engine/camera.h"
#include "engine/draw/material.h"

class Label;

// Widens the view on screens that are narrower than the one it was made for.
class FitScreenFOV : public Component {
 public:
  void ApplyFitScreenFOV();  // does something only when the screen's size has changed
  void Created() override;
  void Enabled() override;
  COMPONENT(FitScreenFOV, Component, myBaseRatio, myBaseFOV, myFitLongNarrow)

 private:
  float myBaseRatio = 1.7778f, myBaseFOV = 5;
  bool myFitLongNarrow = false;  // also narrows the view on wider screens
  Weak<Camera> myCamera;
  int32_t myPreWidth = 0, myPreHeight = 0;
};

// Puts its node between two places, by the shape of the screen.
class FitScreenSize : public Component {
 public:
  void ApplyFitScreenSize();
  void Created() override;
  COMPONENT(FitScreenSize, Component, myMinRatio, myMaxRatio, myMinRatioCameraPos, myMaxRatioCameraPos)

 private:
  float myMinRatio = 1.3333f, myMaxRatio = 1.7778f;
  Vector3 myMinRatioCameraPos{-0.032f, 1.36f, 3.65f}, myMaxRatioCameraPos{-0.032f, 1.07f, 2.569f};
};

// Lets the main camera drift.
class SmartCamera : public Component {
 public:
  void Enabled() override;
  void EachFrame() override;
  COMPONENT(SmartCamera, Component)

 private:
  Vector3 dir;
};

// Draws a material over the texture that the camera beside it has drawn.
class DrawQua : public Component {
 public:
  void Created() override;
  COMPONENT(DrawQua, Component, myMat)

 private:
  void Draw();
  Ref<Material> myMat;
};

// Reads back a smaller copy of its camera's picture, 30 times a second.
class ScreenCapture : public Component {
 public:
  static constexpr auto FILE_FORMAT = "{0}_Frame.jpg";
  Bitmap myFrameBuffer;
  // `scale`: the copy is so many times smaller; nothing happens for one below 1.
  void Init(int32_t scale, bool readback, bool encode, bool save);
  std::string NextImgFilePath();
  void Created() override;
  COMPONENT(ScreenCapture, Component)

 private:
  void OnRenderImage();
  float myFrameInterval = 1 / 30.f, frameTimer = 0;
  int32_t myWidth = 0, myHeight = 0, framesCount = 0;
  bool myReadback = false, myEncode = false, mySave = false;
  std::string cashDir;
};

// The developers' panel that adds a capture to its camera, and takes it away.
class ScreenCaptureControl : public Component {
 public:
  void Created() override;
  void EachFrame() override;
  void Destroyed() override;
  COMPONENT(ScreenCaptureControl, Component, myScale, myEncode, myFileIO, myReadback, myCopyEnabled, myDummyWork)

 private:
  int32_t myScale = 1, myDummyWork = 0;
  bool myEncode = false, myFileIO = false, myReadback = true, myCopyEnabled = true;
  Weak<Node> myPanel;
  Weak<Label> myState;
};
