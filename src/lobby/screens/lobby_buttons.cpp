// What the lobby's buttons need beyond opening a window.

#include "account/me.h"
#include "account/screens/player_detail_panel.h"
#include "progression/function_limits.h"
#include "ui/player_ui_base.h"
#include "ui/windows/window_buttons.h"

// Opens the settings, which are a tab of the player's own page.
class LobbySettingBtn : public WindowBtn {
 public:
  COMPONENT(LobbySettingBtn, WindowBtn)

 private:
  void Click() override;
};

// Hides its node from a new player until the function behind it is open to him, and he has ended `myMatches` matches.
// So his first lobbies show what he needs, and the rest comes later.
class FunctionOpenUI : public PlayerUIBase {
 public:
  COMPONENT(FunctionOpenUI, PlayerUIBase, myFunction, myMatches)

 private:
  void HandlePlayerUpdate() override;
  void Refresh() {
    node->SetActive(!FunctionLimitManager::IsLimit(&Me(), myFunction) && Me().DataEndCount >= myMatches);
  }
  FunctionType myFunction = FunctionType::None;
  int32_t myMatches = 0;  // the lesson counts as two
};

REGISTER_COMPONENT(LobbySettingBtn)
REGISTER_COMPONENT(FunctionOpenUI)

// Called with each new record of the player, as after a reconnect.
void FunctionOpenUI::HandlePlayerUpdate() {
  Refresh();
  auto changed = [this](auto&&...) { Refresh(); };
  Me().OnLevelUpdate.Add(this, changed);
  Me().OnRankUpdate.Add(this, changed);
  Me().OnGameDataUpdate.Add(this, changed);
}

void LobbySettingBtn::Click() { PlayerDetailPanel::SwitchToPanel(PlayerDetailPanel::SETTING); }
