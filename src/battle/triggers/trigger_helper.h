#pragma once
// Where an effect goes. A place is a bone's name or one of these words:
//
//   "center", "top"      half-way up a character, and above it
//   "source", "weapon"   who uses the skill, and what the character holds
//   "skill", "target"    where the skill stands, and where it aims
//   "assistant/BONE"     on the skill's assistant
//   "param", "paramPos"  the run's parameters "pos", "rot" and "scale"; "pos" alone

#include <string_view>

#include "core/containers.h"
#include "core/ref.h"
#include "model/track.h"

class BaseTrigger;
class Node;

struct TriggerHelper {
  static Weak<Node> GetTriggerSource(const BaseTrigger& trigger);
  static Node* GetTransform(Node& charObj, std::string_view boneName);  // the object's own node if it has no such bone
  // The object on which a place lies.
  static Weak<Node> GetParentObj(const BaseTrigger& trigger, bool attachToSource, std::string_view boneName);
  // The place in the world; what it doesn't tell stays as in `pose`.
  static Pose GetTransform(const BaseTrigger& trigger, Weak<Node> parentObj, std::string_view boneName, Pose pose = {});
  // The factor on the trigger's times; 1 unless a TimeScaleTrigger stands beside it.
  static float GetTimeScale(const BaseTrigger& trigger);

  using Nodes = List<Weak<Node>>;
  static Nodes& SortByDist(Weak<Node> go, Nodes& list);  // sorts `list` by distance from `go`, the nearest first
  // Orders the nodes so that each is the nearest to the one before; empties `list`.
  static Nodes SortOneByOne(Weak<Node> go, Nodes& list);
};
