#pragma once
// Effects that play when something is shown or clicked, without code of their own.

#include "core/containers.h"
#include "engine/node.h"
#include "engine/ui/pointer.h"

class Animator;
class UGUITweener;

// Plays all tweens of its node from their beginning whenever it is shown.
class PlayWhenEnable : public Component {
 public:
  void Enabled() override;
  COMPONENT(PlayWhenEnable, Component)
};

// Folds and unfolds a panel at a click. Its tween leads from the folded to the unfolded look.
class ExpandUI : public Component {
 public:
  void Created() override;
  void Enabled() override;
  void ClickAreaClickHandler(Node& go);
  COMPONENT(ExpandUI, Component, myExpandTween, myClickArea, myDefaultExpand, myPlayWhenStart, myPlayDelay)

 private:
  Routine Begin();
  Weak<UGUITweener> myExpandTween;
  Weak<Node> myClickArea;
  bool myDefaultExpand = false;
  bool myPlayWhenStart = false;  // begins the other way and moves there
  float myPlayDelay = 0;
  bool myExpand = false;
  bool myReady = false;  // it has moved there, and hears clicks
};

// Shows an effect where its node is clicked, in place of the last one.
class ClickEffect : public Component, public IClickHandler {
 public:
  void OnPointerClick(PointerEvent& event) override;
  COMPONENT(ClickEffect, Component, myEffectPrefab, myOffset, myScale)

 private:
  Weak<Node> myEffectPrefab, myEffect;
  Vector3 myOffset, myScale{1, 1, 1};
};

// Plays a state of each layer when it is shown, beginning with that very frame.
class UIAppearAnimation : public Component {
 public:
  void Enabled() override;
  COMPONENT(UIAppearAnimation, Component, myAnimator, myAppearAnims)

 private:
  Weak<Animator> myAnimator;
  List<Text> myAppearAnims;  // by layer
};
class ForcePlayFirstFrame : public Component {
 public:
  void Enabled() override;
  COMPONENT(ForcePlayFirstFrame, Component, myAnimator)

 private:
  Weak<Animator> myAnimator;
};

// Shows the first of a row of things.
class ParticleProgress : public Component {
 public:
  void SetProgress(int progress);
  COMPONENT(ParticleProgress, Component, myProgress)

 private:
  List<Weak<Node>> myProgress;
};
