#pragma once
// Lets a chain of bones swing behind the motion of its model: ears, tails, leaves.
//
//   {"name": "Ear", "position": [0.2, 1, 0], "SpringBone": {"tip": [0, 0.3, 0]}}

#include "engine/node.h"

class SpringBone : public Component {
 public:
  Weak<Node> root;          // the first bone; the next one is its first child, and so on. Empty: the own node
  Vector3 tip{0, 0.3f, 0};  // where the last bone ends, in that bone's space
  float stiffness = 120;    // how hard each bone is pulled back into its pose
  float damping = 9;        // how soon it stops swinging
  float maxAngle = 50;      // degrees from its pose

  static constexpr LateStep kLateStep = LateStep::Bones;
  void Enabled() override;
  void Disabled() override;
  void LateFrame() override;
  COMPONENT(SpringBone, Component, tip, stiffness, damping, maxAngle, Optional, root)

 private:
  struct SwingingBone {
    Weak<Node> bone;
    Vector3 end;       // of the bone, in its own space
    Quaternion pose;   // its local rotation without the swing
    Quaternion swung;  // the local rotation that the last frame gave it
    Vector3 position;  // where its end swings, in the world
    Vector3 velocity;
  };
  std::vector<SwingingBone> myBones;
};
