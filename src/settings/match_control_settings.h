#pragma once
// Options of the controls in one match. They aren't stored: they end with the match. What lasts is in the
// SettingManager.

#include "engine/world.h"

class MySettingManager : public SceneInstance<MySettingManager> {
 public:
  static constexpr int32_t JoyStickModeMaxValue = 1;
  int32_t JoyStickMode() const { return myJoyStickMode; }  // 0: the stick stays; 1: its base follows the finger
  bool AutoPick() const { return myAutoPick; }
  bool AutoSwitch() const { return myAutoSwitch; }
  bool ThrowBtnEnable() const { return myThrowBtnEnable; }
  void SetJoyStickMode(int32_t mode);
  void SetAutoPick(bool on);
  void SetAutoSwitch(bool on);
  void SetThrowBtnEnable(bool on);
  Event<> OnJoyStickModeUpdated, OnAutoPickUpdated, OnAutoSwitchUpdated, OnThrowBtnUpdated;

  void Created() override;
  void Started() override;
  COMPONENT(MySettingManager, Component, myJoyStickMode)

 private:
  void Remember() const;
  int32_t myJoyStickMode = 0;
  bool myAutoPick = false, myAutoSwitch = false, myThrowBtnEnable = false;
};
