#include "settings/match_control_settings.h"

REGISTER_COMPONENT(MySettingManager)

template <class T>
static void Change(T& held, T value, const Event<>& changed) {
  if (held == value) return;
  held = value;
  changed();
}

void MySettingManager::Created() { SetInstance(); }
void MySettingManager::SetJoyStickMode(int32_t mode) { Change(myJoyStickMode, mode, OnJoyStickModeUpdated); }
void MySettingManager::SetAutoPick(bool on) { Change(myAutoPick, on, OnAutoPickUpdated); }
void MySettingManager::SetAutoSwitch(bool on) { Change(myAutoSwitch, on, OnAutoSwitchUpdated); }
void MySettingManager::SetThrowBtnEnable(bool on) { Change(myThrowBtnEnable, on, OnThrowBtnUpdated); }
