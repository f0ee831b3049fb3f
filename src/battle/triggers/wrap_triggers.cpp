// Kinds that decide at their start whether one other effect runs, which one, and on whom. Each is one row: what it
// chooses, who is the child's parent, and when it ends itself.

#include "battle/actions/action_agent.h"
#include "battle/actions/action_kit.h"
#include "battle/actions/ride_actions.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/my_character.h"
#include "battle/objects/weapon.h"
#include "battle/skills/skill_scenario.h"
#include "battle/triggers/trigger_kit.h"
#include "core/random_utils.h"
#include "model/moving_entities.h"

using Prefabs = List<Weak<Node>>;

struct WrapBase : BaseTrigger {
  // The child's parent trigger: this one, the one that has started this one, or if that is gone this one.
  enum Parent { Self, Own, OwnElseSelf };
  struct Choice {
    std::optional<Weak<Node>> child;  // effect to start; absent: the condition doesn't hold
    Parent parent = Own;
    bool endsAfterChild = false, endsWithout = true;
    std::optional<Weak<Node>> source, target;  // absent: the same as of this effect
    Ref<TriggerParams> param;
  };
  struct {
    TriggerRun child;
  } run;
  virtual Choice Choose() = 0;
  void OnTriggerStart() override;
  TRIGGER(WrapBase, BaseTrigger)

 protected:
  static std::optional<Weak<Node>> If(bool holds, Weak<Node> child) {
    return holds ? std::optional(child) : std::nullopt;
  }
  static std::optional<Weak<Node>> At(const Prefabs& children, int index) {
    return children.HasIndex(index) ? std::optional(children[static_cast<size_t>(index)]) : std::nullopt;
  }
  template <class T>
  static Weak<Node> NodeOf(const T& component) {
    return component ? component->node : nullptr;
  }
  // The character that the source's running action of a type names.
  template <class Action>
  Weak<MyCharacter> Partner(MyActionType type, Weak<MyCharacter> Action::* partner) const {
    auto running = mySourceCharacter() ? mySourceCharacter()->myActionAgent->GetActionByType(type) : nullptr;
    auto* action = running ? running->As<Action>() : nullptr;
    return action ? action->*partner : nullptr;
  }
};
REGISTER_COMPONENT(WrapBase)

// Starts the effect that the kind has chosen, if it has chosen one, and ends this one unless the kind wants it to go
// on.
void WrapBase::OnTriggerStart() {
  Choice wrap = Choose();
  if (wrap.child) {
    BaseTrigger* parent = wrap.parent == Own ? OwnParent() : OwnParentElseSelf();
    run.child = TriggerManager::ExecuteTrigger(
        *wrap.child, wrap.source.value_or(mySource()), wrap.target.value_or(myTarget()), myParentObject(),
        wrap.param ? wrap.param : myParam(), wrap.parent == Self ? this : parent);
  }
  if (wrap.child ? wrap.endsAfterChild : wrap.endsWithout) EndAndDestroy();
}

// ---- by what the source does

struct WrapActionTrigger : WrapBase {
  List<MyActionType> myActionTypes;
  bool myTriggerInAction = false, myAutoDestroy = true;
  Weak<Node> myTrigger;
  Choice Choose() override;
  COMPONENT(WrapActionTrigger, WrapBase, myActionTypes, myTriggerInAction, myTrigger, myAutoDestroy)
};
REGISTER_COMPONENT(WrapActionTrigger)
WrapBase::Choice WrapActionTrigger::Choose() {
  auto* actions = TriggerKit::ActionAgentOf(mySource());
  if (!actions) return {};
  bool inAction = std::ranges::any_of(myActionTypes, [&](auto type) { return actions->IsCurrentActionType(type); });
  // The effect runs if the source does one of the actions; with myTriggerInAction false, if it does none of them.
  return {.child = If(inAction == myTriggerInAction, myTrigger),
          .parent = Self,
          .endsAfterChild = myAutoDestroy,
          .endsWithout = myAutoDestroy};
}

