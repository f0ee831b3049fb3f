#pragma once
// Other players' cards for the whole client: one that came less than three minutes ago isn't fetched again.

#include "account/expiring_cache.h"
#include "account/records.h"
#include "core/callback.h"

struct PlayerInfoManager {
  static constexpr int64_t InfoExpireTime = 180'000, StatusExpireTime = 15'000;  // ms
  using Infos = List<Ref<PlayerBriefInfo>>;

  // Gives the players' cards in the order asked for, without those whom the server doesn't know. Cards that are missing
  // or old are fetched first; if that fails, `callback` isn't called. If there is nothing to fetch, `callback` runs
  // before this returns.
  static void GetInfos(const List<int32_t>& playerIds, Callback<void(const Infos&)> callback);
  static void GetInfo(int32_t playerId, Callback<void(const Ref<PlayerBriefInfo>&)> callback);
  static Infos GetInfos(const List<int32_t>& playerIds);  // the cards that are kept, however old; fetches nothing
  // As GetInfos, but what the cards tell of the players' doings is no older than StatusExpireTime.
  static void GetInfosWithStatus(const List<int32_t>& playerIds, Callback<void(const Infos&)> callback);
  static void Keep(const Infos& infos);  // cards that have just come from the server
  // If the player's own card is among these, it is replaced by one that tells what his record says now. A kept card
  // would still have the name or the picture that he has just changed.
  static void UpdateOwnCard(Infos& infos);

  static inline ExpiringCache<PlayerBriefInfo, InfoExpireTime> InfoCache;
  static inline ExpiringCache<PlayerBriefStatus, StatusExpireTime> StatusCache;
};
