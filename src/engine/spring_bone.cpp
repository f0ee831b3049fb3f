#include "engine/spring_bone.h"

#include "engine/frame_time.h"
#include "engine/register_component.h"

REGISTER_COMPONENT(SpringBone)

void SpringBone::Enabled() {
  // The first child of each bone is the next one.
  for (Node* bone = root ? root.get() : node; bone;) {
    Node* next = bone->Children().empty() ? nullptr : bone->Children().front();
    Vector3 end = next ? next->LocalPosition() : tip;  // where the bone ends, in its own space
    myBones.push_back({.bone = bone,
                       .end = end,
                       .pose = bone->LocalRotation(),
                       .swung = bone->LocalRotation(),
                       .position = bone->ToWorld(end)});
    bone = next;
  }
}

void SpringBone::Disabled() {
  for (auto& swinging : std::exchange(myBones, {})) {
    // When somebody else has turned the bone since, it stays as it is.
    bool isAsLeft = swinging.bone && swinging.bone->LocalRotation() == swinging.swung;
    if (isAsLeft) swinging.bone->SetLocalRotation(swinging.pose);
  }
}

void SpringBone::LateFrame() {
  constexpr float kLongestStep = 1 / 60.f;  // seconds; the spring would tremble with longer ones
  constexpr float kLongestFrame = 0.1f;     // Of a longer frame the rest doesn't count.
  float seconds = std::min(FrameTime::delta, kLongestFrame);
  float steps = std::ceil(seconds / kLongestStep);
  for (auto& [bone, end, pose, swung, position, velocity] : myBones) {
    if (!bone) return;  // The next ones lay below it, and are gone, too.
    bool wasAnimated = bone->LocalRotation() != swung;
    if (wasAnimated) pose = bone->LocalRotation();
    bone->SetLocalRotation(pose);

    // A spring pulls the end of the bone to where it would be in the pose.
    Vector3 start = bone->Position(), restPosition = bone->ToWorld(end);
    for (float i = 0; i < steps; ++i) {
      float stepSeconds = seconds / steps;
      velocity += ((restPosition - position) * stiffness - velocity * damping) * stepSeconds;
      position += velocity * stepSeconds;
    }

    // The bone turns towards the place that its end has swung to, but no farther than `maxAngle`. As its length stays
    // the same, the end lies elsewhere after that.
    Quaternion swing = Quaternion::FromToRotation(restPosition - start, position - start);
    float angle = Vector3::Angle(restPosition - start, position - start);
    if (angle > maxAngle) swing = Quaternion::Slerp(Quaternion::Identity(), swing, maxAngle / angle);
    bone->SetRotation(swing * bone->Rotation());
    swung = bone->LocalRotation();
    position = bone->ToWorld(end);
  }
}
