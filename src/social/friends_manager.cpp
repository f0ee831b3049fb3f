#include "social/friends_manager.h"

#include "account/me.h"
#include "account/player_info_manager.h"
#include "account/player_requests.h"
#include "guilds/records.h"
#include "net/my_event_manager.h"
#include "net/push.h"
#include "social/private_chat.h"
#include "social/relation_requests.h"

using enum FriendState;

REGISTER_COMPONENT(FriendsManager)

static List<int32_t> IdsOf(const FriendItems& items) {
  List<int32_t> ids = Empty;  // Without `= Empty` a list without ids would be sent as null.
  for (auto& item : items) ids.push_back(item->PlayerId);
  return ids;
}

static void Drop(FriendItems& list, int32_t playerId) {
  list.erase(std::remove_if(list.begin(), list.end(), [&](auto& item) { return item->PlayerId == playerId; }),
             list.end());
}

static void AddMissing(FriendItems& list, const FriendItems& more) {
  for (auto& item : more)
    if (item && !FriendsManager::Contains(list, item->PlayerId)) list.push_back(item);
}

void FriendsManager::Created() { SetInstance(); }

void FriendsManager::Started() {
  auto& chat = *ChatPrivateManager::Instance();
  // In spite of their names, these two handlers are for all lists, not only for that of the fans.
  MyEventManager::OnFriendAdd.Add(this, &FriendsManager::FansAddHandler);
  MyEventManager::OnFriendRemove.Add(this, &FriendsManager::FansRemoveHandler);
  chat.OnRecieve.Add(this, &FriendsManager::RecieveMsgHandler);
  chat.OnInit.Add(this, &FriendsManager::ChatPrivateInitHandler);
  if (chat.IsInit) ChatPrivateInitHandler();
}

FriendItems& FriendsManager::ListOf(FriendState state) {
  if (state == Follower) return FollowerList;
  return state == Fans ? FansList : BothFollowList;
}

bool FriendsManager::Contains(const FriendItems& list, int32_t playerId) {
  return std::ranges::any_of(list, [&](auto& item) { return item->PlayerId == playerId; });
}

void FriendsManager::FireFriendUpdate(FriendState state) { OnFriendUpdate(state); }

void FriendsManager::Sort(FriendState state) {
  if (state == Fans)
    FriendsUtils::SortFans(FansList);
  else
    FriendsUtils::SortFollower(ListOf(state), StatusList);
}

// ---- loading

// Called after each login, once the server has told who has written unread lines. All lists are loaded anew then.
void FriendsManager::ChatPrivateInitHandler() {
  FansList.clear();
  FollowerList.clear();
  BothFollowList.clear();
  // Answers to what was asked before are dropped from now on.
  myLoad.NewOwner();
  GetFans([this] { FireFriendUpdate(Fans); });
  Load(Follower, [this] {
    // The list of the followed players tells which writers of unread lines are strangers, so it had to come first.
    for (auto [writer, count] : ChatPrivateManager::Instance()->UnreadCount) AddStrangerToFans(writer);
    // The list of those who follow each other waits for the states: Load puts it in order by who is online.
    LoadStates([this] { Load(Both, /*then=*/{}); });
  });
}

// `then` isn't called if the request fails, or if ChatPrivateInitHandler has begun to load all lists anew by the time
// of the reply. That goes for LoadStates and GetFans, too.
void FriendsManager::Load(FriendState state, Callback<void()> then) {
  auto loaded = [this, state, then](const PlayerGetFriendsResponse& rep) {
    AddMissing(ListOf(state), rep.FriendsList);
    Sort(state);
    then();
    FireFriendUpdate(state);
  };
  OperPlayerGetFriends::DoOperation(Me().Id, /*index=*/0, FriendsUtils::GetMaxPlayerCount(state), state,
                                    {myLoad.CurrentOwner(), loaded});
}

void FriendsManager::LoadStates(Callback<void()> then) {
  auto loaded = [this, then](const PlayerInfoGetStatusResponse& rep) {
    StatusList = rep.StatusDict;
    SortFriends();
    then();
  };
  OperPlayerGetStatus::DoOperation(IdsOf(FollowerList), {myLoad.CurrentOwner(), loaded});
}

void FriendsManager::SortFriends() {
  Sort(Follower);
  Sort(Both);
}

// No window is told of the new states. Each shows them when it opens or turns to another page.
void FriendsManager::RefreshFriendsStates() {
  if (!FollowerList.empty()) LoadStates(/*then=*/{});
}

// Since when the oldest fan that is loaded follows the player. Whoever asks for more fans begins there.
int64_t FriendsManager::GetMinFollowTime() const {
  int64_t oldest = INT64_MAX;
  for (auto& fan : FansList) oldest = std::min(oldest, fan->FollowTime);
  return oldest;
}

