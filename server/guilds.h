#pragma once
// The guilds as other services see them.

#include "guilds/records.h"
#include "server/local_server.h"

Ref<Guild> GuildOf(LocalServer& server, const Player& player);  // null when he is in none
// Both refuse the request: the one when there is no such guild, the other when the player isn't one of its leaders.
Ref<Guild> RequireGuild(LocalServer& server, int32_t guildId);
Ref<Guild> RequireGuildLedBy(LocalServer& server, const Player& player);
// Whether the player is a member of this guild. False for 0, which is none.
bool IsOfGuild(LocalServer& server, int32_t playerId, int32_t guildId);
