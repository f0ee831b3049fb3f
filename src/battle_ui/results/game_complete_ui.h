#pragma once
// From the end of a match to its result.

#include "engine/component.h"

class Button;

// Over the match once it has ended.
class GameEndPanel : public Component {
 public:
  void Created() override;
  void ActiveManual();  // offers the button that leaves it, a little later
  COMPONENT(GameEndPanel, Component, myBtn, myActiveManualDelay)

 private:
  Weak<Button> myBtn;
  float myActiveManualDelay = 3;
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
