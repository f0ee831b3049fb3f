#pragma once
// Plays the action records of one object: settles each new action against the running ones, advances them, and tells
// what the object is doing. Actions may end themselves and each other from any of their steps.

#include "battle/actions/base_action.h"
#include "engine/component.h"

class ActionAgent : public Component {
 public:
  // Each event names the agent's node first. Starts and ends are told only while that node is active.
  using ActionDel = Event<Node*, BaseAction&>;
  using ActionEndDel = Event<Node*, BaseAction&, bool>;  // true: the action was broken off
  ActionDel OnActionStart;
  ActionEndDel OnActionEnd;
  Event<Node*> OnActionStateChanged;  // once after a frame in which actions began or ran out
  Event<> OnActionLateUpdate;         // after each frame in which some run

  Weak<MyGameObject> myObject;  // if the template leaves it empty: the object of the same node
  // The object's records of what runs, which belong to the match. Null until the object shows an entity, and while
  // RefreshActions ends what runs.
  Ref<ActionHandler> myHandler;

  // ---- starting
  void DoAction(const Ref<ActionEntity>& entity);  // nothing happens for a null record
  void DoAction(const Ref<BaseAction>& action);
  bool CanDoAction(MyActionType type, MySubActionType subType = MySubActionType::None) const;
  bool IsDiscard(MyActionType type, MySubActionType subType) const;
  int32_t NewCookie() { return --myCurCookie; }  // cookies below 0: for records that the client makes itself
  void RefreshActions();                         // runs what the handler lists, instead of all that runs now

  // ---- ending. Nothing happens to what has ended already.
  void EndAction(BaseAction& action, bool isBreak, BaseAction* nextAction = nullptr);
  void EndActionByCookie(int32_t cookie, bool isbreak);  // never ends an action that the client has begun by itself
  void EndActionByEndInfo(const Ref<ActionEndInfo>& endInfo, bool isbreak);
  void EndActionByType(MyActionType actionType, bool isBreak);
  void ClearBut(const List<MyActionType>& typeList);
  void ClearAction();
  void OnRemove();  // the object leaves the match: its actions are dropped without their ends
  void ClearListener();

  void ActionChangeType(BaseAction& ba, MyActionType aType);
  void FireActionStart(BaseAction& action);

  // ---- what runs. The type Idle stands for nothing at all.
  bool IsCurrentIdle() const { return myCurrentActionList.empty(); }
  bool IsCurrentActionType(MyActionType actionType) const;
  bool IsCurrentOnlyActionType(MyActionType actionType) const;
  int32_t GetCurrentCountByActionType(MyActionType actionType) const;
  bool IsCurrentDie() const;
  bool IsCurrentMove() const;
  bool IsCurrentSkill() const;
  bool IsCurrentMovableSkill() const;
  bool HasCookiePlaying(int32_t cookie) const;

  // The oldest running action that fits; null if there is none.
  Ptr<BaseAction> GetActionByType(MyActionType actionType) const;
  Ptr<BaseAction> GetActionBySerType(int32_t serType) const;
  Ptr<BaseAction> GetActionByCookie(int32_t cookie) const;
  Ptr<class SkillAction> GetActionBySkillID(int32_t skillID) const;
  // The oldest running action that is a T, which may be an interface; null if there is none.
  template <class T>
  Ptr<T> GetAction() const {
    for (auto& action : myCurrentActionList)
      if (auto* found = action->As<T>()) return found;
    return nullptr;
  }
  template <class T>
  std::vector<T*> GetActions() const {  // they last until the next action ends
    std::vector<T*> all;
    for (auto& action : myCurrentActionList)
      if (auto* found = action->As<T>()) all.push_back(found);
    return all;
  }
  const List<Ref<BaseAction>>& Actions() const { return myCurrentActionList; }  // the oldest first

  void Created() override;
  void EachFrame() override;
  void LateFrame() override;
  void Destroyed() override;
  static constexpr LateStep kLateStep = LateStep::Attachments;
  COMPONENT(ActionAgent, Component, Optional, myObject)

 private:
  struct Pause {
    BaseAction *by, *paused;
  };
  void AddAction(const Ref<BaseAction>& ba);
  void RemoveAction(BaseAction& ba);
  List<Ref<BaseAction>> TakeAll();  // the newest first
  void ForgetRecord(int32_t cookie);
  void CountType(MyActionType type, int32_t change);
  void PauseAction(BaseAction& action, BaseAction& actionPaused);
  void CheckEndPauseAction(BaseAction& action);
  void FireActionEnd(BaseAction& action, bool isBreak);
  static Ref<ActionEndInfo> FindEndInfo(const BaseAction& action, int32_t cookie);

  List<Ref<BaseAction>> myCurrentActionList;
  Map<MyActionType, int32_t> myCurrentActionTypeDict;
  std::vector<Pause> myPauses;
  int32_t myCurCookie = 0;
  bool myActionStateChanged = false, myRemoved = false;
};
