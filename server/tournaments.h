#pragma once
// The tournaments, which players know as cups, as other services see them.

#include "server/local_server.h"

// Whether the player is in a tournament that has begun, and not out of it yet.
bool PlaysInTournament(LocalServer& server, int32_t playerId);
// The ids of a team's players; empty when no tournament has such a team.
List<int32_t> CompetitionTeamMembers(LocalServer& server, int32_t teamId);
