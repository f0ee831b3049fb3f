#pragma once
// The screen of a mode, and what puts it on the battle screen.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"

class Animator;
class GamePrepareUI;
class SceneObject;

// The base of the modes' screens: the relive window, and the way from the end of the match to its result.
class GameUI : public SceneInstance<GameUI, GameUIBase> {
 public:
  void Created() override;
  void Init() override;
  virtual bool IsGameEndPanelActiveManual() const { return false; }  // the end window waits for the player
  virtual void HandleOnGameComplete(int32_t winFaction);
  void PopupGameEndPanel(bool activeManual);
  Routine DelayShowCompletePanel();
  void ShowCompletePanel();
  COMPONENT(GameUI, GameUIBase, myCompletePanelDelay)

 protected:
  void MeManager_MainGame_OnCharacterDie(MyCharacter* character, SceneObject* killer);
  float myCompletePanelDelay = 3;  // 0: the match isn't left by itself
  bool myHasComplete = false;
};

// Shows the waiting screen until the match starts, then the screen that its settings name.
class GameUIManager : public GameUIBase {
 public:
  void Init() override;
  void InstanceGameUI();
  void ShowGameUI();
  Weak<Node> myGameUISlot;
  COMPONENT(GameUIManager, GameUIBase, myGameUISlot, myWaitUI, myGameUIAnimator, myGameUIFadeinAnim)

 private:
  Weak<GamePrepareUI> myWaitUI;
  Weak<Animator> myGameUIAnimator;
  Text myGameUIFadeinAnim = "fadein";
};

class GameUIController : public GameUIBase {
 public:
  COMPONENT(GameUIController, GameUIBase, mySettingBtn)

 private:
  Weak<Node> mySettingBtn;
};

// The scene isn't drawn while a screen with this covers it.
class HideMainCamera : public Component {
 public:
  void Enabled() override;
  void Disabled() override;
  COMPONENT(HideMainCamera, Component)

 private:
  Weak<Node> myMainCamera;
};
