// Menus of the lobby that unfold at a tap, and fold again.

#include "engine/animator.h"
#include "engine/app.h"
#include "engine/input.h"
#include "engine/ui/node_rect.h"
#include "lobby/red_points.h"
#include "lobby/robot/robot_screen.h"
#include "lobby/screens/lobby_scene.h"
#include "ui/effects/effect_lists.h"
#include "ui/effects/ugui_tweener.h"
#include "ui/parts.h"
#include "ui/ui_hooks.h"
#include "ui/widgets/item_widgets.h"
#include "ui/windows/window_parts.h"

// Slides its menu in or out at each tap. Without an effect for one direction, the other one is played backwards.
class InOutUI : public Component {
 public:
  void Switch();
  void Created() override;
  COMPONENT(InOutUI, Component, myIn, Optional, myBtn, myInEffect, myOutEffect)

 private:
  bool myIn = false;
  Weak<Button> myBtn;  // none where a FoldButton moves the menu
  Weak<UIEffectList> myInEffect, myOutEffect;
};

// Unfolds a menu, and folds it again. Its badge shows only while it is folded.
class FoldButton : public Component {
 public:
  void Click();
  void Created() override;
  void Started() override;
  void Enabled() override;
  COMPONENT(FoldButton, Component, myBtn, myShowObjs, myOpen, myCloseWhileClickOther, Optional, myRedPoint, myTweener,
            myInOut, myHideObjs, myEffectAnim, myCloseBtn, myExcludeGlobalClick)

 private:
  void OnClose();
  void HandleOnGlobalMouseUp();
  Weak<RootRedPoint> myRedPoint;
  Weak<Button> myBtn, myCloseBtn;
  Weak<UGUITweener> myTweener;
  Weak<InOutUI> myInOut;
  List<Weak<DeActiveObject>> myShowObjs, myHideObjs;
  bool myOpen = false;
  bool myCloseWhileClickOther = false;  // A touch anywhere else closes the menu.
  Weak<Animator> myEffectAnim;
  List<Weak<Node>> myExcludeGlobalClick;  // areas in which a touch leaves the menu open
  double myShowTime = 0;                  // when the menu was last switched
};

// Lets a thing in the scene, such as the robot, unfold the menu.
class FoldModelButton : public Component {
 public:
  void Created() override;
  COMPONENT(FoldModelButton, Component, myBtn, myFoldBtn)

 private:
  Weak<LobbyModelButton> myBtn;
  Weak<FoldButton> myFoldBtn;
};

REGISTER_COMPONENT(InOutUI)
REGISTER_COMPONENT(FoldButton)
REGISTER_COMPONENT(FoldModelButton)

void InOutUI::Created() {
  if (myBtn) myBtn->OnClick.Add(this, &InOutUI::Switch);
}

void InOutUI::Switch() {
  auto forward = myIn ? myOutEffect : myInEffect;
  auto backward = myIn ? myInEffect : myOutEffect;
  if (backward) backward->Stop();
  if (forward) {
    forward->Stop();
    forward->ResetToStart();
    forward->PlayForward();
  } else if (backward) {
    backward->PlayReverse();
  }
  myIn = !myIn;
}

void FoldButton::Created() {
  myBtn->OnClick.Add(this, &FoldButton::Click);
  if (myCloseBtn) myCloseBtn->OnClick.Add(this, &FoldButton::OnClose);
}

void FoldButton::Started() {
  if (myCloseWhileClickOther) LobbyGlobalInput::Instance()->OnMouseUp.Add(this, &FoldButton::HandleOnGlobalMouseUp);
}

// An animator that was hidden begins anew, so it is brought back to the open menu.
void FoldButton::Enabled() {
  if (myOpen && myEffectAnim) myEffectAnim->Play("open_loop");
}

// The open menus, in the order in which the player has opened them.
static std::vector<Weak<FoldButton>> sOpenMenus;

// Folds the menu that was opened last. Returns false if none is open.
static bool FoldLastMenu() {
  std::erase(sOpenMenus, nullptr);  // These were open when the player left an earlier lobby.
  if (sOpenMenus.empty()) return false;
  sOpenMenus.back()->Click();
  return true;
}

// The back key folds the menus before it leaves the robot's console, which they can cover.
static const bool sStarts = App::OnStart(App::FirstScene, [] {
  UiHooks::CloseInLobby = [] { return FoldLastMenu() || LobbyRobotScreenUIRoot::Instance()->LeaveCommands(); };
});

// Opens the menu or closes it. What a template doesn't name for this, such as myTweener, is left out.
void FoldButton::Click() {
  myShowTime = FrameTime::now;
  myOpen = !myOpen;
  if (myOpen)
    sOpenMenus.push_back(this);
  else
    std::erase(sOpenMenus, this);
  if (myRedPoint) {
    myRedPoint->myCanShow = !myOpen;
    myRedPoint->ValueChanged();
  }
  for (auto& object : myShowObjs) object->SetActive(myOpen);
  for (auto& object : myHideObjs) object->SetActive(!myOpen);
  if (myEffectAnim) myEffectAnim->Play(myOpen ? "open" : "close");
  if (myTweener) {
    if (myOpen)
      myTweener->ResetToStart();
    else
      myTweener->ResetToEnd();
    myTweener->Play(myOpen);
  }
  if (myInOut) myInOut->Switch();
}

void FoldButton::OnClose() {
  if (myOpen) Click();
}

void FoldButton::HandleOnGlobalMouseUp() {
  constexpr double kSameTouch = 0.05;  // seconds in which this is still the touch that has opened the menu
  auto isTouched = [](auto& area) { return area->rect->ContainsPixel(Input::PointerPosition()); };
  if (FrameTime::now - myShowTime >= kSameTouch && std::ranges::none_of(myExcludeGlobalClick, isTouched)) OnClose();
}

void FoldModelButton::Created() { myBtn->OnClick.Add(myFoldBtn.get(), &FoldButton::Click); }
