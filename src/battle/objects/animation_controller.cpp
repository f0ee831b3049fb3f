#include "battle/objects/animation_controller.h"

#include <set>

#include "battle/actions/action_agent.h"
#include "battle/actions/ride_actions.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/weapon.h"
#include "core/random_utils.h"
#include "engine/register_component.h"

REGISTER_COMPONENT(AnimationControllerBase)

void AnimationControllerBase::Created() {
  CharacterPart::Created();
  if (!myAnimator) myAnimator = node->GetBelow<Animator>(/*includeInactive=*/true);
  // An empty list isn't absent: with "myParamBool": [] a template says that there are no bool parameters.
  if (!myParamBool.IsAbsent() || !myAnimator || !myAnimator->table) return;
  // A template that lists no bool parameters means all that it doesn't list as numbers.
  for (auto& [name, value] : myAnimator->table->parameters)
    if (!myParamInt.contains(name) && !myParamFloat.contains(name)) myParamBool.push_back(name);
}

void AnimationControllerBase::UpdateController(AnimationControllerBase& preAnimationController) {
  ResetParameters();
  UpdateControllerImpl(preAnimationController);
}

// Sets all bool parameters of the animator to false, also those that myParamBool leaves out. The numbers stay.
void AnimationControllerBase::ResetParameters() {
  if (!myAnimator) return;
  for (auto& [name, value] : Map(myAnimator->Parameters()))
    if (!myParamInt.contains(name) && !myParamFloat.contains(name)) myAnimator->SetParameter(name, 0);
}

// An effect gives the character a pose of its own until ResetAnimatorState: what is added to the names of animations,
// and the number for the animator's parameter "weapon".
void AnimationControllerBase::UpdateAnimatorState(const Text& postfix, int32_t index) {
  myAnimPostfix = postfix;
  myAnimIndex = index;
  UpdateWeaponPostfix();
}

void AnimationControllerBase::ResetAnimatorState() { UpdateAnimatorState(/*postfix=*/{}, /*index=*/0); }

// Whether the body's animator has a parameter of that name and kind.
bool AnimationControllerBase::HasParam(const Text& param, Kind kind) const {
  if (kind == Kind::Bool) return myParamBool.contains(param);
  if (kind == Kind::Integer) return myParamInt.contains(param);
  return myParamFloat.contains(param);
}

float AnimationControllerBase::GetParam(const Text& param, Kind kind) const {
  return myAnimator && HasParam(param, kind) ? myAnimator->GetParameter(param) : 0;
}

void AnimationControllerBase::SetParam(const Text& param, Kind kind, float value) {
  if (myAnimator && HasParam(param, kind)) myAnimator->SetParameter(param, value);
}

bool AnimationControllerBase::GetParamBool(const Text& param) const { return GetParam(param, Kind::Bool) != 0; }
void AnimationControllerBase::SetParamBool(const Text& param, bool value) { SetParam(param, Kind::Bool, value); }
float AnimationControllerBase::GetParamFloat(const Text& param) const { return GetParam(param, Kind::Float); }
void AnimationControllerBase::SetParamFloat(const Text& param, float value) { SetParam(param, Kind::Float, value); }

int32_t AnimationControllerBase::GetParamInteger(const Text& param) const {
  return static_cast<int32_t>(GetParam(param, Kind::Integer));
}

void AnimationControllerBase::SetParamInteger(const Text& param, int32_t value) {
  SetParam(param, Kind::Integer, static_cast<float>(value));
}

// Goes over to an animation within that many seconds; below 0 stands for the usual time. Bodies may lack an animation,
// and then go on as they are.
void AnimationControllerBase::CrossFade(const Text& animName, float transitionDuration, int32_t layer,
                                        float fastForwardTime) {
  if (!myAnimator || layer < 0 || layer >= myAnimator->LayerCount() || !myAnimator->HasState(animName, layer)) return;
  // A state that repeats itself isn't begun anew. If it is fading out into another state, that goes on, too.
  auto current = myAnimator->CurrentState(layer);
  auto next = myAnimator->NextState(layer);
  bool isCurrent = current.Is(animName);
  bool isNext = !isCurrent && next.Is(animName);
  if ((isCurrent && current.loop) || (isNext && next.loop)) return;
  myAnimator->CrossFade(animName, transitionDuration < 0 ? DEF_TRANSITION_TIME : transitionDuration, layer,
                        fastForwardTime);
}