// Loads the next fans: the latest of those who began to follow before all that are loaded.
void FriendsManager::GetFans(Callback<void()> callback) {
  constexpr int32_t kAtOnce = 100;
  auto loaded = [this, callback](const PlayerGetFriendsResponse& rep) {
    AddMissing(FansList, rep.FriendsList);
    Sort(Fans);
    callback();
  };
  OperPlayerGetFans::DoOperation(Me().Id, GetMinFollowTime(), kAtOnce, {myLoad.CurrentOwner(), loaded});
}

// ---- changes

// The new friend is listed at once, but windows are told of him only when his status is known. If he were listed only
// then, a removal that comes in between would find nobody to remove.
void FriendsManager::FansAddHandler(const Ref<FriendItem>& item, FriendState state) {
  auto& list = ListOf(state);
  Drop(list, item->PlayerId);
  list.insert(list.begin(), item);
  auto known = [this, state](const PlayerInfoGetStatusResponse& rep) {
    for (auto& [id, status] : rep.StatusDict) StatusList[id] = status;
    Sort(state);
    FireFriendUpdate(state);
  };
  OperPlayerGetStatus::DoOperation({item->PlayerId}, {myLoad.CurrentOwner(), known});
}

void FriendsManager::FansRemoveHandler(int32_t playerId, FriendState state) {
  Drop(ListOf(state), playerId);
  FireFriendUpdate(state);
  // What he has written must stay within reach until it is read.
  if (ChatPrivateManager::Instance()->HasUnread(playerId)) AddStrangerToFans(playerId);
}

// Somebody has written to the player, and now stands at the top of the lists.
void FriendsManager::RecieveMsgHandler(const Ref<PlayerChatPrivateChatInfo>& info) {
  RefreshListsWith(info->From, /*sort=*/true);
  AddStrangerToFans(info->From);
  if (auto guild = MeManager::MainGuild(); guild && guild->IsMember(info->From)) OnGuildPrivateMsg();
}

// A player who has written, but whom this player doesn't follow, is put into the list of fans: his lines can be read
// there.
void FriendsManager::AddStrangerToFans(int32_t playerId) {
  if (IsFollower(playerId)) return;  // The player follows him.
  auto stranger = New<FriendItem>();
  stranger->PlayerId = playerId;
  stranger->FollowTime = INT64_MAX;  // He stands above the fans.
  AddMissing(FansList, {stranger});
  Sort(Fans);
  FireFriendUpdate(Fans);
}

void FriendsManager::RefreshListsWith(int32_t followed, bool sort) {
  for (auto state : {Follower, Both}) {
    if (!Contains(ListOf(state), followed)) return;  // Everybody in the second list is in the first one, too.
    if (sort) Sort(state);
    FireFriendUpdate(state);
  }
}

// A player of whom nothing was known until now gets an empty status, by which he is offline.
PlayerBriefStatus& FriendsManager::StatusOf(int32_t playerId) {
  auto& status = StatusList[playerId];
  if (!status) status = New<PlayerBriefStatus>();
  return *status;
}

// The server also sends this when the other player has changed his name. His card is therefore fetched anew the next
// time.
void FriendsManager::Online(int32_t playerId, bool online) {
  PlayerInfoManager::InfoCache.MarkStale(playerId);
  StatusOf(playerId).Online = online;
  RefreshListsWith(playerId, /*sort=*/true);
}

void FriendsManager::UpdateStatus(int32_t playerId, PlayerStatus playerStatus, bool value, int32_t gameClassId) {
  auto& status = StatusOf(playerId);
  status.SetStatus(playerStatus, value);
  status.GameClassId = gameClassId;
  RefreshListsWith(playerId, /*sort=*/false);  // Only who comes, goes or writes changes his place.
}

// ---- orders

// The list begins with the smallest key. `~number` is the key for "the largest number first": unlike -number it can't
// overflow.
template <class Items, class F>
static void SortBy(Items& list, F key) {
  std::stable_sort(list.begin(), list.end(), [&](auto& a, auto& b) { return key(*a) < key(*b); });
}

static bool IsRead(int32_t playerId) { return !ChatPrivateManager::Instance()->HasUnread(playerId); }

// The key for what a player is doing: who is online comes first, and who isn't known last.
static auto Presence(const Ref<PlayerBriefStatus>& status) {
  return status ? std::tuple(false, !status->Online, status->GetStatus()) : std::tuple(true, true, PlayerStatus::None);
}

// Whoever has written unread lines comes first, then who is online, then who was followed last.
void FriendsUtils::SortFollower(FriendItems& list, const PlayerStatuses& statusList) {
  SortBy(list, [&](auto& item) {
    return std::tuple(IsRead(item.PlayerId), Presence(statusList.Get(item.PlayerId)), ~item.FollowTime);
  });
}

