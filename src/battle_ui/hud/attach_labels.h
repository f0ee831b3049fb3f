#pragma once
// Names, levels, titles and icons over the things of a match.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"
#include "core/vector.h"

class Animator;
class AttachToObjUI;
class Label;
class MyGameObject;
class ParticleNumberSetter;
class Picture;
class PlayerTitleImage;
struct Sprite;

class AttachNameUI : public Component {
 public:
  virtual void Init(MyCharacter& character);
  void UpdateColor();
  void SetTextEnable();
  COMPONENT(AttachNameUI, Component, myText, myColors)

 protected:
  Weak<Label> myText;
  Weak<MyCharacter> myCharacter;
  Subscriptions mySubscriptions;

 private:
  void UpdateText(bool isAI);
  List<Color> myColors;  // own, friend, enemy
};

// In the bomb mode, with the sign of the character's side before it.
class AttachNameUIC4 : public AttachNameUI {
 public:
  void Init(MyCharacter& character) override;
  COMPONENT(AttachNameUIC4, AttachNameUI, myIcon, myTSprite, myCTSprite)

 private:
  void ExchangeRoleHandler();
  Weak<Picture> myIcon;
  Ref<Sprite> myTSprite, myCTSprite;
};

class AttachLevelUI : public Component {
 public:
  void Init(MyCharacter& character);
  COMPONENT(AttachLevelUI, Component, myText, myObj, myOffset)

 private:
  Weak<Label> myText;
  Weak<Node> myObj;
  Vector3 myOffset;  // for the characters of others, which have no energy bar
  Subscriptions mySubscriptions;
};

class AttachTitleUI : public Component {
 public:
  void Init(MyCharacter& character, int32_t titleCollectionId);
  void PlayStart();
  void PlayEnd();
  COMPONENT(AttachTitleUI, Component, myImage)

 private:
  Weak<PlayerTitleImage> myImage;
};

// The icon of a thing over it.
class AttachTipUI : public Component {
 public:
  void Init(MyGameObject& obj);
  COMPONENT(AttachTipUI, Component, myAttachUI, myTipImage)

 private:
  Weak<AttachToObjUI> myAttachUI;
  Weak<Picture> myTipImage;
};

// The skills that a switching skill goes through, around its caster; the chosen one stands out.
class AttachAngerSkillUI : public Component {
 public:
  void Started() override;
  void EachFrame() override;
  COMPONENT(AttachAngerSkillUI, Component, mySkillUIPrefabs, mySkillUIOffsets, myShowInterval, mySelectedAnim,
            myUnselectedAnim)

 private:
  Routine InitSkillUI();
  void MainCharacter_OnSkillSelected(int32_t index);
  List<Weak<Node>> mySkillUIPrefabs, mySkillUITransform;
  List<Vector3> mySkillUIOffsets;
  float myShowInterval = 0;
  Text mySelectedAnim, myUnselectedAnim;
  int32_t myPreSelected = 0;
};

// What a kill was worth. Of those that wait only the greatest is shown: a revenge, a big kill, the highest count.
class AttachBattleEffectUI : public Component {
 public:
  void Started() override;
  void Disabled() override;
  void ShowBattleEffect(bool revenge, bool killBig, int32_t killCount);
  COMPONENT(AttachBattleEffectUI, Component, RevengeEffect, KillBigEffect, KillCountEffect, myShowDelay, myHideDelay,
            MaxKillCount)

 private:
  Routine UpdateEffect();
  void HideEffects();
  Weak<Node> RevengeEffect, KillBigEffect, myEffect;
  Weak<ParticleNumberSetter> KillCountEffect;
  float myShowDelay = 0, myHideDelay = 0;
  int32_t MaxKillCount = 100, Priority = 0;  // of what waits; up to MaxKillCount it is the count
  RoutineSlot myShowing;
};
