// Relations, gifts and mail.

#include "server/social.h"

#include <map>
#include <set>

#include "core/to_number.h"
#include "guilds/records.h"
#include "server/account.h"
#include "server/game/game_service.h"
#include "server/images.h"
#include "server/rewards.h"

// Answers requests about follows, blocks, searches, likes, gifts and mail, and pushes the changes
// to the other players concerned. A follow is stored once, in Followed under the player who
// follows; fans and mutual follows are worked out from that, and the counts kept on the players
// must be refreshed after a change. A gift leaves the giver's collection and travels as a mail,
// whose items the receiver gets when he claims them through Operate. Delayed follow-backs, news of
// who is online and the expiry of mails come from the Step methods.
SERVICE(DelayService)
SERVICE(MailService)
SERVICE(RelationService)

using enum FriendState;

// Looks at the front alone, so the steps must stand in the order of their times. A step leaves the
// queue after it has run, and several that are due run in one call.
void DelayService::Step() {
  for (; !mySteps.empty() && mySteps.front().first <= LocalServer::Now(); mySteps.pop_front())
    Guard(mySteps.front().second);
}

// ---- following

static Ref<FriendItem> Item(const Player& player, int64_t since) {
  auto item = New<FriendItem>();
  item->PlayerId = player.Id;
  item->FollowTime = since;
  item->Score = player.Score();
  return item;
}

// Uses Find, not [], so that asking about a player who has followed nobody adds no empty entry for
// him.
bool RelationService::Follows(int32_t who, int32_t whom) const {
  auto* followed = saved.Followed.Find(who);
  return followed && followed->contains(whom);
}
bool RelationService::Blocks(int32_t who, int32_t whom) const {
  auto* blocked = saved.Blocked.Find(who);
  return blocked && blocked->contains(whom);
}

// Goes through the follows of all players, as there is no index by who is followed. If A follows B
// and C, and B follows A, then for A Follower gives B and C, Fans gives B, and Both gives B. Any
// state but Fans and Follower is treated as Both.
List<Ref<FriendItem>> RelationService::FriendsOf(int32_t playerId, FriendState state) {
  List<Ref<FriendItem>> items = Empty;
  for (auto& [who, followed] : saved.Followed)
    for (auto [whom, since] : followed)
      if (state == Fans ? whom == playerId : who == playerId && (state == Follower || Follows(whom, who)))
        items.push_back(Item(server->ReadPlayer(state == Fans ? who : whom), since));
  // Newest first; GetFans relies on this for its pages.
  std::ranges::sort(items, std::greater(), [](auto& item) { return item->FollowTime; });
  return items;
}

// FollowersCount is how many he follows, FansCount how many follow him. They are counted afresh
// from Followed, so this must run after that has changed.
void RelationService::UpdateFollowCounts(Player& player) {
  player.FollowersCount = FriendsOf(player.Id, Follower).Count();
  player.FansCount = FriendsOf(player.Id, Fans).Count();
  player.BothFollowCount = FriendsOf(player.Id, Both).Count();
}

// Changes one direction of a relation and returns whether the opposite one exists. The caller
// learns from this whether a new follow is mutual; the other player learns it by a push.
bool RelationService::SetFollow(int32_t who, int32_t whom, bool follows) {
  // A follow that exists already is refused, as is the removal of one that doesn't, so the time of
  // a follow isn't reset and nobody is told of a change that wasn't one.
  Require(who != whom && server->FindPlayer(whom) && Follows(who, whom) != follows);
  follows ? void(saved.Followed[who][whom] = LocalServer::Now()) : void(saved.Followed[who].erase(whom));
  // Both are counted again, since a mutual follow changes BothFollowCount on either side.
  for (int32_t id : {who, whom}) UpdateFollowCounts(server->GetPlayer(id));
  // For a lost fan the id is enough; for a new one the whole FriendItem is sent.
  Ref<GSerializable> news = WithValue<GameIntMsg>(who);
  if (follows) news = WithRecord(Item(server->GetPlayer(who), LocalServer::Now()));
  server->PushTo(whom, follows ? MsgType::PLAYER_FANS_ADD : MsgType::PLAYER_FANS_REMOVE, news);
  if (Follows(whom, who))
    server->PushTo(whom, follows ? MsgType::PLAYER_BOTH_FOLLOW_ADD : MsgType::PLAYER_BOTH_FOLLOW_REMOVE, news);
  return Follows(whom, who);
}

