#include "lobby/robot/robot_screen.h"

#include "account/me.h"
#include "engine/camera.h"
#include "engine/renderer.h"
#include "engine/ui/canvas.h"
#include "engine/ui/node_rect.h"
#include "guilds/competition.h"
#include "lobby/lobby_ui_root.h"
#include "model/formula.h"
#include "progression/function_limits.h"
#include "teams/lesson.h"
#include "ui/controls/single_request.h"
#include "ui/parts.h"
#include "ui/windows/window_name.h"

// Puts the picture of the screen's camera onto the robot.
class RobotScreenRenderTexture : public Component {
 public:
  void Started() override;
  void Destroyed() override;
  COMPONENT(RobotScreenRenderTexture, Component, myRenerer, myShaderTextureName)

 private:
  Weak<Renderer> myRenerer;
  Text myShaderTextureName = "_MainTex";
};

// The robot's eyes follow a finger on its screen. A finger that goes to and fro quickly makes the robot shake.
class RobotScreenButton : public RobotButton {
 public:
  void DeactiveButton() override;
  COMPONENT(RobotScreenButton, RobotButton, myStareDelay, myEyeBound, myMaxEyeSight, myStareRadius, myShakeOffset,
            myShakeBackOffset, myShakeTime, myShakeTimes, myShakeAnim, myShakeAnimLayer)

 private:
  void HandleOnMouseDown() override;
  void HandleOnMouseDrag() override;
  void HandleOnMouseUp() override;
  Vector2 Finger() const;
  void Stare();
  void Shake();
  void EndStare();
  float myStareDelay = 0, myMaxEyeSight = 1, myStareRadius = 0, myShakeTime = 0;
  Weak<Node> myEyeBound;
  Vector2 myShakeOffset, myShakeBackOffset;  // how far out a swing goes, and how far back
  int32_t myShakeTimes = 1, myShakeAnimLayer = 0;
  Text myShakeAnim;
  bool myStaring = false, myShake = false;
  int32_t myShakeCount = 0;
  Vector2 myPreTouchPos, myFirstTouchPos;
};

// A light of the screen with a lock for each level.
class RobotScreenGameLight : public RobotLightObject {
 public:
  void SetLock(bool active, int32_t activeLevel);
  void TestLock() { SetLock(true, 99); }
  void TestUnlock() { SetLock(false, 99); }
  MESSAGES(TestLock, TestUnlock)
  COMPONENT(RobotScreenGameLight, RobotLightObject, myLock, myLevelList, myLockList, myLockPic, myUnlockPic)

 private:
  Weak<Node> myLock, myLockPic, myUnlockPic;
  List<int32_t> myLevelList;
  List<Weak<Node>> myLockList;
};

class RobotScreen : public PlayerUIBase {
 public:
  COMPONENT(RobotScreen, PlayerUIBase, myRobotController)

 private:
  Weak<LobbyRobotController> myRobotController;
};

ENUM(RobotModeType, Entry, Private, Activity, Competition)

struct RobotModeInfo {
  RobotModeType myType = RobotModeType::Entry;
  FunctionType myLimit = FunctionType::None;
  bool myLeftEnable = false, myRightEnable = true;
  Weak<Node> myPrefab, myLeftPrefab, myRightPrefab, myLockPrefab, myLeftLockPrefab, myRightLockPrefab;
  DESCRIBE(RobotModeInfo, myType, myLimit, myLeftEnable, myRightEnable, myPrefab, myLeftPrefab, myRightPrefab,
           myLockPrefab, myLeftLockPrefab, myRightLockPrefab)
};

// The upper buttons step through the modes, and the lower right one opens the games of the one that is shown.
class RobotGameSelector : public PlayerUIBase {
 public:
  static constexpr std::string_view SelectModePref = "Select_Mode";
  COMPONENT(RobotGameSelector, PlayerUIBase, myRobotController, myModeList, Optional, myCompetitionSignUpNextTip,
            myCompetitionSignUpStartTip)

 private:
  void Init() override;
  void Select(int32_t index, bool animate);
  void OnBtnClick(RobotKey key);
  void OpenGames();
  void ShowCompetitionTip();
  void AskForCompetitions();
  Weak<LobbyRobotController> myRobotController;
  List<RobotModeInfo> myModeList;
  Weak<Node> myCompetitionSignUpNextTip, myCompetitionSignUpStartTip;
  int32_t myIndex = 0;
  SingleRequest myLessonRequest;  // Until its reply has come, further taps send nothing.
};

REGISTER_COMPONENT(LobbyRobotScreenUI)
REGISTER_COMPONENT(LobbyRobotScreenUIRoot)
REGISTER_COMPONENT(RobotScreenCamera)
REGISTER_COMPONENT(RobotScreenRenderTexture)
REGISTER_COMPONENT(RobotScreenButton)
REGISTER_COMPONENT(RobotScreenGameLight)
REGISTER_COMPONENT(RobotScreen)
REGISTER_COMPONENT(RobotGameSelector)

