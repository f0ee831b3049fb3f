#include "server/game/body.h"

#include "core/resouce_utils.h"
#include "model/action_mutex.h"
#include "model/character_entity.h"
#include "model/game_entity_manager.h"
#include "model/weapon_entities.h"
#include "protocol/msg_type.h"
#include "server/game/blow.h"
#include "server/game/fighter.h"

namespace sim {

static Json LoadActions() {
  // Members of the records that would have no effect here, nor on the clients.
  static constexpr std::string_view kUnused[] = {
      "AdditionAction",      "HideWeaponActionId", "EndActionId",    "SkillAttackPercent", "FirstHitTriggerIndex",
      "AttractedActionTime", "AttractedActionId",  "HitWallSkillId", "MoveIntervalMax",    "EndWhileHit",
      "SkillAttackValue",    "MoveIntervalMin",    "Range"};
  constexpr auto kFile = "AssetBundles/Config/Game/actions.json";
  auto table = Json::Parse(ResouceUtils::LoadText(kFile), kFile);
  for (auto& [id, entry] : table.AsObject()) {
    auto* record = entry.Find("Record");
    if (!record) continue;
    for (auto name : kUnused)
      if (record->Find(name)) LogUtils::Error("{}: this game server makes no use of {} in action {}", kFile, name, id);
  }
  return table;
}

Ref<ActionEntity> NewAction(int32_t actionId) {
  static const Json table = LoadActions();
  auto* entry = table.Find(std::to_string(actionId));
  auto* kind = entry ? entry->Find("Class") : nullptr;
  auto* type = kind ? ClassInfo::Find(kind->AsString() + "ActionEntity", ClassOf<ActionEntity>()) : nullptr;
  if (!type) throw AccessError("no action has the id " + std::to_string(actionId));
  auto action = Ref<GSerializable>(static_cast<GSerializable*>(type->create())).As<ActionEntity>();
  if (auto* record = entry->Find("Record")) MembersFromJson(*record, type->Members(), action.get());
  action->ActionId = actionId;
  return action;
}

static Ref<GameEntity> NewEntity(int32_t classId) {
  auto entity = GameEntityManager::CreateGameEntity(classId);
  if (!entity) throw AccessError("no entity is of the class " + std::to_string(classId));
  return entity;
}

Body::Body(Match& match, int32_t classId, Vector3 pos, Quaternion rot) : match(match), entity(NewEntity(classId)) {
  entity->Id = match.NewId();
  Place(pos);
  Face(rot);
  if (auto* acting = dynamic_cast<IActionHandleEntity*>(entity.get())) {  // Actions can run on it.
    if (entity.As<CharacterEntity>())
      acting->ActionHandler = New<ActionHandlerCharacter>();
    else if (entity.As<WeaponEntity>())
      acting->ActionHandler = New<ActionHandlerWeapon>();
    else
      acting->ActionHandler = New<ActionHandler>();
    myHandler = acting->ActionHandler.get();
    myHandler->Entity = entity.get();
  }
  match.game->AddEntity(entity);
}

void Body::AnnouncePose() {
  match.Announce<FixPosRotMsg>(MsgType::GAME_FIX_POS_ROT, [&](auto& msg) {
    msg.EntityId = Id();
    msg.Pos = Pos();
    msg.Rot = Rot();
  });
}

constexpr Vector3 kChest{0, 0.9f, 0};  // where blows land, above the ground

// By the index of the skill's step, clients look up what kind of hit it is: so they know whether `value` is taken from
// the health or added to it.
void Body::AnnounceHit(const Blow& blow, int32_t value) {
  match.Announce<HitMsg>(MsgType::GAME_HIT, [&](auto& msg) {
    msg.SkillId = blow.castId;
    msg.SkillClassId = blow.skill.ClassId;
    msg.SourceId = blow.source.Id();
    msg.TargetId = Id();
    msg.HitIndex = blow.index;
    msg.Pos = Pos() + kChest;
    msg.Dir = Towards(blow.from, Pos());
    msg.DamageValue = value;
    // Clients may have to end what they show of a flying part as soon as it hits.
    if (auto* track = dynamic_cast<const HitInfoTrack*>(&blow.Hit()); track && track->HandleEndClientTrigger)
      msg.UserObject = Filled<EndClientTrigger>([&](auto& end) { end.Id = blow.index; });
  });
}

void Body::AnnounceHit(const Hazard& by, int32_t damage) {
  if (by.skill) {  // `by` strikes as a fighter does, for example a car.
    match.Announce<HitMsg>(MsgType::GAME_HIT, [&](auto& msg) {
      msg.SkillClassId = by.skill->ClassId;
      msg.SourceId = by.body->Id();
      msg.TargetId = Id();
      msg.Pos = Pos() + kChest;
      msg.Dir = Towards(by.body->Pos(), Pos());
      msg.DamageValue = damage;
    });
    return;
  }
  match.Announce<SimpleHitMsg>(MsgType::GAME_SIMPLE_HIT, [&](auto& msg) {
    msg.TargetId = Id();
    msg.SourceId = Id();  // Clients give anger for what is done to a foe. By this, nobody gets any.
    msg.DamageValue = damage;
    msg.EffectId = by.effectId;
  });
}

// ---- actions

// Whether one of these rules holds between a running action and a new one. There is a table for their types and another
// for their sub-types.
static bool HasRule(const Action& running, MyActionType type, MySubActionType subType,
                    std::initializer_list<ActionBehaviour> rules) {
  auto holds = [&](ActionBehaviour rule) { return std::ranges::find(rules, rule) != rules.end(); };
  return holds(StateMutexManager::GetBehaviour(running.Type(), type)) ||
         holds(StateMutexManager::GetBehaviour(running.record->SubActionType, subType));
}

Action& Body::StartAction(const Ref<ActionEntity>& record, float seconds) {
  // End the running actions that exclude the new one. Clients do the same by themselves, but take each for complete
  // unless EndInfoList names it. We name those that had time left, except when only the end of a skill was left: that
  // skill has done its part, and doesn't count as broken off on the clients. An endless one has no time that could be
  // left: clients take it for complete, while here its onEnd hears `broken`.
  using enum ActionBehaviour;
  auto rulesThatEndIt = {Immediate, Discard, Merge};  // By all others both may run.
  for (auto& running : std::vector(myActions)) {      // a copy, as RemoveAction changes the list
    if (running->over || !HasRule(*running, record->ActionType, record->SubActionType, rulesThatEndIt)) continue;
    bool isEndOfSkill = running->Type() == MyActionType::SkillEnd || running->Type() == MyActionType::MovableSkillEnd;
    bool hasTimeLeft = running->until > match.Now();
    bool isEndless = running->until < 0;
    if (hasTimeLeft && !isEndOfSkill)
      record->EndInfoList.push_back(Filled<ActionEndInfo>([&](auto& end) { end.Cookie = running->Cookie(); }));
    RemoveAction(*running, /*broken=*/hasTimeLeft || isEndless);
  }

  record->Cookie = match.NewId();
  record->RelativeStartTime = match.Now();
  if (auto timed = record.As<TimedActionEntity>()) timed->Time = seconds;
  myHandler->Add(record);
  int32_t until = seconds < 0 ? -1 : match.Now() + ToMilliseconds(seconds);
  myActions.push_back(std::make_shared<Action>(Action{.record = record, .until = until}));
  match.AnnounceAction(Id(), record);
  return *myActions.back();
}

bool Body::Can(MyActionType type, MySubActionType subType) const {
  return std::ranges::none_of(
      myActions, [&](auto& running) { return HasRule(*running, type, subType, {ActionBehaviour::Discard}); });
}

Action* Body::Doing(MyActionType type) const {
  auto found = std::ranges::find(myActions, type, &Action::Type);
  return found == myActions.end() ? nullptr : found->get();
}

Action* Body::FindAction(int32_t cookie) const {
  auto found = std::ranges::find(myActions, cookie, &Action::Cookie);
  return found == myActions.end() ? nullptr : found->get();
}

void Body::EndAction(int32_t cookie, bool broken, Ref<ActionEndInfo> info) {
  auto* action = FindAction(cookie);
  if (!action) return;
  if (!info) info = New<ActionEndInfo>();
  info->Cookie = cookie;  // Announce writes the record at once, so a caller can use it for several actions.
  if (!action->told) {    // EndAll tells of all its actions by one message.
    match.Announce<ActionEndMsg>(MsgType::GAME_ACTION_END, [&](auto& msg) {
      msg.EntityId = Id();
      msg.EndInfo = info;
      msg.Isbreak = broken;
    });
  }
  RemoveAction(*action, broken);
}

void Body::EndAction(MyActionType type, Ref<ActionEndInfo> info) {
  while (auto* action = Doing(type)) EndAction(action->Cookie(), /*broken=*/true, info);
}

void Body::EndAll(std::initializer_list<MyActionType> but) {
  auto all = myActions;
  std::erase_if(all, [&](auto& action) { return std::ranges::find(but, action->Type()) != but.end(); });
  if (all.empty()) return;
  match.Announce<ActionEndListMsg>(MsgType::GAME_ACTION_END_LIST, [&](auto& msg) {
    msg.EntityId = Id();
    for (auto& action : all) {
      action->told = true;  // If something ends it before the loop below does, it isn't announced again.
      msg.EndInfoList.push_back(Filled<ActionEndInfo>([&](auto& end) { end.Cookie = action->Cookie(); }));
    }
  });
  for (auto& action : all) RemoveAction(*action, /*broken=*/true);
}

void Body::EndSilently(MyActionType type) {
  while (auto* action = Doing(type)) RemoveAction(*action, /*broken=*/true);
}

// Ends the action on the server. Clients are told by the callers, or know it by themselves.
void Body::RemoveAction(Action& action, bool broken) {
  if (action.over) return;
  action.over = true;
  auto found = std::ranges::find(myActions, &action, &std::shared_ptr<Action>::get);
  auto keepAlive = *found;  // `action` must outlive its onEnd.
  myActions.erase(found);
  myHandler->Actions.Remove(action.record);
  if (action.onEnd) action.onEnd(broken);
}

Ref<ActionEndInfo> Body::EndInfoHere() const {
  return Filled<PosActionEndInfo>([&](auto& end) {
    end.Pos = Pos();
    end.Rot = Rot();
  });
}

void Body::Step() {
  if (myActions.empty()) return;
  // A copy, since an action may start or end others.
  for (auto& action : std::vector(myActions)) {
    if (action->over) continue;
    bool isDone = action->onStep && action->onStep(match.SecondsSince(action->record->RelativeStartTime));
    if (isDone) action->until = match.Now();
    bool isDue = action->until >= 0 && match.Now() >= action->until;
    if (!action->over && isDue) EndAction(action->Cookie(), /*broken=*/false);
  }
}

}  // namespace sim
