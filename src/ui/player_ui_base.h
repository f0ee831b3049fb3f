#pragma once
#include "engine/component.h"

// The base of whatever shows data of the player who is logged in:
//
//   class WalletText : public PlayerUIBase {
//     void HandlePlayerUpdate() override { myText->text = ToText(MeSession::MainPlayer()->Money); }
//     …
class PlayerUIBase : public Component {
 public:
  void Started() override;
  COMPONENT(PlayerUIBase, Component)

 protected:
  // Called once, when the component has started and there is a player's record.
  virtual void Init() {}
  // Called after Init, and whenever the client gets another record of the player, as after a reconnect.
  virtual void HandlePlayerUpdate() {}

 private:
  void MeManager_OnPlayerUpdate();
  bool myInited = false;
};
