#pragma once
// The records that players start with, before the services have added their own.

#include "account/player.h"

Ref<Player> FirstPlayer(bool newcomer);
Ref<Player> StaffPlayer();
Ref<Player> SamplePlayer(int32_t id);
