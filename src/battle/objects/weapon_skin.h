#pragma once
#include "core/containers.h"
#include "engine/node.h"

class Animator;
class Renderer;

// One look of a weapon.
struct WeaponSkin {
  List<Weak<Node>> mySkinObjs;  // switched on for it
  List<Weak<Renderer>> myRenderers;
  Weak<Animator> myAnimator;
  Weak<Node> mySkinChangeEffect;  // a template, shown on the owner
  DESCRIBE(WeaponSkin, mySkinObjs, myRenderers, myAnimator, mySkinChangeEffect)
};
