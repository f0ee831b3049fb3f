#pragma once
// What tournaments have to do with the records of their games.

#include <cstdint>

class LocalServer;

void SetTournamentLevel(LocalServer& server, int32_t gameId, int32_t nodeLevel);  // before its end; 0 is the final
int64_t VideoRowIdOf(LocalServer& server, int32_t gameId);                        // 0 while there is no record
