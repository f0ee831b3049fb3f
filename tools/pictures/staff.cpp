// The staff's tools.

#include "account/me.h"
#include "pictures.h"
#include "server/game/game_service.h"
#include "social/screens/player_card.h"

static LocalServer& EnterAsStaff() {
  auto& server = EnterLobbyOnline();
  Me().IsGM = server.GetPlayer(Me().Id).IsGM = true;
  return server;
}

static void OpenPanel() {
  EnterAsStaff().Get<GameService>().Start({.gameClassId = 1});
  WindowManager::Instance()->Popup(WindowName::GM_PANEL);
  Pass(0.2);
}

static void OpenTools() {
  OpenPanel();
  Click("ToolsBtn");
  World::FindActive("AccountText")->Get<InputField>()->SetText(ServerFront::kStaffPhone);
  World::FindActive("PwdText")->Get<InputField>()->SetText("staff");
  Click("LoginBtn");
}

PICTURE(GMPanel) { OpenPanel(); }
PICTURE(GMGameListPanel) {
  OpenPanel();
  Click("GameListBtn");
}
PICTURE(GMMenuPanel) { OpenTools(); }
PICTURE(ImageReviewPanel) {
  OpenTools();
  Click("ReviewBtn");
  Click("SprayQueryBtn");
}
PICTURE(TopSprayPanel) {
  OpenTools();
  Click("SprayWallBtn");
  Pass(1);
}
PICTURE(PlayerInfoPanelStaff) {
  EnterAsStaff();
  PlayerInfoPanel::Open(107);
  Pass(0.4);
}
