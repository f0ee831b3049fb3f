#pragma once
// A texture that moves, and so shows a progress or a stream.

#include "engine/renderer.h"

// Moves the texture of a mesh, as a progress from 0 to 1 or without end.
class UVAnimation : public Component {
 public:
  Vector2 mySpeed{1, 1};  // a second
  Vector2 myOffset;       // 0..1
  void Reset();           // from the beginning
  void Stop();            // at the end
  void EachFrame() override;
  COMPONENT(UVAnimation, Component, mySpeed, myOffset, myRenderer, myLoop, myRunInvisible, myRangeX, myRangeY)

 private:
  void Apply();
  Weak<MeshRenderer> myRenderer;
  bool myLoop = false;
  bool myRunInvisible = false;             // goes on while no camera sees it
  Vector2 myRangeX{0, 1}, myRangeY{0, 1};  // how far the texture is moved at 0 and at 1
  bool myRunning = true;
};
