// Kinds that play and change animations, and what states of an animation do by themselves.
//
// An effect runs on its source, which is always there at the start and may be gone later. It may also have a target,
// and a parent skill: the cast that has started it. Its template fills the members that the line TRIGGER or COMPONENT
// lists. `run` holds what changes during a run, and is new at each start. KeepRunningIf ends the effect unless its
// condition holds, and returns whether it does.

#include "battle/objects/animation_controller.h"
#include "battle/objects/weapon.h"
#include "battle/skills/skill_scenario.h"
#include "battle/triggers/trigger_kit.h"
#include "engine/renderer.h"
#include "lobby/extra_animation_manager.h"
#include "lobby/ui_models.h"

// What triggers and states ask of the animator of its node. They may end in any order: when the last one has, the
// animator is as it was before the first.
struct AnimatorOverrides : Component {
  struct Override {
    const Component* by;       // the trigger or state that asks for the change, and will take it back
    float speed = 1;           // a factor
    bool playsUnseen = false;  // The animation goes on while no camera sees it.
    bool enabled = false;      // The animator is switched on, if it was off.
  };
  static void Add(Animator& animator, Override wish);
  static void Remove(const Weak<Animator>& animator, const Component* by);
  COMPONENT(AnimatorOverrides, Component)

 private:
  void Apply(Animator& animator);
  std::vector<Override> myOverrides;
  float mySpeed = 1, myAppliedSpeed = 1;
  std::optional<Animator::Culling> myCulling;  // speed and culling that the animator had before the first override
  bool mySwitchedOn = false;
};
REGISTER_COMPONENT(AnimatorOverrides)

void AnimatorOverrides::Add(Animator& animator, Override wish) {
  auto* overrides = animator.node->GetOrAdd<AnimatorOverrides>();
  overrides->myOverrides.push_back(wish);
  overrides->Apply(animator);
}

void AnimatorOverrides::Remove(const Weak<Animator>& animator, const Component* by) {
  auto overrides = animator ? animator->node->Get<AnimatorOverrides>() : nullptr;
  if (overrides && std::erase_if(overrides->myOverrides, [&](auto& wish) { return wish.by == by; }))
    overrides->Apply(*animator);
}

// Gives the animator what all overrides together ask for. It has the product of their speeds, and is played out of
// sight, or switched on, if at least one of them wants that. Without overrides it is as before.
void AnimatorOverrides::Apply(Animator& animator) {
  if (animator.speed != myAppliedSpeed) mySpeed = animator.speed;  // somebody else has set it meanwhile
  animator.speed = mySpeed;
  for (auto& wish : myOverrides) animator.speed *= wish.speed;
  myAppliedSpeed = animator.speed;

  if (std::ranges::any_of(myOverrides, &Override::playsUnseen)) {
    if (!myCulling) {
      myCulling = animator.culling;
      animator.culling = Animator::Culling::AlwaysAnimate;
    }
  } else if (myCulling) {
    animator.culling = *myCulling;
    myCulling.reset();
  }

  if (std::ranges::any_of(myOverrides, &Override::enabled)) {
    mySwitchedOn |= !animator.IsEnabled();
    animator.SetEnabled(true);
  } else if (mySwitchedOn) {
    mySwitchedOn = false;
    animator.SetEnabled(false);
  }
}

// Plays a state on the source, of whatever kind that is.
struct StatePlayer : BaseTrigger {
  Text myStateName;
  float myTransitionTime = -1;     // seconds; below 0: the usual ones
  float myFastForwardTime = 0;     // seconds of the state that are left out
  bool myUseWeaponPostfix = true;  // plays the state that goes with the weapon in hand, as "idle_gun" for "idle"
  bool myForcePlay = false;        // The state goes on while no camera sees it.
  bool myMutex = true;             // A source has only one effect with this at a time: the next one ends it.
  int32_t myLayer = 0;
  struct {
    Weak<Animator> animator;
    // The source's model, if this effect lets it be animated off the screen, too. Null if it does so by itself.
    Weak<ModelRenderer> animatedOffscreen;
    float late = 0;         // seconds by which the effect has begun too late on this client
    bool finished = false;  // The state has been played to its end.
  } run;
  void CrossFade(const Text& state, bool useWeaponPostfix, float transition, float offset);
  void PlayDefault(const Text& state, bool useWeaponPostfix);
  TRIGGER(StatePlayer, BaseTrigger, myStateName, myTransitionTime, myFastForwardTime, myUseWeaponPostfix, myLayer,
          myForcePlay, myMutex)
};
REGISTER_COMPONENT(StatePlayer)

