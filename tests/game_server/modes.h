#pragma once
// The modes of the sample content, by the class ids that their files in Config/Game have in their names.

#include <cstdint>

constexpr int32_t kTeamMatch = 1;
constexpr int32_t kFreeFight = 2;  // each for himself; the richest are ranked
constexpr int32_t kArena = 3;      // two sides on even terms
constexpr int32_t kBombMatch = 4;
constexpr int32_t kTraining = 5;
constexpr int32_t kStarMatch = 6;
constexpr int32_t kGemMatch = 7;
constexpr int32_t kRoyale = 8;  // The last side that is left wins.
constexpr int32_t kCastleMatch = 10;
constexpr int32_t kLawnBall = 11;
constexpr int32_t kBossMatch = 12;
constexpr int32_t kTagDuel = 13;     // one against one, each with several heroes in turn
constexpr int32_t kRelay = 14;       // two guilds, whose members enter one after the other
constexpr int32_t kTeamRoyale = 15;  // a royale of small teams, in which the dead may come back
