#pragma once
// What the player asks about guilds. The callbacks come on success only.

#include "core/callback.h"

struct Guild;

struct OperPlayerGetGuild {
  static void DoOperation(int32_t guildId, Callback<void(const Ref<Guild>&)> callback);
};
