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
  bool myPlayWhenStart = false;  // begins in the other state and moves to the default one
  float myPlayDelay = 0;         // seconds before that movement
  bool myExpand = false;
  bool myReady = false;  // The movement at the beginning has started, so clicks count.
};

// Shows an effect where its node is clicked. The effect of the click before ends.
class ClickEffect : public Component, public IClickHandler {
 public:
  void OnPointerClick(PointerEvent& event) override;
  COMPONENT(ClickEffect, Component, myEffectPrefab, myOffset, myScale)

 private:
  Weak<Node> myEffectPrefab, myEffect;
  Vector3 myOffset, myScale{1, 1, 1};
};

// Plays a state on each layer of an animator when its node is shown. The node's first picture shows the beginning of
// these states.
class UIAppearAnimation : public Component {
 public:
  void Enabled() override;
  COMPONENT(UIAppearAnimation, Component, myAnimator, myAppearAnims)

 private:
  Weak<Animator> myAnimator;
  List<Text> myAppearAnims;  // by layer
};
// Only sees to that first picture, for an animator that plays by itself.
class ForcePlayFirstFrame : public Component {
 public:
  void Enabled() override;
  COMPONENT(ForcePlayFirstFrame, Component, myAnimator)

 private:
  Weak<Animator> myAnimator;
};

// Shows a progress: the first `progress` nodes of a row are visible.
class ParticleProgress : public Component {
 public:
  void SetProgress(int progress);
  COMPONENT(ParticleProgress, Component, myProgress)

 private:
  List<Weak<Node>> myProgress;
};