// Null if the source is no character.
static Weak<AnimationControllerBase> ControllerOf(const BaseTrigger& trigger) {
  return trigger.mySourceCharacter() ? trigger.mySourceCharacter()->myAnimationController : nullptr;
}

// Seconds of a state that has just been asked for; 0 if the animator lacks it.
static float LengthOf(const Animator& animator, std::string_view state, int32_t layer, float transition) {
  if (layer < 0 || layer >= animator.LayerCount()) return 0;
  // During a transition the new state is the next one; without a transition it is the present one already.
  if (auto next = animator.NextState(layer); !next.name.empty()) return next.length;
  auto now = animator.CurrentState(layer);
  return transition == 0 || now.Is(state) ? now.length : 0;
}

// A character's controller plays the state; any other source has only an animator. `useWeaponPostfix`: characters play
// the state that goes with the weapon in hand. `offset`: seconds left out at the beginning of the state.
void StatePlayer::CrossFade(const Text& state, bool useWeaponPostfix, float transition, float offset) {
  if (transition < 0) transition = AnimationControllerBase::DEF_TRANSITION_TIME;
  if (auto controller = ControllerOf(*this))
    controller->CrossFade(useWeaponPostfix ? controller->AnimName(state) : state, transition, myLayer, offset);
  else if (run.animator && run.animator->HasState(state, myLayer))
    run.animator->CrossFade(state, transition, myLayer, offset);
}

// Goes back to the state that the source plays without the effect.
void StatePlayer::PlayDefault(const Text& state, bool useWeaponPostfix) {
  if (!run.animator || state.empty()) return;
  // Of the default states only "idle" differs by the weapon in hand.
  bool differs = useWeaponPostfix && myLayer == 0 && state == "idle";
  CrossFade(state, /*useWeaponPostfix=*/differs, AnimationControllerBase::DEF_TRANSITION_TIME, /*offset=*/0);
}

// Plays a state once. If the effect ends earlier, the default state follows.
struct AnimationTrigger : StatePlayer {
  bool myUpdateWhenOffscreen = false, myAutoDestroy = true;
  Text myAnimatorDefAnim = "idle";
  float myOverrideAnimLength = -1;  // seconds until the effect ends; below 0: as long as the state lasts
  void OnTriggerFastForward(float time) override { run.late += time; }
  void OnTriggerStart() override;
  void OnTriggerEnd() override;
  COMPONENT(AnimationTrigger, StatePlayer, myUpdateWhenOffscreen, myAnimatorDefAnim, myOverrideAnimLength,
            myAutoDestroy)
};
REGISTER_COMPONENT(AnimationTrigger)

