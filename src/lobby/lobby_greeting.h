#pragma once
#include "engine/ui/graphic.h"
#include "ui/player_ui_base.h"

// The first look of the lobby: who the player is and what he owns.
class LobbyGreeting : public PlayerUIBase {
 public:
  COMPONENT(LobbyGreeting, PlayerUIBase, myNameText, myLevelText, myMoneyText, myDiamondText, myGreetingText, myIcon)

 private:
  void HandlePlayerUpdate() override;
  Weak<Label> myNameText, myLevelText, myMoneyText, myDiamondText, myGreetingText;
  Weak<Picture> myIcon;
};
