#pragma once
// From the end of a match to its result: the window that tells the outcome over the match, and the root of the scene
// that follows. What they show stands in GameCompleteManager.

#include "core/vector.h"
#include "engine/component.h"

class Animator;
class Button;
class Label;
class WidgetSound;

// Opens over the match as soon as that has ended for the player. It tells him the outcome and the score, or where the
// last side wins, by whom he is out and who has won.
class GameEndPanel : public Component {
 public:
  void Created() override;
  void Enabled() override;
  void EachFrame() override;
  void ActiveManual();  // offers the button to leave the match, some seconds later
  COMPONENT(GameEndPanel, Component, myBtn, myActiveManualDelay, myText, myScore, myWinColor, myLoseColor, myAnimator,
            myOutAnimation, mySoundDelay, Optional, myRays, myWinSound, myLoseSound)

 private:
  void ShowOutcome();
  void SoundOutcome();
  void FindKiller();
  Weak<Button> myBtn;
  Weak<Label> myText, myScore;
  Text myKillerLine;  // who has knocked out the player; empty while that isn't known
  Color myWinColor, myLoseColor;
  Weak<Node> myRays;  // shine behind a victory
  Weak<Animator> myAnimator;
  Text myOutAnimation = "out";  // for a player who is out while others fight on: the word soon makes way for them
  float myActiveManualDelay = 3, mySoundDelay = 0.7f;  // The word is there by then.
  Weak<WidgetSound> myWinSound, myLoseSound;
};

// The score of two sides and what the match has paid, at the edge of the result.
class ResultSummary : public Component {
 public:
  void Started() override;
  COMPONENT(ResultSummary, Component, myScore, myAwards, myAwardPrefab)

 private:
  Weak<Label> myScore;
  Weak<Node> myAwards, myAwardPrefab;
};

// The root of the result's scene. It opens the panel that suits the mode, and forgets the result when it is destroyed.
class GameCompleteUI : public Component {
 public:
  void Started() override;
  void Destroyed() override;
  virtual void ShowCompletePanel();
  COMPONENT(GameCompleteUI, Component)

 private:
  void ShowWithMvp(std::string_view windowName);
};
