// Small parts of the lobby's screen.

#include "lobby/screens/lobby_widgets.h"

#include "account/me.h"
#include "account/screens/player_detail_panel.h"
#include "battle/objects/my_character.h"
#include "collection/screens/weapon_cards.h"
#include "engine/camera.h"
#include "engine/input.h"
#include "engine/physics.h"
#include "engine/ui/node_rect.h"
#include "lobby/lobby_ui_root.h"
#include "lobby/red_points.h"
#include "lobby/screens/lobby_scene.h"
#include "model/game_complete.h"
#include "model/game_entity_manager.h"
#include "model/records.h"
#include "model/weapon_info.h"
#include "progression/function_limits.h"
#include "ui/effects/effect_lists.h"
#include "ui/effects/ugui_tweener.h"
#include "ui/parts.h"
#include "ui/widgets/item_widgets.h"
#include "ui/windows/window_buttons.h"
#include "ui/windows/window_parts.h"

// Opens the window that the last match's mode has for the lobby, once.
class LobbyGameCompleteUIManager : public LobbyUIBase {
 public:
  COMPONENT(LobbyGameCompleteUIManager, LobbyUIBase, myGameTypes, myPanels)

 private:
  void OnRootUIReady() override;
  List<GameType> myGameTypes;
  // Parallel to myGameTypes: the window at an index belongs to the mode at the same index, so
  // entries must be added to or removed from both lists together.
  List<Text> myPanels;
};

// The settings are a tab of the player's detail panel, so Click is overridden to switch to that
// tab.
class LobbySettingBtn : public WindowBtn {
 public:
  COMPONENT(LobbySettingBtn, WindowBtn)

 private:
  void Click() override;
};

// A button that a new player doesn't see before its function is open to him.
class FunctionOpenUI : public PlayerUIBase {
 public:
  COMPONENT(FunctionOpenUI, PlayerUIBase, myFunction)

 private:
  void HandlePlayerUpdate() override;
  void Refresh() { node->SetActive(!FunctionLimitManager::IsLimit(&Me(), myFunction)); }
  FunctionType myFunction{};
};

// Slides in and out.
class InOutUI : public Component {
 public:
  void Switch();
  void Created() override;
  COMPONENT(InOutUI, Component, myIn, myBtn, myInEffect, myOutEffect)

 private:
  // The side the menu is on now. Switch reads it to choose the effect, then flips it.
  bool myIn = false;
  Weak<Button> myBtn;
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
  bool myOpen = false, myCloseWhileClickOther = false;
  Weak<Animator> myEffectAnim;
  List<Weak<Node>> myExcludeGlobalClick;  // where a touch leaves it open
  // Frame time of the last Click, whether that opened or closed the menu.
  double myShowTime = 0;
};

// Joins a button in the scene to a FoldButton, so that a tap on either one flips the same myOpen.
class FoldModelButton : public Component {
 public:
  void Created() override;
  COMPONENT(FoldModelButton, Component, myBtn, myFoldBtn)

 private:
  Weak<LobbyModelButton> myBtn;
  Weak<FoldButton> myFoldBtn;
};

// Lies over a scene, and tells which character a tap is on.
class SceneInputPanel : public Component, public IClickHandler {
 public:
  void OnPointerClick(PointerEvent& event) override;
  COMPONENT(SceneInputPanel, Component)
};

// Shows weapons that have become available.
class EntityUnlockPanel : public Component {
 public:
  void Init(const List<int32_t>& list);
  MESSAGES(Init)
  COMPONENT(EntityUnlockPanel, Component, myIconPrefab, mySlot)

 private:
  Weak<Node> myIconPrefab, mySlot;
};

REGISTER_COMPONENT(LobbyGameCompletePopupWindow)
REGISTER_COMPONENT(LobbyGameCompleteUIManager)
REGISTER_COMPONENT(LobbySettingBtn)
REGISTER_COMPONENT(FunctionOpenUI)
REGISTER_COMPONENT(InOutUI)
REGISTER_COMPONENT(FoldButton)
REGISTER_COMPONENT(FoldModelButton)
REGISTER_COMPONENT(SceneInputPanel)
REGISTER_COMPONENT(EntityUnlockPanel)

void LobbyGameCompletePopupWindow::Init(const Ref<::GameCompleteData>& data) { OnDataInited(GameCompleteData = data); }

