#pragma once
// The single controls around the skill panel.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"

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

class CharacterSkillBtn : public Component {
 public:
  Weak<DragSkillButton> myButton;
  Weak<CancelSkillRegion> myCancelRegion;
  void InitSkill(MyCharacter* character, int32_t index);
  void RefreshIcon();
  void Created() override;
  void Destroyed() override;
  COMPONENT(CharacterSkillBtn, Component, myButton, myImage, myCDImage, Optional, myEffectPrefab, myCancelRegion)

 private:
  int32_t SkillId() const;
  void ShowSkill();
  void OnSkillDown(PointerEvent& e);
  void OnSkillDrag(Node*, PointerEvent& e);
  void OnSkillUp(PointerEvent& e);
  Weak<Picture> myImage;
  Weak<CDImage> myCDImage;
  Weak<Node> myEffectPrefab;
  int32_t mySkillIndex = 0;
  Weak<MyCharacter> myCharacter;
  Text myTempIcon;  // in place of the skill's own
  bool myDown = false;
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

// Eases towards the character's anger, or drains in a given time.
class AngerSlider : public Component {
 public:
  void InitSkill(MyCharacter* character);
  void ResetAnger();
  void SetClearAnger(SkillAction& action);             // drains while that is cast
  void ClearAnger(double startTime, double duration);  // in game time
  void StopClearAnger();
  void Enabled() override;
  COMPONENT(AngerSlider, Component, mySlider, myText, mySliderEffect)

 private:
  float Anger() const;
  void Show(float value);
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

// The anger skill's button while it can be used, else its gauge.
class AngerSliderControl : public SceneInstance<AngerSliderControl> {
 public:
  Weak<CharacterSkillBtn> mySkillBtn;
  bool HasInit = false;
  void InitSkill(MyCharacter& character, int32_t index);
  void ResetButtonState();
  bool CanUseSkill() const;
  Routine DelayResetSkill();
  void Created() override;
  void Enabled() override;
  COMPONENT(AngerSliderControl, Component, myAngerSlider, mySkillBtn)

 private:
  bool UpdateSkillInfo();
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
  Weak<SkillScenario> myCurrentSkill;
  bool myClearingAnger = false;
  double myDrainStart = 0, myDrainTime = 0;  // of the drain after a cast; no time: there is none
  RoutineSlot myDrain;
  Subscriptions mySubscriptions;
};

// Fills while the player's character charges a skill or a shield.
class ChargeSliderMsg : public GameUIBase {
 public:
  void MeUpdate(MyCharacter* preChar, MyCharacter* postChar) override;
  void ShowChargeSlider(BaseAction& action, float maxTime, float startTime);
  void HideSlider();
  COMPONENT(ChargeSliderMsg, GameUIBase, myContent, mySlider, myFullEffect)

 private:
  void OnActionStart(Node*, BaseAction& action);
  Routine UpdateSlider(int64_t since, float maxTime, float startTime);
  Weak<Node> myContent, myFullEffect;
  Weak<Slider> mySlider;
  Subscriptions mySubscriptions, myAction;
};

// ---- the others

// Shows the button that the server asks for.
class ActionBtnSlot : public Component {
 public:
  void Active(const Text& path, const Text& text);
  void Deactive();
  COMPONENT(ActionBtnSlot, Component)

 private:
  Map<Text, Weak<Node>> myBtnList;
};

class GameActionBtn : public Component {
 public:
  void Created() override;
  COMPONENT(GameActionBtn, Component, myBtnAction)

 private:
  Weak<DownUpButton> myBtnAction;
};

class ChangeCharacterBtn : public Component {
 public:
  static void OpenPanel();  // that of the present mode
  void Created() override;
  void ButtonClickHandler();
  COMPONENT(ChangeCharacterBtn, Component, Optional, myButton)

 private:
  Weak<Button> myButton;
};

// To get on the nearest mount, and off again.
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
  void Ride(int32_t seat);
  Weak<Button> myDriveBtn, mySitBtn, myDropBtn;
  Weak<MyCharacter> myMount;
  bool meRide = false;
  double myLastUpdateTime = 0;
  Subscriptions mySubscriptions;
};
