#pragma once
// The screen that each mode of the game adds to the battle screen, and what puts it there.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"

class Animator;
class GamePrepareUI;
class SceneObject;

// The base of the modes' screens. It opens the window that counts until the player's dead character is back, and leads
// from the end of the match to its result.
class GameUI : public SceneInstance<GameUI, GameUIBase> {
 public:
  void Created() override;
  void Init() override;
  // Whether the window that tells the outcome offers a button to leave the match.
  virtual bool IsGameEndPanelActiveManual() const { return false; }
  // The match is over for this player, be it for all or only for him. `winFaction` is below 0 if nobody has won.
  virtual void HandleOnGameComplete(int32_t winFaction);
  // Opens the window that tells the outcome, with its button if `activeManual`.
  void PopupGameEndPanel(bool activeManual);
  // Leaves the match a while after its end.
  Routine DelayShowCompletePanel();
  // Goes on to the scene of the result.
  void ShowCompletePanel();
  COMPONENT(GameUI, GameUIBase, myCompletePanelDelay)

 protected:
  void MeManager_MainGame_OnCharacterDie(MyCharacter* character, SceneObject* killer);
  // Seconds from the end of the match until it is left for the result; 0 if only the player leaves it.
  float myCompletePanelDelay = 3;
  bool myHasComplete = false;
};

// Turns the camera of a player whose character lies on the ground, or who has none, to the hero nearest to `place` who
// stands and doesn't hide in grass. If `faction` isn't below 0, it is one of that side.
void LookAtNearest(const Weak<Node>& place, int32_t faction);

// The winners leap for joy, and those who have lost and still stand hang their heads. All of them face the player, and
// no bar covers them.
void ShowJoyAndGrief(int32_t winFaction);

// Shows the waiting screen until the match starts, and then the screen that the settings of the match name.
class GameUIManager : public GameUIBase {
 public:
  void Init() override;
  void InstanceGameUI();  // adds the screen of the mode
  void ShowGameUI();      // the same, while the waiting screen fades out
  Weak<Node> myGameUISlot;
  COMPONENT(GameUIManager, GameUIBase, myGameUISlot, myWaitUI, myGameUIAnimator, myGameUIFadeinAnim)

 private:
  Weak<GamePrepareUI> myWaitUI;
  Weak<Animator> myGameUIAnimator;
  Text myGameUIFadeinAnim = "fadein";
};

// Templates name their settings button by this. It does nothing by itself.
class GameUIController : public GameUIBase {
 public:
  COMPONENT(GameUIController, GameUIBase, mySettingBtn)

 private:
  Weak<Node> mySettingBtn;
};

// Put on a window that covers the whole screen: while it is shown, the scene behind it isn't drawn.
class HideMainCamera : public Component {
 public:
  void Enabled() override;
  void Disabled() override;
  COMPONENT(HideMainCamera, Component)

 private:
  Weak<Node> myMainCamera;
};
