#pragma once
// Other players' cards for the whole client: one that came less than three minutes ago isn't fetched again.

#include "account/records.h"
#include "core/callback.h"
#include "core/expiring_cache.h"

struct PlayerInfoManager {
  static constexpr int64_t InfoExpireTime = 180'000, StatusExpireTime = 15'000;  // ms
  using Infos = List<Ref<PlayerBriefInfo>>;

  // The cards that there are, in the order asked for; those that no reply has brought anew as they were. Fetches
  // what is missing or old first; when that fails, nobody is called. Without anything to fetch it calls at once.
  static void GetInfos(const List<int32_t>& playerIds, Callback<void(const Infos&)> callback);
  static void GetInfo(int32_t playerId, Callback<void(const Ref<PlayerBriefInfo>&)> callback);
  static Infos GetInfos(const List<int32_t>& playerIds);  // what is there now, however old

  static inline ExpiringCache<PlayerBriefInfo, InfoExpireTime> InfoCache;
  static inline ExpiringCache<PlayerBriefStatus, StatusExpireTime> StatusCache;
};
