/*
 * Serves player cards from two caches and asks the server only for stale entries. Replies go into
 * the caches first, and callbacks then get what is read back from there. Statuses expire sooner
 * than cards, so they can be fetched alone.
 */
#include "account/player_info_manager.h"

#include "account/me.h"
#include "account/player_requests.h"
#include "progression/leaderboards.h"

void PlayerInfoManager::Keep(const Infos& infos) {
  for (auto& info : infos) {
    InfoCache.Put(info->Id, info);
    // A new card also renews the status, which spares a separate request.
    StatusCache.Put(info->Id, info->Status);
  }
}

void PlayerInfoManager::UpdateOwnCard(Infos& infos) {
  for (auto& info : infos) {
    if (info->Id != Me().Id) continue;
    auto own = TopManager::ConvertPlayer(Me());
    // The server writes these two into the card.
    own->Status = info->Status;
    own->LastConnectTime = info->LastConnectTime;
    // Only the caller's list changes; the cached card stays as it was.
    info = own;
  }
}

PlayerInfoManager::Infos PlayerInfoManager::GetInfos(const List<int32_t>& playerIds) {
  auto infos = InfoCache.Get(playerIds);
  UpdateOwnCard(infos);
  return infos;
}

void PlayerInfoManager::GetInfos(const List<int32_t>& playerIds, Callback<void(const Infos&)> callback) {
  auto fetched = [playerIds, callback](const Infos& infos) {
    Keep(infos);
    // If only 2 of the ids 1, 2, 3 is stale, just 2 is requested, so the full list is read back
    // here.
    callback(GetInfos(playerIds));
  };
  auto stale = InfoCache.StaleAmong(playerIds);
  if (stale.empty())
    fetched(/*infos=*/{});  // All are known, so there is nothing to add.
  else
    OperPlayerGetInfo::DoOperation(stale, fetched);
}

void PlayerInfoManager::GetInfosWithStatus(const List<int32_t>& playerIds, Callback<void(const Infos&)> callback) {
  GetInfos(playerIds, [playerIds, callback](const Infos& infos) {
    auto stale = StatusCache.StaleAmong(playerIds);
    if (stale.empty()) return callback(infos);
    OperPlayerGetStatus::DoOperation(stale, [playerIds, callback](const PlayerInfoGetStatusResponse& rep) {
      for (auto& [id, status] : rep.StatusDict) {
        StatusCache.Put(id, status);
        // Changes the kept card in place, so GetInfos below hands out the new status.
        if (auto info = InfoCache.Get(id)) info->Status = status;
      }
      callback(GetInfos(playerIds));
    });
  });
}

// `callback` isn't called if there is no such player.
void PlayerInfoManager::GetInfo(int32_t playerId, Callback<void(const Ref<PlayerBriefInfo>&)> callback) {
  GetInfos({playerId}, [callback](const Infos& infos) {
    if (!infos.empty()) callback(infos[0]);
  });
}
