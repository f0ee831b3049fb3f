#pragma once
// What was fetched a short while ago isn't fetched again. Where a request fails, nobody is called.

#include "account/records.h"
#include "core/time_manager.h"
#include "engine/world.h"
#include "guilds/guild_requests.h"

template <class T, int64_t Lifetime>
class ExpiringCache {
 public:
  void Put(int32_t id, const Ref<T>& value) { myEntries[id] = {value, TimeManager::GetTime() + Lifetime}; }
  Ref<T> Get(int32_t id) const { return myEntries.Get(id).first; }  // however old
  bool IsFresh(int32_t id) const { return TimeManager::GetTime() < myEntries.Get(id).second; }

  List<Ref<T>> Get(const List<int32_t>& ids) const {  // those that there are, in this order
    List<Ref<T>> found = Empty;
    for (int32_t id : ids)
      if (auto value = Get(id)) found.push_back(value);
    return found;
  }
  List<int32_t> Stale(const List<int32_t>& ids) const {
    List<int32_t> stale = Empty;
    for (int32_t id : ids)
      if (!IsFresh(id)) stale.push_back(id);
    return stale;
  }

 private:
  Map<int32_t, std::pair<Ref<T>, int64_t>> myEntries;
};

struct GuildInfoManager {
  static constexpr int64_t InfoExpireTime = 180'000;
  static void GetInfo(int32_t guildId, OnGuild callback);
  static inline ExpiringCache<Guild, InfoExpireTime> InfoCache;
};

// Lives with the guild's window.
class GuildMemberInfoManager : public SceneInstance<GuildMemberInfoManager> {
 public:
  static constexpr int64_t InfoExpireTime = 180'000, StatusExpireTime = 15'000;
  using Infos = List<Ref<PlayerBriefInfo>>;
  using Statuses = List<Ref<PlayerBriefStatus>>;

  void GetMemberInfos(const List<int32_t>& playerIds, Callback<void(const Infos&)> callback);
  void GetMemberStatus(const List<int32_t>& playerIds, Callback<void(const Statuses&)> callback);
  Infos GetInfos(const List<int32_t>& ids) const { return MemberInfoCache.Get(ids); }
  Statuses GetStatus(const List<int32_t>& ids) const { return MemberStatusCache.Get(ids); }

  void Created() override;
  COMPONENT(GuildMemberInfoManager, Component)

 private:
  ExpiringCache<PlayerBriefInfo, InfoExpireTime> MemberInfoCache;
  ExpiringCache<PlayerBriefStatus, StatusExpireTime> MemberStatusCache;
};