// ---- pages

void LobbyRobotScreenUIRoot::Created() {
  SetInstance();
  myRobotController->OnScreenOpen.Add(this, &LobbyRobotScreenUIRoot::HandleOnScreenOpen);
  myRobotController->OnBtnClick.Add(this, [this](RobotKey key) {
    // The page gets the click in the next frame. RobotGameSelector hears it now, and ignores it because a console is
    // open. If the page could close the console first, the same click would also choose a game.
    if (!myCurrentUI) return;
    After(0, [page = myCurrentUI, key] {
      if (page) page->OnBtnClick(key);
    });
  });
}

// Lays the page over the robot's screen, as wide as the camera shows that.
void LobbyRobotScreenUIRoot::LateFrame() {
  auto camera = myCurrentUI ? Camera::Main() : nullptr;
  if (!camera) return;
  auto onCanvas = [&](float x) {
    Vector3 pixel = camera->View().WorldToScreen(myScreen->ToWorld({x, 0, 0}));
    return Canvas::FromScreen({pixel.x, pixel.y});
  };
  Vector3 left = onCanvas(-0.5f), right = onCanvas(0.5f);  // the edges of the screen, which has a width of 1
  mySlot->SetPosition((left + right) * 0.5f);
  mySlot->SetLocalScale((right.x - left.x) / mySlot->Parent()->Scale().x / mySlot->rect->Width());
}

void LobbyRobotScreenUIRoot::HandleOnScreenOpen() {
  if (auto& player = MeManager::MainPlayer(); player && player->Name.empty()) StartConsole();
}

void LobbyRobotScreenUIRoot::StartConsole() {
  myRobotController->EnterConsole();
  ShowUI(ROBOT_CONSOLE);
}

// Opens the console in which the player types commands. The lower buttons' present state is kept for ExitConsole.
void LobbyRobotScreenUIRoot::StartCommand() {
  // A newcomer must give his name first, on a page that has opened by itself. Nor does this replace any other page.
  if (Me().Name.empty() || myCurrentUI) return;
  myPreButtonState = {myRobotController->myBtnLB->enableButton(), myRobotController->myBtnRB->enableButton()};
  auto& light = *RobotLight::Instance();
  light.SetTopLight(/*anim=*/true);
  light.SetButtonObj(myButtonLeft, myButtonRight, /*anim=*/false);
  light.EnableButton();
  ShowUI(ROBOT_COMMAND);
  myRobotController->EnterConsole();
}

void LobbyRobotScreenUIRoot::ExitConsole() {
  myRobotController->ExitConsole();
  ShowUI("");
  if (!myPreButtonState) return;  // It was the console of a new player, which StartCommand hasn't opened.
  // RobotGameSelector has set both buttons already, by the mode that it shows. This is for a scene without it.
  myRobotController->myBtnLB->SetEnableButton(myPreButtonState->first);
  myRobotController->myBtnRB->SetEnableButton(myPreButtonState->second);
  myPreButtonState.reset();
}

bool LobbyRobotScreenUIRoot::LeaveCommands() {
  bool isOpen = myPreButtonState.has_value();
  if (isOpen) ExitConsole();
  return isOpen;
}

void LobbyRobotScreenUIRoot::ShowUI(std::string_view name) {
  mySlot->DestroyChildren();
  myCurrentUI = nullptr;
  auto* page = name.empty() ? nullptr : Assets::Template(Format(ROBOT_SCREEN_UI_PATH, name));
  if (page) myCurrentUI = UIUtils::Instantiate(*page, *mySlot)->Get<LobbyRobotScreenUI>();
  if (!myCurrentUI) return;
  myCurrentUI->RobotController = myRobotController;
  myCurrentUI->Root = this;
}

Ref<Texture> LobbyRobotScreenUIRoot::GetRenderTexture() {
  myCamera->target = Texture::Target(512, 512, /*samples=*/0);
  return myCamera->target;
}

void LobbyRobotScreenUIRoot::ReleaseRenderTexture() {
  if (myCamera) myCamera->target = nullptr;
}

void RobotScreenRenderTexture::Started() {
  myRenerer->OwnMaterial()->SetTexture(myShaderTextureName, LobbyRobotScreenUIRoot::Instance()->GetRenderTexture());
}

void RobotScreenRenderTexture::Destroyed() {
  if (auto root = LobbyRobotScreenUIRoot::Instance()) root->ReleaseRenderTexture();
}

void RobotScreenCamera::Created() {
  SetInstance();
  DisableCamera(RobotScreenCameraFlag::Invisible);
}

