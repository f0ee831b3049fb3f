#include "battle/actions/action_agent.h"

#include "battle/actions/skill_actions.h"
#include "battle/objects/my_game_object.h"
#include "engine/register_component.h"
#include "model/action_mutex.h"

REGISTER_COMPONENT(ActionAgent)

namespace {

// Ending one action may end others, so whoever ends several walks a copy.
List<Ref<BaseAction>> NewestFirst(const List<Ref<BaseAction>>& actions) {
  return {std::make_reverse_iterator(actions.end()), std::make_reverse_iterator(actions.begin())};
}

// Whether a running action with this behaviour towards a new one ends when that starts. With Discard it refuses the new
// one; when the server starts that all the same, the running one gives way.
bool Ends(ActionBehaviour behaviour) {
  using enum ActionBehaviour;
  return behaviour == Immediate || behaviour == Discard || behaviour == Merge;
}

template <class F>
Ptr<BaseAction> First(const List<Ref<BaseAction>>& actions, F fits) {
  for (auto& action : actions)
    if (fits(*action)) return action.get();
  return nullptr;
}

}  // namespace

// An object that does nothing needs no frames.
void ActionAgent::Created() { SetEnabled(!IsCurrentIdle()); }

// ---- starting

// Starts the action that this record describes. The match keeps the record, so that a refresh can start it again.
void ActionAgent::DoAction(const Ref<ActionEntity>& entity) {
  if (!entity) return;
  myHandler->Actions.push_back(entity);
  if (auto action = ActionUtils::CreateActionByEntity(entity, *this)) DoAction(action);
}

// Starts an action. The rules of state_mutex.csv say which of the running ones it ends or pauses.
void ActionAgent::DoAction(const Ref<BaseAction>& action) {
  // A hidden object does nothing. The handler has the record already, and the next refresh starts it.
  if (!node->IsActive()) return;
  for (auto& running : NewestFirst(myCurrentActionList)) {
    if (running->IsEnd()) continue;
    auto byType = StateMutexManager::GetBehaviour(running->myType(), action->myType());
    if (Ends(byType) || Ends(StateMutexManager::GetBehaviour(running->mySubType(), action->mySubType()))) {
      // The new record may tell how it ends the running action. That one then counts as broken off.
      running->myEndInfo = FindEndInfo(*action, running->myCookie());
      EndAction(*running, /*isBreak=*/bool(running->myEndInfo), action.get());
    } else if (byType == ActionBehaviour::Pause) {  // The rules of the subtypes know no pauses.
      PauseAction(*action, *running);
    }
  }

  AddAction(action);
  action->StartAction();
  myActionStateChanged = true;
}

// What a new action tells about the end of the running one with this cookie. Null if it tells nothing.
Ref<ActionEndInfo> ActionAgent::FindEndInfo(const BaseAction& action, int32_t cookie) {
  for (auto& info : action.myEntity->EndInfoList)
    if (info && info->Cookie == cookie) return info;
  return nullptr;
}

bool ActionAgent::CanDoAction(MyActionType type, MySubActionType subType) const {
  return node->IsActive() && !IsDiscard(type, subType);
}

// Whether a running action refuses a new one of these types.
bool ActionAgent::IsDiscard(MyActionType type, MySubActionType subType) const {
  return std::ranges::any_of(myCurrentActionList, [&](auto& running) {
    return StateMutexManager::GetBehaviour(running->myType(), type) == ActionBehaviour::Discard ||
           StateMutexManager::GetBehaviour(running->mySubType(), subType) == ActionBehaviour::Discard;
  });
}

// Ends all that runs, and starts what the handler's records list. Called when the object begins to show an entity, also
// after a reconnect: the entity has come with the records of actions that run already.
void ActionAgent::RefreshActions() {
  auto handler = std::exchange(myHandler, nullptr);  // Without it EndAction leaves the records in their list.
  for (auto& action : NewestFirst(myCurrentActionList)) EndAction(*action, /*isBreak=*/false);
  myHandler = handler;
  if (!handler) return;
  for (auto& entity : List(handler->Actions)) {
    // An action that has just been started may have ended this one.
    if (!entity || !handler->Actions.contains(entity)) continue;
    auto action = ActionUtils::CreateActionByEntity(entity, *this);  // also sets the record's Handler again
    if (!action) continue;
    // The server has settled already which of these run side by side, so DoAction and its rules aren't asked.
    action->myRestored = true;
    AddAction(action);
    action->StartAction();
  }
}

// ---- ending

