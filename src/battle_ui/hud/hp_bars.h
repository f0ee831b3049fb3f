#pragma once
// Bars of health, shields and energy. They are drawn anew by events, never by the frame.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"
#include "core/vector.h"

class Animator;
class AttachToCharacterUI;
class AttachToObjUI;
class BaseAction;
class IBattleObject;
class Label;
class MyGameObject;
class Picture;
class Slider;
class WidgetSound;

ENUM(SpriteSliderType, Scale, Trim)  // squeezes its picture, or shows less of it
ENUM(SpriteSliderDirection, LeftToRight, RightToLeft, BottomToTop, TopToBottom)

// A bar of one picture with its pivot in the middle: it is full at the size that it was authored in.
class SpriteSlider : public Component {
 public:
  float Value() const { return value; }
  void SetValue(float fill);
  float GetWidth();
  void UpdateSlider();
  COMPONENT(SpriteSlider, Component, type, direction, value)

 private:
  void Init();
  SpriteSliderType type{};
  SpriteSliderDirection direction{};
  float value = 1;
  Vector2 mySize;
  Vector3 myPosition;
  bool Inited = false;
};

// What is shown at a change, and hides itself so long after the last one.
class FleetingBar : public Component {
 public:
  COMPONENT(FleetingBar, Component, myHideDelay)

 protected:
  void ShowAWhile(Node& shown);
  float myHideDelay = 3;  // 0: it stays
  Subscriptions mySubscriptions;

 private:
  Routine DelayHide(Weak<Node> shown);
  RoutineSlot myCoro;
};

// ---- of characters

class CharacterHpBar : public FleetingBar {
 public:
  void Init(MyCharacter& character);
  void Enabled() override;
  virtual void UpdateSlider() {}
  virtual void UpdateBarIndex() {}  // its colours, by whose it is
  COMPONENT(CharacterHpBar, FleetingBar, myHPColor)

 protected:
  virtual void AddSubscriptions() {}
  bool ShowUnlessDead(Node& bar);
  Weak<MyCharacter> myCharacter;
  List<Color> myHPColor;  // own, friend, enemy
};

// Health with the shield behind it, and as a number.
class AttachHpSpriteUI : public CharacterHpBar {
 public:
  void UpdateSlider() override;
  void UpdateBarIndex() override;
  COMPONENT(AttachHpSpriteUI, CharacterHpBar, mySliderObj, myHPSlider, myHPHighlightSlider, myShieldSlider,
            myShieldHighlightSlider, myHpRenderer, myHpHighlightRenderer, myHPHighlightColor, myHPText, mySortOrder)

 private:
  void AddSubscriptions() override;
  Weak<Node> mySliderObj;
  Weak<SpriteSlider> myHPSlider, myHPHighlightSlider, myShieldSlider, myShieldHighlightSlider;
  Weak<Picture> myHpRenderer, myHpHighlightRenderer;
  List<Color> myHPHighlightColor;
  Weak<Label> myHPText;
  int32_t mySortOrder = -1, myLocalShield = 0;  // a shield that effects only show
};

class AttachHpUI : public CharacterHpBar {
 public:
  void UpdateSlider() override;
  void UpdateBarIndex() override;
  COMPONENT(AttachHpUI, CharacterHpBar, mySlider, myHPImg)

 private:
  Weak<Slider> mySlider;
  Weak<Picture> myHPImg;
};

// That of the player's own character, on the screen.
class HpSlider : public GameUIBase {
 public:
  void MeUpdate(MyCharacter* preChar, MyCharacter* postChar) override;
  void UpdateSlider();
  COMPONENT(HpSlider, GameUIBase, mySlider)

 private:
  Weak<Slider> mySlider;
  Subscriptions mySubscriptions;
};

// Flashes when a skill fails for want of energy.
class CharacterEnegyUI : public Component {
 public:
  void Init(MyCharacter& character);
  void UpdateSlider();
  void EachFrame() override;
  COMPONENT(CharacterEnegyUI, Component, mySliderObject, mySlider, myAnimator, myAudio)

 private:
  void OnDoCharacterSkillFailed(int32_t err);
  Weak<Node> mySliderObject;
  Weak<Slider> mySlider;
  Weak<Animator> myAnimator;
  Weak<WidgetSound> myAudio;
  Weak<MyCharacter> myCharacter;
  Subscriptions mySubscriptions;
};

// ---- of other things: seen only after their health has changed

class EntityHpBar : public FleetingBar {
 public:
  void Init(IBattleObject& obj);
  void UpdateSlider();
  COMPONENT(EntityHpBar, FleetingBar, myAttachUI)

 private:
  virtual void SetValue(float) {}
  Weak<AttachToObjUI> myAttachUI;
  Weak<MyGameObject> myObj;
};

class AttachEntityHpSpriteUI : public EntityHpBar {
 public:
  COMPONENT(AttachEntityHpSpriteUI, EntityHpBar, mySlider)

 private:
  void SetValue(float fill) override;
  Weak<SpriteSlider> mySlider;
};

class AttachEntityHpUI : public EntityHpBar {
 public:
  COMPONENT(AttachEntityHpUI, EntityHpBar, mySlider)

 private:
  void SetValue(float fill) override;
  Weak<Slider> mySlider;
};

// What is left of the shield that an action raises.
class AttachActionShieldHpSpriteUI : public FleetingBar {
 public:
  void Init(BaseAction& action);  // one that filters damage
  void UpdateSlider();
  COMPONENT(AttachActionShieldHpSpriteUI, FleetingBar, myAttachUI, myAttachCharacterUI, mySlider)

 private:
  Weak<AttachToObjUI> myAttachUI;  // either may be left out
  Weak<AttachToCharacterUI> myAttachCharacterUI;
  Weak<SpriteSlider> mySlider;
  Weak<BaseAction> myAction;
};
