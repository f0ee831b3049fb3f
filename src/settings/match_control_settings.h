#pragma once
// Options of the battle's controls. They aren't stored: they last as long as their scene.

#include "engine/world.h"

class MySettingManager : public SceneInstance<MySettingManager> {
 public:
  static constexpr int32_t JoyStickModeMaxValue = 1;
  int32_t JoyStickMode() const { return myJoyStickMode; }  // 1: the stick's base follows the finger
  bool AutoPick() const { return myAutoPick; }
  bool AutoSwitch() const { return myAutoSwitch; }
  bool ThrowBtnEnable() const { return myThrowBtnEnable; }
  void SetJoyStickMode(int32_t mode);
  void SetAutoPick(bool on);
  void SetAutoSwitch(bool on);
  void SetThrowBtnEnable(bool on);
  Event<> OnJoyStickModeUpdated, OnAutoPickUpdated, OnAutoSwitchUpdated, OnThrowBtnUpdated;

  void Created() override;
  COMPONENT(MySettingManager, Component, myJoyStickMode)

 private:
  int32_t myJoyStickMode = 0;
  bool myAutoPick = false, myAutoSwitch = false, myThrowBtnEnable = false;
};