void AnimationTrigger::OnTriggerStart() {
  // This comes first, as the effect that it ends goes back to the default state.
  if (myMutex) EndOthersOnSource(ClassOf<AnimationTrigger>());
  float skippedByParam = Param<float>("fastForwardTime").value_or(0);
  Text state = myStateName.empty() ? Param<Text>("anim_name").value_or("") : myStateName;
  run.animator = TriggerKit::AnimatorOf(mySource());
  if (!KeepRunningIf(bool(run.animator))) return;

  // The animators of characters are always on; those of other things may be off.
  AnimatorOverrides::Add(
      *run.animator, {.by = this, .speed = SpeedScale(), .playsUnseen = myForcePlay, .enabled = !mySourceCharacter()});

  // An effect that has started too late skips the time that it has missed, too.
  float skipped = (skippedByParam > 0 ? skippedByParam : myFastForwardTime) + run.late * SpeedScale();
  CrossFade(state, myUseWeaponPostfix, myTransitionTime, skipped);

  if (auto model = myUpdateWhenOffscreen ? mySource()->GetBelow<ModelRenderer>() : nullptr) {
    if (!model->updateWhenOffscreen) {
      model->updateWhenOffscreen = true;
      run.animatedOffscreen = model;
    }
  }

  run.animator->Step(0);                       // applies the new state in this frame already
  if (!myAutoDestroy || !IsRunning()) return;  // What the new state starts by itself may have ended this effect.

  float time = myOverrideAnimLength;  // The template means these seconds as they are, at any speed.
  if (time < 0) time = LengthOf(*run.animator, state, myLayer, myTransitionTime) / SpeedScale();
  After(time, [this] {
    run.finished = true;
    EndAndDestroy();
  });
}

void AnimationTrigger::OnTriggerEnd() {
  if (run.animatedOffscreen) run.animatedOffscreen->updateWhenOffscreen = false;
  // A state that was cut short is followed by the default one.
  if (!run.finished) PlayDefault(myAnimatorDefAnim, /*useWeaponPostfix=*/true);
  AnimatorOverrides::Remove(run.animator, this);
}

// Seconds by which an animator is moved on at once, so that a new state is seen in the same frame already.
static constexpr float kFirstStep = 0.02f;

// Plays a state, and holds a parameter, for as long as the effect runs.
struct AnimationDurationTrigger : StatePlayer {
  Text myParameterName, myAnimatorDefAnim;
  float mySpeed = 1;
  bool myPlayDefAnimOnlyBreak = false;
  void OnTriggerStart() override;
  void OnTriggerEnd() override;
  COMPONENT(AnimationDurationTrigger, StatePlayer, myParameterName, mySpeed, myAnimatorDefAnim, myPlayDefAnimOnlyBreak)
};
REGISTER_COMPONENT(AnimationDurationTrigger)

// Sets a parameter of the source's animator. A character may have another body by now, which then gets it.
static void SetParameter(const BaseTrigger& trigger, const Weak<Animator>& animator, const Text& name, bool value) {
  Animator* now = trigger.mySourceCharacter() ? TriggerKit::AnimatorOf(trigger.mySource()) : animator.get();
  if (now && !name.empty()) now->SetParameter(name, value);
}

void AnimationDurationTrigger::OnTriggerStart() {
  // All kinds that play a state count as an AnimationTrigger here, so that each of them ends the one before.
  if (myMutex) EndOthersOnSource(ClassOf<AnimationTrigger>());
  run.animator = TriggerKit::AnimatorOf(mySource());
  if (!KeepRunningIf(bool(run.animator))) return;
  // The animators of characters are always on. Another thing's animator stays on after this effect.
  if (!mySourceCharacter()) run.animator->SetEnabled(true);
  SetParameter(*this, run.animator, myParameterName, /*value=*/true);
  if (!myStateName.empty()) CrossFade(myStateName, myUseWeaponPostfix, myTransitionTime, myFastForwardTime);
  AnimatorOverrides::Add(*run.animator, {.by = this, .speed = mySpeed * SpeedScale(), .playsUnseen = myForcePlay});
  if (myTransitionTime == 0) run.animator->Step(kFirstStep);
}

void AnimationDurationTrigger::OnTriggerEnd() {
  AnimatorOverrides::Remove(run.animator, this);
  SetParameter(*this, run.animator, myParameterName, /*value=*/false);
  // With myPlayDefAnimOnlyBreak the default state is only played if the skill has been broken off.
  if (!myPlayDefAnimOnlyBreak || (myParentSkill() && myParentSkill()->IsBreak))
    PlayDefault(myAnimatorDefAnim, myUseWeaponPostfix);
}

// `share` is the transition's length as a share of the present state's; below 0 there is no transition.
static void CrossFadeShare(Animator& animator, const Text& state, float share, int32_t layer) {
  if (animator.HasState(state, layer)) animator.CrossFadeNormalized(state, std::max(0.f, share), layer);
}