// While a page covers the lobby, the robot's screen isn't drawn.
void RobotScreenCamera::Started() {
  WindowManager::Instance()->OnWindowChanged.Add(this, [this] {
    if (WindowManager::Instance()->HasPage())
      DisableCamera(RobotScreenCameraFlag::WindowOpen);
    else
      EnableCamera(RobotScreenCameraFlag::WindowOpen);
  });
}

void RobotScreenCamera::EnableCamera(RobotScreenCameraFlag flag) { SetFlags(_flag & ~(1 << static_cast<int>(flag))); }
void RobotScreenCamera::DisableCamera(RobotScreenCameraFlag flag) { SetFlags(_flag | 1 << static_cast<int>(flag)); }

// Each RobotScreenCameraFlag is a reason to hide the robot's screen, and has a bit in `flags`.
void RobotScreenCamera::SetFlags(int32_t flags) {
  _flag = flags;
  bool isOn = flags == 0;
  myCamera->SetEnabled(isOn);
  myPages->alpha = isOn ? 1 : 0;
  myScreen->Get<Renderer>()->SetEnabled(isOn);
}

// ---- a finger on the screen

Vector2 RobotScreenButton::Finger() const {
  Vector3 position = FingerAt(Camera::Main()->View().WorldToScreen(myEyeBound->Position()).z);
  return {position.x, position.y};
}

void RobotScreenButton::HandleOnMouseDown() {
  RobotButton::HandleOnMouseDown();
  myStaring = myShake = true;  // The eyes follow the finger; and for myShakeTime seconds, quick swings count.
  myShakeCount = 0;
  myFirstTouchPos = myPreTouchPos = Finger();
  After(myStareDelay, [this] { Stare(); });
  After(myShakeTime, [this] { myShake = false; });
}

void RobotScreenButton::HandleOnMouseDrag() {
  Vector2 finger = Finger();
  if (!myStaring || finger == myPreTouchPos) return;
  myPreTouchPos = finger;
  Stare();
  if (myShake) Shake();
}

void RobotScreenButton::Stare() {
  if (myShakeCount >= myShakeTimes) return;  // The robot was shaken, and plays its animation.
  Vector2 toFinger = myPreTouchPos - Vector2{myEyeBound->Position().x, myEyeBound->Position().y};
  // The eyes are a texture. An offset to the left shows more of its left side, so its picture moves to the right.
  float angle = std::atan2(toFinger.y, -toFinger.x);
  float offset = std::min(std::hypot(toFinger.x, toFinger.y), myMaxEyeSight) / myMaxEyeSight * myStareRadius;
  RobotEmoji::Instance()->ShowEmoji(RobotEmoji::EMOJI_STARE, Vector2{std::cos(angle), std::sin(angle)} * offset);
  RobotAnimator::Instance()->ResetIdleLastTime();
}

// The finger must swing out and back in turn. `myShakeCount` is odd while it is out.
void RobotScreenButton::Shake() {
  float x = std::abs(myPreTouchPos.x - myFirstTouchPos.x), y = std::abs(myPreTouchPos.y - myFirstTouchPos.y);
  if (myShakeCount % 2 == 0 && x >= myShakeOffset.x && y >= myShakeOffset.y) ++myShakeCount;
  if (myShakeCount % 2 == 1 && x <= myShakeBackOffset.x && y <= myShakeBackOffset.y) ++myShakeCount;
  if (myShakeCount < myShakeTimes) return;
  myShake = false;
  RobotAnimator::Instance()->PlayAnimation(myShakeAnim, myShakeAnimLayer);
}

void RobotScreenButton::HandleOnMouseUp() {
  RobotButton::HandleOnMouseUp();
  EndStare();
}

void RobotScreenButton::DeactiveButton() {
  EndStare();
  RobotButton::DeactiveButton();
}

// The finger has left the screen, so the eyes look ahead again, unless the robot was shaken and plays an animation.
void RobotScreenButton::EndStare() {
  myStaring = myShake = false;
  StopRoutines();
  if (auto eyes = RobotEmoji::Instance(); eyes && myShakeCount < myShakeTimes)
    eyes->ShowEmoji(RobotEmoji::EMOJI_NORMAL, /*autoHide=*/true);
}

// ---- the modes

// A lock tells the level that opens it. Levels without a picture of their own share `myLock`.
void RobotScreenGameLight::SetLock(bool active, int32_t activeLevel) {
  for (size_t i = 0; i < myLevelList.size(); ++i) Parts::Show(myLockList[i], active && myLevelList[i] == activeLevel);
  Parts::Show(myLock, active && !myLevelList.contains(activeLevel));
  Parts::Show(myLockPic, active);
  Parts::Show(myUnlockPic, !active);
}

