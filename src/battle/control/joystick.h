#pragma once
// The stick that moves the character, and what turns its moves, and those of dragged buttons, into events for the
// control manager.

#include <optional>

#include "battle_ui/hud/game_ui_base.h"
#include "engine/ui/pointer.h"

class DragSkillButton;
class UIEffectList;

// The stick itself. Its node is the pad that takes the finger, also while the stick is hidden. A finger that lies there
// when the stick is shown again holds it at once.
class JoyStick : public Component, public IPressHandler, public IDragHandler {
 public:
  Event<Node*> OnJoyStickStart, OnJoyStickEnd;
  Event<Node*, Vector2> OnJoyStick;  // the finger's offset from the base, however far

  void DragButton(const Vector3& offset, bool fireEvent);
  void FireEvent(const Vector3& offset);

  void Created() override;
  void Started() override;
  void Disabled() override;
  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;
  void OnPotentialDrag(PointerEvent& event) override { event.dragging = true; }  // short moves count, too
  void OnDrag(PointerEvent& event) override;
  COMPONENT(JoyStick, Component, myBackground, myButton, myDirection, myDefaultPos, myRadiusView, myDynamicRadius,
            myBgMin, myBgMax)

 private:
  float Radius() const;  // beyond which the base may follow the finger
  void MoveBaseToFinger(const Vector3& offset);
  void Hold(const PointerEvent& finger);
  void Release();

  Weak<Node> myBackground, myButton, myDirection;  // the base, and on it the knob and the arrow
  Weak<Node> myDefaultPos;                         // the base returns to this node when the finger leaves
  float myRadiusView = 80, myDynamicRadius = 160;
  Vector2 myBgMin{-10000, -10000}, myBgMax{10000, 10000};  // area in which the player can put a fixed base
  std::optional<PointerEvent> myFinger;  // the last event of the finger on the pad; none when no finger lies there
  bool myDown = false;                   // The finger holds the stick.
};

// Tells how the stick is moved.
class JoyStickMoveMsg : public SceneInstance<JoyStickMoveMsg> {
 public:
  Weak<JoyStick> myJoyStick;
  Event<> OnStart, OnStop;       // with each touch and release; OnStart also when the match's first walk begins
  Event<const Vector3&> OnMove;  // (x, 0, y) of the offset
  bool SecondaryMove = false;    // the finger is beyond the outer ring
  Event<> OnSecondaryMoveStart, OnSecondaryMoveEnd;

  void Created() override;
  COMPONENT(JoyStickMoveMsg, Component, myJoyStick, mySecondaryMoveRange, myStartRadius, Optional, mySecondaryEffect)

 private:
  void HandleOffset(Vector2 offset);
  void SetSecondaryMove(bool beyond);

  float mySecondaryMoveRange = 0;  // radius of the outer ring, in units of the screen; 0: there is none
  float myStartRadius = 10;        // must be passed once before anything moves
  Weak<UIEffectList> mySecondaryEffect;
  bool myStarted = false;
};

// Tells how the listed buttons are dragged, by which the character turns.
class JoystickTurnMsg : public SceneInstance<JoystickTurnMsg> {
 public:
  Event<const Vector3&> OnTurn;  // (x, 0, y) of a button's drag, in pixels
  Event<> OnTurnEnd;
  void AddBtn(const Weak<DragSkillButton>& btn);
  void RemoveBtn(const Weak<DragSkillButton>& btn);

  void Created() override;
  COMPONENT(JoystickTurnMsg, Component, myBtnList)

 private:
  List<Weak<DragSkillButton>> myBtnList;
};

// Takes the stick and its keys away while the character appears or is disabled, and while effects ask for it.
class JoystickVibible : public SceneInstance<JoystickVibible, GameUIBase> {
 public:
  Event<bool> OnVisibleUpdate;
  bool IsVisible() const { return myVisible; }
  void Hide();
  void Show();  // shows the stick again once Show has been called as often as Hide

  void Created() override;
  void Init() override;
  void MeUpdate(MyCharacter* preChar, MyCharacter* postChar) override;
  COMPONENT(JoystickVibible, GameUIBase, myContent)

 private:
  void UpdateVisible();
  Weak<Node> myContent;
  Weak<MyCharacter> myCharacter;
  int32_t myHideCount = 0;
  bool myVisible = true;
  Subscriptions mySubscriptions;
};
