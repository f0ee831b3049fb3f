#pragma once

#include "account/records.h"
#include "engine/world.h"

// Bars at the top of the screen, one for each thing that the player waits for.
class TopWaitPanel : public SceneInstance<TopWaitPanel> {
 public:
  void Created() override;
  void Enabled() override;
  COMPONENT(TopWaitPanel, Component, myStatusList)

 private:
  List<PlayerStatus> myStatusList;
  Map<PlayerStatus, Weak<Node>> myWaitUIDict;
};
