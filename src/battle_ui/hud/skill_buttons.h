#pragma once
// The single controls of the skill panel, and others that stand near it: skills, anger, charging, mounts.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"
#include "ui/controls/quick_taps.h"

class BaseAction;
class Button;
class CDImage;
class CancelSkillRegion;
class DownUpButton;
class DragSkillButton;
class Label;
class Picture;
class SkillAction;
class SkillScenario;
class Slider;
struct PointerEvent;
struct SkillInfo;

// The button of one skill. It hands its gestures to the skill panel.
class CharacterSkillBtn : public Component {
 public:
  Weak<DragSkillButton> myButton;
  Weak<CancelSkillRegion> myCancelRegion;
  bool myAlwaysTurnsCharacter = false;  // A drag turns the character, whatever the skill says.
  // The index is that within the character's skills. Without a character the button keeps its last picture.
  void InitSkill(MyCharacter* character, int32_t index);
  void RefreshIcon();
  void Created() override;
  void Destroyed() override;
  COMPONENT(CharacterSkillBtn, Component, myButton, myImage, myCDImage, Optional, myEffectPrefab, myCancelRegion)

 private:
  int32_t SkillId() const;  // below 1 if the character has no such skill
  void ShowSkill();
  void OnSkillDown(PointerEvent& e);
  void OnSkillDrag(Node*, PointerEvent& e);
  void OnSkillUp(PointerEvent& e);
  Weak<Picture> myImage;
  Weak<CDImage> myCDImage;
  Weak<Node> myEffectPrefab;  // An effect: a copy appears beside the button each time that is let go.
  int32_t mySkillIndex = 0;
  Weak<MyCharacter> myCharacter;
  Text myTempIcon;  // an icon that an effect has set in place of the skill's own; empty: none
  Subscriptions mySubscriptions;
};

// What the attack button shows without a weapon.
class CharacterDefSkillBtn : public GameUIBase {
 public:
  void Init() override;
  void MeUpdate(MyCharacter* preChar, MyCharacter* postChar) override;
  COMPONENT(CharacterDefSkillBtn, GameUIBase, myDefImage, myImage, myDragSkillBtn)

 private:
  void OnControlCharacterUpdated(MyCharacter* character);
  Weak<Picture> myDefImage, myImage;
  Weak<DragSkillButton> myDragSkillBtn;
};

// ---- anger and charging

// The gauge of the character's anger, which fills up in fights and pays for his strongest skill. It glides towards the
// present value. While that skill is used it empties within a given time instead.
class AngerSlider : public Component {
 public:
  void InitSkill(MyCharacter* character);
  void ResetAnger();                        // shows the present value at once, unless the gauge is emptying
  void SetClearAnger(SkillAction& action);  // empties the gauge while that skill is cast
  // Empties the gauge within `duration` seconds from `startTime`, which is on the clock of FrameTime::now.
  void ClearAnger(double startTime, double duration);
  void StopClearAnger();
  void Enabled() override;
  COMPONENT(AngerSlider, Component, mySlider, myText, mySliderEffect)

 private:
  float Anger() const;     // 0..1
  void Show(float value);  // 0..1
  void GlideToAnger();
  Routine SmoothAddAnger();
  Routine SmoothClearAnger(double startTime, double totalTime);
  Weak<Slider> mySlider;
  Weak<Label> myText;
  Weak<Node> mySliderEffect;
  Weak<MyCharacter> myCharacter;
  RoutineSlot myAngerUpCorotine, myAngerClearCorotine;
  Subscriptions mySubscriptions;
};

// Stands for the skill that anger pays for: as its button while the skill can be used, else as the gauge of anger.
class AngerSliderControl : public SceneInstance<AngerSliderControl> {
 public:
  Weak<CharacterSkillBtn> mySkillBtn;
  bool HasInit = false;  // InitSkill has been called
  void InitSkill(MyCharacter& character, int32_t index);
  void ResetButtonState();  // chooses between button and gauge
  bool CanUseSkill() const;
  Routine DelayResetSkill();
  void Created() override;
  void Enabled() override;
  COMPONENT(AngerSliderControl, Component, myAngerSlider, mySkillBtn)

