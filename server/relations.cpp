#include "server/relations.h"

#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "server/account.h"
#include "server/guilds.h"
#include "server/sample_replies.h"
#include "server/teams.h"

SERVICE(RelationService)

using enum FriendState;

// ---- following

static Ref<FriendItem> MakeItem(const Player& player, int64_t since) {
  auto item = New<FriendItem>();
  item->PlayerId = player.Id;
  item->FollowTime = since;
  item->Score = player.Score();
  return item;
}

bool RelationService::Follows(int32_t followerId, int32_t followedId) const {
  auto* followed = saved.Followed.Find(followerId);
  return followed && followed->contains(followedId);
}
bool RelationService::IsMereFan(int32_t fanId, int32_t playerId) const {
  bool isGuildMate = IsOfGuild(*server, fanId, server->GetPlayer(playerId).GuildId);
  return Follows(fanId, playerId) && !Follows(playerId, fanId) && !isGuildMate;
}
bool RelationService::Blocks(int32_t blockerId, int32_t blockedId) const {
  auto* blocked = saved.Blocked.Find(blockerId);
  return blocked && blocked->contains(blockedId);
}

// The names of `FriendState` are the client's: `Follower` means those whom the player follows, `Fans` those who follow
// him.
List<Ref<FriendItem>> RelationService::FriendsOf(int32_t playerId, FriendState state) {
  List<Ref<FriendItem>> items = Empty;
  if (state == Fans) {
    for (auto& [fanId, followed] : saved.Followed)
      if (auto* since = followed.Find(playerId)) items.push_back(MakeItem(server->GetPlayer(fanId), *since));
  } else {
    bool onlyMutual = state != Follower;
    for (auto& [followedId, since] : saved.Followed.Get(playerId))
      if (!onlyMutual || Follows(followedId, playerId)) items.push_back(MakeItem(server->GetPlayer(followedId), since));
  }
  std::ranges::sort(items, std::greater(), [](auto& item) { return item->FollowTime; });
  return items;
}

void RelationService::UpdateFollowCounts(Player& player) {
  // By the client's names FollowersCount is the number of those whom he follows, and FansCount that of his followers.
  player.FollowersCount = FriendsOf(player.Id, Follower).Count();
  player.FansCount = FriendsOf(player.Id, Fans).Count();
  player.BothFollowCount = FriendsOf(player.Id, Both).Count();
}

bool RelationService::SetFollow(int32_t followerId, int32_t followedId, bool follows) {
  Require(followerId != followedId && server->FindPlayer(followedId));
  // The reply to the player's first request was lost, and he asks again. It is done already.
  if (Follows(followerId, followedId) == follows) return Follows(followedId, followerId);
  if (follows)
    saved.Followed[followerId][followedId] = LocalServer::Now();
  else
    saved.Followed[followerId].erase(followedId);
  for (int32_t id : {followerId, followedId}) UpdateFollowCounts(server->GetPlayerToChange(id));

  // The followed player's client adds the follower's record to its lists, or removes him by his id.
  Ref<GSerializable> msg = WithValue<GameIntMsg>(followerId);
  if (follows) msg = WithRecord(MakeItem(server->GetPlayer(followerId), LocalServer::Now()));
  bool isMutual = Follows(followedId, followerId);
  server->PushTo(followedId, follows ? MsgType::PLAYER_FANS_ADD : MsgType::PLAYER_FANS_REMOVE, msg);
  if (isMutual)
    server->PushTo(followedId, follows ? MsgType::PLAYER_BOTH_FOLLOW_ADD : MsgType::PLAYER_BOTH_FOLLOW_REMOVE, msg);
  return isMutual;
}

