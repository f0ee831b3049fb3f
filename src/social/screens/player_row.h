#pragma once
// How windows show a player: with name, head and rank, and what he is doing. Most rows of players derive from
// PlayerRow.

#include "account/records.h"
#include "core/callback.h"
#include "engine/node.h"
#include "ui/controls/single_request.h"

class InviteBtn;
class Picture;
class PlayerIcon;
class RankSetter;
class RankStar;

// What a player is doing, or how long ago he was last seen.
class PlayerStateText : public Component {
 public:
  void Init(const Ref<PlayerBriefInfo>& player, bool isFans);
  void RefreshUI();
  static Text LastSeen(const PlayerBriefInfo& player);
  static int64_t AbsentFor(const PlayerBriefInfo& player);  // milliseconds since he was last online
  void Enabled() override;
  COMPONENT(PlayerStateText, Component, myStatusText, myOnlineColor, myOfflineColor, Optional, myInviteBtn)

 private:
  Weak<Label> myStatusText;
  Color myOnlineColor, myOfflineColor;
  Weak<InviteBtn> myInviteBtn;
  Ref<PlayerBriefInfo> myPlayer;
  bool myIsFans = false;
};

// The base of all that shows a player. Its template has only those of the parts below that it needs.
class PlayerRow : public Component {
 public:
  Ref<PlayerBriefInfo> myPlayerInfo;

  void Show(const Ref<PlayerBriefInfo>& info, bool isFans = false);
  void Show(const Ref<PlayerBriefInfo>& info, bool isLeader, bool extended);  // as a member of a team
  void Switch(bool extended);
  void ShowRank(int32_t rank, int32_t score, int32_t season);
  bool IsMe() const;
  static Ref<Sprite> GenderSprite(bool male);
  COMPONENT(PlayerRow, Component, mySelfNameColor, myOtherNameColor, Optional, myIcon, myName, myGender, myLevel,
            myRank, myRankStar, myFansCount, myFollowersCount, myStatusText, myStatusOnline, myStatusInGame,
            myStatusOffline, myLeaderObj, myExtendObj)

 protected:
  void Follow(Callback<void()> then);  // Follows the shown player. A dialog refuses it if one follows too many.

  Weak<PlayerIcon> myIcon;
  Weak<Label> myName, myLevel, myFansCount, myFollowersCount;
  CallbackOwner myShown;  // Its callbacks are dropped when the row shows another player.
  SingleRequest myRequest;

 private:
  Weak<Picture> myGender;
  Weak<RankSetter> myRank;
  Weak<RankStar> myRankStar;
  Weak<PlayerStateText> myStatusText;
  Weak<Node> myStatusOnline, myStatusInGame, myStatusOffline, myLeaderObj, myExtendObj;
  Color mySelfNameColor{0.6f, 1, 0.55f, 1}, myOtherNameColor;
};

// The members of a team, the first as its leader, once their cards have come.
class PlayerRows : public Component {
 public:
  void Show(const List<int32_t>& playerIds, Callback<void(const List<Ref<PlayerBriefInfo>>&)> then = {});
  void Switch(bool extended);
  COMPONENT(PlayerRows, Component, myRow)

 private:
  Weak<PlayerRow> myRow;
  bool myExtend = true;
  CallbackOwner myShown;  // Its callbacks are dropped when the rows show other players.
};
