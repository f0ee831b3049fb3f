#include "lobby/robot/robot.h"

#include "account/me.h"
#include "core/random_utils.h"
#include "engine/audio.h"
#include "engine/camera.h"
#include "engine/input.h"
#include "engine/particles.h"
#include "lobby/lobby_ui_root.h"
#include "lobby/robot/robot_screen.h"
#include "startup/my_scene_manager.h"

// Marks the robot's body in its template, and does nothing.
class LobbyRobotBody : public Component {
 public:
  COMPONENT(LobbyRobotBody, Component)
};

// A quick swipe turns the head.
class RobotHeadButton : public RobotButton {
 public:
  COMPONENT(RobotHeadButton, RobotButton, myMinDragDistance, myDragTime, myAnimRotateLeft, myAnimRotateRight,
            myAnimRotateLayer)

 private:
  static constexpr float kDepth = 10;  // distance from the camera at which a swipe is measured, in units of the world
  void HandleOnMouseDown() override;
  void HandleOnMouseUp() override;
  Vector2 myMinDragDistance;
  float myDragTime = 0;
  Text myAnimRotateLeft, myAnimRotateRight;
  int32_t myAnimRotateLayer = 0;
  Vector3 myFirstTouchPos;
  double myLastTime = 0;
};

// Taps on the head make it angry, and more of them dizzy.
class RobotHead : public Component {
 public:
  void Started() override;
  COMPONENT(RobotHead, Component, myButtonList, myAngryTime, myAngryCount, myStunTime, myStunCount, myStunAnim,
            myAnimLayer)

 private:
  struct Taps {
    int32_t count = 0;
    double first = 0;
    bool CountTap(int32_t needed, float seconds);
  };
  void HandleOnClick();
  List<Weak<ModelButton>> myButtonList;
  float myAngryTime = 0, myStunTime = 0;
  int32_t myAngryCount = 0, myStunCount = 0, myAnimLayer = 0;
  Text myStunAnim;
  Taps myAngry, myStun;
};

// A light that only the animated opening shows.
class RobotOpenLightObject : public Component {
 public:
  void Open();
  void Created() override;
  COMPONENT(RobotOpenLightObject, Component)

 private:
  bool myOpened = false;
};

// How hard a phone must be shaken to make the robot dizzy. Computers can't be shaken, so nothing reads these values.
class RobotAcceleration : public Component {
 public:
  COMPONENT(RobotAcceleration, Component, myMinAccelerate, myDelta, myStunTime, myStunCount, myStunAnim, myShakeAnim,
            myAnimLayer)

 private:
  Vector3 myMinAccelerate, myDelta;
  float myStunTime = 0;
  int32_t myStunCount = 0, myAnimLayer = 0;
  Text myStunAnim, myShakeAnim;
};

// ---- what the states of the robot's animator do

using StateInfo = const Animator::StateInfo&;

// The animator's table names it, but it does nothing.
class LobbyRobotControlButtonState : public StateBehaviour {
 public:
  COMPONENT(LobbyRobotControlButtonState, StateBehaviour)
};

class LobbyRobotEmojiState : public StateBehaviour {
 public:
  COMPONENT(LobbyRobotEmojiState, StateBehaviour, myEmoji, myEmojiEffect)

 private:
  void OnStateEnter(Animator&, StateInfo, int) override;
  void OnStateExit(Animator&, StateInfo, int) override;
  Text myEmoji;
  Weak<Node> myEmojiEffect;
};

class LobbyRobotLightAnimationState : public StateBehaviour {
 public:
  COMPONENT(LobbyRobotLightAnimationState, StateBehaviour, myAnim)

 private:
  void OnStateEnter(Animator&, StateInfo, int) override { RobotLight::Instance()->PlayLightAnimation(myAnim); }
  Text myAnim;
};

class LobbyRobotMutexAnimationState : public StateBehaviour {
 public:
  COMPONENT(LobbyRobotMutexAnimationState, StateBehaviour, myLayer)

