#pragma once
// Whom the player follows, who follows him, and what they are doing.

#include "account/records.h"
#include "core/callback.h"
#include "engine/world.h"
#include "social/records.h"

struct Guild;

ENUM(FriendsSortType, FollowTime, Rank, Status, None = 100)

using FriendItems = List<Ref<FriendItem>>;
using PlayerInfos = List<Ref<PlayerBriefInfo>>;
using PlayerStatuses = Map<int32_t, Ref<PlayerBriefStatus>>;

// There is one from the login scene on. The lists overlap; their totals stand in the player's record.
// Despite its name, a "follower" is here somebody whom the player follows. "Fans" are those who follow the player.
class FriendsManager : public SceneInstance<FriendsManager> {
 public:
  FriendItems FollowerList;    // whom the player follows, all of them
  FriendItems BothFollowList;  // those of them who follow him, too
  FriendItems FansList;        // who follows him, as far as loaded, and strangers who have written to him
  PlayerInfos StrangerList;    // what the last search has found
  PlayerStatuses StatusList;

  MulAction<FriendState> OnFriendUpdate;
  MulAction<> OnGuildPrivateMsg;

  FriendItems& ListOf(FriendState state);  // BothFollowList for states without a list of their own
  Ref<PlayerBriefStatus> GetStatus(int32_t playerId) const { return StatusList.Get(playerId); }
  static bool Contains(const FriendItems& list, int32_t playerId);
  bool IsFollower(int32_t playerId) const { return Contains(FollowerList, playerId); }
  bool IsBothFollow(int32_t playerId) const { return Contains(BothFollowList, playerId); }
  bool IsFans(int32_t playerId) const { return Contains(FansList, playerId); }

  void Online(int32_t playerId, bool online);
  // `value`: the player has begun what `playerStatus` names, or else ended it. `gameClassId`: his game; 0 for none.
  void UpdateStatus(int32_t playerId, PlayerStatus playerStatus, bool value, int32_t gameClassId);
  void RefreshFriendsStates();
  // Puts the friends in order by what they are doing now. A window does so when it opens; while it is open, they keep
  // their places.
  void SortFriends();
  int64_t GetMinFollowTime() const;              // of the fans that are loaded; INT64_MAX without any
  void GetFans(Callback<void()> callback = {});  // loads the next hundred
  void FireFriendUpdate(FriendState state);

  void Created() override;
  void Started() override;
  COMPONENT(FriendsManager, Component)

 private:
  void ChatPrivateInitHandler();
  void Load(FriendState state, Callback<void()> then);
  void LoadStates(Callback<void()> then);
  void FansAddHandler(const Ref<FriendItem>& item, FriendState state);
  void FansRemoveHandler(int32_t playerId, FriendState state);
  void RecieveMsgHandler(const Ref<PlayerChatPrivateChatInfo>& info);
  void AddStrangerToFans(int32_t playerId);
  void Sort(FriendState state);
  void RefreshListsWith(int32_t followed, bool sort);
  PlayerBriefStatus& StatusOf(int32_t playerId);

  CallbackOwner myLoad;  // Its callbacks are dropped when all lists are loaded anew.
};

// In each order but that by rank, players with unread lines come first.
struct FriendsUtils {
  static void SortFollower(FriendItems& list, const PlayerStatuses& statusList);
  static void SortFans(FriendItems& list);
  static void SortByRank(FriendItems& list);
  static void SortGuildMembers(PlayerInfos& list, const Guild& guild);

  // The players' cards with what they are doing now. Of those whom the player follows, what was reported counts.
  static void GetCardsWithStatus(const List<int32_t>& ids, Callback<void(const PlayerInfos&)> callback);
  static int32_t GetMaxPlayerCount(FriendState state);
  // These two also change the total in the player's record, and raise OnFriendUpdate.
  static void AddFriend(const Ref<FriendItem>& item, FriendState state);
  static void RemoveFriend(int32_t playerId, FriendState state);
};

// ---- a list, page by page

class IFriendPage {
 public:
  using PageCallback = Callback<void(const PlayerInfos&)>;  // called at once, or when the players' cards have come

  FriendsSortType mySortType = FriendsSortType::FollowTime;  // has an effect on FollowerPage and BothFollowerPage only

  virtual ~IFriendPage() = default;
  virtual void GetCurrentPage(PageCallback callback) = 0;
  int32_t TotalPage() const;
  int32_t CurrentPage() const { return myCurPage; }
  void NextPage() { ++myCurPage; }
  void PrevPage() { --myCurPage; }
  IFriendPage& SetPageCount(int32_t pageCount) {
    myPageCount = std::max(pageCount, 1);
    return *this;
  }

 protected:
  virtual int32_t Total() const = 0;
  int32_t ClampPageAndGetFirst();  // Brings the page's number into its range, and gives the index of its first player.

  int32_t myCurPage = 1, myPageCount = 1;
};

class FollowerPage : public IFriendPage {
 public:
  explicit FollowerPage(FriendState state = FriendState::Follower) : myState(state) {}
  void GetCurrentPage(PageCallback callback) override;

 private:
  int32_t Total() const override { return FriendsUtils::GetMaxPlayerCount(myState); }
  FriendState myState;
};

struct BothFollowerPage : FollowerPage {
  BothFollowerPage() : FollowerPage(FriendState::Both) {}
};

struct FansPage : IFriendPage {
  void GetCurrentPage(PageCallback callback) override;
  int32_t Total() const override;
};

struct GuildPage : IFriendPage {  // without the player himself
  void GetCurrentPage(PageCallback callback) override;
  int32_t Total() const override;
};

struct StrangerPage : IFriendPage {
  void GetCurrentPage(PageCallback callback) override;
  int32_t Total() const override;
};

struct RencentlyPage : IFriendPage {  // players whom the player has met lately
  void GetCurrentPage(PageCallback callback) override;
  int32_t Total() const override;
};