 private:
  bool UpdateSkillInfo();  // false if the character has no such skill; this control is hidden then
  void Refresh(BaseAction& action);
  void OnActionStart(Node*, BaseAction& action);
  void OnActionEnd(Node*, BaseAction& action, bool);
  void ShowGauge(bool shown);
  Routine Drain();
  void EndClearing();
  Weak<AngerSlider> myAngerSlider;
  int32_t mySkillIndex = 0;
  Ptr<const SkillInfo> mySkillInfo;
  Weak<MyCharacter> myCharacter;
  Weak<SkillScenario> myCurrentSkill;  // the last skill that the character has begun; null once it is over
  bool myClearingAnger = false;        // the skill is under way or its anger still drains
  // After some casts the anger drains for myDrainTime seconds from myDrainStart on. 0 seconds: it doesn't drain now.
  double myDrainStart = 0, myDrainTime = 0;
  RoutineSlot myDrain;
  Subscriptions mySubscriptions;
};

// Fills while the player's character charges a skill or a shield.
class ChargeSliderMsg : public GameUIBase {
 public:
  void MeUpdate(MyCharacter* preChar, MyCharacter* postChar) override;
  // The slider is full after `maxTime` seconds, of which `startTime` were over when the action began.
  void ShowChargeSlider(BaseAction& action, float maxTime, float startTime);
  void HideSlider();
  COMPONENT(ChargeSliderMsg, GameUIBase, myContent, mySlider, myFullEffect, myShieldSign)

 private:
  void OnActionStart(Node*, BaseAction& action);
  void OnChargeEnd(BaseAction& action);
  void ShowShieldAgain();
  Routine UpdateSlider(int64_t since, float maxTime, float startTime);
  Weak<Node> myContent, myFullEffect;
  Weak<Node> myShieldSign;  // tells that it is a shield that charges, not a skill
  Weak<Slider> mySlider;
  Subscriptions mySubscriptions, myAction;
  Weak<MyCharacter> myCharacter;
};

// ---- buttons of the server, the choice of a hero, and mounts

// The place for a button that the game server asks for, with a text of its choice.
class ActionBtnSlot : public Component {
 public:
  void Active(const Text& path, const Text& text);
  void Deactive();
  COMPONENT(ActionBtnSlot, Component)

 private:
  Map<Text, Weak<Node>> myBtnList;
};

// A button that the game server asks for. While it is there, the key L does the same.
class GameActionBtn : public Component {
 public:
  void Created() override;
  void EachFrame() override;
  COMPONENT(GameActionBtn, Component, myBtnAction)

 private:
  Weak<DownUpButton> myBtnAction;
};

// Opens the choice of a hero, before a match and, in some modes, for the next life.
class ChangeCharacterBtn : public Component {
 public:
  static void OpenPanel();  // the present mode decides which one
  void Created() override;
  void ButtonClickHandler();
  COMPONENT(ChangeCharacterBtn, Component, Optional, myButton)

 private:
  Weak<Button> myButton;
};

// The buttons to get on the nearest mount, as its driver or as a passenger, and off again.
class RideBtns : public GameUIBase {
 public:
  void Created() override;
  void Started() override;
  void MeUpdate(MyCharacter* preChar, MyCharacter* postChar) override;
  void EachFrame() override;
  void DoUpdateBtn();
  COMPONENT(RideBtns, GameUIBase, myDriveBtn, mySitBtn, myDropBtn)

 private:
  void Instance_OnUsableAmountUpdate();
  void SetRiding(BaseAction& action, bool riding);
  void Ride(int32_t seat);  // 0 drives; -1 takes any free seat
  Weak<Button> myDriveBtn, mySitBtn, myDropBtn;
  Weak<MyCharacter> myMount;  // the nearest one; null while the player rides
  bool meRide = false;        // the player rides
  double myLastUpdateTime = 0;
  QuickTaps myTaps;
  Subscriptions mySubscriptions;
};
