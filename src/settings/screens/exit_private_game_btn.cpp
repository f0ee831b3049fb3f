// The button with which the player leaves a private duel as long as nobody has come to face him.

#include "battle_ui/entry/game_prepare_ui.h"
#include "model/game.h"

class ExitPrivateGameBtn : public Component {
 public:
  virtual void ButtonClickHandler();
  void Enabled() override;
  COMPONENT(ExitPrivateGameBtn, Component, myButton)

 private:
  Weak<Button> myButton;
};

REGISTER_COMPONENT(ExitPrivateGameBtn)

// Only private matches have the button. Whether somebody has come is looked at when the window opens, and not again
// while it is open.
void ExitPrivateGameBtn::Enabled() {
  myButton->OnClick.Add(this, &ExitPrivateGameBtn::ButtonClickHandler);  // in place of the one from the last time
  auto& game = MeManager::MainGame();
  if (!game || !game->IsPrivate()) return node->SetActive(false);
  bool isDuel = game->GameListType == GameListType::Solo || game->GameListType == GameListType::Guild;
  if (!isDuel) return;
  // As long as all players are of one side, nobody has come to face them.
  auto& players = MeManager::Instance()->GamePlayerList;
  myButton->node->SetActive(
      std::ranges::all_of(players, [&](auto& player) { return player->Faction == players[0]->Faction; }));
}

void ExitPrivateGameBtn::ButtonClickHandler() { ExitGameBtn::Leave(myButton); }