void ActionAgent::EndAction(BaseAction& action, bool isBreak, BaseAction* nextAction) {
  Ref<BaseAction> kept(&action);                    // The action lives until its end has been told.
  if (!myCurrentActionList.contains(kept)) return;  // The action has ended already.
  if (myHandler) myHandler->Actions.Remove(action.myEntity);
  CheckEndPauseAction(action);  // What it has paused goes on.
  RemoveAction(action);
  action.EndAction(isBreak, nextAction);
  FireActionEnd(action, isBreak);
  action.myEntity->Handler = nullptr;  // Until now listeners could still ask the record for its match and time.
}

void ActionAgent::EndActionByCookie(int32_t cookie, bool isbreak) {
  if (cookie < 0) return;  // The client has begun such an action by itself, and ends it by EndAction.
  if (auto action = GetActionByCookie(cookie))
    EndAction(*action, isbreak);
  else
    ForgetRecord(cookie);
}

// `endInfo` names the action by its cookie, and may tell where the action leaves its object.
void ActionAgent::EndActionByEndInfo(const Ref<ActionEndInfo>& endInfo, bool isbreak) {
  auto action = GetActionByCookie(endInfo->Cookie);
  if (!action) return ForgetRecord(endInfo->Cookie);
  action->myEndInfo = endInfo;
  EndAction(*action, isbreak);
}

// Forgets a record that never became an action. Otherwise the next refresh would start it again.
void ActionAgent::ForgetRecord(int32_t cookie) {
  if (!myHandler || myRemoved) return;  // The records of an object that has left the match stay as they are.
  if (auto record = myHandler->Remove(cookie)) record->Handler = nullptr;
}

void ActionAgent::EndActionByType(MyActionType actionType, bool isBreak) {
  if (!myCurrentActionTypeDict.contains(actionType)) return;
  for (auto& action : NewestFirst(myCurrentActionList))
    if (action->myType() == actionType) EndAction(*action, isBreak);
}

// Breaks off all actions except those of the listed types, before a new round begins.
void ActionAgent::ClearBut(const List<MyActionType>& typeList) {
  for (auto& action : NewestFirst(myCurrentActionList)) {
    if (typeList.contains(action->myType())) continue;
    // Without this, EndAction would resume what this action has paused. But nothing of the last round shall go on: most
    // of it ends here as well, and an action of a listed type stays paused.
    std::erase_if(myPauses, [&](auto& pause) { return action == pause.by; });
    EndAction(*action, /*isBreak=*/true);
  }
}

// Breaks off all actions, and forgets the records. The end of an action may start another one, so this goes on until
// nothing runs, instead of walking a copy.
void ActionAgent::ClearAction() {
  while (!IsCurrentIdle()) EndAction(*myCurrentActionList.front(), /*isBreak=*/true);
  // Records that never became an action are still there. The next refresh would start them.
  if (!myHandler) return;
  for (auto& record : myHandler->Actions)
    if (record) record->Handler = nullptr;
  myHandler->Actions.clear();
}

// The object leaves the match. Its actions are dropped without their EndImpl, which is for an object that goes on: it
// would still move the object, for instance. But listeners hear that the actions have ended.
void ActionAgent::OnRemove() {
  // From now on ForgetRecord leaves the records of the actions alone. They go with the record of the object.
  myRemoved = true;
  for (auto& action : TakeAll()) {
    action->Abandon(/*withScene=*/false);
    FireActionEnd(*action, /*isBreak=*/true);
  }
}

// The object goes with its scene. Nobody is told any more.
void ActionAgent::Destroyed() {
  ClearListener();
  for (auto& action : TakeAll()) {
    action->Abandon(/*withScene=*/true);
    action->EndWeakReferences();  // From now on a Weak of the action reads as none, as after any other end.
  }
}

// Empties the lists, and gives what has been running, the newest first.
List<Ref<BaseAction>> ActionAgent::TakeAll() {
  myCurrentActionTypeDict.clear();
  myPauses.clear();
  auto running = std::exchange(myCurrentActionList, {});
  return NewestFirst(std::move(running));
}

void ActionAgent::ClearListener() {
  OnActionStart.Clear();
  OnActionEnd.Clear();
  OnActionStateChanged.Clear();
}

// ---- the list of what runs, and what pauses what

void ActionAgent::AddAction(const Ref<BaseAction>& ba) {
  CountType(ba->myType(), /*change=*/1);
  myCurrentActionList.push_back(ba);
  SetEnabled(true);  // From now on the actions need frames.
}

void ActionAgent::RemoveAction(BaseAction& ba) {
  CountType(ba.myType(), /*change=*/-1);
  myCurrentActionList.Remove(Ref(&ba));
  if (IsCurrentIdle()) SetEnabled(false);  // An agent without actions needs no frames.
}

// An action goes into another phase, as a skill does after its strike. Other actions may then run beside it.
void ActionAgent::ActionChangeType(BaseAction& ba, MyActionType aType) {
  CountType(aType, /*change=*/1);
  CountType(ba.myType(), /*change=*/-1);
  ba.myEntity->ActionType = aType;
}

