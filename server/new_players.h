#pragma once
// The records that players start with, before the services have added their own.

#include "account/player.h"

Ref<Player> MakeNewPlayer(bool newcomer);
Ref<Player> MakeStaffPlayer();
Ref<Player> MakeSamplePlayer(int32_t id);
