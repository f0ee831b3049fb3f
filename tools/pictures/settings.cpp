// The settings, the windows that they lead to, and what the lobby's guides show.

#include "pictures.h"
#include "ui/windows/bottom_dialog_manager.h"
#include "ui/windows/window_manager.h"

// Logs in and brings up a settings tab or a named window, from which pictures click on. OpenTab
// goes through the lobby's button, while Open asks WindowManager directly and lets no time pass,
// so what follows has to wait for the window itself, as Click does.
static void OpenTab(const char* tab) {
  EnterLobbyOnline();
  Click("SettingsBtn");
  Click(tab);
}
static void Open(const char* window) {
  EnterLobbyOnline();
  WindowManager::Instance()->Popup(window);
}

PICTURE(SettingsGeneral) { OpenTab("GeneralTab"); }
PICTURE(SettingsControls) { OpenTab("ControlsTab"); }
PICTURE(SettingsPrivacy) { OpenTab("PrivacyTab"); }
PICTURE(SettingsNetwork) {
  OpenTab("NetworkTab");
  Click("Network/StartBtn");
  RunFor(1);
}
PICTURE(SettingPanel) {
  Open("SettingPanel");
  // This tab belongs to the window popped up by name, not to the one behind SettingsBtn.
  Click("ControlsTab");
}
PICTURE(BattleCustomPanel) {
  OpenTab("ControlsTab");
  Click("EditBtn");
}
PICTURE(FeedbackPanel) {
  Open("FeedbackPanel");
  Click("HotPhone");
}
PICTURE(EnterGiftCodePanel) { Open("EnterGiftCodePanel"); }

PICTURE(BottomDialog) {
  EnterLobbyOnline();
  BottomDialogManager::Popup(1);
  RunFor(3.5);
}
PICTURE(ForceClickChestPanel) { Open("ForceClickChestPanel"); }
