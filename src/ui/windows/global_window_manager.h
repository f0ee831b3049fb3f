#pragma once
#include "engine/world.h"

// Tells the player when the account was logged in elsewhere, and leaves.
class GlobalWindowManager : public SceneInstance<GlobalWindowManager> {
 public:
  void Created() override;
  COMPONENT(GlobalWindowManager, Component)

 private:
  void MyEventManager_OnLoginReplace();
};
