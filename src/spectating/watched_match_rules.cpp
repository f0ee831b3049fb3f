// What the records of watched matches know of themselves: LVGameInfo and LGGamePlayerInfo. The server that keeps the
// hall calls OnBulletMsg, OnLike and OnUnlike for what viewers ask of it.

#include "core/illegal_words.h"
#include "model/game.h"
#include "model/game_player.h"
#include "protocol/err_code.h"
#include "protocol/text_utils.h"
#include "spectating/records.h"

static constexpr int32_t kScorePerLike = 10;  // A match with a higher score stands higher in the hall.

void LVGameInfo::Describe(const Game& game, const List<Ref<GamePlayerInfo>>& players) {
  GameId = game.Id;
  GameClassId = game._ClassID;
  GameListType = game.GameListType;
  Fingerprint = game.Fingerprint;
  GameStartTime = game.Started ? TimeManager::ToDateTime(game.StartTime()) : TimeManager::GetDateTime();
  Players.clear();  // Who has left before the start isn't among them any more.
  for (auto& player : players) {
    auto& entry = *(Players[player->PlayerId] = New<LVPlayerInfo>());
    entry.PlayerId = player->PlayerId;
    entry.IsRobot = player->IsRobot;
    entry.PlayerName = player->Name;
    entry.CharacterClassId = player->CharacterClassId;
    entry.Rank = player->Rank;
    entry.Faction = player->Faction;
    entry.Gender = player->Gender;
    entry.Icon = player->Icon;
    entry.GuildId = player->GuildId;
    entry.Score = player->Score;
    entry.Style = player->Style;
  }
}

int32_t LVGameInfo::GetDefaultObservePlayerId() const {
  if (MainPlayerId > 0) return MainPlayerId;
  return Players.empty() || !Players.begin()->second ? 0 : Players.begin()->second->PlayerId;
}

int32_t LVGameInfo::GetPlayerFaction(int32_t playerId) const {
  auto player = GetPlayerById(playerId);
  return player ? player->Faction : 0;
}

// A viewer comments on the match. Gives 0, or the error for which the comment isn't taken.
int32_t LVGameInfo::OnBulletMsg(const Ref<BulletMsgInfo>& bullet) {
  constexpr int kLongest = 30;         // characters
  constexpr int kCoolDownMs = 10'000;  // until the same viewer can write again
  if (bullet->Message.empty()) return ErrCode::PLAYER_MESSAGE_NULL;
  if (TextUtils::Length(bullet->Message) > kLongest) return ErrCode::PLAYER_MESSAGE_TOO_LONG;
  DateTime now = TimeManager::GetDateTime();
  if (auto* last = LastSendBulletMsgTime.Find(bullet->PlayerId); last && now < last->AddMilliseconds(kCoolDownMs))
    return ErrCode::PLAYER_MESSAGE_COOL_DOWN;
  LastSendBulletMsgTime[bullet->PlayerId] = now;
  bullet->Message = IllegalWordManager::FiltrateSensitiveWord(bullet->Message);
  BulletMsgs.push_back(bullet);
  return 0;
}

int32_t LVGameInfo::OnLike(int32_t fromPlayerId, int32_t toPlayerId) {
  auto& likedBy = Likes[toPlayerId];
  if (likedBy.contains(fromPlayerId)) return ErrCode::LIVE_OR_VIDEO_ALREADY_LIKE;
  likedBy.push_back(fromPlayerId);
  ++LikedCount;
  Score += kScorePerLike;
  return 0;
}

int32_t LVGameInfo::OnUnlike(int32_t fromPlayerId, int32_t toPlayerId) {
  auto* likedBy = Likes.Find(toPlayerId);
  bool isTakenBack = likedBy && likedBy->Remove(fromPlayerId);
  if (!isTakenBack) return ErrCode::LIVE_OR_VIDEO_NO_LIKE;
  --LikedCount;
  Score -= kScorePerLike;
  return 0;
}

// For servers that tell each other of a match. The client doesn't call it.
void LGGamePlayerInfo::InitFrom(const GamePlayerInfo& player) {
  PlayerId = player.PlayerId;
  Score = player.Score;
  // The maps are copied by entry, so that one which the player's record lacks is empty here, and not absent.
  for (auto& [key, count] : player.GameConWinCount) GameConWinCount[key] = count;
  for (auto& [key, rank] : player.GameWeeklyTopRank) GameWeeklyTopRank[key] = rank;
  Season = player.Season;
  RefuseObserve = player.RefuseObserve;
}
