#pragma once
// Names, levels, titles and icons over the things of a match.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"
#include "core/vector.h"

class Animator;
class AttachToObjUI;
class CanvasGroup;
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
  void SetTextEnable();  // shows the name, unless the mode keeps those of enemies secret
  COMPONENT(AttachNameUI, Component, myText, myColors, myScales, Optional, myCanvasGroup)

  // For NamesApart:
  int Relation() const;  // 0 for the player's own name or that of whom he watches, 1 for a friend's, 2 for an enemy's
  bool IsShown() const;  // It may still be hidden by NamesApart.
  bool LiesUpon(const AttachNameUI& other) const;
  bool LiesUponHeroOf(const AttachNameUI& other) const;  // or on his name and bars
  void FadeTo(float alpha);                              // Called in each frame, it gets there by and by.

 protected:
  Weak<Label> myText;
  Weak<MyCharacter> myCharacter;
  Subscriptions mySubscriptions;

 private:
  void UpdateText(bool isAI);
  // Of the name over the player's own character, a friend and an enemy, in this order.
  List<Color> myColors;
  List<float> myScales = {1, 1, 1};
  Weak<CanvasGroup> myCanvasGroup;  // by which NamesApart hides the name
  float myWidth = 0;                // of the printed name, in units of the screen
};

// Hides names that would lie upon each other. The player's own one stays, or that of whom he watches, and friends' stay
// before those of enemies. Where a name lies upon that hero or his bars, it gets faint. It stands on a node above all
// names.
class NamesApart : public Component {
 public:
  void Add(AttachNameUI& name) { myNames.emplace_back(&name); }
  static constexpr LateStep kLateStep = LateStep::Layout;  // after all names have followed their characters
  void LateFrame() override;
  COMPONENT(NamesApart, Component)

 private:
  std::vector<Weak<AttachNameUI>> myNames;
};

// Shows that one of its parts that fits what the character above it is to the player: himself, a friend or an enemy.
class ShownByRelation : public Component {
 public:
  void Started() override;
  COMPONENT(ShownByRelation, Component, myParts)

 private:
  void ShowPart();
  List<Weak<Node>> myParts;  // in this order; the last one also serves for those that are missing
};

// The name in the bomb mode. Before it stands the sign of the side: those who set the bomb, or those who defuse it.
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
  Vector3 myOffset;  // moves the level over others' characters, as these have no energy bar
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

// Hangs over a thing of the match and shows its icon.
class AttachTipUI : public Component {
 public:
  void Init(MyGameObject& obj);
  COMPONENT(AttachTipUI, Component, myAttachUI, myTipImage)

 private:
  Weak<AttachToObjUI> myAttachUI;
  Weak<Picture> myTipImage;
};

// With some skills a hero switches between several others. Their icons stand around him, and the chosen one stands out.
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

// Praises a knock-out over the player's hero: as a revenge, as one over a strong rival, or with the number in a row. Of
// those that come while another one is shown only the greatest is kept, in that order.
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
  int32_t MaxKillCount = 100;
  // The rank of the praise that waits; 0: none does. Up to MaxKillCount it is the number of knock-outs in a row. A
  // strong rival and a revenge rank above that.
  int32_t Priority = 0;
  RoutineSlot myShowing;
};