void LobbyGameCompleteUIManager::OnRootUIReady() {
  // The result is taken before ClearData empties the store. Clearing it even when no window fits
  // keeps an old match from opening one on a later visit.
  auto data = GameCompleteManager::OtherData.As<GameCompleteData>();
  GameCompleteManager::ClearData();
  // Without data, or for a mode that isn't listed, place is -1 and nothing opens. A mode found at
  // index 1 opens myPanels[1].
  if (int place = data ? myGameTypes.IndexOf(data->GameType) : -1; place >= 0)
    WindowManager::Open<LobbyGameCompletePopupWindow>(myPanels[place])->Init(data);
}

void FunctionOpenUI::HandlePlayerUpdate() {
  Refresh();
  // Takes whatever arguments an event passes, so one handler serves all three events below.
  auto changed = [this](auto&&...) { Refresh(); };
  Me().OnLevelUpdate.Add(this, changed);
  Me().OnRankUpdate.Add(this, changed);
  Me().OnGameDataUpdate.Add(this, changed);
}

void LobbySettingBtn::Click() { PlayerDetailPanel::SwitchToPanel(PlayerDetailPanel::SETTING); }

void InOutUI::Created() { myBtn->OnClick.Add(this, &InOutUI::Switch); }

void InOutUI::Switch() {
  // With myIn false and only myOutEffect set, forward is null and backward is myOutEffect, which
  // then plays in reverse to bring the menu in.
  auto forward = myIn ? myOutEffect : myInEffect, backward = myIn ? myInEffect : myOutEffect;
  // Stopped first, so that an unfinished slide the other way doesn't run against the new one.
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

// Goes straight to the open loop, so the unfolding isn't played a second time. A folded menu is
// left alone.
void FoldButton::Enabled() {
  if (myOpen && myEffectAnim) myEffectAnim->Play("open_loop");
}

void FoldButton::Click() {
  myShowTime = FrameTime::now;
  // Flipped before the rest, because each step below reads the new state.
  myOpen = !myOpen;
  if (myRedPoint) {
    myRedPoint->myCanShow = !myOpen;
    myRedPoint->ValueChanged();
  }
  for (auto& object : myShowObjs) object->SetActive(myOpen);
  for (auto& object : myHideObjs) object->SetActive(!myOpen);
  if (myEffectAnim) myEffectAnim->Play(myOpen ? "open" : "close");
  // The tween is set to the end it departs from: the start when opening, the end when closing. A
  // tap halfway through therefore jumps there first.
  if (myTweener) {
    myOpen ? myTweener->ResetToStart() : myTweener->ResetToEnd();
    myTweener->Play(myOpen);
  }
  // Switch takes no direction and flips its own myIn, so myIn and myOpen have to start out
  // matching, or the menu slides out when it should come in.
  if (myInOut) myInOut->Switch();
}

// Click only toggles, so without this check closing a folded menu would open it.
void FoldButton::OnClose() {
  if (myOpen) Click();
}

void FoldButton::HandleOnGlobalMouseUp() {
  constexpr double kSameTouch = 0.05;
  auto isTouched = [](auto& area) { return area->rect->ContainsPixel(Input::PointerPosition()); };
  // A menu opened at 10.00 ignores a release at 10.02, but one at 10.30 folds it unless the
  // pointer is in an excluded area. With no areas listed, the time alone decides.
  if (FrameTime::now - myShowTime >= kSameTouch && std::ranges::none_of(myExcludeGlobalClick, isTouched)) OnClose();
}

void FoldModelButton::Created() { myBtn->OnClick.Add(myFoldBtn.get(), &FoldButton::Click); }

void SceneInputPanel::OnPointerClick(PointerEvent& event) {
  // The ray tests only the Character layer, so scenery in front of a character doesn't block the
  // tap.
  auto hit = Physics::Raycast(Camera::Main()->View().ScreenRay(event.position), 1000, Layers::Mask({"Character"}));
  // MyCharacter must sit on the same node as the collider that was hit; otherwise the tap is
  // ignored.
  if (auto character = hit ? hit->collider->node->Get<MyCharacter>() : nullptr)
    MyEventManager::OnClickCharacter(character.get());
}

void EntityUnlockPanel::Init(const List<int32_t>& list) {
  // Clears the cards of an earlier Init, which would otherwise stay beside the new ones.
  mySlot->DestroyChildren();
  for (int32_t classId : list)
    if (GameEntityManager::GetInfo<WeaponInfo>(classId))
      UIUtils::Instantiate(*myIconPrefab, *mySlot)->Get<WeaponItem>()->Init(classId);
}
