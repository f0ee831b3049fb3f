// Kinds that decide at their start whether one other effect runs, which one, and on whom. Each is one row: what it
// chooses, who is the child's parent, and when it ends itself.
//
// An effect runs on its source, which is always there when these kinds start. It may also have a target, and a parent
// skill: the cast that has started it.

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
  // Which trigger is the parent of the started effect, so that the effect has its speed, and may end with it: this
  // trigger itself, or the one that has started it. StarterElseSelf is the starter or, if that is gone, this trigger.
  enum Parent { Self, Starter, StarterElseSelf };
  struct Choice {
    std::optional<Weak<Node>> effect;  // to be started; null for none; absent: the condition doesn't hold
    Parent parent = Starter;
    // This trigger ends as soon as it has started the effect; false: it lasts until something else ends it.
    bool endsOnceStarted = false;
    bool endsIfNotStarted = true;              // this trigger ends if the condition doesn't hold
    std::optional<Weak<Node>> source, target;  // absent: those of this effect; with a source of null nothing starts
    Ref<TriggerParams> param;
  };
  struct {
    TriggerRun child;
  } run;
  virtual Choice Choose() = 0;
  void OnTriggerStart() override;
  TRIGGER(WrapBase, BaseTrigger)

 protected:
  static std::optional<Weak<Node>> OnlyIf(bool holds, Weak<Node> child) {
    return holds ? std::optional(child) : std::nullopt;
  }
  static std::optional<Weak<Node>> ItemOrNone(const Prefabs& children, int index) {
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

// Starts the effect that the derived trigger has chosen, if it has chosen one, and then perhaps ends itself.
void WrapBase::OnTriggerStart() {
  Choice choice = Choose();
  if (!choice.effect) {
    if (choice.endsIfNotStarted) EndAndDestroy();
    return;
  }
  BaseTrigger* parent = this;
  if (choice.parent == Starter) parent = OwnParent();
  if (choice.parent == StarterElseSelf) parent = OwnParentElseSelf();
  run.child = TriggerManager::ExecuteTrigger(*choice.effect, choice.source.value_or(mySource()),
                                             choice.target.value_or(myTarget()), myParentObject(),
                                             choice.param ? choice.param : myParam(), parent);
  if (choice.endsOnceStarted) EndAndDestroy();
}

// ---- chosen by what the source does

// Starts the effect if the source does one of the actions; with myTriggerInAction false, if it does none of them.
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
  return {.effect = OnlyIf(inAction == myTriggerInAction, myTrigger),
          .parent = Self,
          .endsOnceStarted = myAutoDestroy,
          .endsIfNotStarted = myAutoDestroy};
}

// Starts an effect on the other one of two characters of whom one controls the other.
struct WrapControlBase : WrapBase {
  Weak<Node> myTrigger;
  bool myAutoDestroy = true;
  Choice ChooseFor(const Weak<MyCharacter>& other) const;
  COMPONENT(WrapControlBase, WrapBase, myTrigger, myAutoDestroy)
};
REGISTER_COMPONENT(WrapControlBase)
WrapBase::Choice WrapControlBase::ChooseFor(const Weak<MyCharacter>& other) const {
  return {.effect = OnlyIf(bool(other), myTrigger),
          .endsOnceStarted = myAutoDestroy,
          .endsIfNotStarted = myAutoDestroy || !mySourceCharacter(),  // Only characters have partners.
          .source = NodeOf(other)};
}

// The source controls somebody. The effect runs on that character.
struct WrapBeenControlTrigger : WrapControlBase {
  Choice Choose() override { return ChooseFor(Partner(MyActionType::Control, &ControlAction::myBeenControlCharacter)); }
  COMPONENT(WrapBeenControlTrigger, WrapControlBase)
};
// Somebody controls the source. The effect runs on the controller.
struct WrapControlTrigger : WrapControlBase {
  Choice Choose() override { return ChooseFor(Partner(MyActionType::BeenControl, &BeenControlAction::myController)); }
  COMPONENT(WrapControlTrigger, WrapControlBase)
};
REGISTER_COMPONENT(WrapBeenControlTrigger)
REGISTER_COMPONENT(WrapControlTrigger)

// Starts the effect on the mount that the source rides. If there is none yet, this may wait for it.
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
  return {.effect = OnlyIf(bool(Mount()), myTrigger),
          .endsOnceStarted = myAutoDestroy,
          .endsIfNotStarted = !waits,
          .source = NodeOf(Mount())};
}

Routine WrapBeenRideTrigger::WaitForMount() {
  co_await Until([&] { return Mount() || !mySourceCharacter(); });
  co_await NextFrame();  // The rider has taken his seat by then.
  OnTriggerStart();      // chooses again, now with the mount
}

// ---- chosen by what the source is

// Each of myClassIds has its effect at the same index of myTriggers. Other objects get none.
struct WrapEntityClassIdTrigger : WrapBase {
  List<int32_t> myClassIds;
  Prefabs myTriggers;
  Choice Choose() override;
  COMPONENT(WrapEntityClassIdTrigger, WrapBase, myClassIds, myTriggers)
};
REGISTER_COMPONENT(WrapEntityClassIdTrigger)
WrapBase::Choice WrapEntityClassIdTrigger::Choose() {
  auto object = mySource()->Get<MyGameObject>();
  return {ItemOrNone(myTriggers, object ? myClassIds.IndexOf(object->myClassId()) : -1)};
}

// Each of myTypes has its effect at the same index of myTriggers. Other objects get the default one, if there is any.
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
  auto listed = ItemOrNone(myTriggers, myTypes.IndexOf(object->myEntity->Info()->EntityType));
  return {listed ? listed : OnlyIf(bool(myDefaultTrigger), myDefaultTrigger)};
}

