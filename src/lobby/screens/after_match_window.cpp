#include "lobby/screens/after_match_window.h"

#include "lobby/lobby_ui_root.h"
#include "model/game_complete.h"
#include "model/records.h"

// Opens the window of the last match's mode, if it has one, when the player comes back into the lobby.
class LobbyGameCompleteUIManager : public LobbyUIBase {
 public:
  COMPONENT(LobbyGameCompleteUIManager, LobbyUIBase, myGameTypes, myPanels)

 private:
  void OnRootUIReady() override;
  List<GameType> myGameTypes;
  List<Text> myPanels;  // the window of each type
};

REGISTER_COMPONENT(LobbyGameCompletePopupWindow)
REGISTER_COMPONENT(LobbyGameCompleteUIManager)

void LobbyGameCompletePopupWindow::Init(const Ref<::GameCompleteData>& data) {
  GameCompleteData = data;
  OnDataInited(data);
}

void LobbyGameCompleteUIManager::OnRootUIReady() {
  auto data = GameCompleteManager::OtherData.As<GameCompleteData>();
  GameCompleteManager::ClearData();
  int type = data ? myGameTypes.IndexOf(data->GameType) : -1;
  // Not by the queue: behind a team's room or a new level, the roll for a boss's prize would go on without the player.
  if (type >= 0) WindowManager::Open<LobbyGameCompletePopupWindow>(myPanels[type])->Init(data);
}