 private:
  void OnStateEnter(Animator&, StateInfo, int) override { RobotAnimator::Instance()->EnterMutexAnimation(myLayer); }
  void OnStateExit(Animator&, StateInfo, int) override {
    if (auto robot = RobotAnimator::Instance()) robot->ExitMutexAnimation(myLayer);
  }
  int32_t myLayer = 0;
};

// The state that follows when the robot's screen has opened.
class LobbyRobotOpenScreenState : public StateBehaviour {
 public:
  COMPONENT(LobbyRobotOpenScreenState, StateBehaviour)

 private:
  void OnStateEnter(Animator& animator, StateInfo, int) override {
    if (auto controller = animator.node->GetAbove<LobbyRobotController>()) controller->OpenScreenEnd();
  }
};

class LobbyRobotSoundState : public StateBehaviour {
 public:
  COMPONENT(LobbyRobotSoundState, StateBehaviour, myEnterClip, myExitClip, myVolume)

 private:
  void OnStateEnter(Animator&, StateInfo, int) override { Play(myEnterClip); }
  void OnStateExit(Animator&, StateInfo, int) override { Play(myExitClip); }
  void Play(const Ref<AudioClip>& clip) const {
    if (auto sound = RobotSound::Instance(); sound && clip) sound->Play(clip, myVolume);
  }
  Ref<AudioClip> myEnterClip, myExitClip;
  float myVolume = 1;
};

REGISTER_COMPONENT(RobotButton)
REGISTER_COMPONENT(LobbyRobotController)
REGISTER_COMPONENT(RobotAnimator)
REGISTER_COMPONENT(RobotEmoji)
REGISTER_COMPONENT(RobotLightObject)
REGISTER_COMPONENT(RobotLight)
REGISTER_COMPONENT(RobotSound)
REGISTER_COMPONENT(LobbyRobotBody)
REGISTER_COMPONENT(RobotHeadButton)
REGISTER_COMPONENT(RobotHead)
REGISTER_COMPONENT(RobotOpenLightObject)
REGISTER_COMPONENT(RobotAcceleration)
REGISTER_COMPONENT(LobbyRobotControlButtonState)
REGISTER_COMPONENT(LobbyRobotEmojiState)
REGISTER_COMPONENT(LobbyRobotLightAnimationState)
REGISTER_COMPONENT(LobbyRobotMutexAnimationState)
REGISTER_COMPONENT(LobbyRobotOpenScreenState)
REGISTER_COMPONENT(LobbyRobotSoundState)

// A new player, whom the robot still has to ask for a name.
static bool IsNameless() { return MeManager::MainPlayer() && Me().Name.empty(); }

// While the robot plays this animation, its eyes keep the expression that belongs to it.
void LobbyRobotEmojiState::OnStateEnter(Animator&, StateInfo, int) {
  RobotEmoji::Instance()->ShowEmoji(myEmoji, /*autoHide=*/false);
  RobotEmoji::Instance()->Block();
  RobotLight::Instance()->SetEmojiEffect(myEmojiEffect);
}

void LobbyRobotEmojiState::OnStateExit(Animator& animator, StateInfo, int) {
  if (!animator.IsActive()) return;  // The scene is being left, and the other parts may be gone already.
  RobotEmoji::Instance()->Unblock();
  RobotEmoji::Instance()->ShowEmoji(RobotEmoji::EMOJI_NORMAL, /*autoHide=*/true);
  RobotLight::Instance()->SetEmojiEffect(nullptr);
}

// ---- the controller

