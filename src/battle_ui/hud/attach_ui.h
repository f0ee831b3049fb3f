#pragma once
// What keeps a piece of the screen over something of the world.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"
#include "core/vector.h"

class BaseAction;
class Renderer;
class UGUITweener;

// Follows a node, in the late pass after the camera has moved.
class AttachToObjUI : public Component {
 public:
  // From the node to this widget, in units of the world: its axes turn with the camera, and it grows with the node.
  Vector3 myOffset;
  bool myUseUIOffset = false;       // myOffset is in units of the screen instead
  bool myAttachAABB = false;        // follows the middle of myAttachRenderer instead of the node
  Weak<Renderer> myAttachRenderer;  // the body of a fallen character, which lies beside its node

  Node* AttachObject() const { return myAttachObject.get(); }
  void SetAttachObject(Node* object);  // goes there at once
  void UpdateUI();                     // goes to where the node is now, if this widget is shown
  virtual void UpdatePosition();
  void Started() override;
  static constexpr LateStep kLateStep = LateStep::Widgets;  // the pushes before it may move the node far
  void LateFrame() override;
  COMPONENT(AttachToObjUI, Component, myOffset, myUseUIOffset, myAttachAABB)

 private:
  Weak<Node> myAttachObject;
};

// Keeps an AttachToObjUI that hangs over a hero close to his head when the camera shows him from the side, as after a
// goal. The offsets are authored for the view from above that one plays with. From the side they would look longer.
class StaysAtHead : public Component {
 public:
  void EachFrame() override;
  COMPONENT(StaysAtHead, Component, myAttach)

 private:
  Weak<AttachToObjUI> myAttach;
  std::optional<float> myHeight;  // as it is authored, in units of the world
};

// Stays over a fixed place of the world.
class AttachToWorldPosUI : public Component {
 public:
  Vector3 myPos;
  void UpdateUI();
  virtual void UpdatePosition();
  void Started() override;
  void LateFrame() override;
  COMPONENT(AttachToWorldPosUI, Component, myPos)
};

// Sits exactly where the name and the bar of the character that it is attached to are.
class AttachCountDownCharacterUI : public AttachToObjUI {
 public:
  void Started() override;
  void AttachUI();
  void UpdatePosition() override;
  COMPONENT(AttachCountDownCharacterUI, AttachToObjUI)

 private:
  Weak<Node> myAttachTransform;
};

// Holds all that hangs over one character (name, bars, title), and hides it while the character isn't to be found by
// it.
class AttachToCharacterUI : public Component {
 public:
  Weak<Node> myMainNode;   // name and bars
  Weak<Node> myTitleNode;  // the title, which is shown alone for some seconds after the character has appeared
  virtual void Init(MyCharacter& character);
  bool IsAttachedTo(const MyCharacter& character) const { return myCharacter == &character; }
  void UpdateRoofHide(bool hide);
  void UpdateVisible();
  COMPONENT(AttachToCharacterUI, Component, myMainNode, myAttach, Optional, myTitleNode)

 protected:
  Weak<AttachToObjUI> myAttach;
  Weak<MyCharacter> myCharacter;

 private:
  void FollowBody();  // a fallen body lies beside the node of its character
  // Some actions hide the character's name and bars as long as they run. Called at their beginning and end.
  void SetHideReason(BaseAction& action, bool running);
  Routine ShowTitle(float delayTime);
  // Whether an action of that kind runs, and hides name and bars. myHide counts for foes only.
  bool myCovered = false, myAppear = false, myDisable = false, myHide = false, myAimSkill = false;
  bool mySkillTransfer = false, myAttachToOther = false;
  bool myRoofHide = false;  // the character is below a roof, and the player's own isn't
  bool myShowingTitle = false;
  RoutineSlot ieShowTitle;
  Subscriptions mySubscriptions;
};

// What an effect puts on the screen for a while, with a way in and a way out.
class InOutObject : public Component {
 public:
  virtual void In() {}
  virtual void Out() {}
  COMPONENT(InOutObject, Component)
};

class TweenInOutObject : public InOutObject {
 public:
  void In() override;
  void Out() override;
  COMPONENT(TweenInOutObject, InOutObject, myTweenIn, myTweenOut)

 private:
  Weak<UGUITweener> myTweenIn, myTweenOut;
};