// Who has played for a while follows seven of the sample players, and six follow him, four of them mutually.
void RelationService::PlayerCreated(Player& player) {
  bool isNewcomer = player.Name.empty();
  // Only a player who starts as if he had played for a while knows others already.
  if (LocalServer::IsSamplePlayer(player.Id) || isNewcomer) return;
  for (int32_t n = 0; n < 9; ++n) {
    int32_t other = LocalServer::kFirstSampleId + n;
    int64_t since = LocalServer::Now() - n * 60'000;  // a minute apart, as lists are ordered by this
    bool isFollowed = n < 7;
    bool isFan = n < 3 || n > 5;
    if (isFollowed) saved.Followed[player.Id][other] = since;
    if (isFan) saved.Followed[other][player.Id] = since;
    if (auto sample = server->FindPlayerToChange(other)) UpdateFollowCounts(*sample);
  }
}

// Tells each player's followers when he comes, goes, or does something else.
void RelationService::Step() {
  constexpr int64_t kEveryMs = 1000;
  if (!LocalServer::HasPassedSince(myLastRound, kEveryMs)) return;
  myLastRound = LocalServer::Now();
  for (auto& [id, player] : server->Players()) {
    auto status = server->Get<AccountService>().StatusOf(id);
    Told now{status->Online, status->GetStatus()};
    Told last = std::exchange(myTold[id], now);
    if (last.isOnline && !now.isOnline) server->Get<AccountService>().NoteIfSample(id);
    if (now != last) TellFollowers(id, *status, last);
  }
}

void RelationService::TellFollowers(int32_t playerId, const PlayerBriefStatus& status, const Told& last) {
  auto& [wasOnline, lastActivity] = last;
  for (auto& fan : FriendsOf(playerId, Fans)) {
    auto online = New<IntBoolMsg>();
    online->Int = playerId;
    online->Bool = status.Online;
    if (wasOnline != status.Online) server->PushTo(fan->PlayerId, MsgType::PLAYER_ONLINE, online);

    // First the end of what he did before, then the beginning of what he does now.
    for (auto activity : {lastActivity, status.GetStatus()}) {
      if (activity == PlayerStatus::None) continue;
      auto msg = New<PlayerStateUpdateMsg>();
      msg->PlayerId = playerId;
      msg->Status = activity;
      msg->Value = status.GetStatus(activity);  // false for an activity that has ended
      msg->GameClassId = status.GameClassId;
      server->PushTo(fan->PlayerId, MsgType::PLAYER_STATUS_UPDATE, msg);
    }
  }
}

// The reply tells whether the two now follow each other.
static bool AddFollow(RelationService& relations, DelayService& delays, Player& player,
                      const PlayerFollowRequest& req) {
  bool isRepeated = relations.Follows(player.Id, req.PlayerId);
  if (isRepeated) return relations.Follows(req.PlayerId, player.Id);
  int32_t followedCount = player.FollowersCount;  // The client calls those so whom its player follows.
  Require(followedCount < Const::MAX_FOLLOWER, ErrCode::PLAYER_MAX_FOLLOWER);
  Require(!relations.Blocks(req.PlayerId, player.Id), ErrCode::PLAYER_BE_SHIELD);
  if (LocalServer::IsSamplePlayer(req.PlayerId)) {  // He follows back a moment later.
    delays.RunSoon([&relations, sample = req.PlayerId, id = player.Id] {
      if (relations.Follows(id, sample) && !relations.Follows(sample, id))
        relations.SetFollow(sample, id, /*follows=*/true);
    });
  }
  return relations.SetFollow(player.Id, req.PlayerId, /*follows=*/true);
}
ANSWER(PLAYER_ADD_FOLLOW, AddFollow)

// The reply tells whether the two have followed each other until now.
static bool RemoveFollow(RelationService& relations, Player& player, const PlayerFollowRequest& req) {
  return relations.SetFollow(player.Id, req.PlayerId, /*follows=*/false);
}
ANSWER(PLAYER_REMOVE_FOLLOW, RemoveFollow)