void ActionAgent::CountType(MyActionType type, int32_t change) {
  auto& count = myCurrentActionTypeDict[type];
  count += change;
  if (count <= 0) myCurrentActionTypeDict.erase(type);
}

// `actionPaused` rests until `action` has ended.
void ActionAgent::PauseAction(BaseAction& action, BaseAction& actionPaused) {
  myPauses.push_back({&action, &actionPaused});
  if (!actionPaused.myPaused) {
    actionPaused.myPaused = true;
    actionPaused.PauseAction();
  }
}

// An action goes on once the last of those that have paused it has ended.
void ActionAgent::CheckEndPauseAction(BaseAction& action) {
  List<Ref<BaseAction>> freed;
  for (auto& pause : myPauses)
    if (pause.by == &action) freed.emplace_back(pause.paused);
  std::erase_if(myPauses, [&](auto& pause) { return pause.by == &action || pause.paused == &action; });
  for (auto& paused : freed) {
    if (std::ranges::any_of(myPauses, [&](auto& pause) { return paused == pause.paused; })) continue;
    paused->myPaused = false;
    paused->ResumeAction();
  }
}

// ---- the frame

// Advances the running actions, the newest first, and ends those that are over.
void ActionAgent::EachFrame() {
  for (size_t i = myCurrentActionList.size(); i-- > 0;) {
    if (i >= myCurrentActionList.size()) continue;  // One update may end several actions.
    Ref<BaseAction> action = myCurrentActionList[i];
    action->UpdateAction();
    if (action->IsEnd() || !action->ShouldEnd()) continue;
    EndAction(*action, /*isBreak=*/false);
    myActionStateChanged = true;
  }
}

// OnActionStateChanged is raised once, however many actions DoAction has started and however many have run out in this
// frame. It isn't raised for what RefreshActions starts, nor for what others end. If no action is left, the agent gets
// no frames any more (RemoveAction), and raises it when it has an action again.
void ActionAgent::LateFrame() {
  if (myActionStateChanged) {
    myActionStateChanged = false;
    OnActionStateChanged(node);
  }
  OnActionLateUpdate();
}

void ActionAgent::FireActionStart(BaseAction& action) {
  if (node->IsActive()) OnActionStart(node, action);
}

void ActionAgent::FireActionEnd(BaseAction& action, bool isBreak) {
  if (node->IsActive()) Guard([&] { OnActionEnd(node, action, isBreak); });
  action.EndWeakReferences();  // From now on a Weak of the action reads as none.
}

// ---- what runs

bool ActionAgent::IsCurrentActionType(MyActionType actionType) const {
  return actionType == MyActionType::Idle ? IsCurrentIdle() : myCurrentActionTypeDict.contains(actionType);
}

bool ActionAgent::IsCurrentOnlyActionType(MyActionType actionType) const {
  return IsCurrentActionType(actionType) && myCurrentActionTypeDict.size() <= 1;
}

int32_t ActionAgent::GetCurrentCountByActionType(MyActionType actionType) const {
  return myCurrentActionTypeDict.Get(actionType);
}

bool ActionAgent::IsCurrentDie() const { return IsCurrentActionType(MyActionType::Die); }
bool ActionAgent::IsCurrentMove() const {
  return IsCurrentActionType(MyActionType::Move) || IsCurrentActionType(MyActionType::NavMove);
}

bool ActionAgent::IsCurrentSkill() const { return IsCurrentActionType(MyActionType::Skill) || IsCurrentMovableSkill(); }
bool ActionAgent::IsCurrentMovableSkill() const { return IsCurrentActionType(MyActionType::MovableSkill); }
bool ActionAgent::HasCookiePlaying(int32_t cookie) const { return bool(GetActionByCookie(cookie)); }

Ptr<BaseAction> ActionAgent::GetActionByType(MyActionType actionType) const {
  return First(myCurrentActionList, [=](auto& action) { return action.myType() == actionType; });
}

// `serType` is the type code of the action's record.
Ptr<BaseAction> ActionAgent::GetActionBySerType(int32_t serType) const {
  return First(myCurrentActionList, [=](auto& action) { return action.myEntity->GetOpCode() == serType; });
}

Ptr<BaseAction> ActionAgent::GetActionByCookie(int32_t cookie) const {
  return First(myCurrentActionList, [=](auto& action) { return action.myCookie() == cookie; });
}

// `skillID` is the class id of the skill.
Ptr<SkillAction> ActionAgent::GetActionBySkillID(int32_t skillID) const {
  for (auto* skill : GetActions<SkillAction>())
    if (skill->GetSkillID() == skillID) return skill;
  return nullptr;
}
