#pragma once
// Guilds and the cards of their members. What was fetched a short while ago isn't fetched again. If a request fails,
// the callback isn't called. Times are in milliseconds.

#include "account/expiring_cache.h"
#include "account/records.h"
#include "engine/world.h"
#include "guilds/guild_requests.h"

struct GuildInfoManager {
  static constexpr int64_t InfoExpireTime = 180'000;
  static void GetInfo(int32_t guildId, GuildCallback callback);
  static inline ExpiringCache<Guild, InfoExpireTime> InfoCache;
};

// The members of guilds whose pages were opened. There may be several such pages above each other.
class GuildMemberInfoManager : public SceneInstance<GuildMemberInfoManager> {
 public:
  static constexpr int64_t InfoExpireTime = 180'000, StatusExpireTime = 15'000;
  using Infos = List<Ref<PlayerBriefInfo>>;
  using Statuses = List<Ref<PlayerBriefStatus>>;

  void GetMemberInfos(const List<int32_t>& playerIds, Callback<void(const Infos&)> callback);
  void GetMemberStatus(const List<int32_t>& playerIds, Callback<void(const Statuses&)> callback);
  Infos GetInfos(const List<int32_t>& ids) const;
  Statuses GetStatus(const List<int32_t>& ids) const { return MemberStatusCache.Get(ids); }

  void Created() override;
  COMPONENT(GuildMemberInfoManager, Component)

 private:
  ExpiringCache<PlayerBriefInfo, InfoExpireTime> MemberInfoCache;
  ExpiringCache<PlayerBriefStatus, StatusExpireTime> MemberStatusCache;
};
