#pragma once
// From the end of a match to its result.

#include "core/vector.h"
#include "engine/component.h"

class Button;
class Label;

// Over the match once it has ended. It tells what that means for the player, and the score.
class GameEndPanel : public Component {
 public:
  void Created() override;
  void Enabled() override;
  void ActiveManual();  // offers the button that leaves it, a little later
  COMPONENT(GameEndPanel, Component, myBtn, myActiveManualDelay, myText, myScore, myWinColor, myLoseColor)

 private:
  Weak<Button> myBtn;
  Weak<Label> myText, myScore;
  Color myWinColor, myLoseColor;
  float myActiveManualDelay = 3;
};

// The score of two sides, and what the match has paid.
class ResultSummary : public Component {
 public:
  void Started() override;
  COMPONENT(ResultSummary, Component, myScore, myAwards, myAwardPrefab)

 private:
  Weak<Label> myScore;
  Weak<Node> myAwards, myAwardPrefab;
};

// The root of the result's scene. With it the result is forgotten.
class GameCompleteUI : public Component {
 public:
  void Started() override;
  void Destroyed() override;
  virtual void ShowCompletePanel();
  COMPONENT(GameCompleteUI, Component)

 private:
  void ShowWithMvp(std::string_view windowName);
};