void RelationService::PlayerCreated(Player& player) {
  if (LocalServer::IsSamplePlayer(player.Id) || player.Name.empty()) return;
  // He follows the sample players 0 to 6, and 0, 1, 2, 6, 7 and 8 follow him, so four are mutual.
  // Both isFan and isFollowed speak of the new player.
  for (int32_t n = 0; n < 9; ++n) {
    int32_t other = LocalServer::kFirstSampleId + n;
    bool isFan = n < 7;
    bool isFollowed = n < 3 || n > 5;
    // Each follow is a minute older than the one before, which gives the lists sorted by time a
    // definite order.
    if (isFan) saved.Followed[player.Id][other] = LocalServer::Now() - n * 60'000;
    if (isFollowed) saved.Followed[other][player.Id] = LocalServer::Now() - n * 60'000;
    if (auto friendly = server->FindPlayer(other)) {
      friendly->FansCount += isFan;
      friendly->FollowersCount += isFollowed;
      friendly->BothFollowCount += isFan && isFollowed;
    }
  }
}

void RelationService::Step() {
  if (LocalServer::Now() < myNextLook) return;
  myNextLook = LocalServer::Now() + 1000;
  for (auto& [id, player] : server->Players()) {
    auto status = server->Get<AccountService>().StatusOf(id);
    // Stores the present state and fetches the former one in one step, so that a change is told
    // once.
    auto [wasOnline, was] = std::exchange(myTold[id], {status->Online, status->GetStatus()});
    if (wasOnline == status->Online && was == status->GetStatus()) continue;
    // Looked up after a change has been found, because FriendsOf goes through all follows.
    for (auto& fan : FriendsOf(id, Fans)) {
      auto online = New<IntBoolMsg>();
      online->Int = id;
      online->Bool = status->Online;
      if (wasOnline != status->Online) server->PushTo(fan->PlayerId, MsgType::PLAYER_ONLINE, online);
      // The state that he has left is sent as well as the new one, each with its present value.
      // When he comes from None, one message goes out.
      for (auto doing : {was, status->GetStatus()}) {
        auto msg = New<PlayerStateUpdateMsg>();
        msg->PlayerId = id;
        msg->Status = doing;
        msg->Value = status->GetStatus(doing);
        msg->GameClassId = status->GameClassId;
        if (doing != PlayerStatus::None) server->PushTo(fan->PlayerId, MsgType::PLAYER_STATUS_UPDATE, msg);
      }
    }
  }
}

static bool AddFollow(RelationService& relations, DelayService& delays, Player& player,
                      const PlayerFollowRequest& req) {
  Require(player.FollowersCount < Const::MAX_FOLLOWER, ErrCode::PLAYER_MAX_FOLLOWER);
  // The order of the arguments matters: this asks whether the one to be followed has blocked the
  // player.
  Require(!relations.Blocks(req.PlayerId, player.Id), ErrCode::PLAYER_BE_SHIELD);
  if (LocalServer::IsSamplePlayer(req.PlayerId))
    delays.RunSoon([&relations, sample = req.PlayerId, id = player.Id] {
      // Tested when the step runs, not when it is queued: the player may have unfollowed by then,
      // and SetFollow refuses a follow that exists already.
      if (relations.Follows(id, sample) && !relations.Follows(sample, id)) relations.SetFollow(sample, id, true);
    });
  return relations.SetFollow(player.Id, req.PlayerId, true);
}
ANSWER(PLAYER_ADD_FOLLOW, AddFollow)

static bool RemoveFollow(RelationService& relations, Player& player, const PlayerFollowRequest& req) {
  return relations.SetFollow(player.Id, req.PlayerId, false);
}
ANSWER(PLAYER_REMOVE_FOLLOW, RemoveFollow)