static auto GetFriends(RelationService& relations, Player& player, const PlayerGetFriendsRequest& req) {
  auto rep = New<PlayerGetFriendsResponse>();
  rep->FriendsList = relations.FriendsOf(player.Id, req.FriendState);
  return rep;
}
ANSWER(PLAYER_GET_FRIENDS, GetFriends)

// The next page of the player's fans: those who began to follow him before `FollowTime`, the latest first. For the
// first page that is a time far ahead.
static auto GetFans(RelationService& relations, Player& player, const PlayerGetFansRequest& req) {
  auto rep = New<PlayerGetFriendsResponse>();
  for (auto& fan : relations.FriendsOf(player.Id, Fans))
    if (fan->FollowTime < req.FollowTime && rep->FriendsList.Count() < req.PageCount) rep->FriendsList.push_back(fan);
  return rep;
}
ANSWER(PLAYER_GET_FANS, GetFans)

static auto GetRelation(RelationService& relations, Player& player, const IntRequest& req) {
  auto rep = New<PlayerGetRelationResponse>();
  rep->IsShield = relations.Blocks(player.Id, req.Val);
  rep->IsFollow = relations.Follows(player.Id, req.Val);
  rep->IsFans = relations.Follows(req.Val, player.Id);
  return rep;
}
ANSWER(PLAYER_GET_RELATION, GetRelation)

// The reply lists those of the asked players whom this one follows.
static auto GetMultiRelation(RelationService& relations, Player& player, const IntArrayRequest& req) {
  List<int32_t> followed = Empty;
  std::ranges::copy_if(req.ValArray, std::back_inserter(followed),
                       [&](int32_t id) { return relations.Follows(player.Id, id); });
  return WithValue<IntArrayResponse>(followed);
}
ANSWER(PLAYER_GET_MULTI_RELATION, GetMultiRelation)

// ---- blocking

// Whoever is blocked goes on following the player: no push could tell his client otherwise.
static void Shield(LocalServer& server, RelationService& relations, Player& player, const IntRequest& req) {
  constexpr int32_t kMost = 200;
  auto& blocked = relations.saved.Blocked[player.Id];
  Require(req.Val != player.Id);
  Require(blocked.Count() < kMost || blocked.contains(req.Val), ErrCode::PLAYER_MAX_SHIELD);
  blocked.Add(server.GetPlayer(req.Val).Id);  // GetPlayer refuses an id that nobody has.
  // If this player leads a team and has invited the other one into it, the invitation is void now.
  auto& teams = server.Get<TeamService>();
  auto ownTeam = teams.TeamOf(player.Id);
  if (ownTeam && teams.leadersGuests.Get(req.Val) == ownTeam->Id) teams.leadersGuests.erase(req.Val);
  // By this his client forgets that it has unread lines from the other one.
  server.PushTo(player.Id, MsgType::PLAYER_LOSE_RELATIONSHIPS, WithValue<IntMsg>(req.Val));
}
ANSWER(PLAYER_SHIELD, Shield)

static void UnShield(RelationService& relations, Player& player, const IntRequest& req) {
  relations.saved.Blocked[player.Id].erase(req.Val);
}
ANSWER(PLAYER_UNSHIELD, UnShield)

static auto GetBlockList(RelationService& relations, Player& player) {
  auto& blocked = relations.saved.Blocked[player.Id];
  return WithValue<IntArrayResponse>(List<int32_t>(blocked.begin(), blocked.end()));
}
ANSWER(PLAYER_GET_BLOCK_LIST, GetBlockList)

static void BlockFansChat(Player& player, const BoolRequest& req) { player.BlockFansChat = req.Val; }
ANSWER(PLAYER_BLOCK_FANS_CHAT, BlockFansChat)

static void BlockFansInvite(Player& player, const BoolRequest& req) { player.BlockFansInvite = req.Val; }
ANSWER(PLAYER_BLOCK_FANS_INVITE, BlockFansInvite)
