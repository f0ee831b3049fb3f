#pragma once
// Small things that templates of windows and scenes carry.

#include "core/containers.h"
#include "core/event.h"
#include "engine/component.h"
#include "engine/ui/graphic.h"

class PopupWindow;

// Opens a window one frame after it is shown itself.
class BgPanel : public Component {
 public:
  Text myWindowName;
  void Enabled() override;
  COMPONENT(BgPanel, Component, myWindowName)
};

// Shows and hides another node with a delay. Only the last call of SetActive counts.
class DeActiveObject : public Component {
 public:
  float myInDelay = 0, myOutDelay = 0;  // seconds
  void SetActive(bool active);
  void Disabled() override;
  COMPONENT(DeActiveObject, Component, myObject, myInDelay, myOutDelay)

 private:
  void Finish();
  Weak<Node> myObject;
  std::optional<bool> myWaiting;  // what the object will be after the delay
};

// The window that counts down while a complete team waits for its match.
class TeamCompleteBlock : public Component {
 public:
  void OnOpen();
  MESSAGES(OnOpen)
  COMPONENT(TeamCompleteBlock, Component, myText)

 private:
  Routine Countdown();
  Weak<Label> myText;
  RoutineSlot myCountdown;
};

// Hides parts of a screen while windows lie over it.
class DisableIfOverlap : public Component {
 public:
  void Started() override;
  void WindowChangedHandler();
  COMPONENT(DisableIfOverlap, Component, myDisableIfPopupFullscreen, myDisableIfPopup)

 private:
  List<Weak<Node>> myDisableIfPopupFullscreen, myDisableIfPopup;
};

bool TakesAllTouches(const PopupWindow& window);  // The player can't touch what lies below it.

// For a part that the player opens over a screen or a window, such as a list or a tooltip. While it is shown, Escape
// closes this part only. Of several parts the one that was shown last is closed first.
class HidesOnEscape : public Component {
 public:
  // Closes the part that the key is meant for. Returns false if there is none, or if a window has opened over it.
  static bool HideLast();
  MulAction<> OnEscape;  // when somebody listens, he closes the part; otherwise it is just hidden
  void Enabled() override;
  void Disabled() override;
  COMPONENT(HidesOnEscape, Component)

 private:
  bool IsCovered() const;
  Weak<PopupWindow> myWindow;  // in which the part lies, or for which it is shown; null if it lies below all windows
};

// Put on a bar that lies over all windows, at the top of the screen. While a dialog is seen, the bar stands at the
// screen's edge, as it would cover the dialog's head in its usual place.
class ClearOfDialogs : public Component {
 public:
  // Whether a dialog is open that no page covers.
  static bool IsDialogSeen();
  void Enabled() override;
  COMPONENT(ClearOfDialogs, Component, myPositionOverDialog)

 private:
  void Place();
  Vector2 myPositionOverDialog{0, -8};
  std::optional<Vector2> myUsualPosition;
};
