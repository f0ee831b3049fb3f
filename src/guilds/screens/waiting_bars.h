#pragma once
// What the player waits for outside of his present screen, such as the next match of a cup, is told by a bar at the
// top.

#include "account/records.h"
#include "engine/world.h"

// Bars at the top of the screen, one for each thing that the player waits for.
class TopWaitPanel : public SceneInstance<TopWaitPanel> {
 public:
  void Created() override;
  void Enabled() override;
  COMPONENT(TopWaitPanel, Component, myStatusList)

 private:
  static constexpr float kBelowScore = -104;  // in units of the screen, from its top
  std::optional<Vector2> myRestPosition;      // as in the template
  List<PlayerStatus> myStatusList;
  Map<PlayerStatus, Weak<Node>> myWaitUIDict;
};
