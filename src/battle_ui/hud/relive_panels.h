#pragma once
// What a player sees while his character is dead.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"

class BaseAction;
class Label;
class MyGameObject;
class SceneObject;
struct CharacterEntity;

// What is left of that time since his death, in whole seconds.
float GetSecondsUntilRelive(const CharacterEntity& dead, float reliveTime);

MyGameObject* GetKiller(const BaseAction& death);  // may be none

// The window that tells who killed him and counts the seconds; it closes when he is back.
class MeRelivePanel : public Component {
 public:
  void Init(SceneObject* killer, float reliveTime);
  static void Resume();  // for who comes back into his match dead
  void Disabled() override;
  COMPONENT(MeRelivePanel, Component, myText, myInfo, myTimeText, killMyselfInfo)

 private:
  Routine CountDown(float seconds);
  Weak<Label> myText, myTimeText;
  Text myInfo, killMyselfInfo = "msg_kill_self";
  RoutineSlot myCountdown;
  Subscriptions mySubscriptions;
};

// He watches the others meanwhile; a tap goes on to the next one.
class ArenaObserveUI : public Component {
 public:
  void Created() override;
  void Init(int32_t killer);
  void ObserveNext();
  void StopObserve(Callback<void()> callback = {});
  COMPONENT(ArenaObserveUI, Component, mySwitchCameraTime, mySwitchNextOnDie)

 private:
  void DelaySwitch();
  void OnSwitch(int32_t characterId);
  int32_t mySwitchCameraTime = 2;
  bool mySwitchNextOnDie = false;
  Subscriptions myWatching;
};