void LobbyRobotController::Created() {
  SetInstance();
  // The buttons stand in the order of RobotKey.
  auto key = RobotKey::LT;
  for (auto& button : {myBtnLT, myBtnRT, myBtnLB, myBtnRB, myBtnScreen}) {
    button->OnClick.Add(this, [this, key] { OnBtnClick(key); });
    key = static_cast<RobotKey>(static_cast<int32_t>(key) + 1);
  }
  for (auto* button : node->GetAll<LobbyModelButton>(/*includeInactive=*/true)) {
    myBtns.push_back(button);
    // It is only a place to press. What the player sees there is the robot.
    if (auto renderer = button->node->Get<Renderer>()) renderer->SetEnabled(false);
  }
  auto scenes = MySceneManager::Instance();
  myJustLogin = scenes && scenes->PreviousScene() == scenes->LoginScene();
}

// The camera takes a new player close to the robot, which asks for his name. For all others the lobby is ready at once.
void LobbyRobotController::Init() {
  auto camera = LobbyCameraController::Instance();
  camera->OnRestoreEnd.Add(this, &LobbyRobotController::EnableButton);
  if (IsNameless()) {
    camera->CloseUp();
    camera->OnRestoreEnd.Add(this, &LobbyRobotController::OnLobbyCameraRestoreEnd);
    return;
  }
  myLobbyBgm->SetActive(true);
  LobbyUIRoot::Instance()->FireRootUIReady();  // LobbyUIRoot::PlayEntry brings in the buttons of the lobby itself.
  RobotAnimator::Instance()->StartIdle();
  // The robot's screen is hidden until the player opens the console.
  RobotScreenCamera::Instance()->DisableCamera(RobotScreenCameraFlag::Invisible);
}

// The new player has named himself at the robot, and the camera is back. Only now does the lobby open for him.
void LobbyRobotController::OnLobbyCameraRestoreEnd() {
  LobbyCameraController::Instance()->OnRestoreEnd.Remove(this, &LobbyRobotController::OnLobbyCameraRestoreEnd);
  LobbyUIRoot::Instance()->ShowRootPanel();  // LobbyUIRoot::PlayEntry has left that out for him.
  myLobbyBgm->SetActive(true);
  RobotAnimator::Instance()->StartIdle();
}

// The animation that opens the robot's screen has ended.
void LobbyRobotController::OpenScreenEnd() {
  if (myScreenOpen) return;
  myScreenOpen = true;
  EnableButton();
  OnScreenOpen();
}

// EnableButton and DisableButton switch all places to press on the robot.
void LobbyRobotController::EnableButton() {
  for (auto& button : myBtns) button->ActiveButton();
}

void LobbyRobotController::DisableButton() {
  for (auto& button : myBtns) button->DeactiveButton();
}

void LobbyRobotController::EnterConsole() {
  myStartConsole = true;  // Until the console is left, the robot's buttons don't choose a game.
  // This shows the robot's screen: `Invisible` is a reason to hide it, which EnableCamera takes back.
  RobotScreenCamera::Instance()->EnableCamera(RobotScreenCameraFlag::Invisible);
  OnEnterConsole();
}

void LobbyRobotController::ExitConsole() {
  if (!myStartConsole) return;
  myStartConsole = false;
  RobotScreenCamera::Instance()->DisableCamera(RobotScreenCameraFlag::Invisible);  // hides the screen again
  DisableButton();  // until the camera is back at its place
  OnExitConsole();
  LobbyCameraController::Instance()->Restore();
  RobotAnimator::Instance()->StartIdle();
}

// ---- the robot's moves

void RobotAnimator::Created() {
  SetInstance();
  myAnimator = node->Get<Animator>();
  myBtnStart->OnClick.Add(this, &RobotAnimator::HandleOnStartClick);
  // While one of these is held, LateFrame plays no idle animation.
  auto& robot = *myRobotController;
  for (auto& button : {robot.myBtnLT, robot.myBtnRT, robot.myBtnLB, robot.myBtnRB}) {
    button->OnTouchDown.Add(this, [this] { ++myRobotButtonDownCount; });
    button->OnTouchUp.Add(this, [this] { --myRobotButtonDownCount; });
  }
}