void AnimationControllerBase::OnRun(const Vector3& moveDir, const Vector3& turnDir, float speed) {
  CrossFade(AnimName("run"));
  SetParamBool("run", true);
}

void AnimationControllerBase::OnStop() { SetParamBool("run", false); }

// ---- heroes, and whoever is built like them

class AnimationController : public AnimationControllerBase {
 public:
  void SetWeaponPostfix(const Text& postfix, int32_t index);
  bool RunInDir() const;
  void GetRumAnimInfo(const Vector3& moveDir, const Vector3& turnDir, Text& animName, int32_t& turnParam) const;
  int32_t GetDir(const Vector3& dir1, const Vector3& dir2) const;
  Routine StartRunFast(float runBlend);

  void ResetAnimation() override;
  void UpdateControllerImpl(AnimationControllerBase& preAnimationController) override;
  void UpdateWeaponPostfix() override;
  Text AnimName(const Text& animName) const override;
  void OnRun(const Vector3& moveDir, const Vector3& turnDir, float speed) override;
  void OnStop() override;
  void OnDamage() override;
  void OnDie(const Vector3& dir, bool isExplosive) override;
  void OnRelive() override;
  void OnThrow(const Text& throwAnim, int32_t layer) override;
  void OnCatch() override;
  void OnSwitch() override;
  void OnCatched(const Text& postfix) override;
  void OnCatchedEnd() override;
  void OnCovered() override;
  void OnCoverEnd() override;
  void OnFall() override;
  void OnFallEnd() override;
  void OnSwim() override;
  void OnSwimEnd() override;
  void OnScared() override;
  void OnScaredEnd() override;
  COMPONENT(AnimationController, AnimationControllerBase, myAdditionLayer, myForwardDieAnimations, myBackDieAnimations,
            myLeftDieAnimations, myRightDieAnimations, myExplosiveDieAnimations, myDamageAnimations, myRunFastAfterTime,
            myRunFastBlendTime, C1, C2, S1)

 private:
  bool HasParam(const Text&, Kind) const override { return true; }
  Weak<Weapon> CarriedWeapon() const { return myCharacter->myEquipAgent->myWeapon; }
  std::pair<Text, int32_t> ChoosePose() const;
  void PlayAny(const List<Text>& animations, float transitionDuration, int32_t layer);

  int32_t myAdditionLayer = 2;
  List<Text> myForwardDieAnimations = {"dieForward"};
  List<Text> myBackDieAnimations = {"dieBack1", "dieBack2", "dieBack3"};
  List<Text> myLeftDieAnimations = {"dieLeft"};
  List<Text> myRightDieAnimations = {"dieRight"};
  List<Text> myExplosiveDieAnimations = {"dieExplosive"};
  List<Text> myDamageAnimations = {"additionDamage", "additionDamage 1", "additionDamage 2", "additionDamage 3"};
  float myRunFastAfterTime = 2;     // seconds of running until the run gets faster
  float myRunFastBlendTime = 0.5f;  // seconds in which it does
  float myCurRunBlend = 0;
  // GetDir tells the four directions from each other by these cosines and this sine of the angle between two vectors.
  float C1 = 0.70710677f, C2 = -0.70710677f, S1 = 0.70710677f;
  double myStartRunTime = 0;
  Text myWeaponPostfix;
};
REGISTER_COMPONENT(AnimationController)

void AnimationController::ResetAnimation() { SetParamBool("run", false); }

// The new body goes on with what the one before was doing: the character may float, and his gun may be loaded.
void AnimationController::UpdateControllerImpl(AnimationControllerBase& preAnimationController) {
  if (preAnimationController.GetParamBool("float")) {
    SetParamBool("float", true);
    CrossFade("float", /*transitionDuration=*/0);
  }
  if (preAnimationController.GetParamBool("has_bullet")) SetParamBool("has_bullet", true);
  UpdateWeaponPostfix();
}

