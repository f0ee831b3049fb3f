#include "model/game.h"
#include "model/game_modes.h"
#include "model/game_parts.h"
#include "model/game_player.h"
#include "model/grid_terrain.h"
#include "model/records.h"
#include "model/team.h"
#include "protocol/register.h"

void RegisterMatch() {
  RegisterRecords<Game, GameTeamMatch, GameTeamNormal, GameTeamArena, GameTeamC4, GameTeamBall, GamePlayerBallData,
                  GameFreeFight, GameChiji, GameChijiRelive, MonsterKillRecorder, GameMonsterDefence, MonsterKillData,
                  PlayerMineRecorder, GameTeamMine, GamePlayerMineData, GameTrainingNovice, GameGuide, GameBoss,
                  GameSoloInTurn, GameGuildInTurn, PlayerStarRecorder, GameTeamStar, GamePlayerStarData, FactionScore,
                  GameToyRecorder, GameGridTerrain, GamePlayerInfo, GamePlayerData, GamePlayerDataHandler,
                  PlayerWeaponData, TaskData, Team, TeamPlayerInfo, TeamRow, TeamData, TeamCompetitionData>();
}