// The robot opens when the player has just logged in, and stands open when he comes back from a match. For a new player
// it waits until he presses its start button.
void RobotAnimator::Init() {
  if (IsNameless()) return;
  if (myRobotController->myJustLogin)  // In the next frame all parts of the robot have started.
    After(0, [this] { PlayAnimation(myOpenAnim, myAnimLayer); });
  else
    PlayAnimation(myOpenLoopAnim, myAnimLayer);
}

void RobotAnimator::HandleOnStartClick() {
  if (!IsNameless()) return;  // Init has opened the robot already.
  myBtnStart->OnClick.Remove(this, &RobotAnimator::HandleOnStartClick);
  PlayAnimation(myOpenAnim, myAnimLayer);
}

void RobotAnimator::PlayAnimation(std::string_view anim, int32_t layer) {
  // While an animation runs on this layer that mustn't be disturbed, no other one is played there.
  if (myMutexAnimation.Get(layer) >= 1) return;
  myIdleLastTime = 0;  // The next small animation of the idle robot (LateFrame) waits its full time again.
  myAnimator->Play(anim, layer);
}

// From time to time the idle robot plays a small animation, but not while one of its buttons is held.
void RobotAnimator::LateFrame() {
  if (!myStartIdle) return;
  myIdleLastTime = myRobotButtonDownCount >= 1 ? 0 : myIdleLastTime + FrameTime::delta;
  if (myIdleLastTime >= myIdleInterval && !myIdleAnim.empty())
    PlayAnimation(myIdleAnim[RandomUtils::Below(myIdleAnim.Count())], myAnimLayer);
}

// ---- the robot's buttons

static bool TakesTouches() {
  return LobbyRobotController::Instance()->myScreenOpen && !WindowManager::Instance()->HasPage();
}

void RobotButton::Init() {
  if (TakesTouches())
    ActiveButton();
  else
    DeactiveButton();
}

void RobotButton::ActiveButton() {
  if (TakesTouches()) node->SetActive(true);
}

void RobotButton::HandleOnMouseDown() {
  if (!myClickAnim.empty()) RobotAnimator::Instance()->PlayAnimation(myClickAnim, myAnimLayer);
}

void RobotButton::HandleOnMouseUp() {
  auto animator = RobotAnimator::Instance();
  if (animator && myPlayClickUp && !myClickAnim.empty()) animator->PlayAnimation(myClickAnim + "_up", myAnimLayer);
}

Vector3 RobotButton::FingerAt(float depth) {
  auto camera = Camera::Main();
  return camera ? camera->View().ScreenToWorld({Input::PointerPosition().x, Input::PointerPosition().y, depth})
                : Vector3();
}

void RobotHeadButton::HandleOnMouseDown() {
  RobotButton::HandleOnMouseDown();
  // HandleOnMouseUp tells by these two whether it was a swipe.
  myLastTime = FrameTime::now;
  myFirstTouchPos = FingerAt(kDepth);
}

void RobotHeadButton::HandleOnMouseUp() {
  RobotButton::HandleOnMouseUp();
  if (FrameTime::now - myLastTime > myDragTime) return;
  Vector3 swipe = FingerAt(kDepth) - myFirstTouchPos;
  if (std::abs(swipe.x) >= myMinDragDistance.x && std::abs(swipe.y) >= myMinDragDistance.y)
    RobotAnimator::Instance()->PlayAnimation(swipe.x < 0 ? myAnimRotateLeft : myAnimRotateRight, myAnimRotateLayer);
}

void RobotHead::Started() {
  for (auto& button : myButtonList) button->OnClick.Add(this, &RobotHead::HandleOnClick);
}

// True when the last of `needed` taps has come within so many seconds from the first.
bool RobotHead::Taps::CountTap(int32_t needed, float seconds) {
  if (count == 0 || FrameTime::now - first >= seconds) {
    count = 0;
    first = FrameTime::now;
  }
  ++count;
  if (count < needed) return false;
  count = 0;
  return true;
}