// The pose by what the character does, the strongest reason first: what is added to the names of animations, and the
// number for the animator's parameter "weapon".
std::pair<Text, int32_t> AnimationController::ChoosePose() const {
  using enum MyActionType;
  auto& own = *myCharacter;
  auto runs = [&](MyActionType type) { return own.myActionAgent->IsCurrentActionType(type); };

  if (!myAnimPostfix.empty()) return {myAnimPostfix, myAnimIndex};
  if (runs(CatchCharacter)) return {own.myCatchCharacterAnimPostfix, own.myCatchCharacterWeaponIndex};
  if (runs(Covered)) return {own.myCoveredAnimPostfix, own.myCoveredWeaponIndex};
  if (runs(InDeepWater)) return {own.mySwimAnimPostfix, own.mySwimWeaponIndex};
  if (runs(Scared)) return {own.myScaredAnimPostfix, own.myScaredWeaponIndex};

  if (auto action = own.myActionAgent->GetActionByType(Ride)) {
    auto* ride = action->As<RideAction>();
    if (!ride || !ride->myBeenRideCharacter) return {};
    auto& seats = ride->myBeenRideCharacter->Info().RideInfo;
    int32_t seat = ride->myRideEntity->Seat;
    if (!seats.RideAnimPostfix.HasIndex(seat) || !seats.RideWeaponIndex.HasIndex(seat)) return {};
    return {seats.RideAnimPostfix[seat], seats.RideWeaponIndex[seat]};
  }

  std::pair usualPose{own.myAnimationPostfix, own.myWeaponAnimIndex};
  if (runs(BeenRide)) {
    auto& mount = own.Info().RideInfo;
    bool hasPose = mount.myBeenRideWeaponIndex >= 1;
    return hasPose ? std::pair{mount.myBeenRideAnimPostfix, mount.myBeenRideWeaponIndex} : usualPose;
  }
  auto weapon = CarriedWeapon();
  if (weapon && !runs(HideWeapon)) return {weapon->myAnimationPostfix, weapon->myWeaponAnimIndex};
  return usualPose;
}

void AnimationController::UpdateWeaponPostfix() {
  auto [postfix, index] = ChoosePose();
  SetWeaponPostfix(postfix, index);
}

// CrossFade passes over a missing state without a word, so a pose that the animator lacks is told here, once.
static void RequirePose(const Animator& animator, const Text& postfix) {
  static std::set<std::pair<const void*, std::string>> checked;
  Text run = "run_" + postfix;
  if (!animator.table || !checked.emplace(animator.table.get(), postfix).second) return;
  bool canRun = animator.HasState("run");  // A castle can't.
  if (canRun && !animator.HasState(run))
    LogUtils::Error("the animator of {} has no state {}", animator.node->name, run);
}

// Takes a pose: what is added to the names of animations, and the number by which the animator knows the pose.
void AnimationController::SetWeaponPostfix(const Text& postfix, int32_t index) {
  if (myAnimator && !postfix.empty()) RequirePose(*myAnimator, postfix);
  myWeaponPostfix = postfix;
  SetParamInteger("weapon", index);
}

// The animation as the present pose has it, such as "run_gun" for "run".
Text AnimationController::AnimName(const Text& animName) const {
  return myWeaponPostfix.empty() ? animName : Text(animName + "_" + myWeaponPostfix);
}

// Where `dir2` points as seen from `dir1`: 0 ahead, 1 back, 2 right, 3 left.
int32_t AnimationController::GetDir(const Vector3& dir1, const Vector3& dir2) const {
  // Without a direction both arguments of atan2 are 0. Adding 0 keeps the second one from being -0: that would give pi,
  // which means "back".
  float yaw = std::atan2(dir1.z * dir2.x - dir1.x * dir2.z, dir1.x * dir2.x + dir1.z * dir2.z + 0.f);
  if (std::cos(yaw) >= C1) return 0;
  if (std::cos(yaw) <= C2) return 1;
  if (std::sin(yaw) > S1) return 2;
  return 3;
}

