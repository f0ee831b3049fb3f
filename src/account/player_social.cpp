// Other players, guilds, and coming back after a long time.

#include "account/player.h"
#include "core/time_manager.h"
#include "model/formula.h"
#include "protocol/const.h"

bool Player::HasLikedToday(int32_t playerId) const {
  auto* liked = LikedPlayers.Find(playerId);
  return liked &&
         TimeManager::ToServerLocalDateTime(*liked).TotalDays() == TimeManager::GetServerLocalDateTime().TotalDays();
}

bool Player::LikePlayer(int32_t playerId) {
  if (HasLikedToday(playerId)) return false;
  LikedPlayers[playerId] = TimeManager::GetTime();
  return true;
}

// The one whom this player has met last comes first. The list keeps one less than RECENTLY_MAX.
void Player::AddRecentlyPlayer(int32_t playerId) {
  RecentlyPlayerList.Remove(playerId);
  RecentlyPlayerList.insert(RecentlyPlayerList.begin(), playerId);
  if (RecentlyPlayerList.Count() == Const::RECENTLY_MAX) RecentlyPlayerList.pop_back();
}

// False if there were no invitations.
bool Player::ClearGuildInvite() {
  if (GuildInviteList.empty()) return false;
  GuildInviteList.clear();
  return true;
}

bool Player::IsInReturnActivity() const {
  if (!IsLastLongReturning) return false;
  DateTime lastDay = DateTime{LastLongReturnTime}.AddDays(Const::RETURN_ACTIVITY_LAST_DAYS);
  // GET_TIME_OF_DAY_OUT gives the last second of that day.
  return DateTime::Now() <= Formula::GET_TIME_OF_DAY_OUT(lastDay, Formula::TimeKind::Utc);
}
