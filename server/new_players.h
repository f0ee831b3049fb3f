#pragma once
// The records with which players start. The services then add their own by Service::PlayerCreated.

#include "account/player.h"

// A newcomer has no name and level 1; else it is Ann, who has played for a while.
Ref<Player> MakeNewPlayer(bool isNewcomer);
Ref<Player> MakeStaffPlayer();
// One of the twenty players whom the server plays itself. Their ids begin at LocalServer::kFirstSampleId.
Ref<Player> MakeSamplePlayer(int32_t id);
Text NameOfSamplePlayer(int32_t id);  // in the server's language, which may be another one than at the last start
// The lowest score with which a player who is rising has this rank.
int32_t StarsOfRank(int32_t rank);
// The rank to which a sample player climbs in every season.
int32_t RankOfSamplePlayer(int32_t id);
