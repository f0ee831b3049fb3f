#include "settings/match_control_settings.h"

#include "battle/control/me_manager.h"
#include "model/game.h"

REGISTER_COMPONENT(MySettingManager)

template <class T>
static void Change(T& held, T value, const Event<>& changed) {
  if (held == value) return;
  held = value;
  changed();
}

void MySettingManager::Created() { SetInstance(); }
void MySettingManager::SetJoyStickMode(int32_t mode) { Change(myJoyStickMode, mode, OnJoyStickModeUpdated); }
void MySettingManager::SetAutoPick(bool on) {
  Change(myAutoPick, on, OnAutoPickUpdated);
  Remember();
}
void MySettingManager::SetAutoSwitch(bool on) {
  Change(myAutoSwitch, on, OnAutoSwitchUpdated);
  Remember();
}
void MySettingManager::SetThrowBtnEnable(bool on) {
  Change(myThrowBtnEnable, on, OnThrowBtnUpdated);
  Remember();
}

// ---- after a lost link the scene of the match is loaded anew, and this component with it

// The stick's mode isn't kept here, as it comes from the scene.
struct Switches {
  int32_t gameId = 0;  // the match in which the player has set them
  bool autoPick = false;
  bool autoSwitch = false;
  bool throwBtn = false;
};
static Switches sLast;

void MySettingManager::Remember() const {
  if (auto& game = MeManager::MainGame()) sLast = {game->Id, myAutoPick, myAutoSwitch, myThrowBtnEnable};
}

void MySettingManager::Started() {
  auto& game = MeManager::MainGame();
  if (!game || game->Id != sLast.gameId) return;
  auto last = sLast;  // a copy, as each of these calls remembers all three
  SetAutoPick(last.autoPick);
  SetAutoSwitch(last.autoSwitch);
  SetThrowBtnEnable(last.throwBtn);
}
