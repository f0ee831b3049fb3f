#pragma once
// Tweens that are played together. A node that is named more than once in a list stands for its first,
// second … tween.
//
// The classes on …Prefab let many nodes share effects and sounds that one template defines: each copies
// them to its own node when it is created.

#include "core/containers.h"
#include "engine/node.h"

class UGUITweener;
class UGUITweenScale;

class TweenList : public Component {
 public:
  List<Weak<UGUITweener>> myTweenerList = Empty;
  void PlayForward();
  void PlayReverse();
  void ResetToStart();
  void ResetToEnd();
  void SetStartToCurrentValue();
  void SetEndToCurrentValue();
  void Stop();
  std::vector<UGUITweener*> Tweeners() const;
  void CopyTweensFrom(const TweenList& shape);  // adds copies of its tweens to the own node
  COMPONENT(TweenList, Component, myTweenerList)
};

class UIEffectList : public TweenList {
 public:
  float myTime = 0;  // seconds that the whole effect takes, for those who wait for it
  COMPONENT(UIEffectList, TweenList, myTime)
};

// Plays whenever its node is shown: the first time a moment later, when everything is in place.
class UIEnableEffect : public TweenList {
 public:
  void Play();
  void Enabled() override;
  void Started() override;
  COMPONENT(UIEnableEffect, TweenList)

 private:
  bool myAwaked = false;
};

// ---- shared effects and sounds

class TemplateHolder : public Component {
 public:
  COMPONENT(TemplateHolder, Component, myPrefab)

 protected:
  // Gives this node the template's sound of the class `kind`, with the values of `members`. Where the template has
  // none, the node's own sound is removed.
  void CopySound(Weak<Component>& own, std::string_view kind, std::initializer_list<std::string_view> members);
  // Copies the template's list of tweens to this node, in place of an earlier copy.
  template <class T>
  T* CopyList(Weak<T>& own);
  Weak<Node> myPrefab;
};

class UIEffectListPrefab : public TemplateHolder {
 public:
  void PlayForward();
  void PlayReverse();
  void ResetToStart();
  void ResetToEnd();
  void Stop();
  float myTime() const { return myEffect->myTime; }
  void Created() override;
  COMPONENT(UIEffectListPrefab, TemplateHolder, Optional, myEffect)

 private:
  Weak<UIEffectList> myEffect;
};

class UIEnableSoundPrefab : public TemplateHolder {
 public:
  void Created() override;
  COMPONENT(UIEnableSoundPrefab, TemplateHolder, Optional, myEnableSound, myDisableSound, myPopupSound)

 protected:
  Weak<Component> myEnableSound, myDisableSound, myPopupSound;
};

class UIEnableEffectPrefab : public UIEnableSoundPrefab {
 public:
  void Stop();
  void Created() override;
  COMPONENT(UIEnableEffectPrefab, UIEnableSoundPrefab, Optional, myEffect)

 private:
  Weak<UIEnableEffect> myEffect;
};

class ToggleSoundPrefab : public TemplateHolder {
 public:
  void Created() override;
  COMPONENT(ToggleSoundPrefab, TemplateHolder, Optional, mySound)

 private:
  Weak<Component> mySound;
};
class IDropDownSoundPrefab : public TemplateHolder {
 public:
  void Created() override;
  COMPONENT(IDropDownSoundPrefab, TemplateHolder, Optional, mySound)

 private:
  Weak<Component> mySound;
};
class ModelButtonEffectPrefab : public TemplateHolder {
 public:
  void Created() override;
  COMPONENT(ModelButtonEffectPrefab, TemplateHolder, Optional, mySound)

 private:
  Weak<Component> mySound;
};

class ButtonEffect;
class ButtonEffectPrefab : public TemplateHolder {
 public:
  void Created() override;
  COMPONENT(ButtonEffectPrefab, TemplateHolder, myAbsScale, Optional, myEffect, mySound)

 private:
  Weak<ButtonEffect> myEffect;
  Weak<Component> mySound;
  bool myAbsScale = false;
};
