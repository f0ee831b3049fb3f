#pragma once
#include "core/containers.h"
#include "core/event.h"
#include "engine/node.h"

class WidgetSound;

// Pieces that burst out of a source and fly to a target, as coins do to the purse:
//
//   myEffect->OnArrived.Add(this, &Panel::CountUp);
//   myEffect->Play(12, myChest.get(), *myPurse);
class AttractEffect : public Component {
 public:
  MulAction<> OnArrived;  // A piece has reached the target.
  MulAction<> OnEnd;      // The last piece has reached it, or the effect was stopped before.

  // Without a source the pieces come from the effect's own place. A `count` of 0 raises neither event.
  void Play(int count, Node* sourceObj, Node& targetObj);
  void Play(int count, Vector3 sourcePos, Node& targetObj);
  void Stop();
  int myRemainCount() const { return myRemain; }  // still flying

  void Created() override;
  void Started() override;
  void Disabled() override;
  COMPONENT(AttractEffect, Component, myObj, myDelay, mySpeed, myDec, myAccDelay, myAcc, myMaxSpd, myFollowTarget,
            myMaxCount, myInitDelay, myZAxisEnable, myMinDefDist, myMaxDefDist, myPlayerBezier, Optional, mySound,
            myReachSound)

 private:
  Routine DoPlayOne(Node& obj, float startDelay);
  Routine DoPlayBezierOne(Node& obj, float startDelay);
  Vector3 RandomDirection() const;
  float GetBurstDistance() const;
  Vector3 myTargetPos() const { return myFollowTarget && myTargetObj ? myTargetObj->Position() : _myTargetPos; }
  void Arrive(Node& obj);

  List<Weak<Node>> myObj;              // the pieces; more are copied from the first
  float myDelay = 0, myInitDelay = 0;  // seconds before the first piece starts, and between two pieces
  // Away from the source a piece drifts with mySpeed, in world units a second, of which it loses myDec each second.
  float mySpeed = 0, myDec = 0;
  // After myAccDelay seconds it is drawn to the target. That speed grows by myAcc each second, up to myMaxSpd.
  float myAccDelay = 0, myAcc = 0, myMaxSpd = 0;
  bool myPlayerBezier = false;  // Instead, the pieces fly along a curve, at mySpeed.
  bool myFollowTarget = false;  // to where the target is by then, and not to where it was at the start
  int32_t myMaxCount = 100;     // no limit below 1
  bool myZAxisEnable = true;
  float myMinDefDist = 0, myMaxDefDist = 0;  // how far from the source the pieces burst, in world units
  Weak<WidgetSound> mySound, myReachSound;

  int myRemain = 0;  // pieces that haven't arrived yet
  int myCount = 0;   // pieces that the template shows
  Vector3 myPosition, mySourcePos, _myTargetPos;
  Weak<Node> myTargetObj;
  bool myPlay = false;
};
