#pragma once
// Components that make a button, or anything else that can be touched, open or close a window.

#include "core/containers.h"
#include "engine/node.h"
#include "engine/ui/pointer.h"

class Button;
class UIEffectListPrefab;

// What they share: a click on myButton, on the button of their node, or on the node itself.
class WindowBtn : public Component {
 public:
  void Created() override;
  COMPONENT(WindowBtn, Component, Optional, myButton)

 protected:
  virtual void Click() {}
  Weak<Button> myButton;
};

// Closes the window on which it lies, also while a short message passes above that. Elsewhere it closes the top window.
class CloseWindowBtn : public WindowBtn {
 public:
  static void CloseFor(const Component& button);
  COMPONENT(CloseWindowBtn, WindowBtn)

 private:
  void Click() override;
};

class CloseWindowNamedBtn : public WindowBtn {
 public:
  COMPONENT(CloseWindowNamedBtn, WindowBtn, myWindowName)

 private:
  void Click() override;
  Text myWindowName;
};

class PopupWindowBtn : public WindowBtn {
 public:
  COMPONENT(PopupWindowBtn, WindowBtn, myWindowName)

 private:
  void Click() override;
  Text myWindowName;
};

class FeedbackBtn : public WindowBtn {
 public:
  COMPONENT(FeedbackBtn, WindowBtn)

 private:
  void Click() override;
};

// Hidden where the server takes no gift codes.
class GiftCodeBtn : public WindowBtn {
 public:
  void Created() override;
  COMPONENT(GiftCodeBtn, WindowBtn)

 private:
  static bool CanShow();
  void Click() override;
};

// Plays an effect, then closes the window that the button lies in.
class CloseWindowFadeBtn : public WindowBtn {
 public:
  COMPONENT(CloseWindowFadeBtn, WindowBtn, myEffect, myForward)

 private:
  void Click() override;
  Routine DelayClose();
  Weak<UIEffectListPrefab> myEffect;
  bool myForward = true;  // how the effect plays
};

// Shows the panel of emotes while it is pressed; a tap leaves it open, or closes it again.
class EmotionBtn : public Component, public IPressHandler, public IDragHandler {
 public:
  void Created() override;
  void Started() override;
  void OnPointerDown(PointerEvent& event) override;
  void OnDrag(PointerEvent&) override {}
  void OnEndDrag(PointerEvent& event) override;
  COMPONENT(EmotionBtn, Component, myEmotionPanel, myContent)

 private:
  void Click(Node&);
  void HandleOnWindowChanged();
  Weak<Node> myEmotionPanel, myContent;
  bool alreadyShow = false;  // the panel was open before the press, so that a tap closes it
};
