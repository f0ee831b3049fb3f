// Drawing, the market of sprays, sharing and QR codes.

#include "pictures.h"
#include "server/local_server.h"
#include "server/teams.h"
#include "sprays/local_image_manager.h"
#include "sprays/records.h"
#include "sprays/screens/share_panels.h"
#include "sprays/screens/spray_items.h"
#include "sprays/spray_manager.h"
#include "sprays/spray_requests.h"
#include "ui/windows/window_name.h"

// She has drawn one, and bought one.
static void OpenOwn() {
  EnterLobbyOnline();
  // Stands in for a drawing: the picture of spray 1300, scaled to 32 by 32 and saved as PNG among
  // the local images.
  LocalImageManager::Instance()->SaveImage("spray_1", SprayManager::GetTexture(1300)->Read().Scaled(32, 32).Png(), {});
  // Bought by a request to the server, at the lowest price allowed. The click that follows gives
  // it time to be answered.
  OperPlayerBuySpray::DoOperation("remote_spray_sample_0.png", Const::SPRAY_MIN_PRICE);
  Click("SpraysBtn");
}
static void OpenDrawing() {
  // The drawing saved by OpenOwn provides the LocalPrefab entry that is clicked next.
  OpenOwn();
  Click("LocalPrefab");
}
static void Edit() {
  OpenDrawing();
  Click("EditBtn");
}
// Leads to a spray on the wall, as opposed to the player's own ones from OpenOwn.
static void OpenOffer() {
  EnterLobbyOnline();
  Click("SpraysBtn");
  Click("WallBtn");
  Click("UnitPrefab");
}
// Both the sharing and the scanning window lie behind the lobby's MoreBtn, so only the last click
// differs.
static void OpenFromMenu(const char* button) {
  EnterLobbyOnline();
  Click("MoreBtn");
  Click(button);
}

PICTURE(DrawImageListPanel) {
  OpenOwn();
  RunFor(1);
}
PICTURE(SprayMenuPanel) { OpenDrawing(); }
PICTURE(UploadSprayConfirmPanel) {
  OpenDrawing();
  Click("UploadBtn");
}
PICTURE(ModifySprayPricePanel) {
  OpenOwn();
  Click("ModifyPriceBtn2");
  Click("SaleToggle");
  Click("Panel/AddBtn");
}
PICTURE(ImageResulutionDialog) {
  OpenOwn();
  Click("AddBtn");
}
PICTURE(DrawPanel) { Edit(); }
PICTURE(DrawPanelMixing) {
  // Starts from the saved drawing, so there is something on the canvas to scale.
  Edit();
  Click("ScaleBtn");
  Click("Color4");
  Click("OpenSelectorBtn");
}
PICTURE(DrawPanelMoving) {
  Edit();
  Click("MoveBtn");
}
PICTURE(RemoteSprayMenuPanel) {
  EnterLobbyOnline();
  // The info is looked up among the player's own images and used without a check, so he must have
  // this default spray.
  WindowManager::Open<RemoteSprayMenuPanel>()->Init(*MeManager::MainPlayer()->GetImageInfo(Const::DEF_SPRAY[0]));
  RunFor(1);
}

// The same way as OpenOffer but without the last click. The extra second lets the pictures on the
// wall load.
PICTURE(SprayWallPanel) {
  EnterLobbyOnline();
  Click("SpraysBtn");
  Click("WallBtn");
  RunFor(1);
}
PICTURE(SprayInfoPanel) { OpenOffer(); }
PICTURE(SprayAccusationPanel) {
  OpenOffer();
  Click("AccusationBtn");
  Click("SprayRude");
}
PICTURE(SprayListPanel) {
  OpenOffer();
  // Goes from the offer to the card of a player, then to his details and the tab of his drawings,
  // all in one login.
  Click("FriendUnit/Icon");
  Click("PlayerInfoPanel/DetailBtn");
  Click("DrawnTab");
  RunFor(1);
}

PICTURE(SharePanel) { OpenFromMenu("ShareGameBtn"); }
PICTURE(ShareSprayPanel) {
  // The panel's name in the path keeps a ShareBtn of another window from being taken.
  OpenDrawing();
  Click("SprayMenuPanel/ShareBtn");
}
PICTURE(ShareHeroPanel) {
  EnterLobbyOnline();
  WindowManager::Open<ShareHeroPanel>()->InitShareCharacter(101);
}
PICTURE(ShareFootballPanel) {
  EnterLobbyOnline();
  WindowManager::Instance()->Popup(WindowName::SHARE_FOOTBALL_PANEL);
}

PICTURE(QRCodeScanPanel) { OpenFromMenu("ScanBtn"); }
PICTURE(PlayerQRCodePanel) {
  // The player's own code is reached from the scanner's window, so that opens first.
  OpenFromMenu("ScanBtn");
  Click("MineBtn");
}
PICTURE(TeamQRCodePanel) {
  auto& server = EnterLobbyOnline();
  auto& teams = server.Get<TeamService>();
  // The team is made on the server and the player put in as its leader, without a request from the
  // client.
  teams.AddLeader(teams.Make(1, GameListType::Private), server.GetPlayerToChange(MeManager::MainPlayer()->Id));
  // The client has to hear of its team before the window that shows the team's code opens.
  RunFor(0.5);
  WindowManager::Instance()->Popup("TeamQRCodePanel");
}
