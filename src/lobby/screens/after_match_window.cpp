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
  if (type < 0) return;
  // Behind a new level, which the match may have brought as well.
  auto fill = [data](LobbyGameCompletePopupWindow& window) { window.Init(data); };
  WindowManager::Queue<LobbyGameCompletePopupWindow>(OrderedPopupPriority::High, fill, myPanels[type]);
}