// Starts an effect on the partner: the controller of a character, or the character that somebody controls.
struct WrapControlBase : WrapBase {
  Weak<Node> myTrigger;
  bool myAutoDestroy = true;
  Choice On(const Weak<MyCharacter>& other) const;
  COMPONENT(WrapControlBase, WrapBase, myTrigger, myAutoDestroy)
};
REGISTER_COMPONENT(WrapControlBase)
WrapBase::Choice WrapControlBase::On(const Weak<MyCharacter>& other) const {
  return {.child = If(bool(other), myTrigger),
          .endsAfterChild = myAutoDestroy,
          .endsWithout = myAutoDestroy || !mySourceCharacter(),
          .source = NodeOf(other)};
}

struct WrapBeenControlTrigger : WrapControlBase {
  Choice Choose() override { return On(Partner(MyActionType::Control, &ControlAction::myBeenControlCharacter)); }
  COMPONENT(WrapBeenControlTrigger, WrapControlBase)
};
struct WrapControlTrigger : WrapControlBase {
  Choice Choose() override { return On(Partner(MyActionType::BeenControl, &BeenControlAction::myController)); }
  COMPONENT(WrapControlTrigger, WrapControlBase)
};
REGISTER_COMPONENT(WrapBeenControlTrigger)
REGISTER_COMPONENT(WrapControlTrigger)

struct WrapBeenRideTrigger : WrapBase {
  Weak<Node> myTrigger;
  bool myWaitBeenRideAppear = true, myAutoDestroy = true;
  Weak<MyCharacter> Mount() const { return Partner(MyActionType::Ride, &RideAction::myBeenRideCharacter); }
  Choice Choose() override;
  Routine WaitForMount();
  COMPONENT(WrapBeenRideTrigger, WrapBase, myTrigger, myWaitBeenRideAppear, myAutoDestroy)
};
REGISTER_COMPONENT(WrapBeenRideTrigger)
WrapBase::Choice WrapBeenRideTrigger::Choose() {
  bool waits = !Mount() && myWaitBeenRideAppear && mySourceCharacter();
  if (waits) Run(WaitForMount());
  return {.child = If(bool(Mount()), myTrigger),
          .endsAfterChild = myAutoDestroy,
          .endsWithout = !waits,
          .source = NodeOf(Mount())};
}
Routine WrapBeenRideTrigger::WaitForMount() {
  co_await Until([&] { return Mount() || !mySourceCharacter(); });
  co_await NextFrame();
  OnTriggerStart();  // chooses again, now with the mount
}

// ---- by what the source is

struct WrapEntityClassIdTrigger : WrapBase {
  List<int32_t> myClassIds;
  Prefabs myTriggers;
  Choice Choose() override;
  COMPONENT(WrapEntityClassIdTrigger, WrapBase, myClassIds, myTriggers)
};
REGISTER_COMPONENT(WrapEntityClassIdTrigger)
WrapBase::Choice WrapEntityClassIdTrigger::Choose() {
  auto object = mySource()->Get<MyGameObject>();
  return {At(myTriggers, object ? myClassIds.IndexOf(object->myClassId()) : -1)};
}

struct WrapEntityTypeTrigger : WrapBase {
  List<EntityType> myTypes;
  Prefabs myTriggers;
  Weak<Node> myDefaultTrigger;
  Choice Choose() override;
  COMPONENT(WrapEntityTypeTrigger, WrapBase, myTypes, myTriggers, myDefaultTrigger)
};
REGISTER_COMPONENT(WrapEntityTypeTrigger)
WrapBase::Choice WrapEntityTypeTrigger::Choose() {
  auto object = mySource()->Get<MyGameObject>();
  if (!object || !object->myEntity) return {};
  auto listed = At(myTriggers, myTypes.IndexOf(object->myEntity->Info()->EntityType));
  // Without a default nothing is started for other types, and this trigger ends.
  return {listed ? listed : If(bool(myDefaultTrigger), myDefaultTrigger)};
}

ENUM(FactionSourceType, SourceCharacter, ParentSkill, ParamSourceFaction, WeaponSource)

