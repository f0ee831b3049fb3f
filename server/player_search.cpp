// Finding players by name, id or place, and what their cards show.

#include "core/to_number.h"
#include "protocol/player_text.h"
#include "server/account.h"
#include "server/guilds.h"
#include "server/images.h"
#include "server/relations.h"

using enum FriendState;

bool MatchesSearch(const Text& key, int32_t id, const Text& name) {
  auto lower = [](unsigned char letter) { return std::tolower(letter); };
  return ToText(id) == key || !std::ranges::search(name, key, {}, lower, lower).empty();
}

// The players who have the text as their id or in their name, as far as `isCandidate` holds for their ids. Those come
// first for whom it is the whole id or name: the client may show the first one only.
static auto Find(LocalServer& server, const Text& typed, auto isCandidate) {
  constexpr size_t kMostFound = 50;
  Text key = PlayerText::Trim(typed);  // Phones put a blank behind a word that they complete.
  std::vector<const Player*> found;
  for (auto& [id, player] : server.Players())
    if (isCandidate(id) && MatchesSearch(key, id, player->Name)) found.push_back(&*player);
  // The player with this id comes first, then those with the whole text as their name: first the one who writes it
  // exactly so, then those who differ in capitals.
  std::ranges::stable_partition(found, [&](auto* player) { return player->Name.size() == key.size(); });
  std::ranges::stable_partition(found, [&](auto* player) { return player->Name == key; });
  std::ranges::stable_partition(found, [&](auto* player) { return ToText(player->Id) == key; });
  found.resize(std::min(found.size(), kMostFound));

  auto rep = New<PlayerInfoGetResponse>();
  for (auto* player : found) rep->BriefInfos.push_back(server.Get<AccountService>().Brief(*player));
  return rep;
}

static auto Search(LocalServer& server, const StringRequest& req) {
  return Find(server, req.Val, [](int32_t) { return true; });
}
ANSWER_ANYBODY(PLAYER_SEARCH, Search)

// Searches the list at which the player looks. While that list is itself what a search has found, searches all his
// lists.
static auto SearchFriends(LocalServer& server, RelationService& relations, Player& player,
                          const StringArrayRequest& req) {
  Require(req.List.Count() == 2);
  auto& key = req.List[0];
  auto& listNumber = req.List[1];  // a FriendState; Stranger while the list is what a search has found
  auto state = static_cast<FriendState>(ToNumber<int32_t>(listNumber).value_or(static_cast<int32_t>(Stranger)));
  return Find(server, key, [&](int32_t id) {
    bool isFollowed = relations.Follows(player.Id, id);
    bool isFan = relations.Follows(id, player.Id);
    bool isGuildMate = id != player.Id && player.GuildId > 0 && server.GetPlayer(id).GuildId == player.GuildId;
    if (state == Follower) return isFollowed;  // The client calls those so whom its player follows.
    if (state == Fans) return isFan;
    if (state == Both) return isFollowed && isFan;
    if (state == GuildMember) return isGuildMate;
    return isFollowed || isFan || isGuildMate;  // Stranger, or a number that is no list's
  });
}
ANSWER(PLAYER_FRIEND_SEARCH, SearchFriends)

// In metres. The ground between two players is reckoned as flat, which is close enough for some 50 km.
static float Distance(const PlayerLocation& a, const PlayerLocation& b) {
  constexpr float kMetresPerDegree = 111'195;
  constexpr float kRadiansPerDegree = 0.0174533f;
  float degreesEast = std::remainder(a.Longtitude - b.Longtitude, 360.f) * std::cos(a.Latitude * kRadiansPerDegree);
  return kMetresPerDegree * std::hypot(a.Latitude - b.Latitude, degreesEast);
}

// The sixth to the fifteenth sample player are near everybody. Real players are where they were when they last asked
// this.
static auto GetNear(RelationService& relations, Player& player, const PlayerGetLocationNearRequest& req) {
  constexpr float kNear = 50'000;  // metres
  Require(bool(req.Location));
  auto rep = New<PlayerGetLocationNearResponse>();
  auto add = [&](int32_t id, float distance) {
    if (relations.Blocks(id, player.Id) || relations.Blocks(player.Id, id)) return;
    auto& near = *rep->NearList.emplace_back(New<PlayerNear>());
    near.PlayerId = id;
    near.Distance = distance;
  };
  constexpr int32_t kSixthSampleId = LocalServer::kFirstSampleId + 5;
  for (int32_t n = 0; n < 10; ++n) {
    int32_t metres = 35 + 190 * ((n + 1) * 7 % 11);  // different for each of them
    add(kSixthSampleId + n, static_cast<float>(metres));
  }
  for (auto& [id, place] : relations.locations) {
    float distance = Distance(*place, *req.Location);
    if (id != player.Id && distance < kNear) add(id, distance);
  }
  std::ranges::sort(rep->NearList, {}, [](auto& near) { return near->Distance; });
  relations.locations[player.Id] = req.Location;
  return rep;
}
ANSWER(SOCIAL_PLAYER_LOCATION_NEAR, GetNear)

// What a player's card shows beside his name, level and rank.
static auto GetDetail(LocalServer& server, const IntRequest& req) {
  auto& player = server.GetPlayer(req.Val);
  auto rep = New<PlayerDetailGetResponse>();
  auto& info = *rep->Info;
  info.Id = player.Id;
  info.GameDatas = player.DataGameRecord;
  info.Title = player.Title;
  for (auto& [title, indexes] : player.FindCollectionsByType(CollectionType::Title)) info.Titles.push_back(title);
  info.Sprays = SpraysOf(server, player);
  info.Guild = GuildOf(server, player);
  return rep;
}
ANSWER_ANYBODY(PLAYER_GET_DETAIL, GetDetail)
