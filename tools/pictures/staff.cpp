// The staff's tools.

#include "account/me.h"
#include "pictures.h"
#include "server/game/game_service.h"
#include "social/screens/player_card.h"
#include "ui/windows/window_name.h"

// Brings the staff's screens up through a chain of helpers, each running the one before it: staff
// entry, then a match and the panel, then the login to the tools. The player picture leaves the
// chain after entry, as it needs neither match nor panel.
static LocalServer& EnterAsStaff() {
  auto& server = EnterLobbyOnline();
  // The server's player and the client's Me() are separate records, so both get the mark.
  server.GetPlayerToChange(Me().Id).IsGM = true;
  Me().IsGM = true;
  return server;
}

static LocalServer& OpenPanel() {
  auto& server = EnterAsStaff();
  server.Get<GameService>().CreateMatch({.gameClassId = 1});
  WindowManager::Instance()->Popup(WindowName::GM_PANEL);
  RunFor(0.2);
  return server;
}

static void OpenTools() {
  auto& server = OpenPanel();
  Click("ToolsBtn");
  World::FindActive("AccountText")->Get<InputField>()->SetText(ServerFront::kStaffPhone);
  World::FindActive("PwdText")->Get<InputField>()->SetText(server.logins.StaffPassword);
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
  RunFor(1);
}
PICTURE(PlayerInfoPanelStaff) {
  EnterAsStaff();
  PlayerInfoPanel::Open(107);
  RunFor(0.4);
}