void FriendsUtils::SortFans(FriendItems& list) {
  SortBy(list, [](auto& item) { return std::pair(IsRead(item.PlayerId), ~item.FollowTime); });
}

void FriendsUtils::SortByRank(FriendItems& list) {
  SortBy(list, [](auto& item) { return std::pair(~item.Score, item.PlayerId); });
}

// Among those who do the same the guild's leaders come first, and all members see the same order.
void FriendsUtils::SortGuildMembers(PlayerInfos& list, const Guild& guild) {
  SortBy(list, [&](auto& info) {
    return std::tuple(IsRead(info.Id), Presence(info.Status), !guild.IsCaptain(info.Id), !guild.IsLeader(info.Id),
                      info.Id);
  });
}

// ---- totals

// How long the whole list is, of which the client may have loaded only a part.
int32_t FriendsUtils::GetMaxPlayerCount(FriendState state) {
  auto& me = Me();
  if (state == Fans) return me.FansCount;
  return state == Both ? me.BothFollowCount : me.FollowersCount;
}

// Writes the new total into the player's record. `more` is below 0 when the list gets shorter.
static void ChangeTotal(FriendState state, int32_t more) {
  auto& me = Me();
  int32_t total = FriendsUtils::GetMaxPlayerCount(state) + more;
  if (state == Fans)
    me.SetFansCount(total);
  else if (state == Both)
    me.SetBothFollowCount(total);
  else
    me.SetFollowersCount(total);
}

// Whether the player's record and lists know already that he follows the other player. That is so when he asks again
// after a lost reply, as the record has come anew since. Fans come by pushes, which aren't repeated.
static bool IsKnown(int32_t playerId, FriendState state) {
  return state != Fans && FriendsManager::Contains(FriendsManager::Instance()->ListOf(state), playerId);
}

void FriendsUtils::AddFriend(const Ref<FriendItem>& item, FriendState state) {
  if (!IsKnown(item->PlayerId, state)) ChangeTotal(state, 1);
  MyEventManager::OnFriendAdd(item, state);
}

void FriendsUtils::RemoveFriend(int32_t playerId, FriendState state) {
  if (state == Fans || IsKnown(playerId, state)) ChangeTotal(state, -1);
  MyEventManager::OnFriendRemove(playerId, state);
}

// ---- pages

template <class T>
static List<T> Slice(const List<T>& list, int32_t first, int32_t count) {
  first = std::clamp(first, 0, list.Count());
  return {list.begin() + first, list.begin() + first + std::min(count, list.Count() - first)};
}

// In spite of its name, `myPageCount` is the number of players on a page.
int32_t IFriendPage::TotalPage() const { return (std::max(Total(), 1) - 1) / myPageCount + 1; }

int32_t IFriendPage::ClampPageAndGetFirst() {
  myCurPage = std::clamp(myCurPage, 1, TotalPage());
  return (myCurPage - 1) * myPageCount;
}

// The players' cards may be old. What those among them do whom the player follows has been reported since.
static void TakeReportedStatuses(const PlayerInfos& infos) {
  auto& friends = *FriendsManager::Instance();
  for (auto& info : infos) {
    if (!friends.IsFollower(info->Id)) continue;
    if (auto status = friends.GetStatus(info->Id)) info->Status = status;
  }
}

void FriendsUtils::GetCardsWithStatus(const List<int32_t>& ids, Callback<void(const PlayerInfos&)> callback) {
  PlayerInfoManager::GetInfosWithStatus(ids, [callback](const PlayerInfos& infos) {
    TakeReportedStatuses(infos);
    callback(infos);
  });
}

// The scores in the list are those of the login, so they are taken anew from the players' cards. Whoever hasn't played
// in this season has no rank, so his score of an earlier one doesn't count.
static void RenewScores(const FriendItems& list) {
  for (auto& item : list) {
    if (auto info = PlayerInfoManager::InfoCache.Get(item->PlayerId))
      item->Score = info->Season == Me().Season ? info->Score : 0;
  }
}

void FollowerPage::GetCurrentPage(PageCallback callback) {
  auto& list = FriendsManager::Instance()->ListOf(myState);
  // The number of pages follows the total in the player's record, while the list may not be complete yet. A page behind
  // its end shows the last player of the list, if there is one.
  int32_t first = std::min(ClampPageAndGetFirst(), list.Count() - 1);
  auto show = [first, count = myPageCount, callback](const FriendItems& ordered) {
    PlayerInfoManager::GetInfos(IdsOf(Slice(ordered, first, count)), [callback](const PlayerInfos& infos) {
      TakeReportedStatuses(infos);
      callback(infos);
    });
  };
  if (mySortType != FriendsSortType::Rank) return show(list);
  // The cards of all are needed to tell who stands on this page.
  PlayerInfoManager::GetInfos(IdsOf(list), [list, show](auto&) {
    auto ranked = list;
    RenewScores(ranked);
    FriendsUtils::SortByRank(ranked);
    show(ranked);
  });
}

