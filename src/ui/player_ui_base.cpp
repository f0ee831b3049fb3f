#include "ui/player_ui_base.h"

#include "engine/register_component.h"
#include "net/me_session.h"

REGISTER_COMPONENT(PlayerUIBase)

void PlayerUIBase::Started() {
  MeManager_OnPlayerUpdate();
  if (auto me = MeSession::Instance()) me->OnPlayerUpdate.Add(this, &PlayerUIBase::MeManager_OnPlayerUpdate);
}

// Init runs with the first player record. If it fails, it is tried again with the next one, and HandlePlayerUpdate
// still shows what it can.
void PlayerUIBase::MeManager_OnPlayerUpdate() {
  if (!MeSession::MainPlayer()) return;
  try {
    if (!myInited) Init();
    myInited = true;
  } catch (const std::exception& error) {
    LogUtils::Error("exception while PlayerUIBase Init: {}", error.what());
  }
  try {
    HandlePlayerUpdate();
  } catch (const std::exception& error) {
    LogUtils::Error("exception while PlayerUIBase HandlePlayerUpdate: {}", error.what());
  }
}
