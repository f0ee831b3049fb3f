#pragma once
// The window in which a figure talks to the player, line by line. BottomDialogManager::Popup opens it.

#include "engine/component.h"
#include "ui/windows/bottom_dialog_manager.h"

class Animator;
class Button;
class Label;
class ModelView;
class UIEffectList;

class BottomDialog : public Component, public IBottomDialog {
 public:
  static constexpr std::string_view PREFAB_PATH = "BottomDialog/";
  MulAction<BottomDialog&> OnCloseEvent;
  void Init(const List<DialogText>& lines) override;
  void HandleOnNextBtnClick();
  void OnClose();
  MESSAGES(OnClose)
  void Created() override;
  void Enabled() override;
  COMPONENT(BottomDialog, Component, myNextBtn, myText, myFigure, myStartDelay, myNextPrintDelay, myAutoNextDelay,
            myHideDelay, myUIEffect, myShowTextEffect)

 private:
  Routine Talk();
  void Print(const DialogText& line);
  void ShowIcon(const DialogText& line);
  Weak<Button> myNextBtn;
  Weak<Label> myText;
  Weak<ModelView> myFigure;
  // In seconds: until the first line, from one line to the next after a tap, until a line goes on by itself, and from
  // the last line until the window closes.
  float myStartDelay = 1, myNextPrintDelay = 1, myAutoNextDelay = 3, myHideDelay = 1;
  Weak<UIEffectList> myUIEffect, myShowTextEffect;
  List<DialogText> myTextList;
  Text myPrePrefab;
  Weak<Node> myIconObj;
  Weak<Animator> myAnimator;
  bool myNextWanted = false;
  RoutineSlot myTalk;
};
