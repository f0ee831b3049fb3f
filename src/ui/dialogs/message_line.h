#pragma once
#include "engine/ui/widgets.h"

class PopupWindow;

// A short message for whose end nobody waits is shown in this line instead of its dialog's panel. The line goes by
// itself, and is in nobody's way meanwhile: a touch beside it, and the back key, are for what lies below.
class MessageLine : public Component {
 public:
  // Whether the window shows its line at present, and not its panel.
  static bool IsShownIn(const PopupWindow& window);
  // Writes the text into the line. Returns whether all of it can be read there.
  bool Write(std::string_view msg);
  // Shows the line or the panel of this window.
  void Choose(bool isLine);
  void Enabled() override;
  void Disabled() override;
  COMPONENT(MessageLine, Component, myPanel, myShade, myContent)

 private:
  void GiveWay();
  void HandEscapeOn(PopupWindow&);
  Weak<Node> myPanel;
  Weak<Node> myShade;  // behind the panel; it keeps touches from what lies below
  Weak<Label> myContent;
};