void RobotGameSelector::Init() {
  myIndex = KeyValueStore::GetInt(SelectModePref);
  // A new player's robot shows its console first.
  if (!Me().Name.empty()) Select(myIndex, /*animate=*/myRobotController->myJustLogin);
  myRobotController->OnBtnClick.Add(this, &RobotGameSelector::OnBtnClick);
  myRobotController->OnExitConsole.Add(this, [this] { Select(myIndex, /*animate=*/false); });
  CompetitionStateManager::Instance()->OnCompetitionStatusUpdate.Add(this, [this](auto&) { ShowCompetitionTip(); });
  if (auto root = LobbyUIRoot::Instance()) root->OnRootUIReady.Add(this, &RobotGameSelector::ShowCompetitionTip);
}

// Shows a tip while the player can sign up for a tournament. If the robot shows the tournaments' mode, that is the
// "start" tip beside it, otherwise the "next" tip, which leads on to that mode. When a phase ends, the server is asked
// anew.
void RobotGameSelector::ShowCompetitionTip() {
  auto& state = *CompetitionStateManager::Instance();
  StopRoutines();
  if (state.CompetitionStatusDict.empty()) return After(1, [this] { AskForCompetitions(); });  // as after a reconnect
  int64_t askAfter = 10'000;  // seconds; less if a phase ends before
  bool isSignUpOpen = false;
  for (auto& [id, status] : state.CompetitionStatusDict) {
    isSignUpOpen |= status.Status == CompetitionStatus::SignUp;
    bool hasKnownEnd = status.Status != CompetitionStatus::Started;
    if (hasKnownEnd) askAfter = std::min(askAfter, status.TimeLeft().TotalSeconds() + 1);
  }
  After(static_cast<double>(askAfter), [this] { AskForCompetitions(); });

  bool isLobbyReady = LobbyUIRoot::Instance() && LobbyUIRoot::Instance()->RootUIReady;
  bool canSignUp = isSignUpOpen && isLobbyReady && state.PlayerStatus == PlayerCompetitionStatus::None;
  bool showsTournaments = myModeList.HasIndex(myIndex) && myModeList[myIndex].myType == RobotModeType::Competition;
  Parts::Show(myCompetitionSignUpStartTip, canSignUp && showsTournaments);
  Parts::Show(myCompetitionSignUpNextTip, canSignUp && !showsTournaments);
}

// The answer plans the next request. Should no answer come, the request is repeated after a minute.
void RobotGameSelector::AskForCompetitions() {
  constexpr double kRepeatAfter = 60;  // seconds
  After(kRepeatAfter, [this] { AskForCompetitions(); });
  OperPlayerCompetitionQuery::QueryCompetitionStatusAll();
}

// Shows a mode on the robot: its picture, and what its two lower buttons do. A locked mode shows its lock.
void RobotGameSelector::Select(int32_t index, bool animate) {
  myIndex = myModeList.HasIndex(index) ? index : 0;
  auto& mode = myModeList[myIndex];
  bool locked = FunctionLimitManager::IsLimit(MeManager::MainPlayer().get(), mode.myLimit);
  // whether the two lower buttons can be pressed
  bool left = !locked && mode.myLeftEnable, right = !locked && mode.myRightEnable;
  RobotLight::Instance()->SetAll(locked ? mode.myLockPrefab : mode.myPrefab, left, right,
                                 left ? mode.myLeftPrefab : mode.myLeftLockPrefab,
                                 right ? mode.myRightPrefab : mode.myRightLockPrefab, animate);
  KeyValueStore::SetInt(SelectModePref, myIndex);
  ShowCompetitionTip();
}

void RobotGameSelector::OnBtnClick(RobotKey key) {
  if (myRobotController->myStartConsole) return;  // The buttons belong to the console now.
  int32_t count = myModeList.Count();
  if (key == RobotKey::LT) Select((myIndex + count - 1) % count, /*animate=*/false);
  if (key == RobotKey::RT) Select((myIndex + 1) % count, /*animate=*/false);
  if (key == RobotKey::RB) OpenGames();
}

// Opens the list of games of the chosen mode. A new player who wants to play at once gets his lesson instead.
void RobotGameSelector::OpenGames() {
  auto mode = myModeList[myIndex].myType;
  if (mode == RobotModeType::Entry && Lesson::IsDue()) return myLessonRequest.Run(Lesson::Start);
  // There is an older and a newer window for the same purpose.
  std::string_view entryPanel = Formula::UseEntry2() ? WindowName::GAME_ENTRY_PANEL2 : WindowName::GAME_ENTRY_PANEL;
  // in the order of RobotModeType
  const std::string_view windows[] = {entryPanel, WindowName::GAME_LIST_PRIVATE_PANEL,
                                      WindowName::GAME_LIST_ACTIVITY_PANEL, WindowName::GAME_LIST_COMPETITION_PANEL};
  WindowManager::Instance()->Popup(windows[static_cast<size_t>(mode)]);
}
