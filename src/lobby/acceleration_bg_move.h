#pragma once
#include "core/containers.h"
#include "engine/node.h"

// A background that follows the device's tilt; the pointer's place on the screen stands for it.
class AccelerationBgMove : public Component {
 public:
  static constexpr const char* GMPARAM = "accbgmove";  // the console's word for its speed
  void Started() override;
  void EachFrame() override;
  void Destroyed() override;
  void OnGMParam(const Text& param);
  COMPONENT(AccelerationBgMove, Component, mySpeed, myRange)

 private:
  float mySpeed = 1;             // the part of the way that it goes in a second
  Vector2 myRange{0.5f, 0.25f};  // how far it moves to each side
  Vector3 myMiddle;
};
