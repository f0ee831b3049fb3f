#pragma once
// The robot in the middle of the lobby: its buttons, moves, lights, eyes and voice. What its screen shows stands in
// robot_screen.h.

#include <unordered_map>

#include "lobby/screens/lobby_scene.h"
#include "ui/player_ui_base.h"

class AudioSource;
class ParticleSystem;
struct AudioClip;

// An unseen place on the robot that can be pressed once its screen is open.
class RobotButton : public LobbyModelButton {
 public:
  void ActiveButton() override;
  COMPONENT(RobotButton, LobbyModelButton, myClickAnim, myPlayClickUp, myAnimLayer)

 protected:
  void Init() override;
  void HandleOnMouseDown() override;
  void HandleOnMouseUp() override;
  static Vector3 FingerAt(float depth);  // the finger's place in the world, at that distance from the camera

 private:
  Text myClickAnim;  // Played when the button is pressed. The animation for letting it go has "_up" behind that name.
  bool myPlayClickUp = true;
  int32_t myAnimLayer = 0;
};

// Its buttons: left and right, at the top and at the bottom, and the screen.
ENUM(RobotKey, LT, RT, LB, RB, Screen)

class LobbyRobotController : public SceneInstance<LobbyRobotController, PlayerUIBase> {
 public:
  Event<RobotKey> OnBtnClick;
  Event<> OnScreenOpen, OnEnterConsole, OnExitConsole;
  Weak<RobotButton> myBtnLT, myBtnRT, myBtnLB, myBtnRB, myBtnScreen;
  bool myScreenOpen = false;
  bool myJustLogin = false;     // The player comes straight from the login, so the robot opens before his eyes.
  bool myStartConsole = false;  // A console is open.

  void OpenScreenEnd();
  void EnterConsole();
  void ExitConsole();
  void EnableButton();
  void DisableButton();
  void Created() override;
  COMPONENT(LobbyRobotController, PlayerUIBase, myBtnLT, myBtnRT, myBtnLB, myBtnRB, myBtnScreen, myLobbyBgm)

 private:
  void Init() override;
  void OnLobbyCameraRestoreEnd();
  Weak<Node> myLobbyBgm;
  List<Weak<LobbyModelButton>> myBtns;
};

class RobotAnimator : public SceneInstance<RobotAnimator, PlayerUIBase> {
 public:
  // Does nothing while the layer plays an animation that excludes others; EnterMutexAnimation begins such a time.
  void PlayAnimation(std::string_view anim, int32_t layer);
  void EnterMutexAnimation(int32_t layer) { ++myMutexAnimation[layer]; }
  void ExitMutexAnimation(int32_t layer) { --myMutexAnimation[layer]; }
  void StartIdle() { myStartIdle = true; }
  void ResetIdleLastTime() { myIdleLastTime = 0; }
  void PlayIdle1() { PlayAnimation(myIdleAnim[0], myAnimLayer); }
  void PlayIdle2() { PlayAnimation(myIdleAnim[1], myAnimLayer); }
  void PlayIdle3() { PlayAnimation(myIdleAnim[2], myAnimLayer); }
  MESSAGES(PlayIdle1, PlayIdle2, PlayIdle3)

  void Created() override;
  void LateFrame() override;
  COMPONENT(RobotAnimator, PlayerUIBase, myRobotController, myBtnStart, myOpenAnim, myOpenLoopAnim, myIdleAnim,
            myIdleInterval, myAnimLayer)

 private:
  void Init() override;
  void HandleOnStartClick();
  Weak<LobbyRobotController> myRobotController;
  Weak<ModelButton> myBtnStart;
  Text myOpenAnim, myOpenLoopAnim;
  List<Text> myIdleAnim;
  float myIdleInterval = 10, myIdleLastTime = 0;
  int32_t myAnimLayer = 0, myRobotButtonDownCount = 0;
  bool myStartIdle = false;
  Weak<Animator> myAnimator;
  Map<int32_t, int32_t> myMutexAnimation;  // number of running animations that exclude others, by layer
};