// Plays a state of the effect that has started this one.
struct AnimationParentTrigger : BaseTrigger {
  Text myStateName;
  float myTransitionTime = -1;
  int32_t myLayer = 0;
  void OnTriggerStart() override;
  COMPONENT(AnimationParentTrigger, BaseTrigger, myStateName, myTransitionTime, myLayer)
};
REGISTER_COMPONENT(AnimationParentTrigger)

void AnimationParentTrigger::OnTriggerStart() {
  auto animator = Info().ParentRun ? Info().ParentRun->node->GetBelow<Animator>() : nullptr;
  if (!KeepRunningIf(bool(animator))) return;
  // The first layer that has the state, or else the last one.
  int32_t layer = 0;
  while (layer + 1 < animator->LayerCount() && !animator->HasState(myStateName, layer)) ++layer;
  CrossFadeShare(*animator, myStateName, myTransitionTime, layer);
  // myLayer only tells which layer's state gives the effect its length.
  After(LengthOf(*animator, myStateName, myLayer, myTransitionTime) / SpeedScale(), [this] { EndAndDestroy(); });
}

// Plays a state of the skill's assistant: the one that is nearest to the skill's direction.
struct AnimationAssistDirTrigger : BaseTrigger {
  float myTransitionTime = -1;
  int32_t myAnimLayer = 0;
  List<Vector3> SupportDir = {{0, 0, 1}, {0, 0, -1}, {1, 0, 0},  {-1, 0, 0},
                              {1, 0, 1}, {-1, 0, 1}, {1, 0, -1}, {-1, 0, -1}};
  List<Text> myAnimationNames = {"dao_F", "dao_B", "dao_R", "dao_L", "dao_FR", "dao_FL", "dao_BR", "dao_BL"};
  bool myMutex = true;  // A source has only one effect with this at a time: the next one ends it.
  struct {
    Weak<Animator> animator;
  } run;
  void OnTriggerStart() override;
  void OnTriggerEnd() override { AnimatorOverrides::Remove(run.animator, this); }
  TRIGGER(AnimationAssistDirTrigger, BaseTrigger, myTransitionTime, myAnimLayer, SupportDir, myAnimationNames, myMutex)
};
REGISTER_COMPONENT(AnimationAssistDirTrigger)

void AnimationAssistDirTrigger::OnTriggerStart() {
  // All kinds that play a state count as an AnimationTrigger here, so that each of them ends the one before.
  if (myMutex) EndOthersOnSource(ClassOf<AnimationTrigger>());
  auto assistant = TriggerKit::Assistant(*this);
  if (auto object = TriggerKit::Get<IAnimatorObject>(assistant)) run.animator = object->GetAnimator();
  if (!KeepRunningIf(bool(run.animator))) return;
  // The direction of the skill, as the assistant sees it.
  Vector3 ahead = assistant->Rotation().Inverse() * myParentSkill()->node->Forward();
  auto nearest = std::ranges::min_element(SupportDir, {}, [&](Vector3 dir) { return Vector3::Angle(dir, ahead); });
  // myAnimationNames has one state for each of the directions, in the same order.
  const Text& state = myAnimationNames[static_cast<size_t>(nearest - SupportDir.begin())];
  AnimatorOverrides::Add(*run.animator, {.by = this, .enabled = true});
  CrossFadeShare(*run.animator, state, myTransitionTime, myAnimLayer);
  After(LengthOf(*run.animator, state, myAnimLayer, myTransitionTime) / SpeedScale(), [this] { EndAndDestroy(); });
}

// Sets a parameter of the source's animator to EnableOnStart, and to false at the end of the effect.
struct AnimationParameterDurationTrigger : BaseTrigger {
  Text myParameterName;
  bool EnableOnStart = true, UpdateWeaponPostfix = false, myMutex = false;
  struct {
    Weak<Animator> animator;
  } run;
  void OnTriggerStart() override;
  void OnTriggerEnd() override { Set(false); }
  void Set(bool value);
  TRIGGER(AnimationParameterDurationTrigger, BaseTrigger, myParameterName, EnableOnStart, UpdateWeaponPostfix, myMutex)
};
REGISTER_COMPONENT(AnimationParameterDurationTrigger)