// The record counts fans only, while the list also has strangers who have written. So the larger number counts.
int32_t FansPage::Total() const {
  return std::max(FriendsUtils::GetMaxPlayerCount(Fans), FriendsManager::Instance()->FansList.Count());
}

void FansPage::GetCurrentPage(PageCallback callback) {
  auto& friends = *FriendsManager::Instance();
  int32_t first = ClampPageAndGetFirst(), count = std::min(myPageCount, Total() - first);
  auto show = [&friends, first, count, callback] {
    FriendsUtils::GetCardsWithStatus(IdsOf(Slice(friends.FansList, first, count)), callback);
  };
  if (friends.FansList.Count() >= first + count)
    show();
  else
    friends.GetFans(show);  // loads the next hundred first, which is more than a page
}

// The player himself isn't listed.
int32_t GuildPage::Total() const { return MeManager::MainGuild() ? MeManager::MainGuild()->Members.Count() - 1 : 0; }

// The order follows what the members are doing. So the cards of all are needed to show a part of them.
void GuildPage::GetCurrentPage(PageCallback callback) {
  auto ids = MeManager::MainGuild() ? MeManager::MainGuild()->MemberIds() : List<int32_t>();
  ids.Remove(Me().Id);
  auto show = [first = ClampPageAndGetFirst(), count = myPageCount, callback](PlayerInfos infos) {
    if (auto guild = MeManager::MainGuild()) FriendsUtils::SortGuildMembers(infos, *guild);
    callback(Slice(infos, first, count));
  };
  FriendsUtils::GetCardsWithStatus(ids, show);
}

int32_t StrangerPage::Total() const { return FriendsManager::Instance()->StrangerList.Count(); }
void StrangerPage::GetCurrentPage(PageCallback callback) {
  List<int32_t> ids = Empty;
  for (auto& info : Slice(FriendsManager::Instance()->StrangerList, ClampPageAndGetFirst(), myPageCount))
    ids.push_back(info->Id);
  FriendsUtils::GetCardsWithStatus(ids, callback);
}

int32_t RencentlyPage::Total() const { return Me().RecentlyPlayerList.Count(); }
void RencentlyPage::GetCurrentPage(PageCallback callback) {
  PlayerInfoManager::GetInfos(Slice(Me().RecentlyPlayerList, ClampPageAndGetFirst(), myPageCount), callback);
}

// ---- pushes

static Ref<FriendItem> ItemOf(const ObjMsg& msg) { return Ref<FriendItem>(&msg.Obj.To<FriendItem>()); }

static void MsgPlayerFansAdd(Player&, const ObjMsg& msg) { FriendsUtils::AddFriend(ItemOf(msg), Fans); }
PLAYER_PUSH(PLAYER_FANS_ADD, MsgPlayerFansAdd)

static void MsgPlayerFansRemove(Player&, const GameIntMsg& msg) { FriendsUtils::RemoveFriend(msg.Val, Fans); }
PLAYER_PUSH(PLAYER_FANS_REMOVE, MsgPlayerFansRemove)

static void MsgPlayerBothFollowAdd(Player&, const ObjMsg& msg) { FriendsUtils::AddFriend(ItemOf(msg), Both); }
PLAYER_PUSH(PLAYER_BOTH_FOLLOW_ADD, MsgPlayerBothFollowAdd)

static void MsgPlayerBothFollowRemove(Player&, const GameIntMsg& msg) { FriendsUtils::RemoveFriend(msg.Val, Both); }
PLAYER_PUSH(PLAYER_BOTH_FOLLOW_REMOVE, MsgPlayerBothFollowRemove)

// The message brings the number of all likes that the player has got.
static void MsgPlayerLikedCountChanged(Player& player, const GameIntMsg& msg) { player.SetLikedCount(msg.Val); }
PLAYER_PUSH(PLAYER_LIKED_COUNT_CHANGED, MsgPlayerLikedCountChanged)

static void MsgPlayerFollowerStatusUpdate(Player&, const PlayerStateUpdateMsg& msg) {
  FriendsManager::Instance()->UpdateStatus(msg.PlayerId, msg.Status, msg.Value, msg.GameClassId);
}
PLAYER_PUSH(PLAYER_STATUS_UPDATE, MsgPlayerFollowerStatusUpdate)

static void MsgPlayerFollowerOnline(Player&, const IntBoolMsg& msg) {
  int32_t playerId = msg.Int;
  bool online = msg.Bool;
  FriendsManager::Instance()->Online(playerId, online);
}
PLAYER_PUSH(PLAYER_ONLINE, MsgPlayerFollowerOnline)