static auto GetFriends(RelationService& relations, Player& player, const PlayerGetFriendsRequest& req) {
  auto rep = New<PlayerGetFriendsResponse>();
  rep->FriendsList = relations.FriendsOf(player.Id, req.FriendState);
  return rep;
}
ANSWER(PLAYER_GET_FRIENDS, GetFriends)

static auto GetFans(RelationService& relations, Player& player, const PlayerGetFansRequest& req) {
  auto rep = New<PlayerGetFriendsResponse>();
  // FollowTime works as a cursor: the page holds the newest fans older than it. With fans at 50,
  // 40 and 30, a FollowTime of 50 and a PageCount of 1 give the fan at 40.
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

static auto GetMultiRelation(RelationService& relations, Player& player, const IntArrayRequest& req) {
  List<int32_t> followed = Empty;
  std::ranges::copy_if(req.ValArray, std::back_inserter(followed),
                       [&](int32_t id) { return relations.Follows(player.Id, id); });
  return WithValue<IntArrayResponse>(followed);
}
ANSWER(PLAYER_GET_MULTI_RELATION, GetMultiRelation)

// ---- blocking

// Who is blocked goes on following: no push could tell him otherwise.
static void Shield(LocalServer& server, RelationService& relations, Player& player, const IntRequest& req) {
  constexpr int32_t kMost = 200;
  auto& blocked = relations.saved.Blocked[player.Id];
  Require(req.Val != player.Id);
  // At the limit he can still block somebody whom he has blocked before, as that adds no entry.
  Require(blocked.Count() < kMost || blocked.contains(req.Val), ErrCode::PLAYER_MAX_SHIELD);
  blocked.Add(server.GetPlayer(req.Val).Id);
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

// ---- finding players

bool MatchesSearch(const Text& key, int32_t id, const Text& name) {
  // The parameter is unsigned because std::tolower is undefined for negative values, which a plain
  // char may hold outside ASCII.
  auto lower = [](unsigned char letter) { return std::tolower(letter); };
  // An id must match as a whole, a name in any part: 12 finds player 12 but not 123 by id. An
  // empty key finds nothing, because its match is an empty range, just like no match.
  return ToText(id) == key || !std::ranges::search(name, key, {}, lower, lower).empty();
}

static auto Find(LocalServer& server, const Text& key, auto counts) {
  auto rep = New<PlayerInfoGetResponse>();
  for (auto& [id, player] : server.Players())
    if (counts(id) && MatchesSearch(key, id, player->Name))
      rep->BriefInfos.push_back(server.Get<AccountService>().Brief(*player));
  return rep;
}

static auto Search(LocalServer& server, const StringRequest& req) {
  return Find(server, req.Val, [](int32_t) { return true; });
}
ANSWER(PLAYER_SEARCH, Search)

// Among those of the list that he looks at; while that is itself what a search has found, among all.
static auto SearchFriends(LocalServer& server, RelationService& relations, Player& player,
                          const StringArrayRequest& req) {
  Require(req.List.Count() == 2);
  // Text that isn't a number becomes -1, meant for the last case below, which accepts any of the
  // three relations.
  auto state = static_cast<FriendState>(ToNumber<int32_t>(req.List[1]).value_or(-1));
  return Find(server, req.List[0], [&](int32_t id) {
    bool followed = relations.Follows(player.Id, id), fan = relations.Follows(id, player.Id);
    // Without the test for a GuildId above 0, two players without a guild would count as mates.
    bool mate = id != player.Id && player.GuildId > 0 && server.GetPlayer(id).GuildId == player.GuildId;
    return state == Follower      ? followed
           : state == Fans        ? fan
           : state == Both        ? followed && fan
           : state == GuildMember ? mate
                                  : followed || fan || mate;
  });
}
ANSWER(PLAYER_FRIEND_SEARCH, SearchFriends)

// In metres, on a globe that is flat where they stand.
static float Distance(const PlayerLocation& a, const PlayerLocation& b) {
  constexpr float kADegree = 111'195, kRadians = 0.0174533f;
  // The remainder takes the short way round: from 179.9 to -179.9 the difference is 359.8, which
  // becomes -0.2. The cosine allows for meridians drawing together: at 60 degrees it halves the
  // value, so that 0.2 degrees are about 11 km.
  float east = std::remainder(a.Longtitude - b.Longtitude, 360.f) * std::cos(a.Latitude * kRadians);
  return kADegree * std::hypot(a.Latitude - b.Latitude, east);
}

// The sample players are always about. Others are where they last asked this.
static auto GetNear(RelationService& relations, Player& player, const PlayerGetLocationNearRequest& req) {
  constexpr float kNear = 50'000;
  Require(bool(req.Location));
  auto rep = New<PlayerGetLocationNearResponse>();
  auto add = [&](int32_t id, float distance) {
    auto& near = *rep->NearList.emplace_back(New<PlayerNear>());
    near.PlayerId = id;
    near.Distance = distance;
  };
  // As 7 and 11 share no factor, n * 7 % 11 takes each value from 1 to 10 once. The distances are
  // thus mixed but distinct, from 225 to 1935 m; n = 1 gives 7 * 190 + 35 = 1365.
  for (int32_t n = 1; n <= 10; ++n) add(LocalServer::kFirstSampleId + 4 + n, static_cast<float>(n * 7 % 11 * 190 + 35));
  for (auto& [id, place] : relations.locations)
    if (float distance = Distance(*place, *req.Location); id != player.Id && distance < kNear) add(id, distance);
  std::ranges::sort(rep->NearList, {}, [](auto& near) { return near->Distance; });
  // Replaces his former place; from now on others within kNear find him here.
  relations.locations[player.Id] = req.Location;
  return rep;
}
ANSWER(SOCIAL_PLAYER_LOCATION_NEAR, GetNear)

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
ANSWER(PLAYER_GET_DETAIL, GetDetail)

// ---- likes and gifts

static void AddLikes(LocalServer& server, int32_t playerId, int32_t likes) {
  // The argument is the change, -1 for a like taken back, but the client gets the new total. An id
  // without a player is passed over.
  if (auto liked = server.FindPlayer(playerId))
    server.PushTo(playerId, MsgType::PLAYER_LIKED_COUNT_CHANGED, WithValue<GameIntMsg>(liked->LikedCount += likes));
}

static void Like(LocalServer& server, Player& player, const IntRequest& req) {
  // The comparison stands first, so that LikePlayer isn't called when he likes himself.
  Require(server.GetPlayer(req.Val).Id != player.Id && player.LikePlayer(req.Val), ErrCode::PLAYER_LIKE_ONCE_A_DAY);
  AddLikes(server, req.Val, 1);
}
ANSWER(PLAYER_LIKE, Like)

static void UnLike(LocalServer& server, Player& player, const IntRequest& req) {
  // Refused unless he has liked that player, so that one like can't be taken off the total twice.
  Require(player.LikedPlayers.erase(req.Val));
  AddLikes(server, req.Val, -1);
}
ANSWER(PLAYER_UNLIKE, UnLike)

namespace {

// On the result screens: one for each player of the match, and all of them see it.
class ResultLikes : public Service {
 public:
  void Started() override {
    server->Get<GameService>().OnPlayerResult.Add(this, [this](PlayerResult& result) {
      constexpr size_t kKept = 100;
      // Further results of the same match add the same players again, which the set absorbs.
      for (auto& line : result.match.lines) myMatches[result.match.gameId].players.Add(line.player->PlayerId);
      // The map is sorted by id, so this drops the lowest, which is the oldest match as long as
      // ids grow. A call adds one match at most, so one removal is enough.
      if (myMatches.size() > kKept) myMatches.erase(myMatches.begin());
    });
  }

  void Like(Player& player, const IntArrayRequest& req) {
    Require(req.ValArray.size() == 2);
    int32_t gameId = req.ValArray[0], liked = req.ValArray[1];
    auto match = myMatches.find(gameId);
    Require(match != myMatches.end() && liked != player.Id, ErrCode::GAME_NOT_EXISTS);
    auto& [players, likes] = match->second;
    Require(players.contains(player.Id) && players.contains(liked), ErrCode::GAME_PLAYER_NOT_EXIST);
    // Inserts and tests at once: a second like for the same player is refused, while one for
    // another player of the match counts. It comes last, so that a request refused above records
    // nothing.
    Require(likes.emplace(player.Id, liked).second, ErrCode::PLAYER_GAME_END_LIKE_DUPLICATE);
    AddLikes(*server, liked, 1);
    auto msg = New<IntListMsg>();
    msg->ValList = {gameId, liked, player.Id};
    for (int32_t id : players) server->PushTo(id, MsgType::PLAYER_GAME_END_LIKE, msg);
  }

 private:
  struct Likes {
    Set<int32_t> players;
    std::set<std::pair<int32_t, int32_t>> given;  // by whom to whom
  };
  std::map<int32_t, Likes> myMatches;  // the last ones, by id
};

}  // namespace
SERVICE(ResultLikes)
ANSWER(PLAYER_GAME_END_LIKE, &ResultLikes::Like)

static bool IsGift(const Player& player, const PlayerCollectionData& entry) {
  using enum CollectionType;
  auto& info = *CollectionManager::GetCollectionInfo(entry.Id);
  bool kind = info.CollectionType == Chest || info.CollectionType == Celebration || info.CollectionType == Decoration;
  return info.CanGive && kind && !entry.CanExpire() &&  // what is lent would arrive for good
         !player.DecorationsInUse.contains(entry.Id);
}

static void GiveItems(LocalServer& server, RelationService& relations, MailService& mails, Player& player,
                      const PlayerGiveRequest& req) {
  Require(!req.Collections.empty() && server.GetPlayer(req.PlayerId).Id != player.Id, ErrCode::PLAYER_GIFT_EMPTY);
  Require(!relations.Blocks(req.PlayerId, player.Id), ErrCode::PLAYER_BE_SHIELD);
  Reward items;
  // Checks every entry before the loop below removes the first, so that a refusal takes nothing
  // from the player. Entries of the same item add up under its id: 2 and 3 become 5.
  for (auto [index, count] : req.Collections) {
    auto entry = player.CollectionDict.Get(index);
    Require(entry && count > 0 && count <= entry->Count && IsGift(player, *entry), ErrCode::COLLECTION_CANNOT_GIVE);
    items[entry->Id] += count;
  }
  for (auto [index, count] : req.Collections) player.RemoveCollectionByIndex(index, count, DCSourceOperate::Give);
  mails.Send(req.PlayerId, MailSender::Gift, "mail_gift", Format("mail_gift_text\n— {0}", player.Name), items);
}
ANSWER(PLAYER_GIVE, GiveItems)

// ---- mail

static void PushMail(LocalServer& server, int32_t playerId, const Ref<Mail>& mail, bool refresh) {
  auto msg = New<PlayerReceiveMailMsg>();
  msg->Mail = mail;
  // True for a mail that has just come, false for those that SendMailbox sends in a row.
  msg->Refresh = refresh;
  server.PushTo(playerId, MsgType::PLAYER_RECEIVE_MAIL, msg);
}

void MailService::Send(int32_t playerId, MailSender sender, const Text& title, const Text& content,
                       const Reward& items) {
  // The factor is 64 bits wide because 30 days are 2,592,000,000 ms, more than an int32_t can
  // hold.
  constexpr int64_t kLifetime = 30 * int64_t{86'400'000};  // of one without items
  auto mail = New<Mail>();
  // 0 stands for no expiry, so items wait until they are claimed.
  mail->ExpireTime = items.empty() ? LocalServer::Now() + kLifetime : 0;
  // Counted across all boxes, so that an id names one mail; Operate takes 0 for all mails of the
  // player.
  mail->Id = ++saved.LastId;
  mail->Sender = sender;
  mail->SendTime = LocalServer::Now();
  mail->Title = title;
  mail->Content = content;
  mail->ItemDict = items;
  saved.Boxes[playerId].push_back({mail});
  // A player who hasn't asked for his mailbox yet gets the mail when SendMailbox runs.
  if (myReaders.contains(playerId)) PushMail(*server, playerId, mail, true);
}

void MailService::PlayerCreated(Player& player) {
  if (LocalServer::IsSamplePlayer(player.Id)) return;
  Send(player.Id, MailSender::System, "notice_fair_play", "notice_fair_play_text\n\nmail_rules");
  // Pairs of item id and amount. As it carries items, this mail doesn't expire, while the one
  // above does after 30 days.
  Send(player.Id, MailSender::System, "mail_welcome", "mail_welcome_text", {{1, 500}, {5, 20}, {5000, 1}});
}

void MailService::Step() {
  auto isDone = [](const Letter& letter) { return !Player::KeepInMailList(letter.state); };
  auto hasExpired = [](const Letter& letter) {
    return letter.mail->ExpireTime != 0 && LocalServer::Now() >= letter.mail->ExpireTime;
  };
  for (auto& [playerId, letters] : saved.Boxes) {
    // Most steps find nothing to do in a box, so it is only read here and fetched for changing
    // below.
    if (std::ranges::none_of(letters, [&](auto& letter) { return isDone(letter) || hasExpired(letter); })) continue;
    auto& box = saved.Boxes.at(playerId);
    auto done = std::ranges::remove_if(box, isDone);
    box.erase(done.begin(), done.end());
    for (auto& letter : box) {
      if (!hasExpired(letter)) continue;
      // An expired letter is marked and the client told, but it stays in the box for now; a later
      // step removes it once isDone holds for it.
      letter.state = MailState::Invalid;
      server->PushTo(playerId, MsgType::PLAYER_MAIL_DELETE, WithValue<LongMsg>(letter.mail->Id));
    }
  }
}

void MailService::SendMailbox(Player& player) {
  myReaders.Add(player.Id);
  auto list = New<PlayerMailListMsg>();
  // The states go first, for every letter in the box, then the mails still kept, one message each,
  // and at last the end mark.
  for (auto& letter : saved.Boxes[player.Id])
    (list->MailInfoDict[letter.mail->Id] = New<MailInfo>())->State = letter.state;
  server->PushTo(player.Id, MsgType::PLAYER_MAIL_LIST, list);
  for (auto& letter : saved.Boxes[player.Id])
    if (Player::KeepInMailList(letter.state)) PushMail(*server, player.Id, letter.mail, false);
  server->PushTo(player.Id, MsgType::PLAYER_MAIL_LIST_END);
}
ANSWER(PLAYER_MAIL, &MailService::SendMailbox)

// Without an id, for all that it fits. Only what is done with can be deleted.
Ref<PlayerOperateMailResponse> MailService::Operate(Player& player, const PlayerOperateMailRequest& req) {
  using enum MailState;
  auto rep = New<PlayerOperateMailResponse>();
  // These names refer into the box, so what is assigned to state and given below stays with the
  // letter.
  for (auto& [mail, state, given] : saved.Boxes[player.Id]) {
    if ((req.MailId != 0 && req.MailId != mail->Id) || !Player::KeepInMailList(state)) continue;
    bool unclaimed = !mail->ItemDict.empty() && state != Reward;
    // Read needs a new mail, Reward one with items not yet claimed, and Delete one that is read or
    // claimed and holds nothing unclaimed. A new mail with items can thus be deleted after the
    // claim, but not before.
    bool fits = req.MailState == Read     ? state == None
                : req.MailState == Reward ? unclaimed
                                          : req.MailState == Delete && !unclaimed && state != None;
    // A repeated request for a single mail that is already in the wanted state is answered again
    // instead of refused. For a claim the answer then shows what was given the first time, and
    // nothing is given anew.
    if (!fits && (req.MailId == 0 || state != req.MailState)) continue;
    if (fits && req.MailState == Reward) given = Give(player, mail->ItemDict, DCSourceOperate::MailReward);
    if (req.MailState == Reward) rep->RewardList.insert(rep->RewardList.end(), given.begin(), given.end());
    // A deleted letter just changes its state here; Step takes it out of the box, so the loop's
    // range stays intact.
    rep->MailStateDict[mail->Id] = state = req.MailState;
  }
  // A request for all mails may find none that fits and gets an empty answer; one for a single
  // mail is then an error.
  Require(req.MailId == 0 || !rep->MailStateDict.empty(), ErrCode::PLAYER_MAIL_STATE_ERROR);
  return rep;
}
ANSWER(PLAYER_OPERATE_MAIL, &MailService::Operate)
ANSWER(PLAYER_OPERATE_MAIL_LIST, &MailService::Operate)
