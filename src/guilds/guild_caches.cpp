#include "guilds/guild_caches.h"

#include "account/player_info_manager.h"
#include "account/player_requests.h"

REGISTER_COMPONENT(GuildMemberInfoManager)

void GuildInfoManager::GetInfo(int32_t guildId, GuildCallback callback) {
  if (InfoCache.IsFresh(guildId)) return callback(InfoCache.Get(guildId));
  OperPlayerGetGuild::DoOperation(guildId, [=](const Ref<Guild>& guild) {
    InfoCache.Put(guildId, guild);
    callback(guild);
  });
}

void GuildMemberInfoManager::Created() { SetInstance(); }

GuildMemberInfoManager::Infos GuildMemberInfoManager::GetInfos(const List<int32_t>& ids) const {
  auto infos = MemberInfoCache.Get(ids);
  PlayerInfoManager::UpdateOwnCard(infos);
  return infos;
}

// GetMemberInfos and GetMemberStatus ask the server only for the players of whom nothing new enough is known. Those
// whom it doesn't know are missing in what the callback gets.
void GuildMemberInfoManager::GetMemberInfos(const List<int32_t>& playerIds, Callback<void(const Infos&)> callback) {
  auto fetched = [this, playerIds, callback](const Infos& infos) {
    for (auto& info : infos) {
      MemberInfoCache.Put(info->Id, info);
      MemberStatusCache.Put(info->Id, info->Status);
    }
    callback(GetInfos(playerIds));
  };
  auto stale = MemberInfoCache.StaleAmong(playerIds);
  if (stale.empty())
    fetched({});
  else
    OperPlayerGetInfo::DoOperation(stale, {this, fetched});
}

void GuildMemberInfoManager::GetMemberStatus(const List<int32_t>& playerIds, Callback<void(const Statuses&)> callback) {
  auto fetched = [this, playerIds, callback](const PlayerInfoGetStatusResponse& rep) {
    for (auto& [id, status] : rep.StatusDict) {
      if (auto info = MemberInfoCache.Get(id)) info->Status = status;  // A player's card has a status as well.
      MemberStatusCache.Put(id, status);
    }
    callback(GetStatus(playerIds));
  };
  auto stale = MemberStatusCache.StaleAmong(playerIds);
  if (stale.empty())
    fetched({});
  else
    OperPlayerGetStatus::DoOperation(stale, {this, fetched});
}