void RobotHead::HandleOnClick() {
  if (myAngry.CountTap(myAngryCount, myAngryTime))
    RobotEmoji::Instance()->ShowEmoji(RobotEmoji::EMOJI_ANGRY, /*autoHide=*/true);
  if (!myStun.CountTap(myStunCount, myStunTime)) return;
  myAngry = {};  // The taps that have made the robot dizzy don't make it angry afterwards.
  RobotAnimator::Instance()->PlayAnimation(myStunAnim, myAnimLayer);
}

// ---- the robot's eyes

void RobotEmoji::Created() { SetInstance(); }

// `offset` moves the picture of the eyes, so that they look aside. False if they are hidden or must stay as they are.
bool RobotEmoji::ShowCell(std::string_view emoji, Vector2 offset) {
  if (myBlock) return false;
  node->SetActive(!emoji.empty());
  if (emoji.empty()) return false;
  int cell = myEmoji.IndexOf(Text(emoji));
  for (auto& eye : {myLeftEye, myRightEye}) {
    eye->sizeOverLifetime = emoji == EMOJI_NORMAL;  // The particles' changing height makes the eyes blink.
    if (cell >= 0)
      eye->node->Get<Renderer>()->OwnMaterial()->SetTextureOffset("_MainTex", myEmojiOffset[cell] + offset, myCellSize);
  }
  return true;
}

// With `autoHide` the eyes look as usual again after myHideEmojiDelay seconds.
void RobotEmoji::ShowEmoji(std::string_view emoji, bool autoHide) {
  if (!ShowCell(emoji, /*offset=*/{})) return;
  StopRoutines();
  if (autoHide && emoji != EMOJI_NORMAL)
    After(myHideEmojiDelay, [this] { ShowEmoji(EMOJI_NORMAL, /*autoHide=*/true); });
}

void RobotEmoji::ShowEmoji(std::string_view emoji, Vector2 offset) { ShowCell(emoji, offset); }

// ---- the robot's lights

void RobotLightObject::Open(bool animate) {
  if (auto animator = node->Get<Animator>()) animator->SetEnabled(animate);
  if (!animate)
    for (auto& particles : myParticles) particles->prewarm = true;  // as if they had shone for a while
  node->SetActive(true);
}

void RobotLightObject::PlayAnimation(std::string_view anim) {
  auto animator = node->Get<Animator>();
  if (!animator) return;
  animator->SetEnabled(true);  // A light that Open has shown without an animation has it off.
  animator->Play(anim);
}

void RobotOpenLightObject::Created() { node->SetActive(myOpened); }

void RobotOpenLightObject::Open() {
  myOpened = true;
  node->SetActive(true);
}

void RobotLight::Created() {
  SetInstance();
  myBtnStart->OnClick.Add(this, &RobotLight::HandleOnStartClick);
}

// For a new player the start button shines, and most lights wait until he presses it. All others have no start button,
// as the template has it switched off, and their lights go on at once.
void RobotLight::Init() {
  if (!IsNameless()) return Open(/*animate=*/LobbyRobotController::Instance()->myJustLogin);
  myBtnStart->SetEnableButton(true);
  SetTopLight(/*anim=*/false);
  SetButtonObj(myConsoleLbPrefab, myConsoleRbPrefab, /*anim=*/false);
  EnableButton();
  AddScreenEffect(*node, myStartEffect);
}

// The new player has pressed the start button: the lights go on.
void RobotLight::HandleOnStartClick() {
  if (!IsNameless()) return;
  myBtnStart->SetEnableButton(false);
  myBtnStart->OnClick.Remove(this, &RobotLight::HandleOnStartClick);
  Open(/*animate=*/true);
  RemoveScreenEffect(*node);
}

// With `animate` the lights unfold, and some appear that belong only to this moment, such as sparks. Without it the
// others shine in full at once.
void RobotLight::Open(bool animate) {
  if (animate)
    for (auto* light : node->GetAll<RobotOpenLightObject>(/*includeInactive=*/true)) light->Open();
  for (auto* light : node->GetAll<RobotLightObject>(/*includeInactive=*/true)) light->Open(animate);
}