// Whether the character has an animation of its own for running backwards and sideways.
bool AnimationController::RunInDir() const {
  return !myCharacter->myActionAgent->IsCurrentActionType(MyActionType::Ride);
}

// The animation for who walks one way and faces another. Who faces to the right of his way is seen to run to the left.
void AnimationController::GetRumAnimInfo(const Vector3& moveDir, const Vector3& turnDir, Text& animName,
                                         int32_t& turnParam) const {
  static constexpr const char* kRuns[] = {"run", "run_back", "run_left", "run_right"};
  bool celebrates = GetParamBool("football_celebrate");
  turnParam = celebrates ? 0 : GetDir(moveDir, turnDir);
  animName = celebrates ? "run_celebrate" : kRuns[turnParam];
}

// The character walks along `moveDir` and faces `turnDir`. While the parameter "block_move" is set, his body shows
// something else than the run.
void AnimationController::OnRun(const Vector3& moveDir, const Vector3& turnDir, float speed) {
  if (speed < 0.01f) return;                                 // world units a second: nobody would see that he moves
  if (myStartRunTime == 0) myStartRunTime = FrameTime::now;  // the first run of all, for StartRunFast
  Text animName = "run";
  int32_t turnParam = 0;
  auto weapon = CarriedWeapon();
  // With some weapons the character always faces the way that he walks.
  if (RunInDir() && (!weapon || weapon->myMultiJoystick)) GetRumAnimInfo(moveDir, turnDir, animName, turnParam);

  bool blockMove = GetParamBool("block_move");
  if (!blockMove) CrossFade(AnimName(animName));
  SetParamBool("run", true);
  SetParamInteger("turn_dir", turnParam);

  // From 1, the run at its own pace, to 2, the fastest.
  float runBlend = MathUtils::Clamp(1.f, 2.f, speed / myStandardRunSpeed);
  SetParamFloat("run_blend", runBlend);
  if (weapon) weapon->OnRun(blockMove, runBlend);  // Some weapons have an animation for it, too.
}

// Lets a character go over to the fastest run that the animation has, once some seconds have passed since his first run
// of all. That happens only once. The client itself never starts this, but scripts may.
Routine AnimationController::StartRunFast(float runBlend) {
  constexpr float kFastest = 2;
  for (co_await NextFrame(); myCurRunBlend < kFastest; co_await NextFrame()) {
    float late = static_cast<float>(FrameTime::now - myStartRunTime) - myRunFastAfterTime;
    if (late < 0) continue;
    myCurRunBlend = std::lerp(runBlend, kFastest,
                              MathUtils::SmoothPercent(std::min(1.f, late / myRunFastBlendTime), /*smooth=*/0.6f));
    SetParamFloat("run_blend", myCurRunBlend);
  }
}

void AnimationController::OnStop() {
  SetParamBool("run", false);
  if (auto weapon = CarriedWeapon()) weapon->OnStopRun();
}

void AnimationController::PlayAny(const List<Text>& animations, float transitionDuration, int32_t layer) {
  if (!animations.empty()) CrossFade(animations[RandomUtils::Below(animations.Count())], transitionDuration, layer);
}

void AnimationController::OnDamage() { PlayAny(myDamageAnimations, /*transitionDuration=*/0, myAdditionLayer); }

// `dir` is the direction of the killing hit.
void AnimationController::OnDie(const Vector3& dir, bool isExplosive) {
  SetParamBool("die", true);
  // in the order of what GetDir returns
  const List<Text>* deaths[] = {&myForwardDieAnimations, &myBackDieAnimations, &myRightDieAnimations,
                                &myLeftDieAnimations};
  // Now and then a character dies as in an explosion though nothing explodes.
  bool explosive = isExplosive || RandomUtils::Range(0.f, 1.f) < myExplosiveDieLocalPercent;
  PlayAny(explosive ? myExplosiveDieAnimations : *deaths[GetDir(myCharacter->node->Forward(), dir)],
          DEF_TRANSITION_TIME, /*layer=*/0);
}

