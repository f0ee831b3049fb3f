#include "ui/effects/effect_lists.h"

#include "ui/effects/button_effect.h"
#include "ui/effects/tween_kinds.h"

REGISTER_COMPONENT(TweenList)
REGISTER_COMPONENT(UIEffectList)
REGISTER_COMPONENT(UIEnableEffect)
REGISTER_COMPONENT(TemplateHolder)
REGISTER_COMPONENT(UIEffectListPrefab)
REGISTER_COMPONENT(UIEnableSoundPrefab)
REGISTER_COMPONENT(UIEnableEffectPrefab)
REGISTER_COMPONENT(ToggleSoundPrefab)
REGISTER_COMPONENT(IDropDownSoundPrefab)
REGISTER_COMPONENT(ModelButtonEffectPrefab)
REGISTER_COMPONENT(ButtonEffectPrefab)

// ---- lists

std::vector<UGUITweener*> TweenList::Tweeners() const {
  std::vector<UGUITweener*> found;
  auto isNew = [&](UGUITweener* tween) { return tween && std::find(found.begin(), found.end(), tween) == found.end(); };
  for (auto& entry : myTweenerList) {
    if (isNew(entry.get())) {
      found.push_back(entry.get());
    } else if (entry) {
      // Templates name a component by its node and class, so all tweens of a node come here as its first one. A tween
      // that is named again stands for the node's next one.
      for (auto& component : entry->node->Components()) {
        auto* tween = dynamic_cast<UGUITweener*>(component.get());
        if (!isNew(tween)) continue;
        found.push_back(tween);
        break;
      }
    }
  }
  return found;
}

void TweenList::PlayForward() {
  for (auto* tween : Tweeners()) tween->PlayForward();
}
void TweenList::PlayReverse() {
  for (auto* tween : Tweeners()) tween->PlayReverse();
}
void TweenList::ResetToStart() {
  for (auto* tween : Tweeners()) tween->ResetToStart();
}
void TweenList::ResetToEnd() {
  for (auto* tween : Tweeners()) tween->ResetToEnd();
}
void TweenList::SetStartToCurrentValue() {
  for (auto* tween : Tweeners()) tween->SetStartToCurrentValue();
}
void TweenList::SetEndToCurrentValue() {
  for (auto* tween : Tweeners()) tween->SetEndToCurrentValue();
}
void TweenList::Stop() {
  for (auto* tween : Tweeners()) tween->SetEnabled(false);
}

void TweenList::CopyTweensFrom(const TweenList& shape) {
  for (auto* tween : shape.Tweeners()) {
    auto* copy = static_cast<UGUITweener*>(node->Add(tween->GetClass()));
    tween->CopyTo(*copy);
    myTweenerList.push_back(copy);
  }
}

void UIEnableEffect::Play() { PlayForward(); }

void UIEnableEffect::Enabled() {
  ResetToStart();
  bool isFirstTime = !std::exchange(myAwaked, true);
  if (!isFirstTime) Play();  // The first time, Started plays it a moment later.
}

void UIEnableEffect::Started() {
  After(0.1, [this] { Play(); });  // seconds, by which time everything is in place
}

// ---- shared effects and sounds

// The classes of sounds lie in a layer above this one, so they are known by their names only.
void TemplateHolder::CopySound(Weak<Component>& own, std::string_view kind,
                               std::initializer_list<std::string_view> members) {
  Component* shape = nullptr;
  for (auto& component : myPrefab->Components())
    if (component->GetClass().name == kind) shape = component.get();
  if (!shape) {
    if (own) own->Destroy();
    return;
  }
  if (!own) own = node->Add(shape->GetClass());
  // The value of each member goes from the template's sound to the own one.
  for (auto name : members)
    if (auto* member = shape->GetClass().FindMember(name))
      member->type->copy(member->AddressIn(shape), member->AddressIn(own.get()));
}

template <class T>
T* TemplateHolder::CopyList(Weak<T>& own) {
  if (own) {  // This node is itself a copy, and came with a list.
    for (auto* tween : own->Tweeners()) tween->Destroy();
    own->Destroy();
  }
  own = node->Add<T>();
  own->CopyTweensFrom(*myPrefab->Get<T>());
  return own.get();
}

void UIEffectListPrefab::Created() { CopyList(myEffect)->myTime = myPrefab->Get<UIEffectList>()->myTime; }

void UIEffectListPrefab::PlayForward() {
  if (myEffect) myEffect->PlayForward();
}
void UIEffectListPrefab::PlayReverse() {
  if (myEffect) myEffect->PlayReverse();
}
void UIEffectListPrefab::ResetToStart() {
  if (myEffect) myEffect->ResetToStart();
}
void UIEffectListPrefab::ResetToEnd() {
  if (myEffect) myEffect->ResetToEnd();
}
void UIEffectListPrefab::Stop() {
  if (myEffect) myEffect->Stop();
}

// Copies the sounds that the template plays when it is shown, opened as a window, and hidden. The names in braces are
// the settings that the copies take over.
void UIEnableSoundPrefab::Created() {
  CopySound(myEnableSound, "EnableSound", {"myClip", "myVolume"});
  CopySound(myPopupSound, "WindowPopupSound", {"myClip", "myVolume", "myLoop"});
  CopySound(myDisableSound, "DisableSound", {"myClip", "myVolume"});
}

void UIEnableEffectPrefab::Created() {
  CopyList(myEffect)->ResetToStart();
  UIEnableSoundPrefab::Created();
  // Here, unlike in the base, the template also tells whether the sound repeats.
  CopySound(myEnableSound, "EnableSound", {"myLoop"});
}

void UIEnableEffectPrefab::Stop() {
  if (myEffect) myEffect->Stop();
}

void ButtonEffectPrefab::Created() {
  if (myEffect) myEffect->DestroyWithTweens();
  if (auto shape = myPrefab->Get<ButtonEffect>()) {
    myEffect = node->Add<ButtonEffect>();
    myEffect->SetAbsScale(myAbsScale);  // whether a released button returns to a scale of 1, not to its own one
    myEffect->CopyTweensFrom(*shape);
  }
  CopySound(mySound, "ButtonSound", {"myClip"});  // All buttons are equally loud, so they don't take over myVolume.
}

void ToggleSoundPrefab::Created() { CopySound(mySound, "ToggleSound", {"myClip", "myVolume", "myOnlyPlayWhileOn"}); }

void IDropDownSoundPrefab::Created() { CopySound(mySound, "IDropDownSound", {"myClip", "myVolume"}); }

void ModelButtonEffectPrefab::Created() { CopySound(mySound, "ModelButtonSound", {"myClip", "myVolume"}); }
