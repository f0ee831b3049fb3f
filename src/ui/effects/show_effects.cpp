#include "ui/effects/show_effects.h"

#include "engine/animator.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/effects/ugui_tweener.h"

REGISTER_COMPONENT(PlayWhenEnable)
REGISTER_COMPONENT(ExpandUI)
REGISTER_COMPONENT(ClickEffect)
REGISTER_COMPONENT(UIAppearAnimation)
REGISTER_COMPONENT(ForcePlayFirstFrame)
REGISTER_COMPONENT(ParticleProgress)

void PlayWhenEnable::Enabled() {
  for (auto& component : node->Components()) {
    if (auto* tween = dynamic_cast<UGUITweener*>(component.get())) {
      tween->ResetToBeginning();
      tween->PlayForward();
    }
  }
}

// ---- folding

// A panel that was hidden during its delay begins anew when it is shown again.
void ExpandUI::Enabled() {
  if (!myReady) Run(Begin());
}

void ExpandUI::Created() {
  myExpandTween->SetEnabled(false);
  // The panel begins folded if it is to unfold by itself now, or is to stay folded.
  if (myPlayWhenStart == myDefaultExpand)
    myExpandTween->SetCurrentValueToStart();
  else
    myExpandTween->SetCurrentValueToEnd();
}

Routine ExpandUI::Begin() {
  if (myPlayWhenStart) {
    if (myPlayDelay > 0) co_await Seconds(myPlayDelay);
    myExpandTween->Play(myDefaultExpand);
  }
  // Clicks count from now on.
  UGUIEventListener::Get(*myClickArea).onClick.Add(this, &ExpandUI::ClickAreaClickHandler);
  myExpand = myDefaultExpand;
  myReady = true;
}

void ExpandUI::ClickAreaClickHandler(Node&) {
  myExpand = !myExpand;
  myExpandTween->Play(myExpand);
}

// ---- others

void ClickEffect::OnPointerClick(PointerEvent&) {
  if (myEffect) myEffect->Destroy();
  myEffect = myEffectPrefab->Copy(node);
  myEffect->SetLocalPosition(myOffset);
  myEffect->SetLocalScale(myScale);
}

void UIAppearAnimation::Enabled() {
  for (int layer = 0; layer < myAppearAnims.Count(); ++layer) {
    auto& name = myAppearAnims[static_cast<size_t>(layer)];
    if (!name.empty()) myAnimator->Play(name, layer);
  }
  myAnimator->Step(/*seconds=*/0);  // shows the first frame at once
}

void ForcePlayFirstFrame::Enabled() { myAnimator->Step(/*seconds=*/0); }

void ParticleProgress::SetProgress(int progress) {
  for (int i = 0; i < myProgress.Count(); ++i) myProgress[static_cast<size_t>(i)]->SetActive(i < progress);
}
