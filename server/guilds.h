#pragma once
// The guilds as other services see them.

#include "guilds/records.h"
#include "server/local_server.h"

Ref<Guild> GuildOf(LocalServer& server, const Player& player);  // null when he is in none
// Both refuse the request: the one when there is no such guild, the other when the player isn't one of its leaders.
Ref<Guild> RequireGuild(LocalServer& server, int32_t guildId);
Ref<Guild> RequireGuildLedBy(LocalServer& server, const Player& player);
// For matches between guilds, in which nobody plays against his own one. False for players without a guild.
bool AreOfOneGuild(LocalServer& server, int32_t playerId, int32_t otherId);
