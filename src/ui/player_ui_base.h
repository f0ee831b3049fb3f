#pragma once
#include "engine/component.h"

// The base of whatever shows data of the player who is logged in:
//
//   class MoneyText : public PlayerUIBase {
//     void HandlePlayerUpdate() override { myText->text = ToText(MeManager::MainPlayer()->Money); }
//     …
class PlayerUIBase : public Component {
 public:
  void Started() override;
  COMPONENT(PlayerUIBase, Component)

 protected:
  virtual void Init() {}                // once there is a player record, before the first update
  virtual void HandlePlayerUpdate() {}  // then, and whenever the record was replaced

 private:
  void MeManager_OnPlayerUpdate();
  bool myInited = false;
};
