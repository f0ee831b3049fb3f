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

ENUM(SpriteSliderType, Scale, Trim)  // a bar that empties squeezes its picture, or shows less of it
ENUM(SpriteSliderDirection, LeftToRight, RightToLeft, BottomToTop, TopToBottom)

// A bar of one picture, whose pivot is in its middle. The size in the template is that of a full bar.
class SpriteSlider : public Component {
 public:
  float Value() const { return value; }  // 0 empty, 1 full
  void SetValue(float fill);
  float GetWidth();  // the width of the part that is filled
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

// The base of bars that are shown when their value changes, and hide themselves some seconds later.
class FleetingBar : public Component {
 public:
  COMPONENT(FleetingBar, Component, myHideDelay)

 protected:
  void ShowAWhile(Node& shown);
  float myHideDelay = 3;  // seconds after the last change; 0: it never hides
  Subscriptions mySubscriptions;

 private:
  Routine DelayHide(Weak<Node> shown);
  RoutineSlot myCoro;
};

// ---- bars of characters

class CharacterHpBar : public FleetingBar {
 public:
  void Init(MyCharacter& character);
  void Enabled() override;
  virtual void UpdateSlider() {}    // the health has changed
  virtual void UpdateBarIndex() {}  // the player has another character now, so bars may need other colours
  COMPONENT(CharacterHpBar, FleetingBar, myHPColor)

 protected:
  virtual void AddSubscriptions() {}  // called by Init, for further events of the character
  bool ShowUnlessDead(Node& bar);     // false if the character is dead, and the bar is hidden
  Weak<MyCharacter> myCharacter;
  List<Color> myHPColor;  // for the player's own character, a friend, an enemy
};

// Health with the shield behind it, and as a number. Each of both bars has a highlight, a narrow bar that lies on it
// and is always as full.
class AttachHpSpriteUI : public CharacterHpBar {
 public:
  void UpdateSlider() override;
  void UpdateBarIndex() override;
  COMPONENT(AttachHpSpriteUI, CharacterHpBar, mySliderObj, myHPSlider, myHPHighlightSlider, myShieldSlider,
            myShieldHighlightSlider, myHpRenderer, myHpHighlightRenderer, myHPHighlightColor, myHPText, myScales,
            mySortOrder)

 private:
  void AddSubscriptions() override;
  Weak<Node> mySliderObj;
  Weak<SpriteSlider> myHPSlider, myHPHighlightSlider, myShieldSlider, myShieldHighlightSlider;
  Weak<Picture> myHpRenderer, myHpHighlightRenderer;
  List<Color> myHPHighlightColor;
  Weak<Label> myHPText;
  List<float> myScales = {1, 1, 1};  // of the whole bar, in the order of myHPColor
  int32_t mySortOrder = -1;          // -1 until it has got one; bars with higher numbers lie on top
  int32_t myLocalShield = 0;         // a shield that an effect shows, but that holds off nothing
};

// Health on a plain slider, without shields and without a number.
class AttachHpUI : public CharacterHpBar {
 public:
  void UpdateSlider() override;
  void UpdateBarIndex() override;
  COMPONENT(AttachHpUI, CharacterHpBar, mySlider, myHPImg)

 private:
  Weak<Slider> mySlider;
  Weak<Picture> myHPImg;
};

// The health of the player's own character, at a fixed place of the screen.
class HpSlider : public GameUIBase {
 public:
  void MeUpdate(MyCharacter* preChar, MyCharacter* postChar) override;
  void UpdateSlider();
  COMPONENT(HpSlider, GameUIBase, mySlider)

 private:
  Weak<Slider> mySlider;
  Subscriptions mySubscriptions;
};

// The energy of the player's own character, below his health. It flashes when there is too little of it for a skill.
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

// ---- bars of things that can be broken: seen only for a while after their health has changed

class EntityHpBar : public FleetingBar {
 public:
  void Init(IBattleObject& obj);
  void UpdateSlider();
  COMPONENT(EntityHpBar, FleetingBar, myAttachUI)

 private:
  virtual void SetValue(float /*fill*/) {}  // 0 empty, 1 full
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
