#include "model/game.h"
#include "model/game_modes.h"
#include "model/game_parts.h"
#include "model/game_player.h"
#include "model/records.h"
#include "protocol/register_records.h"

// A record that isn't listed can't be sent or read. The order of the list doesn't matter.
void RegisterMatch() {
  RegisterRecords<Game, GameTeamMatch, GameTeamNormal, GameTeamArena, GameTeamC4, GameTeamBall, GamePlayerBallData,
                  GameFreeFight, GameChiji, GameChijiRelive, MonsterKillRecorder, GameMonsterDefence, MonsterKillData,
                  PlayerMineRecorder, GameTeamMine, GamePlayerMineData, GameTrainingNovice, GameGuide, GameBoss,
                  GameSoloInTurn, GameGuildInTurn, PlayerStarRecorder, GameTeamStar, GamePlayerStarData, FactionScore,
                  GameToyRecorder, GamePlayerInfo, GamePlayerData, GamePlayerDataHandler, PlayerWeaponData>();
}
