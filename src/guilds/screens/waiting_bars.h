#pragma once
// What the player waits for outside of his present screen, such as the next match of a cup, is told by a bar at the
// top. In a match, whose score is there, the bar stands beside that.

#include "account/records.h"
#include "engine/ui/node_rect.h"
#include "engine/world.h"

// The bars of the screen, one for each thing that the player waits for.
class TopWaitPanel : public SceneInstance<TopWaitPanel> {
 public:
  void Created() override;
  void Enabled() override;
  COMPONENT(TopWaitPanel, Component, myStatusList, myPositionInMatch, myWidthInMatch, myPositionOverDialog)

 private:
  void Place();
  void NoteLostChallenge();
  void TellLostChallenge();
  bool myHasLostChallenge = false;
  std::optional<NodeRect::Data> myUsualRect;  // as in the template, for the lobby and its pages
  Vector2 myPositionInMatch, myPositionOverDialog;
  float myWidthInMatch = 0;
  List<PlayerStatus> myStatusList;
  Map<PlayerStatus, Weak<Node>> myWaitUIDict;
};
