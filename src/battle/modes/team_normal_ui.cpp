#include "battle_ui/hud/game_ui.h"

// The screen of the plain team match needs nothing beyond its template.
class GameTeamNormalUI : public GameUI {
  COMPONENT(GameTeamNormalUI, GameUI)
};
REGISTER_COMPONENT(GameTeamNormalUI)
