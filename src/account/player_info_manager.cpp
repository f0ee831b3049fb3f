#include "account/player_info_manager.h"

#include "account/player_requests.h"
#include "core/time_manager.h"

PlayerInfoManager::Infos PlayerInfoManager::GetInfos(const List<int32_t>& playerIds) {
  Infos infos = Empty;
  for (int32_t id : playerIds)
    if (auto info = InfoCache.Get(id)) infos.push_back(info);
  return infos;
}

void PlayerInfoManager::GetInfos(const List<int32_t>& playerIds, Callback<void(const Infos&)> callback) {
  List<int32_t> wanted = Empty;
  for (int32_t id : playerIds) {
    auto info = InfoCache.Get(id);
    if (!info || TimeManager::GetTime() >= info->ExpiredTime) wanted.push_back(id);
  }
  if (wanted.empty()) return callback(GetInfos(playerIds));

  OperPlayerGetInfo::DoOperation(wanted, [playerIds, callback](const Infos& fetched) {
    int64_t now = TimeManager::GetTime();
    for (auto& info : fetched) {
      info->ExpiredTime = now + InfoExpireTime;
      InfoCache[info->Id] = info;
      if (!info->Status) continue;
      info->Status->ExpiredTime = now + StatusExpireTime;
      StatusCache[info->Id] = info->Status;
    }
    callback(GetInfos(playerIds));
  });
}

void PlayerInfoManager::GetInfo(int32_t playerId, Callback<void(const Ref<PlayerBriefInfo>&)> callback) {
  GetInfos({playerId}, [callback](const Infos& infos) {
    if (!infos.empty()) callback(infos[0]);
  });
}
