#pragma once

#include "account/player.h"
#include "battle/control/me_manager.h"

// The record of the player at this client. Throws while nobody is logged in.
inline Player& Me() { return *MeManager::MainPlayer(); }
