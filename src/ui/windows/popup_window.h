#pragma once
#include "core/event.h"
#include "engine/component.h"
#include "engine/ui/pointer.h"

// What lies below a window, over everything else.
ENUM(WinMaskType, None, Mask, InvisibleMask, FakeBlurMask)

// Makes the root of a template a window. Components beside it hear of "OnOpen" and "OnClose".
class PopupWindow : public Component {
 public:
  MulAction<PopupWindow&> OnCloseEvent;
  MulAction<PopupWindow&> OnEscapeClickEvent;  // when somebody listens, the Escape key does only what he does
  WinMaskType myMaskType = WinMaskType::None;
  bool myFullscreen = false;  // hides the windows below it
  bool myAutoClose = false;   // by a touch beside it
  bool myEscapeClose = true;

  void OnMaskClick();
  void OnEscapeClick();
  void OnClose();
  MESSAGES(OnClose)

  void Created() override;
  void Started() override;
  void Enabled() override;
  void Disabled() override;
  COMPONENT(PopupWindow, Component, myMaskType, myFullscreen, myAutoClose, myEscapeClose)

 private:
  friend class WindowManager;
  int32_t myUniqueID = -1;
  int myOpenings = 0;  // how often it was opened
};

// What lies below a window and keeps touches from the screen behind it. There is one of each type for the whole scene,
// below the topmost window that asks for it. A touch on any of them counts for the top window.
class WindowMask : public Component, public IClickHandler {
 public:
  WinMaskType myMaskType = WinMaskType::None;
  void OnPointerClick(PointerEvent& event) override;
  COMPONENT(WindowMask, Component, myMaskType)
};