void AnimationController::OnRelive() { SetParamBool("die", false); }
void AnimationController::OnThrow(const Text& throwAnim, int32_t layer) {
  CrossFade(AnimName(throwAnim), /*transitionDuration=*/0, layer, /*fastForwardTime=*/0.1f);
}

void AnimationController::OnCatch() {
  CrossFade("catch", /*transitionDuration=*/0.05f, /*layer=*/1, /*fastForwardTime=*/0.05f);
}

void AnimationController::OnSwitch() {
  if (!GetParamBool("run")) CrossFade("switch", /*transitionDuration=*/0.05f);
}

void AnimationController::OnCatched(const Text& postfix) {
  CrossFade(postfix.empty() ? "catched" : "catched_" + postfix);
  SetParamBool("catched", true);
}

void AnimationController::OnCatchedEnd() { SetParamBool("catched", false); }

void AnimationController::OnCovered() {
  // Nobody sees the character himself, but what covers him moves with his animation.
  if (myAnimator) myAnimator->culling = Animator::Culling::AlwaysAnimate;
  CrossFade("cover");
}

void AnimationController::OnCoverEnd() {
  if (myAnimator) myAnimator->culling = Animator::Culling::CullUpdateTransforms;
}

void AnimationController::OnFall() {
  CrossFade("fall");
  SetParamBool("fall", true);
}

void AnimationController::OnFallEnd() { SetParamBool("fall", false); }

void AnimationController::OnSwim() {
  SetWeaponPostfix(myCharacter->mySwimAnimPostfix, myCharacter->mySwimWeaponIndex);
  CrossFade("idle_swim");
}

void AnimationController::OnSwimEnd() { UpdateWeaponPostfix(); }

void AnimationController::OnScared() {
  SetWeaponPostfix(myCharacter->myScaredAnimPostfix, myCharacter->myScaredWeaponIndex);
  CrossFade("idle_scared");
}

void AnimationController::OnScaredEnd() { UpdateWeaponPostfix(); }

// ---- a body that swims in place of running

class AnimationControllerDorov : public AnimationControllerBase {
 public:
  void UpdateControllerImpl(AnimationControllerBase& preAnimationController) override;
  void OnRun(const Vector3& moveDir, const Vector3& turnDir, float speed) override;
  void OnSwim() override;
  void OnSwimEnd() override;
  COMPONENT(AnimationControllerDorov, AnimationControllerBase)
};
REGISTER_COMPONENT(AnimationControllerDorov)

// A character who gets this body in the water swims on.
void AnimationControllerDorov::UpdateControllerImpl(AnimationControllerBase& preAnimationController) {
  if (myCharacter->myActionAgent->IsCurrentActionType(MyActionType::InDeepWater)) OnSwim();
}

void AnimationControllerDorov::OnRun(const Vector3& moveDir, const Vector3& turnDir, float speed) {
  SetParamBool("run", true);
  if (!GetParamBool("block_move")) CrossFade(AnimName("run"));
}

// This body has an animation for swimming, which takes the place of the run.
void AnimationControllerDorov::OnSwim() {
  SetParamBool("swim", true);
  SetParamBool("block_move", true);
  CrossFade("swim");
}

void AnimationControllerDorov::OnSwimEnd() {
  SetParamBool("swim", false);
  SetParamBool("block_move", false);
}

// ---- a flattened body, whose animator knows little

class AnimationControllerFlat : public AnimationControllerBase {
 public:
  static inline const Set<Text> ExistParams = {"run", "has_bullet"};
  void UpdateControllerImpl(AnimationControllerBase& preAnimationController) override;
  COMPONENT(AnimationControllerFlat, AnimationControllerBase)

 private:
  bool HasParam(const Text& param, Kind kind) const override {
    return kind == Kind::Bool ? ExistParams.contains(param) : AnimationControllerBase::HasParam(param, kind);
  }
};
REGISTER_COMPONENT(AnimationControllerFlat)

// A flattened body shows only whether its gun is loaded. The body that was shown before knows that.
void AnimationControllerFlat::UpdateControllerImpl(AnimationControllerBase& preAnimationController) {
  if (preAnimationController.GetParamBool("has_bullet")) SetParamBool("has_bullet", true);
}