// Puts a copy of `prefab` at `bone`, a part of the robot, in place of the light that is `shown` there. `anim`: it
// unfolds.
void RobotLight::Replace(Weak<Node>& shown, Prefab prefab, Node& bone, bool anim) {
  if (shown) shown->Destroy();
  shown = prefab ? prefab->Copy(&bone) : nullptr;
  if (auto light = shown ? shown->Get<RobotLightObject>() : nullptr) light->Open(anim);
}

void RobotLight::SetScreen(Prefab prefab, bool anim) { Replace(myScreenObj, prefab, *myBoneScreen, anim); }
void RobotLight::SetTopLight(bool anim) { SetScreen(myScreenTopLight, anim); }
void RobotLight::SetButtonLB(Prefab prefab, bool anim) { Replace(myButtonLbObj, prefab, *myBoneLB, anim); }
void RobotLight::SetButtonRB(Prefab prefab, bool anim) { Replace(myButtonRbObj, prefab, *myBoneRB, anim); }
void RobotLight::LightConfirmButton(bool on) { SetButtonRB(on ? myConsoleRbPrefab : myConsoleRbOffPrefab, on); }
void RobotLight::SetEmojiEffect(Prefab prefab) { Replace(myLightEmoji, prefab, *myBoneHead, /*anim=*/true); }

void RobotLight::SetButtonObj(Prefab lbPrefab, Prefab rbPrefab, bool anim) {
  SetButtonLB(lbPrefab, anim);
  SetButtonRB(rbPrefab, anim);
}

// All that a mode of the robot shows: its picture on the screen, and the two lower buttons with their lights.
void RobotLight::SetAll(Prefab screenPrefab, bool lbEnable, bool rbEnable, Prefab lbPrefab, Prefab rbPrefab,
                        bool anim) {
  SetScreen(screenPrefab, anim);
  EnableButtonLB(lbEnable);
  EnableButtonRB(rbEnable);
  SetButtonObj(lbPrefab, rbPrefab, anim);
}

void RobotLight::EnableButtonLB(bool enable) { myButtonLB->SetEnableButton(enable); }
void RobotLight::EnableButtonRB(bool enable) { myButtonRB->SetEnableButton(enable); }
void RobotLight::EnableButton() {
  EnableButtonLB(true);
  EnableButtonRB(true);
}
void RobotLight::DisableButton() {
  EnableButtonLB(false);
  EnableButtonRB(false);
}

void RobotLight::PlayLightAnimation(std::string_view anim) {
  if (myScreenObj) myScreenObj->Get<RobotLightObject>()->PlayAnimation(anim);
}

void RobotLight::AddScreenEffect(Node& source, Prefab prefab) {
  Replace(myScreenEffectDict[&source], prefab, *myBoneScreen, /*anim=*/true);
}

void RobotLight::RemoveScreenEffect(Node& source) {
  if (auto effect = myScreenEffectDict.extract(&source); effect && effect.mapped()) effect.mapped()->Destroy();
}

// ---- the robot's voice

void RobotSound::Created() {
  SetInstance();
  myAudioSource = node->Get<AudioSource>();
}

void RobotSound::Started() { UpdateVolume(); }

// Without volume the source is off, and plays nothing.
void RobotSound::UpdateVolume() {
  myAudioSource->volume = myVolume;
  myAudioSource->SetEnabled(myVolume > 0);
}

void RobotSound::Play(const Ref<AudioClip>& clip, float volume) {
  myVolume = volume;
  UpdateVolume();
  myAudioSource->clip = clip;
  if (myAudioSource->IsEnabled()) myAudioSource->Play();  // It is off without volume.
}

void RobotSound::Stop() {
  myVolume = 0;
  UpdateVolume();
}