struct WrapFactionTrigger : WrapBase {
  Weak<Node> myMeTrigger, myEnemyTrigger;
  bool myImmediatelyEnd = true, myEndSubTriggerWhenEnd = false;
  FactionSourceType myFactionSource = FactionSourceType::SourceCharacter;
  std::optional<int32_t> Faction() const;
  Choice Choose() override;
  void OnTriggerEnd() override;
  COMPONENT(WrapFactionTrigger, WrapBase, myImmediatelyEnd, myEndSubTriggerWhenEnd, myFactionSource, Optional,
            myMeTrigger, myEnemyTrigger)
};
REGISTER_COMPONENT(WrapFactionTrigger)
std::optional<int32_t> WrapFactionTrigger::Faction() const {
  auto of = [](const IBattleObject* object) { return object ? std::optional(object->GetFaction()) : std::nullopt; };
  switch (myFactionSource) {
    case FactionSourceType::SourceCharacter:
      return of(mySourceCharacter().get());
    case FactionSourceType::ParentSkill:
      return of(myParentSkill() ? myParentSkill()->mySourceBattleObject() : nullptr);
    case FactionSourceType::ParamSourceFaction:
      return Param<int32_t>("source_faction");
    case FactionSourceType::WeaponSource:
      if (auto weapon = mySource()->Get<Weapon>()) return weapon->GetSourceFaction();
  }
  return std::nullopt;
}
WrapBase::Choice WrapFactionTrigger::Choose() {
  auto faction = Faction();
  return {.child = If(faction.has_value(), faction == MeManager::Faction() ? myMeTrigger : myEnemyTrigger),
          .parent = OwnElseSelf,
          .endsAfterChild = myImmediatelyEnd,
          .endsWithout = myImmediatelyEnd};
}
void WrapFactionTrigger::OnTriggerEnd() {
  if (myEndSubTriggerWhenEnd) run.child.End();
}

struct WrapMeTrigger : WrapBase {
  Weak<Node> myTrigger;
  bool myAutoDestroy = true, myEndSubTriggerWhileEnd = false, myMeControl = false;
  Choice Choose() override;
  void OnTriggerEnd() override;
  COMPONENT(WrapMeTrigger, WrapBase, myTrigger, myAutoDestroy, myEndSubTriggerWhileEnd, myMeControl)
};
REGISTER_COMPONENT(WrapMeTrigger)
WrapBase::Choice WrapMeTrigger::Choose() {
  auto controller = myMeControl ? Partner(MyActionType::BeenControl, &BeenControlAction::myController) : nullptr;
  auto deciding = controller ? controller : mySourceCharacter();
  return {.child = If(IsMainCharacter(deciding), myTrigger), .endsAfterChild = myAutoDestroy};
}
void WrapMeTrigger::OnTriggerEnd() {
  if (myEndSubTriggerWhileEnd) run.child.End(Info().myEndImmediate);
}

// ---- by its weapon

struct WrapHasWeaponTrigger : WrapBase {
  List<int32_t> myWeaponList;
  Weak<Node> myTrigger;
  bool myAutoDestroy = true;
  Choice Choose() override;
  COMPONENT(WrapHasWeaponTrigger, WrapBase, myWeaponList, myTrigger, myAutoDestroy)
};
REGISTER_COMPONENT(WrapHasWeaponTrigger)
WrapBase::Choice WrapHasWeaponTrigger::Choose() {
  auto* weapon = TriggerKit::WeaponInHand(mySourceCharacter());
  return {.child = If(weapon && myWeaponList.contains(weapon->myClassId()), myTrigger),
          .parent = OwnElseSelf,
          .endsAfterChild = myAutoDestroy};
}

struct WrapWeaponTrigger : WrapBase {
  Weak<Node> myTrigger;
  bool myAutoDestroy = true;
  Choice Choose() override;
  COMPONENT(WrapWeaponTrigger, WrapBase, myTrigger, myAutoDestroy)
};
REGISTER_COMPONENT(WrapWeaponTrigger)
WrapBase::Choice WrapWeaponTrigger::Choose() {
  auto* weapon = TriggerKit::WeaponInHand(mySourceCharacter());
  return {.child = If(weapon, myTrigger), .endsAfterChild = myAutoDestroy, .source = NodeOf(weapon)};
}

