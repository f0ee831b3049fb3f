#pragma once
// What the player waits for outside of his present screen, such as the next match of a cup, is told by a bar at the
// top. While he watches a match, whose score and news are there, the bar stands at the bottom.

#include "account/records.h"
#include "engine/ui/node_rect.h"
#include "engine/world.h"

// The bars of the screen, one for each thing that the player waits for.
class TopWaitPanel : public SceneInstance<TopWaitPanel> {
 public:
  void Created() override;
  void Enabled() override;
  COMPONENT(TopWaitPanel, Component, myStatusList)

 private:
  std::optional<NodeRect::Data> myUsualRect;  // as in the template
  List<PlayerStatus> myStatusList;
  Map<PlayerStatus, Weak<Node>> myWaitUIDict;
};
