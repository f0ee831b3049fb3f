#pragma once
// The badges that tell the player that something waits for him. A feature's own badge only says when it shows:
//
//   class MailRedPoint : public RedPoint {
//     void HandlePlayerUpdate() override { MyEventManager::OnMailUpdate.Add(this, &MailRedPoint::Refresh); Refresh(); }
//     void Refresh() { Show(HasUnreadMail()); }
//     COMPONENT(MailRedPoint, RedPoint)
//   };

#include "engine/world.h"
#include "ui/player_ui_base.h"

class Picture;
struct Player;

// Besides these, each seasonal event has its id as a trigger, which is never saved.
ENUM(RedPointTrigger, None, NewFans, SystemMessage, CelebrationStart = 600)
ENUM(RedPointType, Mark, New)

struct IRedPoint {
  virtual ~IRedPoint() = default;
  virtual bool CanShow() = 0;
  virtual RedPointType GetRedPointType() = 0;
  virtual int32_t WaitingCount() { return CanShow() ? 1 : 0; }  // how many things it stands for
};

// A flag for each trigger; the saved ones outlast a restart.
class RedPointManager : public SceneInstance<RedPointManager> {
 public:
  MulAction<RedPointTrigger, bool> OnTriggerUpdate;
  void SetTrigger(RedPointTrigger trigger, bool value, bool save);
  bool GetTrigger(RedPointTrigger trigger) const { return myConditionDict.Get(trigger); }
  static Text GetKey(std::string_view name);  // absent without a player
  void PlayerUpdateHandler();

  void Created() override;
  COMPONENT(RedPointManager, Component)

 private:
  Map<RedPointTrigger, bool> myConditionDict;
};

// One badge for a group of badges. If any of them is a mark it shows a mark, else "new".
class RootRedPoint : public Component {
 public:
  // Nodes with an IRedPoint. A RedPoint that has this group as its root adds itself.
  List<Weak<Node>> myPoints;
  bool myCanShow = true;
  Event<> OnValueChanged;  // before the badge is shown or hidden, so that a listener can still set myCanShow
  void ValueChanged();
  int32_t WaitingCount() const;  // of all badges of the group
  COMPONENT(RootRedPoint, Component, myObj, myNewObj, myCanShow, Optional, myPoints)

 private:
  Weak<Node> myObj, myNewObj;
};

// Stands on a button with a RootRedPoint. Once the player has looked into the button's window, its badge rests until
// more waits there than he has left behind. At his next login what still waits calls him again.
// Where the window has several pages, and other buttons lead to those, `myPage` names the node of this button's page.
// The player has looked into it if it is the shown one when the window closes.
class RestingRedPoint : public Component {
 public:
  void Started() override;
  COMPONENT(RestingRedPoint, Component, myWindow, myPage)

 private:
  int32_t& SeenCount() const;
  void Update();
  void HandleWindowClosed(Node& window);
  Text myWindow;                     // its name
  Text myPage;                       // empty when the whole window counts
  int32_t myLastCount = 0;           // what waited when the badge changed last
  const Player* myRecord = nullptr;  // the player's record at that time
};

// The base of badges. Show() switches myRedObj and the picture on its own node, and tells the group above.
class RedPoint : public PlayerUIBase, public IRedPoint {
 public:
  Event<> OnEnableChanged;
  bool CanShow() override { return myEnable; }
  RedPointType GetRedPointType() override { return myRedPointType; }
  COMPONENT(RedPoint, PlayerUIBase, myRedPointType, Optional, myRootRedPoint, myRedObj)

 protected:
  void Show(bool enable);
  Weak<RootRedPoint> myRootRedPoint;  // If it isn't set, the nearest one above this node is used.
  Weak<Node> myRedObj;
  RedPointType myRedPointType = RedPointType::Mark;

 private:
  bool myEnable = false;
};

// Shows while any of its triggers is set.
class MultiRedPointMsg : public RedPoint {
 public:
  List<RedPointTrigger> myTriggers;
  void CheckEnable();
  int32_t WaitingCount() override;
  void Enabled() override;
  void Started() override;
  COMPONENT(MultiRedPointMsg, RedPoint, myTriggers, myLevelLimit)

 private:
  void HandlePlayerUpdate() override;
  void TriggerUpdateHandler(RedPointTrigger trigger, bool value);
  void PlayerLevelUpdateHandler(Player& player);
  int32_t myLevelLimit = 0;
};

// Shows "new" while its trigger is set.
class RedPointMsg : public MultiRedPointMsg {
 public:
  void Created() override;
  COMPONENT(RedPointMsg, MultiRedPointMsg, myTrigger)

 private:
  RedPointTrigger myTrigger = RedPointTrigger::None;
};

// A click on its node sets a trigger.
class RPClickTrigger : public Component {
 public:
  void Started() override;
  COMPONENT(RPClickTrigger, Component, myTrigger, myLevelLimit, myClickValue)

 private:
  void ClickHandler(Node&);
  RedPointTrigger myTrigger = RedPointTrigger::None;
  int32_t myLevelLimit = 0;
  bool myClickValue = true;
};