ENUM(FactionSourceType, SourceCharacter, ParentSkill, ParamSourceFaction, WeaponSource)

// Starts one effect for the player's own side and another one for enemies; none if the side isn't known.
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
// The side of whomever the template names; none if he doesn't exist.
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
  return {.effect = OnlyIf(faction.has_value(), faction == MeManager::Faction() ? myMeTrigger : myEnemyTrigger),
          .parent = StarterElseSelf,
          .endsOnceStarted = myImmediatelyEnd,
          .endsIfNotStarted = myImmediatelyEnd};
}

void WrapFactionTrigger::OnTriggerEnd() {
  if (myEndSubTriggerWhenEnd) run.child.End();
}

// Starts the effect only if the source is the player's own character. With myMeControl the controller of the source
// counts in its place, if it has one.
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
  return {.effect = OnlyIf(IsMainCharacter(deciding), myTrigger), .endsOnceStarted = myAutoDestroy};
}

void WrapMeTrigger::OnTriggerEnd() {
  if (myEndSubTriggerWhileEnd) run.child.End(Info().myEndImmediate);
}

// ---- chosen by the source's weapon

// Starts the effect if the source holds one of these weapons.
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
  return {.effect = OnlyIf(weapon && myWeaponList.contains(weapon->myClassId()), myTrigger),
          .parent = StarterElseSelf,
          .endsOnceStarted = myAutoDestroy};
}

// Starts the effect on the weapon in the source's hand, if there is one.
struct WrapWeaponTrigger : WrapBase {
  Weak<Node> myTrigger;
  bool myAutoDestroy = true;
  Choice Choose() override;
  COMPONENT(WrapWeaponTrigger, WrapBase, myTrigger, myAutoDestroy)
};
REGISTER_COMPONENT(WrapWeaponTrigger)
WrapBase::Choice WrapWeaponTrigger::Choose() {
  auto* weapon = TriggerKit::WeaponInHand(mySourceCharacter());
  return {.effect = OnlyIf(weapon, myTrigger), .endsOnceStarted = myAutoDestroy, .source = NodeOf(weapon)};
}

// ---- effects that take or get a parameter

// Each level of a status has its own effect. Without the parameter "status_level" none is started.
struct WrapStatusLevelTrigger : WrapBase {
  Prefabs myLevelTrigger;
  bool myAutoDestroy = true;
  Choice Choose() override;
  COMPONENT(WrapStatusLevelTrigger, WrapBase, myLevelTrigger, myAutoDestroy)
};
REGISTER_COMPONENT(WrapStatusLevelTrigger)
WrapBase::Choice WrapStatusLevelTrigger::Choose() {
  return {.effect = ItemOrNone(myLevelTrigger, Param<int32_t>("status_level").value_or(-1)),
          .parent = StarterElseSelf,
          .endsOnceStarted = myAutoDestroy};
}

// Starts an effect that flies along one of the tracks; its TrackAnimationTrigger takes the name from the parameter.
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
  // Other effects may share these parameters. The child reads its track at once, so a later one can replace it.
  auto param = myParam() ? myParam() : TriggerParams::Of();
  param->Set("track", myTracks[static_cast<size_t>(RandomUtils::Range(0, myTracks.Count()))]);
  return {.effect = myTrigger, .parent = StarterElseSelf, .endsOnceStarted = myAutoDestroy, .param = param};
}

// ---- effects that run on somebody else

// Starts the effect on whoever uses the skill, instead of on this effect's own source. If he is gone, nothing starts.
struct WrapSkillSourceTrigger : WrapBase {
  Weak<Node> myTrigger;
  Choice Choose() override;
  COMPONENT(WrapSkillSourceTrigger, WrapBase, myTrigger)
};
REGISTER_COMPONENT(WrapSkillSourceTrigger)
WrapBase::Choice WrapSkillSourceTrigger::Choose() {
  auto skill = ParentSkillEntity();
  if (!skill) return {};
  return {.effect = myTrigger, .source = NodeOf(GameObjectManager::Find(skill->SourceInfo.Id))};
}

// Starts the effect from the target on the source. Without a target nothing starts.
struct WrapSourceTargetTrigger : WrapBase {
  Weak<Node> myTrigger;
  Choice Choose() override;
  COMPONENT(WrapSourceTargetTrigger, WrapBase, myTrigger)
};
REGISTER_COMPONENT(WrapSourceTargetTrigger)
WrapBase::Choice WrapSourceTargetTrigger::Choose() {
  return {.effect = myTrigger, .source = myTarget(), .target = mySource()};
}

ENUM(TriggerActor, TriggerSource, TriggerTarget, SkillSource, SkillTarget, MeTarget, TeamMinHp, TeamTarget, TeamDie,
     EnemyNear, EnemyFar, EnemyMinHp, EnemyMinHpValue)

// Starts the effect from this one's source on the object for which the actor stands.
struct WrapTrigger : WrapBase {
  Weak<Node> myTriggerPrefab;
  TriggerActor myTriggerActor = TriggerActor::TriggerTarget;
  Weak<Node> GetObjByTriggerActor(TriggerActor actor) const;
  Choice Choose() override;
  COMPONENT(WrapTrigger, WrapBase, myTriggerPrefab, myTriggerActor)
};
REGISTER_COMPONENT(WrapTrigger)
// The object that `actor` stands for; null if there is none. The actors without a case here aren't in use.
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

WrapBase::Choice WrapTrigger::Choose() {
  return {.effect = myTriggerPrefab, .target = GetObjByTriggerActor(myTriggerActor)};
}