// The robot's eyes. Each shows one cell of a texture that has all expressions.
class RobotEmoji : public SceneInstance<RobotEmoji> {
 public:
  static constexpr std::string_view EMOJI_NONE = "", EMOJI_NORMAL = "normal", EMOJI_ANGRY = "angry",
                                    EMOJI_STUN = "stun", EMOJI_STARE = "stare", EMOJI_HAPPY = "happy";
  void ShowEmoji(std::string_view emoji, bool autoHide);
  void ShowEmoji(std::string_view emoji, Vector2 offset);
  void Block() { myBlock = true; }
  void Unblock() { myBlock = false; }
  void Created() override;
  COMPONENT(RobotEmoji, Component, myEmoji, myEmojiOffset, myCellSize, myHideEmojiDelay, myLeftEye, myRightEye)

 private:
  bool ShowCell(std::string_view emoji, Vector2 offset);
  List<Text> myEmoji;
  List<Vector2> myEmojiOffset;
  Vector2 myCellSize{1, 1};
  float myHideEmojiDelay = 2;
  Weak<ParticleSystem> myLeftEye, myRightEye;
  bool myBlock = false;
};

class RobotLightObject : public Component {
 public:
  void Open(bool animate);  // Without `animate` the light shines in full at once.
  void PlayAnimation(std::string_view anim);
  COMPONENT(RobotLightObject, Component, Optional, myParticles)

 private:
  List<Weak<ParticleSystem>> myParticles;
};

// What shines on its screen, its lower buttons and its head. Each is a copy of a template, or nothing without one.
class RobotLight : public SceneInstance<RobotLight, PlayerUIBase> {
 public:
  using Prefab = const Weak<Node>&;
  void Open(bool animate);
  void SetScreen(Prefab prefab, bool anim);
  void SetTopLight(bool anim);
  void SetButtonLB(Prefab prefab, bool anim);
  void SetButtonRB(Prefab prefab, bool anim);
  void LightConfirmButton(bool on);  // Switches the light of the right button, which confirms a typed name.
  void SetButtonObj(Prefab lbPrefab, Prefab rbPrefab, bool anim);
  void SetAll(Prefab screenPrefab, bool lbEnable, bool rbEnable, Prefab lbPrefab, Prefab rbPrefab, bool anim);
  void EnableButtonLB(bool enable);
  void EnableButtonRB(bool enable);
  void EnableButton();
  void DisableButton();
  void SetEmojiEffect(Prefab prefab);
  void PlayLightAnimation(std::string_view anim);
  void AddScreenEffect(Node& source, Prefab prefab);  // Each source has one effect: a second one replaces the first.
  void RemoveScreenEffect(Node& source);

  void Created() override;
  COMPONENT(RobotLight, PlayerUIBase, myBoneScreen, myBoneLB, myBoneRB, myBoneHead, myButtonLB, myButtonRB,
            myScreenTopLight, myConsoleLbPrefab, myConsoleRbPrefab, myConsoleRbOffPrefab, myStartEffect, myBtnStart)

 private:
  void Init() override;
  void HandleOnStartClick();
  static void Replace(Weak<Node>& shown, Prefab prefab, Node& bone, bool anim);
  Weak<Node> myBoneScreen, myBoneLB, myBoneRB, myBoneHead;
  Weak<LobbyModelButton> myButtonLB, myButtonRB;
  Weak<Node> myScreenTopLight, myConsoleLbPrefab, myConsoleRbPrefab, myConsoleRbOffPrefab, myStartEffect;
  Weak<ModelButton> myBtnStart;
  Weak<Node> myScreenObj, myButtonLbObj, myButtonRbObj, myLightEmoji;
  std::unordered_map<const Node*, Weak<Node>> myScreenEffectDict;
};

class RobotSound : public SceneInstance<RobotSound> {
 public:
  void Play(const Ref<AudioClip>& clip, float volume);
  void Stop();
  void UpdateVolume();
  void Created() override;
  void Started() override;
  COMPONENT(RobotSound, Component, myVolume)

 private:
  Weak<AudioSource> myAudioSource;
  float myVolume = 1;
};
