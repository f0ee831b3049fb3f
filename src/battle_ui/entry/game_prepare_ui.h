#pragma once
// What the player sees while he waits for a match to start.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"

class Animator;
class Button;
class CountdownUI;
class Label;
class Picture;
struct GamePlayerInfo;

// What is being waited for, how many are ready, and the count-down.
class GamePrepareUI : public GameUIBase {
 public:
  void Init() override;
  void Fadeout();  // The match starts: this screen goes away.
  void UpdatePlayerCount();
  COMPONENT(GamePrepareUI, GameUIBase, myCountdownUI, myCountdownObj, myExitBtn, myStateText, myMaxPlayerText,
            myCurrentPlayerText, myAnimator, myStandingStill, myFadeoutAnim, myFadeoutTime)

 private:
  void MainGame_OnWaitCountdown();
  void MainGame_OnWaitCountdownEnd();
  void OnGamePlayerCountUpdate();
  Weak<CountdownUI> myCountdownUI;
  Weak<Node> myCountdownObj, myExitBtn;
  Weak<Node> myStandingStill;  // hides the buttons of the fight while it is shown
  Weak<Label> myStateText, myMaxPlayerText, myCurrentPlayerText;
  Weak<Animator> myAnimator;
  Text myFadeoutAnim = "fadeout";
  float myFadeoutTime = 1;
  Subscriptions mySubscriptions;
};

// The button that leaves the match for the lobby, after a question that tells what it costs.
class ExitGameBtn : public Component {
 public:
  // Goes to the lobby, whatever the server answers. The button can't be pressed meanwhile.
  static void Leave(const Weak<Button>& button);
  void Started() override;
  COMPONENT(ExitGameBtn, Component, myButton)

 private:
  Weak<Button> myButton;
};

// The hero that one team-mate has chosen so far, and whether he is ready.
class PrepareCharacterIcon : public Component {
 public:
  void Init(const Ref<GamePlayerInfo>& player);
  void UpdateIcon();
  void UpdateReady();
  COMPONENT(PrepareCharacterIcon, Component, myNameText, myCharacterIcon, myNoneIcon, myReadyObj)

 private:
  Weak<Label> myNameText;
  Weak<Picture> myCharacterIcon;
  Weak<Node> myNoneIcon, myReadyObj;
  Ref<GamePlayerInfo> myPlayerInfo;
};

class PrepareCharacterGrid : public Component {
 public:
  void Enabled() override;
  void Disabled() override;
  void InstantiateUI(const Ref<GamePlayerInfo>& player);  // adds an icon, if he is a team-mate without one
  COMPONENT(PrepareCharacterGrid, Component, mySlot, myIconPrefab)

 private:
  Weak<Node> mySlot, myIconPrefab;
  Map<int32_t, Weak<Node>> myIconDict;
  Subscriptions mySubscriptions;
};
