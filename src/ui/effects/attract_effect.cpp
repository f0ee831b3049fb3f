#include "ui/effects/attract_effect.h"

#include "core/random_utils.h"
#include "engine/frame_time.h"
#include "ui/effects/widget_sound.h"

REGISTER_COMPONENT(WidgetSound)
REGISTER_COMPONENT(AttractEffect)

void AttractEffect::Started() { myPosition = node->Position(); }
void AttractEffect::Disabled() { Stop(); }

// With a myMaxCount below 1 any number of pieces can fly. Only templates that hide one of theirs may ask for that; all
// others then get the usual limit.
void AttractEffect::Created() {
  auto firstHidden = std::find_if(myObj.begin(), myObj.end(), [](auto& piece) { return !piece->IsActiveSelf(); });
  myCount = static_cast<int>(firstHidden - myObj.begin());
  if (firstHidden == myObj.end() && myMaxCount < 1) myMaxCount = 100;
}

void AttractEffect::Play(int count, Node* sourceObj, Node& targetObj) {
  Play(count, sourceObj ? sourceObj->Position() : myPosition, targetObj);
}

void AttractEffect::Play(int count, Vector3 sourcePos, Node& targetObj) {
  if (myPlay) Stop();
  myPlay = true;
  if (mySound) mySound->Play();
  StopRoutines();
  node->SetActive(true);
  mySourcePos = sourcePos;
  myTargetObj = &targetObj;
  _myTargetPos = targetObj.Position();
  myRemain = myMaxCount > 0 ? std::min(myMaxCount, count) : count;
  while (myObj.Count() < myRemain) {
    myObj.push_back(myObj[0]->Copy(myObj[0]->Parent()));
    myObj.back()->SetActive(false);
  }
  // The template may show more pieces than fly this time.
  for (int i = myRemain; i < myCount; ++i) myObj[static_cast<size_t>(i)]->SetActive(false);
  for (int i = 0, pieces = myRemain; i < pieces; ++i) {
    Node& piece = *myObj[static_cast<size_t>(i)];
    float startDelay = myDelay + static_cast<float>(i) * myInitDelay;
    Run(myPlayerBezier ? DoPlayBezierOne(piece, startDelay) : DoPlayOne(piece, startDelay));
  }
}

// Any direction in space, or without myZAxisEnable any in the plane of the screen.
Vector3 AttractEffect::RandomDirection() const {
  auto any = [] { return RandomUtils::Range(0.f, 360.f); };
  float x = myZAxisEnable ? any() : 0, y = myZAxisEnable ? any() : 0;
  return Quaternion::Euler(x, y, any()) * Vector3{0, 1, 0};
}

float AttractEffect::GetBurstDistance() const {
  return myMaxDefDist > 0 ? RandomUtils::Range(myMinDefDist, myMaxDefDist) : 0;
}

// Drifts away from the source, slower and slower, then is drawn to the target, faster and faster.
Routine AttractEffect::DoPlayOne(Node& obj, float startDelay) {
  if (startDelay > 0) co_await Seconds(startDelay);
  obj.SetActive(true);
  Vector3 direction = RandomDirection();
  Vector3 position = mySourcePos + direction * GetBurstDistance();
  obj.SetPosition(mySourcePos);       // There it is seen for one frame.
  float drift = mySpeed, homing = 0;  // its speeds away from the source and towards the target, in world units a second
  float wait = myAccDelay;            // seconds until it is drawn to the target
  for (bool arrived = false; !arrived;) {
    co_await NextFrame();
    float dt = FrameTime::delta;
    position += direction * (drift * dt);
    drift = std::max(drift - myDec * dt, 0.f);
    if (wait > 0) {
      wait -= dt;
    } else {
      Vector3 left = myTargetPos() - position;
      arrived = left.Length() <= homing * dt;
      position = arrived ? myTargetPos() : position + left * (homing * dt / left.Length());
      homing = std::min(homing + myAcc * dt, myMaxSpd);
    }
    obj.SetPosition(position);
  }
  co_await NextFrame();  // One frame shows the piece at the target.
  Arrive(obj);
}

// A point on the curve from p0 to p2 that p1 draws towards itself. `t` goes from 0 (p0) to 1 (p2).
static Vector3 GetPoint(Vector3 p0, Vector3 p1, Vector3 p2, float t) {
  t = std::clamp(t, 0.f, 1.f);
  return p0 * ((1 - t) * (1 - t)) + p1 * (2 * t * (1 - t)) + p2 * (t * t);
}

// Flies to the target on a curve, which first leads away from the source in a random direction.
Routine AttractEffect::DoPlayBezierOne(Node& obj, float startDelay) {
  obj.SetActive(false);  // until its turn; the template may show it
  obj.SetPosition(mySourcePos);
  co_await NextFrame();
  if (startDelay > 0) co_await Seconds(startDelay);
  // The curve is drawn towards `middle`, but doesn't reach it.
  Vector3 middle = mySourcePos + RandomDirection() * GetBurstDistance();
  obj.SetActive(true);
  float duration = (myTargetPos() - middle).Length() / mySpeed;  // mySpeed is meant for this distance.
  co_await NextFrame();
  for (float elapsed = FrameTime::delta; elapsed <= duration; elapsed += FrameTime::delta) {
    obj.SetPosition(GetPoint(mySourcePos, middle, myTargetPos(), elapsed / duration));
    co_await NextFrame();
  }
  co_await NextFrame();  // The piece rests for a frame before it vanishes.
  Arrive(obj);
}

void AttractEffect::Arrive(Node& obj) {
  obj.SetActive(false);
  --myRemain;
  bool last = myRemain == 0;
  if (last) myPlay = false;
  if (myReachSound) myReachSound->Play();
  OnArrived();  // A listener may stop the effect or play it anew, so `last` was found out before.
  if (last) OnEnd();
}

// The pieces that still fly vanish. If there are any, this is the end that OnEnd tells.
void AttractEffect::Stop() {
  myPlay = false;
  StopRoutines();
  // If the node was shown, this calls Disabled, and so this function again. That call tells OnEnd and leaves no piece.
  node->SetActive(false);
  bool flying = std::exchange(myRemain, 0) > 0;
  for (auto& piece : myObj)
    if (piece) piece->SetActive(false);
  if (flying) OnEnd();
}