void AnimationParameterDurationTrigger::OnTriggerStart() {
  if (myMutex) EndOthersOnSource(GetClass());
  auto weapon = mySource()->Get<Weapon>();
  run.animator = weapon ? weapon->myAnimator : mySource()->Get<Animator>();
  // For a character Set finds the animator of his present body itself.
  if (KeepRunningIf(mySourceCharacter() || run.animator)) Set(EnableOnStart);
}

void AnimationParameterDurationTrigger::Set(bool value) {
  SetParameter(*this, run.animator, myParameterName, value);
  if (auto controller = ControllerOf(*this); controller && UpdateWeaponPostfix) controller->UpdateWeaponPostfix();
}

// Gives the source an animator for as long as the effect runs.
struct AnimationOnceTrigger : BaseTrigger {
  Ref<AnimatorTable> myAnimController;
  struct {
    Weak<Animator> animator;
  } run;
  void OnTriggerStart() override;
  void OnTriggerEnd() override;
  TRIGGER(AnimationOnceTrigger, BaseTrigger, myAnimController)
};
REGISTER_COMPONENT(AnimationOnceTrigger)

void AnimationOnceTrigger::OnTriggerStart() {
  run.animator = mySource()->Add<Animator>();
  run.animator->table = myAnimController;
  run.animator->Step(kFirstStep);
  run.animator->speed = SpeedScale();
}

void AnimationOnceTrigger::OnTriggerEnd() {
  if (run.animator) run.animator->Destroy();
}

// Imposes a pose on a character, in place of his weapon's.
struct AnimatorStateTrigger : BaseTrigger {
  Text myStatePostfix;       // is added to the names of his animations
  int32_t myStateIndex = 0;  // for the animator's parameter "weapon"
  void OnTriggerStart() override;
  void OnTriggerEnd() override;
  COMPONENT(AnimatorStateTrigger, BaseTrigger, myStatePostfix, myStateIndex)
};
REGISTER_COMPONENT(AnimatorStateTrigger)

void AnimatorStateTrigger::OnTriggerStart() {
  if (auto controller = ControllerOf(*this); KeepRunningIf(bool(controller)))
    controller->UpdateAnimatorState(myStatePostfix, myStateIndex);
}

void AnimatorStateTrigger::OnTriggerEnd() {
  if (auto controller = ControllerOf(*this)) controller->ResetAnimatorState();
}

// Stretches an animation of myOriginTime seconds over the time of a status.
struct ScaleAnimationTimeTrigger : BaseTrigger {
  float myOriginTime = 0;
  struct {
    Weak<Animator> animator;
  } run;
  void OnTriggerStart() override;
  void OnTriggerEnd() override { AnimatorOverrides::Remove(run.animator, this); }
  TRIGGER(ScaleAnimationTimeTrigger, BaseTrigger, myOriginTime)
};
REGISTER_COMPONENT(ScaleAnimationTimeTrigger)

void ScaleAnimationTimeTrigger::OnTriggerStart() {
  run.animator = TriggerKit::AnimatorOf(mySource());
  float time = Param<float>("status_time").value_or(0);
  if (KeepRunningIf(bool(run.animator)) && time > 0)
    AnimatorOverrides::Add(*run.animator, {.by = this, .speed = myOriginTime / time});
}

// Ends the emote that the source acts out.
struct CharacterDoExtraAnimationEndTrigger : BaseTrigger {
  void OnTriggerStart() override;
  COMPONENT(CharacterDoExtraAnimationEndTrigger, BaseTrigger)
};
REGISTER_COMPONENT(CharacterDoExtraAnimationEndTrigger)

void CharacterDoExtraAnimationEndTrigger::OnTriggerStart() {
  if (auto emotes = ExtraAnimationManager::Instance(); emotes && mySourceCharacter())
    emotes->DoEndAnimation(*mySourceCharacter());
  EndAndDestroy();
}

