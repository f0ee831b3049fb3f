#include "server/game/game_service.h"

#include "model/team.h"

class Match {};

SERVICE(GameService)

GameService::GameService() = default;
GameService::~GameService() = default;
void GameService::Step() {}
void GameService::Entered(Player&, bool) {}
void GameService::Lost(const NetPeer&) {}
Match* GameService::MatchOf(int32_t) const { return nullptr; }
int32_t GameService::ResumableClassId(int32_t) const { return 0; }
