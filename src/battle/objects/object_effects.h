#pragma once
// Components that attach effects to the object that they sit on.

#include "battle/objects/my_character.h"

// Footsteps: the clips of a character call OnStep.
class AnimationEffect : public CharacterPart {
 public:
  void OnStep();
  bool HandleAction(BaseAction& action);  // takes the effect for steps during this action; false if it has none
  void Started() override;
  MESSAGES(OnStep)
  COMPONENT(AnimationEffect, CharacterPart, Optional, myStepTriggerPrefab)

 private:
  void MyActionAgent_OnActionEnd(Node* obj, BaseAction& action, bool isBreak);
  Weak<Node> myStepTriggerPrefab;
  // Which action the effect belongs to; never used otherwise, as it may be gone.
  const BaseAction* myEffectAction = nullptr;
};

class AppearEffect : public Component {
 public:
  Weak<Node> myAppearTrigger;  // without one the default of its kind
  float myAnimTime = 5;
  bool myIsPlaying = false;  // for myAnimTime seconds after each Play; the effect itself ends in its own time
  void Play();
  void EndPlay();
  COMPONENT(AppearEffect, Component, myAnimTime, Optional, myAppearTrigger)
};

// Effects that hang on bones, and hide with their character. A template has them already: Attach and Delete serve only
// to make such templates.
class AttachEffect : public CharacterPart {
 public:
  void Attach();
  void Delete();
  void Created() override;
  COMPONENT(AttachEffect, CharacterPart, myBoneNames, myEffectPrefabs, myLayer, myEffects)

 private:
  void Character_OnVisibleUpdated(MyGameObject* character);
  List<Text> myBoneNames;
  List<Weak<Node>> myEffectPrefabs, myEffects;
  Text myLayer;
};

class DriftingEffect : public Component {
 public:
  void Play();
  void EndPlay();
  COMPONENT(DriftingEffect, Component, myDriftingTrigger)

 private:
  Weak<Node> myDriftingTrigger;
  EffectHandle myObject;
};

// The mark of a character's side; it hides while the character is dead, carried or out of sight.
class FactionEffect : public Component {
 public:
  Weak<Node> myContent;
  void UpdateContentVisible();
  static bool ExistAnyAction(BaseAction& action);
  void Started() override;
  COMPONENT(FactionEffect, Component, myContent)

 private:
  void Character_OnHideAttachUI(bool hide);
  Weak<MyCharacter> myCharacter;
  int32_t myHideCount = 0;
};