// ---- "behaviours" of a state

// An effect that begins with the state. It ends when the animator leaves the state, unless that is exactly at the
// state's end.
struct TriggerStateMachineBehaviour : StateBehaviour {
  Weak<Node> myTriggerPrefab;
  TriggerRun myTrigger;
  void OnStateEnter(Animator& animator, const Animator::StateInfo&, int) override;
  void OnStateExit(Animator&, const Animator::StateInfo& state, int) override;
  COMPONENT(TriggerStateMachineBehaviour, StateBehaviour, myTriggerPrefab)
};
REGISTER_COMPONENT(TriggerStateMachineBehaviour)

// The animator has come to this state: starts an effect on the character or, in a window, on the model that it moves.
void TriggerStateMachineBehaviour::OnStateEnter(Animator& animator, const Animator::StateInfo&, int) {
  Component* owner = animator.node->GetAbove<MyCharacter>().get();
  if (!owner) owner = animator.node->GetAbove<UIModel>().get();
  Node* object = owner ? owner->node : animator.node;
  myTrigger = TriggerManager::ExecuteTrigger(myTriggerPrefab, /*source=*/object, /*target=*/object);
}

void TriggerStateMachineBehaviour::OnStateExit(Animator&, const Animator::StateInfo& state, int) {
  bool isExactlyAtEnd = state.normalizedTime == 1;
  if (!isExactlyAtEnd) myTrigger.End();
}

// Switches the animator off as soon as it comes to this state.
struct AutoDisableAnimatorState : StateBehaviour {
  void OnStateEnter(Animator& animator, const Animator::StateInfo&, int) override;
  COMPONENT(AutoDisableAnimatorState, StateBehaviour)
};
REGISTER_COMPONENT(AutoDisableAnimatorState)
void AutoDisableAnimatorState::OnStateEnter(Animator& animator, const Animator::StateInfo&, int) {
  animator.SetEnabled(false);
}

// Lets the animation go on while no camera sees it.
struct ForcePlayAnimationBehaviour : StateBehaviour {
  void OnStateEnter(Animator& animator, const Animator::StateInfo&, int) override;
  void OnStateExit(Animator& animator, const Animator::StateInfo&, int) override;
  COMPONENT(ForcePlayAnimationBehaviour, StateBehaviour)
};
REGISTER_COMPONENT(ForcePlayAnimationBehaviour)

void ForcePlayAnimationBehaviour::OnStateEnter(Animator& animator, const Animator::StateInfo&, int) {
  AnimatorOverrides::Add(animator, {.by = this, .playsUnseen = true});
}

void ForcePlayAnimationBehaviour::OnStateExit(Animator& animator, const Animator::StateInfo&, int) {
  AnimatorOverrides::Remove(&animator, this);
}

// Stands at the states of emotes, and tells the manager of emotes when one begins and ends.
struct ExtraAnimationStateMachineBehaviour : StateBehaviour {
  void OnStateEnter(Animator& animator, const Animator::StateInfo&, int) override;
  void OnStateExit(Animator& animator, const Animator::StateInfo&, int) override;
  COMPONENT(ExtraAnimationStateMachineBehaviour, StateBehaviour)
};
REGISTER_COMPONENT(ExtraAnimationStateMachineBehaviour)

void ExtraAnimationStateMachineBehaviour::OnStateEnter(Animator& animator, const Animator::StateInfo&, int) {
  auto character = animator.node->GetAbove<MyCharacter>();
  if (auto emotes = ExtraAnimationManager::Instance(); emotes && character) emotes->AnimationStateEnter(*character);
}

void ExtraAnimationStateMachineBehaviour::OnStateExit(Animator& animator, const Animator::StateInfo&, int) {
  auto character = animator.node->GetAbove<MyCharacter>();
  if (auto emotes = ExtraAnimationManager::Instance(); emotes && character) emotes->AnimationStateExit(*character);
}
