#include "core/language_manager.h"
#include "engine/world.h"
#include "net/my_event_manager.h"
#include "startup/my_scene_manager.h"
#include "ui/dialogs/message_dialog.h"
#include "ui/ui_hooks.h"
#include "ui/windows/window_manager.h"

// Tells the player when the account was logged in elsewhere, and leaves.
class GlobalWindowManager : public SceneInstance<GlobalWindowManager> {
 public:
  void Created() override;
  COMPONENT(GlobalWindowManager, Component)

 private:
  void MyEventManager_OnLoginReplace();
};

REGISTER_COMPONENT(GlobalWindowManager)

void GlobalWindowManager::Created() {
  SetInstance();
  MyEventManager::OnLoginReplace.Add(this, &GlobalWindowManager::MyEventManager_OnLoginReplace);
}

// Somebody has logged in with the same account on another device. The player goes to the login once he has read that.
// Between two scenes there are no windows: then he goes there at once, and the message waits for the login's windows.
void GlobalWindowManager::MyEventManager_OnLoginReplace() {
  auto leave = [] {
    UiHooks::Logout();
    MySceneManager::Instance()->EnterLoginScene();
  };
  Text message = LanguageManager::GetText("msg_kick");
  if (WindowManager::Instance()) return MessageDialog::Popup(message, leave);
  MessageDialog::Popup(message);
  leave();
}