// ---- by and with parameters

struct WrapStatusLevelTrigger : WrapBase {
  Prefabs myLevelTrigger;
  bool myAutoDestroy = true;
  Choice Choose() override;
  COMPONENT(WrapStatusLevelTrigger, WrapBase, myLevelTrigger, myAutoDestroy)
};
REGISTER_COMPONENT(WrapStatusLevelTrigger)
WrapBase::Choice WrapStatusLevelTrigger::Choose() {
  return {.child = At(myLevelTrigger, Param<int32_t>("status_level").value_or(-1)),
          .parent = OwnElseSelf,
          .endsAfterChild = myAutoDestroy};
}

struct WrapMultiTrackTrigger : WrapBase {
  Weak<Node> myTrigger;
  List<Text> myTracks;
  bool myAutoDestroy = true;
  Choice Choose() override;
  COMPONENT(WrapMultiTrackTrigger, WrapBase, myTrigger, myTracks, myAutoDestroy)
};
REGISTER_COMPONENT(WrapMultiTrackTrigger)
WrapBase::Choice WrapMultiTrackTrigger::Choose() {
  if (myTracks.empty()) return {};
  auto param = myParam() ? myParam() : TriggerParams::Of();
  param->Set("track", myTracks[static_cast<size_t>(RandomUtils::Range(0, myTracks.Count()))]);
  return {.child = myTrigger, .parent = OwnElseSelf, .endsAfterChild = myAutoDestroy, .param = param};
}

// ---- on somebody else

struct WrapSkillSourceTrigger : WrapBase {
  Weak<Node> myTrigger;
  Choice Choose() override;
  COMPONENT(WrapSkillSourceTrigger, WrapBase, myTrigger)
};
REGISTER_COMPONENT(WrapSkillSourceTrigger)
WrapBase::Choice WrapSkillSourceTrigger::Choose() {
  auto skill = ParentSkillEntity();
  if (!skill) return {};
  return {.child = myTrigger, .source = NodeOf(GameObjectManager::Find(skill->SourceInfo.Id))};
}

struct WrapSourceTargetTrigger : WrapBase {
  Weak<Node> myTrigger;
  Choice Choose() override;
  COMPONENT(WrapSourceTargetTrigger, WrapBase, myTrigger)
};
REGISTER_COMPONENT(WrapSourceTargetTrigger)
WrapBase::Choice WrapSourceTargetTrigger::Choose() {
  return {.child = myTrigger, .source = myTarget(), .target = mySource()};
}

ENUM(TriggerActor, TriggerSource, TriggerTarget, SkillSource, SkillTarget, MeTarget, TeamMinHp, TeamTarget, TeamDie,
     EnemyNear, EnemyFar, EnemyMinHp, EnemyMinHpValue)

struct WrapTrigger : WrapBase {
  Weak<Node> myTriggerPrefab;
  TriggerActor myTriggerActor = TriggerActor::TriggerTarget;
  Weak<Node> GetObjByTriggerActor(TriggerActor actor) const;
  Choice Choose() override;
  COMPONENT(WrapTrigger, WrapBase, myTriggerPrefab, myTriggerActor)
};
REGISTER_COMPONENT(WrapTrigger)
Weak<Node> WrapTrigger::GetObjByTriggerActor(TriggerActor actor) const {
  switch (actor) {
    case TriggerActor::TriggerSource:
      return mySource();
    case TriggerActor::TriggerTarget:
      return myTarget();
    case TriggerActor::SkillSource:
      return myParentAttacker();
    case TriggerActor::SkillTarget:
      return myParentSkill() ? myParentSkill()->mySkillTarget : nullptr;
    default:
      return {};
  }
}
// Runs the effect from this one's source on the chosen object.
WrapBase::Choice WrapTrigger::Choose() {
  return {.child = myTriggerPrefab, .target = GetObjByTriggerActor(myTriggerActor)};
}
