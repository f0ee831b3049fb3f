#pragma once
// The log on the player's own screen, for support: five taps on a hidden place open it.

#include <deque>
#include <memory>
#include <mutex>
#include <string>

#include "engine/component.h"
#include "engine/ui/buttons.h"
#include "engine/ui/pointer.h"

class LogViewerMsg : public Component, public IClickHandler {
 public:
  static void OpenNow();
  void OnPointerClick(PointerEvent& event) override;
  COMPONENT(LogViewerMsg, Component)

 private:
  int32_t myClickCount = 0;
};

// Keeps the last lines of the log, and shows them once LogViewerMsg::OpenNow has switched it on.
class Reporter : public Component {
 public:
  bool updates = false;       // Without this, nothing below has an effect.
  bool shows = false;         // the lines are on the screen
  bool showsOnError = false;  // An error line opens the view by itself.
  void Created() override;
  void EachFrame() override;
  COMPONENT(Reporter, Component, myView, myLines, myCloseBtn)

 private:
  Weak<Node> myView;
  Weak<Label> myLines;
  Weak<Button> myCloseBtn;
  struct Log {  // written by any thread
    std::mutex mutex;
    std::deque<std::string> lines;
    bool changed = false, error = false;
  };
  std::shared_ptr<Log> myLog = std::make_shared<Log>();
  std::shared_ptr<void> myListening;
};
