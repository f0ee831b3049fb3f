#include "model/game_complete.h"

#include "core/log.h"
#include "model/game_entity_manager.h"
#include "model/game_player.h"

// For the list of those who started, from which a player picks whom he reports. It needs no sides, guilds or counts.
CharacterCompleteInfo::CharacterCompleteInfo(const GamePlayerInfo& player, ::GameType gameType)
    : GameType(gameType),
      Id(player.CharacterId),
      Name(player.Name),
      Icon(player.Icon),
      Gender(player.Gender),
      IsRobot(player.IsRobot),
      WinActionId(player.WinActionId),
      LoseActionId(player.LoseActionId),
      MVPActionId(player.MVPActionId),
      PlayerId(player.PlayerId),
      CharacterInfo(GameEntityManager::GetInfo<::CharacterInfo>(player.CharacterClassId)),
      HasLeft(player.Leave),
      Rank(player.Rank),
      RankScore(player.Score),
      Season(player.Season) {}

CharacterCompleteInfo::CharacterCompleteInfo(const GamePlayerInfo& player, const GamePlayerData& data,
                                             ::GameType gameType)
    : CharacterCompleteInfo(player, gameType) {
  Faction = player.Faction;
  GuildId = player.GuildId;
  KillCount = data.KillCount;
  HelpCount = data.HelpCount;
  DieCount = data.DieCount;
  KillFriendCount = data.KillFriendCount;
  Score = data.GameScore;
  BallPointCount = data.Goal;
  BallAssistCount = data.Assistant;
  BallStealCount = data.Steal;
  BallOlongCount = data.OlongGoal;  // own goals
}

// The player has left the result screens. What isn't cleared stays until the next result replaces it: the lobby still
// shows OtherData.
void GameCompleteManager::Clear() {
  LogUtils::Debug("GameCompleteManager Clear");
  RewardList = Absent;
  StartGameCharacterList = EndCharacterList = Empty;
  MeCharacter = nullptr;
  Rank = kNoRank;
  LikeCountDict = Empty;
  LikePlayers = Empty;
}
