#pragma once
// What a staff account can do to a player, from his card.

#include "ui/player_ui_base.h"

class GMBlockReasonUI;

// A group of controls that only the staff sees; its buttons act on one player.
class GMUIRoot : public PlayerUIBase {
 public:
  int32_t PlayerId = 0;
  void SetPlayerId(int32_t playerId) { PlayerId = playerId; }
  Text Reason() const;
  COMPONENT(GMUIRoot, PlayerUIBase, Content, Optional, myReasonUI)

 private:
  void Init() override;
  Weak<Node> Content;
  Weak<GMBlockReasonUI> myReasonUI;
};
