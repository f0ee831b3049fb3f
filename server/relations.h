#pragma once
// Who follows whom, and who has blocked whom. Sample players follow back.

#include "server/service.h"
#include "social/records.h"

class RelationService : public Service {
 public:
  bool Follows(int32_t followerId, int32_t followedId) const;
  bool Blocks(int32_t blockerId, int32_t blockedId) const;
  // Whether the first player follows the second one, who doesn't follow him back and isn't in his guild. A player can
  // mute such fans, and keep their invitations off.
  bool IsMereFan(int32_t fanId, int32_t playerId) const;
  // Lets the first player follow the second one, or ends that. Changes nothing when it is so already. Returns whether
  // the second one follows the first.
  bool SetFollow(int32_t followerId, int32_t followedId, bool follows);
  // By `state` those whom the player follows, those who follow him, or those with whom it is mutual; the latest first.
  List<Ref<FriendItem>> FriendsOf(int32_t playerId, FriendState state);
  // Sends the player's status to his followers again, from which their clients take his new name.
  void AnnounceStatusAgain(int32_t playerId) { myTold.erase(playerId); }

  void PlayerCreated(Player& player) override;
  void PlayerConnecting(Player& player) override { UpdateFollowCounts(player); }
  void Step() override;

  struct Saved {
    SavedMap<int32_t, Map<int32_t, int64_t>> Followed;  // by follower: whom he follows, and since when
    SavedMap<int32_t, Set<int32_t>> Blocked;            // by player: whom he has blocked
    DESCRIBE(Saved, Followed, Blocked)
  } saved;
  Map<int32_t, Ref<PlayerLocation>> locations;  // by player: where he was when he last looked for players near him

 private:
  struct Told {
    bool isOnline = false;
    PlayerStatus activity = PlayerStatus::None;
    bool operator==(const Told&) const = default;
  };
  void UpdateFollowCounts(Player& player);
  void TellFollowers(int32_t playerId, const PlayerBriefStatus& status, const Told& last);
  Map<int32_t, Told> myTold;  // by player: what his followers know of him
  int64_t myLastRound = 0;
};

// Whether the text that somebody searches for is this id, or a part of this name in capital or small letters.
bool MatchesSearch(const Text& key, int32_t id, const Text& name);
