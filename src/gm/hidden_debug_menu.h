#pragma once
// The developers' own menu. It opens by keys that nobody presses by chance, and by a word in the console.

#include "engine/component.h"

class HiddenDebugMenu : public Component {
 public:
  static void Init();
  static void Show();
  void Created() override;
  COMPONENT(HiddenDebugMenu, Component, myEntryList)

 private:
  Weak<Node> myEntryList;
};
