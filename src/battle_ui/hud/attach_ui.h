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
  Vector3 myOffset;            // in the world, turned with the camera and scaled with the node
  bool myUseUIOffset = false;  // or in units of the screen
  bool myAttachAABB = false;   // follows the middle of that renderer instead
  Weak<Renderer> myAttachRenderer;

  Node* AttachObject() const { return myAttachObject.get(); }
  void SetAttachObject(Node* object);  // goes there at once
  void UpdateUI();
  virtual void UpdatePosition();
  void Started() override;
  static constexpr LateStep kLateStep = LateStep::Widgets;  // the pushes before it may move the node far
  void LateFrame() override;
  COMPONENT(AttachToObjUI, Component, myOffset, myUseUIOffset, myAttachAABB)

 private:
  Weak<Node> myAttachObject;
};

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

// Holds all that hangs over one character, and knows when it isn't to be seen.
class AttachToCharacterUI : public Component {
 public:
  Weak<Node> myMainNode, myTitleNode;
  virtual void Init(MyCharacter& character);
  bool IsAttachedTo(const MyCharacter& character) const { return myCharacter == &character; }
  void UpdateRoofHide(bool hide);
  void UpdateVisible();
  COMPONENT(AttachToCharacterUI, Component, myMainNode, myAttach, Optional, myTitleNode)

 protected:
  Weak<AttachToObjUI> myAttach;
  Weak<MyCharacter> myCharacter;

 private:
  void FollowBody();  // where it has fallen
  void SetHideReason(BaseAction& action, bool running);
  Routine ShowTitle(float delayTime);
  bool myCovered = false, myAppear = false, myDisable = false, myHide = false, myAimSkill = false;
  bool myRoofHide = false, mySkillTransfer = false, myAttachToOther = false, myShowingTitle = false;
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
